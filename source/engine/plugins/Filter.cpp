#include "engine/plugins/Filter.h"

#include "engine/dsp/Fft.h"

namespace Vto
{

VtoFilter::VtoFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
    : VtoEffect (instrument, name, info), DrawnCurve (*this, 2, 256)
{
}

Parameter& VtoFilter::addShape (int index, std::string const& name, float defaultValue,
                                std::function<std::string (float)> text)
{
    auto& row = addParameter (index, name, defaultValue, std::move (text));
    row.drawn = true;
    return row;
}

void VtoFilter::addCutoff (float defaultValue)
{
    addShape (cutoff, "Cutoff", defaultValue,
              [this] (float v) { return Ostrak::formatFrequency (cutoffLaw().at (v)); });
}

void VtoFilter::addCutoffWithRange (float defaultValue)
{
    addCutoff (defaultValue);
    parameters[cutoff].range = [this] { return cutoffLaw().range(); };
    parameters[cutoff].fromDisplay = [this] (float hz) { return cutoffLaw().valueOf (hz); };
}

std::vector<float> VtoFilter::parameterValues()
{
    std::vector<float> all;

    for (int i = 0; i < getNumParameters(); ++i)
        all.push_back (getParameter (i));

    return all;
}

void VtoFilter::drawCurve (std::vector<float>& points, int)
{
    std::vector<float> samples (spectrumSize / 2);
    computeImpulseResponse (samples);

    // The falling half of a Hann window: a response that still rings when it is cut off would ripple.
    for (size_t i = 0; i < samples.size(); ++i)
    {
        float const cosine = std::cos ((float) i * (pi / spectrumSize));
        samples[i] *= cosine * cosine;
    }

    drawSpectrum (std::move (samples), 128 / std::max ((float) points.size() - 1, 1.0f), points);
}

void VtoFilter::drawSpectrum (std::vector<float> samples, float notesPerPoint, std::vector<float>& points)
{
    constexpr size_t lastBin = spectrumSize / 2;

    std::vector<std::complex<float>> bins (lastBin + 1);
    samples.resize (spectrumSize);
    RealFft (spectrumSize).forward (samples.data(), bins.data());

    auto const decibelsAt = [&] (size_t bin) { return gainToDecibels (std::abs (bins[std::min (bin, lastBin)])); };

    for (size_t i = 0; i < points.size(); ++i)
    {
        float const hz = Ostrak::defaultTuningScale().noteToFrequency ((float) i * notesPerPoint);
        float const position = hz * spectrumSize * getInverseSampleRate();
        auto const bin = (size_t) position;
        points[i] = mix (decibelsAt (bin), decibelsAt (bin + 1), position - (float) bin);
    }
}

} // namespace Vto
