#pragma once

#include "wrapper/EngineParameter.h"
#include "wrapper/EngineRenderer.h"
#include "wrapper/PluginInterfaces.h"
#include "wrapper/Presets.h"
#include "wrapper/Product.h"
#include "wrapper/SongClock.h"

// The engine as an audio processor. Without content there is no engine: no parameters, and audio passes unchanged.
class VortoPlugin : public AudioPluginInstanceWithPresets,
                    public Vto::HostInterface,
                    public AudioPluginInstanceExtendedInformation,
                    public AudioPluginInstanceExtendedParameters,
                    public AudioPluginInstanceExtendedParameterText,
                    public AudioPluginInstanceExtendedParameterTextToValue,
                    public AudioPluginInstanceExtendedParameterHierarchicalText,
                    public AudioPluginInstanceExtendedParameterShouldBeHidden,
                    private juce::Timer
{
public:
    // Content whose SKU is not the accepted one is foreign; an empty SKU on either side agrees with any.
    explicit VortoPlugin (const juce::PluginDescription&, const juce::String& acceptedSku = Product::contentSku);
    ~VortoPlugin() override;

    // With a foreign SKU the output is silent; with just another product's code, audio passes unchanged.
    bool HasForeignContent() const { return foreignContent; }
    void CreateHostParameters();
    bool IsAnnouncingState() const override { return announcing > 0; }

    // The processor
    bool isBusesLayoutSupported (const BusesLayout&) const override;
    void prepareToPlay (double sampleRate, int maximumBlockSize) override;
    void releaseResources() override {}
    void reset() override { songClock.Suspend(); }
    void processBlock (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override
    {
        Process (audio, midi, false);
    }
    void processBlockBypassed (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi) override
    {
        Process (audio, midi, true);
    }
    void SwitchBypass (int frame, bool on) { renderer.SwitchBypass (frame, on); }
    using AudioPluginInstanceWithPresets::processBlock;
    using AudioPluginInstanceWithPresets::processBlockBypassed;
    double getTailLengthSeconds() const override { return tailSeconds; }
    bool acceptsMidi() const override { return receivesMidi; }
    bool producesMidi() const override { return sendsMidi; }
    bool hasEditor() const override { return false; }
    juce::AudioProcessorEditor* createEditor() override { return nullptr; }

    // The engine's host
    int getSampleRate() const override { return preparedRate; }
    int getBlockSize() const override { return preparedBlockSize; }
    void getTimeSignature (int& numerator, int& denominator) const override;
    bool isPlaying() const override { return transport.playing; }
    bool takeStop() override { return songClock.TakeStop(); }
    float getTempo() const override { return transport.tempo; }
    float getTimeInSamples() const override { return transport.timeInSamples; }
    bool hasPpqPosition() const override { return transport.hasPosition; }
    float getPpqPosition() const override { return transport.position; }
    float getPpqPositionOfLastBarStart() const override { return transport.barStart; }
    void parameterAutomated (int index, float value) override;
    void midiOut (const uint8_t* data, int sampleOffset) override { renderer.AddOutgoingEvent (data, sampleOffset); }
    void updateDisplay() override { displayIsStale = true; }

    // The information items are the engine's display values, then its curves.
    int GetNumInformation() override;
    juce::String GetInformationName (int index) override;
    int GetInformationType (int index) override { return FindCurve (index) ? plotType : numericType; }
    float GetInformationValue (int index) override;
    juce::String GetInformationText (int index) override;
    PlotData GetInformationPlotData (int index) override;
    int GetChangeCounter() override;
    bool HasInformationChangedSince (int index, int counter) override;

    // More about the parameters
    juce::String GetParameterGroupName (int index) override;
    int GetParameterSubMenuSeparator (int index) override;
    juce::String GetParameterTextForValue (int index, float value) override;
    float GetParameterValueForText (int index, const juce::String& text) override;
    juce::StringArray GetParameterHierarchicalTextForValue (int index, float value) override;
    bool ShouldParameterBeHidden (int index) override;

protected:
    juce::MemoryBlock SaveChunk() override;
    juce::Result CheckChunk (std::string_view) const override;
    void RestoreChunk (const void* data, size_t size) override;
    void AnnounceParameterValues() override;
    void TakeParameterValuesAsAnnounced() override;

private:
    // The host's play position at the start of the block, for the engine to ask on any thread.
    struct Transport
    {
        Transport() { Take ({}); }
        void Take (const juce::AudioPlayHead::PositionInfo&);

        std::atomic<int> numerator, denominator;
        std::atomic<bool> playing, hasPosition;
        std::atomic<float> tempo, timeInSamples, position, barStart;
    };

    void timerCallback() override;
    void Process (juce::AudioBuffer<float>&, juce::MidiBuffer&, bool bypassed);
    void LoadContent (const juce::String& acceptedSku);
    void ReadEngineTraits();
    bool IsDisplayValue (int index) const;
    std::optional<int> FindCurve (int index) const;

    Transport transport;
    SongClock songClock;
    std::atomic<int> preparedRate { 44100 }, preparedBlockSize { 64 };
    std::atomic<double> tailSeconds { 0.0 };
    std::atomic<bool> receivesMidi { true }, sendsMidi { true };
    std::atomic<bool> displayIsStale { false };
    std::atomic<int> announcing { 0 };
    bool foreignContent = false, silenced = false;

    // Saved again as it came while there is no engine: a machine without the content must not destroy the sound.
    juce::MemoryBlock chunkWithoutEngine;

    EngineRenderer renderer;
    juce::Array<EngineParameter*> engineParameters;
    std::unique_ptr<Vto::PluginInterface> engine;
};
