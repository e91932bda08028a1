// Two oscillators whose wave is a sine that bends its own phase, towards a saw or a square: one in fourfold unison,
// and a simple one. Both sound an octave below the key.

#include "engine/dsp/OnePole.h"
#include "engine/dsp/Quad.h"
#include "engine/dsp/ShapedSine.h"
#include "engine/dsp/Transitions.h"
#include "engine/dsp/WholeNumbers.h"
#include "engine/oscillators/DrawnWaves.h"
#include "engine/oscillators/HardSync.h"
#include "engine/oscillators/MonoVoice.h"
#include "engine/oscillators/OversampledRender.h"

#include <fmt/format.h>

namespace Vto
{
namespace
{
constexpr float largestIncrement = 0.5f; // a quarter of the oversampled rate

/** The feedback's coefficient at 44.1 kHz. */
float brightnessAt (float v) { return PowerLaw { 0.001f, 0.5f, 4 }.at (v); }
float widthAt (float gap) { return 1 / (1 - 0.95f * gap); }
float slaveRatioAt (float v) { return std::exp2 (4 * v); }
std::string slavePitchText (float v) { return fmt::format ("{:.6f}", 48 * v); }

/** One lane, a little duller than it sounds. */
template <class Osc>
ShapedSineOscillator waveToDraw (Osc& osc, float increment)
{
    ShapedSineOscillator wave;
    wave.increment = wave.targetIncrement = std::min (increment, largestIncrement);
    wave.feedbackAmount = brightnessAt (0.89f * osc.getParameter (Osc::brightness));
    wave.feedbackShape = osc.getParameter (Osc::shape);
    wave.shape = osc.getParameter (Osc::pulseWidth);
    wave.width = widthAt (osc.getParameter (Osc::gap));
    return wave;
}

struct VtoSimpleAnalogOscSettings : OversamplingSettings
{
    bool dcblock = true;

    VtoSimpleAnalogOscSettings() { add ("dcblock", dcblock); }
};

struct VtoAnalogOscSettings : VtoSimpleAnalogOscSettings
{
    bool legacyDetuning = true;

    VtoAnalogOscSettings() { add ("legacyDetuning", legacyDetuning); }
};

/** The Wave is a ShapedSineWave with setIncrement (increment, jump), setGlide (ms, rate) and next<quintic> (master). */
template <class Osc, class Wave>
class AnalogVoice : public MonoVoice
{
public:
    explicit AnalogVoice (Osc* osc) : MonoVoice (osc), settings (osc->settings) {}

    void handleParameterChange (int index, float value) override
    {
        auto& wave = chain.wave;

        switch (index)
        {
            case Osc::brightness:
                wave.feedbackAmount = convertOnePole (brightnessAt (0.93f * value), plugin->getSampleRate());
                break;
            case Osc::shape: wave.feedbackShape = value; break;
            case Osc::pulseWidth:
            case Osc::gap: warp.set ({ paramValue (Osc::pulseWidth), widthAt (paramValue (Osc::gap)) }); break;
            case Osc::sub:
            case Osc::slavePitch: pitchDirty = true; break;
            case Osc::masterSync: chain.master.enabled = value > 0.5f; break;
            default: OscVoice::handleParameterChange (index, value);
        }
    }

    void start() override
    {
        quality = settings.quality();
        chain.blocksDc = settings.dcblock;
        chain.dcBlocker = {};
        chain.decimator = {};
        OscVoice::start();
    }

    void clearState() override
    {
        chain.dcBlocker.setCutoff (20, plugin->getSampleRate());
        chain.wave.setGlide (settings.frequencySmoothingTimeMs, plugin->getSampleRate());
        warp.settle();
    }

    void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
    {
        OscVoice::noteOn (newChannel, newKey, keyVelocity);
        isNewNote = true;
    }

    void updateFrequency (float keyNote) override
    {
        chain.master.increment =
            cyclesPerSample (keyNote) * subOctave (paramValue (Osc::sub)) * quality.inverseFactor();
        chain.wave.setIncrement (chain.master.increment * slaveRatioAt (paramValue (Osc::slavePitch)),
                                 std::exchange (isNewNote, false));
    }

