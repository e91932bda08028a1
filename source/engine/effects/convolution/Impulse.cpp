#include "engine/effects/convolution/Impulse.h"

#include "engine/dsp/Values.h"
#include "engine/dsp/Waves.h"
#include "engine/sampler/PhaseVocoderPitchShifter.h"

#include <numeric>

namespace Vto
{
namespace
{
using Samples = std::vector<float>;
using Options = ConvolverEffectSettings;

constexpr size_t longestImpulse = 1 << 23; // frames, nearly three minutes; the rest is cut off

std::vector<Samples> readChannels (RawDataSource& file)
{
    std::vector<Samples> channels (2, Samples (std::min ((size_t) file.getMetaData()->frames, longestImpulse)));
    auto const frames = file.readStereo (channels[0].data(), channels[1].data(), (int64_t) channels[0].size());
    channels.resize (file.channels == 2 ? 2 : 1);

    for (auto& channel : channels)
    {
        channel.resize ((size_t) frames);
        std::replace_if (
            channel.begin(), channel.end(), [] (float x) { return ! std::isfinite (x); }, 0.0f);
    }
    return channels;
}

void trimEnd (std::vector<Samples>& channels, float threshold)
{
    auto const endsQuietly = [=] (Samples const& x) { return ! x.empty() && std::abs (x.back()) < threshold; };

    while (std::all_of (channels.begin(), channels.end(), endsQuietly))
        for (auto& channel : channels)
            channel.pop_back();
}

/** Comes out 992 frames late, which nobody makes up for. */
void shiftPitch (Samples& samples, float ratio, float rate)
{
    PhaseVocoderPitchShifter shifter;
    shifter.setSampleRate (rate);
    shifter.init (1024, 32);
    shifter.process ((int64_t) samples.size(), samples.data(), samples.data(), ratio);
}

/** By the quintic that meets two samples with the slopes and curvatures of five-point central differences. */
Samples resample (Samples const& source, double length)
{
    Samples result ((size_t) std::min (length, (double) longestImpulse));
    auto const at = [&] (size_t i) { return i < source.size() ? source[i] : 0.0f; }; // also before the start

    for (size_t i = 0; i < result.size(); ++i)
    {
        double const position = (double) (i * source.size()) / length;
        auto const k = (size_t) position;
        float const t = (float) (position - (double) k);
        float const a = at (k - 2), b = at (k - 1), c = at (k), d = at (k + 1), e = at (k + 2), f = at (k + 3);

        float const c1 = 2 * (a - e) + 16 * (d - b);
        float const c2 = 16 * (b + d) - a - 30 * c - e;
        float const c3 = -9 * a + 39 * b - 70 * c + 66 * d - 33 * e + 7 * f;
        float const c4 = 13 * a - 64 * b + 126 * c - 124 * d + 61 * e - 12 * f;
        float const c5 = -5 * a + 25 * b - 50 * c + 50 * d - 25 * e + 5 * f;
        result[i] = c + t * (c1 + t * (c2 + t * (c3 + t * (c4 + t * c5)))) / 24;
    }
    return result;
}

void applyEnvelope (Samples& samples, ImpulseShape const& shape, Options::StageTimes const& seconds, float rate)
{
    size_t next = 0;

    // A stage arrives at its level with its last frame.
    auto const run = [&] (Options::Stage stage, float from, float to, float curve)
    {
        auto const frames = (size_t) (rate * seconds[stage]);

        for (size_t i = 1; i <= frames && next < samples.size(); ++i)
            samples[next++] *= mix (from, to, segmentShape ((float) i / (float) frames, curve));
    };

    run (Options::attack, 0, 1, shape.attackCurve);
    run (Options::hold, 1, 1, 0);
    run (Options::decay, 1, shape.sustainLevel, shape.fallCurve);
    run (Options::sustain, shape.sustainLevel, shape.sustainLevel, 0);
    run (Options::release, shape.sustainLevel, 0, shape.fallCurve);
    std::fill (samples.begin() + (ptrdiff_t) next, samples.end(), 0.0f);
}

/** 0 for an impulse that is too faint or too loud to be brought to level. The lengthening is that by stretch and rate:
    the energy is counted as the file has it, or the level would follow both. */
float normalisingFactor (Samples const& samples, bool byEnergy, double lengthening)
{
    double energy = 0;
    float peak = 0;

    for (float const x : samples)
    {
        energy += (double) x * x;
        peak = std::max (peak, std::abs (x));
    }

    if (! byEnergy)
        return std::isnormal (peak) ? 1 / peak : 0;

    double const factor = 6 * lengthening / energy, decibels = 20 * std::log10 (factor);
    return decibels > -90 && decibels < 48 ? (float) factor : 0;
}

/** Applies the envelope, if there is one, and answers the channel's normalising factor. */
float shapeAndMeasure (Samples& samples, ImpulseShape const& shape, Options const& settings, float rate,
                       double lengthening)
{
    auto const measure = [&] { return normalisingFactor (samples, settings.rmsNormalization, lengthening); };

    if (! settings.useEnvelope)
        return measure();

    float const before = settings.normalizeMode == Options::beforeEnvelope ? measure() : 1;
    applyEnvelope (samples, shape, shape.secondsWith (settings), rate);
    return settings.normalizeMode == Options::afterEnvelope ? measure() : before;
}
} // namespace

Options::StageTimes ImpulseShape::secondsWith (Options const& settings) const
{
    auto seconds = times;

    for (size_t stage = 0; stage < seconds.size(); ++stage)
        seconds[stage] *= settings.maxTimes[stage];

    return seconds;
}

ImpulseSettings prepareImpulse (FileInContent const& from, std::string const& name, float rate,
                                ImpulseShape const& shape, Options& settings)
{
    ImpulseSettings impulse { name, {}, {} };
    RawDataSource file;

    if (! file.open (from.expansion, from.path) || ! file.load())
        return impulse;

    auto channels = readChannels (file);

    if (settings.trimValueDB < 0)
        trimEnd (channels, decibelsToRatio (settings.trimValueDB));

    auto const fileRate = file.getMetaData()->sampleRate;
    float const stretch = settings.stretchAt (shape.stretch);
    float const ratio = rate * stretch / (fileRate != 0 ? (float) fileRate : 44100);
    double const length = std::trunc ((float) channels[0].size() * ratio);

    if (length < 1)
        return impulse;

    auto const seconds = shape.secondsWith (settings);
    double const envelopeFrames = rate * std::accumulate (seconds.begin(), seconds.end(), 0.0);

    if (settings.useEnvelope && settings.autofitEnvelope && envelopeFrames > 0)
        settings.scaleMaxTimes (length / envelopeFrames);

    for (size_t side = 0; side < channels.size(); ++side)
    {
        auto& samples = channels[side];

        if (settings.pitchPreservingStretch)
            shiftPitch (samples, stretch, rate);

        if (length != (double) samples.size())
            samples = resample (samples, length);

        impulse.gains[side] = shapeAndMeasure (samples, shape, settings, rate, ratio) / ratio;
    }

    impulse.gains[1] = impulse.gains[channels.size() - 1];
    impulse.channels = std::move (channels);
    return impulse;
}

} // namespace Vto
