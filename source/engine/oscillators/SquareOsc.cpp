// A pulse, an octave below the key, whose edges are quintic steps about six samples long at 48 kHz.

#include "engine/oscillators/DrawnWaves.h"
#include "engine/oscillators/HardSync.h"
#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
/** Falls where its phase wraps from 1 to -1, and rises at the edge. */
class PulseWave
{
public:
    SyncMaster master;
    float phase = 0;
    float wantedEdge = 0; // taken once in a cycle, just after the fall
    float edgeFrames = 6;

    void setIncrement (float newIncrement)
    {
        increment = newIncrement;
        step = increment < 2 ? increment : std::fmod (increment, 2.0f); // whole cycles change nothing
        fitEdges();
    }

    void takeEdge()
    {
        edge = wantedEdge;
        fitEdges();
    }

    float next()
    {
        if (master.advance())
            restart (master.age());

        phase += step;

        if (phase > 1 - halfWidth)
            phase -= 2;

        if (phase < halfWidth - 1)
        {
            hasFallen = hasFallen || ! skipsFall;
            return skipsFall ? -1 : -smoothStep ((phase + 1) / halfWidth);
        }

        if (std::abs (phase - edge) < halfWidth)
        {
            skipsFall = false;
            return smoothStep ((phase - edge) / halfWidth);
        }

        if (std::exchange (hasFallen, false) && edge != wantedEdge)
            takeEdge();

        return phase < edge ? -1.0f : 1.0f;
    }

private:
    static float smoothStep (float position)
    {
        float const x = std::clamp (position, -1.0f, 1.0f), s = x * x;
        return x * (1.875f + s * (0.375f * s - 1.25f));
    }

    void fitEdges()
    {
        for (halfWidth = edgeFrames / 2 * increment; std::abs (edge) + halfWidth > 1;)
            halfWidth *= 0.5f;
    }

    // Goes to just before the fall, which a wave that is low already leaves out. An edge under way is not disturbed.
    void restart (float age)
    {
        if (phase > edge + halfWidth && phase < 1 - halfWidth)
        {
            phase = 1 - halfWidth - age * step;
        }
        else if (phase < edge - halfWidth && phase > halfWidth - 1)
        {
            phase = -1 - halfWidth - age * step;
            skipsFall = true;
        }
    }

    float increment = 0, step = 0, edge = 0, halfWidth = 0;
    bool hasFallen = false, skipsFall = false;
};

class SqrOsc : public VtoOsc, public DrawnCurve
{
public:
    enum
    {
        randomPhase = firstOwnParameter,
        sub,
        pulseWidth,
        slavePitch,
        masterSync
    };

    SqrOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
        addParameter (randomPhase, "Random Phase", 0, Ostrak::formatOnOff);
        addSubParameter (*this, sub);
        addParameter (pulseWidth, "PW").drawn = true;
        addParameter (slavePitch, "Slave Pitch").drawn = true;
        addParameter (masterSync, "Master Sync", 0, Ostrak::formatOnOff).drawn = true;
    }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        float const increment = phasePerPoint (points, numCycles);

        PulseWave wave;
        wave.wantedEdge = mix (-0.8f, 0.8f, getParameter (pulseWidth)); // a little wider than it sounds
        wave.setIncrement (increment);
        wave.takeEdge();
        trace (points, [&] { return wave.next(); });

        wave.master.increment = increment / basicSlaveRatio (getParameter (slavePitch));
        wave.master.enabled = getParameter (masterSync) > 0.5f;
        trace (points, [&] { return wave.next(); });
    }

    struct Voice : MonoVoice
    {
        using MonoVoice::MonoVoice;

        void handleParameterChange (int index, float value) override
        {
            switch (index)
            {
                case sub:
                case slavePitch: pitchDirty = true; break;
                case pulseWidth: wave.wantedEdge = mix (-0.76f, 0.76f, value); break;
                case masterSync:
                    wave.master.enabled = value > 0.5f;
                    wave.master.phase = 0;
                    break;
                default: OscVoice::handleParameterChange (index, value);
            }
        }

        void start() override
        {
            wave = {};
            OscVoice::start();
        }

        void clearState() override { wave.takeEdge(); }

        void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
        {
            OscVoice::noteOn (newChannel, newKey, keyVelocity);
            wave.phase = wave.master.phase = startPhase (randomPhase);
        }

        void updateFrequency (float keyNote) override
        {
            wave.edgeFrames = 6 * std::max (1.0f, plugin->getSampleRate() / 48000); // no brighter at high rates
            wave.master.increment = subOctave (paramValue (sub)) * cyclesPerSample (keyNote);
            wave.setIncrement (wave.master.increment * basicSlaveRatio (paramValue (slavePitch)));
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            addWave (out, offset, frames, wave);
            return true;
        }

        PulseWave wave;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoOsc* newSquareOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SqrOsc (instrument, name, info);
}
} // namespace Vto
