// "@SPVIS": the spectrum of its input over an axis of notes. The rendering thread captures a block, the UI thread
// transforms it, and only then is the next one captured.
#include "engine/dsp/Fft.h"
#include "engine/effects/analysis/Listening.h"
#include "engine/framework/Displays.h"
#include "engine/framework/Finite.h"

namespace Vto
{
namespace
{

struct SpectrumSettings : SourceSettings
{
    static constexpr float defaultDbScale = 96;

    float visuScale = 1, dbScale = defaultDbScale; // a gain; the decibels from the bottom to the top
    int64_t firstNote = 27, lastNote = 127;
    int64_t baseFftSize = 4096; // at 44.1 kHz
    bool interpolate = true, window = true, dbMode = true;

    SpectrumSettings() : SourceSettings (both)
    {
        add ("visuScale", visuScale);
        add ("firstNote", firstNote);
        add ("lastNote", lastNote);
        add ("interpolate", interpolate);
        add ("window", window);
        add ("dbMode", dbMode);
        add ("dbScale", dbScale);
        add ("baseFFTSize", baseFftSize);
    }

    void afterReading (picojson::value const&) override
    {
        constexpr int64_t highestNote = 136; // 21 kHz

        for (auto* note : { &firstNote, &lastNote })
            *note = std::clamp<int64_t> (*note, 0, highestNote);

        dbScale = dbScale == 0 ? defaultDbScale : dbScale;
        baseFftSize = usableBlockLength (baseFftSize);
    }

    int blockLengthAt (float rate) const { return std::max ((int) ((float) baseFftSize * rate / 44100), 2); }

    /** 1 is the top of the display. */
    float heightOf (float magnitude) const
    {
        if (! dbMode)
            return magnitude * visuScale;

        float const decibels = 20 * std::log10 (std::max (magnitude, std::numeric_limits<float>::min()));
        return std::max ((decibels + gainToDecibels (visuScale)) / dbScale + 1, 0.0f);
    }
};

/** Everything that depends on the length of the transform. */
struct Spectrum
{
    explicit Spectrum (int size)
        : fft (size), capture ((size_t) size), bins ((size_t) size / 2 + 1), heights (bins.size())
    {
    }

    void analyse (SpectrumSettings const& settings)
    {
        if (settings.window)
            taperEnds();

        fft.forward (capture.data(), bins.data());

        for (size_t k = 0; k < bins.size(); ++k)
        {
            float const height = settings.heightOf (std::sqrt (std::norm (bins[k])) / (float) fft.size());
            heights[k] = Ostrak::finiteOrZero (height);
        }
    }

    // A flat-topped window: an eighth at each end rises by a squared parabola.
    void taperEnds()
    {
        size_t const length = capture.size() / 8;

        for (size_t i = 0; i < length; ++i)
        {
            float const t = (float) i / (float) length, parabola = (2 - t) * t;
            capture[i] *= parabola * parabola;
            capture[capture.size() - 1 - i] *= parabola * parabola;
        }
    }

    RealFft fft;
    std::atomic<bool> armed { true }; // the capture is the rendering thread's while set, else the UI thread's
    std::vector<float> capture;
    std::vector<std::complex<float>> bins;
    std::vector<float> heights;
};

class SpectrumVisualizerEffect : public VtoEffect, public Ostrak::ISampleDataProviderInterface
{
public:
    SpectrumVisualizerEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addParameter (firstOwnParameter, "Unused");
    }

    Ostrak::SampleProvider* getWaveformProvider (int, int, int) override { return new Points (*this); }
    std::string getWaveformName (int) override { return getProgramName(); }

    struct Voice : BlockListeningVoice
    {
        explicit Voice (SpectrumVisualizerEffect* e) : BlockListeningVoice (e), effect (*e) {}

        void prepare() override
        {
            setBlockLength (effect.settings.blockLengthAt (effect.getSampleRate()));

            if (effect.getFftSize() != getBlockLength())
                effect.spectrum.publish (std::make_unique<Spectrum> (getBlockLength()));
        }

        void listen (float** in, int frames) override
        {
            // The sizes differ while this voice plays on and the one that replaces it is prepared.
            if (auto const spectrum = effect.spectrum.read(); spectrum->armed && spectrum->fft.size() == frames)
            {
                effect.settings.select (in, spectrum->capture.data(), frames);
                spectrum->armed = false;
            }

            // Also when the capture was waiting already: a full queue may have dropped the last call.
            effect.callOnUiThread ([] (VtoPlugin& p) { static_cast<SpectrumVisualizerEffect&> (p).analyse(); });
        }

        SpectrumVisualizerEffect& effect;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    struct Points : Ostrak::SampleProvider
    {
        explicit Points (SpectrumVisualizerEffect& e) : effect (e) {}

        size_t getNumPoints() override { return (size_t) effect.getFftSize() / 2; }
        float getValue (size_t index) override { return effect.heightAt (index); }
        int getPreferredPeakMode() override { return 0; }
        void refresh() override {}

        SpectrumVisualizerEffect& effect;
    };

    int getFftSize() const
    {
        auto const present = spectrum.read();
        return present ? present->fft.size() : 0;
    }

    void analyse()
    {
        if (auto const present = spectrum.read(); ! present->armed)
        {
            present->analyse (settings);
            ++changeCounter;
            present->armed = true;
        }
    }

    float heightAt (size_t point)
    {
        auto const present = spectrum.read();

        if (! present)
            return 0;

        auto const& heights = present->heights;
        size_t const last = heights.size() - 1;
        float const note = mix ((float) settings.firstNote, (float) settings.lastNote, (float) point / (float) last);
        float const hz = Ostrak::defaultTuningScale().noteToFrequency (note);
        float const bin = std::min (1.0f, 2 * hz * getInverseSampleRate()) * (float) last;

        // The scale counts a second time here; patches that show steps are set for that.
        if (! settings.interpolate)
            return std::min (1.0f, heights[(size_t) (bin + 0.5f)] * settings.visuScale);

        auto const below = (size_t) bin;
        return std::min (1.0f, mix (heights[below], heights[std::min (below + 1, last)], bin - (float) below));
    }

    SpectrumSettings settings;
    Guarded<Spectrum> spectrum; // there as soon as a voice is
};

} // namespace

VtoEffect* newSpectrumVisualizer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SpectrumVisualizerEffect (instrument, name, info);
}

} // namespace Vto
