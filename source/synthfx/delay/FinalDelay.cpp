#include "synthfx/delay/FinalDelay.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeNumberList syncedTime {
    "1/32|1/16T|1/32D|1/16|1/8T|1/16D|1/8|1/4T|1/8D|1/4|2/4T|1/4D|2/4|5/8|3/4|7/8|4/4|5/4|6/4|8/4", notes::echoBeats
};
const FinalDelay::ParameterInfoDelayTime freeTime { "%.0f", 1.0f, 4000.0f, 0.5f };
const auto resonanceFrequency = hertzRange (100.0f, 10000.0f);
} // namespace

FinalDelay::FinalDelay (qvDSP_Parent* parent, HostContext* hostContext) : StereoEcho (parent, hostContext, 4.0f)
{
    static const ParameterDescriptor table[] {
        { timeSlot, "Time", "Time", &syncedTime, 0.44f },
        { syncSlot, "Sync", "Sync", &types::onOff, 1.0f },
        { ratioSlot, "Ratio", "L/R Ratio", &types::delayRatio, 0.5f, "Balance of left and right delay times" },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.4f },
        { dampSlot, "FdbkFilterFreq", "Fdbk Damp", &types::highCut, 1.0f },
        { resonanceSlot, "FdbkFilterReso", "Fdbk Reso", &types::percent, 0.0f },
        { resonanceFreqSlot, "FdbkResoFreq", "Fdbk Reso Freq", &resonanceFrequency, 0.5f },
        { lowCutSlot, "LowCut", "HPF", &types::lowCut, 0.0f },
        { widthSlot, "Width", "Width", &types::percent, 1.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addGlides (dry, leftWet, rightWet, feedback, narrowing);
}

bool FinalDelay::handleMessage (uint32_t code, void*, int64_t)
{
    if (code == clearMessage)
        requestClear();

    return code == clearMessage;
}

bool FinalDelay::handleMidiEvent (const uint8_t* message)
{
    if (isAllSoundOff (message))
        requestClear();

    return true;
}

void FinalDelay::contextChanged (int32_t, double)
{
    if (valueOf (syncSlot) > 0.5f)
        updateDelayTimes();
}

void FinalDelay::refresh (bool flag)
{
    if (flag)
        prepare (context);
}

void FinalDelay::reset()
{
    StereoEcho::reset();
    clear (damping, lowCut);
    limiter = { timeCoefficient (0.0005f, sampleRate), timeCoefficient (0.1f, sampleRate) };
}

void FinalDelay::apply (int slot, float)
{
    if (slot <= ratioSlot)
        updateDelayTimes();

    tune (damping.coefficient, cutoffOf (dampSlot));
    tune (lowCut.coefficient, cutoffOf (lowCutSlot), Scale::lowCut);
    resonance.setPeaking (! isPlaying(), displayOf (resonanceFreqSlot), std::sqrt (getResonanceGain()), 0.8f, 1.0f,
                          sampleRate);
    updateGains();
}

void FinalDelay::updateDelayTimes()
{
    const bool synced = valueOf (syncSlot) > 0.5f;
    synced ? showAs (timeSlot, syncedTime) : showAs (timeSlot, freeTime);
    const float time = synced ? getSyncedTime (syncedTime.getNumber (valueOf (timeSlot))) : 0.5f * framesOf (timeSlot);
    const auto wanted = Taps::fromRatio (time, valueOf (ratioSlot));
    setTaps (std::abs (valueOf (ratioSlot) - 0.5f) <= 0.01f ? Taps::crossing (wanted.right) : wanted);
}

void FinalDelay::updateGains()
{
    const float mix = valueOf (mixSlot), width = valueOf (widthSlot), wet = square (std::min (1.0f, 2.0f * mix));
    dry.target = square (std::min (1.0f, 2.0f - 2.0f * mix));
    leftWet.target = rightWet.target = wet;
    feedback.target = valueOf (feedbackSlot) * std::pow (getResonanceGain(), -0.75f);
    narrowing.target = 0.5f - 0.5f * width;

    // The later side is turned down by as much as it is later, as if it were a repeat of the other.
    if (const auto& [left, right, crossed, mode] = getTaps(); ! crossed)
    {
        const float excess = std::min (1.0f, float (std::abs (left - right)) / float (std::min (left, right)));
        (left > right ? leftWet : rightWet).target *= 1.0f - excess * width * (1.0f - valueOf (feedbackSlot));
    }
}

Stereo FinalDelay::limit (Stereo x)
{
    constexpr float threshold = 0.7f, restingLevel = 0.69f;
    const float level = std::max (std::abs (x[1]), std::abs (x[0]) + 0.01f);
    limiter.state = level > limiter.state ? lerp (limiter.state, level, limiter.attack)
                                          : lerp (limiter.state, restingLevel, limiter.release);
    return limiter.state > threshold ? x * (threshold / limiter.state) : x;
}

void FinalDelay::render (Block block)
{
    renderEchoes (block,
                  [this] (Stereo x, Stereo heard, auto)
                  {
                      const Stereo y = limit (resonance.process (damping.lowPass (heard)));
                      record (x + pickLongerOrBoth (y) * feedback.next());
                      return x * dry.next()
                             + lowCut.highPass (narrowed (y, narrowing.next()))
                                   * Stereo { leftWet.next(), rightWet.next() };
                  });
}
} // namespace Belvik::Qz4M
