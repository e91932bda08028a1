#include "engine/framework/Descriptions.h"

#include <juce_core/juce_core.h>

namespace Ostrak
{
std::string PluginDescription::getFolder() const
{
    if (! folder.empty())
        return folder;

    auto const shared = juce::File::getSpecialLocation (juce::File::commonApplicationDataDirectory);
    return shared.getFullPathName().toStdString() + "/" + getVendorName() + "/" + getName();
}

std::vector<std::string> PluginDescription::getCanDos() const
{
    if (! getValue ("canDo").is<picojson::array>())
        return { "receiveVstEvents", "receiveVstMidiEvent", "sendVstEvents",
                 "sendVstMidiEvent", "receiveVstTimeInfo",  "conformsToWindowRules" };

    std::vector<std::string> texts;

    for (auto const& text : getElements (getValue ("canDo")))
        if (text.is<std::string>())
            texts.push_back (text.get<std::string>());

    return texts;
}

std::vector<VuMeterDescription> PluginDescription::getVuMeters() const
{
    std::vector<VuMeterDescription> meters;

    for (auto const& meter : getElements (getValue ("vuMeters")))
    {
        auto const& name = getMember (meter, "name");
        auto const& target = getMember (meter, "target");

        if (name.is<std::string>() && target.is<std::string>())
            meters.push_back (
                { name.get<std::string>(), target.get<std::string>(), getMemberOr (meter, "channel", 0) });
    }

    return meters;
}

int PluginDescription::getMidiNoteDisplayOffset() const
{
    return getIntegerLiteralOr (json, "midiNoteDisplayOffset", 0);
}

int PluginDescription::getPitchBendRangeUp() const
{
    return getIntegerLiteralOr (json, "pitchBendRangeUp", getIntegerLiteralOr (json, "pitchBendRange", 12));
}

int PluginDescription::getPitchBendRangeDown() const
{
    return getIntegerLiteralOr (json, "pitchBendRangeDown", getIntegerLiteralOr (json, "pitchBendRange", 12));
}
} // namespace Ostrak
