// A sawtooth, an octave below the key, whose jump is a line one sample long (a polynomial transition region).

#include "engine/dsp/Transitions.h"
#include "engine/oscillators/DrawnWaves.h"
#include "engine/oscillators/HardSync.h"
#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
struct SawWave
{
    SyncMaster master;
    float phase = 0;
    float halfStep = 0; // cycles per sample; a cycle is 2 long
    float sign = 1, dc = 0;
    float shift = 0; // kept from note to note: only changes of "Phase" move the wave

    /** The line of the jump is steep, so the phase must never be left beyond it. */
    void shiftTo (float newShift)
    {
        float const distance = newShift - std::exchange (shift, newShift);
        phase += distance;

        if (phase > 1 - halfStep)
            phase -= 2;
        else if (distance < 0 && phase < -1 - halfStep)
            phase += 2;
    }

    /** The next sample will be this far into the cycle. */
    void restart (float distance)
    {
        phase = distance - 1 - 2 * halfStep;
        phase += phase < -1 ? 2.0f : 0.0f;
    }

    float ramp()
    {
        float y = phase += 2 * halfStep;

        if (phase > 1 - halfStep)
        {
            y = phase - 1 + (1 - phase) / halfStep;
            phase -= 2;
        }
        return y * sign + dc;
    }

    float next()
    {
        if (master.advance() && std::abs (master.phase + 2 - phase) > 4 * halfStep) // not when it jumps anyway
            restart (master.age() * halfStep);

        return ramp();
    }
};

class SawOsc : public VtoOsc, public DrawnCurve
{
public:
    enum
    {
        type = firstOwnParameter, // without effect
        randomPhase,
        sub,
        phase,
        invert,
        dcPhaseLink,
        slavePitch,
        masterSync
    };

    SawOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info), DrawnCurve (static_cast<VtoPlugin&> (*this))
    {
        addParameter (type, "Type");
        addParameter (randomPhase, "Random Phase", 1, Ostrak::formatOnOff);
        addSubParameter (*this, sub);
        addParameter (phase, "Phase").drawn = true;
        addParameter (invert, "Invert", 0, Ostrak::formatOnOff).drawn = true;
        addParameter (dcPhaseLink, "DC Phase Link").drawn = true;
        addParameter (slavePitch, "Slave Pitch").drawn = true;
        addParameter (masterSync, "Master Sync", 0, Ostrak::formatOnOff).drawn = true;
    }

    void drawCurve (std::vector<float>& points, int numCycles) override
    {
        SawWave wave;
        wave.halfStep = std::min (phasePerPoint (points, numCycles), 0.5f);
        wave.sign = getParameter (invert) > 0.5f ? -1.0f : 1.0f;
        wave.dc = getParameter (dcPhaseLink) > 0.5f ? getParameter (phase) : 0;
        wave.master.increment = wave.halfStep / basicSlaveRatio (getParameter (slavePitch));
        wave.master.enabled = getParameter (masterSync) > 0.5f;
        wave.shiftTo (getParameter (phase));

        trace (points, [&] { return wave.ramp(); });
        trace (points,
               [&]
               {
                   if (wave.master.advance())
                       wave.restart (wave.master.phase + 1);

                   return wave.ramp();
               });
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
                case phase:
                case invert:
                case dcPhaseLink: place.set (wantedPlace()); break;
                case masterSync: wave.master.enabled = value > 0.5f; break;
                default: OscVoice::handleParameterChange (index, value);
            }
        }

        void clearState() override { place.settle(); }

        void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
        {
            OscVoice::noteOn (newChannel, newKey, keyVelocity);
            wave.phase = wave.master.phase = startPhase (randomPhase);
        }

        // The master steps by half as much as the saw, so it lies another octave lower.
        void updateFrequency (float keyNote) override
        {
            wave.master.increment = 0.5f * subOctave (paramValue (sub)) * cyclesPerSample (keyNote);
            wave.halfStep = std::min (wave.master.increment * basicSlaveRatio (paramValue (slavePitch)), 0.5f);
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            place.duringPiece (offset, frames,
                               [&] (auto now, int from, int count)
                               {
                                   if (! now.isMoving)
                                       wave.shiftTo (now()[0]);

                                   addWave (out, from, count, wave,
                                            [=] (SawWave& copy) mutable
                                            {
                                                Place const wanted = now();

                                                // In strides, a leap back would take it to and fro over its edge.
                                                if (now.isMoving)
                                                    copy.shiftTo (wanted[0]);

                                                copy.dc = wanted[1];
                                                copy.sign = wanted[2];
                                                return copy.next();
                                            });
                               });
            return true;
        }

        using Place = VSimd<float, 3>; // "Phase", the offset that is linked to it, and the sign

        Place wantedPlace()
        {
            float const now = paramValue (phase);
            return { now, plugin->getParameter (dcPhaseLink) > 0.5f ? now : 0,
                     paramValue (invert) > 0.5f ? -1.0f : 1.0f };
        }

        SawWave wave;
        Gliding<Place> place;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoOsc* newSawOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SawOsc (instrument, name, info);
}
} // namespace Vto
