// MIDI, voices, modulation and displays.

#include "engine/framework/Displays.h"
#include "engine/framework/Hub.h"
#include "engine/framework/Voices.h"

#include <gmock/gmock.h>

#include <thread>

using namespace Ostrak;
using testing::ElementsAre;

namespace
{
struct Receiver : MidiEventsProcessor
{
    MOCK_METHOD (void, noteOff, (uint8_t, uint8_t, uint8_t), (override));
    MOCK_METHOD (void, pitchBend, (uint8_t, float), (override));
    MOCK_METHOD (void, allNotesOff, (int), (override));
};

struct Voice : IVoiceWithFadeout
{
    using IVoiceWithFadeout::IVoiceWithFadeout;
    int getNumOutputChannels() override { return 1; }

    bool process (float**, float** out, int offset, int) override
    {
        out[0][offset] += key;
        return ! finished;
    }

    void noteOff (uint8_t onChannel, uint8_t ofKey, uint8_t releaseVelocity) override
    {
        IVoice::noteOff (onChannel, ofKey, releaseVelocity);
        releases.push_back (releaseVelocity);
    }

    std::vector<int> releases;
};

struct Manager : VoiceManager<Voice>
{
    explicit Manager (size_t numVoices) : VoiceManager (2, numVoices, (InternalSynth*) nullptr) {}
    Voice* play (uint8_t key) { return static_cast<Voice*> (noteOn (key, 100, 0, nullptr)); }
};

struct Patch : ModulationTarget
{
    struct Source : ModulationSource
    {
        using ModulationSource::ModulationSource;
        float getModulationValue (int) override { return value; }
        float getModulationAmount() override { return amount; }
        uint32_t getBipolarMode() override { return bipolarMode; }
        float value = 0.5f, amount = 1;
        uint32_t bipolarMode = 0;
    };

    Patch() : ModulationTarget (128) {}
    float getTargetBaseValue (int) override { return base; }
    void setTargetValue (int index, float value) override
    {
        ModulationTarget::setTargetValue (index, value);
        ++numWrites;
    }

    ModulationLinkModel& link (int parameter)
    {
        auto const index = links.addLink();
        links.getLink (index)->parameter = parameter;
        ModulationLink::connect (pool.acquire(), &source, this, links, index);
        return *links.getLink (index);
    }

    ModulationLinkPool pool;
    ModulationLinksModel links;
    Source source { &pool };
    float base = 0.5f;
    int numWrites = 0;
};

struct Points : SampleProvider
{
    explicit Points (std::vector<float> all) : points (std::move (all)) {}
    size_t getNumPoints() override { return points.size(); }
    float getValue (size_t index) override { return points.at (index); }
    std::vector<float> points;
};
} // namespace

TEST (Midi, BytesBecomeCalls)
{
    testing::StrictMock<Receiver> receiver;
    EXPECT_CALL (receiver, pitchBend (0, 0.5f));
    EXPECT_CALL (receiver, pitchBend (0, 1.0f));
    EXPECT_CALL (receiver, noteOff (0, 60, 0));
    EXPECT_CALL (receiver, allNotesOff (3));

    uint8_t messages[][3] = {
        { 0xe0, 0, 0x40 }, { 0xe0, 0x7f, 0x7f }, { 0x90, 60, 0 }, { 0xb3, 123, 0 }, { 0xf8, 0, 0 }
    };
    for (auto& bytes : messages)
        receiver.processMidiEvent (bytes);
}

TEST (Midi, TheKeyboardRemembersHeldKeys)
{
    KeyboardStateMidiProcessor<MidiEventsProcessor> keyboard;
    keyboard.noteOn (0, 33, 90);
    keyboard.noteOn (0, 34, 80);
    keyboard.noteOff (0, 34, 64);

    EXPECT_THAT (keyboard.heldNotes, ElementsAre (0, 2, 0, 0));
    EXPECT_EQ (keyboard.velocities[33], 90);
    EXPECT_EQ (keyboard.lastNote, 34);
}

TEST (Midi, ScheduledEventsComeInOrderOfTime)
{
    MidiEventsScheduler scheduler;
    uint8_t key = 0;
    for (int const offset : { 10, 5, 10 })
        scheduler.scheduleEvent (0x90, ++key, 1, 0, offset);

    scheduler.advance (7);
    std::vector<std::pair<int, int>> taken;
    for (; auto* event = scheduler.peekEvent(); scheduler.popEvent())
        taken.emplace_back (event->midiData[1], event->deltaFrames);

    EXPECT_EQ (taken, (decltype (taken) { { 2, 0 }, { 1, 3 }, { 3, 3 } }));

    for (int i = 1; i <= 65; ++i)
        EXPECT_EQ (scheduler.scheduleEvent (0x90, 0, 0, 0, 100 - i), i <= 64);

    EXPECT_EQ (scheduler.peekEvent()->deltaFrames, 36);
}

