// All oscillators over the whole keyboard.
#include "engine/framework/Singletons.h"
#include "engine/oscillators/OscRig.h"

namespace
{
/** What an oscillator promises beyond what every type does. A new one is checked here from when it gets a row. */
struct Model
{
    std::string id;
    int numParameters;
    double hzAtKey69; // 0: it has no pitch
    float bound;      // of its wave
    OscRig::Values values = {};
    std::string state = R"("pluginSettings":{})";
};

std::string const fourTimes = R"("pluginSettings":{"hiq":true,"oversampleAmount":2})";
OscRig::Values const synced { { "Master Sync", 1 }, { "Slave Pitch", 1 } };

// clang-format off
std::vector<Model> const models {
    { "@4SINE",     23, 440, 1.01f },
    { "@Silent",    11, 0,   0 },
    { "@Noise",     14, 0,   1.3f },
    { "@Saw",       19, 220, 1.01f },
    { "@Saw",       19, 0,   1.01f, synced },
    { "@Sqr",       16, 220, 1.01f },
    { "@Sqr",       16, 0,   1.01f, synced },
    { "@Tri",       13, 220, 1.01f },
    { "@Tri",       13, 220, 1.01f, { { "Shape", 0 } } },
    { "@SSAW",      13, 440, 3, { { "Detune", 0 }, { "Mix", 0 } } },
    { "@Anlg",      21, 220, 2, { { "Unison detune", 0 } } },
    { "@Anlg",      21, 0,   2, synced, fourTimes },
    { "@SAnlg",     20, 220, 2 },
    { "@SAnlg",     20, 0,   2, synced, fourTimes },
    { "@Velmora",   54, 220, 2.5f },
    { "@Velmora",   54, 220, 2.5f, {}, fourTimes },
    { "@TarselOsc", 35, 440, 1.01f },
    { "@MODFM",     14, 440, 1.01f },
    { "@MODFM",     14, 440, 1.01f, { { "Ratio", 1 } } },
    { "@FM4",       68, 440, 1.01f, { { "Attack1", 0 }, { "FM Amount", 0.1f } } },
    { "@SCycle",    0, 440, 2, {}, R"("levels":[0,1])" },
    { "@WGO",       0, 440, 4, { { "Damping", 1 }, { "Coupling", 1 }, { "Feedback", 1 } }, R"("levels":[0,1])" },
    { "@WTOSC",     0, 440, 1, {}, R"("sample":"wavetables/sine.vtos","pluginSettings":{"numWavetablesIdx":0,"wavetableLengthIdx":0})" },
    { "@MSAMP",     0, 440, 2, {}, R"("sample":"samples/sine.vtos")" },
    { "@Sampler",   0, 440, 2, {}, R"("sample":"samples/sine.vtos")" },
};
// clang-format on

ContentRig::Files content()
{
    ContentRig::Files files;
    addSample (files, "wavetables/sine", wavOf ({ sine (1.0 / 512, 16 * 512) }));
    addSample (files, "samples/sine", wavOf ({ sine (440.0 / 48000, 48000) }), R"({"k":69})");
    return files;
}

struct EveryOscillator : testing::TestWithParam<Model>
{
    EveryOscillator()
    {
        for (auto const& [parameter, value] : model.values)
            rig.set (parameter, value);
    }

    Model const& model = GetParam();
    ContentRig rig { model.id, model.state, content() };
};

void PrintTo (Model const& model, std::ostream* out) { *out << model.id; }
} // namespace

TEST_P (EveryOscillator, IsBoundedOnAllKeysAndAtPitchInTheMiddle)
{
    if (model.numParameters > 0)
    {
        EXPECT_EQ (rig.plugin().getNumParameters(), model.numParameters);
    }

    for (float const rate : { 44100.0f, 192000.0f })
    {
        rig.setSampleRate (rate);

        for (float const shift : { 0.0f, 1.0f, 0.5f })
        {
            rig.set ("Pitch Shift", shift);

            for (int key = 0; key < 128; ++key)
                ASSERT_LE (peakOf (rig.play (key, 1024)), model.bound)
                    << rate << " Hz, shift " << shift << ", key " << key;
        }

        auto const sound = slice (rig.play (69, (int) rate / 2), (int) rate / 10);
        EXPECT_EQ (peakOf (sound) > 0.01, model.bound > 0) << rate;

        if (model.hzAtKey69 > 0)
        {
            // The fundamental is the lowest strong partial, and within a sixth of a semitone.
            auto const level = [&] (double ratio) { return levelAt (sound, ratio * model.hzAtKey69 / rate); };
            EXPECT_GT (level (1), 0.2 * rmsOf (sound)) << rate;
            EXPECT_GT (level (1), 2 * std::max ({ level (0.25), level (0.5), level (0.98), level (1.02) })) << rate;
        }
    }
}

