// A second-order filter whose frequency and gain may move at any speed.
//
// A trapezoidal state-variable filter: what it holds are the levels of its two integrators, which mean the same under
// each tuning. A direct form holds differences between samples, and a lower tuning plays them as a thump.
#pragma once

#include <cmath>
#include <tuple>
#include <type_traits>

namespace SecondOrder
{

/** high * s^2 + band * s + low, where s is i * tan (pi * cycles per sample). */
template <class F>
struct Polynomial
{
    F high, band, low;

    F sum() const { return high + band + low; }
};

/** What a filter does at rest. The denominator has no negative factor, and neither its first nor its last is 0. */
template <class F>
struct Response
{
    Polynomial<F> numerator, denominator;
};

/** For one tuning, or with one for each lane. The ones on a straight line between two others are stable, too. */
template <class F>
struct Coefficients
{
    F direct = F {} + 1, fromBand {}, fromLow {}; // what is heard of the input and of the integrators
    F keep {}, turn {}, follow {};                // how the integrators go on

    /** Passes the signal. */
    Coefficients() = default;

    Coefficients (Response<F> const& response)
    {
        auto const& [b, a] = response;
        F const n = 1 / a.sum(), g = std::sqrt (a.low / a.high), top = b.high / a.high;

        direct = b.sum() / a.sum(); // 1 where they are equal
        fromBand = (b.band + b.low - top * (a.band + a.low)) * n / g;
        fromLow = b.low / a.low - direct;
        keep = (a.high - a.band - a.low) * n;
        turn = 2 * g * a.high * n;
        follow = 2 * a.low * n;
    }

    bool operator== (Coefficients const& other) const { return members() == other.members(); }

    bool passesAll() const { return direct == 1 && fromBand == 0 && fromLow == 0; }

    /** Passes the signal while the integrators go on, so that what was heard of them can fade. */
    Coefficients unheard() const
    {
        Coefficients c = *this;
        c.direct = 1;
        c.fromBand = c.fromLow = 0;
        return c;
    }

    /** To one tuning, or to a lane of others. */
    template <class Number>
    void setLane (int lane, Coefficients<Number> const& c, [[maybe_unused]] int from = 0)
    {
        auto const in = [=] (Number const& n)
        {
            if constexpr (std::is_arithmetic_v<Number>)
                return n;
            else
                return n[from];
        };

        direct[lane] = in (c.direct);
        fromBand[lane] = in (c.fromBand);
        fromLow[lane] = in (c.fromLow);
        keep[lane] = in (c.keep);
        turn[lane] = in (c.turn);
        follow[lane] = in (c.follow);
    }

    /** This share of the way to another tuning. */
    template <class Share>
    Coefficients stepTowards (Coefficients const& to, Share share) const
    {
        return (to - *this) * share;
    }

    Coefficients operator+ (Coefficients const& other) const
    {
        return withEach (other, [] (F const& a, F const& b) { return a + b; });
    }

    Coefficients operator- (Coefficients const& other) const
    {
        return withEach (other, [] (F const& a, F const& b) { return a - b; });
    }

    template <class Factor>
    Coefficients operator* (Factor factor) const
    {
        return withEach (*this, [factor] (F const& a, F const&) { return a * factor; });
    }

    template <class Share>
    Coefficients towards (Coefficients const& to, Share share) const
    {
        return *this + stepTowards (to, share);
    }

private:
    template <class Combine>
    Coefficients withEach (Coefficients const& other, Combine combine) const
    {
        Coefficients c;
        c.direct = combine (direct, other.direct);
        c.fromBand = combine (fromBand, other.fromBand);
        c.fromLow = combine (fromLow, other.fromLow);
        c.keep = combine (keep, other.keep);
        c.turn = combine (turn, other.turn);
        c.follow = combine (follow, other.follow);
        return c;
    }

    auto members() const { return std::tie (direct, fromBand, fromLow, keep, turn, follow); }
};

template <class T>
struct State
{
    T band {}, low {};

    template <class F>
    T process (Coefficients<F> const& c, T x)
    {
        T const rest = x - low, y = (band * c.fromBand + low * c.fromLow) + x * c.direct;
        low = (low + band * c.turn) + rest * c.follow;
        band = band * c.keep + rest * c.turn;
        return y;
    }
};

} // namespace SecondOrder
