// Plays plug-ins without a host or a playing instrument:
//
//     TypeBench bench;
//     auto& gain = bench.add ("@Gain", R"({"invert":true})");
//     bench.set (gain, "Gain", 0.75f);
//     auto output = bench.render (constant (1, 100));
//
// Oscillators, and types that run per voice, need a layer: see tools/support/TypeRig.h.
#pragma once

#include "engine/framework/Displays.h"
#include "engine/framework/Singletons.h"
#include "engine/instrument/Members.h"
#include "engine/plugins/MidiPlayer.h"
#include "engine/plugins/Modulator.h"
#include "engine/plugins/Rack.h"
#include "tools/support/PlayedEngine.h"
#include "tools/support/Signals.h"

#include <gmock/gmock.h>

using namespace signals;

inline picojson::value json (std::string const& text) { return PlayedEngine::json (text); }

inline picojson::value stateOf (Vto::VtoPlugin& plugin)
{
    picojson::value state { picojson::object() };
    plugin.getState (state);
    return state;
}

inline auto isNear (Signal const& expected, float tolerance = 1e-4f)
{
    return testing::Pointwise (testing::FloatNear (tolerance), expected);
}

/** The points of a curve that the plug-in draws for the editor; none where it has no such curve. */
inline Signal drawnCurveOf (Vto::VtoPlugin& plugin, int numPoints, int index = 0, int numCycles = 1)
{
    std::unique_ptr<Ostrak::SampleProvider> const curve (
        dynamic_cast<Ostrak::ISampleDataProviderInterface&> (plugin).getWaveformProvider (index, numPoints, numCycles));
    return generate (curve ? (int) curve->getNumPoints() : 0, [&] (int i) { return curve->getValue ((size_t) i); });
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

/** Global modulators, MIDI players and a chain of global effects, ticked as the instrument ticks them. */
class TypeBench : public PlayedEngine
{
public:
    /** `product` is the text of a plug-in description. */
    explicit TypeBench (float rate = 44100, std::string const& product = "{}", Files const& content = {})
        : PlayedEngine (rate, product, content)
    {
        subscriptions.add (hub.pluginRemoved,
                           [this] (Vto::Uid uid)
                           {
                               effects.detachPlugin (uid);
                               modulators.detachPlugin (uid);
                               players.detachPlugin (uid);
                           });
    }

    ~TypeBench()
    {
        modulators.clear();
        players.clear();
        effects.clear();
    }

    /** With its default parameters; with settings, as a program with those leaves it. */
    template <class Kind = Vto::VtoEffect>
    Kind& add (std::string const& type, std::string const& settings = {})
    {
        Kind* plugin = std::get<Vto::Rack<Kind>&> (
                           std::tie (effects, modulators, static_cast<Vto::Rack<Vto::VtoMidiPlayer>&> (players)))
                           .addPlugin (type, {});

        if (plugin == nullptr)
            throw std::invalid_argument ("No type " + type + " of that kind");

        if (! settings.empty())
            plugin->setProgramState (json (R"({"pluginSettings":)" + settings + "}"), false);

        plugin->setProcessingLevel (1);
        plugin->setInstrument (&instrument);
        plugin->rebuildVoices (true, true);
        return *plugin;
    }

    /** Replaces effects and modulators by their saved arrays, as loading a patch does. */
    void load (picojson::value const& effectStates, picojson::value const& modulatorStates)
    {
        Vto::RenderHold const hold (&instrument);
        modulators.clear();
        effects.setState (effectStates);
        modulators.setState (modulatorStates);

        for (int pass : { 0, 1 })
            forEachPlugin ([pass] (Vto::VtoPlugin& plugin) { plugin.finishLoading (pass); });
    }

    /** Saves effects and modulators as text and loads them again. References to plug-ins end here; their uids stay. */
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

    void startTransport()
    {
        setPlaying (true);
        forEachPlugin ([] (Vto::VtoPlugin& plugin) { plugin.wantsTransport ? plugin.transportStarted() : void(); });
    }

    void stopTransport()
    {
        setPlaying (false);
        forEachPlugin ([] (Vto::VtoPlugin& plugin) { plugin.wantsTransport ? plugin.transportStopped() : void(); });
    }

    /** A MIDI message, at once: through the players, and then to all that listen. */
    void send (int status, int data1, int data2)
    {
        uint8_t const bytes[] { (uint8_t) status, (uint8_t) data1, (uint8_t) data2 };
        VstMidiEvent event;
        Ostrak::initVstMidiEvent (event, bytes);

        if (players.processMidiEvent (event))
            deliver (event);
    }

    /** A message that got past the players, and when. */
    struct Heard
    {
        int frame, status, data1, data2;
    };

    void tick (int count = 1)
    {
        for (int i = 0; i < count; ++i)
            forEachPlugin ([] (Vto::VtoPlugin& plugin) { plugin.processControlTick(); });

        framesToTick = project.controlRate;
    }

    /** In place, in pieces of at most `longestPiece` frames, without allocating. Nothing happens under a hold. */
    void render (Signal& left, Signal& right, int longestPiece = 128)
    {
        Vto::RenderGate::Block const block (instrument.gate);

        for (int done = 0; block && done < (int) left.size();)
        {
            int const frames = std::min ({ (int) left.size() - done, longestPiece, framesToTick });
            float* channels[] { left.data() + done, right.data() + done };

            beginBlock();
            instrument.hostFrame = instrument.frame;
            instrument.nextTick = instrument.frame + framesToTick;

            players.process (
                channels, frames,
                [&] (int from, int length)
                {
                    float* piece[] { channels[0] + from, channels[1] + from };
                    renderPiece (piece, length);
                },
                [this] (VstMidiEvent& event) { deliver (event); });

            endBlock (frames);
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

    Vto::VtoInstrument instrument { project };
    Vto::Rack<Vto::VtoEffect> effects { &instrument };
    Vto::Rack<Vto::VtoModulator> modulators { &instrument };
    Vto::MidiPlayerRack players { &instrument };
    picoevents::ScopedCallbacksHolder subscriptions;
    std::vector<Heard> heard;
    int now = 0; // frames rendered

private:
    void deliver (VstMidiEvent const& event)
    {
        heard.push_back ({ now, event.midiData[0], event.midiData[1], event.midiData[2] });

        forEachPlugin (
            [&] (Vto::VtoPlugin& plugin)
            {
                if (auto copy = event; plugin.wantsMidi && ! plugin.bypassed)
                    plugin.processMidiEvent (copy.midiData);
            });
    }

    void renderPiece (float** channels, int frames)
    {
        Vto::ScopedValue const published (instrument.outputs, channels);

        for (auto* modulator : modulators.members())
            if (! modulator->bypassed)
                modulator->processRange (channels, channels, 0, frames);

        for (auto* effect : effects.members())
            Vto::renderEffect (*effect, channels, frames);

        now += frames;
        instrument.frame += frames;
    }

    template <class F>
    void forEachPlugin (F call)
    {
        for (auto* modulator : modulators.members())
            call (*modulator);

        for (auto* player : players.members())
            call (*player);

        for (auto* effect : effects.members())
            call (*effect);
    }

    int framesToTick = project.controlRate;
};
