// What is handed from one thread to another.
#include "engine/plugins/BackgroundProcessor.h"
#include "engine/plugins/Links.h"
#include "engine/plugins/Probes.h"

using namespace Vto;

namespace
{
TEST (PluginThreads, AHoldClosesTheGateButDoesNotWaitForItsOwnThread)
{
    VtoInstrument instrument;
    // This thread is itself inside a block while it takes the holds. A hold that waited for all
    // blocks to end would wait for its own caller forever.
    RenderGate::Block const own (instrument.gate);
    {
        // Holds may nest, and the gate opens again when both are gone. A Block converts to true if
        // it got in, which has to be tried from another thread here.
        RenderHold const outer (&instrument), inner (&instrument);
        std::thread ([&] { EXPECT_FALSE (RenderGate::Block (instrument.gate)); }).join();
    }
    EXPECT_TRUE (RenderGate::Block (instrument.gate));
}

TEST (PluginThreads, EverythingIsEditedWhileItSounds)
{
    TypeBench bench;
    auto& tape = bench.add ("@TapeStop");
    auto& lfo = bench.add<VtoModulator> ("lLFO");
    std::atomic<bool> done { false };
    std::atomic<int> blocks { 0 };

    std::thread renderer (
        [&]
        {
            // The bound also catches NaN, for which the comparison is false.
            for (auto const tone = sine (0.01, 256); ! done; ++blocks)
                EXPECT_LE (std::abs (bench.render (tone).back()), 4);
        });

    for (int round = 0; round < 200; ++round)
    {
        // Waits for two more finished blocks. The first may have begun before the last edits, but
        // the second began after them, so each round is really heard.
        for (int const seen = blocks; blocks < seen + 2;)
            std::this_thread::yield();

        auto& gain = bench.add ("@Gain");
        lfo.addModulationLink (&gain, VtoEffect::firstOwnParameter, 0);
        setLinkField (*lfo.addModulationLink (&tape, indexOf (tape, "Active"), 0), linkMode, 0.8f);

        for (VtoPlugin* plugin : std::initializer_list<VtoPlugin*> { &tape, &lfo })
        {
            plugin->setParameter (VtoPlugin::bypass, round % 3 == 0 ? 0.0f : 1.0f);
            plugin->setProgramState (stateOf (*plugin), false);
            plugin->rebuildVoices (true, true);
        }

        lfo.getTargetValueText (0, lfo.getOutputValue (0));
        // The link to the gain has to go with its target. The link to the tape then moves up to
        // index 0, where the next line removes it. One left behind in any round would show in the
        // pool's count at the end.
        bench.instrument.deletePlugin (gain.getUid());
        lfo.removeModulationLink (0);
    }

    // The renderer uses the bench until it is joined, so it must end before the pool is counted
    // and the bench destroyed.
    done = true;
    renderer.join();
    EXPECT_EQ (bench.instrument.linkPool.getInUse(), 0u);
}

TEST (PluginThreads, ACallToTheUiThreadDiesWithItsPlugin)
{
    TypeBench bench;
    auto &staying = addProbe (bench, "Staying"), &leaving = addProbe (bench, "Leaving");
    // The callback captures nothing, so it can reach a static string but no local one. A static
    // keeps its text when the test is repeated, hence the clear.
    static std::string called;
    called.clear();

    std::thread (
        [&]
        {
            for (auto* plugin : { &leaving, &staying })
                plugin->callOnUiThread ([] (VtoPlugin& p) { called += p.getUid(); });
        })
        .join();

    // Both calls are waiting by now, as the thread was joined. The one of the deleted plug-in must
    // be dropped, not run on a dangling reference at the next tick.
    bench.instrument.deletePlugin ("Leaving");
    EXPECT_EQ (called, "");
    bench.hub.getMainTimer()->tick();
    EXPECT_EQ (called, "Staying");
}

TEST (PluginThreads, AThrottledActionRunsOnceAfterTheLastTriggerAndLosesNone)
{
    TypeBench bench;
    auto& timer = *bench.hub.getMainTimer();
    int runs = 0;

    // The first run triggers the action again and then throws. That trigger must survive the
    // exception and lead to run two, which returns early.
    ThrottledAction action (addProbe (bench),
                            [&]
                            {
                                if (++runs > 1)
                                    return;

                                action.trigger (0);
                                throw std::runtime_error ("fails the first time");
                            });

    action.trigger (0);
    // The later trigger replaces the earlier one and moves the run far away, so the tick does
    // nothing. A new trigger with 0 from another thread brings it back.
    action.trigger (3'600'000);
    timer.tick();
    EXPECT_EQ (runs, 0);

    std::thread ([&] { action.trigger (0); }).join();

    // Two ticks would do for the two runs. The others show that no third one follows.
    for (int i = 0; i < 4; ++i)
        timer.tick();

    EXPECT_EQ (runs, 2);
    EXPECT_FALSE (action.isPending());
}

TEST (PluginThreads, AWorkerFinishesEachRunAndStopsWithOneStillWaiting)
{
    struct Counter : BackgroundProcessor
    {
        // Must happen in this destructor: process is virtual and uses the members below, which are
        // gone by the time the base is destroyed.
        ~Counter() override { stop(); }
        int runs = 0;
        float tail = 1;

        void process() override
        {
            ++runs;
            // 0.4 to the power of 100 is about 1.6e-40, which a float can still hold as a
            // denormal. The tail is exactly 0 only if the worker's thread flushes such numbers.
            tail *= 0.4f; // denormal by the end, unless flushed
        }
    } counter;

    for (int run = 1; run <= 100; ++run)
    {
        counter.requestProcessing();
        counter.waitUntilDone();
        ASSERT_EQ (counter.runs, run);
    }
    EXPECT_EQ (counter.tail, 0);
    // Nobody waits for this run, so the destructor has to stop a worker that may not have begun
    // it.
    counter.requestProcessing();
}
} // namespace
