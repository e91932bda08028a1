#include "engine/dsp/Shapers.h"

#include <gtest/gtest.h>

using namespace Vto;

namespace
{
TEST (Shapers, TheWindowClipIsTheMeanOfAHardClip)
{
    for (float halfWidth : { 0.25f, 0.55f })
    {
        for (float x = -2; x < 2; x += 0.07f)
        {
            double sum = 0;

            for (int i = -1000; i < 1000; ++i)
                sum += std::clamp (x + halfWidth * (i + 0.5) / 1000, -1.0, 1.0);

            EXPECT_NEAR (windowClip (x, halfWidth), sum / 2000, 1e-5) << x;
        }
    }
}

TEST (Shapers, TheRationalTanhFollowsTheTrueOne)
{
    for (float x = -5; x < 5; x += 0.1f)
        EXPECT_NEAR (rationalTanh (x), std::tanh (x), 1e-3) << x;
}
} // namespace
