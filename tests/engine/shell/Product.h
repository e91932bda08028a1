// A small product on the engine: its content in a folder, a host that takes notes, and the engine between them.

#pragma once

#include "engine/shell/WrappedPlugin.h"
#include "support/RecordedAlerts.h"
#include "tools/support/ScratchFolder.h"

#include <gmock/gmock.h>

struct FakeHost : Vto::HostInterface
{
    int getSampleRate() const override { return 48000; }
    int getBlockSize() const override { return 512; }
    void getTimeSignature (int& numerator, int& denominator) const override { numerator = denominator = 4; }
    bool isPlaying() const override { return playing; }
    bool takeStop() override { return transportChanged; }
    float getTempo() const override { return tempo; }
    float getTimeInSamples() const override { return 0; }
    bool hasPpqPosition() const override { return tellsPlace; }
    float getPpqPosition() const override { return 0; }
    float getPpqPositionOfLastBarStart() const override { return 0; }
    void parameterAutomated (int index, float value) override { automated.emplace_back (index, value); }
    void midiOut (uint8_t const* data, int) override { keysSent.push_back (data[1]); }
    void updateDisplay() override {}

    bool playing = false, transportChanged = false, tellsPlace = true;
    float tempo = 120;
    std::vector<std::pair<int, float>> automated;
    std::vector<int> keysSent;
};

/** The rack holds "Tape" and "Gain", and "Lfo" has a link to the gain that is switched off. */
struct Product : testing::Test
{
    enum
    {
        active,
        stopTime,
        volume
    }; // of tapeParameters
    static constexpr int controlPeriod = 128;

    static constexpr auto tapeParameters = R"([{"n":"Active","m":{"t":"Tape","p":5},"fl":1},
                                               {"n":"Stop Time","m":{"t":"Tape","p":6}},
                                               {"n":"Volume","m":{"t":"Instrument","p":0}}])";

    static constexpr auto patch = R"({"path":"@VtoInstrument","uid":"Instrument","parameters":[1.0],
        "fxs":{"a":[{"path":"@TapeStop","uid":"Tape","pluginSettings":{"minDelayTime":20.0,"maxDelayTime":500.0}},
                    {"path":"@Gain","uid":"Gain"}]},
        "mods":[{"path":"lLFO","uid":"Lfo","links":[{"uid":"Gain","p":5,"e":false}]}]})";

    Product() { write ("presets/Init.vtop", patch); }

    void write (std::string const& name, std::string const& text) { folder.Write ("data.vtoz/" + name, text); }

    void open (std::string const& parameters = tapeParameters, std::string const& moreKeys = {})
    {
        write ("pluginDescription.json",
               "{" + moreKeys
                   + R"("name":"Test","vstid":"TEST","isSynth":false,"numInputs":2,"initialPreset":"Init.vtop"})");
        write ("parameters.json", parameters);
        create();
    }

    void create()
    {
        plugin = Vto::PluginInterface::create (&host, folder.GetPath(), "data.vtoz");
        plugin->prepare (48000, 512);
    }

    Vto::EngineVst& engine() { return static_cast<Vto::WrappedPlugin&> (*plugin).getEngine(); }
    Vto::VtoPlugin& member (std::string const& uid) { return *engine().instrument->findPlugin (uid); }

    /** Renders the left channel as both, in place. */
    void render (std::vector<float>& left)
    {
        right.assign (left.begin(), left.end());
        float* channels[] = { left.data(), right.data() };
        plugin->process (channels, channels, (int) left.size());
    }

    /** What becomes of a constant 0.5 in that many frames. */
    float levelAfter (int frames)
    {
        std::vector<float> samples ((size_t) frames, 0.5f);
        render (samples);
        return samples.back();
    }

    std::string save()
    {
        void* data = nullptr;
        auto const size = (size_t) plugin->getChunk (&data);
        return { static_cast<char*> (data), size };
    }

    void restore (std::string const& state) { plugin->setChunk (state.data(), (int) state.size()); }

    ScratchFolder folder;
    RecordedAlerts alerts;
    FakeHost host;
    std::vector<float> right;
    std::unique_ptr<Vto::PluginInterface> plugin;
};
