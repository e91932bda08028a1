/*
 * Follows measurements from the running audio to the data model that a page reads. A small bundle
 * loads a patch with a meter, a spectrum, a scope, an equaliser and an envelope follower, and its
 * description publishes their results as Info/Named entries. The tests bind to these names, play a
 * track and run messages until the values come near numbers worked out from the tone, because the
 * results arrive some time after the sound.
 */
#include "datamodel/Bindings.h"
#include "datamodel/ZunPluginDataModel.h"
#include "product/Linked.h"
#include "tools/support/ScratchFolder.h"

#include <gtest/gtest.h>

namespace
{
// The uids and targets must match those in the patch below. Follow is the modulator and not the
// plug-in Follower, which is its source, and parameter 5 of Gain is the one that its link moves.
constexpr auto description = R"({
    "name": "Spindra II", "vstid": "VNSP", "isSynth": false, "numInputs": 2, "numOutputs": 2,
    "initialPreset": "Init.vtop", "instrumentOutputGain": 2.0,
    "vuMeters": [ { "name": "Level", "target": "Meter", "channel": 1 } ],
    "modulatedValues": [ { "name": "Moved Gain", "uid": "Gain", "parameter": 5 } ],
    "modulatorSources": [ { "name": "Envelope", "uid": "Follow", "output": 0 } ],
    "curveSources": [ { "name": "Response", "uid": "Equaliser" }, { "name": "Spectrum", "uid": "Spectrum" },
                      { "name": "Wave", "uid": "Scope" } ] })";

constexpr auto parameters =
    R"({ "pg": [ "All" ], "p": [ { "n": "Boost", "pg": 0, "m": { "t": "Equaliser", "p": 16 }, "d": 0.5 } ] })";

constexpr auto patch = R"({
    "path": "@VtoInstrument", "uid": "Instrument", "parameters": [ 0.5, 0.5, 0.5, 0, 0, 0, 1 ],
    "fxs": [
        { "path": "@FXVU", "uid": "Meter", "pluginSettings": { "dbMode": true, "dbMin": -48 } },
        { "path": "@SPVIS", "uid": "Spectrum", "pluginSettings": { "sourceSelection": 0 } },
        { "path": "@SVIS", "uid": "Scope" },
        { "path": "@ENVFL", "uid": "Follower", "parameters": [ 1, 0, 0, 1, 0, 0, 1, 0 ] },
        { "path": "@MBEQ", "uid": "Equaliser" },
        { "path": "@Gain", "uid": "Gain" } ],
    "mods": [ { "path": "nQMod", "uid": "Follow", "qmodSourcePlugin": "Follower", "links": [ { "uid": "Gain", "p": 5 } ] } ] })";

/** A bundle whose patch measures its input, and whose description names the results. */
struct AnalysingBundle : ScratchFolder
{
    AnalysingBundle()
    {
        // The archive is a plain folder here, and the preset written into it has the name that
        // initialPreset gives.
        const std::string archive = "Contents/Resources/Spindra II/Content/data.vtoz/";
        Write (archive + "pluginDescription.json", description);
        Write (archive + "parameters.json", parameters);
        Write (archive + "presets/Init.vtop", patch);
    }
};

struct AnalysisThreads : testing::Test
{
    /** The top of a curve. */
    struct Highest
    {
        explicit Highest (const ElementPlotData& plot)
        {
            // An empty plot keeps point -1 and value 0, as there is no element to read.
            if (plot.size == 0)
                return;

            const auto* highest = std::max_element (plot.data, plot.data + plot.size);
            point = int (highest - plot.data);
            value = *highest;
        }

        int point = -1;
        float value = 0;
    };

    Binding<> Bind (const juce::String& name)
    {
        return { model.GetElement (name), [this, name] (int) { told.addIfNotAlreadyThere (name); } };
    }

