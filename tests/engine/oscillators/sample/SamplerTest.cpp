/*
 * Tests the oscillator "@Sampler", which plays zones of a map or single samples, from memory or
 * streamed by other threads. The rig puts a gate before the expansion's files, so that a test can
 * hold streaming back, and switches between ring sizes to play the same sample both ways. Streamed
 * output is compared with output from memory, frame by frame. Maps that are replaced must live on
 * until their last note has ended, which the tests follow through getNumMaps(). The ring size must
 * be chosen before loadSample(), as the tests do.
 */
#include "engine/oscillators/sample/Sampler.h"
#include "engine/oscillators/sample/ContentRig.h"

using namespace Vto;

namespace
{
// The head is the part that sounds even when no stream delivers; the long sample goes far beyond
// it.
constexpr int headLength = 2048, longLength = 5 * headLength + 77;

/** Files that cannot be opened while the test holds the gate. */
struct GatedFiles : FileSystem
{
    bool isFile (std::string const& path) const override { return files->isFile (path); }
    void enumerate (std::function<void (std::string const&)> const&, std::string const&, int) const override {}

    std::unique_ptr<juce::InputStream> openFile (std::string const& path) const override
    {
        // The mutex is not recursive, so a thread that holds the gate must not open a file itself.
        std::lock_guard const wait (gate);
        return files->openFile (path);
    }

    std::unique_ptr<FileSystem> files;
    mutable std::mutex gate;
};

struct SamplerRig : ContentRig
{
    SamplerRig() : ContentRig ("@Sampler", R"("sample":"")", content())
    {
        // The old file system has to move out first, because reset() would delete it. From then on
        // the expansion owns `gated`, and the rig must not delete it.
        gated.files = std::move (project.expansions[0]->files);
        project.expansions[0]->files.reset (&gated);
        useSmallRings (true);
    }

    static Files content()
    {
        Files files;
        addSample (files, "samples/sine", wavOf ({ sine (0.01, 8000) }, 44000), R"({"k":69})");
        addSample (files, "samples/loop", wavOf ({ constant (1, 100) }), R"({"l":[{"s":10,"n":80,"x":40}]})");
        files["samples/long.wav"] = wavOf ({ noise (longLength, 1, 1), noise (longLength, 1, 2) });
        // Overwrites the four size bytes after "data" with 0xFF, so the header no longer tells the
        // true length.
        files["samples/piped.wav"] =
            files["samples/long.wav"].replace (files["samples/long.wav"].find ("data") + 4, 4, 4, -1);
        // At 44100 Hz, so that streaming is also compared at a speed that is not a whole number.
        files["samples/long.flac"] = flacOf ({ noise (longLength, 0.9f) }, 44100);
        // The first zone covers the whole keyboard but has no sample, so it must be passed over.
        // The two zones from key 70 differ in velocity only, which makes their order count.
        files["map.vtom"] = R"({"zones":[{"sample":"gone.vtos"},
                                         {"sample":"sine.vtos","highKey":59,"rootKey":56,"fineTune":100,"gain":-20},
                                         {"sample":"loop.vtos","lowKey":70,"highVelocity":99},
                                         {"sample":"sine.vtos","lowKey":70}]})";
        addSample (files, "samples/high", wavOf ({ constant (0.5f, 100) }), R"({"l":[{"s":10,"n":80}]})");
        addSample (files, "samples/low", wavOf ({ constant (-0.5f, 100) }), R"({"l":[{"s":10,"n":80}]})");
        files["steps.vtom"] = R"({"zones":[{"sample":"high.vtos","highKey":59},
                                           {"sample":"low.vtos","lowKey":60,"highKey":90}]})";
        files["cut.vtom"] = files["map.vtom"].substr (0, 50);
        files["empty.vtom"] = "";
        return files;
    }

    /** With the usual rings, all these samples are short enough for memory. */
    void useSmallRings (bool small)
    {
        Ostrak::makeObject (description.json)["samplerVoiceStreamingBufferBits"] = json (small ? "14" : "18");
    }

    /** Until the voice ends, without the silence in which it waited for its stream. */
    Signal hearToTheEnd()
    {
        Signal heard;

        do
        {
            render (tick);
            // A frame whose left side is exactly 0 is taken for waiting and dropped, so this suits
            // noise but not silent or looped samples; with a loop it would not return.
            for (size_t i = 0; i < tick; ++i)
                if (left[i] != 0)
                    heard.insert (heard.end(), { left[i], right[i] });
        } while (numSounding() > 0);

        return heard;
    }

    bool deletesOldMaps()
    {
        // Waits at least a millisecond per try, so about five seconds or more before it gives up.
        for (int tries = 0; tries < 5000 && sampler().getNumMaps() > 1; ++tries, idle())
            std::this_thread::sleep_for (std::chrono::milliseconds (1));

        return sampler().getNumMaps() == 1;
    }

    // Looked up anew each time by the uid that restore() gives, so it does not fit a test that
    // loads other uids.
    Sampler::Engine& sampler() { return *find<Sampler::Engine> ("It"); }

    GatedFiles& gated = *new GatedFiles; // the expansion's
};
} // namespace

