// "lLFX": the LFO with two random waves, a bent phase, a fade-in, and restarts by notes.
#include "engine/modulators/lfo/LfoShapes.h"

namespace Vto
{
namespace
{

struct ExtendedLfo : LfoPhase
{
    /** Above 0.5 the phase lingers at the start of the cycle, below it at the end. */
    void setCurve (float v)
    {
        constexpr float steepest = 30, leastBend = 0.01f;

        float const c = 2 * v - 1;
        exponent = steepest * c * c * c;
        rise = std::exp2 ((float) exponent) - 1;

        if (std::abs (rise) < leastBend)
            exponent = 0;
    }

    float value() const
    {
        float const bent =
            exponent != 0 ? 2 * (float) ((std::exp2 (exponent * (phase + 1) / 2) - 1) / rise) - 1 : (float) phase;

        switch (shape)
        {
            case RandomShape::stepped: return bent < 0 ? previousLevel : level;
            case RandomShape::gliding: return mix (previousLevel, level, (1 + bent) / 2);
            default: return lfoWave (shape, bent);
        }
    }

    /** The value before the step. A cycle of the stepped wave holds two levels, so it takes twice as long. */
    template <class Draw>
    float tick (Draw&& draw)
    {
        float const before = value();

        if (advance (shape == RandomShape::stepped ? increment / 2 : increment))
            renewLevels (draw);

        return before;
    }

    template <class Draw>
    void renewLevels (Draw&& draw)
    {
        previousLevel = shape == RandomShape::stepped ? draw() : level;
        level = draw();
    }

private:
    float level = 0.123f, previousLevel = 0.234f;
    double exponent = 0, rise = 0;
};

struct ExtendedLfoSettings : Settings
{
    /** What switching "OneShot" off does, beyond letting the wave run on. */
    enum
    {
        neverRestart,
        alwaysRestart,
        restartUnlessRetriggered,
        restartIfEnded
    };

    int64_t randomCycles = 16; // that the editor shows of a random wave
    float maxFadeinTime = 10;  // seconds
    bool restartFadeinOnRetrigger = true;
    int64_t afterOneShot = neverRestart;

    ExtendedLfoSettings()
    {
        add ("randomCycles", randomCycles);
        add ("maxFadeinTime", maxFadeinTime);
        add ("restartFadeinOnRetrigger", restartFadeinOnRetrigger);
        add ("retriggerWhenDisablingOneShot", afterOneShot);
    }
};

class VtoLFOExt : public ShapedLfo
{
public:
    enum
    {
        shapeControl = firstOwnParameter,
        oneShot,
        fadeIn,
        legatoRetrigger,
        noteOnRetrigger
    };

    VtoLFOExt (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ShapedLfo (instrument, name, info, RandomShape::count, "[0,1,2,3,4,5,6]")
    {
        useSettings (settings);

        addParameter (shapeControl, "Shape Control", 0.5f).bipolar = true;
        addParameter (oneShot, "OneShot", 0, Ostrak::formatOnOff).steps = 2;
        addParameter (fadeIn, "FadeIn", 0, [this] (float v) { return Ostrak::formatTime (fadeSecondsAt (v)); });
        addParameter (legatoRetrigger, "TrueLegato Retrig", 0, LegatoRetrigger::text()).steps = 2;
        addParameter (noteOnRetrigger, "NoteOn Retrig", 0, Ostrak::formatOnOff).steps = 2;
        parameters[shapeControl].drawn = true;
        parameters[oneShot].acts = parameters[noteOnRetrigger].acts = true;
    }

    float fadeSecondsAt (float v) const { return v * v * settings.maxFadeinTime; }

    void noteOn (uint8_t, uint8_t, uint8_t) override
    {
        if (processingLevel != 0 && getParameter (noteOnRetrigger) > 0.5f)
            forEachActiveVoice ([] (VtoVoice& voice) { static_cast<Voice&> (voice).retriggered(); });
    }

    void noteOff (uint8_t, uint8_t, uint8_t) override {}
    void controlChange (uint8_t, uint8_t, uint8_t) override {}

    void drawCurve (std::vector<float>& points, int) override
    {
        // A generator of its own: the picture stands still, and drawing it changes no sound.
        auto draw = [state = uint32_t (568731)]() mutable
        {
            state = state * 1664525 + 1013904223;
            return (float) (state >> 16) / 65536;
        };

        ExtendedLfo lfo;
        lfo.shape = shapeAt (getParameter (shape));
        float const cycles = lfo.shape >= RandomShape::stepped ? (float) settings.randomCycles : 1;
        lfo.increment = phaseIncrement (cycles / (float) std::max<size_t> (points.size(), 1));
        lfo.setCurve (getParameter (shapeControl));
        lfo.renewLevels (draw);

        for (float& point : points)
            point = drawnPoint (lfo.tick (draw));
    }

    struct Voice : ShapedLfoVoice<VtoLFOExt, ExtendedLfo>
    {
        using ShapedLfoVoice::ShapedLfoVoice;

        void finishStart() override
        {
            ShapedLfoVoice::finishStart();
            restart (true);
        }

        void setNote (uint8_t newKey, uint8_t newVelocity, bool restored) override
        {
            ShapedLfoVoice::setNote (newKey, newVelocity, restored);

            if (LegatoRetrigger::applies (paramValue (legatoRetrigger), restored))
                restart (true);
        }

        void handleParameterChange (int index, float value) override
        {
            bool const on = value > 0.5f;

            if (index == shapeControl)
                lfo.setCurve (value);
            else if (index == oneShot && ! on)
                leaveOneShot();
            else if ((index == retrigger && on) || (index == noteOnRetrigger && ! on && shot.on))
                retriggered();
            else
                ShapedLfoVoice::handleParameterChange (index, value);
        }

        void updateModulation() override
        {
            if (! shot.allows ((float) lfo.increment))
                return;

            depth = std::min (depth + depthStep, 1.0f);
            wave = lfo.tick (randomUnipolar);
        }

        float getModulationAmount() override
        {
            // A bipolar amount is silent at its centre; at 0 it is at full depth, upside down.
            return mix (modulator.bipolarMode != 0 ? 0.5f : 0.0f, ShapedLfoVoice::getModulationAmount(), depth);
        }

        void retriggered() { restart (modulator.settings.restartFadeinOnRetrigger); }

        void restart (bool withFade)
        {
            if (withFade)
            {
                float const ticks = modulator.fadeSecondsAt (paramValue (fadeIn)) * modulator.ticksPerSecond();
                depth = ticks > 0 ? 0 : 1;
                depthStep = ticks > 0 ? 1 / ticks : 1;
            }

            lfo.phase = modulator.startPhaseOf (lfo.shape);
            wave = lfo.value();
            shot = { paramValue (oneShot) > 0.5f && paramValue (noteOnRetrigger) > 0.5f };
        }

        void leaveOneShot()
        {
            auto const rule = modulator.settings.afterOneShot;
            bool const hadEnded = std::exchange (shot, {}).hasEnded();

            if (rule == ExtendedLfoSettings::alwaysRestart
                || (rule == ExtendedLfoSettings::restartUnlessRetriggered && paramValue (retrigger) <= 0.5f)
                || (rule == ExtendedLfoSettings::restartIfEnded && hadEnded))
                retriggered();
        }

        float depth = 0, depthStep = 1;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    ExtendedLfoSettings settings;
};

} // namespace

VtoModulator* newExtendedLfo (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoLFOExt (instrument, name, info);
}

} // namespace Vto
