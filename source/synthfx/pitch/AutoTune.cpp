#include "synthfx/pitch/AutoTune.h"

#include <cstring>

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeExp retuneTime { "ms", "%.0f", 1.0f, 1000.0f };
const qvParameterTypeString detections { "Unworried|Default|Selective|Picky|Blind" };
} // namespace

AutoTune::AutoTune (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { retuneTimeSlot, "RetuneTime", "Retune Time", &retuneTime, 0.5f },
        { detectionSlot, "Detection", "Detection", &detections, 0.33f },
        { rangeSlot, "Range", "Voice Range", &tuning::ranges, 0.5f },
        { keySlot, "Key", "Key", &tuning::keys, 0.0f },
        { scaleSlot, "Scale", "Scale", &tuning::scales, 0.08f },
        { referenceSlot, "Reference", "Reference", &tuning::reference, 0.5f },
    };

    setParameterTable (table);
}

const void* AutoTune::getData (uint32_t code, int64_t* size)
{
    if (code == fourCC ("note"))
    {
        int32_t count = 0;
        writeText (noteText, noteIndex >= 0 ? tuning::keys.getValueList (&count)[noteIndex] : "-");
        *size = int64_t (std::strlen (noteText));
        return noteText;
    }

    if (code == fourCC ("tune"))
    {
        tuneReading = noteIndex >= 0 ? clip (correction.semitones) : 0.0f;
        *size = sizeof (tuneReading);
        return &tuneReading;
    }

    return StereoEffect::getData (code, size);
}

void AutoTune::reset()
{
    history.prepare (sampleRate, 0.1f);
    voice.prepare (sampleRate, 0.0f);
    brightener.setHighShelf (true, 8000.0f, 1.224f, 0.7f, 1.0f, sampleRate);
    clear (correction, lastChoice);
    noteIndex = -1;
    tailLength = history.full.size();
}

void AutoTune::apply (int slot, float)
{
    if (slot == retuneTimeSlot)
        correction.setTime (displayOf (slot));

    if (slot == detectionSlot)
        voice.setDetection (indexOf (slot));

    if (slot == rangeSlot)
        voice.setRange (tuning::rangeBounds[indexOf (slot)].lowHz, tuning::rangeBounds[indexOf (slot)].highHz);
}

/** Each of the two semitones around the voice names a note of the scale; the nearer of those wins. */
int AutoTune::chooseNote (float sung) const
{
    const auto onScale = [this] (int note)
    { return note + tuning::getOffsetToScale (note, indexOf (keySlot), indexOf (scaleSlot)); };

    // The last direction has a head start, so that a voice between two notes stays on one of them.
    const auto distanceTo = [&] (int note)
    {
        const float way = float (note) - sung;
        return way * lastChoice > 0.0f ? std::max (std::abs (way) - 0.2f, 0.0f) : std::abs (way);
    };

    const int nearest = tuning::getNearestNote (sung);
    const int first = onScale (nearest), second = onScale (nearest + (sung >= float (nearest) ? 1 : -1));
    return distanceTo (first) > distanceTo (second) ? second : first;
}

float AutoTune::getTargetFrequency (int, bool voiced, float frequency, float periodMs)
{
    if (! voiced)
    {
        noteIndex = -1;
        lastChoice = 0.0f;
        correction.endNote();
        correction.semitones *= 0.5f;
        return frequency;
    }

    const float sung = tuning::toSemitones (frequency / displayOf (referenceSlot));
    const int note = chooseNote (sung);
    noteIndex = tuning::getPitchClass (note);
    lastChoice = float (note) - sung;
    return frequency * correction.follow (lastChoice, periodMs);
}

void AutoTune::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            history.write (mid (x));
            return brightener.processFixed (both (voice.processSample()));
        });
}
} // namespace Belvik::Qz4M
