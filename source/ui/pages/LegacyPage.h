#pragma once

#include <juce_core/juce_core.h>
#include <nlohmann/json_fwd.hpp>

/** Turns a page in the older XML form, panels with controls at pixel positions, into the JSON of the same page.
    Panels and controls whose pictures are not beside its file are left out. Throws for what is no such page. */
nlohmann::json ConvertLegacyPage (const std::string& xml, const juce::File& pageFile);
