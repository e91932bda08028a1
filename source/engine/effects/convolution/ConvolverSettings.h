// What the convolver saves beside its parameters and the names of its impulses.
#pragma once

#include "engine/plugins/Settings.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace Vto
{

struct ConvolverEffectSettings : Settings
{
    /** In the order of their parameters. */
    enum Stage
    {
        hold,
        attack,
        decay,
        sustain,
        release,
        numStages
    };

    using StageTimes = std::array<float, numStages>;

    /** With an envelope, other values than these leave the level alone. */
    enum NormalizeMode
    {
        beforeEnvelope = 1,
        afterEnvelope
    };

    // How an impulse is prepared
    float trimValueDB = 0;    // trims only when negative
    int64_t maxStretch = 400; // per cent
    bool linearStretch = false, pitchPreservingStretch = false;
    bool useEnvelope = false, autofitEnvelope = true;
    StageTimes maxTimes { 10, 10, 10, 10, 10 }; // seconds with their parameters at 1
    int64_t normalizeMode = beforeEnvelope;
    bool rmsNormalization = true;

    // How it is played
    int64_t shortFFtSize = 128, longFFtSize = 8192; // the short one is the latency, too
    bool useTwoStagesConvolver = true, useBackgroundThread = true, useDirectConvolver = false;
    bool forceMonoProcessing = false, preserveStereo = false, alsoDelayDrySignal = false;

    bool displayDbWaveform = false; // only the editor reads it

    ConvolverEffectSettings()
    {
        add ("trimValueDB", trimValueDB);
        add ("maxStretch", maxStretch);
        add ("linearStretch", linearStretch);
        add ("pitchPreservingStretch", pitchPreservingStretch);
        add ("useEnvelope", useEnvelope);
        add ("autofitEnvelope", autofitEnvelope);
        add ("holdMaxTime", maxTimes[hold]);
        add ("attackMaxTime", maxTimes[attack]);
        add ("decayMaxTime", maxTimes[decay]);
        add ("sustainMaxTime", maxTimes[sustain]);
        add ("releaseMaxTime", maxTimes[release]);
        add ("normalizeMode", normalizeMode);
        add ("rmsNormalization", rmsNormalization);
        add ("shortFFtSize", shortFFtSize);
        add ("longFFtSize", longFFtSize);
        add ("useTwoStagesConvolver", useTwoStagesConvolver);
        add ("useBackgroundThread", useBackgroundThread);
        add ("useDirectConvolver", useDirectConvolver);
        add ("forceMonoProcessing", forceMonoProcessing);
        add ("preserveStereo", preserveStereo);
        add ("alsoDelayDrySignal", alsoDelayDrySignal);
        add ("displayDbWaveform", displayDbWaveform);
        addTransportClearing();
    }

    void afterReading (picojson::value const& json) override
    {
        if (auto const& old = Ostrak::getMember (json, "gainBeforeEnvelope"); old.is<bool>())
            normalizeMode = old.get<bool>() ? afterEnvelope : beforeEnvelope; // the key says the opposite of its effect

        maxStretch = std::clamp<int64_t> (maxStretch, 1, 10000);
        shortFFtSize = std::clamp<int64_t> (shortFFtSize, 1, 16384);
        scaleMaxTimes (1);
    }

    void scaleMaxTimes (double factor)
    {
        constexpr double longest = 1e6;

        for (float& seconds : maxTimes)
            seconds = (float) std::clamp (seconds * factor, 0.0, longest);
    }

    float stretchAt (float v) const
    {
        float const most = (float) maxStretch / 100;
        return linearStretch ? 1 + (most - 1) * v : std::pow (most, 2 * v - 1);
    }
};

} // namespace Vto
