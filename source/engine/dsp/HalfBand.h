// Half-band decimation, and oversampling made of it.
#pragma once

#include <cstddef>
#include <utility>

namespace Vto
{

/** Halves the rate by a half-band FIR low-pass of 11 or 19 taps, in transposed form. */
template <class T, int taps>
class HalfBand
{
public:
    T process (T earlier, T later)
    {
        T const y = state[0] + earlier * weight<0>;
        advance (earlier, std::make_index_sequence<numStates - 1>());
        state[numSideTaps - 1] += later * 0.5f;
        return y;
    }

private:
    static_assert (taps == 11 || taps == 19);
    static constexpr size_t numStates = taps / 2, numSideTaps = (taps + 1) / 4;

    /** The weight of the earlier sample of the pair that came `age` pairs ago. */
    static constexpr float tap (size_t age)
    {
        constexpr float of11[] { 0.30057803f, -0.06358381f, 0.01300578f };
        constexpr float of19[] { 0.307739258f, -0.0779418945f, 0.026184082f, -0.007080078125f, 0.0010986328125f };
        return (taps == 11 ? of11 : of19)[age < numSideTaps ? numSideTaps - 1 - age : age - numSideTaps];
    }

    template <size_t age>
    static constexpr float weight = tap (age);

    template <size_t... i>
    void advance (T earlier, std::index_sequence<i...>)
    {
        ((state[i] = state[i + 1] + earlier * weight<i + 1>), ...);
        state[numStates - 1] = earlier * weight<numStates>;
    }

    T state[numStates] {};
};

/** Runs an operation at 2^doublings times the rate: up by straight lines, down by one half-band for each doubling.
    1 to 3 doublings delay by 3, 4.5 and 5.25 frames. To clear it, assign a fresh one. */
template <class T, int doublings, int innermostTaps = 11>
class Oversampler
{
public:
    /** The operation sees its samples in the order of time. */
    template <class Op>
    T process (T x, Op&& op)
    {
        T const middle = x - (x - last) * 0.5f;
        last = x;

        T const first = inner.process (middle, op);
        return halving.process (first, inner.process (x, op));
    }

private:
    T last {};
    Oversampler<T, doublings - 1, innermostTaps> inner;
    HalfBand<T, doublings == 1 ? innermostTaps : 11> halving;
};

template <class T, int innermostTaps>
class Oversampler<T, 0, innermostTaps>
{
public:
    template <class Op>
    T process (T x, Op&& op)
    {
        return op (x);
    }
};

} // namespace Vto
