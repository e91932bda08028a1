#pragma once

#include "engine/shell/PluginInterface.h"

#include <juce_audio_basics/juce_audio_basics.h>

// Fits a host's block to the engine, which wants two channels, no more frames than it was prepared for, and no more
// MIDI events than its list holds. And fades between its sound and the input when the host switches the bypass.
class EngineRenderer
{
public:
    void Prepare (double sampleRate, int maximumFrames);

    // Ahead of a block: the host's bypass changes at that frame of it, not already with the block.
    void SwitchBypass (int frame, bool on);

    // In place. The MIDI events are replaced by those that the engine sends. During a bypass the input passes, but the
    // engine plays on unheard: keys, pedals and the tape are afterwards where they would be without it.
    void Render (Vto::PluginInterface&, juce::AudioBuffer<float>&, juce::MidiBuffer&, bool monoInput, bool bypassed);

    // For the engine, while it renders.
    void AddOutgoingEvent (const uint8_t* bytes, int offsetInPiece);

private:
    void RenderPiece (Vto::PluginInterface&, juce::AudioBuffer<float>&, int end, bool monoInput);

    std::vector<float> spareChannel, unheard[2]; // as long as the longest piece
    juce::MidiBuffer outgoing;
    int outgoingCount = 0;
    int pieceStart = 0, blockLength = 0;

    struct BypassSwitch
    {
        int frame;
        bool on;
    };

    std::vector<BypassSwitch> bypassSwitches;
    size_t nextSwitch = 0;
    bool isBypassed = false, isFirstBlock = true;
    float engineShare = 1, fadeStep = 1;
};