TEST (Sampler, TheFirstZoneThatHoldsKeyAndVelocityPlays)
{
    SamplerRig rig;
    rig.restore (R"("sample":"map.vtom")");
    // Root 56 and 100 cents cancel out at key 57, leaving the sine at 440 Hz; -20 dB is the factor
    // 0.1.
    EXPECT_THAT (rig.play (57, 200), isCloseTo (sine (440.0 / 48000, 200, 0.1f)));
    EXPECT_THAT (rig.play (81, 200), isCloseTo (sine (880.0 / 48000, 200)));
    EXPECT_EQ (rig.shownWave()->getNumPoints(), 8000u);

    // Keys 60 to 69 lie in no playable zone: the voice is silent but still counts as active.
    EXPECT_EQ (peakOf (rig.play (65, 200)), 0);
    EXPECT_EQ (rig.numSounding(), 1);

    // Velocity 99 is the highest that the looped zone takes.
    rig.send (0x90, 72, 99);
    EXPECT_THAT (rig.hear (500), isCloseTo (constant (1, 500)));
}

TEST (Sampler, ALegatoLeapTakesTheZoneOfItsNewKeyWithoutAClick)
{
    SamplerRig rig;
    rig.restoreAsLegatoLine (R"("sample":"steps.vtom")");
    EXPECT_NEAR (rig.play (40, 1000).back(), 0.5, 1e-3);

    float last = 0.5f;

    // Keys overlap, so one voice goes through both zones, then key 100, which has none, and back.
    for (auto const& [key, level] : { std::pair (45, 0.5f), { 70, -0.5f }, { 100, 0.0f }, { 41, 0.5f } })
    {
        rig.press (key);
        auto sound = rig.hear (1000);
        EXPECT_NEAR (sound.back(), level, 1e-3) << key;
        // Puts the last value of the previous stretch in front, so that a step at the very moment
        // of the leap is measured too. The change from 0.5 to -0.5 must then take more than 100
        // frames.
        sound.insert (sound.begin(), std::exchange (last, sound.back()));
        EXPECT_LT (peakOf (difference (slice (sound, 1), sound)), 0.01) << key;
    }
}

TEST (Sampler, EqualPowerLoopsAndFadeIn)
{
    SamplerRig rig;
    rig.restore (R"("sample":"loop.vtos","pluginSettings":{"equalPowerLoops":true})");
    // The sample is constant, so the middle of an equal-power fade adds two parts of 0.707.
    EXPECT_NEAR (peakOf (rig.play (60, 500)), M_SQRT2, 0.002);

    rig.set ("Fadein", 1);
    // Frame 48 of a linear rise over 4800 frames, a tenth of a second.
    EXPECT_NEAR (rig.play (60, 49).back(), 0.01, 1e-4);
}

TEST (Sampler, StreamingThreadsGiveWhatMemoryGives)
{
    SamplerRig rig;

    for (auto const* path : { "samples/long.wav", "samples/piped.wav", "samples\\long.flac" })
        for (int const key : { 53, 60, 100 })
        {
            auto const played = [&] (bool streamed)
            {
                rig.useSmallRings (streamed);
                rig.sampler().loadSample (path);
                rig.press (key);
                return rig.hearToTheEnd();
            };

            auto const fromMemory = played (false);
            // Key 100 is about ten times as fast, which leaves some 1023 frames of two values,
            // just above the limit.
            EXPECT_GT (fromMemory.size(), 2000u);
            EXPECT_EQ (played (true), fromMemory) << path << " " << key;
        }
}

