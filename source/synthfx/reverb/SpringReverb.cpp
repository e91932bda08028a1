/*
 * Imitates a spring by convolving the input with a rising chirp and letting the result ring in
 * diffusers and a set of feedback lines. excite delays the summed input, adds a weaker bounce,
 * runs the chirp and sets the bass; ring takes that signal on, and render mixes both with the
 * input. SpringChirp convolves at a reduced rate to save work. A new pre-delay is taken over only
 * through the fade or by settle.
 */
#include "synthfx/reverb/SpringReverb.h"

#include <cstring>

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeExp reverbTime { "s", "%.1f", 1.0f, 10.0f };

constexpr int tapsAt44k = 244, tapsAt48k = 266;
constexpr float lengthRatio = 0.72f;

/** A tone that rises from 800 Hz to 5.7 kHz, swells for a millisecond and dies away. Time counts taps at 14.7 kHz. */
float getSpringResponse (float time)
{
    constexpr float firstFrequency = 0.055f, lastFrequency = 0.388f, peakTime = 14.0f;
    // The half makes the frequency itself, which is the slope of the cycles, reach lastFrequency
    // at the last tap.
    const float cycles = time * lerp (firstFrequency, lastFrequency, 0.5f * time / tapsAt44k) - 0.2f;
    const float sincePeak = time - peakTime;
    // Both branches meet at 0.96 at the peak, so the level has no jump.
    const float level = sincePeak < 0.0f ? 0.96f * (time + 1.0f) / (peakTime + 1.0f)
                                         : 0.46f * std::exp (-sincePeak / 5.5f) + 0.5f * std::exp (-sincePeak / 41.5f);
    return level * std::sin (twoPi * cycles);
}

Quad loadQuad (const float* samples)
{
    // newest moves by single floats, so the address need not be aligned for a Quad; a copy does
    // not mind.
    Quad x;
    std::memcpy (&x, samples, sizeof (x));
    return x;
}
} // namespace

void SpringChirp::prepare (float rate)
{
    *this = {};
    const ReducedRate reduced (rate);
    clock.period = 3 * reduced.factor;
    before.setFrequency (11000.0 / rate);
    after.setFrequency (11000.0 / rate);
    buildResponse (reduced.is48kFamily() ? tapsAt48k : tapsAt44k);
}

void SpringChirp::buildResponse (int taps)
{
    const float step = float (tapsAt44k) / float (taps);

    // More taps means a smaller step in time, 244/266 in the 48 kHz family. Scaling by the same
    // step keeps the loudness.
    for (int i = 0; i < taps; ++i)
        response[size_t (i)] = step * getSpringResponse (step * float (i));
}

float SpringChirp::convolve (float x)
{
    newest = (newest > 0 ? newest : mostTaps) - 1;
    // Written twice, so that the latest mostTaps samples always lie in one piece from newest on,
    // index i being i ticks old.
    history[newest] = history[newest + mostTaps] = x;
    Quad first {}, second {};

    // Covers all of response; places beyond the taps in use are zero since prepare.
    for (size_t i = 0; i < mostTaps; i += 8)
    {
        first += loadQuad (&history[newest + i]) * loadQuad (&response[i]);
        second += loadQuad (&history[newest + i + 4]) * loadQuad (&response[i + 4]);
    }

    return sum (first + second);
}

float SpringChirp::process (float x)
{
    const float limited = before.process (x);

    // Between ticks the last result is held, and the second filter smooths the steps.
    if (clock.tick())
        held = convolve (limited);

    return after.process (held);
}

