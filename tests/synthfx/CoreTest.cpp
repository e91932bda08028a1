#include "synthfx/core/StereoEffect.h"
#include "synthfx/core/TimeTypes.h"
#include "tools/support/ModuleBench.h"

#include <gtest/gtest.h>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
const qvParameterTypeStyleMix styleMix { "F", "S" };
const qvParameterTypeInt semitones { "%+d", "st", -12, 24, 12 };
const qvParameterTypeMilliseconds roundTrip { "%.0f", 1.0f, 12000.0f, 0.5f };
const qvParameterTypeReverbDecay decay;
const qvParameterTypeCompAttackSM attack;
const qvParameterTypeCompReleaseSM release;
const qvParameterTypeExp longTime { "", "%.0f ms", 2.0f, 4000.0f };
const auto shortTime = secondsRange (0.00001f, 0.1f);
} // namespace

TEST (HostContext, FollowsRateAndTempoAndRefusesAnImpossibleTempo)
{
    HostContext context;
    context.setSampleRate (48000.0f);
    EXPECT_DOUBLE_EQ (context.samplesPerBeat, 24000.0);

    for (const double refused : { 120.0, 0.0, -5.0, double (NAN), double (INFINITY) })
        EXPECT_FALSE (context.setTempo (refused));

    EXPECT_TRUE (context.setTempo (60.0));
    EXPECT_DOUBLE_EQ (context.samplesPerBeat, 48000.0);
    context.advance (24000);
    EXPECT_DOUBLE_EQ (context.songPosition, 0.5);
}

TEST (ParameterTypes, ShowValues)
{
    const std::tuple<const qvParameterType*, float, const char*> cases[] {
        { &types::highCut, 0.0f, "1.00 kHz" },
        { &types::highCut, 1.0f, "20.0 kHz" },
        { &types::lowCut, 0.5f, "141 Hz" },
        { &types::lowCutTable, 0.505f, "144 Hz" },
        { &shortTime, 0.0f, "10.0 us" },
        { &types::dB12, 0.5f, "0.0 dB" },
        { &types::dB12, 0.0f, "-Inf dB" },
        { &types::pan, 0.0f, "L 100 " },
        { &types::pan, 0.5f, "<C> " },
        { &types::delayRatio, 0.0f, "50:100 " },
        { &types::delayRatio, 0.75f, "100:75 " },
        { &types::lfoRate, 0.0f, "0.01 Hz" },
        { &types::lfoRate, 0.5f, "1.00 Hz" },
        { &types::lfoRate, 1.0f, "10.00 Hz" },
        { &types::onOff, 1.0f, "On " },
        { &types::biPercent, 0.499f, "0 %" },
        { &types::q, 1.0f, "10.00 " },
        { &styleMix, 0.25f, "F:100% S:50% " },
        { &semitones, 0.75f, "+6 st" },
        { &roundTrip, 0.44f, "1.16 s" },
        { &roundTrip, 0.0f, "1 ms" },
        { &decay, 0.5f, "1.9 s" },
        { &decay, 1.0f, "+inf s" },
        { &attack, 0.5f, "0.45 ms" },
        { &release, 1.0f, "2500 ms" },
    };

    for (const auto& [type, value, expected] : cases)
    {
        Text text;
        type->valueToDisplayText (text, value);
        EXPECT_STREQ (text, expected);
    }
}

TEST (ParameterTypes, ReadTypedTexts)
{
    constexpr float kept = 0.3f;
    const std::tuple<const qvParameterType*, const char*, float> cases[] {
        { &types::highCut, "1k5", 0.13535f },
        { &types::highCut, "1,5", 0.13535f },
        { &types::highCut, "99k", 1.0f },
        { &types::lowCut, "abc", kept },
        { &types::lowCut, nullptr, kept },
        { &shortTime, "1.00 ms", 0.5f },
        { &types::onOff, "Off", 0.0f },
        { &types::onOff, "On", 1.0f },
        { &types::divisions, "8T", 14.0f / 15.0f },
        { &types::divisions, " 8", 12.0f / 15.0f },
        { &types::divisions, "x", kept },
        { &types::lfoRate, "5", 0.87076f },
        { &types::pan, "l 50", 0.25f },
        { &types::pan, "50", 0.75f },
        { &types::pan, "<C>", 0.5f },
        { &types::dB12, "0", 0.5012f },
        { &types::dB12, "-200", 0.0f },
        { &types::dB12, "-Inf dB", 0.0f },
        { &types::percent, "1e30", 1.0f },
        { &longTime, "4000 ms", 1.0f },
        { &roundTrip, "1.5 s", 0.5f },
        { &roundTrip, "1500 ms", 0.5f },
        { &decay, "+inf s", 1.0f },
        { &types::q, "1", 0.5263f },
        { &types::q, "x", kept },
        { &types::delayRatio, "75:100", 0.25f },
        { &semitones, "6.9", 0.75f },
        { &decay, "1.9", 0.5f },
        { &decay, "200", 1.0f },
        { &release, "500.3", 0.5f },
    };

    for (const auto& [type, text, expected] : cases)
        EXPECT_NEAR (type->textToValue (text, kept), expected, 3.0e-4f) << (text != nullptr ? text : "no text");
}

