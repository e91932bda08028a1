/*
 * Scores lags on a coarse comb over the quarter-rate line, fills in the gaps around promising
 * peaks, tries fractions of the best lag, and leaves the exact period to a second pass over the
 * full-rate line. The coarse steps share one table of scores, which each search clears and refills
 * before the later steps read it. The rate must be set before the range, and the range before a
 * search, because the lags are worked out from the rate.
 */
#include "synthfx/pitch/PeriodDetector.h"

namespace Belvik::Qz4M
{
namespace
{
constexpr float limitsAt48k[] { 15, 25, 50, 75, 100 };
constexpr int strides[] { 1, 2, 3, 6, 9, 12 };
constexpr int coarseSteps[] { 2, 2, 2, 4, 6, 8 };

/** Where between its neighbours a peak lies, if it is made of two straight lines. */
float vertexOffset (float before, float middle, float after)
{
    // Values of 0.6, 1.0 and 0.8 give 0.5 * 0.2 / 0.4 = 0.25, a peak a quarter step towards the
    // later neighbour. A middle no higher than both gives 0, which also avoids a division by zero.
    const float lower = std::min (before, after);
    return middle > lower ? clip (0.5f * (after - before) / (middle - lower)) : 0.0f;
}
} // namespace

void VoiceHistory::prepare (float rate, float seconds)
{
    full.resize (int (seconds * rate));
    quarter.resize (full.size() / decimation);
    highPasses.fill ({ onePoleCoefficient (25.0f / rate) });
    lowPasses.fill ({ onePoleCoefficient (1200.0f * decimation / rate) });
    collected = 0.0f;
    count = 0;
}

//==============================================================================
void PeriodDetector::prepare (float newRate)
{
    rate = newRate;
    // At 48 kHz this is 218 + 20 cells: the longest lag, plus room for the coarse step of up to 8
    // by which the comb goes past it.
    scores.resize (size_t (0.25f * rate / lowestFrequency) + 20);

    for (size_t i = 0; i < limits.size(); ++i)
        limits[i] = int (rate / 48000.0f * limitsAt48k[i]);
}

void PeriodDetector::setRange (float lowHz, float highHz)
{
    // At 48 kHz, 100 to 400 Hz becomes lags of 30 to 120. Without the floor on lowHz they could
    // outgrow the scores.
    search = range = { 0.25f * rate / highHz, 0.25f * rate / std::max (lowHz, lowestFrequency) };
}

void PeriodDetector::moveSearch (Lags target)
{
    search = { std::max (lerp (search.shortest, target.shortest, 0.02f), range.shortest),
               std::min (lerp (search.longest, target.longest, 0.02f), range.longest) };
}

int PeriodDetector::countLimitsBelow (int lag) const
{
    return int (std::count_if (limits.begin(), limits.end(), [lag] (int limit) { return lag > limit; }));
}

/** From 0 for no likeness to 1 for a perfect repeat. */
float PeriodDetector::lagScore (float position, int lag, int hint) const
{
    const auto& line = history.quarter;
    const int stride = strides[countLimitsBelow (lag)];
    // Two windows of one lag each must fit behind the start, so the line has to hold at least
    // twice the longest lag tried.
    const int start = std::clamp (int (0.25f * position + 0.5f), 0, line.size() - 2 * lag);
    float level = 0.0f, difference = 0.0f;

    for (int delay = start; delay < start + lag; delay += stride)
    {
        const float newer = line.at (delay), older = line.at (delay + lag);
        level += std::abs (newer) + std::abs (older);
        difference += std::abs (newer - older);
    }

    if (level <= 1.0e-4f * float (lag / stride))
        return 0.0f;

    const bool hasHint = hint > int (search.shortest) && hint < int (search.longest);
    // With a hint of 60, the score of lag 120 is divided by 1.41; the divisor stops growing at
    // 1.5.
    const float penalty =
        hasHint ? std::min (std::sqrt (float (std::max (lag, hint)) / float (std::min (lag, hint))), 1.5f) : 1.0f;
    return std::max (1.0f - difference / level, 0.0f) / penalty;
}

PeriodDetector::Match PeriodDetector::searchLags (float position, int hint, float faintest)
{
    const auto longest = int (search.longest);
    const int step = coarseSteps[countLimitsBelow (longest - int (search.shortest))];
    const int shortest = std::max (int (search.shortest), step + 1);
    float* const score = scores.data();
    std::fill (scores.begin(), scores.end(), 0.0f);

    for (int lag = shortest - step; lag < longest + step; lag += step)
        score[lag] = lagScore (position, lag, hint);

    Match best;

    for (int peak = shortest; peak < longest; peak += step)
    {
        if (score[peak] <= std::max ({ score[peak - step], score[peak + step], faintest }))
            continue;

        // The comb may have stepped over the true top, so the lags between both neighbours are
        // scored too.
        for (int lag = peak - step + 1; lag < peak + step; ++lag)
            if ((score[lag] = lagScore (position, lag, hint)) > best.confidence)
                best = { lag, score[lag] };
    }

    return best;
}

/** What repeats after one period also repeats after two, three and four. */
PeriodDetector::Match PeriodDetector::preferShorter (Match best) const
{
    // The largest divisor goes first, so the shortest lag that qualifies wins. With a best lag of
    // 120 at 0.9, a 60 at 0.75 has a share of 0.83 and is taken if 30 and 40 fall short. A best
    // lag of 0 fails the range test and is returned unchanged.
    for (const int divisor : { 4, 3, 2 })
    {
        if (const int lag = best.lag / divisor; float (lag) > search.shortest)
        {
            const auto highest = std::max_element (scores.begin() + lag - 1, scores.begin() + lag + 2);

            if (const float share = *highest / best.confidence; share > 0.8f)
                return { int (highest - scores.begin()), share };
        }
    }

    return best;
}

PeriodDetector::Match PeriodDetector::detectPeriod (float position, int hint, float faintest, bool interpolates)
{
    const auto [lag, confidence] = preferShorter (searchLags (position, hint, faintest));

    if (lag == 0)
        return {};

    const float* const score = &scores[size_t (lag)];
    const float offset = interpolates ? vertexOffset (score[-1], score[0], score[1]) : 0.0f;
    const float depthBonus = (float (lag) - range.shortest) / (range.longest - range.shortest);
    // In a range of 30 to 120, a lag of 75 gains half as much again. The result can therefore pass
    // 1, whereas `faintest` was held against the plain score.
    return { int (float (lag) + offset + 0.5f), confidence * (1.0f + depthBonus) };
}

PeriodDetector::Period PeriodDetector::refinePeriod (float position, int frames) const
{
    constexpr int reach = VoiceHistory::decimation;
    const auto& line = history.full;
    const int shortest = std::max (frames - reach, 2);
    const int start = std::clamp (int (position + 0.5f), 0, line.size() - 2 * (shortest + 2 * reach));
    std::array<float, 2 * reach + 2> likeness { -10.0f }; // the first stands for the period below those tried

    for (size_t i = 1; i < likeness.size(); ++i)
    {
        const int period = shortest + int (i) - 1;
        float difference = 0.0f;

        for (int delay = start; delay < start + period; ++delay)
            difference += std::abs (line.at (delay) - line.at (delay + period));

        likeness[i] = -difference / float (period);
    }

    // For 240 frames the loop has tried 236 to 244. Both ends are left out of the choice because
    // the vertex needs a neighbour on either side.
    const auto best = std::max_element (likeness.begin() + 1, likeness.end() - 1);
    const int period = shortest + int (best - likeness.begin()) - 1;
    return { period, float (period) / (float (period) + vertexOffset (best[-1], best[0], best[1])) };
}
} // namespace Belvik::Qz4M
