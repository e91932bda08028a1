#pragma once

#include "wrapper/Complaint.h"

#include <set>

/** For a mistake that shows only when a page is built. That happens at every opening and in every instance; the mistake
    is told once. Message thread only. */
inline void ComplainOfPage (const juce::String& mistake)
{
    static std::set<juce::String> told;
    if (told.insert (mistake).second)
        Complain (mistake);
}
