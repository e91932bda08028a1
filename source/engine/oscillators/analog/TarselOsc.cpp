// Four oscillators side by side, each with one of six waves whose jumps and corners are smoothed by polynomials
// (PolyBLEP and PolyBLAMP).

#include "engine/dsp/Quad.h"
#include "engine/dsp/Transitions.h"
#include "engine/dsp/VoiceState.h"
#include "engine/oscillators/DrawnWaves.h"
#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
constexpr int numLanes = 4;

enum Waveform
{
    triangleWave,
    fatTriangleWave,
    halfTriangleSawWave,
    rampWave,
    sawWave,
    pulseWave,
    numWaveforms
};

/** Plays a QuadOscillator for one block. Every waveform is a mix of four, so no lane needs a branch. */
class LaneMixer
{
public:
    LaneMixer (QuadOscillator const& lanes, Quad increments, Quad levels, Quad phaseShift)
        : step (atMost (0.5f, increments)), inverseStep (1 / step)
    {
        for (int lane = 0; lane < numLanes; ++lane)
        {
            auto const level = [&] (Waveform wave) { return lanes.waveform[lane] == wave ? levels[lane] : 0; };
            float const half = level (halfTriangleSawWave);

            phase[lane] = lanes.phase[lane];
            width[lane] = lanes.width[lane];
            triangleGain[lane] = level (triangleWave);
            fatGain[lane] = level (fatTriangleWave) + half * width[lane];
            rampGain[lane] = level (rampWave) - level (sawWave) + half * (1 - width[lane]);
            pulseGain[lane] = level (pulseWave);
        }

        phase += phaseShift;
        phase = wrapped (phase < 0 ? phase + 1 : phase);
    }

    float next()
    {
        Edge const start = edgeAt (phase), middle = edgeAt (wrapped (phase + 0.5f));
        Edge const fall = edgeAt (wrapped (1 + phase - width));

        Quad const line = 2 * phase - 1, one { 1, 1, 1, 1 };
        Quad const triangle = 2 * (line < 0 ? -line : line) - 1 + step * (4.0f / 3) * (middle.corner - start.corner);
        Quad const fat = triangle + (line < 0 ? 0.3f * one : -0.2f * one) * (triangle * triangle - 1);
        Quad const pulse = (phase < width ? one : -one) + start.jump - fall.jump;

        phase = wrapped (phase + step);
        return sumOf (triangle * triangleGain + fat * fatGain + (line - start.jump) * rampGain + pulse * pulseGain);
    }

    Quad phase {}; // 0 to 1

private:
    /** What smooths a jump or a corner at phase 0, within a sample of it. */
    struct Edge
    {
        Quad jump, corner;
    };

    Edge edgeAt (Quad x) const
    {
        Quad const after = atLeast (0, 1 - x * inverseStep), before = atLeast (0, 1 - (1 - x) * inverseStep);
        return { before * before - after * after, before * before * before + after * after * after };
    }

    static Quad wrapped (Quad x) { return x >= 1 ? x - 1 : x; }

    Quad step, inverseStep, width {}, triangleGain {}, fatGain {}, rampGain {}, pulseGain {};
};

class TarselOsc : public VtoOsc, public DrawnWaves
{
public:
    enum
    {
        firstShape = firstOwnParameter,
        firstLevel = firstShape + numLanes,
        firstTranspose = firstLevel + numLanes,
        firstFine = firstTranspose + numLanes,
        firstPulseWidth = firstFine + numLanes,
        firstPhase = firstPulseWidth + numLanes
    };

    TarselOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info), DrawnWaves (*this, numLanes)
    {
        addLanes (firstShape, "Shape", 0,
                  choiceText ({ "Triangle", "Fat Triangle", "Half Tri/Saw", "Ramp", "Saw", "Pulse" }));
        addLanes (firstLevel, "Level", 0);
        addLanes (firstTranspose, "Transpose", 0.5f, [] (float v) { return std::to_string (wholeSemitonesAt (v)); });
        addLanes (firstFine, "Fine", 0.5f, [] (float v) { return std::to_string ((int) (200 * v) - 100); });
        addLanes (firstPulseWidth, "PW", 0.5f);
        addLanes (firstPhase, "Phase", 0.5f);

        parameters[firstShape + 2].name = "Shap3"; // spelt as panels and hosts know it
        parameters[firstLevel].defaultValue = 1;
    }

    static float widthAt (float v) { return mix (0.05f, 0.95f, v); }

    void drawWave (int lane, std::vector<float>& points, int numCycles) override
    {
        QuadOscillator lanes;
        lanes.setWaveform (0, choose (getParameter (firstShape + lane), numWaveforms));
        lanes.width[0] = widthAt (getParameter (firstPulseWidth + lane));

        LaneMixer first (lanes, Quad {} + phasePerPoint (points, numCycles), Quad { 1 },
                         Quad { getParameter (firstPhase + lane) });
        trace (points, [&] { return first.next(); });
    }

    struct Voice : MonoVoice
    {
        using MonoVoice::MonoVoice;

        void handleParameterChange (int index, float value) override
        {
            if (index < firstShape)
                return OscVoice::handleParameterChange (index, value);

            int const lane = (index - firstShape) % numLanes, group = index - lane;

            if (group == firstShape)
            {
                lanes.setWaveform (lane, choose (value, numWaveforms));
            }
            else if (group == firstLevel)
            {
                strides.start();
            }
            else if (group == firstTranspose || group == firstFine)
            {
                float const semitones = (float) wholeSemitonesAt (paramValue (firstTranspose + lane))
                                        + (2 * paramValue (firstFine + lane) - 1);
                ratios[lane] = Ostrak::defaultTuningScale().getIntervalRatio (semitones);
                pitchDirty = true;
            }
        }

        void start() override
        {
            lanes = {};
            lastPhases = Quad {};
            OscVoice::start();
        }

        void clearState() override
        {
            followLevels (1);
            strides.end();
        }

        void followLevels (float share) { approach (levels, valuesFrom (firstLevel), share); }

        void updateFrequency (float keyNote) override { increments = ratios * cyclesPerSample (keyNote); }

        bool process (float**, float** out, int offset, int frames) override
        {
            for (int lane = 0; lane < numLanes; ++lane)
                lanes.width[lane] = widthAt (paramValue (firstPulseWidth + lane));

            strides.duringPiece (
                offset, frames, [this] (float share) { followLevels (share); },
                [&] (int from, int count) { render (out, from, count); });
            return true;
        }

        void render (float** out, int offset, int frames)
        {
            Quad const phases = valuesFrom (firstPhase);
            LaneMixer mixer (lanes, increments, levels, phases - std::exchange (lastPhases, phases));
            addWave (out, offset, frames, mixer);

            for (int lane = 0; lane < numLanes; ++lane)
                lanes.phase[lane] = mixer.phase[lane];
        }

        Quad valuesFrom (int first)
        {
            return Quad { paramValue (first), paramValue (first + 1), paramValue (first + 2), paramValue (first + 3) };
        }

        QuadOscillator lanes;
        Quad ratios {}, increments {}, lastPhases {};
        Quad levels {}; // on their way to what the knobs say
        Strides strides;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    void addLanes (int first, std::string const& name, float initial,
                   std::function<std::string (float)> const& text = {})
    {
        for (int lane = 0; lane < numLanes; ++lane)
        {
            auto& row = addParameter (first + lane, name + std::to_string (lane + 1), initial, text);
            row.bipolar = first == firstTranspose || first == firstFine;
            row.drawn = first == firstShape || first >= firstPulseWidth;
        }
    }
};
} // namespace

VtoOsc* newTarselOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new TarselOsc (instrument, name, info);
}
} // namespace Vto
