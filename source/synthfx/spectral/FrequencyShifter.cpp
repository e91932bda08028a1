/*
 * Shifts frequencies by splitting each channel into two parts a quarter turn apart and multiplying
 * them by an equally split carrier, so that one sideband cancels. The two-way mode skips the split
 * and keeps both sidebands. Either result goes through closeLoop(), whose output is both heard and
 * fed back.
 */
#include "synthfx/spectral/FrequencyShifter.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeString modes { "Up|Down|Up & Down|Stereo" };
const auto shiftFrequency = hertzRange (0.01f, 10000.0f);
} // namespace

FrequencyShifter::FrequencyShifter (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { modeSlot, "Mode", "Mode", &modes, 0.0f },
        { frequencySlot, "Freq", "Freq", &shiftFrequency, 0.25f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addSwitches (*this, { modeSlot }, 0.01f);
    addGlides (mix);
}

void FrequencyShifter::reset()
{
    oscillator.reset();
    // Puts the corner near 250 / 2 pi = 40 Hz.
    dcBlocker.coefficient = 250.0f / sampleRate;
}

void FrequencyShifter::apply (int slot, float)
{
    if (slot == modeSlot) // what goes round in one mode may be too loud for another
        clear (splitters[0], splitters[1], dcBlocker.state, fedBack);

    const float ofNyquist = 2.0f * displayOf (frequencySlot) / sampleRate;
    glideTo (feedback, 0.95f * valueOf (feedbackSlot));
    // A full turn is 2^32, so 12 kHz at 48 kHz, half of Nyquist, adds 2^30 or a quarter turn per
    // frame. Tiny shifts stop the carrier.
    oscillator.increment = ofNyquist < 2.0e-6f ? 0 : uint32_t (std::min (ofNyquist, 0.996f) * 0x1p31f);
    mix.target = valueOf (mixSlot);
}

inline Stereo FrequencyShifter::closeLoop (Stereo shifted)
{
    // A partial shifted to 0 Hz would pile up in the loop; the blocker removes it, and the clip
    // bounds the feedback.
    fedBack = clip (shifted - dcBlocker.state, 2.0f);
    dcBlocker.state += dcBlocker.coefficient * fedBack;
    return fedBack;
}

inline Stereo FrequencyShifter::shift (Stereo x, Stereo directions)
{
    auto& [left, right] = splitters;
    left.process (x[0]);
    right.process (x[1]);
    const Stereo carrier = oscillator.next();
    return carrier[0] * Stereo { left.Q, right.Q } + carrier[1] * directions * Stereo { left.I, right.I };
}

void FrequencyShifter::render (Block block)
{
    const int mode = indexOf (modeSlot);
    // Up gives (1, 1), down (-1, -1) and stereo (-1, 1).
    const Stereo directions { mode == up ? 1.0f : -1.0f, mode == down ? -1.0f : 1.0f };

    block.transform (
        [&] (Stereo x)
        {
            const float amount = feedback.next();
            // Doubling x gives each sideband the level of the input. The last factor tames the
            // feedback: 0.335 at the largest amount.
            const Stereo wet = mode == upAndDown ? closeLoop (oscillator.next()[0] * (2.0f * x + amount * fedBack))
                                                       * (1.0f - 0.7f * amount)
                                                 : closeLoop (shift (x + amount * fedBack, directions));
            return lerp (x, wet, mix.next());
        });
}
} // namespace Belvik::Qz4M
