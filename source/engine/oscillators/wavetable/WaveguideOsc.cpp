// A string: two delay lines of half a period each in a damped loop, struck by a few cycles of the drawn wave.

#include "engine/dsp/DelayLine.h"
#include "engine/dsp/OnePole.h"
#include "engine/dsp/Shapers.h"
#include "engine/oscillators/MonoVoice.h"
#include "engine/oscillators/wavetable/HarmonicOsc.h"

namespace Vto
{
namespace
{
constexpr float lineSeconds = 3, pitchGlideMs = 200, outputGain = 4;

/** One period at full strength, and three more that die away. */
class Burst
{
public:
    void start (float cycles)
    {
        auto const period = (int64_t) (1 / cycles);
        remaining = 4 * period;
        decaying = 3 * period + 1; // from the first period's last sample on
        amplitude = 0.25f;
        phase = 0;
    }

    float next (Wavetable const& wave, float cycles)
    {
        if (remaining == 0)
            return 0;

        phase += cycles;
        phase -= phase >= 1 ? 1 : 0;

        double const position = phase * (double) wave.length();
        float const y = wave.linearAt ((int) position, (float) (position - (int) position)) * amplitude;
        amplitude *= remaining-- <= decaying ? 0.99f : 1;
        return y;
    }

private:
    int64_t remaining = 0, decaying = 0; // samples
    double phase = 0;
    float amplitude = 0;
};

/** One round takes a cycle, of which a sample goes by between the lines, and a part in the damping filter. */
struct String
{
    void silence()
    {
        outward.clear();
        back.clear();
        returned = dcBlocker.lastIn = dcBlocker.lastOut = 0;
    }

    /** At each control tick, since the pitch may glide. */
    void tune (float cycles, int glideFrames)
    {
        std::array const now { cycles, damping.g, coupling * feedback };

        if (std::exchange (tunedFor, now) != now)
            lag.start (lagAt (std::min (cycles, 0.499f)), glideFrames);
    }

    /** In samples, for the next frame. */
    double halfPeriod (float cycles) { return 0.5 * ((1 - lag.next()) / cycles - 1); }

    float next (float excitation, double halfPeriod)
    {
        outward.write (softClip (excitation + feedback * returned));
        float const atBridge = outward.read (halfPeriod);
        back.write (damping.lowPass (coupling * atBridge));
        returned = back.read (halfPeriod);
        return dcBlocker.process (atBridge);
    }

    // In cycles. The faster a wave dies away, the further the filter holds it back, so the one is told by the other.
    float lagAt (double cycles) const
    {
        constexpr double fullTurn = 2 * piAs<double>;
        double const gain = coupling * feedback;
        double decay = 0, lag = 0; // for each sample; in cycles

        for (int pass = 0; pass < 4; ++pass)
        {
            auto const turn = std::polar (std::exp (-decay), fullTurn * cycles);
            auto const response = 1.0 / (1.0 + (turn - 1.0) / (turn + 1.0) / (double) damping.g);
            lag = -std::arg (response) / fullTurn;
            decay = std::clamp (-std::log (gain * std::abs (response)) * cycles / (1 - lag), 0.0, 0.5 * damping.g);
        }

        return (float) lag;
    }

    DelayLine outward, back;
    OnePole<float> damping;
    DcBlocker<float> dcBlocker;
    LinearRamp lag; // of the damping filter
    std::array<float, 3> tunedFor {};
    float feedback = 1, coupling = 1, returned = 0;
};

class WaveguideOsc : public HarmonicOsc
{
public:
    enum
    {
        damping = firstOwnParameter,
        feedback,
        coupling,
        firstUnused,
        trigger = firstUnused + 4 // saved like the unused ones, and as silent
    };

    WaveguideOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : HarmonicOsc (instrument, name, info)
    {
        addParameter (damping, "Damping", 1);
        addParameter (feedback, "Feedback");
        addParameter (coupling, "Coupling", 0.95f);

        for (int index = firstUnused; index < trigger; ++index)
            addParameter (index, "Unused");

        addParameter (trigger, "Trigger");
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        auto fresh = copyOfDefinition();
        fresh->loadHarmonics (in, true);
        publish (std::move (fresh));
        return VtoOsc::setProgramState (in, full);
    }

    struct Voice : MonoVoice
    {
        explicit Voice (WaveguideOsc* o) : MonoVoice (o), owner (*o) {}

        void prepare() override
        {
            for (auto* line : { &string.outward, &string.back })
                if (auto const length = (int) (lineSeconds * owner.getSampleRate()) + 1; length != line->size())
                    line->resize (length);
        }

        void handleParameterChange (int index, float value) override
        {
            if (index < damping)
                OscVoice::handleParameterChange (index, value);
            else if (index == damping)
                string.damping.setCutoff (mix (10, 8000, value) * owner.getInverseSampleRate());
            else if (index == feedback)
                string.feedback = mix (1, 1.25f, value);
            else if (index == coupling)
                string.coupling = mix (0.9f, 1, value);
        }

        void start() override
        {
            string.silence();
            burst = {};
            OscVoice::start();
        }

        // A string that rings goes on ringing, and keeps its pitch.
        void clearState() override
        {
            string.damping.clear();
            string.dcBlocker = {};
            string.dcBlocker.setCutoff (20, owner.getSampleRate());
            frequency.setTime (pitchGlideMs, owner.getSampleRate());
            pitchDirty = true;
        }

        void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override
        {
            OscVoice::noteOn (channel, key, velocity);
            string.silence();
            struck = true;
        }

        void controlTick() override
        {
            OscVoice::controlTick();
            hasTicked = true;
        }

        void updateFrequency (float keyNote) override
        {
            constexpr float lowest = 1e-9f, highest = 1e3f; // anything finite that can be divided by
            frequency.setTarget (
                std::fmax (lowest, std::fmin (noteFrequency (keyNote) * owner.getInverseSampleRate(), highest)));
        }

        bool process (float**, float** out, int offset, int frames) override
        {
            auto const definition = owner.definition.read();
            auto const* wave = definition->tableForKey (0);

            if (wave == nullptr)
                return false;

            float const burstCycles = std::min (frequency.target, 0.5f);

            bool const starts = burstCycles > 0 && std::exchange (struck, false);
            bool const ticked = std::exchange (hasTicked, false);

            if (starts)
            {
                burst.start (burstCycles);
                frequency.snap();
            }

            if (starts || ticked)
                string.tune (frequency.target + frequency.rest, starts ? 0 : owner.getControlRate());

            float const gain = outputGain / string.feedback;
            auto const play = [&] (auto nextHalfPeriod)
            {
                addSamples (out, offset, frames,
                            [&] { return string.next (burst.next (*wave, burstCycles), nextHalfPeriod()) * gain; });
            };

            if (frequency.settled && string.lag.remaining == 0)
            {
                play ([steady = string.halfPeriod (frequency.target)] { return steady; });
            }
            else
            {
                Smoother::Block cycles (frequency);
                play ([&] { return string.halfPeriod (cycles.next()); });
            }

            return true;
        }

        WaveguideOsc& owner;
        String string;
        Burst burst;
        Smoother frequency; // cycles per sample
        bool struck = false, hasTicked = false;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};
} // namespace

VtoOsc* newWaveguideOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new WaveguideOsc (instrument, name, info);
}
} // namespace Vto
