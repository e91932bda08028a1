// Four oscillators side by side, each with one of six waves whose jumps and corners are smoothed by polynomials
// (PolyBLEP and PolyBLAMP).

#include "engine/dsp/Quad.h"
#include "engine/dsp/VoiceState.h"
#include "engine/oscillators/DrawnWaves.h"
#include "engine/oscillators/MonoVoice.h"

namespace Vto
{
namespace
{
constexpr int numLanes = 4;

// The order is that of the texts given to choiceText() and of what choose() picks from the Shape
// value, so a new wave needs the same place in both, ahead of numWaveforms.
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

/** Every waveform is a mix of four, so that no lane needs a branch and one can go over to another. */
struct Mix
{
    Quad width {}, triangle {}, fat {}, ramp {}, pulse {};

    Mix() = default;

    // Saw is the ramp with its sign turned. Half Tri/Saw splits its level by the width: level 0.8
    // at width 0.25 gives 0.2 of the fat triangle and 0.6 of the ramp. Waves that a lane has not
    // chosen get 0.
    Mix (QuadOscillator const& lanes, Quad levels)
    {
        for (int lane = 0; lane < numLanes; ++lane)
        {
            auto const level = [&] (Waveform wave) { return lanes.waveform[lane] == wave ? levels[lane] : 0; };
            float const half = level (halfTriangleSawWave);

            width[lane] = lanes.width[lane];
            triangle[lane] = level (triangleWave);
            fat[lane] = level (fatTriangleWave) + half * width[lane];
            ramp[lane] = level (rampWave) - level (sawWave) + half * (1 - width[lane]);
            pulse[lane] = level (pulseWave);
        }
    }

    // Hands change() each member along with its namesake in the other mix. process() uses it to
    // turn a target into a step per sample, then to add that step; a member left off the list
    // would not glide.
    template <class F>
    void combine (Mix const& other, F change)
    {
        for (auto part : { &Mix::width, &Mix::triangle, &Mix::fat, &Mix::ramp, &Mix::pulse })
            change (this->*part, other.*part);
    }
};

class LaneMixer
{
public:
    Mix mix;
    Quad phase {}; // 0 to 1

    // With a step of at most half a cycle, the smoothing after one edge ends before that of the
    // next begins, and phase + step stays within the single cycle that wrapped() can take off.
    LaneMixer (QuadOscillator const& lanes, Quad increments, Mix const& mix)
        : mix (mix), step (atMost (0.5f, increments)), inverseStep (1 / step)
    {
        for (int lane = 0; lane < numLanes; ++lane)
            phase[lane] = lanes.phase[lane];
    }

    // Takes from -1 to 1 cycles. From phase 0.2, a turn of -0.5 gives -0.3 and then 0.7. The wrap
    // matters after the addition too, as a tiny negative phase plus 1 rounds to 1.
    void turn (Quad cycles)
    {
        phase += cycles;
        phase = wrapped (phase < 0 ? phase + 1 : phase);
    }

    float next()
    {
        Edge const start = edgeAt (phase), middle = edgeAt (wrapped (phase + 0.5f));
        // The distance past the point where the pulse falls. At width 0.25, phase 0.3 gives 0.05,
        // and phase 0.1 gives 0.85, which is 0.15 short of the fall.
        Edge const fall = edgeAt (wrapped (1 + phase - mix.width));

        Quad const line = 2 * phase - 1, one { 1, 1, 1, 1 };
        // The peak is at phase 0 and the trough at 0.5. The slope turns by 8 per cycle at either,
        // or 8 * step per sample, and a sixth of that rounds the corner: at step 0.03 the peak
        // comes down from 1 to 0.96.
        Quad const triangle = 2 * (line < 0 ? -line : line) - 1 + step * (4.0f / 3) * (middle.corner - start.corner);
        // The square less 1 is 0 at the tips and -1 half way between them, so the tips stay put
        // while the falling half sags by up to 0.3 and the rising half bulges by up to 0.2.
        Quad const fat = triangle + (line < 0 ? 0.3f * one : -0.2f * one) * (triangle * triangle - 1);
        // Just before phase 0 start.jump nears 1 and lifts the -1 to 0; just after, it is -1 and
        // pulls the 1 down to 0. The fall mirrors this, hence its minus sign.
        Quad const pulse = (phase < mix.width ? one : -one) + start.jump - fall.jump;

        phase = wrapped (phase + step);
        return sumOf (triangle * mix.triangle + fat * mix.fat + (line - start.jump) * mix.ramp + pulse * mix.pulse);
    }

private:
    /** What smooths a jump or a corner at phase 0, within a sample of it. */
    struct Edge
    {
        Quad jump, corner;
    };

