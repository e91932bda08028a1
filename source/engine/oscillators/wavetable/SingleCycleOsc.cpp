// The additive oscillator: one cycle of 128 harmonics, with phase feedback and up to four copies in unison.

#include "engine/dsp/Transitions.h"
#include "engine/dsp/WholeNumbers.h"
#include "engine/oscillators/MonoVoice.h"
#include "engine/oscillators/wavetable/HarmonicOsc.h"

namespace Vto
{
namespace
{
constexpr size_t numLanes = 4;

enum Interpolation : int64_t
{
    truncated,
    linear,
    cubic,
    fifthOrder
};

struct UnisonMode
{
    char const* text; // how many lanes sound two octaves down, one down, and at pitch
    float ratios[numLanes];
};

constexpr UnisonMode unisonModes[] { { "-.-.4", { 1, 1, 1, 1 } },
                                     { "-.1.3", { 1, 1, 1, 0.5f } },
                                     { "-.2.2", { 1, 1, 0.5f, 0.5f } },
                                     { "1.1.2", { 1, 1, 0.5f, 0.25f } } };

UnisonMode const& unisonModeAt (float v) { return unisonModes[std::clamp (wholeNumber (v * 3), 0, 3)]; }

template <Interpolation interpolation>
float readTable (Wavetable const& y, float position)
{
    auto const i = (int) position;
    [[maybe_unused]] float const t = position - (float) i;

    if constexpr (interpolation == truncated)
    {
        return y[i];
    }
    else if constexpr (interpolation == linear)
    {
        return y.linearAt (i, t);
    }
    else if constexpr (interpolation == cubic)
    {
        float const a = y[i + 2] - y[i + 1] - y[i - 1] + y[i];
        return ((a * t + (y[i - 1] - y[i] - a)) * t + (y[i + 1] - y[i - 1])) * t + y[i];
    }
    else // a spline through six points
    {
        float const x0 = y[i - 2], x1 = y[i - 1], x2 = y[i], x3 = y[i + 1], x4 = y[i + 2], x5 = y[i + 3];
        float const c1 = (x3 - x1) * 16 + (x0 - x4) * 2;
        float const c2 = (x3 + x1) * 16 - x0 - 30 * x2 - x4;
        float const c3 = 66 * x3 - 70 * x2 - 33 * x4 + 39 * x1 + 7 * x5 - 9 * x0;
        float const c4 = 126 * x2 - 124 * x3 + 61 * x4 - 64 * x1 - 12 * x5 + 13 * x0;
        float const c5 = 50 * (x3 - x2) + 25 * (x1 - x4) + 5 * (x5 - x0);
        return x2 + t * (1.0f / 24) * (c1 + t * (c2 + t * (c3 + t * (c4 + t * c5))));
    }
}

double wrappedOnce (double cycles) { return cycles < 0 ? cycles + 1 : cycles >= 1 ? cycles - 1 : cycles; }

struct SingleCycleSettings : Settings
{
    float phaseDezipperTime = 20; // ms
    int64_t interpolationMode = linear, tablesPerOctave = 5;
    bool fixedTableSize = true, bandLimited = false, unison = false;
    bool removeRipples = false, removeDC = true; // only saved: tables are always built this way

    SingleCycleSettings()
    {
        add ("phaseDezipperTime", phaseDezipperTime);
        add ("interpolationMode", interpolationMode);
        add ("tablesPerOctave", tablesPerOctave);
        add ("fixedTableSize", fixedTableSize);
        add ("aa", bandLimited);
        add ("hu", unison);
        add ("rr", removeRipples);
        add ("dc", removeDC);
    }

    void afterReading (picojson::value const& json) override
    {
        if (! json.contains ("interpolationMode") && Ostrak::getMemberOr (json, "highQuality", false))
            interpolationMode = fifthOrder;

        interpolationMode = std::clamp<int64_t> (interpolationMode, truncated, fifthOrder);
    }
};

class SingleCycleOsc : public HarmonicOsc
{
public:
    enum
    {
        sub = firstOwnParameter,
        phase,
        feedback,
        unisonMode,
        unisonDetune,
        randomPhase
    };

    SingleCycleOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : HarmonicOsc (instrument, name, info)
    {
        useSettings (settings);
        addParameter (sub, "Sub", 0, choiceText ({ "0", "-1", "-2", "-3" }));
        addParameter (phase, "Phase");
        addParameter (feedback, "Feedback");
        addParameter (unisonMode, "Unison mode", 0, [] (float v) { return unisonModeAt (v).text; });
        addParameter (unisonDetune, "Unison detune");
        addParameter (randomPhase, "Random Phase", 0, Ostrak::formatOnOff);
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        if (! VtoOsc::setProgramState (in, full))
            return false;

        auto fresh = newDefinition();
        fresh->loadHarmonics (in, false);
        fresh->setTableOptions (WavetableDefinition::tablesPerOctaveAt (settings.tablesPerOctave),
                                settings.fixedTableSize, false, true);
        fresh->setBandLimited (settings.bandLimited, true);
        publish (std::move (fresh));
        return true;
    }

