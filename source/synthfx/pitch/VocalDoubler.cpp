/*
 * Lays up to eight delayed, slightly detuned copies of the input's mono sum over the lead.
 * `apply()` fills the settings that the voices share, or has `layoutVoices()` work out gains and
 * the wanted count. Once a control period `render()` follows that count and lets the sounding
 * voices draw new targets for pitch and delay; then, frame by frame, it feeds the shared detector
 * and history before the voices read them. A detuned voice drifts away from its delay, so it keeps
 * splicing back towards it by periods of the sung note.
 */
#include "synthfx/pitch/VocalDoubler.h"

#include "synthfx/dsp/Generators.h"

namespace Belvik::Qz4M
{
namespace
{
struct qvParameterTypePlusMinus : qvParameterTypeFloat
{
    qvParameterTypePlusMinus() : qvParameterTypeFloat ("+/- %.0f%%", nullptr, 0.0f, 250.0f) {}

    // The display writes "+/- 50%", so these three signs are cut off before the base class reads
    // the number. A null text is passed on as it is.
    float textToValue (const char* text, float current) const override
    {
        const bool hasSigns = text != nullptr && std::string_view (text).substr (0, 3) == "+/-";
        return qvParameterTypeFloat::textToValue (hasSigns ? text + 3 : text, current);
    }
};

const qvParameterTypeNumberList voiceCounts { "1|2|4|6|8", { 1, 2, 4, 6, 8 } };
const qvParameterTypePlusMinus pitchVariation;
const qvParameterTypeSquared timingVariation { "%.0f ms", nullptr, 0.0f, 800.0f };

constexpr float levelsByCount[] { 1.0f, 0.9f, 0.7f, 0.6f, 0.5f };
constexpr float glideSeconds = 0.04f, longestPeriodSeconds = 0.04f;

/** A voice does not jump further than five periods at once, so a new delay takes a while to reach. */
float approach (float from, float target, float step)
{
    // The first step is taken even if the target lies behind; up to four more follow until it is
    // reached or passed. From 100 towards 350 in steps of 100 the delay goes 200, 300, 400 and
    // stops there. The sign of the product makes the same loop work for negative steps.
    float delay = from + step;

    for (int i = 0; i < 4 && (target - delay) * step > 0.0f; ++i)
        delay += step;

    return delay;
}
} // namespace

void DoublerVoice::restart (const Shared& shared, bool singsSharp, bool fadesIn)
{
    taps = {};
    fade = LinearRamp (0.0f);
    fade.moveTo (1.0f, fadesIn ? int (shared.spliceLength) : 0);
    // Starting at the target keeps a voice that sounded before from gliding in from its old place
    // between left and right.
    gain.state = gainTarget;
    isSharp = singsSharp;
    shift = 0.0f;
    targetShift = getFullShift (shared);
    // Zero makes the next `beginControlPeriod()` draw both targets at once, since subtracting its
    // frames takes the counters below zero.
    framesToNewPitch = framesToNewDelay = 0;
}

void DoublerVoice::beginControlPeriod (const Shared& shared, int frames)
{
    if ((framesToNewPitch -= frames) < 0)
    {
        // Adding to the counter instead of setting it carries the overshoot over, so the draws
        // keep an average distance of 0.4 seconds whatever the block size.
        framesToNewPitch += int (0.4f * shared.rate);
        // A low speed draws wider but follows less: at 0 the draw is scaled by twice the full
        // shift and a tenth of the way is taken, at 1 it is scaled by the full shift and taken
        // whole.
        const float drawn = getFullShift (shared) * randomUnipolar() * (2.0f - shared.pitchSpeed);
        targetShift = getFullShift (shared) != 0.0f ? lerp (targetShift, drawn, 0.1f + 0.9f * shared.pitchSpeed) : 0.0f;
    }

    if ((framesToNewDelay -= frames) < 0)
    {
        framesToNewDelay += int (0.2f * shared.rate);
        targetDelay = shared.latest * (0.99f * randomUnipolar() + 0.01f);
    }

    shift = glideShift (shift, targetShift, float (frames) / (glideSeconds * shared.rate - 1.0f));
}

// A voice that is too early or about to run out goes back in time. A flat voice, whose delay grows
// by itself, jumps forward by periods. A sharp one lets its drift shorten the delay and jumps only
// when it is well behind.
void DoublerVoice::startSplice (const Shared& shared)
{
    // The first "period" after a pause is as long as the pause; a jump by it would leave the voice a second behind.
    const float period = std::min (shared.detector.period, longestPeriodSeconds * shared.rate);
    const float from = taps.main + shift;
    // A sharp voice uses up delay while it splices, so enough must be left for the whole splice:
    // with a shift of 0.06 and 2784 frames that is 0.07 * 2784, about 195 frames.
    const bool isRunningOut = shift > 0.0f && taps.main < (shift + 0.01f) * shared.spliceLength;

    if (isRunningOut || taps.main < targetDelay)
    {
        taps.startBack (approach (from, targetDelay, period), shared.spliceLength, shift, period, shared.rate - 1.0f);
    }
    else if (! isSharp)
    {
        const float delay = approach (from, targetDelay, -period);
        taps.start (delay > 0.0f ? delay : shared.detector.shortestPeriod, shared.spliceLength);
    }
    else
    {
        const float step = std::max (shared.detector.period, shared.detector.sinceCrossing);
        // The margin is at least one step wide, so the last step, taken from above `latest`, does
        // not land below the wanted delay.
        const float latest = targetDelay + std::max (0.01f * shared.rate, step);

        if (taps.main > latest)
            taps.start (approach (from, latest, -step), shared.spliceLength);
    }
}

inline Stereo DoublerVoice::process (const Shared& shared)
{
    taps.drift (shift);

    // A splice also ends early when its tap leaves the one second of history. Finishing comes
    // before the next test so that a new splice can start in the same frame.
    if (taps.hasArrived() || (taps.isSplicing() && (taps.main < 0.0f || taps.main > shared.rate - 1.0f)))
        taps.finish (shift);

    if (! taps.isSplicing())
        startSplice (shared);

    return gain.lowPass (gainTarget) * (fade.next() * taps.read (shared.history, shift));
}

//==============================================================================
VocalDoubler::VocalDoubler (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { voicesSlot, "VoiceNum", "Voices", &voiceCounts, 0.5f },
        { pitchSlot, "Pitch", "Pitch Vari", &pitchVariation, 0.15f },
        { pitchSpeedSlot, "PitchSpeed", "Pitch Vari Speed", &types::percent, 0.75f },
        { delaySlot, "Delay", "Timing Vari", &timingVariation, 0.28f },
        { spreadSlot, "Spread", "Stereo Spread", &types::percent, 0.7f },
        { leadSlot, "LeadVol", "Lead Vol", &types::dB6, 0.7071f },
        { doublerSlot, "DoubVol", "Doubler Vol", &types::dB6, 0.7071f },
    };

