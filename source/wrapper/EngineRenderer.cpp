/*
 * Renders a block through the engine in pieces and fades between its output and the input when
 * bypass changes. Prepare sizes the buffers, SwitchBypass queues changes ahead of a block, and
 * Render cuts the block where a buffer or an event list is full. RenderPiece processes and mixes
 * each piece, and `pieceStart` ties the events of AddOutgoingEvent to their place in the block.
 * Render adds those to the host's buffer at the end.
 */
#include "wrapper/EngineRenderer.h"

namespace
{
constexpr int eventsPerList = 1024;
constexpr int mostOutgoingEvents = 4096;
constexpr int longestShortMessage = 3;
constexpr size_t mostBypassSwitches = 64;
constexpr double fadeSeconds = 0.01;
constexpr size_t bytesPerOutgoingEvent = sizeof (juce::int32) + sizeof (juce::uint16) + longestShortMessage;
} // namespace

void EngineRenderer::Prepare (double sampleRate, int maximumFrames)
{
    for (auto* channel : { &spareChannel, &unheard[0], &unheard[1] })
        channel->assign (static_cast<size_t> (maximumFrames), 0.0f);

    // The change for each frame: at 48000 Hz the fade takes 480 frames.
    fadeStep = static_cast<float> (1.0 / (fadeSeconds * sampleRate));
    isFirstBlock = true;
    // Room for as many as SwitchBypass accepts, so that it never allocates.
    bypassSwitches.reserve (mostBypassSwitches);
    outgoing.ensureSize (mostOutgoingEvents * bytesPerOutgoingEvent);
}

void EngineRenderer::SwitchBypass (int frame, bool on)
{
    // Compared with the last queued state, so on and off within one block both count and repeats
    // are dropped. Frames must come in rising order, as RenderPiece walks the queue once.
    const auto before = bypassSwitches.empty() ? isBypassed : bypassSwitches.back().on;

    if (on != before && bypassSwitches.size() < mostBypassSwitches)
        bypassSwitches.push_back ({ frame, on });
}

void EngineRenderer::Render (Vto::PluginInterface& engine, juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi,
                             bool monoInput, bool bypassed)
{
    // Queued switches change the state at their own frames; without them the flag holds from the
    // first frame.
    if (bypassSwitches.empty())
        isBypassed = bypassed;

    // The first block starts in its state, without a fade.
    if (std::exchange (isFirstBlock, false))
        engineShare = isBypassed ? 0.0f : 1.0f;

    // Prepare must have allowed at least one frame, else the loops below would not advance.
    const auto longestPiece = static_cast<int> (spareChannel.size());
    blockLength = audio.getNumSamples();
    pieceStart = outgoingCount = 0;
    outgoing.clear();

    // A full list ends a piece, so each further list needs a frame of its own.
    const auto lastPosition = std::max (0, blockLength - 1 - (midi.getNumEvents() - 1) / eventsPerList);

    for (const auto event : midi)
    {
        if (pieceStart == blockLength)
            break;

        // For 3000 events in 512 frames the last position is 511 - 2999 / 1024 = 509, which leaves
        // 510 and 511 for two further lists. An event behind the current piece moves up to its
        // start.
        const auto position = std::max (pieceStart, std::min (event.samplePosition, lastPosition));

        while (position - pieceStart >= longestPiece)
            RenderPiece (engine, audio, pieceStart + longestPiece, monoInput);

        // On false the piece ends just behind this event's frame, so that the next events start a
        // new list.
        if (! engine.addMidiEvent (event.data, event.numBytes, position - pieceStart))
            RenderPiece (engine, audio, position + 1, monoInput);
    }

    while (pieceStart < blockLength)
        RenderPiece (engine, audio, std::min (pieceStart + longestPiece, blockLength), monoInput);

    // A bypassed block keeps the host's events beside those of the engine.
    if (! bypassed)
        midi.clear();

    midi.addEvents (outgoing, 0, -1, 0);
    // Also brings the state into line if switches were dropped at the limit.
    isBypassed = bypassed;
    bypassSwitches.clear();
    nextSwitch = 0;
}

void EngineRenderer::RenderPiece (Vto::PluginInterface& engine, juce::AudioBuffer<float>& audio, int end,
                                  bool monoInput)
{
    const auto frames = end - pieceStart;
    const auto hasRight = audio.getNumChannels() > 1;
    float* channels[] = { audio.getWritePointer (0, pieceStart),
                          hasRight ? audio.getWritePointer (1, pieceStart) : spareChannel.data() };

    // Mono input feeds both sides, for the engine and for the bypassed signal alike.
    if (monoInput || ! hasRight)
        std::copy_n (channels[0], frames, channels[1]);

    const auto switches = nextSwitch < bypassSwitches.size();
    const auto passesInput = isBypassed || engineShare < 1.0f || switches;
    float* apart[] = { unheard[0].data(), unheard[1].data() };

    // Runs even in bypass. If the input may be heard, the output goes to separate buffers, so that
    // both are there to mix.
    engine.process (channels, passesInput ? apart : channels, frames);

    // Once bypass has faded out and this piece began with no switches queued, the input already
    // stands in `channels` and the loop can stop. When the engine returns it must run to the end,
    // since even a full share has to be copied over.
    for (int i = 0; passesInput && i < frames && (! isBypassed || engineShare > 0.0f || switches); ++i)
    {
        for (; nextSwitch < bypassSwitches.size() && bypassSwitches[nextSwitch].frame <= pieceStart + i; ++nextSwitch)
            isBypassed = bypassSwitches[nextSwitch].on;

        engineShare = juce::jlimit (0.0f, 1.0f, engineShare + (isBypassed ? -fadeStep : fadeStep));

        // With a share of 0.25, an input of 1.0 and an output of 0.2 give 0.8.
        for (int channel = 0; channel < 2; ++channel)
            channels[channel][i] += engineShare * (apart[channel][i] - channels[channel][i]);
    }

    pieceStart = end;
}

void EngineRenderer::AddOutgoingEvent (const uint8_t* bytes, int offsetInPiece)
{
    // A bypassed engine still ends the notes that it has begun.
    const auto beginsNote = (bytes[0] & 0xf0) == 0x90 && bytes[2] != 0;

    // The limit matches the space reserved in Prepare. A note-on with velocity 0 ends a note and
    // so passes.
    if (outgoingCount == mostOutgoingEvents || (isBypassed && beginsNote))
        return;

    ++outgoingCount;
    // Kept within the block: in a piece that starts at 500 of 512, an offset of 20 becomes 11.
    const auto offset = std::max (0, std::min (offsetInPiece, blockLength - 1 - pieceStart));
    outgoing.addEvent (bytes, longestShortMessage, pieceStart + offset);
}
