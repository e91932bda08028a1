#include "synthfx/dsp/Filters.h"

#include <cstring>

namespace Belvik::Qz4M
{
namespace
{
float getGlideCoefficient (float rate) { return rate > 0.0f ? onePoleCoefficient (10.0f / rate) : 1.0f; }

/** The angle of a frequency on the unit circle. */
struct Angle
{
    Angle (float frequency, float rate)
    {
        const double w = 2.0 * pi * std::min (double (frequency) / rate, 0.45);
        sin = std::sin (w);
        cos = std::cos (w);
    }

    double sin, cos;
};
} // namespace

void SmoothedBiquad::setLowPass (bool reset, float frequency, float q, float gain, float rate)
{
    const Angle w (frequency, rate);
    const double alpha = w.sin / (2.0 * q), b = (1.0 - w.cos) / 2.0;
    setTarget (reset, { b, 2.0 * b, b, -2.0 * w.cos, 1.0 - alpha }, 1.0 + alpha, gain, rate);
}

void SmoothedBiquad::setHighPass (bool reset, float frequency, float q, float gain, float rate)
{
    const Angle w (frequency, rate);
    const double alpha = w.sin / (2.0 * q), b = (1.0 + w.cos) / 2.0;
    setTarget (reset, { b, -2.0 * b, b, -2.0 * w.cos, 1.0 - alpha }, 1.0 + alpha, gain, rate);
}

void SmoothedBiquad::setPeaking (bool reset, float frequency, float amplitude, float q, float gain, float rate)
{
    const Angle w (frequency, rate);
    const double alpha = w.sin / (2.0 * q), zeros = alpha * amplitude, poles = alpha / amplitude;
    setTarget (reset, { 1.0 + zeros, -2.0 * w.cos, 1.0 - zeros, -2.0 * w.cos, 1.0 - poles }, 1.0 + poles, gain, rate);
}

void SmoothedBiquad::setHighShelf (bool reset, float frequency, float amplitude, float slope, float gain, float rate)
{
    setShelf (1.0, reset, frequency, amplitude, slope, gain, rate);
}

void SmoothedBiquad::setLowShelf (bool reset, float frequency, float amplitude, float slope, float gain, float rate)
{
    setShelf (-1.0, reset, frequency, amplitude, slope, gain, rate);
}

void SmoothedBiquad::setShelf (double direction, bool reset, float frequency, float amplitude, float slope, float gain,
                               float rate)
{
    const Angle w (frequency, rate);
    const double a = amplitude, plus = a + 1.0, minus = a - 1.0, cos = direction * w.cos;
    const double t = std::sqrt (a) * w.sin / slope;
    const BiquadCoefficients raw { a * (plus + minus * cos + t), direction * -2.0 * a * (minus + plus * cos),
                                   a * (plus + minus * cos - t), direction * 2.0 * (minus - plus * cos),
                                   plus - minus * cos - t };
    setTarget (reset, raw, plus - minus * cos + t, gain, rate);
}

void SmoothedBiquad::setTarget (bool reset, const BiquadCoefficients& raw, double a0, float gain, float rate)
{
    const auto wanted =
        BiquadLanes::of ({ raw.b0 * gain / a0, raw.b1 * gain / a0, raw.b2 * gain / a0, raw.a1 / a0, raw.a2 / a0 });

    if (! reset && std::memcmp (&wanted, &target, sizeof (wanted)) == 0)
        return;

    target = wanted;
    smoothing = getGlideCoefficient (rate);
    startGlide (reset);
}

void SmoothedBiquad::resetForSampleRate (float rate)
{
    smoothing = getGlideCoefficient (rate);
    startGlide (true);
}

void SmoothedBiquad::copyCoefficients (const SmoothedBiquad& other, bool reset)
{
    target = other.target;
    smoothing = other.smoothing;
    startGlide (reset);
}

void SmoothedBiquad::copyRightSide (const SmoothedBiquad& other)
{
    for (const auto coefficient :
         { &BiquadLanes::b0, &BiquadLanes::b1, &BiquadLanes::b2, &BiquadLanes::a1, &BiquadLanes::a2 })
        (target.*coefficient)[1] = (other.target.*coefficient)[1];
}

void SmoothedBiquad::startGlide (bool reset)
{
    constexpr double timeConstantsToArrive = 28.0; // leaves less than 1e-12 of the way
    glideFrames = reset ? 0 : int (timeConstantsToArrive / smoothing);

    if (reset)
    {
        current = target;
        state = {};
    }
}

/** Its poles lie on its zeros, and it has forgotten when they did not. */
bool SmoothedBiquad::isIdle() const
{
    constexpr double inaudible = 1.0e-9;
    const StereoDouble last = state.x1 - state.y1, beforeLast = state.x2 - state.y2;

    return glideFrames == 0 && target.b0[0] == 1.0 && target.b1[0] == target.a1[0] && target.b2[0] == target.a2[0]
           && std::max ({ std::abs (last[0]), std::abs (last[1]), std::abs (beforeLast[0]), std::abs (beforeLast[1]) })
                  < inaudible;
}

/** What it would remember of the frames that it lets pass. */
void SmoothedBiquad::skip (const StereoDouble* frames, int length)
{
    const StereoDouble last = frames[length - 1], beforeLast = length > 1 ? frames[length - 2] : state.x1;
    state = { last, beforeLast, last, beforeLast };
}

template <size_t number>
void SmoothedBiquad::processTogether (SmoothedBiquad* biquads, StereoDouble* frames, int length)
{
    std::array<SmoothedBiquad, number> copies; // whose states stay in registers
    std::copy_n (biquads, number, copies.begin());

    for (int frame = 0; frame < length; ++frame)
        for (auto& biquad : copies)
            frames[frame] = biquad.process (frames[frame]);

    std::copy_n (copies.begin(), number, biquads);
}

void SmoothedBiquad::processSeries (SmoothedBiquad* biquads, int count, StereoDouble* frames, int length)
{
    // One alone waits for its own feedback; the next ones fill the gaps.
    for (auto* const end = biquads + count; biquads < end;)
    {
        const auto* idle = std::find_if (biquads, std::min (biquads + 3, end), [] (auto& b) { return b.isIdle(); });
        const int number = int (idle - biquads);

        switch (number)
        {
            case 0: biquads->skip (frames, length); break;
            case 1: processTogether<1> (biquads, frames, length); break;
            case 2: processTogether<2> (biquads, frames, length); break;
            default: processTogether<3> (biquads, frames, length);
        }

        biquads += std::max (number, 1);
    }
}

//==============================================================================
void OnePoleFilter::set (bool highPass, bool reset, float frequency, float rate)
{
    isHighPass = highPass;
    target = onePoleCoefficient (frequency / rate);
    smoothing = getGlideCoefficient (rate);

    if (reset)
    {
        current = target;
        state = Stereo {};
    }
}

//==============================================================================
void BiquadUnit::prepare (float rate)
{
    glideRate = 89.37601 / std::max (rate, 32000.0f);
    start = current = target = {};
    position = 1.0;
    state = {};
}

void BiquadUnit::setParameters (int type, int, float frequency, float q, float)
{
    const double angle = pi * std::clamp (frequency, 0.0001f, 0.999f), cos = std::cos (angle);
    const double damping = std::clamp (q, 0.0004f, 5.0f) * std::sin (angle);
    const double lattice = (damping - 2.0) / (damping + 2.0);
    const double direction = type == lowPass ? 1.0 : -1.0;
    const double b = (1.0 - direction * cos) * (1.0 - lattice) / 4.0;

    target = type == lowPass || type == highPass
                 ? BiquadLanes::of ({ b, 2.0 * direction * b, b, -cos * (1.0 - lattice), -lattice })
                 : BiquadLanes {};
    start = current = glide ? current : target;
    position = glide ? 0.0 : 1.0;
}

void BiquadUnit::processStereo (float* left, float* right, int64_t frames)
{
    Block { left, right, left, right, int (frames) }.transform ([this] (Stereo x) { return process (x); });

    for (auto* value : { &state.y1, &state.y2 })
        *value = square (*value) < square (1.0e-15) ? StereoDouble {} : *value;
}

//==============================================================================
void MultiPoleFilter::reset()
{
    mode = lowPassMode;
    energy = 1.0e-8f;
    stages = {};
}

void MultiPoleFilter::setCutoffAndResonance (float x, float resonance)
{
    const float angle = float (pi) * x;
    g = angle < 2.5f ? angle - 0.0416f * angle * angle * angle : angle - 0.65f;

    const float q = 1.0f - std::clamp (resonance, 0.0f, 1.0f);
    const float steepness = mode == 0 ? 4.4f : 3.2f;
    e = (steepness - (steepness - 1.0f) * q) * 1.5f * q * q * q;

    if (e < 0.2f)
    {
        trackEnergy();
        e = std::max (e, energy);
    }

    const auto getStableLimit = [this] { return 1.95f - 0.8f * e; };

    if (g > getStableLimit())
    {
        e = lerp (e, mode <= 1 ? 0.72f : 0.25f, std::min (1.0f, g - getStableLimit()));
        g = std::min (g, getStableLimit());
    }

    g2 = mode <= 2 && e > 1.0f ? g * (mode == 0 ? 2.1f - 1.1f * e : 1.5f - 0.5f * e) : g;
    gmin = std::min (g, 1.0f);
}

void MultiPoleFilter::trackEnergy()
{
    float highest = 0.0f;

    for (size_t i = 0; i < stages.size(); ++i)
    {
        const float stageEnergy = square (stages[i].low) + square (stages[i].band);
        highest = std::max (highest, stageEnergy);

        if (i > 0 && stageEnergy == 0.0f)
            break;
    }

    const float excess = 0.05f * highest - 0.05f;
    energy = excess > energy ? std::min (excess, 1.0f) : lerp (energy, excess, 0.2f);
}

//==============================================================================
void VintageFilterStage::reset()
{
    w[1] = 0.155f;
    w[5] = 0.6092f;
    w[2] = w[3] = w[6] = w[7] = w[8] = 0.0f;
}

//==============================================================================
void DJFilter::prepare (float rate)
{
    sampleRate = rate;
    glideLength = int (0.2f * rate);
    framesToUpdate = 0;

    for (auto* ramp : { &lowPass.position, &highPass.position, &wet, &highPassShare })
        ramp->snap();

    setResonance (0.0f);
    lowPass.biquad.resetForSampleRate (rate);
    highPass.biquad.resetForSampleRate (rate);
}

void DJFilter::setResonance (float v)
{
    q = 0.7f + 2.3f * std::floor (15.0f * std::clamp (v, 0.0f, 1.0f) + 0.5f) / 15.0f;
    updateCoefficients();
}

void DJFilter::select (Section& section, float position)
{
    setBypass (false);
    highPassShare.moveTo (&section == &highPass ? 1.0f : 0.0f, glideLength);
    section.position.moveTo (position, glideLength);
    updateCoefficients();
}

void DJFilter::updateCoefficients()
{
    const auto getCutoff = [] (const Section& section) { return 20.0f * std::pow (1000.0f, section.position.get()); };
    lowPass.biquad.setLowPass (false, getCutoff (lowPass), q, 1.0f, sampleRate);
    highPass.biquad.setHighPass (false, getCutoff (highPass), q, 1.0f, sampleRate);
    isStale = false;
}

Stereo DJFilter::filter (Stereo x)
{
    isStale = isStale || lowPass.position.isMoving() || highPass.position.isMoving();
    lowPass.position.next();
    highPass.position.next();

    if (isStale && --framesToUpdate <= 0)
    {
        framesToUpdate = 16;
        updateCoefficients();
    }

    return lerp (x, lerp (lowPass.biquad.processFixed (x), highPass.biquad.processFixed (x), highPassShare.next()),
                 wet.next());
}

void DJFilter::process (float* const* in, float* const* out, int64_t frames)
{
    Block { in[0], in[1], out[0], out[1], int (frames) }.transform ([this] (Stereo x) { return process (x); });
}
} // namespace Belvik::Qz4M
