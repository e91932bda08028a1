#include "engine/dsp/VoiceState.h"
#include "tools/support/Signals.h"

#include <gtest/gtest.h>

using namespace signals;

TEST (DadsrEnvelope, RisesAndLoopsWhileItsGateIsOn)
{
    Vto::DadsrEnvelope envelope;
    envelope.length[Vto::DadsrEnvelope::attackStage] = 4;
    envelope.mode = Vto::DadsrEnvelope::loopMode;

    const auto tick = [&] (int)
    {
        if (envelope.remaining < 0)
            envelope.nextStage();

        return envelope.value = envelope.target - float (envelope.remaining--) * envelope.step;
    };

    envelope.trigger();
    EXPECT_EQ (generate (5, tick), (Signal { 0.0f, 0.25f, 0.5f, 0.75f, 1.0f }));
    EXPECT_EQ (peakOf (generate (20, tick)), 1.0f);
    envelope.release();
    EXPECT_EQ (peakOf (generate (200, tick)), 0.0f);
}

TEST (QuadOscillator, KeepsItsPlaceInTheCycleWhenTheWaveformChanges)
{
    Vto::QuadOscillator oscillator;
    oscillator.phase[1] = 0.9f;
    oscillator.widthBase[1] = 0.1f;
    oscillator.setWaveform (1, 4);
    EXPECT_NEAR (oscillator.phase[1], 0.15f, 1.0e-6f);
    oscillator.setWaveform (1, 6);
    EXPECT_NEAR (oscillator.phase[1], 0.9f, 1.0e-6f);
    EXPECT_EQ (oscillator.waveform[1], 5);
    EXPECT_FLOAT_EQ (oscillator.width[1], 0.385f);
}
