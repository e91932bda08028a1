// Plays plug-ins without a host or a playing instrument:
//
//     TypeBench bench;
//     auto& gain = bench.add ("@Gain", R"({"invert":true})");
//     bench.set (gain, "Gain", 0.75f);
//     auto output = bench.render (constant (1, 100));
#pragma once

#include "engine/framework/Shell.h"
#include "engine/plugins/Modulator.h"
#include "engine/plugins/Rack.h"

#include <gmock/gmock.h>

using Signal = std::vector<float>;

inline Signal constant (float value, int frames) { return Signal ((size_t) frames, value); }

/** Each sample is its own frame number, so an output tells how late it is. */
inline Signal frameNumbers (int first, int frames)
{
    Signal signal;
    for (int i = 0; i < frames; ++i)
        signal.push_back ((float) (first + i));
    return signal;
}

inline Signal sine (double cyclesPerFrame, int frames)
{
    Signal signal;
    for (int i = 0; i < frames; ++i)
        signal.push_back ((float) std::sin (2 * M_PI * cyclesPerFrame * i));
    return signal;
}

inline picojson::value json (std::string const& text)
{
    picojson::value value;
    EXPECT_EQ (Ostrak::parseJson (value, text), "") << text;
    return value;
}

inline picojson::value stateOf (Vto::VtoPlugin& plugin)
{
    picojson::value state { picojson::object() };
    plugin.getState (state);
    return state;
}

inline int indexOf (Vto::VtoPlugin& plugin, std::string const& parameter)
{
    for (int i = 0; i < plugin.getNumParameters(); ++i)
        if (plugin.getParameterName (i) == parameter)
            return i;

    ADD_FAILURE() << plugin.getPath() << " has no parameter " << parameter;
    return -1;
}

inline std::string textOf (Vto::VtoPlugin& plugin, std::string const& parameter, float value)
{
    return plugin.getParameterDisplay (indexOf (plugin, parameter), value);
}

/** Global modulators and a chain of global effects, ticked as the instrument ticks them. */
class TypeBench
{
    static Ostrak::PluginDescription describe (std::string const& text)
    {
        Ostrak::PluginDescription description;
        EXPECT_TRUE (description.parse (text));
        return description;
    }

    struct Shell : Ostrak::VstPlugin
    {
        Shell (Ostrak::PluginDescription& description, float rate)
            : VstPlugin ([] (AEffect*, int32_t, int32_t, intptr_t, void*, float) -> intptr_t { return 0; },
                         new Vto::PluginEvents, &description, nullptr, nullptr)
        {
            setSampleRate (rate);
        }
    };

    Ostrak::PluginDescription description;
    Shell shell;

public:
    /** `product` is the text of a plug-in description. */
    explicit TypeBench (float rate = 44100, std::string const& product = "{}")
        : description (describe (product)), shell (description, rate)
    {
        subscriptions.add (hub.pluginRemoved,
                           [this] (Vto::Uid uid)
                           {
                               effects.detachPlugin (uid);
                               modulators.detachPlugin (uid);
                           });
    }

    ~TypeBench()
    {
        modulators.clear();
        effects.clear();
    }

    /** An effect or a modulator with its default parameters; with settings, as a program with those leaves it. */
    template <class Kind = Vto::VtoEffect>
    Kind& add (std::string const& type, std::string const& settings = {})
    {
        Kind* plugin = std::get<Vto::Rack<Kind>&> (std::tie (effects, modulators)).addPlugin (type, {});

        if (plugin == nullptr)
            throw std::invalid_argument ("No type " + type + " of that kind");

        if (! settings.empty())
            plugin->setProgramState (json (R"({"pluginSettings":)" + settings + "}"), false);

        plugin->setProcessingLevel (1);
        plugin->setInstrument (&instrument);
        plugin->rebuildVoices (true, true);
        return *plugin;
    }

    /** Replaces both racks by their saved arrays, as loading a patch does. */
    void load (picojson::value const& effectStates, picojson::value const& modulatorStates)
    {
        Vto::RenderHold const hold (&instrument);
        modulators.clear();
        effects.setState (effectStates);
        modulators.setState (modulatorStates);

        for (int pass : { 0, 1 })
            forEachPlugin ([pass] (Vto::VtoPlugin& plugin) { plugin.finishLoading (pass); });
    }

    /** Saves everything as text and loads it again. References to plug-ins end here; their uids stay. */
    void reload()
    {
        picojson::value effectStates, modulatorStates;
        effects.getState (effectStates);
        modulators.getState (modulatorStates);
        load (json (Ostrak::toJsonText (effectStates)), json (Ostrak::toJsonText (modulatorStates)));
    }

    /** With a control tick, so that the next frame has the value. */
    void set (Vto::VtoPlugin& plugin, std::string const& parameter, float value)
    {
        plugin.setParameter (indexOf (plugin, parameter), value);
        tick();
    }

    void setSampleRate (float rate)
    {
        shell.setSampleRate (rate);
        forEachPlugin ([rate] (Vto::VtoPlugin& plugin) { plugin.setSampleRate (rate); });
    }

    void setTempo (float bpm)
    {
        shell.tempo = bpm;
        shell.inverseTempo = 1 / bpm;
        shell.tempoKnown = true;
    }

    void tick (int count = 1)
    {
        for (int i = 0; i < count; ++i)
            forEachPlugin ([] (Vto::VtoPlugin& plugin) { plugin.processControlTick(); });

        framesToTick = project.controlRate;
    }

    /** In place, in pieces of at most `longestPiece` frames, without allocating. Nothing happens under a hold. */
    void render (Signal& left, Signal& right, int longestPiece = 128)
    {
        Ostrak::RenderingThread const rendering;
        Vto::RenderGate::Block const block (instrument.gate);

        for (int done = 0; block && done < (int) left.size();)
        {
            int const frames = std::min ({ (int) left.size() - done, longestPiece, framesToTick });
            float* channels[] { left.data() + done, right.data() + done };

            for (auto* effect : effects.members())
                if (! effect->bypassed)
                    effect->processRange (channels, channels, 0, frames);

            done += frames;

            if ((framesToTick -= frames) == 0)
                tick();
        }
    }

    /** The left output for the same input on both sides. */
    Signal render (Signal input, int longestPiece = 128)
    {
        Signal right = input;
        render (input, right, longestPiece);
        return input;
    }

    Vto::PluginEvents& hub = *static_cast<Vto::PluginEvents*> (shell.events);
    Vto::VtoProject project { description, &hub };
    Vto::VtoInstrument instrument { project };
    Vto::Rack<Vto::VtoEffect> effects { &instrument };
    Vto::Rack<Vto::VtoModulator> modulators { &instrument };
    picoevents::ScopedCallbacksHolder subscriptions;

private:
    template <class F>
    void forEachPlugin (F call)
    {
        for (auto* modulator : modulators.members())
            call (*modulator);

        for (auto* effect : effects.members())
            call (*effect);
    }

    int framesToTick = project.controlRate;
};
