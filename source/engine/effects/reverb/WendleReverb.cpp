// "@WDLVB": early taps, a diffuser and a feedback delay network in a row, eight lines wide. All three are heard.
#include "engine/dsp/Biquad.h"
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Quad.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{
constexpr size_t numLines = 8;
using Lines = VSimd<float, numLines>;

/** Where each line of a stage lies between the stage's shortest and longest delay. */
constexpr float spread[numLines] { 0, 1, 0.8380633f, 0.38564074f, 0.70508414f, 0.24431135f, 0.5574839f, 0.15477626f };

// The longest delay of each stage, in ms.
constexpr float longestPreDelay = 250, longestEarlyTap = 40, longestDiffusion = 80, longestLateLine = 240;

float preDelayMsAt (float v) { return longestPreDelay * v; }
float decaySecondsAt (float v) { return 9.9f * v + 0.1f; }
float lowCutHzAt (float v) { return Ostrak::defaultTuningScale().noteToFrequency (64 * v); }
float highCutHzAt (float v) { return Ostrak::defaultTuningScale().noteToFrequency (63 * v + 64); }

/** An orthonormal Hadamard matrix with its rows shuffled, by three rounds of butterflies. */
Lines hadamard (Lines const& x)
{
    constexpr float inverseRootOfEight = 0.35355338f;

    auto const round = [] (Lines const& v) -> Lines {
        return {
            v[0] + v[1], v[2] + v[3], v[4] + v[5], v[6] + v[7], v[0] - v[1], v[2] - v[3], v[4] - v[5], v[6] - v[7]
        };
    };

    Lines const y = round (round (round (x * inverseRootOfEight)));
    return { y[7], y[4], y[2], y[6], y[5], y[1], y[0], y[3] };
}

/** A first-order low shelf for each line. */
struct DecayFilters
{
    Lines b0 = 1, b1, a1, state;

    /** The line loses lowDb at DC and highDb above the crossover. */
    void design (size_t line, float lowDb, float highDb, float crossoverCycles)
    {
        float const k = tangent (crossoverCycles, true), root = std::sqrt (decibelsToRatio (lowDb - highDb));
        float const zero = k * root, pole = k / root, gain = decibelsToRatio (highDb) / (pole + 1);
        b0[line] = gain * (zero + 1);
        b1[line] = gain * (zero - 1);
        a1[line] = (pole - 1) / (pole + 1);
    }

    Lines process (Lines const& x)
    {
        Lines const y = x * b0 + state;
        state = x * b1 - y * a1;
        return y;
    }
};

/** In frames. */
using Delays = std::array<int, numLines>;

/** Eight lines side by side. A delay of 0 gives back what was just written. */
struct DelayBank
{
    std::array<DelayLine, numLines> lines;

    /** tapped (f) is f (taps), and delaysOf (taps) are those of this bank. */
    template <class Tapped, class DelaysOf>
    Lines process (Lines x, Tapped& tapped, DelaysOf delaysOf)
    {
#pragma GCC unroll 8
        for (size_t i = 0; i < numLines; ++i)
        {
            lines[i].write (x[i]);
            x[i] = tapped ([&] (auto const& taps) { return lines[i].within (delaysOf (taps)[i]); });
        }
        return x;
    }
};

class WendleReverbEffect : public VtoEffect
{
public:
    enum
    {
        preDelay = firstOwnParameter,
        density,
        size,
        decayTime,
        damping,
        lowCut,
        highCut
    };

    WendleReverbEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        using Ostrak::formatFrequency, Ostrak::formatTime;
        useSettings (settings);

        addParameter (preDelay, "PreDelay", 0.5f, [] (float v) { return formatTime (preDelayMsAt (v) * 0.001f); });
        addParameter (density, "Density", 0.5f);
        addParameter (size, "Size", 0.5f);
        addParameter (decayTime, "DecayTime", 0.5f, [] (float v) { return formatTime (decaySecondsAt (v)); });
        addParameter (damping, "Damping", 0.5f);
        addParameter (lowCut, "LowCut", 0.5f, [] (float v) { return formatFrequency (lowCutHzAt (v)); });
        addParameter (highCut, "HiCut", 0.5f, [] (float v) { return formatFrequency (highCutHzAt (v)); });
    }

    Ostrak::IVoiceManager* createVoiceManager() override;

private:
    class Voice;

    struct WendleReverbEffectSettings : Settings
    {
        WendleReverbEffectSettings() { addTransportClearing(); }
    } settings;
};

class WendleReverbEffect::Voice : public DryWetRampVoice
{
public:
    using DryWetRampVoice::DryWetRampVoice;

    void prepare() override
    {
        rate = plugin->getSampleRate();
        preDelayLine.resize (framesIn (longestPreDelay) + 1);
        earlyLine.resize (framesIn (longestEarlyTap) + 1);

        for (size_t i = 0; i < numLines; ++i)
        {
            earlyTaps[i] = framesIn (mix (20, longestEarlyTap, spread[i]));
            diffuser.lines[i].resize (framesIn (longestDiffusion) + 1);
            network.lines[i].resize (framesIn (longestLateLine) + 1);
        }
    }

    void handleParameterChange (int index, float) override { stale = stale || index >= firstOwnParameter; }

    void controlTick() override
    {
        DryWetRampVoice::controlTick();

        if (sinceCutMs < longestLateLine)
        {
            float const tickMs = 1000 * (float) plugin->getControlRate() / rate;
            sinceCutMs += tickMs;
            stale = stale || filledMs < lateMs;
            filledMs += (lateMs - filledMs) * tickMs / lateMs;
        }
    }