TEST (ParameterTypes, CutLongTextsAndStepWithinTheRange)
{
    Text text;
    qvParameterTypeString (std::string (1000, 'x').c_str()).valueToDisplayText (text, 0.0f);
    EXPECT_EQ (std::string (text).size(), 255u);
    EXPECT_FLOAT_EQ (semitones.stepValue (0.25f, 1, 2), 0.75f);
    EXPECT_FLOAT_EQ (types::percent.stepValue (0.99f, 1, 2), 1.0f);
}

TEST (Module, EachInstanceShowsItsOwnUnit)
{
    Rig synced ("Decimator", { { "LfoSync", 1.0f } }), free ("Decimator");
    EXPECT_EQ (free.text ("LfoRate"), "1.00 Hz");
    EXPECT_EQ (synced.text ("LfoRate"), "2T ");
    EXPECT_EQ (free.text ("LfoRate"), "1.00 Hz");
}

TEST (Module, RefusesARowThatDoesNotStandWhereItsSlotCounts)
{
    struct Swapped : qvDSP
    {
        explicit Swapped (int first) : qvDSP (nullptr, nullptr)
        {
            const ParameterDescriptor table[] { { first, "A", "A", &types::percent, 0.0f },
                                                { 1 - first, "B", "B", &types::percent, 0.0f } };
            setParameterTable (table);
        }
    };

    EXPECT_NO_THROW (Swapped (0));
    EXPECT_THROW (Swapped (1), std::logic_error);
}

TEST (Module, SleepsOnceItsTailHasEnded)
{
    Rig rig ("StereoPanTrim", { { "LeftLevel", 0.0f } });
    Sound block (constant (1.0f, blockSize));
    EXPECT_EQ (rig.process (block, 0, blockSize, silentInputFlag), silentInputFlag | silentOutputFlag);
    EXPECT_EQ (block.left[0], 1.0f);
    EXPECT_EQ (rig.process (block, 0, blockSize, silentOutputFlag), 0u);

    block = silence (blockSize);
    int tail = 0;

    while (tail < second && rig.process (block, 0, blockSize, silentInputFlag) == silentInputFlag)
        tail += blockSize;

    EXPECT_EQ (tail, second / 5);
}

TEST (Module, GlidesArriveAtAnyRateAndValueWithoutALeap)
{
    for (const float sampleRate : { 44100.0f, 192000.0f })
    {
        for (const float target : { 0.7f, 1.0f, 12.0f, 4608.0f }) // the last a delay in frames
        {
            Glide glide { target };
            float before = 0.0f;

            for (int period = 0; glide.current != target; ++period)
            {
                ASSERT_LT (period * blockSize, sampleRate) << target;
                before = glide.current;
                glide.begin (32.0f / sampleRate, blockSize);

                for (int frame = 0; frame < blockSize; ++frame)
                    glide.next();
            }

            EXPECT_NEAR (before, target, std::max (1.0e-4f, 2.0e-5f * target));
        }
    }
}

TEST (Module, GlidesDoNotOvershootInACallBeyondTheBlockSize)
{
    Rig rig ("StereoPanTrim");
    rig.set ("LeftLevel", 0.0f);
    Sound sound (constant (1.0f, second));
    rig.process (sound, 0, second);
    EXPECT_LE (peakOf (sound.left), 1.0f);
    EXPECT_EQ (sound.left.back(), 0.0f);
}

TEST (Module, FadesFromOneChoiceToTheNext)
{
    struct Inverter : StereoEffect
    {
        Inverter (qvDSP_Parent* = nullptr, HostContext* = nullptr) : StereoEffect (nullptr, nullptr)
        {
            const ParameterDescriptor table[] { { "On", "On", &types::onOff, 0.0f } };
            setParameterTable (table);
            addSwitches (*this, { 0 });
        }

        void apply (int, float v) override { gain = v < 0.5f ? 1.0f : -1.0f; }
        void render (Block block) override
        {
            block.transform ([this] (Stereo x) { return gain * x; });
        }

        /** Plays a bass tone, with a new choice whenever so many frames have passed. */
        Channel play (int framesPerChoice, int numChoices)
        {
            Sound sound (sine (55.0, framesPerChoice * numChoices, 0.5f));
            HostContext host;
            host.blockSize = bench::blockSize;
            host.setSampleRate (rate);
            prepare (&host);

            for (int offset = 0; offset < int (sound.left.size()); offset += blockSize)
            {
                if (offset % framesPerChoice == 0)
                    setParameter (0, offset / framesPerChoice % 2 == 0 ? 1.0f : 0.0f);

                float* const channels[] { sound.left.data(), sound.right.data() };
                uint64_t flags = 0;
                process (channels, channels, blockSize, &flags, offset);
            }

            return sound.left;
        }

        float gain = 0.0f;
    };

    const auto slow = Inverter().play (1024, 9);
    const auto tone = sine (55.0, int (slow.size()), 0.5f);
    EXPECT_LT (signals::clickIn (slow), 0.001f);
    EXPECT_EQ (slow[0], -tone[0]) << "a choice from before the first block needs no fade";

    for (int i = 0; i < 8; ++i)
        EXPECT_EQ (slow[size_t (i * 1024 + 1023)], (i % 2 == 0 ? -1 : 1) * tone[size_t (i * 1024 + 1023)]) << i;

    const auto restless = Inverter().play (blockSize, 400);
    EXPECT_LT (signals::clickIn (restless), 0.001f);
    EXPECT_GT (rmsOf (restless), 0.2f) << "one that never rests is still heard";
}
