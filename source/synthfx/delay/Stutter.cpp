#include "synthfx/delay/Stutter.h"

#include <utility>

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeNumberList syncedInterval { "1/64|1/32T|1/64D|1/32|1/16T|1/32D|1/16|1/8T|1/16D|1/8|1/4T|1/8D|1/4",
                                                 { 0.0625f, 1.0f / 12, 0.09375f, 0.125f, 1.0f / 6, 0.1875f, 0.25f,
                                                   1.0f / 3, 0.375f, 0.5f, 2.0f / 3, 0.75f, 1.0f } };
const qvParameterTypeSquared freeInterval { "%.0f", "ms", 10.0f, 1000.0f };
const qvParameterTypeNumberList stepCounts { "2|3|4|5|6|7|8|10|12|14|16|20|24|28|32|40|48|56|64",
                                             { 2, 3, 4, 5, 6, 7, 8, 10, 12, 14, 16, 20, 24, 28, 32, 40, 48, 56, 64 } };
const auto decayTime = secondsRange (0.05f, 100.0f);
const qvParameterTypeFloat freezeVolume { "%.1f", "dB", -12.0f, 6.0f };
} // namespace

Stutter::Stutter (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { intervalSlot, "IntervalLength", "Interval", &syncedInterval, 0.5f },
        { syncSlot, "Sync", "Sync", &types::onOff, 1.0f },
        { stepsSlot, "NumSteps", "Steps", &stepCounts, 0.18f },
        { panSlot, "Width", "Pan Mod", &types::percent, 0.0f },
        { lengthSlot, "Length", "Step Length", &types::percent, 1.0f },
        { pitchSlot, "Sweep", "Pitch Mod", &types::biPercent, 0.5f },
        { freezeSlot, "Freeze", "Freeze", &types::onOff, 0.0f },
        { decaySlot, "Decay", "Freeze Decay", &decayTime, 0.65f },
        { freezeVolumeSlot, "FreezeVol", "Freeze Vol", &freezeVolume, 0.6f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addGlides (dry, wet);
}

void Stutter::reset()
{
    liveLine.resize (int (1.1f * sampleRate) + 1);
    frozenLine.resize (liveLine.size());
    tailLength = liveLine.size();
    clear (voice, oldVoice, framesToInterval, framesToStep, stepNumber);
    bass[0] = bass[1] = { cutoffAt (100.0f) };
    crossfade = 1.0f;
}

void Stutter::apply (int slot, float v)
{
    switch (slot)
    {
        case pitchSlot: speedUpPerStep = std::exp2 (5.0f / 12.0f * bipolar (v) * std::abs (bipolar (v))) - 1.0f; break;
        case mixSlot:
            dry.target = dryLaw (v);
            wet.target = 0.5f * wetLaw (v); // a voice reads twice
            break;
        case freezeSlot:
        case freezeVolumeSlot: break;
        default:
            isSynced() ? showAs (intervalSlot, syncedInterval) : showAs (intervalSlot, freeInterval);
            timingIsStale = true;
    }
}

bool Stutter::followsGrid() const { return isSynced() && syncedInterval.getNumber (valueOf (intervalSlot)) > 0.25f; }

void Stutter::recalculate (int frame)
{
    const float longest = sampleRate, steps = stepCounts.getNumber (valueOf (stepsSlot));
    const float beats = syncedInterval.getNumber (valueOf (intervalSlot));
    const float whole = isSynced() ? beats * getSamplesPerBeat() : std::min (framesOf (intervalSlot), longest);
    interval = halvedToFit (whole, longest);

    // An interval that starts off the grid is stretched or cut to end on it; a halved one has a halved grid.
    if (followsGrid() && whole > 0.0f)
    {
        const auto place = float (host().getPlaceInCycle (double (beats) * interval / whole, frame));
        interval = halvedToFit (interval * (place > 0.5f ? 2.0f - place : 1.0f - place), 1.001f * longest);
    }

    interval = std::max (interval, steps);
    step = interval / steps;
    fadeLength = std::min (0.8f * step, 0.004f * sampleRate);
    gateClosesAt = 0.99f * (1.0f - valueOf (lengthSlot)) * step;
    gateStep = 1.0f / std::min (0.4f * step, fadeLength);
    decayPerStep = std::pow (0.01f, step / (sampleRate * displayOf (decaySlot)));
    voice.pan = Stereo { 1.0f - valueOf (panSlot), 1.0f + 0.5f * valueOf (panSlot) };
}

void Stutter::retireVoice()
{
    oldVoice = voice;
    crossfade = 0.0f;

    if (voice.isFrozen)
        voice.decay = voice.decay * decayPerStep < 1.0e-6f ? 0.0f : voice.decay * decayPerStep;
}

void Stutter::startInterval (int frame)
{
    retireVoice();
    const bool wasFrozen = std::exchange (voice.isFrozen, valueOf (freezeSlot) > 0.5f);

    // The line that did not stand still has no gap where the last freeze was.
    if (voice.isFrozen && ! wasFrozen)
        std::swap (liveLine, frozenLine);

    if ((! voice.isFrozen && std::exchange (timingIsStale, false)) || followsGrid())
        recalculate (frame);

    stepNumber = 0;
    framesToStep = step;
    framesToInterval += interval;
    voice.volume = voice.isFrozen ? gainOf (freezeVolumeSlot) : 1.0f;

    if (! voice.isFrozen)
    {
        voice.decay = 1.0f;
        voice.speedUp = 0.0f;
    }

    launchVoice();
}

void Stutter::startStep()
{
    retireVoice();
    ++stepNumber;
    framesToStep += step;
    voice.speedUp += speedUpPerStep;
    launchVoice();
}

void Stutter::launchVoice()
{
    voice.delay = voice.isFrozen ? interval : float (stepNumber) * step;
    voice.pan = swapped (voice.pan);
    voice.speedUp = std::max (voice.speedUp, -1.0f);
    voice.gate = voice.speedUp > -1.0f ? 1.0f : 0.0f;
    voice.fade = 1.0f;
    voice.fadeStep = 0.0f;
    voice.isDone = false;

    // A voice that would overtake the recording within its step fades out before it does.
    if (voice.delay < (step + fadeLength) * (voice.speedUp + (voice.isFrozen ? 1.0f : 0.0f)))
    {
        const float frames = voice.delay / (voice.speedUp + 1.0f) - 1.0f;
        voice.isDone = frames <= 5.0f;
        voice.fadeStep = voice.isDone ? 0.0f : -1.0f / frames;
    }
}

inline Stereo Stutter::play (Voice& played)
{
    played.fade += played.fadeStep;
    played.isDone = played.isDone || played.fade <= 0.001f || played.delay < 0.0f;

    if (played.isDone)
        return Stereo {};

    const auto& line = played.isFrozen ? frozenLine : liveLine;
    const bool lineStands = played.isFrozen && voice.isFrozen;
    const Stereo y = line.read (played.delay) + line.read (played.delay + 0.5f * played.speedUp + 0.5f);
    played.delay -= played.speedUp + (lineStands ? 1.0f : 0.0f);
    return y * played.pan * (played.decay * played.fade * played.gate * played.volume);
}

inline Stereo Stutter::nextRepeat (Stereo x, int frame)
{
    liveLine.write (x);

    if (! voice.isFrozen) // from the first frame of an interval: a gap in the line would click once that is frozen
        frozenLine.write (x);

    if (framesToInterval < 0.5f)
        startInterval (frame);
    else if (framesToStep < 0.1f && framesToInterval > 1.0f) // or the interval would cut a fade that has just begun
        startStep();

    if (framesToStep < gateClosesAt)
        voice.gate = std::max (0.0f, voice.gate - gateStep);

    framesToInterval -= 1.0f;
    framesToStep -= 1.0f;

    if (crossfade >= 1.0f)
        return play (voice);

    crossfade = std::min (1.0f, crossfade + 1.0f / fadeLength);
    return lerp (play (oldVoice), play (voice), crossfade);
}

void Stutter::render (Block block)
{
    for (int frame = 0; frame < block.frames; ++frame)
    {
        const Stereo x = block.read (frame), y = nextRepeat (x, frame);
        block.write (frame, x * dry.next() + (y - bass[1].lowPass (bass[0].lowPass (y))) * wet.next());
    }
}
} // namespace Belvik::Qz4M
