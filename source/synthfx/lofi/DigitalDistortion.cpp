/*
 * Degrades one band of the signal: it repeats short segments, holds samples at a lower rate,
 * rounds them to few levels and swaps the result for the band by an amount that can follow the
 * loudness. apply() stores wanted values, and tick(), run by a control clock, glides the working
 * values towards them and derives the steps and segment lengths that the per-sample code reads.
 * wander() draws new goals for bits, rate and glitch length at intervals of their own. reset()
 * must come first, as it sizes the buffers and clocks from the sample rate.
 */
#include "synthfx/lofi/DigitalDistortion.h"

namespace Belvik::Qz4M
{
namespace
{
constexpr float mostBits = 16.0f, fewestBits = 2.0f, highestRate = 50000.0f, lowestRate = 1000.0f;

/** Most of the travel lies between 9 and 3 bits, where the steps can be heard. */
struct qvParameterTypeBits : qvParameterTypeFloat
{
    qvParameterTypeBits() : qvParameterTypeFloat ("%.2f", "bit", mostBits, fewestBits) {}

    float toDisplayValue (float v) const override
    {
        // Three straight lines that meet at 9 and 3 bits: 0 gives 16, 0.1 gives 9, 0.9 gives 3 and
        // 1 gives 2. The default of 0.5 gives 9 - 7.5 * 0.4 = 6 bits.
        return v < 0.1f ? 16.0f - 70.0f * v : (v < 0.9f ? 9.0f - 7.5f * (v - 0.1f) : 3.0f - 10.0f * (v - 0.9f));
    }

    float fromDisplayValue (float x) const override
    {
        // The inverse, split at the same joints, so both have to change together. 6 bits give 0.1
        // + 3 / 7.5 = 0.5.
        return x > 9.0f ? (16.0f - x) / 70.0f : (x > 3.0f ? 0.1f + (9.0f - x) / 7.5f : 1.0f - (x - 2.0f) / 10.0f);
    }
};

struct qvParameterTypeRate : qvParameterTypeExp
{
    qvParameterTypeRate() : qvParameterTypeExp ("Hz", nullptr, 20000.0f, lowestRate) {}

    float toDisplayValue (float v) const override
    {
        // The bottom of the travel leaves the curve for 50 kHz. At a sample rate of 48 kHz that
        // limits holdStep to 1, so a new sample is taken in every frame.
        return v < 0.01f ? highestRate : qvParameterTypeExp::toDisplayValue (v);
    }
};

const qvParameterTypeBits bitDepths;
const qvParameterTypeRate rates;
const auto inputLowCut = hertzRange (10.0f, 10000.0f);
const auto inputHighCut = hertzRange (100.0f, 20000.0f);
} // namespace

void DigitalDistortion::Repeater::reset (float rate)
{
    constexpr float reachSeconds = 0.2f; // three repeats of the longest segment
    history.resize (int (reachSeconds * rate));
    delay = previousDelay = framesPlayed = repeatsPlayed = 0;
    crossfade = 1.0f;
    // A crossfade lasts 0.1 ms, about five frames at 48 kHz.
    crossfadeStep = 1.0f / (0.0001f * rate);
}

inline float DigitalDistortion::Repeater::process (float x)
{
    history.write (x);
    return lerp (history.at (previousDelay), history.at (delay), crossfade);
}

inline bool DigitalDistortion::Repeater::advance()
{
    crossfade = std::min (1.0f, crossfade + crossfadeStep);

    if (++framesPlayed < segmentLength)
        return false;

    jump (repeatsPlayed < repeatCount);
    return delay == 0;
}

void DigitalDistortion::Repeater::jump (bool repeat)
{
    // Each repeat reads one segment further back, because the input has moved on by a segment
    // meanwhile. With 1000 frames and two repeats the delay runs 0, 1000, 2000 and back to 0, so
    // one stretch is heard three times. The old delay is kept to fade from.
    previousDelay = std::exchange (delay, repeat ? delay + segmentLength : 0);
    repeatsPlayed = repeat ? repeatsPlayed + 1 : 0;
    framesPlayed = 0;
    crossfade = 0.0f;
}

//==============================================================================
DigitalDistortion::DigitalDistortion (qvDSP_Parent* parent, HostContext* hostContext)
    : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { depthSlot, "DigitalDepth", "Digital Depth", &types::percent, 0.0f },
        { varySlot, "DigitalVary", "Digital Vary", &types::percent, 0.0f },
        { bitsSlot, "DigitalBits", "Digital Bits", &bitDepths, 0.5f },
        { rateSlot, "DigitalRate", "Digital Rate", &rates, 0.5f },
        { glitchSlot, "DigitalStutter", "Digital Glitch", &types::percent, 0.3f },
        { glitchLengthSlot, "DigitalStutterLen", "Digital Glitch Length", &types::percent, 0.5f },
        { lowCutSlot, "DigitalInputHP", "Digital Input HP", &inputLowCut, 0.0f },
        { highCutSlot, "DigitalInputLP", "Digital Input LP", &inputHighCut, 1.0f },
        { smoothSlot, "DigitalWetLP", "Digital Smooth", &types::highCut, 0.9f },
        { envelopeSlot, "DigitalEnv", "Digital Env", &types::percent, 1.0f },
        { stereoSlot, "DigitalStereo", "Digital Stereo", &types::percent, 1.0f },
        { depthOffsetSlot, "DigitalDepthOffset", "Digital Depth Offset", &types::percent, 1.0f },
    };

    setParameterTable (table, depthOffsetSlot);
    addGlides (depth);
}

