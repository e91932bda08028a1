#include "synthfx/reverb/AnimatedReverbNetwork.h"

namespace Belvik::Qz4M
{
namespace
{
constexpr AllpassChains::Lengths firstLengths {
    Quad { 487.1f, 492.2f, 509.3f, 617.4f },     Quad { 719.1f, 741.2f, 761.3f, 856.4f },
    Quad { 1069.1f, 1098.2f, 1123.3f, 1227.4f }, Quad { 1567.1f, 1603.2f, 1657.3f, 1799.4f },
    Quad { 2309.1f, 2339.2f, 2431.3f, 2879.4f }, Quad { 3407.1f, 3529.2f, 3607.3f, 4123.4f },
};

constexpr AllpassChains::Lengths secondLengths {
    Quad { 659.5f, 701.6f, 739.7f, 783.8f },     Quad { 971.5f, 1023.6f, 1093.7f, 1133.8f },
    Quad { 1433.5f, 1601.6f, 1613.7f, 1699.8f }, Quad { 2113.5f, 2222.6f, 2381.7f, 2503.8f },
    Quad { 3119.5f, 3337.6f, 3511.7f, 3788.8f }, Quad { 4329.5f, 4603.6f, 4899.7f, 5179.8f },
};

constexpr int mirroredRouting = 8;
} // namespace

void AnimatedReverbNetwork::Sweep::turn()
{
    const bool rises = offset <= std::floor (0.5f * course.excursion);

    // A fall covers the way that the rise has come, however the depth has changed since.
    course = { rises ? pending.excursion : course.excursion, pending.increment };
    offset = rises ? 0.0f : course.excursion;
    slope = (rises ? 4.0f : -4.0f) * course.excursion * course.increment;
}

inline Stereo AnimatedReverbNetwork::Sweep::next()
{
    if ((phase += course.increment) > 1.0f)
    {
        phase -= 1.0f;
        turn();
    }

    offset += std::min (phase, 1.0f - phase) * slope;
    mirror += clip (course.excursion - mirror, 0.1f);
    const float held = std::clamp (offset, 0.0f, limit);
    return Stereo { held, std::clamp (mirror - held, 0.0f, limit) };
}

AnimatedReverbNetwork::Bank::Bank (const AllpassChains::Lengths& lengths)
    : lines (lengths, { 0.8f, 0.7f, 0.6f, 0.5f, 0.4f, 0.3f })
{
}

AnimatedReverbNetwork::AnimatedReverbNetwork() : banks { Bank (firstLengths), Bank (secondLengths) } {}

void AnimatedReverbNetwork::prepare (float sampleRate)
{
    rate = std::max (sampleRate, lowestNetworkRate);
    const auto longestSweep = int (0.025f * rate);
    sweep = {};
    sweep.limit = float (longestSweep - 1);
    fade.prepare (rate);
    gains.coefficient = onePoleCoefficient (10.0f / rate);

    // Shares of Nyquist, but no higher than at 48 kHz, or there would be no treble to damp.
    const float share = std::min (48000.0f / rate, 1.0f);

    for (auto& bank : banks)
    {
        bank.lines.prepare (rate, longestSweep);
        bank.decay.setLowCrossover (0.75f * share);
        bank.decay.setHighCrossover (0.4f * share);
        bank.decay.clear();
    }
}

void AnimatedReverbNetwork::settle()
{
    fade.finish();
    applySpace();
    sweep.turn();
    sweep.mirror = sweep.course.excursion;
    gains.state = gainTargets;
}

void AnimatedReverbNetwork::setSpace (float newSize, float newDiffusion)
{
    if (newSize != size || newDiffusion != diffusion)
        fade.request();

    size = newSize;
    diffusion = newDiffusion;
}

void AnimatedReverbNetwork::applySpace()
{
    for (auto& bank : banks)
        bank.lines.setShape (size, diffusion);
}

void AnimatedReverbNetwork::setDecay (float time, float lowTilt, float highTilt)
{
    for (auto& bank : banks)
    {
        bank.decay.setTime (time);
        bank.decay.setTimeLow (lowTilt);
        bank.decay.setTimeHigh (highTilt);
    }
}

void AnimatedReverbNetwork::setModulationRouting (int row)
{
    for (int line = 0; line < 8; ++line)
    {
        Bank& bank = banks[size_t (line / 4)];
        const int lane = line % 4;
        const bool isMirrored = row == mirroredRouting && (lane == 1 || lane == 2);
        bank.mirrored[lane] = isMirrored ? 1.0f : 0.0f;
        bank.swept[lane] = line <= row && ! isMirrored ? 1.0f : 0.0f;
    }
}

void AnimatedReverbNetwork::setModulation (float hertz, float depth)
{
    sweep.pending = { std::floor (depth * 0.5f * rate / std::sqrt (hertz)), 2.0f * hertz / rate };
}

inline Quad AnimatedReverbNetwork::run (Bank& bank, Quad input, Quad feedback, Stereo offsets, float level)
{
    const Quad late = bank.lines.output;
    input += bank.decay.process (feedback);

    if (sum (offsets) > 0.0f)
        bank.lines.process (input, level, bank.swept * offsets[0] + bank.mirrored * offsets[1]);
    else
        bank.lines.process (input, level);

    return bank.lines.tap * gains.state[0] + late * gains.state[1];
}

void AnimatedReverbNetwork::process (Stereo* frames, int count)
{
    for (Stereo* x = frames; x < frames + count; ++x)
    {
        const float level = fade.next(), left = (*x)[0], right = (*x)[1];
        const Stereo offsets = sweep.next();
        gains.lowPass (gainTargets);

        const Quad a = banks[0].lines.output, b = banks[1].lines.output;
        const Quad drive = Quad { b[0], a[2], a[0], a[2] } - Quad { a[1], b[2], b[0], -a[2] };
        const Quad first = run (banks[0], Quad { left, right, right, left }, crossFeed (a), offsets, level);
        const Quad second = run (banks[1], Quad { right, left, left, right }, drive, offsets, level);
        *x =
            0.71f * Stereo { first[0] + first[3] + second[1] + second[2], first[1] + first[2] + second[0] + second[3] };
    }
}

void AnimatedReverbNetwork::endControlPeriod()
{
    if (fade.endControlPeriod())
        applySpace();
}
} // namespace Belvik::Qz4M
