#pragma once

// Finds the period of a voice by comparing it with itself: coarsely at a quarter of the rate, then exactly.

#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Ring.h"

#include <array>

namespace Belvik::Qz4M
{
/** The recent input without its rumble, at the full rate and at a quarter of it. Several voices can share one. */
class VoiceHistory
{
public:
    static constexpr int decimation = 4;

    void prepare (float rate, float seconds);

    void write (float x)
    {
        x = highPasses[1].highPass (highPasses[0].highPass (x));
        full.write (x);
        collected += x;

        if (++count < decimation)
            return;

        quarter.write (lowPasses[1].lowPass (lowPasses[0].lowPass (collected / decimation)));
        collected = 0.0f;
        count = 0;
    }

    Ring<float> full, quarter;

private:
    std::array<OnePole<float>, 2> highPasses, lowPasses;
    float collected = 0.0f;
    int count = 0;
};

/** Lags count frames of the quarter rate; positions and periods count frames of the full rate. */
class PeriodDetector
{
public:
    static constexpr float lowestFrequency = 55.0f;

    struct Match
    {
        int lag = 0; ///< 0 when nothing repeats
        float confidence = 0.0f;
    };

    struct Period
    {
        int frames = 0;
        float scale = 1.0f; ///< whole frames / exact period
    };

    explicit PeriodDetector (const VoiceHistory& input) : history (input) {}

    void prepare (float newRate);
    void setRange (float lowHz, float highHz);
    bool isInRange (int lag) const { return lag >= 1 && float (lag) < 0.9f * range.longest; }

    /** Lags near a `hint` above 0 are preferred. Peaks below `faintest` are not followed up. */
    Match detectPeriod (float position, int hint, float faintest, bool interpolates);
    Period refinePeriod (float position, int frames) const;

    /** The search closes in on a voice that is being followed, and opens again when it is lost. */
    void narrowSearch (float period) { moveSearch ({ 0.25f * 0.67f * period, 0.25f * 1.5f * period }); }
    void widenSearch() { moveSearch (range); }

private:
    struct Lags
    {
        float shortest = 0.0f, longest = 0.0f;
    };

    void moveSearch (Lags target);
    int countLimitsBelow (int lag) const;
    float lagScore (float position, int lag, int hint) const;
    Match searchLags (float position, int hint, float faintest);
    Match preferShorter (Match best) const;

    const VoiceHistory& history;
    std::vector<float> scores;
    std::array<int, 5> limits {}; ///< the longer a lag, the fewer samples it takes to judge it
    Lags range, search;
    float rate = 0.0f;
};
} // namespace Belvik::Qz4M