void DigitalDistortion::reset()
{
    for (auto& repeater : repeaters)
        repeater.reset (sampleRate);

    clear (lowCut, highCut, smoother, held, holdDistance, sidesMayRealign);
    // A full period, so the first frame takes a sample at once instead of holding the cleared
    // value.
    holdPlace = both (1.0f);
    clock = makeControlClock (sampleRate);
    // The three intervals differ, so the draws seldom fall together.
    bits.clock = { int (0.42f * sampleRate) };
    holdRate.clock = { int (0.62f * sampleRate) };
    glitchLength.clock = { int (0.38f * sampleRate) };
    dcBlocker = { cutoffAt (5.0f) };
    envelope = { timeCoefficient (1.0f / 99.48431f, sampleRate) };
}

void DigitalDistortion::apply (int slot, float v)
{
    switch (slot)
    {
        case bitsSlot: bits.set (displayOf (slot)); break;
        case rateSlot: holdRate.set (displayOf (slot)); break;
        case glitchLengthSlot: glitchLength.set (v); break;
        case lowCutSlot: lowCut.wantedHertz = v > 0.0f ? displayOf (slot) : 0.0f; break;
        case highCutSlot: highCut.wantedHertz = displayOf (slot); break;
        case smoothSlot: smoother.wantedHertz = displayOf (slot); break;
        default:
            // The remaining slots land here, though vary, glitch and stereo are read where they
            // are used. A full depth with an offset of 0.5 gives a target of 0.25. The boost
            // starts above an amount of 0.5 and reaches 3 when amount and envelope are both 1.
            const float amount = valueOf (depthSlot) * valueOf (depthOffsetSlot);
            depth.target = square (amount);
            boost = 1.0f + 4.0f * std::max (0.0f, amount - 0.5f) * valueOf (envelopeSlot);
    }
}

void DigitalDistortion::settle()
{
    for (auto* filter : { &lowCut, &highCut, &smoother })
        filter->coefficient = cutoffAt (filter->hertz = filter->wantedHertz);

    for (auto* wandering : { &bits, &holdRate, &glitchLength })
        wandering->value = wandering->setting;
}

void DigitalDistortion::rest (int)
{
    // Keeps the glides and derived values moving without audio; no new draws are made.
    if (clock.tick())
        tick();
}

void DigitalDistortion::tick()
{
    const auto period = float (clock.period);

    // One step here stands for a whole period of frames, so the cutoff is multiplied by the
    // period.
    for (auto* filter : { &lowCut, &highCut, &smoother })
        if (approach (filter->hertz, filter->wantedHertz, cutoffAt (5.0f * period)))
            filter->coefficient = cutoffAt (filter->hertz);

    for (auto* wandering : { &bits, &holdRate, &glitchLength })
        approach (wandering->value, wandering->drawn, cutoffAt (period));

    // Rounding away from zero gets louder as the bits get fewer.
    stepsPerUnit = std::exp2 (bits.value - 1.0f);
    // Below 7 bits the steps shrink to make up for that: 6 bits give 0.84 / 32, 2 bits give 0.2 /
    // 2.
    stepSize = std::min (1.0f, 0.2f + 0.16f * (bits.value - fewestBits)) / stepsPerUnit;

    const float stereo = valueOf (stereoSlot);
    holdStep = std::clamp (holdRate.value * inverseSampleRate, 440.0f * inverseSampleRate, 1.0f);
    // Adds just the change in distance, so the right side ends up half a period behind at full
    // stereo, however often the setting moves. This needs holdDistance to start at 0 with both
    // places equal, as reset() leaves them.
    holdPlace[1] += std::exchange (holdDistance, 0.5f * stereo) - 0.5f * stereo;

    const float seconds = 0.03f + 0.03f * glitchLength.value;
    repeaters[0].segmentLength = int (seconds * sampleRate);
    // The right segment is up to 10 ms shorter. At a length of 0.5 and full stereo, the left plays
    // 45 ms three times and the right 35 ms four times, 135 against 140 ms.
    repeaters[1].segmentLength = int ((seconds - 0.01f * std::min (1.0f, 2.0f * stereo)) * sampleRate);
    repeaters[1].repeatCount = glitchLength.value < 0.3f ? 2 : 3;
    repeaters[0].repeatCount = stereo > 0.5f ? 2 : repeaters[1].repeatCount;
    sidesMayRealign = true;
}

