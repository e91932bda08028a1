#include "synthfx/delay/MultiTapDelay.h"

#include "synthfx/core/TimeTypes.h"

namespace Belvik::Qz4M
{
namespace
{
constexpr float longestSeconds = 4.0f, roundsToOneSecond = 0.9995f;

const qvParameterTypeNumberList syncedTime {
    "1/16|1/8T|1/16D|1/8|1/4T|1/8D|1/4|1/2T|1/4D|1/2|1/1T|3/4|4/4|5/4|6/4|7/4|8/4", notes::delayBeats
};
const qvParameterTypeString sources { "Tap 1|Tap 2|Tap 3|Tap 4|Tap 5" };
const qvParameterTypeString destinations { "Input|Tap 1|Tap 2|Tap 3|Tap 4|Tap 5" };
const qvParameterTypeString presetNames {
    "Init|One Tap|Ping Pong|Shuffle|L-C-R|Four Taps|Four-And Pan|Four Swing Pan|Four Autopan|Five Fade|Checkin' It "
    "Out|House Pattern|Gallop Cloud|Three Fast|Three Slow|Three Early|Three Swung"
};

// clang-format off
constexpr float presets[][20] {
    { 1, 0.25f, 1, 0.5f,  1, 0.375f, 1, 0.5f,  1, 0.625f, 1, 0,  1, 0.75f, 1, 1,  1, 1, 1, 0.5f },
    { 1, 1, 1, 0.5f,  0, 1, 1, 0.5f,  0, 1, 1, 0.5f,  0, 1, 1, 0.5f,  0, 1, 1, 0.5f },
    { 1, 0.5f, 1, 0,  1, 1, 1, 1,  0, 1, 1, 0.5f,  0, 1, 1, 0.5f,  0, 1, 1, 0.5f },
    { 1, 0.667f, 1, 0.5f,  1, 1, 1, 0.5f,  0, 1, 1, 0.5f,  0, 1, 1, 0.5f,  0, 1, 1, 0.5f },
    { 1, 0.333f, 1, 0,  1, 0.667f, 1, 0.5f,  1, 1, 1, 1,  0, 1, 1, 0.5f,  0, 1, 1, 0.5f },
    { 1, 0.25f, 1, 0.5f,  1, 0.5f, 1, 0.5f,  1, 0.75f, 1, 0.5f,  1, 1, 1, 0.5f,  0, 1, 1, 0.5f },
    { 1, 0.25f, 0.7f, 0.5f,  1, 0.5f, 1, 0,  1, 0.75f, 1, 0.3f,  1, 0.875f, 1, 0.7f,  1, 1, 1, 1 },
    { 1, 0.313f, 0.7f, 0.5f,  1, 0.5f, 1, 0,  1, 0.666f, 1, 0.3f,  1, 0.813f, 0.7f, 0.7f,  1, 1, 1, 1 },
    { 1, 0.25f, 1, 0,  1, 0.5f, 1, 0.5f,  1, 0.75f, 1, 1,  0, 1, 1, 0.5f,  1, 1, 1, 0.5f },
    { 1, 0.125f, 1, 1,  1, 0.25f, 1, 1,  1, 0.375f, 0.7f, 0.7f,  1, 0.5f, 0.7f, 0.3f,  1, 1, 1, 0.5f },
    { 1, 0.125f, 0.7f, 1,  1, 0.25f, 0.7f, 1,  1, 0.375f, 1, 0.5f,  1, 0.75f, 0.7f, 1,  1, 1, 0.7f, 0 },
    { 1, 0.25f, 0.7f, 0.5f,  1, 0.5f, 1, 0.7f,  1, 0.625f, 0.7f, 0.5f,  1, 0.875f, 1, 0.3f,  1, 1, 1, 1 },
    { 1, 0.438f, 0.7f, 0.5f,  1, 0.6f, 1, 0.7f,  1, 0.775f, 1, 0,  1, 0.888f, 0.7f, 1,  1, 1, 1, 0.2f },
    { 1, 0.125f, 1, 1,  1, 0.25f, 1, 1,  0, 0.75f, 1, 0.5f,  0, 1, 1, 0.5f,  1, 1, 1, 0.5f },
    { 1, 0.25f, 1, 1,  1, 0.5f, 1, 1,  0, 0.75f, 1, 0.5f,  0, 1, 1, 0.5f,  1, 1, 1, 0.5f },
    { 1, 0.25f, 1, 1,  1, 0.75f, 1, 1,  0, 0.75f, 1, 0.5f,  0, 1, 1, 0.5f,  1, 1, 1, 0.5f },
    { 1, 0.313f, 1, 1,  1, 0.813f, 1, 1,  0, 0.75f, 1, 0.5f,  0, 1, 1, 0.5f,  1, 1, 1, 0.5f },
};
// clang-format on
} // namespace

void MultiTapDelay::qvParameterTypeDelay::setRange (float maximum, bool synced)
{
    longest = maximum;
    isSynced = synced;
}

void MultiTapDelay::qvParameterTypeDelay::valueToText (Text& out, float v) const
{
    if (isSynced)
        return printText (out, "%.2f", toDisplayValue (v));

    const float seconds = getSeconds (v);
    seconds < roundsToOneSecond ? printText (out, "%.0f", 1000.0f * seconds) : printText (out, "%.2f", seconds);
}

void MultiTapDelay::qvParameterTypeDelay::getUnitText (Text& out, float v) const
{
    writeText (out, isSynced ? "/16th" : (getSeconds (v) < roundsToOneSecond ? " ms" : " s"));
}

float MultiTapDelay::qvParameterTypeDelay::textToValue (const char* text, float current) const
{
    const float number = readNumber (text, NAN), maximum = longest;

    if (std::isnan (number))
        return current;

    const bool isInMs = number > maximum || std::string_view (text).find ("ms") != std::string_view::npos;
    const float share = maximum > 0.0f ? std::clamp ((isInMs ? 0.001f * number : number) / maximum, 0.0f, 1.0f) : 0.0f;
    return isSquared && ! isSynced ? std::sqrt (share) : share;
}

//==============================================================================
MultiTapDelay::MultiTapDelay (qvDSP_Parent* parent, HostContext* hostContext, bool divisionSync)
    : StereoEffect (parent, hostContext), syncsToNotes (divisionSync)
{
    static const ParameterDescriptor table[] {
        { syncSlot, "Sync", "Sync", &types::onOff, 1.0f },
        { timeSlot, "Delay", "Delay", &syncedTime, 0.5f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.5f },
        { fromSlot, "From", "From", &sources, 1.0f },
        { toSlot, "To", "To", &destinations, 0.0f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.0f },
        { highCutSlot, "HighCut", "High Cut", &types::highCut, 1.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.25f },
        { slotOf (0, tapOn), "Tap1", "Tap 1", &types::onOff, 1.0f },
        { slotOf (0, tapDelay), "Tap1Delay", "Tap 1 Delay", &types::percent, 0.25f },
        { slotOf (0, tapLevel), "Tap1Level", "Tap 1 Level", &types::dB0, 1.0f },
        { slotOf (0, tapPan), "Tap1Pan", "Tap 1 Pan", &types::pan, 0.5f },
        { slotOf (1, tapOn), "Tap2", "Tap 2", &types::onOff, 1.0f },
        { slotOf (1, tapDelay), "Tap2Delay", "Tap 2 Delay", &types::percent, 0.375f },
        { slotOf (1, tapLevel), "Tap2Level", "Tap 2 Level", &types::dB0, 1.0f },
        { slotOf (1, tapPan), "Tap2Pan", "Tap 2 Pan", &types::pan, 0.5f },
        { slotOf (2, tapOn), "Tap3", "Tap 3", &types::onOff, 1.0f },
        { slotOf (2, tapDelay), "Tap3Delay", "Tap 3 Delay", &types::percent, 0.625f },
        { slotOf (2, tapLevel), "Tap3Level", "Tap 3 Level", &types::dB0, 1.0f },
        { slotOf (2, tapPan), "Tap3Pan", "Tap 3 Pan", &types::pan, 0.0f },
        { slotOf (3, tapOn), "Tap4", "Tap 4", &types::onOff, 1.0f },
        { slotOf (3, tapDelay), "Tap4Delay", "Tap 4 Delay", &types::percent, 0.75f },
        { slotOf (3, tapLevel), "Tap4Level", "Tap 4 Level", &types::dB0, 1.0f },
        { slotOf (3, tapPan), "Tap4Pan", "Tap 4 Pan", &types::pan, 1.0f },
        { slotOf (4, tapOn), "Tap5", "Tap 5", &types::onOff, 1.0f },
        { slotOf (4, tapDelay), "Tap5Delay", "Tap 5 Delay", &types::percent, 1.0f },
        { slotOf (4, tapLevel), "Tap5Level", "Tap 5 Level", &types::dB0, 1.0f },
        { slotOf (4, tapPan), "Tap5Pan", "Tap 5 Pan", &types::pan, 0.5f },
        { presetSlot, "Preset", "Preset", &presetNames, 0.0f },
    };

    setParameterTable (table, presetSlot);
    addGlides (dry, feedback, fadeIn);
    updateTypes();
}

const void* MultiTapDelay::getData (uint32_t code, int64_t* size)
{
    if (code == presetQuery)
    {
        *size = sizeof (presets[0]);
        return presets[indexOf (presetSlot)];
    }

    static constexpr int64_t yes = 1;
    const auto& wanted = routing.getWanted();
    const bool holds =
        (code == recirculatesQuery && wanted.source > wanted.destination) || (code == timeFitsQuery && timeFits);
    *size = holds ? sizeof (yes) : 0;
    return holds ? &yes : nullptr;
}

void MultiTapDelay::contextChanged (int32_t, double)
{
    if (isOn (syncSlot))
        reapply (timeSlot);
}

bool MultiTapDelay::isTempoSynced (int64_t slot)
{
    return slot == timeSlot
           || (slot >= firstTapSlot && slot < presetSlot && (slot - firstTapSlot) % slotsPerTap == tapDelay);
}

void MultiTapDelay::reset()
{
    tailLength = int (longestSeconds * sampleRate) + 1;
    line.resize (int (tailLength));
    clear (inputFilter, feedbackFilter);
}

void MultiTapDelay::updateTypes()
{
    const bool synced = isOn (syncSlot);
    const float v = valueOf (timeSlot);
    timeType.setRange (synced ? 16.0f : longestSeconds, synced);
    tapTimeType.setRange (synced ? 16.0f * v : longestSeconds * v * v, synced);
    (synced && syncsToNotes) ? showAs (timeSlot, syncedTime) : showAs (timeSlot, timeType);

    for (int i = 0; i < tapCount && ! syncsToNotes; ++i)
        showAs (slotOf (i, tapDelay), tapTimeType);
}

float MultiTapDelay::getTime()
{
    const float v = std::max (0.01f, valueOf (timeSlot)), longest = longestSeconds * sampleRate;
    const float beats = syncsToNotes ? syncedTime.getNumber (v) : 4.0f * v;
    const float time = isOn (syncSlot) ? beats * getSamplesPerBeat() : v * v * longest;
    timeFits = time <= longest;
    return halvedToFit (time, longest);
}

void MultiTapDelay::apply (int, float)
{
    updateTypes();
    dry.target = dryLaw (valueOf (mixSlot));
    feedback.target = 0.99f * valueOf (feedbackSlot);

    for (auto* filter : { &inputFilter, &feedbackFilter })
    {
        tune (filter->lowCut.coefficient, cutoffOf (lowCutSlot), Scale::lowCut);
        tune (filter->highCut.coefficient, highCutOf (highCutSlot));
    }

    const float time = getTime(), wet = 0.6675f * wetLaw (valueOf (mixSlot));

    for (int i = 0; i < tapCount; ++i)
    {
        const float pan = valueOf (slotOf (i, tapPan));
        const float level = isOn (slotOf (i, tapOn)) ? wet * square (valueOf (slotOf (i, tapLevel))) : 0.0f;
        const MultiTap tap { int (time * valueOf (slotOf (i, tapDelay))),
                             (Stereo { 1.0f - pan, pan } + 0.82843f * (pan - pan * pan)) * level };

        if (tap.delay != taps[i].getWanted().delay || peak (tap.gains - taps[i].getWanted().gains) > 0.0f)
            taps[i].set (tap);
    }

    const int entry = indexOf (toSlot);
    const Routing wanted { taps[indexOf (fromSlot)].getWanted().delay,
                           entry > 0 ? taps[entry - 1].getWanted().delay : 0 };

    if (wanted.source != routing.getWanted().source || wanted.destination != routing.getWanted().destination)
        routing.set (wanted);
}

void MultiTapDelay::settle()
{
    snapFades();
    fadeIn.current = 0.0f;
}

void MultiTapDelay::snapFades()
{
    routing.snap();

    for (auto& tap : taps)
        tap.snap();
}

inline void MultiTapDelay::feedBack (bool isRerouting)
{
    const auto& [from, to] = std::tie (routing.from, routing.to);

    if (! isRerouting)
        return line.add (from.destination, feedbackFilter.process (line.at (from.source)) * feedback.next());

    const float position = routing.next();
    const float source = lerp (line.at (from.source), line.at (to.source), position);
    const float fedBack = feedbackFilter.process (source) * feedback.next();
    line.add (from.destination, fedBack * (1.0f - position));
    line.add (to.destination, fedBack * position);
}

void MultiTapDelay::render (Block block)
{
    struct HeardTap
    {
        Crossfade<MultiTap>* tap;
        bool isFading;

        Stereo read (const LongRing<float>& line) const
        {
            const auto& [from, to] = std::tie (tap->from, tap->to);

            if (! isFading)
                return from.gains * line.at (from.delay);

            const float position = tap->next();
            return lerp (from.gains, to.gains, position) * lerp (line.at (from.delay), line.at (to.delay), position);
        }
    };

    const bool isRerouting = routing.begin (controlStep, block);
    HeardTap heard[tapCount], *end = heard;

    for (auto& tap : taps)
        if (const bool isFading = tap.begin (controlStep, block); isFading || sum (tap.from.gains) != 0.0f)
            *end++ = { &tap, isFading };

    block.transform (
        [&] (Stereo x)
        {
            line.write (inputFilter.lowCut.highPassAhead (inputFilter.highCut.lowPass (sum (x))) * fadeIn.next());
            Stereo y = x * dry.next();

            // Frame by frame: no tap may hear what comes in at it, or what comes in just ahead of it later on.
            for (auto* tap = heard; tap != end; ++tap)
                y += tap->read (line);

            feedBack (isRerouting);
            return y;
        });

    for (auto& tap : taps)
        tap.end (block);

    routing.end (block);
}
} // namespace Belvik::Qz4M
