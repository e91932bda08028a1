#include "synthfx/reverb/AnimatedReverbSections.h"

namespace Belvik::Qz4M::animated
{
namespace
{
constexpr float intervals[][2] {
    { 12, 24 },   // Oct High
    { -12, -24 }, // Oct Low
    { 3, 15 },    // Minor
    { -9, 3 },    // Minor Low
    { 4, 16 },    // Major
    { -8, 4 },    // Major Low
    { 7, 19 },    // Fifth
    { -5, 7 },    // Fifth Low
};

/** The modes that follow the intervals detune around these. */
constexpr float detuneCentres[] { 0.0f, 12.0f, -12.0f };

struct Point
{
    float phase, value;
};

const std::vector<Point> shapes[] {
    // square
    { { 0, 1 }, { 0.4999f, 1 }, { 0.5f, 0 }, { 0.9999f, 0 }, { 1, 1 } },
    // pump
    { { 0, 1 },
      { 0.0625f, 0.125f },
      { 0.125f, 0 },
      { 0.1875f, 0.03f },
      { 0.25f, 0.07f },
      { 0.3125f, 0.12f },
      { 0.375f, 0.18f },
      { 0.4375f, 0.25f },
      { 0.5f, 0.34f },
      { 0.5625f, 0.5f },
      { 0.625f, 0.8f },
      { 0.6875f, 0.95f },
      { 0.75f, 0.98f },
      { 0.8125f, 0.99f },
      { 0.875f, 1 },
      { 0.9375f, 1 },
      { 1, 1 } },
    // falling saw
    { { 0, 1 }, { 0.9999f, 0 }, { 1, 1 } },
    // triangle
    { { 0, 1 }, { 0.5f, 0 }, { 1, 1 } },
    // exponential decay
    { { 0, 1 },
      { 0.05f, 0.76f },
      { 0.1f, 0.63f },
      { 0.2f, 0.51f },
      { 0.3f, 0.4f },
      { 0.4f, 0.31f },
      { 0.5f, 0.23f },
      { 0.6f, 0.165f },
      { 0.7f, 0.11f },
      { 0.8f, 0.07f },
      { 0.9f, 0.03f },
      { 0.9999f, 0 },
      { 1, 1 } },
    // sine
    { { 0, 0.9045f },     { 0.05f, 0.9755f }, { 0.1f, 1 },     { 0.15f, 0.9755f }, { 0.2f, 0.9045f },
      { 0.25f, 0.7939f }, { 0.3f, 0.6545f },  { 0.35f, 0.5f }, { 0.4f, 0.3455f },  { 0.45f, 0.2061f },
      { 0.5f, 0.0955f },  { 0.55f, 0.0245f }, { 0.6f, 0 },     { 0.65f, 0.0245f }, { 0.7f, 0.0955f },
      { 0.75f, 0.2061f }, { 0.8f, 0.3455f },  { 0.85f, 0.5f }, { 0.9f, 0.6545f },  { 0.95f, 0.7939f },
      { 1, 0.9045f } },
    // quarter pulse
    { { 0, 1 }, { 0.2499f, 1 }, { 0.25f, 0 }, { 0.9999f, 0 }, { 1, 1 } },
    // half saw
    { { 0, 1 }, { 0.5f, 0 }, { 0.9999f, 0 }, { 1, 1 } },
    // gate pattern
    { { 0, 1 },
      { 0.1245f, 1 },
      { 0.1255f, 0 },
      { 0.2495f, 0 },
      { 0.2505f, 1 },
      { 0.3745f, 1 },
      { 0.3755f, 0 },
      { 0.4995f, 0 },
      { 0.5005f, 1 },
      { 1, 1 } },
};

/** Of the plain and the coloured copy: twice the index of a shape, plus 1 to turn it upside down. */
constexpr int shapePairs[][2] {
    { 0, 1 },   // Rect 1
    { 12, 13 }, // Rect 2
    { 4, 5 },   // Saw 1
    { 14, 15 }, // Saw 2
    { 8, 9 },   // Exp 1
    { 8, 5 },   // Exp 2
    { 6, 7 },   // Tri 1
    { 6, 9 },   // Tri 2
    { 10, 11 }, // Sine 1
    { 10, 9 },  // Sine 2
    { 3, 2 },   // Pump 1
    { 4, 2 },   // Pump 2
    { 8, 2 },   // Pump 3
    { 14, 2 },  // Pump 4
    { 0, 2 },   // Pump 5
    { 12, 2 },  // Pump 6
    { 8, 16 },  // Trance 1
    { 12, 16 }, // Trance 2
    { 10, 16 }, // Trance 3
    { 4, 16 },  // Trance 4
};

struct Colour
{
    float highPass, highPassQ, lowPass, lowPassQ, shelf, shelfSlope, shelfDecibels, outputDecibels;
};

constexpr Colour colours[] {
    { 1000.0f, 0.4f, 11000.0f, 0.3f, 1600.0f, 0.7f, 9.0f, 0.0f }, // Higher
    { 800.0f, 0.4f, 20000.0f, 0.3f, 600.0f, 1.2f, 9.0f, -12.0f }, // High
    { 200.0f, 0.4f, 20000.0f, 0.3f, 3000.0f, 2.0f, -9.0f, 0.0f }, // Low
    { 300.0f, 0.4f, 3000.0f, 0.3f, 1500.0f, 0.7f, -6.0f, 3.0f },  // Lower
};

float getShapeValue (int shape, float phase)
{
    const Point* to = &shapes[shape / 2][1];

    while (to->phase < phase)
        ++to;

    const Point* from = to - 1;
    const float value = lerp (from->value, to->value, (phase - from->phase) / (to->phase - from->phase));
    return shape % 2 == 0 ? value : 1.0f - value;
}

/** Moves a whole block at once; true while it is on its way. */
bool advance (Glide& glide, float controlStep, int frames)
{
    const float before = glide.current;
    glide.begin (controlStep, frames);
    glide.current += glide.step * float (frames);
    return glide.current != before;
}
} // namespace

void PitchSection::prepare (HostContext* context, float rate, int blockSize)
{
    sampleRate = rate;
    clock = { 32 };
    dry.snap();

    for (auto& copy : copies)
        copy.resize (size_t (blockSize));

    for (auto& voice : voices)
    {
        voice.shifter.prepare (context);
        voice.gain.snap();
        voice.cutoff = { onePoleCoefficient (640.0f / rate), voice.cutoffTarget };
        voice.lowPass.setLowPass (true, voice.cutoffTarget, 0.7f, 1.0f, rate);
    }
}

void PitchSection::setAlgorithm (int index)
{
    for (auto& voice : voices)
    {
        voice.shifter.handleMessage (index == 0 ? PitchShifter::enterReverbMode : PitchShifter::leaveReverbMode,
                                     nullptr, 0);

        if (index > 0)
            voice.shifter.setParameter (PitchShifter::modeSlot, 0.25f * float (index - 1));
    }
}

void PitchSection::Voice::set (float newSemitones, float level, float brightness)
{
    if (std::abs (newSemitones - semitones) > 0.05f)
        shifter.setParameter (PitchShifter::shiftSlot, (semitones = newSemitones) / 48.0f + 0.5f);

    gain.target = level;
    cutoffTarget = 2000.0f + 18000.0f * square (std::clamp (brightness, 0.0f, 1.0f));
}

void PitchSection::setPitch (int mode, float depth)
{
    if (const int detuneMode = mode - int (std::size (intervals)); detuneMode >= 0)
    {
        const float centre = detuneCentres[detuneMode];
        dry.target = centre != 0.0f ? std::max (0.0f, 1.0f - 4.0f * depth) : 0.0f;
        voices[0].set (centre - 0.5f * depth, 0.7f * (1.0f - dry.target));
        voices[1].set (centre + 0.5f * depth, 0.7f * (1.0f - dry.target));
        return;
    }

    // A voice comes in dark, and opens up between a quarter and a half of its level.
    const float first = 2.0f * depth, second = std::max (first - 1.0f, 0.0f);
    dry.target = std::max (1.0f - first, 0.0f);
    voices[0].set (intervals[mode][0], first - 2.0f * second, 4.0f * first - 1.0f);
    voices[1].set (intervals[mode][1], second, 4.0f * second - 1.0f);
}

void PitchSection::glideCutoff (Voice& voice) const
{
    if (const float before = voice.cutoff.state; voice.cutoff.lowPass (voice.cutoffTarget) != before)
        voice.lowPass.setLowPass (false, voice.cutoff.state, 0.7f, 1.0f, sampleRate);
}

void PitchSection::beginControlPeriod (float controlStep, int frames)
{
    for (auto* glide : { &dry, &voices[0].gain, &voices[1].gain })
        glide->begin (controlStep, frames);
}

void PitchSection::process (Stereo* frames, int count)
{
    float* const channels[] { copies[0].data(), copies[1].data(), copies[2].data(), copies[3].data() };
    uint64_t flags = 0;

    for (int i = 0; i < count; ++i)
        unpack (frames[i], channels[0] + i, channels[1] + i);

    voices[1].shifter.process (channels, channels + 2, count, &flags, 0);
    voices[0].shifter.process (channels, channels, count, &flags, 0);

    for (int i = 0; i < count; ++i)
    {
        if (clock.tick())
            for (auto& voice : voices)
                glideCutoff (voice);

        frames[i] = frames[i] * dry.next()
                    + voices[0].lowPass.process (Stereo { channels[0][i], channels[1][i] }) * voices[0].gain.next()
                    + voices[1].lowPass.process (Stereo { channels[2][i], channels[3][i] }) * voices[1].gain.next();
    }
}

//==============================================================================
void ToneSection::prepare (float rate)
{
    sampleRate = rate;
    fadeStep = 1.0f / (0.01f * rate);
    highPassFade = 1.0f;
    highPass.setHighPass (true, designedHighPass = highPassCutoff, 0.7f, 1.0f, rate);

    for (auto* glide : { &lowAmplitude, &highAmplitude, &lowPassCutoff })
        glide->snap();

    design (true);
}

void ToneSection::design (bool reset)
{
    shelves[0].setHighShelf (reset, 5000.0f, highAmplitude.current, 0.7f, 1.0f, sampleRate);
    shelves[1].setLowShelf (reset, 800.0f, lowAmplitude.current, 0.7f, 1.0f, sampleRate);
    lowPass.setLowPass (reset, lowPassCutoff.current, sampleRate);
}

void ToneSection::beginControlPeriod (float controlStep, int frames)
{
    bool hasChanged = false;

    for (auto* glide : { &lowAmplitude, &highAmplitude, &lowPassCutoff })
        hasChanged |= advance (*glide, controlStep, frames);

    if (hasChanged)
        design (false);

    // A high-pass thumps when it is swept fast, so a fresh one fades in instead.
    if (highPassCutoff != designedHighPass && highPassFade == 1.0f)
    {
        oldHighPass = highPass;
        highPass.setHighPass (true, designedHighPass = highPassCutoff, 0.7f, 1.0f, sampleRate);
        highPassFade = 0.0f;
    }
}

//==============================================================================
void Animation::prepare (float rate)
{
    phase = 0.0;
    shapeGains.state = both (1.0f);

    for (auto& filter : colour)
        filter.resetForSampleRate (rate);
}

void Animation::setMode (int mode, bool isInverted)
{
    plainShape = shapePairs[mode][isInverted ? 1 : 0];
    colouredShape = shapePairs[mode][isInverted ? 0 : 1];
}

void Animation::setColour (int index, bool reset, float rate)
{
    const Colour& c = colours[index];
    colour[0].setHighPass (reset, c.highPass, c.highPassQ, 1.0f, rate);
    colour[1].setLowPass (reset, c.lowPass, c.lowPassQ, 1.0f, rate);
    colour[2].setHighShelf (reset, c.shelf, decibelsToGain (c.shelfDecibels), c.shelfSlope,
                            decibelsToGain (c.outputDecibels), rate);
}

void Animation::setDepth (float newDepth, float balance)
{
    // Without depth the coloured copy is silent, so the balance must not take the plain one away as well.
    const Stereo gains = balanceLaw (balance);
    depth = newDepth;
    plainGain.target = lerp (gains[0], 1.0f, std::max (1.0f - 2.0f * depth, 0.0f));
    colouredGain.target = gains[1];
}

Stereo Animation::process (Stereo x)
{
    const Stereo gains =
        shapeGains.lowPass (Stereo { lerp (1.0f, getShapeValue (plainShape, float (phase)), depth),
                                     std::min (1.0f, 1.5f * depth) * getShapeValue (colouredShape, float (phase)) });

    if ((phase += increment) >= 1.0)
        phase = fraction (phase);

    return x * (gains[0] * plainGain.next()) + processSeries (colour, x) * (gains[1] * colouredGain.next());
}

//==============================================================================
void TriggerDetector::prepare (float rate)
{
    const auto coefficientOf = [rate] (float perSecond) { return timeCoefficient (1.0f / perSecond, rate); };
    highPass = { onePoleCoefficient (800.0f / rate) };
    level = { 1.0f, coefficientOf (11.023172f), 1.0f };
    fast = { coefficientOf (403.4288f) };
    slow = { coefficientOf (95.58347f) };
    highestRatio = 0.0f;
    readsToGo = 0;
}

bool TriggerDetector::process (Block block, float threshold)
{
    bool hasOnset = false;

    for (int i = 0; i < block.frames; ++i)
    {
        level.follow (highPass.highPass (mid (block.read (i))));
        fast.lowPass (level.state);
        slow.lowPass (level.state);

        if (fast.state <= slow.state || slow.state <= 0.0f)
            continue;

        const float ratio = fast.state / slow.state;
        highestRatio = std::max (highestRatio, ratio);

        if (ratio > threshold)
        {
            slow.state = fast.state;
            hasOnset = true;
            readsToGo = 5;
        }
    }

    return hasOnset;
}

float TriggerDetector::readStrength()
{
    const float ratio = std::exchange (highestRatio, 0.5f * highestRatio);
    return std::sqrt (std::clamp (0.25f * (ratio - 1.0f), 0.0f, 1.0f));
}

float TriggerDetector::readTrigger()
{
    readsToGo = std::max (readsToGo - 1, 0);
    return readsToGo > 0 ? 1.0f : 0.0f;
}
} // namespace Belvik::Qz4M::animated
