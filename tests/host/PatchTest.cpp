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
    const auto measureWobble = [] (Track& track)
    {
        KeepRewinding (track);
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
    track.Add ("layers", R"({ "path": "@VtoLayer", "uid": "Keys", "pluginSettings": { "polyphony": 1 },
                              "oscs": [ { "path": "@4SINE", "uid": "Sines" } ] })");
    EXPECT_NEAR (Hear (track, Midi::noteOn (1, 69, velocity)), 440, 0.5);
    EXPECT_NEAR (Hear (track, Midi::noteOn (1, 57, velocity)), 220, 0.5);
    EXPECT_NEAR (Hear (track, Midi::noteOff (1, 57)), 440, 0.5);
    EXPECT_NEAR (Hear (track, Midi::pitchWheel (1, 16383)), 880, 1);
    EXPECT_NEAR (Hear (track, Midi::controllerEvent (1, 64, 127)), 880, 1);
    EXPECT_NEAR (Hear (track, Midi::noteOff (1, 69)), 880, 1);
    EXPECT_EQ (Hear (track, Midi::controllerEvent (1, 64, 0)), 0);
}

TEST (Patch, KeysAndControllersAreWhereThePlayerHasThemAfterABypass)
{
    using Midi = juce::MidiMessage;
    constexpr juce::uint8 velocity = 100;

    Track track;
    track.Add ("layers", R"({ "path": "@VtoLayer", "uid": "Keys",
                              "oscs": [ { "path": "@4SINE", "uid": "Sines" } ] })");
    EXPECT_NEAR (Hear (track, Midi::noteOn (1, 69, velocity)), 440, 0.5);

    track.plugin->getBypassParameter()->setValue (1);
    EXPECT_EQ (Hear (track, Midi::noteOff (1, 69)), 0);
    EXPECT_EQ (Hear (track, Midi::pitchWheel (1, 16383)), 0);

    track.plugin->getBypassParameter()->setValue (0);
    EXPECT_EQ (Hear (track, Midi::controllerEvent (1, 1, 0)), 0);
    EXPECT_NEAR (Hear (track, Midi::noteOn (1, 57, velocity)), 440, 1);
}

TEST (Patch, ALearnedControllerMovesTheTapeAlsoAfterReloading)
{
    const auto wetAfter = [] (Track& track, int controller, int value)
    {
        track.player.midi.addEvent (juce::MidiMessage::controllerEvent (1, controller, value), 0);
        return MeasureWet (track, 0.2);
    };

    // A load ends all learning, so it takes a product with a switch for it.
    const BundleCopy copy;
    const auto parameterFile = copy.content.getChildFile ("parameters.json");
    const auto parameters = juce::JSON::parse (parameterFile);
    GetList (parameters, "p").add (juce::JSON::parse (R"({ "n": "Learn", "m": { "t": "Pedal", "p": 11 }, "fl": 1 })"));
    parameterFile.replaceWithText (juce::JSON::toString (parameters));

    Track track (copy.root);
    track.Add ("mods", R"({ "path": "nCC", "uid": "Pedal", "links": [ { "uid": "Tape", "p": 3 } ] })");
    KeepRewinding (track);
    EXPECT_NEAR (wetAfter (track, 21, 127), 0, 0.01);

    track.player["Learn"].setValue (1);
    track.Play (0.1);
    EXPECT_NEAR (wetAfter (track, 21, 127), 1, 0.01);
    EXPECT_NEAR (wetAfter (track, 22, 0), 1, 0.01);
    EXPECT_NEAR (wetAfter (track, 21, 32), 0.25, 0.01);

    Track reloaded; // of the product as it is
    RestoreState (*reloaded.plugin, SaveState (*track.plugin));
    KeepRewinding (reloaded);
    EXPECT_NEAR (wetAfter (reloaded, 22, 127), 0, 0.01);
    EXPECT_NEAR (wetAfter (reloaded, 21, 95), 0.75, 0.01);
}

TEST (Patch, AnInstrumentPlaysTheHostsChordAndTheSameAfterReloading)
{
    using namespace signals;
    constexpr int second = int (Track::rate), eighth = second / 4;
    constexpr int chord[] { 57, 60, 64 };

    const auto perform = [&] (Track& track)
    {
        for (const auto key : chord)
            track.player.midi.addEvent (juce::MidiMessage::noteOn (1, key, juce::uint8 (100)), 0);
        auto sound = track.Render (silence (2 * second));

        for (const auto key : chord)
            track.player.midi.addEvent (juce::MidiMessage::noteOff (1, key), 0);
        const auto tail = track.Render (silence (second));

        track.player["Active"].setValue (1);
        for (const auto& part : { tail, track.Render (silence (second)) })
            sound.insert (sound.end(), part.begin(), part.end());
        return sound;
    };

    Track track, reloaded;
    const auto product = SaveState (*track.plugin);
    RestorePatch (*track.plugin, juce::JSON::parse (juce::File (SPINDRA_SOURCE_DIR "/tests/host/Instrument.json")));
    const auto sound = perform (track);

    for (int step = 0; step < 8; ++step)
    {
        const auto note = slice (sound, step * eighth, step * eighth + eighth / 2);
        const auto levelOf = [&] (int key)
        { return levelAt (note, juce::MidiMessage::getMidiNoteInHertz (key) / second); };
        const auto key = chord[(step + 1) % 3]; // it takes a step before it plays

        EXPECT_GT (levelOf (key), 0.05) << "the lead at step " << step;
        EXPECT_GT (levelOf (key - 12), 0.02 + 3 * levelOf (chord[step % 3] - 12)) << "the bass at step " << step;
    }
    EXPECT_LT (peakOf (sound), 1);
    EXPECT_GT (peakOf (slice (sound, 11 * eighth, 12 * eighth)), 1e-3) << "the reverb";
    EXPECT_EQ (peakOf (slice (sound, 15 * eighth)), 0) << "the tape has stopped";

    track.player["Active"].setValue (0);
    track.Play (0.1);
    RestoreState (*reloaded.plugin, SaveState (*track.plugin));
    EXPECT_LT (peakOf (difference (perform (reloaded), sound)), 1e-6);

    // Nothing of it stays behind in the product's own patch.
    RestoreState (*track.plugin, product);
    EXPECT_EQ (SaveState (*track.plugin), product);
    track.Play (0.02); // a load fades in
    EXPECT_LT (track.Play (0.1).GetChange (0, 0.1), 1e-6);
}
