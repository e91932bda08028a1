// What holds for every module of the catalogue.

#include "support/RealtimeProbe.h"
#include "synthfx/dsp/Generators.h"
#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>

#include <thread>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
constexpr float runaway = 1.0e6f;

/** A host that does everything it may, at random. */
class RestlessHost
{
public:
    // Keeps a reference, so the rig must outlive the host. The same seed gives the same course
    // again.
    RestlessHost (Rig& rigToDrive, unsigned seed) : rig (rigToDrive), random (seed) {}

    // The chances are drawn independently, and one call may change several things or nothing.
    void changeSomething()
    {
        // A third of the values are exactly 0 or 1, the ends that a uniform draw would hardly ever
        // hit.
        if (oneIn (3))
            rig.module->setParameter (below (int (rig.module->getCount (1))),
                                      oneIn (3) ? float (below (2)) : uniform (0.0f, 1.0f));

        if (oneIn (100))
            rig.setTempo (std::array { 0.0, 1.0, 28.0, 87.3, 120.0, 175.0, 999.0 }[size_t (below (7))]);

        if (oneIn (200))
        {
            // Negative positions occur as well. The bar starts either at 0 or at the multiple of
            // four at or below the position: 9.7 gives 8 and -1.5 gives -4.
            rig.context.songPosition = uniform (-4.0f, 400.0f);
            rig.context.barPosition = oneIn (2) ? 0.0 : 4.0 * std::floor (rig.context.songPosition / 4.0);
        }

        // Prepares again in the middle of playing, with and without a context, while the module
        // still holds sound.
        if (oneIn (1500))
            rig.module->prepare (oneIn (2) ? &rig.context : nullptr);
    }

    /** Answers what went wrong, or null. */
    const char* playBlock (float level)
    {
        // Half of the calls are full blocks, the others have any length from 0 up. Offset and
        // frames together stay below 2 * blockSize, so the range fits the buffers.
        const int frames = oneIn (2) ? blockSize : below (blockSize + 1), offset = below (blockSize);
        const bool inPlace = oneIn (2);

        // The outputs are filled like the inputs, so that a module meets old sound there and not
        // zeros.
        for (auto& channel : buffers)
            for (int i = 0; i < int (channel.size()); ++i)
                channel[size_t (i)] = i >= offset && i < offset + frames ? level * uniform (-1.0f, 1.0f) : untouched;

        // In place, the outputs are the very buffers of the inputs, and a module that writes a
        // frame before reading it loses its input.
        float* const in[] { buffers[0].data(), buffers[1].data() };
        float* const out[] { buffers[inPlace ? 0 : 2].data(), buffers[inPlace ? 1 : 3].data() };
        // The flag is raised only for input that really is silent, and then just half the time,
        // since a host may send zeros without saying so.
        uint64_t flags = level == 0.0f && oneIn (2) ? silentInputFlag : 0;
        rig.module->process (in, out, frames, &flags, offset);
        rig.context.advance (frames);

        // The input buffers are checked too, even when the output goes elsewhere.
        for (const auto& channel : buffers)
        {
            for (int i = 0; i < int (channel.size()); ++i)
            {
                if ((i < offset || i >= offset + frames) && channel[size_t (i)] != untouched)
                    return "touched a sample outside the range";

                // Written as a negation because every comparison with NaN is false: NaN fails
                // here, while a plain >= would let it through.
                if (! (std::abs (channel[size_t (i)]) < runaway))
                    return "gave a sample that is not finite or ran away";
            }
        }

        return nullptr;
    }

private:
    // Far outside the noise and exact in binary, so it can be compared with != without a
    // tolerance.
    static constexpr float untouched = 1234.5f;

    // The limit must be above zero, or the remainder would be undefined.
    int below (int limit) { return int (random() % unsigned (limit)); }
    bool oneIn (int count) { return below (count) == 0; }
    float uniform (float from, float to) { return std::uniform_real_distribution (from, to) (random); }

    Rig& rig;
    std::minstd_rand random;
    std::array<std::array<float, 2 * blockSize>, 4> buffers {};
};

using Sweep = testing::TestWithParam<std::string>;

std::vector<std::string> getNames()
{
    std::vector<std::string> names;

    for (const auto& entry : getCatalogue())
        names.push_back (entry.name);

    return names;
}
} // namespace

