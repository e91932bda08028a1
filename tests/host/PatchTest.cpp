// The engine is more than the tape: patches that arrive as a host's state may bring modulators and layers.

#include "host/Hosted.h"

namespace
{
/** How far the level swings between stretches of 50 ms. */
float MeasureSwing (const Performance& tone, double from, double to)
{
    std::vector<float> peaks;
    for (auto time = from; time + 0.05 <= to; time += 0.05)
        peaks.push_back (tone.GetPeak (time, time + 0.05));
    return juce::Range<float>::findMinAndMax (peaks.data(), int (peaks.size())).getLength();
}

void AddLayer (Track& track, const juce::String& settings)
{
    const auto patch = SavePatch (*track.plugin);
    patch["layers"].getArray()->add (juce::JSON::parse (R"({ "path": "@VtoLayer", "uid": "Keys", "pluginSettings": )"
                                                        + settings
                                                        + R"(, "oscs": [ { "path": "@4SINE", "uid": "Sines" } ] })"));
    RestorePatch (*track.plugin, patch);
}

/** Sends the message and answers the pitch that sounds once all has settled; 0 for silence. */
double Hear (Track& track, const juce::MidiMessage& message)
{
    track.player.midi.addEvent (message, 0);
    const auto sound = track.Play (0.4, 0);
    return sound.GetPeak (0.3, 0.4) < 1e-4 ? 0 : sound.GetPitch (0.35);
}
} // namespace

TEST (Patch, AnLfoIsHeardMovingTheTapeAlsoAfterReloadingUntilItsLinkIsRemoved)
{
    // While the tape runs backwards through silence, "Dry/Wet" is a plain volume control.
    const auto measureWobble = [] (Track& track)
    {
        track.player["Rewind"].setValue (0);
        track.Play (0.01, 0);
        track.player["Rewind"].setValue (1);
        return MeasureSwing (track.Play (2), 0.1, 2);
    };

    Track track;
    auto patch = SavePatch (*track.plugin);
    patch["mods"].getArray()->add (juce::JSON::parse (
        R"({ "path": "lLFO", "uid": "Wobble", "parameters": [ "-", "-", "-", "-", "-", "-", "-", "-", "-", "-", 0.5 ],
                                                      "links": [ { "uid": "Tape", "p": 3 } ] })"));
    RestorePatch (*track.plugin, patch);
    EXPECT_GT (measureWobble (track), 0.3);

    Track reloaded;
    RestoreState (*reloaded.plugin, SaveState (*track.plugin));
    EXPECT_GT (measureWobble (reloaded), 0.3);

    patch = SavePatch (*reloaded.plugin);
    patch["mods"][1]["links"].getArray()->clear();
    RestorePatch (*reloaded.plugin, patch);
    EXPECT_LT (measureWobble (reloaded), 0.01);
}

TEST (Patch, ALayerPlaysTheHostsNotes)
{
    using Midi = juce::MidiMessage;
    constexpr juce::uint8 velocity = 100;

    Track track;
    AddLayer (track, R"({ "polyphony": 1 })");
    EXPECT_NEAR (Hear (track, Midi::noteOn (1, 69, velocity)), 440, 0.5);
    EXPECT_NEAR (Hear (track, Midi::noteOn (1, 57, velocity)), 220, 0.5);
    EXPECT_NEAR (Hear (track, Midi::noteOff (1, 57)), 440, 0.5);
    EXPECT_NEAR (Hear (track, Midi::pitchWheel (1, 16383)), 880, 1);
    EXPECT_NEAR (Hear (track, Midi::controllerEvent (1, 64, 127)), 880, 1);
    EXPECT_NEAR (Hear (track, Midi::noteOff (1, 69)), 880, 1);
    EXPECT_EQ (Hear (track, Midi::controllerEvent (1, 64, 0)), 0);
}
