#include "synthfx/delay/TapeDelay.h"

#include "synthfx/core/TimeTypes.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeSquared freeTime { "%.0f", "ms", 1.0f, 4000.0f };
const qvParameterTypeFloat inchesPerSecond { "%.1f", "ips", 0.0f, 15.0f };
const qvParameterTypeLfoRate wowRate { "Hz", 0.1f, 20.0f };
const qvParameterTypeString presetNames { "Single|Swing|Panning|Chaos|Space Echo" };
const auto lowCut = hertzRange (20.0f, 2000.0f);
const auto highCut = hertzRange (1000.0f, 16000.0f);
const auto flutterRate = hertzRange (10.0f, 1000.0f);

// clang-format off
constexpr float presets[][20] {
    { 0, 0.25f, 1, 0.5f, 0.5f,  0, 0.5f, 1, 0.5f, 0.5f,  0, 0.75f, 1, 0.5f, 0.5f,  1, 1, 1, 0.5f, 1 },
    { 0, 0.25f, 1, 0.5f, 0.5f,  1, 0.67f, 1, 0.5f, 0.5f,  0, 0.75f, 1, 0.5f, 0.5f,  1, 1, 1, 0.5f, 1 },
    { 1, 0.25f, 1, 0, 0.5f,  1, 0.5f, 1, 0.3f, 0.5f,  1, 0.75f, 1, 0.7f, 0.5f,  1, 1, 1, 1, 1 },
    { 1, 0.37f, 1, 0.9f, 1,  1, 0.41f, 1, 0.3f, 1,  1, 0.79f, 1, 0.7f, 1,  1, 1, 1, 0.1f, 1 },
    { 1, 0.362f, 1, 0.5f, 0.6f,  1, 0.69f, 1, 0.5f, 0.6f,  1, 1, 1, 0.5f, 1,  0, 1, 1, 0.1f, 0.5f },
};
// clang-format on

/** Biased, so that it clips one half of the wave first; the last term brings silence back to 0. */
float saturate (float x)
{
    const float u = 2.0f * clip (x - 0.3f), u2 = u * u;
    return u * (1.0f - 0.1025f * u2 + 0.002914f * u2 * u2) + 0.57809f;
}
} // namespace