// With --gtest_shuffle --gtest_repeat=N every repeat takes another course.
TEST_P (Sweep, SurvivesARestlessHostInRealTime)
{
    constexpr int blocksPerRate = 1500;
    // Without shuffling the seed is 1 and each run takes the same course. The seed is printed with
    // a failure, so that the course can be taken again.
    const auto seed = unsigned (GTEST_FLAG_GET (shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 1);
    Rig rig (GetParam());
    RestlessHost host (rig, seed);

    // One module goes through all four rates, up and down, so whatever it sized or tuned for the
    // last rate has to be put right by prepare().
    for (const float sampleRate : { 44100.0f, 192000.0f, 48000.0f, 96000.0f })
    {
        rig.context.setSampleRate (sampleRate);
        rig.module->prepare (&rig.context);

        for (int block = 0; block < blocksPerRate; ++block)
        {
            // A new probe for each block ties a fault to that block. It also covers the parameter
            // changes and the prepare() calls that the host makes between blocks.
            const RealtimeProbe probe;
            host.changeSomething();
            // The first 1125 blocks are loud and the last 375 silent, which lets tails decay
            // towards the tiniest values.
            const char* fault = host.playBlock (block < blocksPerRate * 3 / 4 ? 1.0f : 0.0f);

            if (probe.GetAllocations() + probe.GetLocks() + probe.GetWaits() > 0)
                fault = "allocated, locked or waited";

            ASSERT_STREQ (fault, nullptr) << "at " << sampleRate << " Hz in block " << block << ", seed " << seed;
        }
    }
}

TEST_P (Sweep, HoldsLoudNoiseAtEveryRateWithKnobsAnywhere)
{
    constexpr int randomSettings = 4;
    // Declared outside the loops, so each rate and setting draws new values, though the same ones
    // in every run.
    std::minstd_rand random (1);

    for (const float sampleRate : { 22050.0f, 44100.0f, 192000.0f })
    {
        // Setting 0 turns all knobs to 0, setting 1 turns them to 1, and 2 to 5 place them at
        // random.
        for (int setting = 0; setting < 2 + randomSettings; ++setting)
        {
            Rig rig (GetParam());
            rig.context.setSampleRate (sampleRate);

            for (int64_t slot = 0; slot < rig.module->getCount (1); ++slot)
                rig.module->setParameter (slot, setting < 2 ? float (setting)
                                                            : std::uniform_real_distribution (0.0f, 1.0f) (random));

            rig.module->prepare (&rig.context);
            const auto output = rig.run (noise (int (0.25f * sampleRate)));

            for (const auto* channel : { &output.left, &output.right })
                ASSERT_TRUE (
                    std::all_of (channel->begin(), channel->end(), [] (float x) { return std::abs (x) < runaway; }))
                    << "at " << sampleRate << " Hz, setting " << setting;
        }
    }
}

// Each knob in turn moves and goes back, on frames that are the same in every run. The others stand at their defaults,
// and then anywhere.
TEST_P (Sweep, SoundsTheSameAtEveryBufferSizeWhileKnobsMove)
{
    constexpr int framesPerMove = 2000, movesPerKnob = 4;
    static constexpr float stops[movesPerKnob - 1] { 0.2f, 0.5f, 0.8f };

    // Renders the whole course of moves in buffers of the given size. The generators are seeded
    // anew on each call, so that two results can differ through the buffer size alone.
    const auto play = [] (int bufferSize, bool fromAnywhere)
    {
        seedRandom (1);
        Rig rig (GetParam());
        std::minstd_rand random (1);

        for (int64_t slot = 0; fromAnywhere && slot < rig.module->getCount (1); ++slot)
            rig.module->setParameter (slot, std::uniform_real_distribution (0.0f, 1.0f) (random));

        rig.module->prepare (nullptr);
        // One stretch more than there are moves, as the first passes before any knob turns. Ten
        // slots give 41 stretches, or 82000 frames.
        const int frames = (movesPerKnob * int (rig.module->getCount (1)) + 1) * framesPerMove;
        Sound sound (noise (frames, 0.3f), noise (frames, 0.2f));
        float home = 0.0f;

        for (int at = 0, count = 0; at < frames; at += count)
        {
            // In the first 2000 frames move is -1. At frame 12000 it is 5, which is knob 1 at its
            // second stop.
            const int move = at / framesPerMove - 1, framesToMove = framesPerMove - at % framesPerMove;

            if (framesToMove == framesPerMove && move >= 0)
            {
                const int knob = move / movesPerKnob, stop = move % movesPerKnob;
                // The value is read before the first stop overwrites it, and kept over the next
                // three moves, the last of which puts it back.
                home = stop == 0 ? rig.module->getParameter (knob) : home;
                rig.module->setParameter (knob, stop < movesPerKnob - 1 ? stops[stop] : home);
            }

            // A call ends at the buffer's end or at the next move, whichever is nearer. Buffers of
            // 64 are cut to 16 frames before frame 2000 and continue with 48, back on their grid.
            count = rig.context.beginCall (std::min (bufferSize - at % bufferSize, framesToMove));
            rig.process (sound, at, count);
        }

        return sound;
    };

    for (const bool fromAnywhere : { false, true })
    {
        const Sound expected = play (4096, fromAnywhere);

        for (const int bufferSize : { 64, 100 })
        {
            const Sound sound = play (bufferSize, fromAnywhere);

            // The loudest deviation is turned back into a move by the same division as in play(),
            // which names the knob to look at: move 5 belongs to knob 1.
            for (const auto& deviation :
                 { difference (sound.left, expected.left), difference (sound.right, expected.right) })
                EXPECT_LT (peakOf (deviation), 1.0e-5f)
                    << "in buffers of " << bufferSize << ", after move " << loudestFrame (deviation) / framesPerMove - 1
                    << (fromAnywhere ? " from anywhere" : "");
        }
    }
}

TEST_P (Sweep, DescribesEverySlotAndIgnoresOthers)
{
    // Made without a rig and never prepared: slots must be described and set before any sound is
    // played.
    const auto module = createModule (GetParam(), nullptr, nullptr);
    const int64_t slots = module->getCount (1);
    ASSERT_GE (slots, module->getCount (0));

    for (int64_t slot = 0; slot < slots; ++slot)
    {
        ASSERT_NE (module->getDescriptor (slot), nullptr);

        // NaN and values beyond both ends come in as well, and none of them may show up as "nan"
        // in the text.
        for (const float value : { NAN, -1.0f, 2.0f, 0.4f })
        {
            Text text;
            module->setParameter (slot, value);
            const qvParameterType* type = module->getDescriptor (slot)->type;
            type->valueToDisplayText (text, module->getParameter (slot));
            EXPECT_EQ (std::string (text).find ("nan"), std::string::npos) << "slot " << slot;
            const float typed = type->textToValue (text, 0.5f);
            // A NaN would fail both comparisons, so it is caught here too.
            EXPECT_TRUE (typed >= 0.0f && typed <= 1.0f) << "slot " << slot << " reads " << text << " as " << typed;
        }
    }

    // One below the first slot, one past the last and one far off. Setting them does nothing, and
    // asking answers 0 or null.
    for (const int64_t outside : { int64_t (-1), slots, int64_t (1000) })
    {
        module->setParameter (outside, 1.0f);
        EXPECT_EQ (module->getParameter (outside), 0.0f);
        EXPECT_EQ (module->getDescriptor (outside), nullptr);
    }
}

TEST_P (Sweep, TakesBackEveryTextThatItShows)
{
    constexpr int steps = 200;
    Rig rig (GetParam());
    const int64_t slots = rig.module->getCount (1);

    // Switches turn the units of other slots.
    for (const float others : { 0.0f, 0.5f, 1.0f })
    {
        for (int64_t slot = 0; slot < slots; ++slot)
            rig.module->setParameter (slot, others);

        for (int64_t slot = 0; slot < slots; ++slot)
        {
            const auto descriptor = *rig.module->getDescriptor (slot);

            for (int step = 0; step <= steps; ++step)
            {
                Text shown, shownAgain;
                // The second argument lies on the other side of the range, so a parser that merely
                // hands it back would show a different text.
                const float v = float (step) / steps, farAway = v < 0.5f ? 0.9f : 0.1f;
                descriptor.type->valueToDisplayText (shown, v);
                // Texts are compared and not values, since a rounded text stands for many values
                // and cannot give back the exact one.
                descriptor.type->valueToDisplayText (shownAgain, descriptor.type->textToValue (shown, farAway));
                ASSERT_STREQ (shownAgain, shown) << descriptor.id << " at " << v << ", the others at " << others;
            }
        }
    }
}

TEST_P (Sweep, AnswersAnEditorWhileItPlaysOnTwoThreads)
{
    Rig rig (GetParam());
    // Relaxed order is enough for both atomics: they carry a flag and a count, and no other data
    // is read on the strength of them.
    std::atomic<bool> isPlaying { true };
    std::atomic<int> rounds { 0 };

    std::thread messageThread (
        [&]
        {
            // A round is one pass over all slots. The playing thread waits for three, so that the
            // two really overlap.
            for (; isPlaying.load (std::memory_order_relaxed); rounds.fetch_add (1, std::memory_order_relaxed))
            {
                for (int64_t slot = 0; slot < rig.module->getCount (1); ++slot)
                {
                    Text text;
                    const auto descriptor = *rig.module->getDescriptor (slot);
                    descriptor.type->valueToDisplayText (text, descriptor.defaultValue);
                    EXPECT_LE (descriptor.type->textToValue (text, 0.5f), 1.0f) << descriptor.id;
                }
            }
        });

    RestlessHost host (rig, 1);

    // Every switch that turns a unit is thrown both ways.
    for (int64_t step = 0; step < 2 * rig.module->getCount (1) || rounds.load (std::memory_order_relaxed) < 3; ++step)
    {
        // Two steps for each slot, first 0 and then 1: step 7 sets slot 3 to 1.
        rig.module->setParameter (step / 2 % rig.module->getCount (1), float (step % 2));
        host.changeSomething();
        // An ASSERT would return from the test here with the thread still joinable, and its
        // destructor would end the whole program.
        EXPECT_STREQ (host.playBlock (1.0f), nullptr);
    }

    rig.setTempo (97.0);
    // Still inside the overlap: the editor's thread goes on reading while the module is prepared
    // anew.
    rig.module->prepare (&rig.context);
    // Must come before join(), which would otherwise wait forever.
    isPlaying = false;
    messageThread.join();
}

// The module's name becomes the test's name, so it has to be unique and made of letters, digits
// and underscores.
INSTANTIATE_TEST_SUITE_P (, Sweep, testing::ValuesIn (getNames()), [] (const auto& test) { return test.param; });
