#include "engine/dsp/HalfBand.h"
#include "tools/support/Signals.h"

#include <gmock/gmock.h>

using namespace signals;

namespace
{
template <int doublings, int taps = 11>
Signal impulseResponse()
{
    Vto::Oversampler<float, doublings, taps> oversampler;
    return generate (32, [&] (int i) { return oversampler.process (i == 0, [] (float x) { return x; }); });
}

TEST (Oversampler, KeepsTheLevelAndDelaysByItsFilters)
{
    std::pair<Signal, double> const cases[] { { impulseResponse<0>(), 0 },     { impulseResponse<1>(), 3 },
                                              { impulseResponse<2>(), 4.5 },   { impulseResponse<3>(), 5.25 },
                                              { impulseResponse<1, 19>(), 5 }, { impulseResponse<4, 19>(), 5.875 } };

    for (auto const& [response, delay] : cases)
    {
        EXPECT_NEAR (dot (response, constant (1, 32)), 1, 1e-5) << delay;
        EXPECT_NEAR (dot (response, frameNumbers (0, 32)), delay, 1e-4);
    }
}

TEST (Oversampler, ShowsTheOperationAStraightLineInOrder)
{
    Vto::Oversampler<float, 3> oversampler;
    Signal seen;
    oversampler.process (8, [&] (float x) { return seen.emplace_back (x); });
    EXPECT_EQ (seen, frameNumbers (1, 8));
}
} // namespace
