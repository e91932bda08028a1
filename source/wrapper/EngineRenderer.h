#pragma once

#include "engine/shell/PluginInterface.h"

#include <juce_audio_basics/juce_audio_basics.h>

// Fits a host's block to the engine, which wants two channels, no more frames than it was prepared for, and no more
// MIDI events than its list holds.
class EngineRenderer
{
public:
    void Prepare (int maximumFrames);

    // In place. The MIDI events are replaced by those that the engine sends.
    void Render (Vto::PluginInterface&, juce::AudioBuffer<float>&, juce::MidiBuffer&, bool monoInput);

    // For the engine, while it renders.
    void AddOutgoingEvent (const uint8_t* bytes, int offsetInPiece);

private:
    void RenderPiece (Vto::PluginInterface&, juce::AudioBuffer<float>&, int end, bool monoInput);

    std::vector<float> spareChannel; // as long as the longest piece
    juce::MidiBuffer outgoing;
    int outgoingCount = 0;
    int pieceStart = 0, blockLength = 0;
};
