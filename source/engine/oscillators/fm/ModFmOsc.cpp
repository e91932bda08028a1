// Modified FM: a cosine carrier times the exponential of a cosine modulator. Its spectrum widens evenly with the index.

#include "engine/dsp/Rotators.h"
#include "engine/dsp/Transitions.h"
#include "engine/oscillators/DrawnWaves.h"
#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
struct ModFmWave
{
    MagicCircle carrier, modulator;
    float index = 1;

    float next() { return std::exp (index * (modulator.next() - 1)) * carrier.next(); }
};

struct ModFMSettings : Settings
{
    float ratioDezipperTimeMs = 200;

    ModFMSettings() { add ("ratioDezipperTimeMs", ratioDezipperTimeMs); }
};

class ModFmOsc : public VtoOsc, public DrawnCurve
{
public:
    enum
    {
        ratio = firstOwnParameter,
        modIndex,
        sub
    };

    ModFmOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
        useSettings (settings);
        addParameter (ratio, "Ratio", 0.5f).drawn = true;
        addParameter (modIndex, "Mod Index", 0.5f).drawn = true;
        addSubParameter (*this, sub);
    }

    static float ratioAt (float v) { return 16 * v; }
    static float indexAt (float v) { return PowerLaw { 0.1f, 10, 4 }.at (v); }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        constexpr int stepsPerPoint = 16; // so that the highest ratio is still a clean cosine
        float const cycles = phasePerPoint (points, numCycles) / stepsPerPoint;

        ModFmWave wave;
        wave.index = indexAt (getParameter (modIndex));
        wave.carrier.setFrequency (cycles);
        wave.modulator.setFrequency (cycles * ratioAt (getParameter (ratio)));

        for (float& point : points)
        {
            point = wave.next();

            for (int step = 1; step < stepsPerPoint; ++step)
                wave.next();
        }
    }

    struct Voice : MonoVoice
    {
        explicit Voice (ModFmOsc* osc) : MonoVoice (osc), settings (osc->settings) {}

        void handleParameterChange (int index, float value) override
        {
            switch (index)
            {
                case ratio: ratioGlide.setTarget (ratioAt (value)); break;
                case modIndex: indexGlide.set (indexAt (value)); break;
                case sub: pitchDirty = true; break;
                default: OscVoice::handleParameterChange (index, value);
            }
        }

        void start() override
        {
            wave = {};
            OscVoice::start();
        }

        void clearState() override
        {
            ratioGlide.setTime (settings.ratioDezipperTimeMs, plugin->getSampleRate());
            ratioGlide.snap();
            indexGlide.settle();
        }

        void updateFrequency (float keyNote) override
        {
            cycles = cyclesPerSample (keyNote) * subOctave (paramValue (sub));
            wave.carrier.setFrequency (cycles);
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            indexGlide.duringPiece (offset, frames,
                                    [&] (auto index, int from, int count) { render (out, from, count, index); });
            return true;
        }

        template <class Index>
        void render (float** out, int offset, int frames, Index index)
        {
            if (ratioGlide.settled)
            {
                wave.modulator.setFrequency (ratioGlide.target * cycles);
                addWave (out, offset, frames, wave,
                         [=] (ModFmWave& copy) mutable
                         {
                             copy.index = index();
                             return copy.next();
                         });
                return;
            }

            Smoother::Block glidingRatio (ratioGlide);
            addSamples (out, offset, frames,
                        [&]
                        {
                            wave.modulator.setFrequency (glidingRatio.next() * cycles);
                            wave.index = index();
                            return wave.next();
                        });
        }

        ModFMSettings const& settings;
        ModFmWave wave;
        Smoother ratioGlide;
        Gliding<float> indexGlide;
        float cycles = 0; // of the carrier, per sample
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    ModFMSettings settings;
};
} // namespace

VtoOsc* newModFmOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ModFmOsc (instrument, name, info);
}
} // namespace Vto
