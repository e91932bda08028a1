#include "synthfx/modulation/Flanger.h"

#include "synthfx/core/TimeTypes.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeSquared sweepTime { "%.2f", "ms", 0.0f, 12.0f };

/** From a triangle (0) over a parabola (1) to nearly a sine (2). */
Stereo shape (Stereo triangle, float wave)
{
    const Stereo parabola = triangle * triangle;
    return wave < 1.0f ? lerp (triangle, parabola, wave) : parabola + (wave - 1.0f) * (parabola - parabola * parabola);
}
} // namespace

Flanger::Flanger (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { triggerSlot, "Trigger", "Trigger", &types::onOff, 0.0f, nullptr, 0, fourCC ("butn") },
        { syncSlot, "Sync", "Sync", &types::onOff, 0.0f },
        { rateSlot, "Rate", "Rate", &types::lfoRate, 0.5f },
        { depthSlot, "Depth", "Depth", &sweepTime, 0.5f },
        { delaySlot, "PreDelay", "Delay", &sweepTime, 0.25f },
        { feedbackSlot, "Feedback", "Feedback", &types::biPercent, 0.5f },
        { invertSlot, "Invert", "Invert", &types::onOff, 0.0f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.0f },
        { waveSlot, "LfoWave", "LFO Wave", &types::percent, 0.0f, "Adjust from triangle to sine wave modulation" },
        { offsetSlot, "LfoPhase", "Offset", &types::phase, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addGlides (dry, wet, delay, depth, feedback, wave, offset);
}

bool Flanger::handleMessage (uint32_t code, void*, int64_t)
{
    if (code != fourCC ("Q4zz"))
        return false;

    feedback.target = clip (feedback.target, 3.0f);
    return true;
}

void Flanger::reset()
{
    line.resize (int (0.04f * sampleRate));
    clear (lfo, taps, lowCut, triggerFade, framesToSteer, wasTriggered);
    trebleLift = { 1.32f };
}

void Flanger::apply (int slot, float v)
{
    switch (slot)
    {
        case syncSlot:
        case rateSlot:
            showAs (rateSlot, getLfoRateType (isOn (syncSlot)));
            lfo.setRate (getLfoHertz (isOn (syncSlot), valueOf (rateSlot), host().tempo), sampleRate);
            break;
        case depthSlot: depth.target = framesOf (slot); break;
        case delaySlot: delay.target = framesOf (slot); break;
        case feedbackSlot: feedback.target = (v - 0.5f) * 8.1f; break;
        case lowCutSlot: lowCut.coefficient = v < 0.01f ? cutoffAt (5.0f) : cutoffOf (slot); break;
        case waveSlot: wave.target = 2.0f * v; break;
        case offsetSlot: offset.target = bipolar (v); break;
    }

    updateGains();
}

/** The wet level falls as the resonance of the feedback rises. */
void Flanger::updateGains()
{
    const float mix = lerp (valueOf (mixSlot), 0.5f, isOn (triggerSlot) ? 1.0f : square (triggerFade));
    const float strength = square (feedback.target);
    dry.target = dryLaw (mix);
    wet.target = (valueOf (invertSlot) > 0.5f ? -1.0f : 1.0f) * wetLaw (mix)
                 * (1.0f - 0.000122f * strength * strength * strength);
}

void Flanger::followTrigger (int frames)
{
    constexpr float fadePerBeat = 0.5f;

    if (isOn (triggerSlot) && triggerFade < 1.0f)
    {
        wasTriggered = true;
        triggerFade = 1.0f;
        lfo.phase = 0.0;
    }
    else if (! isOn (triggerSlot) && triggerFade > 0.0f)
    {
        triggerFade = std::max (0.0f, triggerFade - float (host().beatsPerSample * frames) * fadePerBeat);
        updateGains();
    }
}

float Flanger::getLockedPhase() const
{
    return wrapPhase (2.0f * getSyncedPhase (host(), types::divisions.getNumber (valueOf (rateSlot))));
}

void Flanger::rest (int frames) { isLocked() ? void (lfo.phase = getLockedPhase()) : lfo.skip (frames); }

void Flanger::steerTaps (int frames)
{
    const auto ahead = [frames] (Glide& glide) { return glide.current += glide.step * float (frames); };
    const Stereo phases = lfo.advance (increment * float (frames)) + Stereo { 0.0f, ahead (offset) };
    taps.steer (shape (triangleOf (phases), ahead (wave)) * ahead (depth) + ahead (delay), frames);
}

inline Stereo Flanger::processFrame (Stereo x)
{
    line.write (lowCut.highPass (x + 0.25f * cubicClip (feedback.next() * trebleLift.state)));
    return trebleLift.lowPass (0.5f * line.readSidesTwice (taps.next())) * wet.next() + x * dry.next();
}

void Flanger::render (Block block)
{
    if (block.controlPeriod > 0)
    {
        followTrigger (block.controlPeriod);
        increment = isLocked() ? lfo.getIncrementTowards (getLockedPhase(), inverseSampleRate) : lfo.increment;
    }

    // Over so few frames even the fastest sweep is a straight line to within a fiftieth of a sample.
    constexpr int straightFrames = 16;

    for (int frame = 0; frame < block.frames;)
    {
        if (framesToSteer == 0)
            steerTaps (framesToSteer = straightFrames);

        const int end = std::min (frame + framesToSteer, block.frames);
        framesToSteer -= end - frame;

        for (; frame < end; ++frame)
            block.write (frame, processFrame (block.read (frame)));
    }
}
} // namespace Belvik::Qz4M
