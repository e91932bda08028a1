#include "synthfx/modulation/Flanger.h"

#include "synthfx/core/TimeTypes.h"

#include <cstring>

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
    addGlides (moving.dry, moving.wet, delay, depth, moving.feedback, wave, offset);
}

bool Flanger::handleMessage (uint32_t code, void*, int64_t)
{
    if (code != fourCC ("Q4zz"))
        return false;

    moving.feedback.target = clip (moving.feedback.target, 3.0f);
    return true;
}

void Flanger::reset()
{
    line.resize (int (0.04f * sampleRate));
    clear (lfo, moving.taps, moving.lowCut, triggerFade, framesToSteer, wasTriggered, restarts);
    moving.trebleLift = { 1.32f };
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
        case feedbackSlot: moving.feedback.target = (v - 0.5f) * 8.1f; break;
        case lowCutSlot:
            tune (moving.lowCut.coefficient, v < 0.01f ? cutoffAt (5.0f) : cutoffOf (slot), Scale::lowCut);
            break;
        case waveSlot: wave.target = 2.0f * v; break;
        case offsetSlot: offset.target = bipolar (v); break;
    }

    updateGains();
}

/** The wet level falls as the resonance of the feedback rises. */
void Flanger::updateGains()
{
    const float mix = lerp (valueOf (mixSlot), 0.5f, isOn (triggerSlot) ? 1.0f : square (triggerFade));
    const float strength = square (moving.feedback.target);
    moving.dry.target = dryLaw (mix);
    moving.wet.target = (valueOf (invertSlot) > 0.5f ? -1.0f : 1.0f) * wetLaw (mix)
                        * (1.0f - 0.000122f * strength * strength * strength);
}

void Flanger::followTrigger (int frames)
{
    constexpr float fadePerBeat = 0.5f;

    if (isOn (triggerSlot) && triggerFade < 1.0f)
    {
        wasTriggered = true;
        triggerFade = 1.0f;
        restarts = std::exchange (lfo.phase, 0.0) != 0.0;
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

void Flanger::steerTaps (StereoRamp& taps, int frames)
{
    const auto ahead = [frames] (Glide& glide) { return glide.current += glide.step * float (frames); };
    const Stereo phases = lfo.advance (increment * float (frames)) + Stereo { 0.0f, ahead (offset) };
    taps.steer (shape (triangleOf (phases), ahead (wave)) * ahead (depth) + ahead (delay), frames);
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
    constexpr int framesToRestart = 128; // a faster way back to the start of the sweep would tick

    Moving now = moving; // a copy, which the writes to the line cannot touch

    for (int frame = 0; frame < block.frames;)
    {
        if (framesToSteer == 0)
            steerTaps (now.taps, framesToSteer = std::exchange (restarts, false) ? framesToRestart : straightFrames);

        const int count = std::min (framesToSteer, block.frames - frame);
        framesToSteer -= count;

        // Echoes of what came before the stretch need not wait for its frames.
        const Stereo first = now.taps.value, last = first + now.taps.step * float (count);
        const bool readsAhead =
            count == straightFrames && std::min ({ first[0], first[1], last[0], last[1] }) > float (count + 1);
        Stereo echoes[straightFrames];

        for (int i = 0; i < count && readsAhead; i += 2)
        {
            const Stereo one = now.taps.next() - float (i + 1), next = now.taps.next() - float (i + 2);
            const Quad both = line.readSidesTwice (__builtin_shufflevector (one, next, 0, 1, 2, 3));
            std::memcpy (&echoes[i], &both, sizeof (both));
        }

        for (int i = 0; i < count; ++i, ++frame)
        {
            const Stereo x = block.read (frame), fedBack = now.feedback.next() * now.trebleLift.state;
            line.write (now.lowCut.highPass (x + 0.25f * cubicClip (fedBack)));

            const Stereo echo = readsAhead ? echoes[i] : line.readSidesTwice (now.taps.next());
            block.write (frame, now.trebleLift.lowPass (0.5f * echo) * now.wet.next() + x * now.dry.next());
        }
    }

    moving = now;
}
} // namespace Belvik::Qz4M
