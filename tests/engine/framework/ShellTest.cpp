// The plug-in base and the shell around it.

#include "engine/framework/Shell.h"
#include "engine/framework/Singletons.h"
#include "support/RealtimeProbe.h"

#include <gmock/gmock.h>

#include <thread>

using namespace Ostrak;
using testing::Each;

namespace
{
/** Adds its input to its output, and writes down what happens to it. */
struct Root : InternalPlugin
{
    explicit Root (LocalEvents* hub = nullptr) : InternalPlugin (hub, nullptr, "Root")
    {
        start();
        log.reserve (1000);
    }

    int getNumParameters() override { return 4; }
    float getParameterDefault (int) override { return 0.1f; }
    bool isParameterBipolar (int index) override { return index == 1; }
    void noteOn (uint8_t, uint8_t key, uint8_t) override { log += "note" + std::to_string (key) + " "; }
    void noteOff (uint8_t, uint8_t key, uint8_t) override { log += "off" + std::to_string (key) + " "; }
    void setSampleRate (float) override { duringChangeOfRate(); }
    void processControlTick() override { log += "tick "; }
    void transportStarted() override { log += "play "; }
    void transportStopped() override { log += "stop "; }
    void setProgramName (std::string const& name) override
    {
        log += name + " ";
        InternalPlugin::setProgramName (name);
    }

    bool processRange (float** in, float** out, int offset, int frames) override
    {
        if (throws)
            throw std::runtime_error ("broken");

        log += std::to_string (offset) + "+" + std::to_string (frames) + " ";

        for (int i = offset; in != nullptr && i < offset + frames; ++i)
            for (int channel : { 0, 1 })
                out[channel][i] += in[channel][i];

        return true;
    }

    std::string log;
    bool throws = false;
    std::function<void()> duringChangeOfRate = [] {};
};

struct Notes : VstEvents
{
    explicit Notes (std::vector<int> const& offsets) : records (offsets.size())
    {
        for (auto& record : records)
        {
            uint8_t const bytes[] = { 0x90, (uint8_t) (numEvents + 1), 100 };
            initVstMidiEvent (record, bytes);
            record.deltaFrames = offsets[(size_t) numEvents];
            events[numEvents++] = &record;
        }
    }

    std::vector<VstMidiEvent> records;
};

struct Description : PluginDescription
{
    explicit Description (std::string const& members) { parse ("{" + members + R"("numInputs":2,"vstid":"ABCD"})"); }
};

struct Shell : Description, VstPlugin
{
    explicit Shell (std::string const& members = {})
        : Description (members), VstPlugin (answer, new LocalEvents, this, nullptr, nullptr)
    {
        effect.user = this;
        root = &plugin;
        open();
        setSampleRate (44100);
        setBlockSize (64);
    }

    static intptr_t answer (AEffect* effect, int32_t opcode, int32_t, intptr_t, void* data, float)
    {
        auto* const shell = static_cast<Shell*> (effect->user);
        if (shell == nullptr)
            return 0;
        if (opcode == audioMasterProcessEvents)
            shell->numSent += static_cast<VstEvents*> (data)->numEvents;
        return opcode == audioMasterGetTime ? (intptr_t) &shell->time : 1;
    }

    bool onEmptyChunk() override { return ++numEmptyChunks > 0; }

    /** A block of ones, in place. */
    std::vector<float> const& render (int frames)
    {
        left.assign ((size_t) frames, 1);
        right = left;
        float* channels[] = { left.data(), right.data() };
        processReplacing (channels, channels, frames);
        return right;
    }

    std::string save()
    {
        void* data = nullptr;
        auto const size = (size_t) getChunk (&data);
        return { static_cast<char*> (data), size };
    }

    int restore (std::string const& text) { return setChunk (text.data(), (int32_t) text.size()); }

    Root plugin { events };
    VstTimeInfo time;
    std::vector<float> left, right;
    int numSent = 0, numEmptyChunks = 0;
};

std::string deleted;
template <char name>
struct Singleton
{
    ~Singleton() { deleted += name; }
};
} // namespace

TEST (InternalPlugin, ABlockIsCutAtEventsAndControlTicks)
{
    Root plugin;
    Notes const notes ({ 100, 300 });
    plugin.process (&notes, nullptr, nullptr, 300);

    EXPECT_EQ (plugin.log, "0+100 note1 100+28 tick 128+128 tick 256+44 note2 ");
}

TEST (InternalPlugin, StoredValuesAreTakenWithCare)
{
    Root plugin;
    plugin.parameterValues[1] = plugin.parameterValues[2] = 0.7f;
    plugin.setProgramStateFromText (R"({"parameters":[0.25,"-","",0.5]})");

    EXPECT_EQ (plugin.changedParameters[0], 0b1011u);
    EXPECT_EQ (plugin.getState (false),
               R"({"instanceName":"Root","parameters":[0.25000000,0.10000000,0.69999999,0.50000000],)"
               R"("path":"","pluginName":"","programName":"Default","uid":"Root"})");

    plugin.setParameterValues (picojson::array (500, picojson::value (37.0)), {});
    plugin.setParameter (0, -5);
    plugin.setParameter (1, NAN);

    EXPECT_EQ (plugin.numParameterValues, 128);
    EXPECT_EQ (plugin.getParameter (0), 0);
    EXPECT_EQ (plugin.getParameter (1), 1);
    EXPECT_FALSE (plugin.setState (std::string (R"({"parameters":[1]})")));
}

