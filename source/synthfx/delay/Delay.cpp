/*
 * Builds a stereo delay with tempo sync, filters and three ways of routing its feedback, and a
 * second one whose feedback and echo level follow the loudness of the input. A parameter change
 * recomputes the taps, filters and gain targets as a whole. Rendering hands a callback to
 * renderEchoes; it gets the input and the delayed sound, records the next round and returns the
 * mix. Both effects share the same echo step, and the second one just passes it two changing
 * factors.
 */
#include "synthfx/delay/Delay.h"

namespace Belvik::Qz4M
{
namespace
{
constexpr float longestSeconds = 4.0f;

const qvParameterTypeString modes { "Mono|Stereo|Cross" };
const Delay::qvParameterTypeDelayTime freeTime { "%.0f", 1.0f, 1000.0f * longestSeconds };
} // namespace

Delay::Delay (qvDSP_Parent* parent, HostContext* hostContext)
    : Delay (parent, hostContext,
             {
                 { modeSlot, "Mode", "Mode", &modes, 0.0f, nullptr, 2 },
                 { syncSlot, "Sync", "Sync", &types::onOff, 1.0f },
                 { timeSlot, "Time", "Delay", &notes::delay, 0.3532f },
                 { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.5f },
                 { ratioSlot, "Ratio", "L/R Ratio", &types::delayRatio, 0.5f, "Balance of left and right delay times" },
                 { widthSlot, "Width", "Width", &types::percent, 1.0f },
                 { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.0f },
                 { highCutSlot, "HighCut", "High Cut", &types::highCut, 1.0f },
                 { "Mix", "Mix", &types::percent, 0.5f },
             })
{
}

// Mix must be the last entry of the table, because apply reads it as values.back().
Delay::Delay (qvDSP_Parent* parent, HostContext* hostContext, std::initializer_list<ParameterDescriptor> table)
    : StereoEcho (parent, hostContext, longestSeconds)
{
    setParameterTable (table.begin(), int64_t (table.size()), int64_t (table.size()));
    addFadeGlides ({ &dry, &wet, &leftFeedback, &rightFeedback, &narrowing });
}

// A new tempo matters only while the time is a note length; a time in ms stays as it is.
void Delay::contextChanged (int32_t, double)
{
    if (isOn (syncSlot))
        reapply (timeSlot);
}

void Delay::reset()
{
    StereoEcho::reset();
    // Must follow the base reset, which would otherwise set the length after it was doubled.
    tailLength *= 2;
    clear (filter);
}

// Ignores which slot moved, since time, ratio, mode and feedback depend on one another.
void Delay::apply (int, float)
{
    // The same slot value has two meanings, so its type is swapped along with Sync and the time
    // below is read in the matching way.
    isOn (syncSlot) ? showAs (timeSlot, notes::delay) : showAs (timeSlot, freeTime);
    const float time =
        isOn (syncSlot) ? getSyncedTime (notes::delay.getNumber (valueOf (timeSlot))) : framesOf (timeSlot);
    auto wanted = Taps::fromRatio (time, valueOf (ratioSlot));
    wanted.mode = indexOf (modeSlot);
    setTaps (wanted);

    updateFeedback();
    // Full width gives 0, half width 0.375 and zero width 0.5, where both sides are mixed equally.
    narrowing.target = 0.5f - 0.5f * square (valueOf (widthSlot));
    tune (filter.lowCut.coefficient, cutoffOf (lowCutSlot), Scale::lowCut);
    tune (filter.highCut.coefficient, highCutOf (highCutSlot));
    dry.target = dryLaw (values.back());
    wet.target = wetLaw (values.back());
}

void Delay::updateFeedback()
{
    // The factor keeps the loop below 1, so echoes die away even with the control at its top.
    const float feedback = 0.95f * valueOf (feedbackSlot), ratio = valueOf (ratioSlot);
    // Equal on both sides unless the stereo case below changes one. With the control at 0.5 and a
    // ratio of 0.25, the left side gets 0.475^0.75 = 0.57 in place of 0.475.
    leftFeedback.target = rightFeedback.target = feedback;

    // The shorter side repeats more often, so it loses less each time, and both die away together.
    if (indexOf (modeSlot) == stereo && valueOf (feedbackSlot) > 0.05f)
        (ratio < 0.5f ? leftFeedback : rightFeedback).target = std::pow (feedback, 1.0f - std::abs (ratio - 0.5f));
}

// Call it exactly once per frame, as it steps the feedback, narrowing, dry and wet glides.
template <typename ByMode>
inline Stereo Delay::echo (Stereo x, Stereo heard, ByMode byMode, float feedbackFactor, float wetFactor)
{
    // The filtered sound is both heard and fed back, so each repeat loses more of its lows and
    // highs.
    const Stereo filtered = filter.process (heard);
    const Stereo feedback = Stereo { leftFeedback.next(), rightFeedback.next() } * feedbackFactor;

    record (byMode (
        [&] (int mode)
        {
            // Both sides record the same signal, so one feedback gain is enough here.
            if (mode == mono)
                return both (mid (x) + feedback[0] * pickLonger (filtered));

            const Stereo y = x + feedback * filtered;
            // The swap comes after the input is added, so in Cross the first echo already appears
            // on the opposite side.
            return mode == cross ? swapped (y) : y;
        }));

    return x * dry.next() + narrowed (filtered, narrowing.next()) * (wet.next() * wetFactor);
}

void Delay::render (Block block)
{
    renderEchoes (block, [this] (Stereo x, Stereo heard, auto byMode) { return echo (x, heard, byMode, 1.0f, 1.0f); });
}

//==============================================================================
namespace
{
const auto envelopeTime = secondsRange (0.01f, 1.0f);
} // namespace

// Has the base table's slots plus three for the envelope. Mix stays last, as the base class reads
// it from there.
DynamicDelay::DynamicDelay (qvDSP_Parent* parent, HostContext* hostContext)
    : Delay (parent, hostContext,
             {
                 { modeSlot, "Mode", "Mode", &modes, 0.0f },
                 { syncSlot, "Sync", "Sync", &types::onOff, 1.0f },
                 { timeSlot, "Time", "Delay", &notes::delay, 0.3532f },
                 { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.5f },
                 { ratioSlot, "Ratio", "Ratio", &types::delayRatio, 0.5f, "Balance of left and right delay times" },
                 { widthSlot, "Width", "Width", &types::percent, 1.0f },
                 { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.0f },
                 { highCutSlot, "HighCut", "High Cut", &types::highCut, 1.0f },
                 { envToFeedbackSlot, "EnvFbk", "Env > Fbk", &types::biPercent, 0.25f },
                 { envToMixSlot, "EnvMix", "Env > Mix", &types::biPercent, 0.0f },
                 { envRateSlot, "EnvRate", "Env Rate", &envelopeTime, 0.5f },
                 { "Mix", "Mix", &types::percent, 0.5f },
             })
{
    // Added to the glides that the base constructor has already registered.
    addGlides (ofFeedback.base, ofFeedback.amount, ofEchoes.base, ofEchoes.amount);
}

// Answers true only for the one code it knows, which turns Sync off so that the time slot is read
// in ms.
bool DynamicDelay::handleMessage (uint32_t code, void*, int64_t)
{
    if (code != fourCC ("PTCC"))
        return false;

    setParameter (syncSlot, 0.0f);
    return true;
}

void DynamicDelay::reset()
{
    Delay::reset();
    clear (envelope, smoother);
}

void DynamicDelay::apply (int slot, float v)
{
    // The base runs first for each slot, so times, filters and levels are set as in the plain
    // delay.
    Delay::apply (slot, v);
    ofFeedback.set (valueOf (envToFeedbackSlot));
    ofEchoes.set (valueOf (envToMixSlot));

    // Release and smoothing share one coefficient. It depends on this slot alone, so other changes
    // skip the exponential.
    if (slot == envRateSlot)
        envelope.release = smoother.coefficient = timeCoefficient (std::exp (4.0f * v - 5.0f), sampleRate);
}

void DynamicDelay::render (Block block)
{
    renderEchoes (block,
                  [&] (Stereo x, Stereo heard, auto byMode)
                  {
                      // The level follows the input and not the echoes, so the feedback can't
                      // drive its own control. It is taken once per frame because both filters
                      // keep state.
                      const float level = smoother.lowPass (envelope.follow (peak (x)));
                      return echo (x, heard, byMode, ofFeedback.at (level), ofEchoes.at (level));
                  });
}
} // namespace Belvik::Qz4M