TapeDelay::TapeDelay (qvDSP_Parent* parent, HostContext* hostContext, bool decibelMix)
    : StereoEffect (parent, hostContext), mixIsInDecibels (decibelMix)
{
    static const ParameterDescriptor table[] {
        { syncSlot, "Sync", "Sync", &types::onOff, 0.0f },
        { timeSlot, "Time", "Delay", &freeTime, 0.25f },
        { speedSlot, "Speed", "Tape Speed", &inchesPerSecond, 1.0f },
        { inputSlot, "Input", "Tape Input", &types::dB12, 0.5f },
        { outputSlot, "Output", "Tape Output", &types::dB12, 0.5f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.5f },
        { lowCutSlot, "Highpass", "Low Cut", &lowCut, 0.5f },
        { highCutSlot, "Lowpass", "High Cut", &highCut, 0.75f },
        { flutterRateSlot, "FlutRate", "Flutter Rate", &flutterRate, 0.5f },
        { flutterSlot, "Flutter", "Flutter Depth", &types::percent, 0.5f },
        { wowRateSlot, "WowRate", "Wow Rate", &wowRate, 0.5f },
        { wowSlot, "Wow", "Wow Depth", &types::percent, 0.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
        { slotOf (0, headOn), "On1", "Tap 1", &types::onOff, 0.0f },
        { slotOf (0, headDelay), "Del1", "Tap 1 Delay", &types::percent, 0.25f },
        { slotOf (0, headMix), "Mix1", "Tap 1 Mix", &types::dB0, 1.0f },
        { slotOf (0, headPan), "Pan1", "Tap 1 Pan", &types::pan, 0.5f },
        { slotOf (0, headFeedback), "Fbk1", "Tap 1 Feedback", &types::biPercent, 0.5f },
        { slotOf (1, headOn), "On2", "Tap 2", &types::onOff, 0.0f },
        { slotOf (1, headDelay), "Del2", "Tap 2 Delay", &types::percent, 0.5f },
        { slotOf (1, headMix), "Mix2", "Tap 2 Mix", &types::dB0, 1.0f },
        { slotOf (1, headPan), "Pan2", "Tap 2 Pan", &types::pan, 0.5f },
        { slotOf (1, headFeedback), "Fbk2", "Tap 2 Feedback", &types::biPercent, 0.5f },
        { slotOf (2, headOn), "On3", "Tap 3", &types::onOff, 0.0f },
        { slotOf (2, headDelay), "Del3", "Tap 3 Delay", &types::percent, 0.75f },
        { slotOf (2, headMix), "Mix3", "Tap 3 Mix", &types::dB0, 1.0f },
        { slotOf (2, headPan), "Pan3", "Tap 3 Pan", &types::pan, 0.5f },
        { slotOf (2, headFeedback), "Fbk3", "Tap 3 Feedback", &types::biPercent, 0.5f },
        { slotOf (3, headOn), "On4", "Tap 4", &types::onOff, 1.0f },
        { slotOf (3, headDelay), "Del4", "Tap 4 Delay", &types::percent, 1.0f },
        { slotOf (3, headMix), "Mix4", "Tap 4 Mix", &types::dB0, 1.0f },
        { slotOf (3, headPan), "Pan4", "Tap 4 Pan", &types::pan, 0.5f },
        { slotOf (3, headFeedback), "Fbk4", "Tap 4 Feedback", &types::biPercent, 1.0f },
        { presetSlot, "Preset", "Preset", &presetNames, 0.0f },
    };

    setParameterTable (table, presetSlot);
    addGlides (speed, input, dry);

    for (int i = 0; i < headCount; ++i)
    {
        addGlides (heads[i].level, heads[i].pan, heads[i].feedback);

        if (! decibelMix)
            showAs (slotOf (i, headMix), types::percent);
    }
}

bool TapeDelay::handleMessage (uint32_t code, void*, int64_t)
{
    if (code != fourCC ("Q4zz"))
        return false;

    for (auto& head : heads)
        head.feedback.target = std::min (head.feedback.target, 0.25f);

    return true;
}

const void* TapeDelay::getData (uint32_t code, int64_t* size)
{
    *size = code == presetSlot ? sizeof (presets[0]) : 0;
    return code == presetSlot ? presets[indexOf (presetSlot)] : nullptr;
}

void TapeDelay::contextChanged (int32_t flags, double)
{
    if ((flags & tempoChangedFlag) != 0)
        updateDistances();
}

void TapeDelay::reset()
{
    tapeRate = ReducedRate (sampleRate, 65000.0f).rate;
    tape.resize (int (4.0f * tapeRate));
    tailLength = tape.size();
    clear (outputFilter, recordFilter, feedbackFilter, outputLowCut, recordLowCut, tapePosition, lastRecorded,
           wowPhase);
    flutter.state = 1.0f;
    cutoff = -1.0f;
}

void TapeDelay::apply (int slot, float v)
{
    switch (slot)
    {
        case speedSlot: speed.target = v * tapeRate / sampleRate; break;
        case inputSlot: input.target = 4.0f * v * v; break;
        case feedbackSlot: updateFeedback(); break;
        case lowCutSlot:
            tune (outputLowCut.coefficient, cutoffOf (slot), Scale::lowCut);
            tune (recordLowCut.coefficient, cutoffOf (slot), Scale::lowCut);
            break;
        case highCutSlot: highCutFactor = 0.7f * std::exp ((v - 1.0f) * 2.77f); break;
        case wowRateSlot: wowIncrement = displayOf (slot) / sampleRate; break;
        case wowSlot: wowDepth = 0.15f * v * v; break;
        case flutterRateSlot:
        case flutterSlot:
            flutter.coefficient = 2.0f * displayOf (flutterRateSlot) / sampleRate;
            flutterDepth = 0.5f * valueOf (flutterSlot) * (0.7f * square (1.0f - valueOf (flutterRateSlot)) + 0.3f)
                           * std::sqrt (float (ReducedRate (sampleRate).factor)); // which the filter takes away
            break;
        default:
            updateDistances();
            updateLevels();

            if (slot >= firstHeadSlot && (slot - firstHeadSlot) % slotsPerHead == headFeedback)
                updateFeedback();
    }
}

void TapeDelay::updateDistances()
{
    isOn (syncSlot) ? showAs (timeSlot, notes::delay) : showAs (timeSlot, freeTime);
    const double seconds = isOn (syncSlot) ? 60.0 / host().tempo * notes::delay.getNumber (valueOf (timeSlot))
                                           : 0.001 * displayOf (timeSlot);
    const auto length = float (seconds * tapeRate);
    const float mainTime =
        std::max (0.0f, (isOn (syncSlot) ? halvedToFit (length, float (tape.size() - 1)) : length) - 3.0f);

    for (int i = 0; i < headCount; ++i)
        heads[i].wantedDistance = valueOf (slotOf (i, headDelay)) * mainTime;
}

void TapeDelay::updateLevels()
{
    const float mix = valueOf (mixSlot);
    const float wet = square (valueOf (outputSlot)) * (mix < 0.5f ? 4.0f * mix * mix : 2.0f);
    dry.target = std::min (1.0f, 2.0f * (1.0f - mix));

    for (int i = 0; i < headCount; ++i)
    {
        const float pan = valueOf (slotOf (i, headPan)),
                    fader = isOn (slotOf (i, headOn)) ? valueOf (slotOf (i, headMix)) : 0.0f;
        heads[i].level.target =
            ((pan - pan * pan) * 1.1716f + 0.7071f) * wet * (mixIsInDecibels ? fader * fader : fader);
        heads[i].pan.target = pan;
    }
}

void TapeDelay::updateFeedback()
{
    float total = 0.0f;

    for (int i = 0; i < headCount; ++i)
        total += std::abs (bipolar (valueOf (slotOf (i, headFeedback))));

    for (int i = 0; i < headCount; ++i)
        heads[i].feedback.target =
            bipolar (valueOf (slotOf (i, headFeedback))) * 0.7f * valueOf (feedbackSlot) / std::max (total, 1.0f);
}

void TapeDelay::settle()
{
    for (auto& head : heads)
        head.distance = head.wantedDistance;
}

void TapeDelay::beginControlPeriod (int frames)
{
    const float inertStep = 0.3f * controlStep; // motor and heads move more slowly than gains
    speed.begin (inertStep, frames);

    for (auto& head : heads)
        head.distanceStep = (head.wantedDistance - head.distance) * inertStep;

    // A slower tape holds less treble.
    if (const float wanted = speed.current * highCutFactor; std::exchange (cutoff, wanted) != wanted)
    {
        outputFilter.setFrequency (cutoff);
        recordFilter.setFrequency (cutoff);
        feedbackFilter.setFrequency (cutoff);
    }
}

inline Stereo TapeDelay::playBack (float& fedBack)
{
    Stereo total {};

    for (auto& head : heads)
    {
        if (const float level = head.level.next(); level > 0.0f)
        {
            const float y = tape.read (tapePosition + (head.distance += head.distanceStep)), pan = head.pan.next();
            total += Stereo { 1.0f - pan, pan } * (level * y);
            fedBack += head.feedback.next() * y;
        }
    }

    return total;
}

inline float TapeDelay::nextTapeSpeed()
{
    wowPhase += wowIncrement;
    wowPhase -= wowPhase > 1.0f ? 2.0f : 0.0f;
    const float wow = (wowPhase - wowPhase * wowPhase * wowPhase) * wowDepth;
    return std::max (0.0f, speed.next() * (wow + flutter.lowPass (1.0f + flutterDepth * random.nextBipolar())));
}

/** Each tape sample that has passed the record head gets the signal of the moment at which it did. */
inline void TapeDelay::record (float x, float tapeSpeed)
{
    for (tapePosition -= tapeSpeed; tapePosition < 0.0f; tapePosition += 1.0f)
        tape.write (lerp (x, lastRecorded, -tapePosition / tapeSpeed));

    lastRecorded = x;
}

void TapeDelay::render (Block block)
{
    if (block.controlPeriod > 0)
        beginControlPeriod (block.controlPeriod);

    block.transform (
        [this] (Stereo x)
        {
            float fedBack = 0.0f;
            const Stereo echoes = outputFilter.process (playBack (fedBack));
            const float driven = saturate (sum (x) * input.next() + feedbackFilter.process (fedBack));
            record (recordLowCut.highPassAhead (recordFilter.process (driven)), nextTapeSpeed());
            return x * dry.next() + outputLowCut.highPassAhead (echoes);
        });
}
} // namespace Belvik::Qz4M