/** A stage that is set to be transparent stays so. */
inline void DigitalDistortion::wander()
{
    // The clock stands first in the condition so that it keeps counting even when the setting
    // rules out a draw.
    if (bits.clock.tick() && bits.setting < mostBits)
        bits.drawn = std::clamp (dice.vary (bits.setting, 0.2f * valueOf (varySlot)), fewestBits, mostBits);

    if (holdRate.clock.tick() && holdRate.setting < highestRate)
        holdRate.drawn = std::clamp (dice.vary (holdRate.setting, 0.7f * valueOf (varySlot)), lowestRate, highestRate);

    // The cap at 1 keeps segments within 60 ms, which the length of the history relies on.
    if (glitchLength.clock.tick())
        glitchLength.drawn = std::min (1.0f, dice.vary (glitchLength.setting, 0.5f * valueOf (varySlot)));
}

inline Stereo DigitalDistortion::glitch (Stereo x)
{
    auto& [left, right] = repeaters;
    const Stereo repeated { left.process (x[0]), right.process (x[1]) };

    // When the left side returns to live, the right is sent back with it, at most once per control
    // tick. A right side still in a crossfade is left alone, since a jump would cut that fade
    // short. left.advance() must come first here, as it has to run in every frame.
    if (left.advance() && sidesMayRealign && right.crossfade >= 1.0f)
    {
        right.jump (false);
        sidesMayRealign = false;
    }
    else
    {
        right.advance();
    }

    return lerp (x, repeated, valueOf (glitchSlot));
}

/** In stereo each side rounds one half of the wave differently, so their errors differ. */
inline Stereo DigitalDistortion::sampleAndQuantise (Stereo x)
{
    holdPlace += holdStep;

    for (const int channel : { 0, 1 })
    {
        if (holdPlace[channel] < 1.0f)
            continue;

        const bool isTouched = channel == 0 ? x[0] < 0.0f : x[1] > 0.0f;
        // With 0.98 nearly every fraction rounds up, yet silence stays at zero. At 6 bits, 0.1 is
        // 3.2 steps and becomes 4; on a touched half at full stereo 0.48 is added instead and it
        // becomes 3.
        const float rounding = 0.98f - (isTouched ? 0.5f * valueOf (stereoSlot) : 0.0f);
        held[channel] =
            std::copysign (std::trunc (std::abs (x[channel]) * stepsPerUnit + rounding) * stepSize, x[channel]);
        // Taking off one period rather than setting zero keeps the remainder, and with it the
        // average rate and the distance between the sides.
        holdPlace[channel] -= 1.0f;
    }

    return held;
}

inline float DigitalDistortion::getWetAmount (Stereo x)
{
    // A peak of one sixth already counts as full loudness.
    const float loudness = std::min (1.0f, envelope.follow (6.0f * peak (x)));
    const float amount = lerp (1.0f, loudness, valueOf (envelopeSlot)) * depth.next();
    // The boost applies just while the envelope holds the amount below the depth: at full depth
    // with a boost of 3, a loudness of 0.25 gives 0.75.
    return amount < depth.current ? std::min (1.0f, amount * boost) : amount;
}

void DigitalDistortion::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            if (clock.tick())
                tick();

            wander();
            const Stereo band = lowCut.highPass (highCut.lowPass (x));
            // The uneven rounding of the two halves can shift the wave off centre, which the DC
            // blocker takes out before the smoothing.
            const Stereo crushed = smoother.lowPass (dcBlocker.highPass (sampleAndQuantise (glitch (band))));
            // Adding the difference replaces the band and leaves the rest of the input dry. The
            // envelope listens to the whole input, not to the band.
            return x + getWetAmount (x) * (crushed - band);
        });
}
} // namespace Belvik::Qz4M
