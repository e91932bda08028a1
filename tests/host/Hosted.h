#pragma once

// The finished bundle in a host.

#include "support/BareDisplay.h"
#include "support/MessageLoop.h"
#include "support/Tones.h"
#include "tools/host/Player.h"
#include "tools/host/Vst3Host.h"

#include <gtest/gtest.h>

inline const juce::File bundle (SPINDRA_BUNDLE);

struct DesktopOfAHost : testing::Environment
{
    void SetUp() override { SurviveBareDisplay(); }
};

inline const auto* const desktop = testing::AddGlobalTestEnvironment (new DesktopOfAHost);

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

    explicit Track (const juce::File& from = bundle) : plugin (LoadVst3 (from)) {}

    /** Plays a tone of 440 Hz, or silence. */
    Performance Play (double seconds, double hertz = 440)
    {
        Performance tone (player, MakeSine (2, rate, seconds, hertz), rate);
        tone.PlayUntil (seconds);
        return tone;
    }

    std::unique_ptr<juce::AudioPluginInstance> plugin;
    Player player { *plugin, rate, 512 };
};
