// Plug-ins that do nothing but show what the bases do to them.
#pragma once

#include "engine/TypeBench.h"

/** Writes down what its voices hear. Its sound is that of the effect it hosts. */
class ProbeEffect : public Vto::VtoEffect
{
public:
    // Own indexes start at the constant of the base, so they follow the parameters that the base
    // adds before these two.
    enum
    {
        first = firstOwnParameter,
        second
    };

    struct ProbeSettings : Vto::Settings
    {
        int64_t count = 3;
        float level = 0.5f;
        bool tuned = true;
        std::string label = "plain";

        ProbeSettings()
        {
            // A state without this key gives 7, while a new object holds 3, so a test can tell the
            // two cases apart.
            add ("count", count).whenAbsent = 7;
            add ("level", level);
            add ("tuned", tuned).afterReset = 0;
            add ("label", label);
            addTransportClearing();
        }
    };

    struct Voice : VtoVoice
    {
        // The log belongs to the effect and the voice holds a reference to it, so what is written
        // survives a rebuild of the voices. Each entry ends with a blank, and parameter changes
        // appear as their bare index.
        explicit Voice (ProbeEffect* e) : VtoVoice (e), heard (e->heard) {}

        void prepare() override { heard += "prepare "; }
        void clearState() override { heard += "clear "; }
        void settingsApplied() override { heard += "settings "; }
        void tempoSyncChanged (bool) override { heard += "sync "; }
        void handleParameterChange (int index, float) override { heard += std::to_string (index) + " "; }

        bool process (float** in, float** out, int offset, int frames) override
        {
            Vto::forEachFrame (in, out, offset, frames,
                               [&] (Vto::Stereo x)
                               {
                                   processFeedback (x, 0);
                                   return x;
                               });
            return true;
        }

        std::string& heard;
    };

    ProbeEffect (Vto::VtoInstrument* instrument, std::string const& uid) : VtoEffect (instrument, uid, record)
    {
        // This has to wait for the constructor's body: while the base is being constructed, the
        // settings member does not exist yet.
        useSettings (settings);
        // The text runs over the same span as the range below: 0 reads -12 st, the default 0.25
        // reads -6 st and 1 reads 12 st.
        auto& semitones =
            addParameter (first, "First", 0.25f, [] (float v) { return fmt::format ("{} st", 24 * v - 12); });
        semitones.range = std::pair (-12.0f, 12.0f);
        addParameter (second, "Second", 0.75f).bipolar = true;
    }

    Ostrak::IVoiceManager* createVoiceManager() override { return Vto::makeVoices<Voice> (this); }
    std::string getPresetsFolder() override { return "Drums"; }
    std::string getFactoryPresetName (int) override { return "Factory"; }
    std::string getFactoryPresetState (int) override { return R"({"parameters":[1,0,0,0.5]})"; }
    // Empties the log as it returns it, so each call gives what came since the call before.
    std::string takeHeard() { return std::exchange (heard, {}); }

    // Static because the base constructor gets it before the members of the object are
    // constructed.
    inline static Vto::VtoPluginInfo const record { "@Probe", "Probe", "",
                                                    Vto::TypeFlag::global | Vto::TypeFlag::hostsEffect, 2 };
    ProbeSettings settings;
    std::string heard;
};

/** Puts an effect that the registry doesn't know into the bench's chain. */
template <class Effect = ProbeEffect>
Effect& addProbe (TypeBench& bench, std::string const& uid = "Probe")
{
    // The effect is started and has its voices before it joins the chain. The returned reference
    // is good until the plug-in is deleted, as some tests do by its uid.
    auto* effect = new Effect (&bench.instrument, uid);
    effect->start();
    effect->rebuildVoices (true, true);
    bench.effects.addPlugin (effect);
    return *effect;
}
