// Four operators, and the sixteen ways in which they modulate each other's phase.
#pragma once

#include "engine/dsp/SegmentEnvelope.h"
#include "engine/dsp/Smoother.h"
#include "engine/oscillators/fm/Tx81Wavetables.h"

namespace Vto
{

struct FmOperator
{
    enum Segment
    {
        attack,
        decay,
        sustain,
        release,
        numSegments
    };

    /** The largest level; with it, three modulators still leave the read position within an int. */
    static constexpr float loudest = 1000;

    Wavetable const* table = nullptr;
    double phase = 0, increment = 0; // in samples of the table
    Smoother level;
    SegmentEnvelope<numSegments> envelope;
    float smoothing = 0, smoothedInput = 0; // a one-pole on the modulation
    float output = 0;

    float smooth (float input) { return smoothedInput = input + smoothing * (smoothedInput - input); }

    template <bool highQuality>
    void tick (float shiftInCycles)
    {
        constexpr double length = Tx81Wavetables::length, farAhead = length * 4 * loudest; // so that truncating floors

        phase += increment;
        phase -= phase >= length ? length : 0;

        double const position = (phase + farAhead) + shiftInCycles * length;
        auto const index = (int) position;
        auto const fraction = (float) (position - index);
        float const wave = highQuality ? sixPointAt (index, fraction) : table->linearAt (index, fraction);

        output = wave * (level.next() * envelope.tick());
    }

private:
    // Six-point, fifth-order interpolation.
    float sixPointAt (int index, float x) const
    {
        auto const& y = *table;
        float const a = y[index - 2], b = y[index - 1], c = y[index], d = y[index + 1], e = y[index + 2],
                    f = y[index + 3];

        float const k1 = 16 * (d - b) + 2 * (a - e);
        float const k2 = 16 * (d + b) - a - 30 * c - e;
        float const k3 = 66 * d - 70 * c - 33 * e + 39 * b + 7 * f - 9 * a;
        float const k4 = 126 * c - 124 * d + 61 * e - 64 * b - 12 * f + 13 * a;
        float const k5 = 50 * (d - c) + 25 * (b - e) + 5 * (f - a);
        return c + x * (1.0f / 24) * (k1 + x * (k2 + x * (k3 + x * (k4 + x * k5))));
    }
};

class FmOperators
{
public:
    static constexpr int count = 4, numAlgorithms = 16;
    static constexpr int allSideBySide = numAlgorithms - 1; // the algorithm in which every operator is heard

    FmOperator operators[count];
    Smoother amount;        // cycles of shift for an input of 1
    int feedbackSource = 3; // the operator that the last one hears
    float feedback = 0;

    /** A modulator is computed after those that hear it, so it is heard one sample later. */
    template <int algorithm, bool highQuality>
    float next()
    {
        constexpr Routing routing = routings[algorithm];
        float const depth = amount.next();

        tick<routing.inputs[0], highQuality> (operators[0], depth);
        tick<routing.inputs[1], highQuality> (operators[1], depth);
        tick<routing.inputs[2], highQuality> (operators[2], depth);
        tickLast<highQuality> (depth);
        return sumOf (routing.carriers);
    }

    /** The same between two algorithms: blend (f) mixes what f (algorithm) gives for both. */
    template <bool highQuality, class Blend>
    float next (Blend& blend)
    {
        float const depth = amount.next();

        for (int i = 0; i < count - 1; ++i)
        {
            float const input = blend ([=] (int algorithm) { return sumOf (routings[algorithm].inputs[i]); });
            operators[i].tick<highQuality> (operators[i].smooth (input) * depth);
        }

        tickLast<highQuality> (depth);
        return blend ([=] (int algorithm) { return sumOf (routings[algorithm].carriers); });
    }

    void endBlock()
    {
        amount.endBlock();

        for (auto& op : operators)
            op.level.endBlock();
    }

    bool isSounding (int algorithm) const
    {
        for (int i = 0; i < count; ++i)
            if ((routings[algorithm].carriers >> i & 1) != 0 && ! operators[i].envelope.isFinished())
                return true;

        return false;
    }

private:
    static constexpr int none = 0, op1 = 1, op2 = 2, op3 = 4, op4 = 8;

    struct Routing
    {
        int inputs[count - 1]; // of the first three operators; the last one's is the feedback
        int carriers;
    };

    // clang-format off
    static constexpr Routing routings[numAlgorithms] {
        { { op2,             op3,       op4  }, op1 },
        { { op2,             op3 | op4, none }, op1 },
        { { op2 | op4,       op3,       none }, op1 },
        { { op2 | op3,       none,      op4  }, op1 },
        { { op2 | op3,       op4,       op4  }, op1 },
        { { op2 | op3 | op4, none,      none }, op1 },
        { { op2,             op4,       none }, op1 | op3 },
        { { op2,             op3,       none }, op1 | op4 },
        { { op3,             op3,       op4  }, op1 | op2 },
        { { op2 | op4,       none,      none }, op1 | op3 },
        { { op2 | op3,       none,      none }, op1 | op4 },
        { { op2,             none,      op4  }, op1 | op3 },
        { { op4,             op4,       op4  }, op1 | op2 | op3 },
        { { none,            op4,       op4  }, op1 | op2 | op3 },
        { { none,            none,      op4  }, op1 | op2 | op3 },
        { { none,            none,      none }, op1 | op2 | op3 | op4 },
    };
    // clang-format on

    float sumOf (int set) const
    {
        auto const from = [=] (int i)
        { return (set >> i & 1) != 0 ? operators[i].output : -0.0f; }; // costs no addition
        return from (0) + from (1) + from (2) + from (3);
    }

    template <int inputs, bool highQuality>
    void tick (FmOperator& op, float depth)
    {
        op.tick<highQuality> (inputs == none ? 0 : op.smooth (sumOf (inputs)) * depth);
    }

    template <bool highQuality>
    void tickLast (float depth)
    {
        auto& last = operators[count - 1];
        last.tick<highQuality> (last.smooth (operators[feedbackSource].output * feedback) * depth);
    }
};

} // namespace Vto
