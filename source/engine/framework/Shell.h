// The shell around the root plug-in: takes blocks, parameters and states from the host.

#pragma once

#include "engine/framework/Descriptions.h"
#include "engine/framework/Displays.h"
#include "engine/framework/Plugin.h"
#include "engine/framework/RateConverter.h"

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

namespace Ostrak
{
/** Flushes denormal numbers to zero meanwhile, as in a block: for signal processing that runs outside one. */
void runWithoutDenormals (std::function<void()> const& work);

/** Keeps blocks apart from what the host's other threads change. Those wait for the block; rendering only tries, and
    has nobody to wake at its end. */
class BlockLock
{
public:
    bool try_lock() { return ! taken.exchange (true, std::memory_order_acquire); }
    void unlock() { taken.store (false, std::memory_order_release); }
    void lock()
    {
        while (! try_lock())
            std::this_thread::yield();
    }

private:
    std::atomic<bool> taken { false };
};

class VstInstancesTracker
{
public:
    static void add (VstPlugin* shell);
    static size_t remove (VstPlugin* shell); // shells left
};

/** Owns the hub; the descriptions and the root stay their owners'. */
class VstPlugin : public AudioEffectX, public picoevents::ScopedCallbacksHolder
{
public:
    static constexpr float defaultSampleRate = 44100, defaultTempo = 120;

    VstPlugin (audioMasterCallback host, LocalEvents* hub, PluginDescription* description,
               ParametersDescription* parameters, InternalPlugin* root);
    ~VstPlugin() override;

    void open() override;
    void close() override;
    void suspend() override;
    void resume() override;
    void setSampleRate (float rate) override;
    void setBlockSize (int32_t frames) override;

    /** The list belongs to the next block, and must stay valid until that is rendered. */
    int32_t processEvents (VstEvents* events) override;

    /** In place if the host likes, and of any length. Silent below 44100 Hz. */
    void processReplacing (float** in, float** out, int32_t frames) override;

    void setParameter (int32_t index, float value) override;
    void setParameterAutomated (int32_t index, float value) override;
    void getParameterName (int32_t index, char* text) override;

    // A state that arrives off the UI thread is parked until applyPendingChunk.
    int32_t getChunk (void** data, bool isPreset = false) override;
    int32_t setChunk (void const* data, int32_t size, bool isPreset = false) override;

    bool beginEdit (int32_t index) override;
    bool endEdit (int32_t index) override;
    int32_t canDo (char const* text) override;

    virtual KeyboardStateManager* getKeyboardState() { return nullptr; }
    virtual void setInternalParameter (int index, float value) {}
    virtual bool onEmptyChunk() { return false; }
    virtual int applyChunk (std::string const& text); // 1 for success
    virtual std::string readChunk();
    virtual std::string getApplicationSupportFolder();

    std::string getApplicationSupportPath (std::string const& relativePath);
    void applyPendingChunk();
    void flushDisplayUpdate();
    void runPendingCalls() { events->runPendingCalls(); }
    void callOnAudioThread (CallRing::Function function, void* first, void* second)
    {
        audioCalls.post (function, first, second);
    }

    /** "config.json" of the application support folder; changes are saved within a second. */
    Configuration* getConfiguration();

    VuMeterProvider* getInputMeter() { return &input.meter; }
    VuMeterProvider* getOutputMeter() { return &output.meter; }
    int getTailSamples() const;
    bool isSuspended() const { return suspended; }
    bool offersTimeInfo() const { return timeInfoOffered; }

    LocalEvents* events;
    PluginDescription* description;
    ParametersDescription* parameters;
    InternalPlugin* root;
    float inputGain = 1, outputGain = 1;
    int oversampling = 1;
    std::atomic<float> processingRate { defaultSampleRate }, tempo { defaultTempo }, inverseTempo { 1 / defaultTempo };
    std::atomic<bool> tempoKnown { false };
    std::atomic<bool> displayUpdatePending { false }, tempoChanged { true };
    int numMidiInputChannels = 16, numMidiOutputChannels = 0;

protected:
    static std::string chunkToText (void const* data, int32_t size);
    static bool isEmptyChunk (std::string const& text);

    std::recursive_mutex stateMutex; // keeps saving, restoring and the loading of presets apart

private:
    /** The way in or the way out. */
    struct Side
    {
        explicit Side (int numHostChannels);
        IBlockSizeBuffers buffers;
        std::vector<RateConverter> converters;
        VuMeterProvider meter;
    };

    void askForTimeInfo();
    void followHostTime();
    void resizeBuffers (int frames);
    void postNote (uint8_t note, uint8_t velocity, uint8_t channel, bool toHost);
    void takeWaitingNotes (int room);
    void addToPiece (VstMidiEvent const& event, int offset);
    void renderPiece (float** in, float** out, int offset, int frames);

    static constexpr int maxEvents = std::extent_v<decltype (VstEvents::events)>;

    BlockLock processing;
    std::atomic<bool> closing { false }, suspended { false }, timeInfoOffered { false };
    bool transportPlaying = false;
    Side input, output;

    CallRing audioCalls;
    MidiEventsScheduler hostNotes, inputNotes; // from the engine's own plug-ins; the first also go to the host
    VstEvents const* hostEvents = nullptr;
    VstEvents pieceEvents;
    std::array<VstMidiEvent, maxEvents> pieceRecords;

    std::string chunk;                      // what the host was given last
    std::optional<std::string> parkedChunk; // restored off the UI thread, not applied yet

    std::unique_ptr<Configuration> configuration;
    MainTimer::CallID configurationSaver;
};
} // namespace Ostrak