    void clearState() override
    {
        preDelayLine.clear();
        earlyLine.clear();

        for (auto* bank : { &diffuser, &network })
            for (auto& line : bank->lines)
                line.clear();

        lowCutFilter = highCutFilter = {};
        decayFilters = {};
        late = {};
        sinceCutMs = longestLateLine;
        lateMs = 0;
        followParameters();
        follow (1);
        strides.end();
        taps.settle (rate);
    }

    [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
    {
        if (stale)
        {
            followParameters();
            strides.start();
        }

        LinearRamp& wetRamp = wet();
        strides.duringPiece (
            offset, frames, [this] (float share) { follow (share); },
            [&] (int from, int count)
            {
                taps.duringPiece (
                    [&] (auto& tapped)
                    {
                        forEachFrame (in, out, from, count,
                                      [&] (Stereo x)
                                      {
                                          float const amount = wetRamp.next();
                                          return tick (x[0] + x[1], tapped) * amount + x * (1 - amount);
                                      });
                    });
            });

        if (! std::isfinite (highCutFilter.state.band[0] + late[0]))
            clearState();

        return true;
    }

private:
    struct Taps
    {
        int preDelay = 0;
        Delays diffusion {}, late {};
    };

    int framesIn (float ms) const { return (int) (ms * rate * 0.001f); }
    float cyclesOf (float hz) const { return std::min (hz / rate, 0.499f); }

    void followParameters()
    {
        constexpr float butterworthQ = 0.70710677f, dampedAboveHz = 5000, shortestLateLine = 10;
        stale = false;

        lowCutTarget = designBiquad (highPass, cyclesOf (lowCutHzAt (paramValue (lowCut))), butterworthQ, 0.0f, true);
        highCutTarget = designBiquad (lowPass, cyclesOf (highCutHzAt (paramValue (highCut))), butterworthQ, 0.0f, true);

        Taps next { framesIn (preDelayMsAt (paramValue (preDelay))) };

        float const diffusionMs = mix (10, longestDiffusion, paramValue (size));
        float const decibelsPerMs = -0.06f / decaySecondsAt (paramValue (decayTime));
        float const replayed = followLateLines (mix (65, longestLateLine, paramValue (density)));
        float energyKept = 0;

        for (size_t i = 0; i < numLines; ++i)
        {
            float const ms = mix (shortestLateLine, lateMs, spread[i]), loss = decibelsPerMs * ms;
            next.diffusion[i] = framesIn (diffusionMs * spread[i]);
            next.late[i] = framesIn (ms);
            decay.design (i, loss + replayed, loss * (4 * paramValue (damping) + 1) + replayed,
                          cyclesOf (dampedAboveHz));
            energyKept += decibelsToRatio (2 * loss);
        }

        levelledInputGain = std::sqrt (numLines / energyKept - 1); // the tail is as loud at every decay time
        taps.set (next);
    }

    /** Lines that grow play once more what they have played before. An LFO on "Density" would add to the sound each
        time: so lines that grow soon after they were cut lose as much as keeps the energy in them. Answers how much, in
        dB. */
    float followLateLines (float ms)
    {
        if (ms < std::exchange (lateMs, ms))
            sinceCutMs = 0;

        filledMs = sinceCutMs < longestLateLine ? std::min (filledMs, ms) : ms;
        return gainToDecibels (filledMs / ms) / 2;
    }

    void follow (float share)
    {
        approach (lowCutFilter.c, lowCutTarget, share);
        approach (highCutFilter.c, highCutTarget, share);
        approach (decayFilters.b0, decay.b0, share);
        approach (decayFilters.b1, decay.b1, share);
        approach (decayFilters.a1, decay.a1, share);
        approach (networkInputGain, levelledInputGain, share);
    }

    template <class Tapped>
    Stereo tick (float x, Tapped& tapped)
    {
        constexpr float earlyGain = 0.17782794f, lateGain = 0.25118864f; // -15 and -12 dB

        preDelayLine.write (highCutFilter.process (lowCutFilter.process (Quad { x }))[0]);
        tapped.nextFrame();
        earlyLine.write (tapped ([&] (Taps const& t) { return preDelayLine.within (t.preDelay); }));
        Lines early;

#pragma GCC unroll 8
        for (size_t i = 0; i < numLines; ++i)
            early[i] = earlyLine.within (earlyTaps[i]);

        Lines const diffused = diffuser.process (
            hadamard (early), tapped, [](Taps const& t) -> auto& { return t.diffusion; });
        Lines const y = early * earlyGain + (diffused + late) * lateGain;

        // What the lines hold has had its loss. Behind them, a longer decay would end it at once, and they would burst.
        late = network.process (
            decayFilters.process (hadamard (diffused * networkInputGain + late)), tapped,
            [](Taps const& t) -> auto& { return t.late; });

        return { y[0] + y[3] + y[5] + y[6], y[1] + y[2] + y[4] + y[7] };
    }

    float lateMs = 0, filledMs = 0; // the longest late line, and how much of it was not heard yet
    float sinceCutMs = 0;           // it was longer before
    float rate = 0, networkInputGain = 1, levelledInputGain = 1;
    bool stale = true;
    Biquad<float, Quad> lowCutFilter, highCutFilter;       // one lane; a register takes less time than a number
    BiquadCoefficients<float> lowCutTarget, highCutTarget; // towards which the filters are on their way
    DelayLine preDelayLine, earlyLine;
    std::array<int, numLines> earlyTaps {};
    DelayBank diffuser, network;
    Crossfade<Taps> taps;
    DecayFilters decayFilters, decay; // the second likewise
    Strides strides;
    Lines late; // what the network gave in the frame before
};

Ostrak::IVoiceManager* WendleReverbEffect::createVoiceManager() { return makeVoices<Voice> (this); }

} // namespace

VtoEffect* newWendleReverb (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new WendleReverbEffect (instrument, name, info);
}

} // namespace Vto