    bool process (float**, float** out, int offset, int frames) override
    {
        warp.duringPiece (offset, frames, [&] (auto now, int from, int count) { render (out, from, count, now); });
        return true;
    }

protected:
    struct Chain
    {
        Wave wave;
        SyncMaster master;
        DcBlocker<float> dcBlocker; // oversampling raises its cutoff
        Decimator<float> decimator;
        bool blocksDc = true;

        template <int doublings, bool quintic>
        float next()
        {
            return decimator.pull<doublings> (
                [this]
                {
                    float const y = wave.template next<quintic> (master);
                    return blocksDc ? dcBlocker.process (y) : y;
                });
        }
    } chain;

private:
    template <class Warp>
    void render (float** out, int offset, int frames, Warp warp)
    {
        quality.select (
            [&] (auto doublings, auto quintic)
            {
                addWave (out, offset, frames, chain,
                         [=] (Chain& c) mutable
                         {
                             Stereo const now = warp();
                             c.wave.shape = now[0];
                             c.wave.width = now[1];
                             return c.template next<doublings, quintic>();
                         });
            });
    }

    VtoSimpleAnalogOscSettings const& settings;
    RenderQuality quality;
    Gliding<Stereo> warp;  // "PW" and "Gap"
    bool isNewNote = true; // it starts at its pitch, and does not glide there
};

struct UnisonWave : ShapedSineWave<Quad>
{
    Smoother frequency;
    Quad ratios { 1, 1, 1, 1 };

    void setGlide (float ms, float rate) { frequency.setTime (ms, rate); }
    void setIncrement (float increment, bool jump)
    {
        jump ? frequency.snap (increment) : frequency.setTarget (increment);
    }

    template <bool quintic>
    float next (SyncMaster& master)
    {
        Quad const increments = atMost (largestIncrement, ratios * frequency.next());

        if (master.advance())
            restart (master.age(), increments);

        return 0.25f * sumOf (advance<quintic> (increments));
    }
};

class AnalogOsc : public VtoOsc, public DrawnCurve
{
public:
    enum
    {
        brightness = firstOwnParameter,
        unisonMode,
        unisonDetune,
        shape,
        pulseWidth,
        sub,
        randomPhase,
        gap,
        slavePitch,
        masterSync
    };

    AnalogOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
        useSettings (settings);
        addParameter (brightness, "Brightness", 0.5f).drawn = true;
        addParameter (unisonMode, "Unison mode", 0, [] (float v) { return unisonAt (v).name; });
        addParameter (unisonDetune, "Unison detune", 0.5f);
        addParameter (shape, "Shape", 1).drawn = true;
        addParameter (pulseWidth, "PW").drawn = true;
        addSubParameter (*this, sub);
        addParameter (randomPhase, "Random Phase", 0, Ostrak::formatOnOff);
        addParameter (gap, "Gap").drawn = true;
        addParameter (slavePitch, "Slave Pitch", 0, slavePitchText);
        addParameter (masterSync, "Master Sync", 0, Ostrak::formatOnOff);
    }

    struct Unison
    {
        char const* name; // how many lanes are two octaves down, one octave down, and at pitch
        Quad octaves;
    };

    static Unison unisonAt (float v)
    {
        constexpr Unison modes[] { { "-.-.4", { 1, 1, 1, 1 } },
                                   { "-.1.3", { 1, 1, 1, 0.5f } },
                                   { "-.2.2", { 1, 1, 0.5f, 0.5f } },
                                   { "1.1.2", { 1, 1, 0.5f, 0.25f } } };
        return modes[std::clamp (wholeNumber (3 * v), 0, 3)];
    }