    setParameterTable (table);
    addGlides (lead, doubler);
}

void VocalDoubler::reset()
{
    shared.rate = sampleRate;
    shared.spliceLength = 0.058f * sampleRate;
    shared.history.resize (int (sampleRate) + SplicingTaps::margin);
    shared.detector.prepare (665.0f * inverseSampleRate, sampleRate);
    tailLength = int64_t (sampleRate);
}

void VocalDoubler::apply (int slot, float v)
{
    switch (slot)
    {
        case pitchSlot:
            // The percentage counts hundredths of a semitone: 150 means 1.5 semitones up for sharp
            // voices and as much down for flat ones.
            shared.sharpest = semitonesToShift (0.01f * displayOf (slot));
            shared.flattest = semitonesToShift (-0.01f * displayOf (slot));
            break;

        case pitchSpeedSlot: shared.pitchSpeed = v; break;
        case delaySlot: shared.latest = framesOf (slot); break;
        // Twice the square turns the default of 0.7071 into a gain of 1 and the full travel into
        // 2.
        case leadSlot: lead.target = 2.0f * v * v; break;
        case doublerSlot: doubler.target = 2.0f * v * v; break;
        default: layoutVoices();
    }
}

void VocalDoubler::settle()
{
    leadBalance = { 0.1f, leadBalanceTarget };
    soundingVoices = 0;
    startVoices (false);
}

void VocalDoubler::layoutVoices()
{
    wantedVoices = size_t (voiceCounts.getNumber (valueOf (voicesSlot)));
    const float spread = 1.0f - square (1.0f - valueOf (spreadSlot));
    const float level = (0.25f * spread + 0.5f) * levelsByCount[indexOf (voicesSlot)];

    // A single voice takes the right and the lead the left.
    leadBalanceTarget = Stereo { 1.0f, wantedVoices == 1 ? 1.0f - spread : 1.0f };
    voices[0].gainTarget = level * Stereo { 1.0f - spread, 1.0f };

    for (size_t pair = 0, pairs = wantedVoices / 2; pair < pairs; ++pair)
    {
        // Earlier pairs move outwards sooner. With four pairs 15 / 4 is 3 in whole numbers, so the
        // distances are 16, 13, 10 and 7; at a curved spread of 0.3 the quieter side of the first
        // pair gets 1 - 16 * 0.027 = 0.57, that of the last 0.81.
        const auto distance = float (16 - pair * (15 / pairs));
        const Stereo gains = level * Stereo { std::max (0.0f, 1.0f - distance * spread * spread * spread), 1.0f };
        voices[2 * pair].gainTarget = gains;
        voices[2 * pair + 1].gainTarget = swapped (gains);
    }
}

void VocalDoubler::startVoices (bool fadeIn)
{
    // Voices 0, 3, 4 and 7 are sharp, the others flat. Each pair has one of both, and the sides
    // swap from pair to pair.
    for (size_t i = soundingVoices; i < wantedVoices; ++i)
        voices[i].restart (shared, i % 4 == 0 || i % 4 == 3, fadeIn);

    soundingVoices = stayingVoices = wantedVoices;
}

/** A count that arrives while voices fade out waits for them. */
void VocalDoubler::followVoiceCount()
{
    // Voices that leave start their fades together and with the same length, so the last one
    // speaks for them all.
    if (stayingVoices < soundingVoices && voices[soundingVoices - 1].isFading())
        return;

    soundingVoices = stayingVoices;

    if (wantedVoices > soundingVoices)
        startVoices (true);

    for (; stayingVoices > wantedVoices; --stayingVoices)
        voices[stayingVoices - 1].fadeOut (shared);
}

void VocalDoubler::render (Block block)
{
    if (block.controlPeriod > 0)
    {
        followVoiceCount();

        for (size_t i = 0; i < soundingVoices; ++i)
            voices[i].beginControlPeriod (shared, block.controlPeriod);
    }

    block.transform (
        [this] (Stereo x)
        {
            shared.detector.process (mid (x));
            shared.history.write (mid (x));
            Stereo choir {};

            for (size_t i = 0; i < soundingVoices; ++i)
                choir += voices[i].process (shared);

            return choir * doubler.next() + x * leadBalance.lowPass (leadBalanceTarget) * lead.next();
        });
}
} // namespace Belvik::Qz4M
