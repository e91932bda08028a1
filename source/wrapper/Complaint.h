#pragma once

#include "wrapper/Product.h"

// Tells what went wrong where no window can: on the host's error stream. Never from the audio thread.
inline void Complain (const juce::String& message)
{
    juce::Logger::writeToLog (juce::String (Product::name) + ": " + message);
}