//==============================================================================
SpringReverb::SpringReverb (qvDSP_Parent* parent, HostContext* hostContext) : SendReverb (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { preDelaySlot, "PreDelay", "Pre Delay", &types::preDelay, 0.1f },
        { timeSlot, "RevTime", "Time", &reverbTime, 0.6f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.5f },
        { diffusionSlot, "Diffusion", "Diffusion", &types::percent, 1.0f },
        { widthSlot, "Width", "Width", &types::percent, 0.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addGlides (dry, wet, narrowing, feedback, firstDiffusion, secondDiffusion, bassCutoff, bassAmount);
}

void SpringReverb::reset()
{
    const float longest = HouseholderLines::longestSeconds * sampleRate;
    float section = 0.275f * longest;
    // Room for the longest pre-delay plus the bounce, 250 + 38 ms. A shorter stretch would let
    // excite read from the first diffuser.
    borders[0] = int (0.29f * sampleRate);

    for (size_t i = 1; i < borders.size(); ++i, section *= lengthRatio)
        borders[i] = borders[i - 1] + int (section);

    // No spare place is needed for the last border, as the line's mask is never below the number
    // asked for.
    line.resize (borders.back());
    bounceDelay = int (0.038f * sampleRate);
    chirp.prepare (sampleRate);
    clear (bass);
    fade.prepare (sampleRate);

    lines.prepare (sampleRate);
    lines.setLengths (longest, lengthRatio);
    damping = Quad { 1.0f, 1.0f, cutoffAt (2500.0f), cutoffAt (2500.0f) };
    outputTap = int (lengthRatio * lengthRatio * lengthRatio * 0.05f * longest);
    tailLength = int64_t (0.65f * sampleRate);
}

void SpringReverb::apply (int slot, float v)
{
    // A jump of the read place would click, so this only asks for a fade; render moves the delay
    // later.
    if (slot == preDelaySlot && preDelayKnob.hasMoved (v))
        fade.request (0.1f * sampleRate);

    const float time = valueOf (timeSlot), diffusion = valueOf (diffusionSlot), lowCut = valueOf (lowCutSlot);
    feedback.target = 0.4f * time + 0.5f;
    firstDiffusion.target = 0.5f * diffusion;
    // Grows with both knobs but ends at 0.4 * 2 = 0.8, below the one at which a section would ring
    // on.
    secondDiffusion.target = (0.15f * time + 0.25f) * (diffusion + 1.0f);
    bassCutoff.target = cutoffAt (1000.0f * square (lowCut) + 100.0f);
    // The share of low-passed signal that excite adds: 3 at a low cut of 0, none at 0.5, and -1 at
    // 1, which takes the bass away.
    bassAmount.target = 4.0f * square (1.0f - lowCut) - 1.0f;

    const float width = valueOf (widthSlot), mix = valueOf (mixSlot);
    narrowing.target = 0.5f - 0.5f * width;
    dry.target = dryLaw (mix);
    wet.target = (0.2f - 0.035f * width) * easedWetLaw (mix);
}

void SpringReverb::settle()
{
    fade.finish();
    preDelay = int (framesOf (preDelaySlot));
}

float SpringReverb::excite (float x)
{
    line.advance();
    line[0] = x;
    const float y = chirp.process (line[preDelay] + 0.5f * line[preDelay + bounceDelay]);
    bass.coefficient = bassCutoff.next();
    return y + bassAmount.next() * bass.lowPass (y);
}

Stereo SpringReverb::ring (float x)
{
    const float gains[] { firstDiffusion.next(), secondDiffusion.next() };

    // Goes in the order of the borders, as neighbours share one, with one gain for each pair of
    // sections.
    for (size_t i = 0; i + 1 < borders.size(); ++i)
        x = line.diffuse (borders[i], borders[i + 1], x, gains[i / 2]);

    lines.process (0.5f * x, feedback.next(), damping);
    const Quad taps = lines.at (outputTap);
    return Stereo { taps[0], taps[1] };
}

void SpringReverb::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            const float direct = excite (sum (x));
            return x * dry.next() + (direct + narrowed (ring (direct), narrowing.next())) * (wet.next() * fade.next());
        });

    // The fade lies on the wet signal alone, so the input is heard on while the delay changes.
    if (block.endsControlPeriod && fade.endControlPeriod())
        preDelay = int (framesOf (preDelaySlot));
}
} // namespace Belvik::Qz4M
