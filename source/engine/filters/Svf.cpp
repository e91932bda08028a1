// "@SVF" and "@SVF2": multimode state-variable filters of two and of four poles.
#include "engine/filters/kernels/SvfCascade.h"
#include "engine/plugins/Filter.h"

namespace Vto
{
namespace
{

struct VtoSvfSettings : Settings
{
    float cutoffDezipperTime = 20, rezDezipperTime = 20; // ms
    float modeDezipperTime = 100;                        // only kept: modes glide for two control ticks
    bool internalClipping = true;
    bool manualMode = false; // "Low", "Band" and "High" in place of "Mode"
    int64_t accuracy = 0;    // of the sine in the coefficients, 0 to 4

    VtoSvfSettings()
    {
        add ("cutoffDezipperTime", cutoffDezipperTime);
        add ("rezDezipperTime", rezDezipperTime);
        add ("modeDezipperTime", modeDezipperTime);
        add ("internalClipping", internalClipping);
        add ("manualMode", manualMode);
        add ("accuracy", accuracy);
    }
};

struct Mode
{
    char const* name;
    float low, band, high;
};

/** Truncated, so the last mode lies at the very end of the knob. */
Mode const& modeAt (float v)
{
    static constexpr Mode modes[] { { "LowPass", 1, 0, 0 },
                                    { "HiPass", 0, 0, 1 },
                                    { "BandPass", 0, 1, 0 },
                                    { "Notch", 1, 0, 1 },
                                    { "Peak", -1, 0, 1 } };

    return modes[v > 0 ? (int) (std::min (v, 1.0f) * 4) : 0];
}

// Both knobs slow down towards the top.
float hertzAt (float v) { return NoteCutoff { 0, 1.75f }.at (smoothClip (v)); }
float resonanceAt (float v) { return 0.999f * smoothClip (mix (0.04f, 1, v)); }

template <int numStages>
class VtoSvf : public VtoFilter
{
public:
    static constexpr int exact = 4; // the highest accuracy

    enum
    {
        mode = resonance + 1,
        low,
        band,
        high
    };

    VtoSvf (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoFilter (instrument, name, info)
    {
        useSettings (settings);
        addShape (cutoff, "Cutoff", 0.5f, [] (float v) { return Ostrak::formatFrequency (hertzAt (v)); });
        addShape (resonance, "Rez", 0.5f);
        addShape (mode, "Mode", 0, [] (float v) { return modeAt (v).name; });
        addShape (low, "Low", 1).bipolar = true;
        addShape (band, "Band").bipolar = true;
        addShape (high, "High").bipolar = true;
    }

    MixedOutputSvf::Weights weightsAt (std::vector<float> const& values) const
    {
        if (settings.manualMode)
            return { 2 * values[low] - 1, 2 * values[band] - 1, 2 * values[high] - 1 };

        auto const& [name, lows, bands, highs] = modeAt (values[mode]);
        return { lows, bands, highs };
    }

    void computeImpulseResponse (std::vector<float>& samples) override
    {
        SvfCascade<numStages, exact> kernel;
        kernel.rate = getSampleRate();
        kernel.set (hertzAt (getParameter (cutoff)) * getInverseSampleRate(), resonanceAt (getParameter (resonance)));
        kernel.mode = settings.internalClipping ? kernel.clipping : kernel.linear;
        kernel.weights = weightsAt (parameterValues());
        strikeKernel (kernel, samples);
    }

    // Twice as long as that of the other filters and not faded, so that a narrow peak keeps its height.
    void drawCurve (std::vector<float>& points, int) override
    {
        std::vector<float> samples (spectrumSize);
        computeImpulseResponse (samples);
        drawSpectrum (std::move (samples), 0.5f, points);
    }

    template <int accuracy>
    struct Voice : FilterVoice<SvfCascade<numStages, accuracy>>
    {
        explicit Voice (VtoSvf* f)
            : Voice::FilterVoice (f, f->settings.cutoffDezipperTime, f->settings.rezDezipperTime), filter (*f)
        {
        }

        void clearState() override
        {
            float const rate = filter.getSampleRate();
            this->kernel.rate = rate;
            this->kernel.mode = filter.settings.internalClipping ? this->kernel.clipping : this->kernel.linear;

            // Beyond 48 kHz tuning takes three times as long. Nobody hears that it is done less often.
            this->framesPerTuning = rate <= 48000 ? 1 : rate <= 96000 ? 4 : 8;
            Voice::FilterVoice::clearState();
            weights.settle();
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == cutoff)
                this->cutoffGlide.setTarget (hertzAt (value) * filter.getInverseSampleRate());
            else if (index == resonance)
                this->resonanceGlide.setTarget (resonanceAt (value));
            else if (index >= mode)
                weights.set (filter.weightsAt (this->values));
        }

        // The states hang on the weights: if those leaped, a resonance would ring.
        bool process (float** in, float** out, int offset, int frames) override
        {
            weights.duringPiece (offset, frames,
                                 [&] (auto next, int from, int count)
                                 {
                                     int const atOnce = next.isMoving ? 1 : count;

                                     for (int done = 0; done < count; done += atOnce)
                                     {
                                         takeUp (this->kernel.weights, next());
                                         Voice::FilterVoice::process (in, out, from + done, atOnce);
                                     }
                                 });
            return true;
        }

        VtoSvf& filter;
        Gliding<MixedOutputSvf::Weights> weights;
    };

    /** Null for an unknown "accuracy": the sound then passes unfiltered. */
    Ostrak::IVoiceManager* createVoiceManager() override
    {
        Ostrak::IVoiceManager* made = nullptr;
        withConstant<exact + 1> (settings.accuracy, [&] (auto level) { made = makeVoices<Voice<level>> (this); });
        return made;
    }

    VtoSvfSettings settings;
};

} // namespace

VtoEffect* newSvf12 (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoSvf<1> (instrument, name, info);
}

VtoEffect* newSvf24 (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoSvf<2> (instrument, name, info);
}

} // namespace Vto
