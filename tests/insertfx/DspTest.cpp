// The library's ground: sample rate, tables, conversion, clock, LFOs and the small shared routines.
#include "insertfx/InsertFx.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{
struct Dsp : testing::Test
{
    Dsp()
    {
        Y47SetSampleRate (44100.0f);
        MetronomeInitialize (&clock, 44100.0f);
    }

    Metronome clock;
};

TEST_F (Dsp, CoefficientsAndFrequenciesFollowTheRate)
{
    EXPECT_EQ (gFxParamSmoothCoeff, 0.98585296f);
    EXPECT_EQ (gFxParamSmoothHardCoeff, 0.99857736f);
    EXPECT_EQ (gFxParamSmoothFastCoeff, 0.86741686f);

    for (const auto& [fraction, hz] : { std::pair { 0.0, 0.02 }, { 0.5, 21.0 }, { 0.75, 680.48 }, { 1.0, 22050.0 } })
        EXPECT_NEAR (filter_freq_hz_from_fractionFX (fraction), hz, 1e-5 * hz);

    for (const auto& [rate, top] : { std::pair { 32000.0f, 16000.0 }, { 96000.0f, 22050.0 } })
    {
        Y47SetSampleRate (rate);
        EXPECT_NEAR (filter_freq_hz_from_fractionFX (1.0), top, 1e-6);
        EXPECT_FLOAT_EQ (gY47FunctionFXLfoRateToIncrement[1024], 200.0f * 64.0f / rate);
    }
}

TEST_F (Dsp, SettingTheSameRateAgainWritesNoTable)
{
    gY47FunctionFXFilterAllpass[0] = 7.0f;
    Y47SetSampleRate (44100.0f);
    EXPECT_EQ (gY47FunctionFXFilterAllpass[0], 7.0f);
    Y47FunctionGenerateFX();
}

TEST_F (Dsp, TablesThatNoEffectReads)
{
    EXPECT_LT (gY47FunctionFXEnvelopeLogarithmic[68], 0.0f);
    EXPECT_FLOAT_EQ (gY47FunctionFXEnvelopeLogarithmic[1024], 0.97672266f);
    EXPECT_FLOAT_EQ (gY47FunctionFXEnvelopeTimeToIncrement[1024], 64.0f / (30.0f * 44100.0f));
    EXPECT_EQ (gY47FunctionFXNoteOffsetToRateMultiplier[1024], 1024.0f);
}

TEST_F (Dsp, WaveTables)
{
    for (int i = 0; i <= 1024; ++i)
        ASSERT_EQ (gY47SineTable[i], i % 512 == 0 ? 0.0f : float (std::sin (2.0 * M_PI * i / 1024))) << i;

    for (const auto& [index, steps] :
         { std::pair { 1, 1 }, { 257, 256 }, { 513, 0 }, { 769, -256 }, { 770, -256 }, { 1023, -3 }, { 1024, 0 } })
        EXPECT_EQ (gY47TriTable[index], float (steps * 4.0 / 1025)) << index;

    EXPECT_EQ (LFOGetLookupTableFunction (7) (-0.25f), -1.0f);
    EXPECT_EQ (LFOGetLookupTableFunction (1) (1.25f), 0.99902439f);
}

TEST_F (Dsp, ParametersConvertByType)
{
    const struct
    {
        unsigned type;
        int value;
        float max, scale, modulation, expected;
    } cases[] = {
        { FXPARAM_UNUSED, 5, 10, 1, 0, 0.0f },
        { FXPARAM_PERCENT, 50, 100, 1, 1, 1.0f },
        { FXPARAM_MIX | 0x8000, 20, 100, 1, 0.5f, 0.45f },
        { FXPARAM_PERCENT, 20, 100, 1, -1, 0.0f },
        { FXPARAM_MILLISECONDS, 100, 2000, 1, 0, 4410.0f },
        { FXPARAM_SHELF_DB, 60, 180, 0.1f, 0, 0.99526238f },
        { FXPARAM_CUTOFF, 65535, 65535, 1, 0, 1.0f },
        { FXPARAM_GAIN_DB, 99, 20, 1, 0, 10.0f },
        { 99, 7, 10, 1, 0, 7.0f },
    };

    for (const auto& c : cases)
        EXPECT_FLOAT_EQ (FxParamConverter (c.type, c.value, 0.0f, c.max, c.scale, c.modulation), c.expected) << c.type;

    EXPECT_EQ (Y47GainToDb (0.0001f), -1000.0f);
    EXPECT_FLOAT_EQ (Y47GainToDb (10.0f), 20.0f);
    EXPECT_EQ (Y47LowpassDelay (0.5f), 1.0f);
    EXPECT_EQ (Y47LowpassDelay (0.0f), 0.0f);
    EXPECT_EQ (Y47BitsSet (0x80000101u), 3);
}

