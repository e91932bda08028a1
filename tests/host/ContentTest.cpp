// Whatever "content" holds: the host sees it, and it plays.

#include "host/Hosted.h"

namespace
{
juce::var ReadContent (const juce::String& name)
{
    return juce::JSON::parse (juce::File (SPINDRA_SOURCE_DIR "/content").getChildFile (name));
}
} // namespace

TEST (Content, ItsParametersAndPresetsAreTheHosts)
{
    Track track { juce::File (SPINDRA_BUNDLE) };
    const auto parameters = ReadContent ("archive/parameters.json")["p"];
    for (int i = 0; i < parameters.size(); ++i)
        EXPECT_EQ (track.plugin->getParameters()[i]->getName (100), parameters[i]["n"].toString()) << i;

    const auto presets = ReadContent ("Presets.json");
    for (int program = 0; program < track.plugin->getNumPrograms(); ++program)
    {
        const auto name = track.plugin->getProgramName (program);
        EXPECT_TRUE (name.isEmpty() || presets.hasProperty (name)) << name;

        track.plugin->setCurrentProgram (program);
        RunMessagesFor (20);
        EXPECT_TRUE (std::isfinite (track.Play (0.1).GetPeak (0, 0.1))) << name;
    }
}