TEST (Voices, ThePedalHoldsANoteAndAFullManagerDropsOne)
{
    Manager manager (2);
    auto* const voice = manager.play (60);
    EXPECT_NE (manager.play (61), nullptr);
    EXPECT_EQ (manager.play (62), nullptr);

    manager.sustainPedal (0, true);
    manager.noteOff (60, 0, 0);
    EXPECT_TRUE (! voice->held && voice->sustainRelease == 1 && voice->releases.empty());

    manager.sustainPedal (0, false);
    manager.noteOff (60, 64, 0);
    EXPECT_THAT (voice->releases, ElementsAre (1));
}

TEST (Voices, ThoseThatEndReturnToThePoolAndTheRestKeepTheirOrder)
{
    Manager manager (3);
    Voice* const voices[] = { manager.play (1), manager.play (2), manager.play (4) };
    float left = 9, right = 9, *out[] = { &left, &right };

    voices[0]->finished = true;
    EXPECT_TRUE (manager.processReplacing (nullptr, out, 0, 1));
    EXPECT_EQ (right, 7);
    EXPECT_EQ (manager.getActiveVoice (0), voices[1]);
    EXPECT_EQ (manager.getLastActiveVoice(), voices[2]);
    EXPECT_EQ (manager.play (8), voices[0]);

    manager.killAllVoices (true);
    EXPECT_FALSE (manager.processReplacing (nullptr, out, 0, 1));
    EXPECT_EQ (manager.getNumActiveVoices(), 0u);
}

TEST (Voices, AFadeOutFinishesTheVoice)
{
    Voice voice (nullptr);
    voice.startFadeOut (0.5f);

    EXPECT_EQ (voice.nextFadeGain(), 0.25f);
    EXPECT_EQ (voice.nextFadeGain(), 0);
    EXPECT_TRUE (voice.isFinished());
}

TEST (Modulation, ModesAndShapersGiveTheirValues)
{
    struct Case
    {
        int mode, shaper;
        uint32_t bipolarMode;
        float amount, base, source, expected;
    };
    Case const cases[] = { { 0, 0, 0, 1, 0.8f, 0.5f, 0.4f },  { 1, 0, 0, 1, 0.5f, 1, 1 },
                           { 2, 0, 0, 1, 0.9f, 0.5f, 0.7f },  { 3, 0, 0, 1, 0.8f, 0.25f, 0.6f },
                           { 4, 1, 0, 1, 0.5f, 0.5f, 0.75f }, { 5, 0, 0, 1, 0.2f, 0.5f, 0 },
                           { 4, 12, 0, 0.5f, 0, 0.5f, 0.5f }, { 4, 0, 1, 0, 0, 0.5f, 0.25f },
                           { 4, 0, 2, 0.25f, 0, 0.2f, 0.4f }, { 0, 0, 0, 1, 0.8f, NAN, 0.8f },
                           { 37, -5, 0, 1, 0.8f, 0.5f, 0.8f } };

    for (auto const& c : cases)
    {
        Patch patch;
        auto& link = patch.link (70);
        link.mode = c.mode;
        link.shaper = c.shaper;
        patch.base = c.base;
        patch.source.value = c.source;
        patch.source.amount = c.amount;
        patch.source.bipolarMode = c.bipolarMode;

        patch.applyModulation();
        EXPECT_NEAR (patch.paramValue (70), c.expected, 1e-6) << "case " << &c - cases;
    }
}

TEST (Modulation, AParameterReturnsToItsBaseOnce)
{
    Patch patch;
    auto const serial = patch.link (3).serial;
    patch.link (128);
    patch.applyModulation();
    EXPECT_TRUE (patch.isModulated (3));

    patch.source.findLink (serial)->unlink();
    patch.applyModulation();
    patch.applyModulation();

    EXPECT_EQ (patch.numWrites, 2);
    EXPECT_EQ (patch.paramValue (3), 0.5f);
    EXPECT_FALSE (patch.isModulated (3));
    EXPECT_FALSE (ModulationLink::connect (patch.pool.acquire(), &patch.source, &patch, patch.links, 2));
    EXPECT_EQ (patch.pool.getInUse(), 1u);
}

TEST (Modulation, EachParameterFollowsItsOwnLinksAsTheyAreSwitched)
{
    Patch patch; // every link halves
    ModulationLinkModel* const links[] { &patch.link (70), &patch.link (2), &patch.link (70), &patch.link (5) };

    struct
    {
        bool enabled[4];
        float at2, at5, at70;
    } const steps[] { { { 1, 1, 1, 1 }, 0.25f, 0.25f, 0.125f },
                      { { 1, 1, 0, 0 }, 0.25f, 0.5f, 0.25f },
                      { { 1, 0, 0, 1 }, 0.5f, 0.25f, 0.25f },
                      { { 0, 0, 0, 0 }, 0.5f, 0.5f, 0.5f },
                      { { 0, 0, 1, 1 }, 0.5f, 0.25f, 0.25f } };

    for (auto const& step : steps)
    {
        for (int i = 0; i < 4; ++i)
            links[i]->enabled = step.enabled[i];

        patch.applyModulation();

        for (auto const& [index, value] : { std::pair (2, step.at2), { 5, step.at5 }, { 70, step.at70 } })
        {
            EXPECT_EQ (patch.paramValue (index), value) << "step " << &step - steps;
            EXPECT_EQ (patch.isModulated (index), value != patch.base) << "step " << &step - steps;
        }
    }
}

