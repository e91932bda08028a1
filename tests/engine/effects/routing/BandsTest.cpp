#include "engine/TypeBench.h"
#include "engine/effects/routing/BandedEffect.h"

namespace
{
struct Banded : TypeBench
{
    explicit Banded (std::string const& type, std::string const& settings = "{}")
        : effect (dynamic_cast<Vto::BandedEffect&> (add (type)))
    {
        auto state = stateOf (effect);
        Ostrak::makeObject (state)["pluginSettings"] = json (settings);
        EXPECT_TRUE (effect.setState (state));
    }

    void silence (size_t band) { set (*effect.bands[band].group->addEffect ("@Sanitize", {}), "Threshold", 0); }

    double decibelsAt (double hz)
    {
        return toDecibels (levelAt (slice (render (sine (hz / 44100, 30000)), 15000), hz / 44100));
    }

    Vto::BandedEffect& effect;
};

TEST (Crossovers, SplitWhereTheyAreSet)
{
    std::tuple<char const*, char const*, float, char const*, double, double> const cases[] {
        { "@Crossover2", "{}", 0, "OFF", 3550, 0 },
        { "@Crossover2", "{}", 0.74f, "Low", 3550, -6.02 },
        { "@Crossover2", "{}", 0.75f, "Hi", 3550, -6.02 },
        { "@Crossover2", R"({"precision":1})", 1, "Hi", 3550, -6.02 },
        { "@Crossover2", R"({"precision":2,"maxFreq":1900})", 1, "Hi", 1000, -6.02 },
        { "@Crossover2", R"({"minFreq":0,"maxFreq":0})", 1, "Hi", 30, 0 },
        { "@Crossover", "{}", 0.17f, "Low", 100, -6.02 },
        { "@Crossover", "{}", 0.5f, "Mid", 500, -0.03 },
        { "@Crossover", "{}", 0.84f, "Hi", 2500, -6.02 },
        { "@Crossover4", "{}", 0, "OFF", 1000, 0 },
        { "@Crossover4", "{}", 0.125f, "Low", 260, -6.02 },
        { "@Crossover4", "{}", 0.375f, "Mid1", 2100, -6.02 },
        { "@Crossover4", "{}", 0.625f, "Mid2", 2100, -6.15 },
        { "@Crossover4", "{}", 0.875f, "Hi", 6000, -6.12 },
    };

    for (auto const& [type, settings, solo, text, hz, decibels] : cases)
    {
        Banded crossover (type, settings);
        crossover.set (crossover.effect, "Soloed Band", solo);
        EXPECT_EQ (textOf (crossover.effect, "Soloed Band", solo), text);
        EXPECT_NEAR (crossover.decibelsAt (hz), decibels, 0.03) << type << settings << text;
    }
}

TEST (Crossovers, BandsAddUpFlat)
{
    for (auto const& [type, settings] : { std::pair ("@Crossover", "{}"),
                                          { "@Crossover", R"({"approximateCutoff":true})" },
                                          { "@Crossover", R"({"maxLow":9000})" },
                                          { "@Crossover2", "{}" },
                                          { "@Crossover4", "{}" } })
    {
        Banded crossover (type, settings);
        crossover.effect.setParameter (Vto::VtoEffect::firstOwnParameter, 1);

        for (double const hz : { 50, 500, 700, 2000, 2500, 7000, 20000 })
            EXPECT_NEAR (crossover.decibelsAt (hz), 0, 0.005) << type << settings << hz;
    }
}

TEST (Crossovers, StayCalmWhenTheirFrequencyJumps)
{
    for (auto const* type : { "@Crossover2", "@Crossover", "@Crossover4" })
    {
        for (double const hz : { 60, 300, 2000 })
        {
            Banded crossover (type);
            auto const tone = sine (hz / 44100, 60000, 0.25f);
            auto const points = crossover.effect.getNumParameters() - 1;
            float loudest = 0;

            for (int from = 0, length = 441; from + length < 60000; from += length, length = length * 7 % 4409)
            {
                for (int point = Vto::VtoEffect::firstOwnParameter; point < points; ++point)
                    crossover.effect.setParameter (point, (float) (length % 2));

                loudest = std::max (loudest, peakOf (crossover.render (slice (tone, from, from + length))));
            }

            EXPECT_LT (toDecibels (loudest / 0.25), 3) << type << hz;
        }
    }
}

TEST (Crossovers, ASoloNeitherClicksNorBringsBackOldSound)
{
    for (auto const* type : { "@Crossover2", "@Crossover", "@Crossover4" })
    {
        Banded crossover (type);
        crossover.effect.bands[0].group->addEffect ("@Delay", {});
        crossover.render (constant (0.5f, 44100));

        for (bool const highsAlone : { true, false, true })
        {
            crossover.effect.setParameter (crossover.effect.getNumParameters() - 1, highsAlone);
            auto const output = crossover.render (constant (0.5f, 44100));
            EXPECT_LT (clickIn (output), 1e-3) << type << highsAlone;
            EXPECT_EQ (std::abs (output.back()) < 1e-3, highsAlone) << type;
        }

        crossover.render (constant (0, 4410));
        crossover.set (crossover.effect, "Soloed Band", 0);
        EXPECT_LT (peakOf (crossover.render (constant (0, 44100))), 1e-3) << type;
    }
}

TEST (Crossovers, EachBandPlaysThroughItsGroupUntilThatIsBypassedOrDeleted)
{
    Banded crossover ("@Crossover");
    auto& bands = crossover.effect.bands;
    crossover.silence (1);
    crossover.silence (2);
    EXPECT_NEAR (crossover.decibelsAt (100), -6.02, 0.03);
    EXPECT_LT (crossover.decibelsAt (1000), -70);

    crossover.set (*bands[1].group, "Bypass", 0);
    EXPECT_NEAR (crossover.decibelsAt (2500), -6.02, 0.03);

    crossover.instrument.deletePlugin (bands[2].group->getUid());
    EXPECT_NEAR (crossover.decibelsAt (2500), 0, 0.03);

    crossover.silence (2);
    crossover.reload();
    EXPECT_NEAR (crossover.decibelsAt (2500), -6.02, 0.03);
}

TEST (Crossovers, AProgramBringsItsBandsAndLeavesAloneThoseItLacks)
{
    Banded crossover ("@Crossover4"), source ("@Crossover4");
    crossover.silence (3);
    source.silence (1);

    auto program = stateOf (source.effect);
    EXPECT_EQ (program.get ("Mid1").get ("uid").to_str(), source.effect.getUid() + "_MID1");
    EXPECT_EQ (program.get ("hi").get ("instanceName").to_str(), "Hi Processor");

    Ostrak::makeObject (program).erase ("hi");
    EXPECT_FALSE (crossover.effect.setProgramState (program, false));
    EXPECT_EQ (crossover.effect.bands[1].group->getUid(), "_1_" + source.effect.getUid() + "_MID1");

    source.silence (3);
    EXPECT_EQ (crossover.render (noise (1000)), source.render (noise (1000)));
}

TEST (MidSide, TakesTheSignalApartAndPutsItTogetherAgain)
{
    std::tuple<int, float, float, float> const cases[] {
        { -1, 1, 0.75f, 0.25f },
        { 0, 1, 0.25f, -0.25f },
        { 1, 1, 0.5f, 0.5f },
        { 1, 0.5f, 0.625f, 0.375f },
    };

    for (auto const& [silenced, dryWet, expectedLeft, expectedRight] : cases)
    {
        Banded midSide ("@MSPR");
        midSide.set (midSide.effect, "Dry/Wet", dryWet);

        if (silenced >= 0)
            midSide.silence ((size_t) silenced);

        Signal left { 0.75f }, right { 0.25f };
        midSide.render (left, right);
        EXPECT_EQ (left[0], expectedLeft);
        EXPECT_EQ (right[0], expectedRight);
    }
}
} // namespace