TEST (InternalPlugin, ValuesReadAsPercent)
{
    Root plugin;
    EXPECT_EQ (plugin.getParameterDisplay (0, 0.5f), "50 %");
    EXPECT_EQ (plugin.getParameterDisplay (1, 0.25f), "-50 %");
    EXPECT_FLOAT_EQ (plugin.getParameterValueFromText (0, "50.5"), 0.505f);
}

TEST (Shell, RendersInPlaceOrIsSilent)
{
    Shell shell;
    shell.inputGain = 0.5f;
    EXPECT_EQ (shell.getAeffect()->uniqueID, 0x41424344);
    EXPECT_THAT (shell.render (200), Each (0.5f));

    for (float const gain : { NAN, INFINITY })
    {
        shell.inputGain = gain;
        EXPECT_THAT (shell.render (8), Each (0.0f));
    }

    shell.plugin.throws = true;
    EXPECT_THROW (shell.render (8), std::runtime_error);
    EXPECT_THAT (shell.right, Each (0.0f));

    shell.setSampleRate (22050);
    EXPECT_THAT (shell.render (8), Each (0.0f));
}

TEST (Shell, ALongBlockGoesInPiecesWithTheHostsAndTheEnginesNotes)
{
    Shell shell;
    Notes notes ({ 10, 70 });
    shell.render (100);
    shell.plugin.log.clear();

    {
        RealtimeProbe const probe;
        shell.events->note.fire (8, 100, 255, false);
        shell.events->note.fire (9, 100, 0, true);
        shell.processEvents (&notes);
        shell.render (100);
        EXPECT_EQ (probe.GetAllocations() + probe.GetLocks() + probe.GetWaits(), 0);
    }

    EXPECT_EQ (shell.plugin.log, "note9 note8 0+10 note1 10+18 tick 28+36 0+6 note2 6+30 ");
    EXPECT_EQ (shell.numSent, 1);
}

TEST (ShellThreads, ABlockDuringAChangeOfRateIsSilentAndItsNoteOffsComeLate)
{
    Shell shell;
    Notes notes ({ 1, 2 });
    notes.records[1].midiData[0] = 0x80;
    shell.processEvents (&notes);
    shell.plugin.duringChangeOfRate = [&]
    { std::thread ([&] { EXPECT_THAT (shell.render (8), Each (0.0f)); }).join(); };
    shell.setSampleRate (48000);

    shell.render (8);
    EXPECT_EQ (shell.plugin.log, "off2 0+8 ");
}

TEST (Shell, OversamplingScalesRateAndOffsetsAndKeepsTheLevel)
{
    Shell shell (R"("numDecimators":2,)");
    Notes notes ({ 10 });
    shell.processEvents (&notes);

    EXPECT_NEAR (shell.render (20).back(), 1, 1e-6);
    EXPECT_EQ (shell.plugin.log, "0+40 note1 40+40 ");
    EXPECT_EQ (shell.plugin.getSampleRate(), 176400);
}

TEST (Shell, FollowsTempoAndTransport)
{
    Shell shell;

    for (auto [tempo, isNew] :
         { std::pair (120.0, true), { 120.0, false }, { 121.0, true }, { 0.0, false }, { INFINITY, false } })
    {
        shell.tempoChanged = false;
        shell.time.tempo = tempo;
        shell.render (0);
        EXPECT_EQ (shell.plugin.hasTempoChanged(), isNew) << tempo;
    }

    shell.time.flags |= kVstTransportPlaying;
    shell.render (0);
    shell.render (0);
    EXPECT_EQ (shell.plugin.getTempo(), 121);
    EXPECT_EQ (shell.plugin.log, "play ");

    shell.time.flags |= kVstTransportChanged;
    shell.render (0);
    EXPECT_EQ (shell.plugin.log, "play stop play ");
}

TEST (ShellThreads, AStateFromAnotherThreadWaitsForTheUiThread)
{
    Shell shell;
    std::string const state = R"({"uid":"Root","programName":"Parked"})";
    shell.save();
    std::thread ([&] { shell.restore (state + '\0'); }).join();

    EXPECT_EQ (shell.save(), state);
    EXPECT_EQ (shell.plugin.log, "");

    shell.applyPendingChunk();
    shell.applyPendingChunk();
    EXPECT_EQ (shell.plugin.log, "Parked ");

    for (auto* text : { "{}", "", "EMPTY-ENGINE-STATE", "{\"" })
        shell.restore (text);

    EXPECT_EQ (shell.numEmptyChunks, 3);
}

TEST (Shell, ACompressedStateMayEndInAZero)
{
    Shell shell (R"("useCompression":true,)");

    for (int i = 0; shell.save().back() != '\0'; ++i)
        shell.plugin.programName = std::string ((size_t) i / 26, 'a') + char ('a' + i % 26);

    EXPECT_EQ (shell.restore (shell.save()), 1);
}

TEST (Shell, TheLastOneTakesTheSingletonsWithIt)
{
    deleted.clear();

    for (auto* expected : { "", "ba" })
    {
        Shell const last;
        {
            Shell const other;
            Executionner<Singleton<'a'>>::require();
            Executionner<Singleton<'b'>>::require();
        }
        EXPECT_EQ (deleted, expected);
    }

    EXPECT_EQ (deleted, "baba");
}