TEST (Modulation, LinksToOneParameterActOldestFirst)
{
    Patch patch;
    patch.link (3).mode = ModulationLink::unipolar;
    patch.link (3).mode = ModulationLink::centerScaled; // halves what the first has added, too
    patch.applyModulation();
    EXPECT_EQ (patch.paramValue (3), 0.75f);
}

TEST (Modulation, WhatWasGatheredIsAppliedOnceUnlessItsLinksAreGone)
{
    Patch patch;
    patch.link (3);

    auto const gatherAt = [&patch] (float value)
    {
        patch.source.value = value;
        patch.gatherLinks();
        patch.source.value = 1;
    };

    gatherAt (0.5f);
    patch.applyModulation();
    EXPECT_EQ (patch.paramValue (3), 0.25f);
    patch.applyModulation();
    EXPECT_EQ (patch.paramValue (3), 0.5f);

    gatherAt (0);
    patch.removeAllLinks();
    patch.applyModulation();
    EXPECT_EQ (patch.paramValue (3), 0.5f);
}

TEST (Modulation, LinksOfOlderPatchesAreRead)
{
    picojson::value state;
    parseJson (state, R"([{"d":"Old","b":true,"k":0,"p":5.0},{"uid":"New","d":"Old","t":4,"b":true}])");
    ModulationLinksModel links;
    ASSERT_TRUE (links.setState (state));

    EXPECT_EQ (links.getMode (1), 4);
    EXPECT_EQ (links.removeLinksTo ("New"), 1u);

    links.getState (state);
    EXPECT_EQ (toJsonText (state), R"([{"M":1.00000000,"e":true,"k":0.00000000,"ls":0,"lsa":1.00000000,"m":0.00000000,)"
                                   R"("o":false,"p":5,"s":0,"t":1,"uid":"Old","x":true}])");
}

TEST (ModulationThreads, LinksComeAndGoWhileAnotherThreadRenders)
{
    Patch patch;
    CallRing calls;
    std::mutex hold; // as an instrument keeps rendering out while it joins and parts voices
    std::atomic<bool> done { false };
    std::atomic<int> numBlocks { 0 };

    std::thread renderer (
        [&]
        {
            for (; ! done; ++numBlocks)
            {
                calls.run();
                patch.links.getAmount (0);
                std::lock_guard const block (hold);
                patch.applyModulation();
                std::this_thread::yield();
            }
        });

    auto const end = std::chrono::steady_clock::now() + std::chrono::seconds (1);

    while (std::chrono::steady_clock::now() < end || numBlocks == 0)
    {
        {
            std::lock_guard const guard (hold);
            patch.link (1);
            patch.link (2).amount = 0.5f;
        }

        patch.links.getLink (1)->amount = 0.25f;
        calls.post ([] (void* target, void*) { static_cast<Patch*> (target)->base = 0.25f; }, &patch, nullptr);
        patch.links.removeLink (0);
        {
            std::lock_guard const guard (hold);
            patch.source.unlinkAll();
        }
        patch.links.removeLink (0);
    }

    done = true;
    renderer.join();
    EXPECT_EQ (patch.pool.getInUse(), 0u);
}

TEST (Displays, AMeterRunsOnlyForItsUsers)
{
    VuMeterProvider meter (1);
    float samples[1025] = { -0.5f }, *in = samples;

    meter.process (&in, 0, 2, 48000);
    EXPECT_EQ (meter.getLevel (0), 0);

    meter.addUser();
    meter.process (&in, 0, 1, 48000);
    meter.process (&in, 1, 128, 48000);
    EXPECT_FLOAT_EQ (meter.getLevel (0), 0.495f);

    meter.process (&in, 1, 512, 48000); // falls as far as in four blocks of 128
    meter.process (&in, 1, 1024, 96000);
    EXPECT_NEAR (meter.getLevel (0), 0.5 * std::pow (0.99, 9), 1e-6);

    meter.setLogarithmic (true);
    EXPECT_NEAR (meter.getLevel (0), 0.9291, 1e-4);

    meter.removeUser();
    EXPECT_EQ (meter.getLevel (0), 0);
}

TEST (Displays, CurvesAreReadByPeakOrBetweenTheirPoints)
{
    Points ramp ({ 0, 1, 2, 4 }), wave ({ 0.1f, -0.9f, 0.5f, 0.9f });
    EXPECT_EQ (ramp.getInterpolatedValue (2.25f), 2.5f);
    EXPECT_EQ (SampleDisplayAdapter (&ramp, 2).getValue (1), 4);
    EXPECT_EQ (SampleDisplayAdapter (&ramp, 8).getValue (7), 4);

    for (auto [mode, peak] : { std::pair (0, 0.9f), { 1, -0.9f }, { 2, -0.9f } })
    {
        wave.setPeakMode (mode);
        EXPECT_EQ (wave.getPeakValue (0, 6), peak);
    }
}