    int getNumModes() override { return 3; }
    std::string getModeName (int index) override { return index == 1 ? "Sync" : index == 2 ? "Clip" : "Pwm"; }
    void selectMode (int index) override { selectedMode = index < getNumModes() ? index : selectedMode; }
    int getSelectedMode() override { return selectedMode; }

    struct Voice : MonoVoice
    {
        explicit Voice (SingleCycleOsc* o) : MonoVoice (o), owner (*o) {}

        void handleParameterChange (int index, float value) override
        {
            if (index < sub)
                OscVoice::handleParameterChange (index, value);
            else if (index == phase)
                phaseOffset.setTarget (value);
            else if (index == feedback)
                depthGlide.set (value * value * 0.5f);
            else if (index == sub || index == unisonMode || index == unisonDetune)
                pitchDirty = true;
        }

        void clearState() override
        {
            phaseOffset.setTime (owner.settings.phaseDezipperTime, owner.getSampleRate());
            phaseOffset.snap();
            depthGlide.settle();
        }

        void updateFrequency (float keyNote) override
        {
            float const cycles = noteFrequency (keyNote) * subOctave (paramValue (sub)) * owner.getInverseSampleRate();

            // One pair of lanes spreads evenly with the knob, to 9 cents; the other by its square, to 27.
            float const x = paramValue (unisonDetune) * 0.25f;
            float const near = 1 + 0.01991221f * x, far = 1 + 0.06216538f * x * x * 4;
            float const detune[] { near, 1 / near, far, 1 / far };
            auto const& mode = unisonModeAt (paramValue (unisonMode));

            for (size_t k = 0; k < numLanes; ++k)
                lanes[k].increment = mode.ratios[k] * detune[k] * (double) std::fmin (cycles, 0.5f);
        }

        void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override
        {
            OscVoice::noteOn (channel, key, velocity);

            for (auto& lane : lanes)
            {
                lane.phase = owner.getParameter (randomPhase) != 0 ? randomUnipolar() : 0;
                lane.output = 0;
            }
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            static constexpr decltype (&Voice::render<linear, 1>) kernels[][2] {
                { &Voice::render<truncated, 1>, &Voice::render<truncated, numLanes> },
                { &Voice::render<linear, 1>, &Voice::render<linear, numLanes> },
                { &Voice::render<cubic, 1>, &Voice::render<cubic, numLanes> },
                { &Voice::render<fifthOrder, 1>, &Voice::render<fifthOrder, numLanes> }
            };

            auto const definition = owner.definition.read();
            auto const* table = definition->tableForKey (key);
            auto const kernel = kernels[owner.settings.interpolationMode][owner.settings.unison];

            if (table != nullptr)
                depthGlide.duringPiece (offset, frames,
                                        [&] (float depth, int from, int count)
                                        { (this->*kernel) (*table, out, from, count, depth); });

            return table != nullptr;
        }

        template <Interpolation interpolation, size_t numSounding>
        void render (Wavetable const& table, float** out, int offset, int frames, float depth)
        {
            auto const length = (double) table.length();
            Smoother::Block glidingOffset (phaseOffset);
            auto running = lanes; // a local copy stays in registers

            auto const next = [&]
            {
                float const shift = glidingOffset.next();
                float sum = 0;

                for (size_t k = 0; k < numSounding; ++k)
                {
                    auto& lane = running[k];
                    lane.phase += lane.increment;
                    double const position = wrappedOnce (shift + depth * lane.output + lane.phase);
                    lane.phase = wrappedOnce (lane.phase);
                    sum += lane.output = readTable<interpolation> (table, (float) (position * length));
                }

                if (fadeInRamp.remaining > 0)
                {
                    sum *= fadeInRamp.value;
                    fadeInRamp.next();
                }

                return sum / numSounding;
            };

            addSamples (out, offset, frames, next);

            lanes = running;
        }

        // In cycles, not samples: a legato note or a new definition may bring a table of another length.
        struct Lane
        {
            double phase = 0, increment = 0;
            float output = 0;
        };

        SingleCycleOsc& owner;
        std::array<Lane, numLanes> lanes;
        Smoother phaseOffset;
        Gliding<float> depthGlide; // of the feedback
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    SingleCycleSettings settings;
    int selectedMode = 0;
};
} // namespace

VtoOsc* newSingleCycleOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SingleCycleOsc (instrument, name, info);
}
} // namespace Vto