TEST_F (Dsp, ClockKnowsItsNotes)
{
    EXPECT_EQ (MetronomeGetBeatDuration (&clock, 1), 705600.0f);
    EXPECT_EQ (MetronomeGetBeatDuration (&clock, 8), 1.5f * 22050.0f);
    EXPECT_FLOAT_EQ (MetronomeGetIncrementPerBuffer (&clock, 9), 64.0f / 22050.0f);
    EXPECT_STREQ (MetronomeNoteDurationToText (8), "1/2.");
    EXPECT_STREQ (MetronomeNoteDurationToText (16), "-");
    EXPECT_STREQ (MetronomeNoteDurationToText (-1), "-");
}

TEST_F (Dsp, ClockKeepsItsPhaseUntilAResetIsDue)
{
    MetronomeResetAtTimecode (&clock, 500);
    MetronomeUpdate (&clock, 499);
    MetronomeSetBPM (&clock, 1205, 44100.0f);
    EXPECT_EQ (clock.bpm, 120.5f);
    EXPECT_FLOAT_EQ (clock.phase[9], 64.0f / 22050.0f);

    MetronomeUpdate (&clock, 500);
    EXPECT_EQ (clock.phase[9], 0.0f);
    MetronomeUpdate (&clock, 501);
    EXPECT_GT (clock.phase[9], 0.0f);

    MetronomeResetAtTimecode (&clock, 0);
    MetronomeUpdate (&clock, 0);
    EXPECT_EQ (clock.phase[0], 0.0f);
}

TEST_F (Dsp, SyncedLfoCrossfadesOneRequestAtATime)
{
    LFOBeatSync lfo;
    LFOBeatSyncInit (&lfo, LFO_SHAPE_SINE, 0);
    LFOBeatSyncSet (&lfo, 9);
    EXPECT_EQ (lfo.current, 9);

    clock.phase[9] = 0.25f;
    clock.phase[11] = 0.75f;
    LFOBeatSyncSet (&lfo, 11);

    for (int update = 0; update < 100; ++update)
    {
        LFOBeatSyncUpdate (&lfo);
        LFOBeatSyncSet (&lfo, 13);
        ASSERT_NEAR (LFOBeatSyncRead (&clock, &lfo, 0.0f), 1.0f - 0.02f * float (update), 1e-5f);
    }

    LFOBeatSyncUpdate (&lfo);
    EXPECT_EQ (lfo.current, 11);
    EXPECT_EQ (lfo.next, 13);
}

TEST_F (Dsp, DelayTapCrossfadesOneTargetAtATime)
{
    DelayTap tap { 100.0f, 100.0f, 200.0f, 1.0f, 1.0f };
    DelayTapUpdate (&tap);
    EXPECT_EQ (tap.time, 200.0f);

    tap.targetTime = 300.0f;
    int updates = 0;

    for (; tap.time == 200.0f && updates < 2000; ++updates)
        DelayTapUpdate (&tap);

    EXPECT_EQ (updates, 970);
    EXPECT_EQ (tap.previousTime, 200.0f);
    EXPECT_EQ (tap.time, 300.0f);
}

TEST_F (Dsp, SoftKneeJoinsBothLines)
{
    CompressorUtil curve {};
    CompressorUtilSoftKneeCoefs (&curve, -20.0f, 0.25f, 6.0f);

    for (const auto& [x, y] :
         { std::pair { curve.kneeStart, -26.0f }, { curve.kneeEnd, -18.5f }, { -20.0f, -21.125f } })
        EXPECT_FLOAT_EQ (curve.kneeA * x * x + curve.kneeB * x + curve.kneeC, y);
}

TEST_F (Dsp, OversamplingLowpassRunsAcrossTheLanes)
{
    float state[4], lanes[256] = { 1.0f };
    DistortionUtilInit();
    OversampleFilterInit (state);
    OversampleFilterProcess (state, lanes);

    for (const auto& [index, value] :
         { std::pair { 64, 0.0f }, { 128, 0.052350f }, { 192, 0.139595f }, { 1, 0.220328f }, { 65, 0.260906f } })
        EXPECT_NEAR (lanes[index], value, 1e-6f) << index;

    for (int block = 0; block < 2; ++block)
    {
        std::fill_n (lanes, 256, 1.0f);
        OversampleFilterProcess (state, lanes);
    }

    EXPECT_NEAR (lanes[0], 1.0f, 1e-6f);
}
} // namespace