    Quad detuneAt (float v) const
    {
        float const inner = settings.legacyDetuning ? 1 + 0.005f * v : 1 + 0.0199122094f * 0.25f * v;
        float const outer = settings.legacyDetuning ? inner * inner : 1 + 0.0621653795f * 0.25f * v * v;
        return Quad { inner, 1 / inner, outer, 1 / outer };
    }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        auto wave = waveToDraw (*this, phasePerPoint (points, numCycles));

        for (int pass = 0; pass < 2; ++pass)
            trace (points, [&] { return settings.hiq ? wave.tick<true>() : wave.tick(); });
    }

    struct Voice : AnalogVoice<AnalogOsc, UnisonWave>
    {
        explicit Voice (AnalogOsc* osc) : AnalogVoice (osc), owner (*osc) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == unisonMode || index == unisonDetune)
                chain.wave.ratios =
                    owner.detuneAt (paramValue (unisonDetune)) * unisonAt (paramValue (unisonMode)).octaves;
            else
                AnalogVoice::handleParameterChange (index, value);
        }

        void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
        {
            AnalogVoice::noteOn (newChannel, newKey, keyVelocity);

            for (int lane = 0; lane < 4; ++lane)
                chain.wave.phase[lane] = startPhase (randomPhase);

            chain.master.phase = chain.wave.phase[0];
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            AnalogVoice::process (in, out, offset, frames);
            chain.wave.frequency.endBlock();
            return true;
        }

        AnalogOsc& owner;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    VtoAnalogOscSettings settings;
};

struct SingleWave : ShapedSineOscillator
{
    void setGlide (float ms, float rate)
    {
        Smoother law;
        law.setTime (ms, rate);
        smoothing = law.coefficient;
    }

    void setIncrement (float wanted, bool jump)
    {
        targetIncrement = std::min (wanted, largestIncrement);
        increment = jump ? targetIncrement : increment;
    }

    template <bool quintic>
    float next (SyncMaster& master)
    {
        if (master.advance())
            restart (master.age(), targetIncrement);

        return tick<quintic>();
    }
};

class SimpleAnalogOsc : public VtoOsc, public DrawnCurve
{
public:
    enum
    {
        brightness = firstOwnParameter,
        shape,
        pulseWidth,
        sub,
        randomPhase,
        slavePitch,
        unused,
        masterSync,
        gap
    };

    SimpleAnalogOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
        useSettings (settings);
        addParameter (brightness, "Brightness", 0.5f).drawn = true;
        addParameter (shape, "Shape", 1).drawn = true;
        addParameter (pulseWidth, "PW").drawn = true;
        addSubParameter (*this, sub);
        addParameter (randomPhase, "Random Phase", 0, Ostrak::formatOnOff);
        addParameter (slavePitch, "Slave Pitch", 0, slavePitchText).drawn = true;
        addParameter (unused, "Unused", 0.5f);
        addParameter (masterSync, "Master Sync", 0, Ostrak::formatOnOff).drawn = true;
        addParameter (gap, "Gap").drawn = true;
    }

    // Unlike in the sound, "Slave Pitch" speeds up the master here, and the wave keeps its length.
    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        SingleWave wave { waveToDraw (*this, phasePerPoint (points, numCycles)) };
        SyncMaster master { 0, slaveRatioAt (getParameter (slavePitch)) * wave.increment };

        for (bool const synced : { false, getParameter (masterSync) > 0.5f })
        {
            master.enabled = synced;
            trace (points, [&] { return settings.hiq ? wave.next<true> (master) : wave.next<false> (master); });
        }
    }

    struct Voice : AnalogVoice<SimpleAnalogOsc, SingleWave>
    {
        using AnalogVoice::AnalogVoice;

        void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
        {
            AnalogVoice::noteOn (newChannel, newKey, keyVelocity);
            chain.wave.phase = chain.master.phase = startPhase (randomPhase, -1);
            chain.wave.feedback = 0;
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    VtoSimpleAnalogOscSettings settings;
};
} // namespace

VtoOsc* newAnalogOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new AnalogOsc (instrument, name, info);
}

VtoOsc* newSimpleAnalogOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SimpleAnalogOsc (instrument, name, info);
}
} // namespace Vto
