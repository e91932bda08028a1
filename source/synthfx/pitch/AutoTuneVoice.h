#pragma once

#include "synthfx/pitch/PeriodDetector.h"

namespace Belvik::Qz4M
{
/** Tells a voice what to sing. */
class AutoTuneVoiceUser
{
public:
    virtual ~AutoTuneVoiceUser() = default;

    /** Asked once a period. For one that is not voiced the frequency is -1 and the answer is not used. */
    virtual float getTargetFrequency (int voiceId, bool voiced, float frequency, float periodMs) = 0;
};

/** Sings its input at another pitch: it cuts out one period after another and plays them at the wanted distance. */
class AutoTuneVoice
{
public:
    AutoTuneVoice (int id, AutoTuneVoiceUser& owner, const VoiceHistory& input)
        : voiceId (id), user (owner), history (input), detector (input)
    {
    }

    /** The drift of time and tuning repeats after `modulationPeriod` seconds; 0 for none. `setRange` must follow. */
    void prepare (float sampleRate, float modulationPeriod);

    /** 0 takes anything for a note, 4 next to nothing. */
    void setDetection (int index);
    void setRange (float lowHz, float highHz);
    /** Grains keep their speed, and with it the vowel; their distance alone makes the pitch. */
    void setFormantMode (bool on) { keepsFormants = on; }
    void setFormantFactor (float factor) { formantFactor = factor; }
    void setRefinePeriod (bool on) { refinesPeriod = on; }
    void setDelayModulation (float depth) { delayModulation = depth; }
    void setPitchVariation (float amount) { pitchVariation = 0.04f * amount; }

    /** Once for each sample written to the history. */
    float processSample()
    {
        modulationPhase += modulationIncrement;
        modulationPhase -= modulationPhase > 1.0f ? 1.0f : 0.0f;

        if (countdown-- <= 0)
            nextGrain();

        const float sample = current.next (seam);
        return (fade += fadeIncrement) >= 1.0f ? sample : lerp (previous.next (seam), sample, fade);
    }

private:
    /** One period in a loop. What followed it in the input fades into its start. */
    struct Grain
    {
        float next (int seamFrames)
        {
            if (length == 0)
                return 0.0f;

            const auto whole = size_t (position);
            const auto read = [&] (size_t i) { return lerp (samples[i], samples[i + 1], position - float (whole)); };
            float sample = read (whole);

            if (hasWrapped && position < float (seamFrames))
                sample = lerp (read (whole + size_t (length)), sample, position / float (seamFrames));

            if ((position += step) >= float (length))
            {
                position = std::fmod (position, float (length));
                hasWrapped = true;
            }

            return sample;
        }

        std::vector<float> samples;
        int length = 0;
        float period = 0.0f; ///< exact, while the length is in whole frames
        float position = 0.0f, ratio = 1.0f, step = 1.0f;
        bool isVoiced = false, hasWrapped = false;
    };

    void nextGrain();
    bool followTargetDelay();
    PeriodDetector::Period measurePeriod();
    bool keepInHistory (float period);
    void cut (Grain& grain, int length) const;
    void tune (Grain& grain, float ratio) const;
    int getFadeLength (bool wasVoiced, bool hasMoved) const;
    bool isVoiced() const { return voicedCount == periodsToVoice; }

    static constexpr int periodsToVoice = 10;

    const int voiceId;
    AutoTuneVoiceUser& user;
    const VoiceHistory& history;
    PeriodDetector detector;
    Grain current, previous;

    float rate = 0.0f;
    int seam = 0;                            ///< a millisecond
    float baseDelay = 0.0f, position = 0.0f; ///< in frames behind the input
    float fade = 1.0f, fadeIncrement = 0.0f;
    int countdown = 0, hop = 0, voicedCount = 0;
    float doubtful = 0.0f, certain = 0.0f; ///< confidences

    bool keepsFormants = false, refinesPeriod = true;
    float formantFactor = 1.0f;
    float modulationPhase = 0.0f, modulationIncrement = 0.0f, delayModulation = 0.0f, pitchVariation = 0.0f;
};
} // namespace Belvik::Qz4M