    // x is the distance past the edge, so values near 1 lie just before the next one. With step
    // 0.1, x = 0.05 gives jump -0.25 and corner 0.125, and x = 0.95 gives jump 0.25 and the same
    // corner. A step or more away, both are 0.
    Edge edgeAt (Quad x) const
    {
        Quad const after = atLeast (0, 1 - x * inverseStep), before = atLeast (0, 1 - (1 - x) * inverseStep);
        return { before * before - after * after, before * before * before + after * after * after };
    }

    static Quad wrapped (Quad x) { return x >= 1 ? x - 1 : x; }

    Quad step, inverseStep;
};

class TarselOsc : public VtoOsc, public DrawnWaves
{
public:
    // Each group holds one parameter per lane, in lane order; handleParameterChange() relies on
    // this to find lane and group by a remainder.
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
        // addLanes() has set all four levels to 0, so by default the first lane sounds alone.
        parameters[firstLevel].defaultValue = 1;
    }

    // Even at the ends of the knob a pulse keeps both of its levels.
    static float widthAt (float v) { return mix (0.05f, 0.95f, v); }

    void drawWave (int lane, std::vector<float>& points, int numCycles) override
    {
        QuadOscillator lanes;
        lanes.setWaveform (0, choose (getParameter (firstShape + lane), numWaveforms));
        lanes.width[0] = widthAt (getParameter (firstPulseWidth + lane));

        // Lane 0 stands in for the lane asked for, and the others have level 0. They still get the
        // same increment, as a step of 0 would make inverseStep infinite.
        LaneMixer first (lanes, Quad {} + phasePerPoint (points, numCycles), { lanes, Quad { 1 } });
        first.turn (Quad { getParameter (firstPhase + lane) });
        trace (points, [&] { return first.next(); });
    }

    struct Voice : MonoVoice
    {
        using MonoVoice::MonoVoice;

        void handleParameterChange (int index, float value) override
        {
            if (index < firstShape)
                return OscVoice::handleParameterChange (index, value);

            // For firstShape + 6 the lane is 2 and the group firstShape + 4, which is firstLevel.
            int const lane = (index - firstShape) % numLanes, group = index - lane;

            if (group == firstShape)
            {
                // If setWaveform() shifts the phase, the shift is taken back here and spread over
                // the glide instead, so the wave does not jump.
                float const before = lanes.phase[lane];
                lanes.setWaveform (lane, choose (value, numWaveforms));
                glide (lane, lanes.phase[lane] - before);
                lanes.phase[lane] = before;
            }
            else if (group == firstLevel || group == firstPulseWidth)
            {
                glide (lane, 0);
            }
            else if (group == firstPhase)
            {
                // Only the difference from the last knob value is turned, since the running phase
                // already contains that one.
                glide (lane, value - phases[lane]);
                phases[lane] = value;
            }
            else if (group == firstTranspose || group == firstFine)
            {
                // Either knob may have moved, so both are read. Fine reaches one semitone each
                // way: 0.75 adds half a semitone.
                float const semitones = (float) wholeSemitonesAt (paramValue (firstTranspose + lane))
                                        + (2 * paramValue (firstFine + lane) - 1);
                ratios[lane] = Ostrak::defaultTuningScale().getIntervalRatio (semitones);
                pitchDirty = true;
            }
        }