TEST (Sampler, EveryVoiceOfEverySamplerHasAStream)
{
    constexpr int numSamplers = 3, numKeys = 4;
    SamplerRig rig;
    std::string samplers;

    for (int i = 0; i < numSamplers; ++i)
        samplers += fmt::format (R"({}{{"path":"@Sampler","uid":"S{}","sample":"long.wav"}})", i > 0 ? "," : "", i);

    rig.load (R"("layers":[{"path":"@VtoLayer","uid":"Layer","oscs":[)" + samplers + "]}]");

    for (int chord = 0; chord < 3; ++chord)
    {
        for (int key = 0; key < numKeys; ++key)
        {
            // Releases the key that the previous chord pressed here, a semitone higher, so that
            // streams must pass quickly from old voices to new ones.
            rig.release (60 - chord + key * 5 + 1);
            rig.press (60 - chord + key * 5);
        }

        rig.render (1);
    }

    // Without a stream, a voice ends with the head of its sample.
    for (int frames = 0; frames < 2 * headLength; frames += TypeRig::tick)
    {
        rig.render (TypeRig::tick);
        std::this_thread::sleep_for (std::chrono::milliseconds (1));
    }

    for (int i = 0; i < numSamplers; ++i)
        EXPECT_EQ (rig.find ("S" + std::to_string (i))->voices.read()->getNumActiveVoices(), numKeys) << i;
}

TEST (Sampler, NotesWaitForSlowThreadsAndLoseNoFrame)
{
    SamplerRig rig;
    rig.sampler().loadSample ("long.wav");

    {
        // The sample is loaded before the gate shuts, so its head is at hand. The block must end
        // before hearToTheEnd(), which waits for the stream.
        std::lock_guard const heldBack (rig.gated.gate);
        auto const sound = rig.play (60, 2 * headLength);
        EXPECT_NE (sound[headLength - 2], 0);
        EXPECT_EQ (peakOf (slice (sound, headLength - 1)), 0);
    }

    // The head gave 2047 frames and 8269 follow, two values each.
    EXPECT_EQ (rig.hearToTheEnd().size(), 2u * (longLength - headLength));
}

TEST (Sampler, AnOfflineHostHearsStreamedNotesWhole)
{
    SamplerRig rig;
    rig.instrument.rendersOffline = true;

    for (int const key : { 55, 60, 100 })
    {
        auto const played = [&] (bool streamed)
        {
            rig.useSmallRings (streamed);
            rig.sampler().loadSample ("long.wav");
            // Unlike hearToTheEnd(), this keeps silent frames, so a gap from waiting would show as
            // a difference.
            return rig.play (key, longLength);
        };

        auto const fromMemory = played (false);
        EXPECT_EQ (played (true), fromMemory) << key;
    }
}

TEST (Sampler, NotesEndOnTheMapTheyBeganWith)
{
    SamplerRig rig;
    rig.sampler().loadSample ("loop.vtos");
    rig.play (60, 100);
    rig.sampler().loadSample ("sine.vtos");
    rig.idle();
    EXPECT_THAT (rig.hear (200), isCloseTo (constant (1, 200)));
    // The held note keeps the old map alive beside the new one; play() below cuts that note.
    EXPECT_EQ (rig.sampler().getNumMaps(), 2u);

    rig.play (69, 100);
    EXPECT_TRUE (rig.deletesOldMaps());
}

TEST (Sampler, WhatCannotBeReadLeavesTheOldSoundAndIsSaved)
{
    SamplerRig rig;
    rig.sampler().loadSample ("loop.vtos");
    auto const outside = rig.folder.Write ("outside.wav", wavOf ({ silence (100) }));

    // The looped sample is not loaded again in between, so it has to survive these failures one
    // after another.
    for (std::string const& path :
         std::vector<std::string> { "gone.vtom", "cut.vtom", "empty.vtom", "../outside.wav", outside })
    {
        rig.sampler().loadSample (path);
        EXPECT_NEAR (rig.play (60, 10).back(), 1, 1e-3) << path;
        EXPECT_EQ (rig.savedSample(), path);
    }

    rig.sampler().loadSample ("");
    EXPECT_EQ (peakOf (rig.play (60, 10)), 0);
}

TEST (Sampler, TakesNewMapsWhileOtherThreadsPlayAndStream)
{
    SamplerRig rig;
    auto& sampler = rig.sampler();
    sampler.loadSample ("long.wav");

    rig.playWhile (40,
                   [&] (int i)
                   {
                       sampler.loadSample (i % 3 == 0 ? "long.wav" : i % 3 == 1 ? "long.flac" : "map.vtom");
                       sampler.runDeferredTask();
                   });

    // Voices that still sound would keep their maps, so they are ended before counting.
    rig.instrument.killAllVoices();
    EXPECT_TRUE (rig.deletesOldMaps());
}
