#include "synthfx/pitch/AutoTuneVoice.h"

#include <utility>

namespace Belvik::Qz4M
{
namespace
{
constexpr float confidences[][2] { { 0.4f, 0.6f }, { 0.7f, 1.1f }, { 0.85f, 1.3f }, { 1.0f, 1.5f }, { 1.1f, 1.6f } };
constexpr float unvoicedGrainsPerSecond = 300.0f;
constexpr float longestGrainSeconds = 0.1f, modulationSeconds = 0.1f;
} // namespace

void AutoTuneVoice::prepare (float sampleRate, float modulationPeriod)
{
    rate = sampleRate;
    seam = int (0.001f * rate);
    detector.prepare (rate);

    for (auto* grain : { &current, &previous })
    {
        grain->samples.resize (size_t (longestGrainSeconds * rate));
        grain->length = 0;
        grain->period = 0.0f;
        grain->isVoiced = false;
        grain->ratio = 1.0f;
    }

    countdown = hop = voicedCount = 0;
    position = modulationPhase = 0.0f;
    modulationIncrement = modulationPeriod > 0.0f ? 1.0f / (modulationPeriod * rate) : 0.0f;
}

void AutoTuneVoice::setDetection (int index)
{
    if (index < 0 || index >= int (std::size (confidences)))
        return;

    doubtful = confidences[index][0];
    certain = confidences[index][1];
}

void AutoTuneVoice::setRange (float lowHz, float highHz)
{
    baseDelay = 2.0f / lowHz * rate + 10.0f;
    detector.setRange (lowHz, highHz);
}

/** The last grain used up more or less input than arrived. True when a period had to be skipped or repeated. */
bool AutoTuneVoice::followTargetDelay()
{
    const float target = modulationSeconds * rate * delayModulation * modulationPhase + baseDelay;
    const auto length = float (current.length);
    position -= (current.ratio - 1.0f) * float (hop);

    if (std::abs (position - target) <= length)
        return false;

    position -= std::copysign (current.period, position - target);

    if (std::abs (position - target) > length)
        position = target;

    return true;
}

/** Counts the periods that sound like a note. Answers no frames when there is none. */
PeriodDetector::Period AutoTuneVoice::measurePeriod()
{
    const int hint = isVoiced() ? current.length / VoiceHistory::decimation : -1;
    const auto [lag, confidence] = detector.detectPeriod (position, hint, 0.3f * doubtful, ! refinesPeriod);

    if (! detector.isInRange (lag))
    {
        voicedCount = 0;
        return {};
    }

    voicedCount = confidence <= doubtful
                      ? 0
                      : (confidence > certain ? periodsToVoice : std::min (voicedCount + 1, periodsToVoice));
    const int frames = VoiceHistory::decimation * lag;
    return refinesPeriod ? detector.refinePeriod (position, frames) : PeriodDetector::Period { frames };
}

/** True when the position had to move to leave room for a whole grain. */
bool AutoTuneVoice::keepInHistory (float period)
{
    const float before = position;

    if (position < float (seam) + period)
        position += period;

    if (position > float (history.full.size()))
        position -= period;

    return position != before;
}

void AutoTuneVoice::cut (Grain& grain, int length) const
{
    for (int i = 0; i < length + seam + 2; ++i)
        grain.samples[size_t (i)] = history.full.read (position - float (i + 1));

    grain.length = length;
    grain.position = 0.0f;
    grain.ratio = grain.step = 1.0f;
    grain.hasWrapped = false;
    grain.isVoiced = isVoiced();
}

void AutoTuneVoice::tune (Grain& grain, float ratio) const
{
    // Far from the input's pitch, grains at their own speed would be no voice any more, so the vowel gives way.
    const float following = std::clamp ((std::max (ratio, 1.0f / ratio) - 1.8f) * 1.2f, 0.0f, 1.0f);
    grain.ratio = ratio;
    grain.step = keepsFormants ? formantFactor * lerp (1.0f, ratio, following) : ratio;
}

int AutoTuneVoice::getFadeLength (bool wasVoiced, bool hasMoved) const
{
    if (isVoiced() != wasVoiced)
        return voicedCount > 0 ? int (rate * 0.05f / unvoicedGrainsPerSecond) : std::max (hop / 2, seam);

    if (hasMoved)
        return std::max (hop / 2, seam);

    if (! isVoiced())
        return 1;

    if (current.ratio == 1.0f && previous.ratio == 1.0f)
        return int (0.0005f * rate);

    return keepsFormants ? hop / 2 : std::max (hop / 4, seam);
}

void AutoTuneVoice::nextGrain()
{
    const bool wasVoiced = isVoiced();
    bool hasMoved = followTargetDelay();
    auto [length, scale] = measurePeriod();
    const bool isPeriodic = length > 0;

    if (! isPeriodic)
        length = int (rate / unvoicedGrainsPerSecond);

    const float period = float (length) / scale;
    hasMoved |= isPeriodic && keepInHistory (period);
    std::swap (current, previous);
    cut (current, length);
    current.period = period;
    const float periodMs = 1000.0f * period / rate;

    if (isVoiced())
    {
        detector.narrowSearch (period);
        const float heard = rate / period * (1.0f + bipolar (modulationPhase) * pitchVariation);
        const float cyclesPerFrame = user.getTargetFrequency (voiceId, true, heard, periodMs) / rate;
        tune (current, cyclesPerFrame * period);

        if (const float ratio = cyclesPerFrame * previous.period;
            previous.isVoiced && std::abs (ratio / previous.ratio - 1.0f) < 1.2f)
            tune (previous, ratio);

        hop = int (period / current.ratio + 0.5f);
    }
    else
    {
        detector.widenSearch();
        user.getTargetFrequency (voiceId, false, -1.0f, periodMs);
        hop = int (0.9f * period);
    }

    countdown = hop;
    fade = 0.0f;
    fadeIncrement = 1.0f / float (std::max (getFadeLength (wasVoiced, hasMoved), 1));
}
} // namespace Belvik::Qz4M
