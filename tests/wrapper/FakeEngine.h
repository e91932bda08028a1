/*
 * Sets the scene for the wrapper tests. A test creates a plug-in through InstalledProduct, drives
 * it as a host would, and reads what arrived from the fields of the FakeEngine behind it. Presets
 * and states travel as the engine's JSON chunk inside the wrapper's own format. Many answers of
 * the engine are odd on purpose, out of range or different for each index, so that a test can tell
 * whether the wrapper corrected them or mixed them up.
 */
#pragma once

#include "processor/PluginWrapperBase.h"
#include "tools/support/ScratchHome.h"

#include <gmock/gmock.h>

// An engine that halves the left channel and negates the right, echoes MIDI and notes how it was called.
// Its chunk is a JSON list of its parameter values; like the real one, it applies it in `idle`.
struct FakeEngine : Vto::PluginInterface
{
    static constexpr int numParameters = 4;

    // An offset of -1 stands for no event. Tests match the three fields by position, so their
    // order counts.
    struct Piece
    {
        int frames = 0, events = 0, lastOffset = -1;
    };

    explicit FakeEngine (Vto::HostInterface&);

    // The limit that process checks each piece against.
    void prepare (double, int maximumBlockSize) override { longestPiece = maximumBlockSize; }
    bool addMidiEvent (const uint8_t* bytes, int length, int sampleOffset) override;
    // Applies the value at once and ignores the frame it was meant for.
    void automate (int index, float value, int) override { values[index] = value; }
    void process (float** in, float** out, int frames) override;
    void setOffline (bool offline) override { isOffline = offline; }
    void idle() override;
    int getChunk (void** data) override;
    void setChunk (const void* data, int size) override
    {
        // Copies the bytes, and replaces a chunk that idle has not yet applied.
        parked.assign (static_cast<const char*> (data), size_t (size));
    }

    int getNumParameters() override { return numParameters; }
    float getParameter (int index) override { return values[index]; }
    void setParameter (int index, float value) override { values[index] = value; }
    // 37 lies outside 0 to 1, which shows whether the wrapper limits it.
    float getParameterDefault (int index) override { return index == 0 ? 37.0f : 0.0f; }
    int getParameterNumSteps (int index) override { return index; }
    std::string getParameterName (int index) override { return "Knob " + std::to_string (index); }
    // The text has two slashes, but getSubmenuDelimiter names the slash for parameter 2 alone, so
    // the same text is split there and left whole for parameter 3.
    std::string getParameterText (int, float value) override { return value > 0.5f ? "Tape/Fast/Forward" : "Off"; }
    // Reads percent without limiting: "25" gives 0.25 and "250" gives 2.5. Text without a number
    // makes std::stof throw.
    float getParameterValueFromText (int, const std::string& text) override { return std::stof (text) / 100; }
    bool canParameterBeAutomated (int) override { return true; }
    bool hasMacroTargets (int) override { return false; }
    bool isParameterHidden (int index) override { return index == 1; }
    char getSubmenuDelimiter (int index) override { return index == 2 ? '/' : 0; }
    // Two parameters to a page: 0 and 1 on page 0, 2 and 3 on page 1.
    int getParameterPage (int index) override { return index / 2; }
    std::string getPageName (int page) override { return "Page " + std::to_string (page); }

    int getUiRefreshRateHz() override { return 100; }
    int getDisplayUpdateStamp() override { return 7; }
    // Older than the general stamp of 7, so that a question about changes since 3 has different
    // answers for the meter and the curve.
    int getDisplayValueStamp (int index) override { return index == 0 ? 3 : 7; }
    int getNumDisplayValues() override { return 1; }
    std::string getDisplayValueName (int) override { return "Meter"; }
    float getDisplayValue (int) override { return 0.5f; }
    std::string getDisplayValueText (int) override { return "-6 dB"; }
    int getNumCurves() override { return 1; }
    std::string getCurveName (int index) override { return "Curve " + std::to_string (index); }
    const std::vector<float>& getCurveData (int) override { return curve; }

    bool receivesMidi() override { return true; }
    bool sendsMidi() override { return true; }
    double getTailSeconds() override { return 0.0; }

    // The wrapper has no use for these.
    void beginEdit (int) override {}
    void endEdit (int) override {}
    int getNumPrograms() override { return 0; }
    int getProgram() override { return 0; }
    void setProgram (int) override {}
    std::string getProgramName (int) override { return {}; }
    void setBendUp (int) override {}
    void setBendDown (int) override {}
    void setBendLocked (bool) override {}
    bool isDisplayValueChanged (int) override { return false; }
    void clearDisplayValueChanged (int) override {}
    bool isCurveChanged (int) override { return false; }
    void clearCurveChanged (int) override {}

    // Atomic because instances are made on several threads. It names the engine constructed last
    // and is not reset when that engine goes, so use it while the engine lives.
    static inline std::atomic<FakeEngine*> youngest;

    Vto::HostInterface& host;
    // Atomic because the audio thread, the message thread and workers may touch them at the same
    // time.
    std::atomic<float> values[numParameters] {};
    std::vector<Piece> pieces; // the first hundred
    Piece next;
    int longestPiece = 64;
    int loads = 0;
    bool isOffline = false;
    std::string parked, chunk;
    // The parentheses matter: this is 512 zeros, where braces would make one element of value 512.
    const std::vector<float> curve = std::vector<float> (512);
};

using Processor = PluginWrapperBase<VortoPlugin>;

// A machine with the product's content, on which `CreateEngine` makes a FakeEngine. The archive holds only its SKU.
struct InstalledProduct : testing::Test
{
    InstalledProduct() { content.createDirectory(); }

    static std::unique_ptr<Processor> Create()
    {
        // createPluginFilter returns the JUCE base class; the cast holds as long as it makes a
        // Processor.
        return std::unique_ptr<Processor> (static_cast<Processor*> (createPluginFilter()));
    }
    static FakeEngine& GetEngine() { return *FakeEngine::youngest; }

    static std::string Save (juce::AudioProcessor&);
    static void Restore (juce::AudioProcessor& plugin, const std::string& state)
    {
        plugin.setStateInformation (state.data(), int (state.size()));
    }
    static float GetValue (juce::AudioProcessor& plugin, int index = 0)
    {
        // The index must exist. A plug-in without content has no parameters to ask.
        return plugin.getParameters()[index]->getValue();
    }

    // A preset whose first parameter has that value.
    static void WritePreset (const juce::File&, float value);

    // Must stay the first member, so that it is in place when JUCE expands the "~" of the two
    // paths below.
    const ScratchHome home;
    const juce::File content { "~/.local/share/Corvane/Spindra II/Content" };
    const juce::File userPresets { "~/Documents/Vintrel Sound Design/Plugin Presets/Insert Effects/Spindra II" };
};

// Collects what the plug-in complains of.
struct Complaints : juce::Logger
{
    // The current logger is global and JUCE does not own it. Have one of these at a time, since
    // the destructor sets none instead of the one before.
    Complaints() { setCurrentLogger (this); }
    ~Complaints() override { setCurrentLogger (nullptr); }

    void logMessage (const juce::String& message) override { latest = message.toStdString(); }

    std::string latest;
};