TEST_P (EveryOscillator, LevelAndPanMoveOverAWholeTickHoweverTheBlocksAreCut)
{
    constexpr int settled = 4000, moving = 1500;

    // The right side of the same note, whose knob moves at the end of the first part, or stays where it is.
    auto const played = [&] (std::string const& knob, float from, float to, int blockFrames)
    {
        Ostrak::globalRandomState = 1;
        rig.set (knob, from);
        rig.play (45, settled);
        rig.set (knob, to);
        Signal sound;

        while (sound.size() < moving)
        {
            rig.hear (blockFrames);
            sound.insert (sound.end(), rig.right.begin(), rig.right.end());
        }

        rig.set (knob, from);
        return sound;
    };

    for (auto const& [knob, from, to] : { std::tuple ("Level", 1.0f, 0.0f), { "Pan", 1.0f, 0.0f } })
        for (int const blockFrames : { 37, 500 })
        {
            played (knob, from, from, blockFrames); // no voice is new from here on
            auto const still = played (knob, from, from, blockFrames), moved = played (knob, from, to, blockFrames);
            float gain = 1, steepest = 0;
            int last = -1;

            // The gain of each frame that is loud enough to tell it.
            for (int i = 0; i < moving; ++i)
                if (std::abs (still[(size_t) i]) > 0.2f * peakOf (still))
                {
                    float const now = moved[(size_t) i] / still[(size_t) i];
                    steepest = std::max (steepest, std::abs (now - gain) / (float) (i - last));
                    gain = now;
                    last = i;
                }

            EXPECT_LT (steepest, 1.3f / TypeRig::tick) << knob << ", blocks of " << blockFrames;
            EXPECT_LT (gain, model.bound > 0 ? 0.02 : 2) << knob;
        }
}

TEST_P (EveryOscillator, ComesBackAtThePresentLevel)
{
    constexpr float soft = 0.05f;

    dynamic_cast<Vto::VtoOsc&> (rig.plugin()).oscSettings.skipRenderingIfZeroLevel = true;
    rig.set ("Level", soft);
    float const softest = peakOf (rig.play (45, 4000));

    for (auto const& [knob, resting, heard] : { std::tuple ("Bypass", 0.0f, 1.0f), { "Level", 0.0f, soft } })
    {
        rig.set ("Level", 1);
        rig.play (45, 4000);
        rig.set (knob, resting);
        rig.hear (4000);
        EXPECT_EQ (peakOf (rig.hear (1000)), 0) << knob;

        rig.set ("Level", soft);
        rig.set (knob, heard);
        EXPECT_LE (peakOf (rig.hear (1000)), 1.5f * softest) << knob;
    }
}

INSTANTIATE_TEST_SUITE_P (, EveryOscillator, testing::ValuesIn (models),
                          [] (auto const& row) { return row.param.id.substr (1) + std::to_string (row.index); });

TEST (Oscillators, DrawTheirWavesAtAnySize)
{
    struct Drawing
    {
        char const *id, *parameter;
        int cycles;
    };

    for (auto const [id, parameter, cycles] : { Drawing { "@Saw", "Invert", 2 },
                                                { "@Sqr", "PW", 1 },
                                                { "@Tri", "Shape", 2 },
                                                { "@SSAW", "Mix", 2 },
                                                { "@Anlg", "Gap", 1 },
                                                { "@SAnlg", "PW", 1 },
                                                { "@Velmora", "SAW Level1", 1 },
                                                { "@TarselOsc", "Shape1", 2 },
                                                { "@MODFM", "Mod Index", 2 } })
    {
        SCOPED_TRACE (id);
        OscRig rig (id);
        auto const before = rig.drawn (0, 512, 8);
        EXPECT_GT (levelAt (before, 8.0 * cycles / 512), 0.3 * rmsOf (before));

        for (int const numPoints : { 0, 1, 3 })
            EXPECT_TRUE (isFinite (rig.drawn (7, numPoints, numPoints)));

        auto& waves = dynamic_cast<Ostrak::ISampleDataProviderInterface&> (rig.plugin());
        auto const shown = rig.shownWave();
        EXPECT_FALSE (shown->update (waves.changeCounter));

        rig.set (parameter, 0.9f);
        EXPECT_TRUE (shown->update (waves.changeCounter));
        EXPECT_GT (peakOf (difference (rig.drawn (0, 512, 8), before)), 0.1);
    }
}

TEST (Oscillators, TextsNameWhatSounds)
{
    struct Text
    {
        char const *id, *parameter;
        float value;
        char const* shown;
    };

    for (auto const& [id, parameter, value, shown] : {
             Text { "@Noise", "Type", 0.99f, "Pink" },
             { "@Noise", "Cutoff", 1, "22.00 kHz" },
             { "@Anlg", "Unison mode", 0.9f, "-.2.2" },
             { "@SAnlg", "Slave Pitch", 0.5f, "24.000000" },
             { "@Velmora", "Noise Color", 0.25f, "White" },
             { "@Velmora", "Semitones2", 0, "-60" },
             { "@TarselOsc", "Shap3", 0.5f, "Ramp" },
             { "@TarselOsc", "Transpose1", 0.02083333f, "-23" }, // as it is saved
             { "@FM4", "Algorithm", 0.5f, "ALG8" },
             { "@FM4", "Coarse1", 0.5f, "00" },
             { "@FM4", "Attack4", 0.2f, "121 ms" },
             { "@FM4", "Mute1", 0, "ON" },
         })
        EXPECT_EQ (textOf (OscRig (id).plugin(), parameter, value), shown) << id;
}