    static bool Reaches (const std::function<double()>& read, double expected, double tolerance)
    {
        return RunMessagesUntil ([&] { return std::abs (read() - expected) <= tolerance; });
    }

    // The order counts: the files must exist before content points to them, and the content before
    // the processor is created. The player and the model refer to the processor, so they come
    // after it and are destroyed before it.
    const AnalysingBundle bundle;
    const BundleContent content { bundle.GetPath() };
    const std::unique_ptr<Processor> processor = CreateProcessor();
    Player player { *processor, 48000, 512 };
    ZunPluginDataModel model { processor->GetQueues(), &processor->GetWrapper() };
    juce::StringArray told;
};

constexpr float toneLevel = 0.5f; // of a running track
} // namespace

TEST_F (AnalysisThreads, TheModelShowsTheMeterTheSpectrumAndTheWave)
{
    auto level = Bind ("Info/Named/Level"), spectrum = Bind ("Info/Named/Spectrum"), wave = Bind ("Info/Named/Wave");
    const RunningTrack track (player);
    const auto decibels = juce::Decibels::gainToDecibels (toneLevel);

    // A level of 0.5 is -6.02 dB, which on a scale from -48 to 0 dB stands at 0.875.
    EXPECT_TRUE (Reaches ([&] { return level->GetValue(); }, 1 + decibels / 48, 0.01));
    EXPECT_TRUE (Reaches ([&] { return Highest (wave->GetPlotData()).value; }, 2 * toneLevel, 0.01));

    // 400 Hz is note 67.35, on an axis of 512 points from note 27 to 127.
    EXPECT_TRUE (Reaches ([&] { return Highest (spectrum->GetPlotData()).point; }, 206, 2));

    // A bin holds half of a sine, the window takes a decibel, and no point lies right on the bin.
    EXPECT_TRUE (Reaches ([&] { return Highest (spectrum->GetPlotData()).value; }, 1 + (decibels - 10) / 96, 0.02));

    // The tone is steady by now, so this asks that the curves go on being announced and not just
    // once.
    told.clear();
    EXPECT_TRUE (
        RunMessagesUntil ([&] { return told.contains ("Info/Named/Spectrum") && told.contains ("Info/Named/Wave"); }));
}

TEST_F (AnalysisThreads, TheEqualisersCurveFollowsAHostParameter)
{
    auto response = Bind ("Info/Named/Response");
    const RunningTrack track (player);
    // The top of a flat curve is 0, and so is that of an empty plot. Hence the wait and the check
    // of the size before the value is looked at.
    RunMessagesFor (200);
    ASSERT_EQ (response->GetPlotData().size, 512u);
    EXPECT_NEAR (Highest (response->GetPlotData()).value, 0, 1e-3);

    told.clear();
    player["Boost"].setValue (1);
    EXPECT_TRUE (RunMessagesUntil ([&] { return ! told.isEmpty(); }));
    EXPECT_TRUE (Reaches ([&] { return Highest (response->GetPlotData()).value; }, 12, 0.1));
    EXPECT_NEAR (Highest (response->GetPlotData()).point, 189, 2);
}

TEST_F (AnalysisThreads, AnEnvelopeFollowerMovesAGainThroughAQMod)
{
    auto envelope = Bind ("Info/Named/Envelope"), gain = Bind ("Info/Named/Moved Gain");
    const RunningTrack track (player);

    // The modulation scales the gain's position, and below its middle the gain is twice that.
    EXPECT_TRUE (Reaches ([&] { return envelope->GetValue(); }, toneLevel, 0.01));
    EXPECT_TRUE (Reaches ([&] { return gain->GetValue(); }, toneLevel / 2, 0.01));
    // The envelope of 0.5 takes the gain's position from 0.5 to 0.25, which is a gain of 0.5, so
    // the tone of 0.5 comes out at 0.25.
    EXPECT_TRUE (Reaches ([&] { return track.peak.load(); }, toneLevel * toneLevel, 0.01));
}