        void start() override
        {
            // These resets come first, so that they cannot wipe what OscVoice::start() sets. With
            // phases at 0, the first Phase value to arrive counts in full.
            lanes = {};
            phases = turnToGo = Quad {};
            OscVoice::start();
        }

        void clearState() override
        {
            mix = wantedMix();
            framesToGo = 0;
            isHeard = false;
        }

        /** Until the next control tick, its phase and all else that the knobs say of a lane are on their way. The phase
            takes the shorter one: an LFO's saw that leaps by a whole cycle leaves it where it is. */
        void glide (int lane, float cycles)
        {
            // The remainder lies within half a cycle: 0.4 still to go plus 0.3 more becomes -0.3.
            // The countdown is common to the lanes, so what the others have left is spread anew as
            // well.
            turnToGo[lane] = std::remainder (turnToGo[lane] + cycles, 1.0f);
            framesToGo = plugin->getControlRate();
        }

        // Also writes the widths into lanes, because the Mix constructor reads them there.
        Mix wantedMix()
        {
            for (int lane = 0; lane < numLanes; ++lane)
                lanes.width[lane] = widthAt (paramValue (firstPulseWidth + lane));

            return { lanes, Quad { paramValue (firstLevel), paramValue (firstLevel + 1), paramValue (firstLevel + 2),
                                   paramValue (firstLevel + 3) } };
        }

        void keep (LaneMixer const& mixer)
        {
            mix = mixer.mix;

            for (int lane = 0; lane < numLanes; ++lane)
                lanes.phase[lane] = mixer.phase[lane];
        }

        void updateFrequency (float keyNote) override { increments = ratios * cyclesPerSample (keyNote); }

        bool process (float**, float** out, int offset, int frames) override
        {
            LaneMixer mixer (lanes, increments, mix);

            if (! std::exchange (isHeard, true)) // only its levels glide from where the note has begun
            {
                // The whole turn is taken at once, before the first sample, and nothing of it is
                // left for the glide below.
                mixer.turn (std::exchange (turnToGo, Quad {}));
                mixer.mix.width = wantedMix().width;
            }

            if (int const moving = std::min (frames, framesToGo); moving > 0)
            {
                Mix const wanted = wantedMix();
                Mix step = wanted;
                // A share of all that is left, not of this block, so that a glide over several
                // blocks keeps its pace: 64 frames to go move by 1/64, and after 16 of them the
                // rest moves by 1/48 of what remains.
                float const share = 1 / (float) framesToGo;
                Quad const turn = turnToGo * share;
                step.combine (mix, [=] (Quad& way, Quad now) { way = (way - now) * share; });

                addWave (out, offset, moving, mixer,
                         [=] (LaneMixer& copy)
                         {
                             copy.turn (turn);
                             copy.mix.combine (step, [] (Quad& now, Quad more) { now += more; });
                             return copy.next();
                         });
                offset += moving;
                frames -= moving;
                framesToGo -= moving;
                turnToGo -= turn * (float) moving;

                // Lands exactly on the target, without the rounding that the many small additions
                // leave behind.
                if (framesToGo == 0)
                    mixer.mix = wanted;
            }

            addWave (out, offset, frames, mixer);
            keep (mixer);
            return true;
        }

        QuadOscillator lanes;
        Mix mix;
        // phases holds the last values of the Phase knobs; the running phases are in lanes.
        Quad ratios {}, increments {}, phases {};
        Quad turnToGo {}; // cycles
        int framesToGo = 0;
        bool isHeard = false;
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
            // These are the groups that drawWave() reads. A group added after firstPhase would
            // count as drawn too.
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
