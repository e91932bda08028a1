#pragma once

// The finished plug-in in a host, with a tape as its content.

#include "support/MessageLoop.h"
#include "support/Tones.h"
#include "tools/host/Player.h"
#include "tools/host/Vst3Host.h"
#include "tools/support/ScratchFolder.h"
#include "tools/support/Signals.h"

#include <gtest/gtest.h>

inline const juce::File bundle (TAPE_BUNDLE);

/** A bundle whose content is a plain folder, for a test to change. */
struct BundleCopy
{
    BundleCopy()
    {
        bundle.copyDirectoryTo (root);
        content.deleteFile();
        juce::File (SPINDRA_SOURCE_DIR "/tests/tape/archive").copyDirectoryTo (content);
    }

    const ScratchFolder folder;
    const juce::File root = juce::File (folder.GetPath()).getChildFile (bundle.getFileName());
    const juce::File content = root.getChildFile ("Contents/Resources/Spindra II/Content/data.vtoz");
};

/** The plug-in's own bytes, out of the envelope in which the host keeps them. */
inline std::string SaveState (juce::AudioPluginInstance& plugin)
{
    juce::MemoryBlock envelope, bytes;
    plugin.getStateInformation (envelope);
    const auto xml = juce::AudioProcessor::getXmlFromBinary (envelope.getData(), int (envelope.getSize()));
    bytes.fromBase64Encoding (xml->getChildElementAllSubText ("IComponent", {}));
    return { bytes.begin(), bytes.end() };
}

inline void RestoreState (juce::AudioPluginInstance& plugin, const std::string& bytes)
{
    juce::XmlElement xml ("VST3PluginState");
    xml.createNewChildElement ("IComponent")
        ->addTextElement (juce::MemoryBlock (bytes.data(), bytes.size()).toBase64Encoding());

    juce::MemoryBlock envelope;
    juce::AudioProcessor::copyXmlToBinary (xml, envelope);
    plugin.setStateInformation (envelope.getData(), int (envelope.getSize()));
}

/** The engine's patch inside a saved state. */
inline juce::var SavePatch (juce::AudioPluginInstance& plugin)
{
    const auto state = SaveState (plugin);
    const auto start = state.find ('{');
    return juce::JSON::parse (state.substr (start, state.rfind ('}', state.find ("PRESETNAME")) + 1 - start));
}

inline std::string MakeState (const std::string& patch) { return std::string ("ULMS\0\0\0\0", 8) + patch; }

inline void RestorePatch (juce::AudioPluginInstance& plugin, const juce::var& patch)
{
    RestoreState (plugin, MakeState (juce::JSON::toString (patch).toStdString()));
}

/** The plug-ins of one kind, such as "mods". Effects stand one level deeper. */
inline juce::Array<juce::var>& GetList (const juce::var& patch, const char* key)
{
    return *(patch[key].isArray() ? patch[key] : patch[key]["a"]).getArray();
}

inline float TapeTime (double seconds) { return float ((seconds - 0.02) / (8 - 0.02)); }

/** Plays a sound from its beginning, up to one time after the other. */
class Performance
{
public:
    Performance (Player& player, juce::AudioBuffer<float> source, double rate)
        : input (std::move (source)), output (input), player (player), rate (rate)
    {
    }

    void PlayUntil (double seconds)
    {
        const auto start = std::exchange (position, int (seconds * rate));
        player.Play (output, start, position);
    }

    double GetPitch (double seconds) const { return MeasurePitch (output, rate, seconds); }
    float GetPeak (double from, double to) const { return MeasurePeak (output, rate, from, to); }
    float GetChange (double from, double to) const
    {
        return MeasureDifference (input, output, int (from * rate), int (to * rate));
    }

private:
    juce::AudioBuffer<float> input, output;
    Player& player;
    const double rate;
    int position = 0;
};

/** An instance on a stereo track. */
struct Track
{
    static constexpr double rate = 48000;

    explicit Track (const juce::File& from = bundle, int blockSize = 512)
        : plugin (LoadVst3 (from)), player (*plugin, rate, blockSize)
    {
        plugin->setPlayHead (&player.transport);
    }

    /** Appends to a list of the patch, such as "mods", the plug-in of this JSON text. */
    void Add (const char* list, const juce::String& state)
    {
        const auto patch = SavePatch (*plugin);
        GetList (patch, list).add (juce::JSON::parse (state));
        RestorePatch (*plugin, patch);
    }

    /** Plays the sound on both channels, and answers the left one. */
    signals::Signal Render (signals::Signal left)
    {
        auto right = left;
        float* channels[] { left.data(), right.data() };
        juce::AudioBuffer<float> sound (channels, 2, int (left.size()));
        player.Play (sound, 0, sound.getNumSamples());
        return left;
    }

    /** Plays a tone of 440 Hz, or silence. */
    Performance Play (double seconds, double hertz = 440)
    {
        Performance tone (player, MakeSine (2, rate, seconds, hertz), rate);
        tone.PlayUntil (seconds);
        return tone;
    }

    std::unique_ptr<juce::AudioPluginInstance> plugin;
    Player player;
};

/** Round and round through silence, so that "Dry/Wet" is a plain volume control. */
inline void KeepRewinding (Track& track)
{
    track.player["On Rewind End"].setValue (0.6f);
    for (const auto on : { 0.0f, 1.0f })
    {
        track.player["Rewind"].setValue (on);
        track.Play (0.01, 0);
    }
}

/** Of a tape that keeps rewinding, after this much time: what is missing of a click. */
inline float MeasureWet (Track& track, double seconds)
{
    const auto frames = int (seconds * Track::rate);
    return 1 - 2 * track.Render (signals::impulse (frames, frames - 1, 0.5f)).back();
}
