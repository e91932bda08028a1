// Plays one row of a wavetable four times at once, each lane with its own detune, phase offset and levels.
#pragma once

#include "engine/dsp/HalfBand.h"
#include "engine/dsp/Smoother.h"
#include "engine/dsp/Values.h"
#include "engine/framework/Simd.h"
#include "engine/oscillators/wavetable/WavetableDefinition.h"

namespace Vto
{
constexpr size_t numWavetableLanes = 4;
using WavetableLanes = VSimd<float, numWavetableLanes>;

/** A one-pole glide in each lane, to a target that may move as a ramp. Unlike a Smoother it settles within the block,
    after 99.9 % of the way. */
class LaneDezipper
{
public:
    using Lanes = WavetableLanes;

    void setTime (float ms, float rate) { coefficient = ms > 0 ? 1 - std::exp (-2 * pi / (ms * 0.001f * rate)) : 1; }

    void setTarget (Lanes value, int rampFrames = 0)
    {
        ramp.start (value, rampFrames);
        threshold = abs (value - current) * 0.001f;
        settled = false;
    }

    void snap()
    {
        ramp.start (ramp.target, 0);
        current = ramp.target;
        settled = true;
    }

    Lanes next()
    {
        Lanes const target = ramp.target;

        if (settled)
            return target;
        if (ramp.remaining > 0)
            return current += (ramp.next() - current) * coefficient;

        current += (target - current) * coefficient;
        settled = true;

        for (size_t k = 0; k < numWavetableLanes; ++k)
        {
            bool const arrived = std::abs (target[k] - current[k]) <= threshold[k];
            current[k] = arrived ? target[k] : current[k];
            settled &= arrived;
        }

        return current;
    }

private:
    LinearRampOf<Lanes> ramp;
    Lanes current, threshold;
    float coefficient = 1;
    bool settled = true;
};

/** What the lanes do, whichever row they play. */
struct LaneControls
{
    WavetableLanes detune = 1;
    LaneDezipper leftLevels, rightLevels, phaseOffsets; // offsets in cycles
};

class RowPlayer
{
public:
    using Lanes = WavetableLanes;

    enum Interpolation
    {
        linear,
        catmullRom,
        parabolic
    };

    /** Adds frames to left and right. */
    using Kernel = void (RowPlayer::*) (Wavetable const&, LaneControls&, float* left, float* right, int frames);

    /** Both from 0 to 2. */
    static Kernel kernelFor (int64_t interpolation, int64_t doublings)
    {
        static constexpr Kernel kernels[][3] {
            { &RowPlayer::render<linear, 0>, &RowPlayer::render<linear, 1>, &RowPlayer::render<linear, 2> },
            { &RowPlayer::render<catmullRom, 0>, &RowPlayer::render<catmullRom, 1>, &RowPlayer::render<catmullRom, 2> },
            { &RowPlayer::render<parabolic, 0>, &RowPlayer::render<parabolic, 1>, &RowPlayer::render<parabolic, 2> }
        };
        return kernels[interpolation][doublings];
    }

    /** The pitch glides over from where this player's last row ended. */
    void restart (Lanes startPhases)
    {
        phases = startPhases;
        increment = targetIncrement;
        halvings[0] = halvings[1] = {};
    }

    /** Goes on exactly as another player would in a table of another length. */
    void followOn (RowPlayer const& other, float lengthRatio)
    {
        phases = other.phases * lengthRatio;
        increment = other.increment * lengthRatio;
    }

    // In table samples, and for each step of the oversampled rate.
    Lanes phases;
    float targetIncrement = 1;
    float glideCoefficient = 0;

private:
    template <Interpolation interpolation>
    static Lanes read (Wavetable const& table, Lanes positions)
    {
        Lanes x, before, here, next, after;

        for (size_t k = 0; k < numWavetableLanes; ++k)
        {
            auto const i = (int) positions[k];
            x[k] = positions[k] - (float) i;
            before[k] = table[i - 1];
            here[k] = table[i];
            next[k] = table[i + 1];
            after[k] = table[i + 2];
        }

        if constexpr (interpolation == linear)
        {
            return here + (next - here) * x;
        }
        else if constexpr (interpolation == catmullRom)
        {
            Lanes const square = 2 * before - 5 * here + 4 * next - after, cube = 3 * (here - next) + after - before;
            return here + 0.5f * x * ((next - before) + x * (square + x * cube));
        }
        else
        {
            Lanes const z = x - 0.5f, outer = before + after, inner = here + next;
            return (0.5f * (outer - inner) * z + (next - here)) * z + (0.625f * inner - 0.125f * outer);
        }
    }

    /** One value for each 2^doublings that the source gives. */
    template <int doublings, class Source>
    Lanes decimate (Source& source)
    {
        if constexpr (doublings == 0)
        {
            return source();
        }
        else
        {
            Lanes const earlier = decimate<doublings - 1> (source);
            return halvings[doublings - 1].process (earlier, decimate<doublings - 1> (source));
        }
    }

    template <Interpolation interpolation, int doublings>
    [[gnu::flatten]] void render (Wavetable const& table, LaneControls& controls, float* left, float* right, int frames)
    {
        auto const length = (float) table.length(), inverseLength = 1 / length;
        auto const sumOf = [] (Lanes x) { return (x[0] + x[1]) + (x[2] + x[3]); };
        Lanes steps, running = phases;

        auto const step = [&]
        {
            Lanes const y = read<interpolation> (table, controls.phaseOffsets.next() * length + running);
            running += steps;

            for (auto& phase : running.lane)
                phase -= phase >= length ? length : 0;

            return y;
        };

        for (int i = 0; i < frames; ++i)
        {
            increment = targetIncrement + (increment - targetIncrement) * glideCoefficient;
            steps = increment * controls.detune;

            for (auto& samples : steps.lane) // a step of whole cycles is none
                samples -= length * (float) (int) (samples * inverseLength);

            Lanes const y = decimate<doublings> (step);
            left[i] += sumOf (y * controls.leftLevels.next());
            right[i] += sumOf (y * controls.rightLevels.next());
        }

        phases = running;
    }

    float increment = 0;
    HalfBand<Lanes, 19> halvings[2];
};
} // namespace Vto
