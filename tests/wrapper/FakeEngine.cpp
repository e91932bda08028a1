/*
 * Implements an engine whose output a test can work out by hand, and the functions through which
 * the wrapper obtains its engine, content, pages and editor. MIDI events are counted into the
 * piece under way until process closes it, so each rendered stretch of a block leaves one entry.
 * State takes two steps as well: setChunk parks the text and idle applies it.
 */
#include "FakeEngine.h"

#include "wrapper/EngineAccess.h"
#include "wrapper/StateBlock.h"

FakeEngine::FakeEngine (Vto::HostInterface& wrapper) : host (wrapper)
{
    // Room is made here so that process, which stops noting at the capacity, does not allocate
    // while it renders.
    pieces.reserve (100);
    youngest = this;
}

bool FakeEngine::addMidiEvent (const uint8_t* bytes, int, int sampleOffset)
{
    // Echoes note-ons of channel 1 and no other message.
    if (bytes[0] == 0x90)
        host.midiOut (bytes, sampleOffset);

    EXPECT_LT (next.events, 1024);
    next.lastOffset = sampleOffset;
    // False means that this event was taken and the list is now full: the 1024th call returns it,
    // and process must run before the next event.
    return ++next.events < 1024;
}

void FakeEngine::process (float** in, float** out, int frames)
{
    // An event must lie inside its piece, so one at offset 511 needs at least 512 frames.
    EXPECT_TRUE (frames > 0 && frames > next.lastOffset && frames <= longestPiece);

    for (int i = 0; i < frames; ++i)
    {
        out[0][i] = in[0][i] / 2;
        out[1][i] = -in[1][i];
    }

    next.frames = frames;

    if (pieces.size() < pieces.capacity())
        pieces.push_back (next);

    next = {};
}

void FakeEngine::idle()
{
    if (parked.empty())
        return;

    // The exchange empties parked, so a chunk is applied once however often idle runs.
    const auto list = juce::JSON::parse (juce::String (std::exchange (parked, {})));
    ++loads;

    // A shorter list leaves the remaining values alone, and surplus entries are ignored.
    for (int i = 0; i < std::min (numParameters, list.size()); ++i)
        values[i] = list[i];
}

int FakeEngine::getChunk (void** data)
{
    juce::var list;

    for (const auto& value : values)
        list.append (value.load());

    // Kept in a member because the caller gets a pointer into it, which holds until the next call.
    chunk = juce::JSON::toString (list, true).toStdString();
    *data = chunk.data();
    return int (chunk.size());
}

std::string InstalledProduct::Save (juce::AudioProcessor& plugin)
{
    juce::MemoryBlock state;
    plugin.getStateInformation (state);
    return std::string (BytesOf (state));
}

void InstalledProduct::WritePreset (const juce::File& file, float value)
{
    // Six decimals, so 0.125 becomes "[0.125000]".
    const auto chunk = "[" + std::to_string (value) + "]";
    const auto state = StateBlock { 0, chunk, "Saved under another name" }.Write();
    ASSERT_EQ (PluginPresetFile::Write (file, state, GetProductDescription(), {}).code, 0);
}

std::unique_ptr<Vto::PluginInterface> CreateEngine (Vto::HostInterface& host, const juce::File&, const juce::String&)
{
    return std::make_unique<FakeEngine> (host);
}

juce::String ReadContentSku (const juce::File& archive) { return archive.loadFileAsString(); }
juce::String ReadContentProductCode (const juce::File&) { return {}; }

LoadedPage LoadPage (const PageFile&) { return {}; }

std::unique_ptr<juce::AudioProcessorEditor> CreateEditor (const EditorContext& context)
{
    struct ListeningEditor final : juce::AudioProcessorEditor, PluginWrapperListener
    {
        explicit ListeningEditor (PluginWrapper& w) : AudioProcessorEditor (*w.GetPlugin()), wrapper (w)
        {
            wrapper.AddListener (this);
        }

        ~ListeningEditor() override
        {
            wrapper.RemoveListener (this);
            // JUCE expects a processor to be told before its editor is gone. Doing it here lets a
            // test simply delete the editor.
            processor.editorBeingDeleted (this);
        }

        PluginWrapper& wrapper;
    };

    return std::make_unique<ListeningEditor> (context.wrapper);
}
