#include "engine/effects/EffectCases.h"

#include <thread>

namespace
{
std::string const folder = "panelPresets/@CustomShaper/", bent = "0 0 3\n-1\n0\n0.5\n", straight = "0 0 2\n-1\n1";

void load (Vto::VtoPlugin& shaper, std::string const& model, float drive = 1)
{
    picojson::value program { picojson::object { { "model", picojson::value (model) } } };
    shaper.setProgramState (program, false);
    shaper.setParameter (indexOf (shaper, "Drive"), drive);
}

TEST (CustomShaper, PlaysWhatIsSoundOfAModel)
{
    struct Case
    {
        std::string text;
        float drive;
        Signal output; // of 1, -1 and 0
    };

    std::string huge = "0 0 0";

    for (int i = 0; i <= 100000; ++i)
        huge += "\n" + std::to_string (i - 50000);

    for (auto const& c : {
             Case { bent, 1, { 0.50012f, -0.99951f, 0 } },
             Case { bent, 0, { 0.50122f, -0.99513f, 0 } },
             Case { "0 0 -7\r\n-2e38\r\nnan\r\ninf\r\ntext\r\n0\r\n1e38", 1, { 0.50012f, -0.99951f, 0 } },
             Case { straight, 0.5f, { 0.325f, -0.325f, 0 } }, // an odd curve gets no make-up
             Case { huge, 1, { 1, -1, 0 } },
             Case { "0 0 5\n0.5\n1\n1\n1\n1", 1, { 0, -0.5f, 0 } },
             Case { "0 0 1\n4", 1, { 0, 0, 0 } },
             Case { "0 0 2\n0\n0", 1, { 0, 0, 0 } },
         })
    {
        TypeBench bench (44100, "{}", { { folder + "more/model.dat", c.text } });
        auto& shaper = bench.add ("@CustomShaper");
        load (shaper, "more/model", c.drive);
        bench.tick();
        shaper.clearAllVoices(); // whose "Drive" would glide
        EXPECT_THAT (bench.render ({ 1, -1, 0 }), isNear (c.output)) << c.text.substr (0, 40);
    }
}

TEST (CustomShaper, KeepsItsCurveButSavesTheNameOfAModelThatItCannotUse)
{
    TypeBench bench (44100, "{}",
                     { { folder + "straight.dat", straight },
                       { folder + "bent.dat", bent },
                       { folder + "empty.dat", "" },
                       { folder + "headless.dat", "0 0\n1\n2" },
                       { folder + "nothing.dat", "0 0 2\nnan\nnan" },
                       { "panelPresets/outside.dat", bent } });
    auto& shaper = bench.add ("@CustomShaper");
    load (shaper, "straight");

    for (std::string name : { "", "missing", "empty", "headless", "nothing", "../outside", "..\\outside", "/bent" })
    {
        load (shaper, name);
        EXPECT_THAT (drawnCurveOf (shaper, 4), isNear ({ -1, -0.5f, 0, 0.5f })) << name;
        EXPECT_EQ (stateOf (shaper).get ("model").to_str(), name);
    }
}

TEST (CustomShaperThreads, ChangeTheModelWhileItSounds)
{
    TypeBench bench (44100, "{}", { { folder + "a.dat", bent }, { folder + "b.dat", "0 0 3\n0.98\n0.99\n1" } });
    auto& shaper = bench.add ("@CustomShaper");
    std::atomic<bool> done { false };
    std::atomic<int> blocks { 0 };

    std::thread audio (
        [&]
        {
            for (; ! done; ++blocks)
                ASSERT_LE (peakOf (bench.render (sine (0.01, 256))), 1.01f);
        });

    for (int i = 0; i < 200 || (blocks < 200 && ! HasFailure()); ++i)
        load (shaper, i % 2 == 0 ? "a" : "b");

    done = true;
    audio.join();
}
} // namespace
