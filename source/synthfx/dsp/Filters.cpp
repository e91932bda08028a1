#include "synthfx/dsp/Filters.h"

#include "common/StaggeredSections.h"

#include <cstring>

namespace Belvik::Qz4M
{
namespace
{
float getGlideCoefficient (float rate) { return onePoleCoefficient (10.0f / std::max (rate, 1000.0f)); }

double getTangent (float frequency, float rate) { return std::tan (pi * std::min (double (frequency) / rate, 0.45)); }
} // namespace

void SmoothedBiquad::setLowPass (bool reset, float frequency, float q, float gain, float rate)
{
    const double t = getTangent (frequency, rate);
    setTarget (reset, { { 0.0, 0.0, t * t }, { 1.0, t / q, t * t } }, gain, rate);
}

void SmoothedBiquad::setHighPass (bool reset, float frequency, float q, float gain, float rate)
{
    const double t = getTangent (frequency, rate);
    setTarget (reset, { { 1.0, 0.0, 0.0 }, { 1.0, t / q, t * t } }, gain, rate);
}

void SmoothedBiquad::setPeaking (bool reset, float frequency, float amplitude, float q, float gain, float rate)
{
    const double t = getTangent (frequency, rate), band = t / q;
    setTarget (reset, { { 1.0, band * amplitude, t * t }, { 1.0, band / amplitude, t * t } }, gain, rate);
}

void SmoothedBiquad::setHighShelf (bool reset, float frequency, float amplitude, float slope, float gain, float rate)
{
    const double a = amplitude, t = getTangent (frequency, rate), band = std::sqrt (a) * t / slope;
    setTarget (reset, { { a * a, a * band, a * t * t }, { 1.0, band, a * t * t } }, gain, rate);
}

void SmoothedBiquad::setLowShelf (bool reset, float frequency, float amplitude, float slope, float gain, float rate)
{
    const double a = amplitude, t = getTangent (frequency, rate), band = std::sqrt (a) * t / slope;
    setTarget (reset, { { a, a * band, a * a * t * t }, { a, band, t * t } }, gain, rate);
}

void SmoothedBiquad::setTarget (bool reset, const SecondOrder::Response<double>& response, float gain, float rate)
{
    SecondOrder::Coefficients<double> wanted = response;
    wanted.direct *= gain;
    wanted.fromBand *= gain;
    wanted.fromLow *= gain;

    if (const BiquadLanes lanes = wanted; reset || std::memcmp (&lanes, &target, sizeof (lanes)) != 0)
    {
        smoothing = getGlideCoefficient (rate);
        setTarget (reset, lanes, wanted.passesAll());
    }
}

void SmoothedBiquad::resetForSampleRate (float rate)
{
    smoothing = getGlideCoefficient (rate);
    setTarget (true, target, passesAll);
}

void SmoothedBiquad::copyCoefficients (const SmoothedBiquad& other, bool reset)
{
    smoothing = other.smoothing;
    setTarget (reset, other.target, other.passesAll);
}

void SmoothedBiquad::copyRightSide (const SmoothedBiquad& other) { target.setLane (1, other.target); }

void SmoothedBiquad::setTarget (bool reset, const BiquadLanes& wanted, bool wantedPassesAll)
{
    constexpr float timeConstantsToArrive = 28.0f;

    if (reset || isIdle())
        clear();

    target = wanted;
    passesAll = wantedPassesAll;
    glideFrames = reset ? 0 : glideStride * int (timeConstantsToArrive / (glideStride * smoothing));

    if (reset)
        section.c = target;
}

/** One biquad alone waits for its own feedback; a second fills the gaps. */
template <size_t number>
void SmoothedBiquad::processTogether (SmoothedBiquad* const* biquads, Stereo* frames, int length)
{
    std::array<SmoothedBiquad, number> copies; // that stay in registers
    std::transform (biquads, biquads + number, copies.begin(), [] (auto* biquad) { return *biquad; });

    for (int frame = 0; frame < length; ++frame)
        for (auto& biquad : copies)
            frames[frame] = biquad.process (frames[frame]);

    for (size_t i = 0; i < number; ++i)
        *biquads[i] = copies[i];
}

void SmoothedBiquad::processSeries (SmoothedBiquad* const* biquads, int count, Stereo* frames, int length)
{
    SmoothedBiquad* active[longestSeries];
    Section* settled[longestSeries];
    auto** const end =
        std::copy_if (biquads, biquads + count, active, [] (auto* biquad) { return ! biquad->isIdle(); });

    for (auto** first = active; first != end;)
    {
        auto** gliding = std::find_if (first, end, [] (auto* biquad) { return biquad->glideFrames > 0; });

        if (gliding != first && gliding != end)
            --gliding; // the one before goes along

        std::transform (first, gliding, settled, [] (auto* biquad) { return &biquad->section; });
        SecondOrder::processSeries (
            settled, int (gliding - first), length, [frames] (int frame) { return frames[frame]; },
            [frames] (int frame, Stereo y) { frames[frame] = y; });

        const int together = std::min (int (end - gliding), 2);

        if (together == 2)
            processTogether<2> (gliding, frames, length);
        else if (together == 1)
            processTogether<1> (gliding, frames, length);

        first = gliding + together;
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
    glideRate = 89.37601f / std::max (rate, 32000.0f);
    start = current = target = {};
    position = 1.0f;
    state = {};
}

void BiquadUnit::setParameters (int type, int, float frequency, float q, float)
{
    const double t = std::tan (0.5 * pi * std::clamp (frequency, 0.0001f, 0.999f));
    const SecondOrder::Polynomial<double> poles { 1.0, std::clamp (q, 0.0004f, 5.0f) * t, t * t };
    const auto zeros = type == lowPass    ? SecondOrder::Polynomial<double> { 0.0, 0.0, t * t }
                       : type == highPass ? SecondOrder::Polynomial<double> { 1.0, 0.0, 0.0 }
                                          : poles;

    target = SecondOrder::Coefficients<double> (SecondOrder::Response<double> { zeros, poles });
    start = current = glide ? current : target;
    position = glide ? 0.0f : 1.0f;
}

void BiquadUnit::processStereo (float* left, float* right, int64_t frames)
{
    Block { left, right, left, right, int (frames) }.transform ([this] (Stereo x) { return process (x); });

    for (auto* value : { &state.band, &state.low })
        *value = square (*value) < square (1.0e-15f) ? Stereo {} : *value;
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
