/*
 * Two effects that turn parameters into gain targets in `apply` and, frame by frame, move towards
 * these in `render`. The first is a matrix of two inputs by two outputs. The second works on mid
 * and side: it weights three bands of the side signal, adds a delayed mid to it and trims the
 * result. Its delay line and band splitter are set up in `reset`.
 */
#include "synthfx/stereo/StereoEffects.h"

namespace Belvik::Qz4M
{
StereoPanTrim::StereoPanTrim (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { levelSlot, "LeftLevel", "Left Level", &types::dB0, 1.0f },
        { panSlot, "LeftPan", "Left Pan", &types::pan, 0.0f },
        { leftPhaseSlot, "LLPhase", "L>L Phase", &types::onOff, 0.0f },
        { rightPhaseSlot, "LRPhase", "L>R Phase", &types::onOff, 0.0f },
        { slotsPerInput + levelSlot, "RightLevel", "Right Level", &types::dB0, 1.0f },
        { slotsPerInput + panSlot, "RightPan", "Right Pan", &types::pan, 1.0f },
        { slotsPerInput + leftPhaseSlot, "RLPhase", "R>L Phase", &types::onOff, 0.0f },
        { slotsPerInput + rightPhaseSlot, "RRPhase", "R>R Phase", &types::onOff, 0.0f },
    };

    setParameterTable (table);
    // By input, then by output, in the order in which `render` draws on them.
    addGlides (gains[0][0], gains[0][1], gains[1][0], gains[1][1]);
}

void StereoPanTrim::apply (int slot, float)
{
    // The right input's slots follow the left one's four: slot 6 gives input 1 and first slot 4.
    // Both gains of that input are worked out afresh, whichever of its parameters has changed.
    const int input = slot / slotsPerInput, first = input * slotsPerInput;
    const Stereo levels = balanceLaw (valueOf (first + panSlot)) * square (valueOf (first + levelSlot));
    // Polarity is the sign of the target, so switching it sends the glide through zero to the
    // other side.
    gains[input][0].target = isOn (first + leftPhaseSlot) ? -levels[0] : levels[0];
    gains[input][1].target = isOn (first + rightPhaseSlot) ? -levels[1] : levels[1];
}

void StereoPanTrim::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            // Each glide moves on once per frame; a second call to `next` would make it run too
            // fast.
            return x[0] * Stereo { gains[0][0].next(), gains[0][1].next() }
                   + x[1] * Stereo { gains[1][0].next(), gains[1][1].next() };
        });
}

//==============================================================================
namespace
{
const qvParameterTypeFloat widthDelay { "%.1f", "ms", 0.0f, 10.0f };
} // namespace

StereoWidth::StereoWidth (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { widthSlot, "Width", "Width", &types::width, 0.5f },
        { lowSlot, "Low", "Low", &types::width, 0.5f },
        { midSlot, "Mid", "Mid", &types::width, 0.5f },
        { highSlot, "High", "High", &types::width, 0.5f },
        { delaySlot, "Delay", "Delay", &widthDelay, 0.0f },
        { levelTrimSlot, "LevelTrim", "Level Trim", &types::trim, 0.5f },
        { panTrimSlot, "PanTrim", "Pan Trim", &types::pan, 0.5f },
    };

    setParameterTable (table);
    addGlides (lowGain, midGain, highGain, delayGain, leftGain, rightGain);
}

void StereoWidth::reset()
{
    line.setup (sampleRate, 0.01f, 0.01f);
    splitter = { { cutoffAt (300.0f) }, { cutoffAt (3000.0f) } };
}

void StereoWidth::apply (int, float)
{
    // With the factor of 4, the defaults leave a band as it is: 4 * 0.5 * 0.5 = 1. Both controls
    // at the top give 4, and either one at zero removes the band from the side.
    const float width = 4.0f * valueOf (widthSlot);
    lowGain.target = width * valueOf (lowSlot);
    midGain.target = width * valueOf (midSlot);
    highGain.target = width * valueOf (highSlot);
    // The delay is a share of what the line can hold, cut to whole samples, so the line has to be
    // set up before this.
    line.setDelay (int (valueOf (delaySlot) * float (line.getLongestDelay())));
    // Time and loudness of the copy rise together: at zero it is silent, at the top it has half
    // the level of the mid.
    delayGain.target = 0.5f * valueOf (delaySlot);
    unpack (balanceLaw (valueOf (panTrimSlot)) * gainOf (levelTrimSlot), &leftGain.target, &rightGain.target);
}

void StereoWidth::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            const auto bands = splitter.split (side (x));
            const float sides = bands.low * lowGain.next() + bands.mid * midGain.next() + bands.high * highGain.next();
            // The copy of the mid joins the side only, so it reaches left and right with opposite
            // signs and cancels in their sum before the trims. The line is fed even while its gain
            // is zero, which keeps its history current.
            return fromMidSide (mid (x), sides + line.process (mid (x)) * delayGain.next())
                   * Stereo { leftGain.next(), rightGain.next() };
        });
}
} // namespace Belvik::Qz4M
