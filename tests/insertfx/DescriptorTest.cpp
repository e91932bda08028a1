// What holds for every effect, seen through its descriptor.
#include "insertfx/EffectHost.h"
#include "support/RealtimeProbe.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <climits>

extern "C" float RunLowShelfFromC (void* state);

namespace
{
class EveryEffect : public testing::TestWithParam<const FXBASE*>
{
protected:
    const FXBASE& fx = *GetParam();

    // Their filters keep an offset against denormals, and run on through a reset.
    const bool hasVintageFilter = &fx == &TovaskEmulator || &fx == &FerlinEmulator;
};

std::string nameOf (const testing::TestParamInfo<const FXBASE*>& info)
{
    std::string name = info.param->name;
    name.erase (std::remove_if (name.begin(), name.end(), [] (char c) { return ! std::isalnum (c); }), name.end());
    return name;
}

INSTANTIATE_TEST_SUITE_P (All, EveryEffect, testing::ValuesIn (allEffects), nameOf);

TEST_P (EveryEffect, StaysFiniteAndInsideItsStateAtEveryRateAndExtreme)
{
    const Audio burst = Audio::noise (4, 1.0f), longNoise = Audio::noise (150, 1.0f);
    std::minstd_rand random;

    for (const float rate : { 8000.0f, 44100.0f, 48000.0f, 96000.0f, 192000.0f })
    {
        SCOPED_TRACE (rate);
        EffectHost host (fx, {}, rate);
        EXPECT_LE (host.process (Audio (100)).peak(), hasVintageFilter ? 1e-7f : 0.0f);

        for (int i = 0; i < fx.numParams; ++i)
        {
            const FXPARAM& row = fx.params[i];

            for (const float modulation : { 1.0f, -1000.0f, NAN, 0.0f })
            {
                fx.setParamModulation (host.state(), i, modulation);
                EXPECT_LT (host.process (burst).peak(), INFINITY) << row.name << " modulated by " << modulation;
            }

            for (const int value : { row.minValue, row.maxValue, row.minValue - 50, row.maxValue + 50, INT_MIN, INT_MAX,
                                     row.defaultValue })
            {
                fx.setParam (host.state(), i, value);
                EXPECT_LT (host.process (burst).peak(), INFINITY) << row.name << " gliding to " << value;
                fx.sync (host.state());
                EXPECT_LT (host.process (burst).peak(), INFINITY) << row.name << " at " << value;
            }
        }

        // All at the bottom, all at the top, and then mixtures of both ends.
        for (int corner = 0; corner < 6; ++corner)
        {
            for (int i = 0; i < fx.numParams; ++i)
                fx.setParam (host.state(), i, (corner < 2 ? corner : random() % 2) ? INT_MAX : INT_MIN);

            fx.reset (host.state());
            EXPECT_LT (host.process (longNoise).peak(), 1e4f) << "corner " << corner;
        }

        EXPECT_TRUE (host.fencesAreIntact());
    }
}

TEST_P (EveryEffect, SoundsTheSameWhateverItsStateHeldAndAgainAfterAReset)
{
    const Audio noise = Audio::noise (400, 0.5f);
    const Audio expected = EffectHost (fx, {}, 44100.0f, 0x00).process (noise);
    EffectHost host (fx, {}, 44100.0f, 0x3f);
    EXPECT_TRUE (host.process (noise).samples == expected.samples);
    EXPECT_GT (expected.peak(), 0.01f);

    if (hasVintageFilter || &fx == &Chorus2)
        return;

    if (auto* clock = fx.getMetronome (host.state()))
        MetronomeInitialize (clock, 44100.0f);

    fx.reset (host.state());
    EXPECT_TRUE (host.process (noise).samples == expected.samples);
}

TEST_P (EveryEffect, EachParameterIsHeardAndADryMixIsTheInput)
{
    const Audio noise = Audio::noise (750, 1.0f);

    // Unequal and away from the ends, so that no control switches off another; times are short enough to repeat.
    const auto ordinaryValue = [this] (int index)
    {
        const FXPARAM& row = fx.params[index];
        return row.type == FXPARAM_NOTE ? 13 : row.minValue + (row.maxValue - row.minValue) / (4 + index % 2);
    };

    const auto render = [&] (int index, int value)
    {
        EffectHost host (fx);

        for (int i = 0; i < fx.numParams; ++i)
            fx.setParam (host.state(), i, i == index ? value : ordinaryValue (i));

        fx.reset (host.state());
        return host.process (noise).samples;
    };

    for (int i = 0; i < fx.numParams; ++i)
    {
        const FXPARAM& row = fx.params[i];

        if (row.type == FXPARAM_UNUSED)
            continue;

        const auto atMinimum = render (i, row.minValue);
        EXPECT_TRUE (atMinimum != render (i, row.maxValue)) << row.name;
        EXPECT_TRUE (row.type != FXPARAM_MIX || atMinimum == noise.samples);
    }
}

TEST_P (EveryEffect, KeepsRawValuesAndRefusesForeignIndices)
{
    EffectHost host (fx);

    for (int i = 0; i < fx.numParams; ++i)
    {
        EXPECT_EQ (fx.getParam (host.state(), i), fx.params[i].defaultValue);
        EXPECT_EQ (fx.setParam (host.state(), i, fx.params[i].maxValue + 50), 0);
        EXPECT_EQ (fx.getParam (host.state(), i), fx.params[i].maxValue + 50);
    }

    for (const int index : { fx.numParams, -1, INT_MIN })
    {
        const int refusal = fx.numParams > 0 ? -1 : 0;
        EXPECT_EQ (fx.setParam (host.state(), index, 1), refusal);
        EXPECT_EQ (fx.setParamModulation (host.state(), index, 1.0f), refusal);
        EXPECT_EQ (fx.getParam (host.state(), index), 0);
    }

    const bool followsTempo = std::string (fx.name).find ("Sync") != std::string::npos;
    EXPECT_EQ (fx.getMetronome (host.state()), followsTempo ? host.state() : nullptr);
    EXPECT_STREQ (fx.pageNames[fx.numPages], ".");
}

TEST_P (EveryEffect, IsFitForTheAudioThread)
{
    EffectHost host (fx);
    Audio broken = Audio::noise (4, 1e30f), tail = Audio::impulse (1500, 0, 1e-30f, 1e-30f);
    broken.samples[130] = INFINITY;
    broken.samples[261] = NAN;

    const RealtimeProbe probe;
    tail = host.process (std::move (tail));
    broken = host.process (std::move (broken));
    fx.setParam (host.state(), 0, 1);
    fx.reset (host.state());
    fx.sync (host.state());
    EXPECT_EQ (probe.GetAllocations() + probe.GetLocks() + probe.GetWaits(), 0);

    const auto isDenormal = [] (float sample) { return std::fpclassify (sample) == FP_SUBNORMAL; };
    EXPECT_TRUE (std::none_of (tail.samples.begin(), tail.samples.end(), isDenormal));

    const volatile float smallest = FLT_MIN;
    EXPECT_GT (smallest / 2, 0.0f) << "The host's floating-point mode was not restored";
}

TEST (Descriptors, ResetLeavesDelayMemoryUntouched)
{
    EffectHost host (TapeDelayBeatSync);
    const auto* bytes = static_cast<const unsigned char*> (host.state());
    EXPECT_GT (std::count (bytes, bytes + TapeDelayBeatSync.stateSize, 0xff), (16 << 20) - 1);
}

TEST (Descriptors, RunFromPlainC)
{
    std::vector<char> state (size_t (LPShelvingFilter.stateSize), -1);
    EXPECT_NEAR (RunLowShelfFromC (state.data()), 0.498816f, 1e-5f);
}
} // namespace
