#include "synthfx/lofi/Wear.h"

namespace Belvik::Qz4M
{
const std::array<float, DriftingLfo::waveLength + 1> DriftingLfo::wave = []
{
    constexpr double harmonics[] { 0.99849, 0.01277, -0.00236, -0.00190, -0.00119, -0.00076, -0.00050 };
    std::array<float, waveLength + 1> points {};

    for (size_t i = 0; i < waveLength; ++i)
        for (size_t h = 0; h < std::size (harmonics); ++h)
            points[i] -= float (harmonics[h] * std::sin (2.0 * pi * double ((h + 1) * i) / waveLength));

    return points;
}();

void DriftingLfo::reset (float rate, float newDrawsPerCycle, float newSmoothing, double startPhase)
{
    inverseRate = 1.0f / rate;
    drawsPerCycle = newDrawsPerCycle;
    speed.coefficient = newSmoothing;
    phase = startPhase;
    clock = {};
}

void DriftingLfo::drawRate()
{
    drawnHertz = setHertz * std::exp2 (0.5f * (dice.nextBipolar() + dice.nextBipolar()) * drift);
    clock.countdown = int (1.0f / (inverseRate * std::max (1.0f, drawsPerCycle * drawnHertz)));
}

void WowAndFlutter::reset (float tickRate, float smoothingSeconds, double startPhase)
{
    const float smoothing = timeCoefficient (smoothingSeconds, tickRate);
    fast.reset (tickRate, 1.0f, smoothing, startPhase);
    slow.reset (tickRate, 4.0f, smoothing, startPhase);
    balance.coefficient = rightOffset.coefficient = smoothing;
}

void WowAndFlutter::snap()
{
    fast.snap();
    slow.snap();
    balance.state = wantedBalance;
    rightOffset.state = wantedRightOffset;
}
} // namespace Belvik::Qz4M
