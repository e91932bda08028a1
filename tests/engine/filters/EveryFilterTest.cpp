// One table of all filter types, with every variant and every mode, and what each of them must do.
#include "tests/engine/filters/FilterBench.h"

namespace
{
/** In poles: how steeply the response rises far below the centre, and falls far above it. */
struct Shape
{
    int rises, falls;
    int atCentre = 0; // of a response that is level at both ends: -1 for a notch, 1 for a peak
};

constexpr Shape allPass { 0, 0 }, notch { 0, 0, -1 }, peak { 0, 0, 1 };
constexpr Shape lowPass (int poles) { return { 0, poles }; }
constexpr Shape highPass (int poles) { return { poles, 0 }; }
constexpr Shape bandPass (int poles) { return { poles / 2, poles / 2 }; }

struct Mode
{
    Knobs knobs;
    std::optional<Shape> shape; // none: not told by its slopes
};

using Modes = std::vector<Mode>;
using Variants = std::vector<std::string>; // texts of "pluginSettings"

struct Filter
{
    std::string id;
    float centre; // Hz, with the cutoff at 0.5
    Modes modes;
    Variants variants { "{}" };
    float calmResonance = 0;       // at which the shape is measured
    float ceiling = 100;           // for noise of 4 at full resonance
    std::string resonance = "Rez"; // empty: it has none
    std::string cutoff = "Cutoff";
    float noResonance = 0;
};

/** The positions of a selector, from 0 to 1 in equal steps. */
Modes selector (std::string const& name, std::vector<Shape> const& shapes, Knobs const& others = {})
{
    Modes modes;

    for (auto const& shape : shapes)
    {
        modes.push_back ({ others, shape });
        modes.back().knobs.push_back ({ name, (float) (modes.size() - 1) / (float) (shapes.size() - 1) });
    }
    return modes;
}

Modes operator+ (Modes a, Modes const& b)
{
    a.insert (a.end(), b.begin(), b.end());
    return a;
}

/** Each value of a number with both values of a switch. */
Variants variants (std::string const& number, int count, std::string const& flag)
{
    Variants all;

    for (int i = 0; i < count; ++i)
        for (std::string on : { "false", "true" })
            all.push_back ("{\"" + number + "\":" + std::to_string (i) + ",\"" + flag + "\":" + on + "}");

    return all;
}

Variants xpanderVariants()
{
    Variants all;

    for (int i = 0; i < 18; ++i)
        all.push_back ("{\"oversample\":" + std::to_string (1 + i / 9) + ",\"cutoffApproximationMode\":"
                       + std::to_string (i / 3 % 3) + ",\"distortionModel\":" + std::to_string (i % 3) + "}");

    return all;
}

std::vector<Filter> allFilters()
{
    auto const stepped = variants ("oversample", 3, "cutoffApproximation");
    auto const accuracies = variants ("accuracy", 5, "internalClipping");
    Variants const sines { "{}", R"({"approximateCutoff":true})" };

    auto const ladderTaps = selector ("Output", { lowPass (1), lowPass (2), lowPass (3), lowPass (4), lowPass (1),
                                                  lowPass (2), lowPass (3), lowPass (4) });
    std::vector const vaSvfTaps { lowPass (2), highPass (2), bandPass (2), notch, lowPass (2) };
    auto const poleMixes =
        selector ("Mode", { lowPass (1), lowPass (2), lowPass (3), lowPass (4), bandPass (2), bandPass (4),
                            highPass (1), highPass (2), highPass (3), highPass (4), notch, peak });
    Modes const rippled { { {}, std::nullopt } };
    constexpr Shape risesAbove { 0, -2 };

    return {
        { "@TEVF", 400, selector ("Drive", { lowPass (4), lowPass (4) }), stepped },
        { "@TRF0", 641, selector ("HP", { lowPass (2), highPass (2) }), sines },
        { "@TRF", 641, selector ("HP", { lowPass (4), highPass (4) }), sines },
        { "@TRANSFLT", 320, { { {}, lowPass (4) } } },
        { "@OTAF", 641,
          selector ("Mode", { lowPass (4), highPass (4), bandPass (4) }, { { "12dB", 0 } })
              + selector ("Mode", { lowPass (2), highPass (2), bandPass (2) }, { { "12dB", 1 } }),
          stepped },
        { "@SH101F", 641, selector ("12dB", { lowPass (2), lowPass (4) }), stepped },
        { "@SVF", 1110, selector ("Mode", { lowPass (2), highPass (2), bandPass (2), notch, peak }), accuracies, 0.3f,
          1000 },
        { "@SVF2", 1110, selector ("Mode", { lowPass (4), highPass (4), bandPass (4), notch, peak }), accuracies, 0.3f,
          1e5f },
        { "@QRLFVA1",
          320,
          selector ("Output", { lowPass (1), highPass (1), allPass, lowPass (1) }),
          { "{}" },
          0,
          100,
          "" },
        { "@QRLFSVF", 320,
          selector ("Output", vaSvfTaps, { { "SEM", 0 } }) + selector ("Output", vaSvfTaps, { { "SEM", 1 } }) },
        { "@QRLFKorg35", 320, selector ("Output", { lowPass (2), highPass (1), lowPass (2) }) },
        { "@QRLFKesh", 320, ladderTaps },
        { "@QRLFDiode", 160, ladderTaps, { "{}" }, 0, 200 },
        { "@XPANDF", 392, poleMixes, xpanderVariants(), 0.1f },
        { "@DIOD", 400, { { {}, lowPass (4) } } },
        { "@1PLP", 641, selector ("#6", { lowPass (1), highPass (1) }), { "{}" }, 0, 200, "" },
        { "@RCSMPL",
          260,
          selector ("#6", { lowPass (1), highPass (1), bandPass (2) }),
          { "{}", R"({"cutoffSmoothingTimeMs":20})" },
          0,
          100,
          "" },
        { "@2PLP", 561, { { {}, lowPass (2) } }, { "{}" }, 0.9f, 1.01f, "#6" },
        { "@2ZHP", 561, { { {}, risesAbove } }, { "{}" }, 1, 100, "#6" },
        { "@Wah", 688, selector ("Low Mix", { bandPass (2), lowPass (1) }), { "{}" }, 0, 100, "Rez", "Frequency" },
        { "@Formant", 0, rippled, variants ("accuracy", 2, "useTwoStages"), 0, 100, "", "Morph" },
        { "@COMB", 0, rippled, { "{}" }, 0, 200, "Feedback", "Cutoff", 0.5f },
        { "@Allpass", 0, rippled, { "{}" }, 0, 400, "Feedback", "Cutoff", 0.5f },
    };
}

class EveryFilter : public testing::TestWithParam<Filter>
{
protected:
    /** play() for each variant in each mode, on a fresh bench. */
    void forEachMode (float rate, std::function<void (Mode const&)> const& play)
    {
        for (auto const& variant : filter.variants)
        {
            for (auto const& mode : filter.modes)
            {
                SCOPED_TRACE (variant + testing::PrintToString (mode.knobs) + " at " + std::to_string (rate));
                effect = &bench.emplace (rate).add (filter.id, variant);

                for (auto const& [name, value] : mode.knobs)
                    set (name, value);

                play (mode);
            }
        }
    }

    /** Neither loud noise nor a leaping cutoff upsets it. */
    void expectCalmAt (float rate)
    {
        auto const loud = noise (4096, 4);

        forEachMode (rate,
                     [&] (Mode const&)
                     {
                         set (filter.resonance, 1);

                         for (float cutoff : { 0.5f, 0.8f, 0.95f, 1.0f, 1.0f, 1.0f, 0.6f, 0.3f, 0.0f, 0.0f, 1.0f })
                         {
                             set (filter.cutoff, cutoff);
                             ASSERT_LT (peakOf (bench->render (loud)), filter.ceiling) << "cutoff " << cutoff;
                         }

                         set (filter.cutoff, 0.7f);
                         set (filter.resonance, filter.noResonance);
                         bench->render (silence ((int) rate / 4));
                         EXPECT_LT (peakOf (bench->render (silence (1024))), 1e-4);
                     });
    }

    void set (std::string const& name, float value)
    {
        if (! name.empty())
            turn (*bench, *effect, name, value);
    }

    Filter const& filter = GetParam();
    std::optional<TypeBench> bench;
    Vto::VtoEffect* effect = nullptr;
};

void PrintTo (Filter const& filter, std::ostream* out) { *out << filter.id; }

double decibelsAt (Signal const& impulseResponse, double cyclesPerFrame)
{
    std::complex<double> total, phasor = 1, turn = std::polar (1.0, 2 * Vto::piAs<double> * cyclesPerFrame);

    for (double sample : impulseResponse)
        total += sample * std::exchange (phasor, phasor * turn);

    return toDecibels (std::abs (total));
}

TEST_P (EveryFilter, SoundsLikeTheNameOfItsMode)
{
    constexpr float rate = 192000, quiet = 0.001f; // room above the centre, and nothing saturates

    forEachMode (rate,
                 [&] (Mode const& mode)
                 {
                     if (! mode.shape)
                         return;

                     set (filter.cutoff, 0.5f);
                     set (filter.resonance, filter.calmResonance);
                     bench->render (silence (8192)); // the glides end

                     auto const response = bench->render (impulse (16384, 0, quiet));
                     auto const at = [&] (double ratio) { return decibelsAt (response, ratio * filter.centre / rate); };

                     // A kernel that holds its input for several steps leaks a little, far down the steepest slope.
                     bool const atFloor = mode.shape->rises == 4 && at (1 / 8.0) - at (16) < -55;

                     EXPECT_NEAR (atFloor ? 4 : (at (1 / 8.0) - at (1 / 16.0)) / 6, mode.shape->rises, 0.45);
                     EXPECT_NEAR ((at (8) - at (16)) / 6, mode.shape->falls, 0.45);

                     if (mode.shape->rises == 0 && mode.shape->falls == 0)
                     {
                         EXPECT_EQ (std::clamp ((int) ((at (1) - at (16)) / 3), -1, 1), mode.shape->atCentre);
                     }
                 });
}

TEST_P (EveryFilter, NeverRunsAwayAndFallsSilent) { expectCalmAt (44100); }

TEST_P (EveryFilter, NeverRunsAwayAndFallsSilentAtAHighRate) { expectCalmAt (192000); }

TEST_P (EveryFilter, IsNoLouderWhenItsCutoffLeapsThanWhereverItRests)
{
    constexpr int step = 882; // 20 ms
    auto const hiss = noise (4 * step, 0.5f);
    auto const input =
        generate (4 * step, [&] (int i) { return hiss[(size_t) i] + 0.5f - (float) (i % 401) / 401; }); // and a saw

    forEachMode (44100,
                 [&] (Mode const&)
                 {
                     float atRest = 0, leaping = 0;

                     for (int i = 0; i <= 10; ++i)
                     {
                         set (filter.cutoff, (float) i / 10);
                         bench->render (input);
                         atRest = std::max (atRest, peakOf (bench->render (input)));
                     }

                     for (float const cutoff : { 0.0f, 1.0f, 0.0f, 0.9f, 0.1f, 0.8f, 0.0f, 0.6f, 0.2f, 1.0f, 0.3f })
                     {
                         set (filter.cutoff, cutoff);
                         leaping = std::max (leaping, peakOf (bench->render (slice (input, 0, step))));
                     }

                     EXPECT_LT (toDecibels (leaping / atRest), 8);
                 });
}

// Two kernels that resonate side by side would beat, and one that steps would whistle.
TEST_P (EveryFilter, SweepsWithoutATraceOfTheControlTicks)
{
    constexpr int ticksPerSweep = 43, numSweeps = 4, numTicks = ticksPerSweep * numSweeps, length = numTicks * 128;
    constexpr int cycles = 300; // 600 Hz
    auto const tone = sine ((double) cycles / length, length, 0.1f);
    Signal heard;

    effect = &bench.emplace().add (filter.id);
    set (filter.resonance, 0.5f);

    for (int i = 0; i < numTicks; ++i)
    {
        auto const turn = (float) i / ticksPerSweep * 2 * Vto::pi;
        effect->setParameter (knobIndex (*effect, filter.cutoff), 0.5f + 0.1f * std::sin (turn));
        auto const piece = bench->render (slice (tone, i * 128, (i + 1) * 128));
        heard.insert (heard.end(), piece.begin(), piece.end());
    }

    auto const energyAround = [&] (int centre)
    {
        double energy = 0;

        for (int side = -6; side <= 6; ++side)
            energy += std::pow (levelAt (heard, (double) (centre + side * numSweeps) / length), 2);

        return energy;
    };

    double const trace = energyAround (cycles - numTicks) + energyAround (cycles + numTicks);
    EXPECT_LT (10 * std::log10 (trace / energyAround (cycles)), -34);
}

TEST_P (EveryFilter, GoesFromModeToModeWithoutAClick)
{
    constexpr int length = 172 * 128, cycles = 28; // a bass tone that can be repeated
    auto const tone = sine ((double) cycles / length, length, 0.5f);
    float const remembered = filter.id == "@OTAF" ? 0.04f : 1e-3f; // its feedback dies away over seconds
    std::vector<Signal> settled;

    forEachMode (44100,
                 [&] (Mode const&)
                 {
                     bench->render (tone);
                     settled.push_back (bench->render (tone));
                 });

    for (size_t i = 0; i < settled.size(); ++i)
    {
        auto const& variant = filter.variants[i / filter.modes.size()];
        auto const& mode = filter.modes[i % filter.modes.size()];

        if (i % filter.modes.size() == 0)
        {
            effect = &bench.emplace().add (filter.id, variant);
            bench->render (tone);
        }

        for (auto const& [name, value] : mode.knobs)
            effect->setParameter (knobIndex (*effect, name), value); // heard from the next tick on

        SCOPED_TRACE (variant + testing::PrintToString (mode.knobs));
        auto const heard = bench->render (tone);
        EXPECT_LT (clickIn (heard), 0.005f);
        EXPECT_LT (peakOf (slice (difference (heard, settled[i]), length / 2)), remembered);
    }
}

// A clipper can hide such a sample from the output, and leave the filter finite but deaf.
TEST_P (EveryFilter, HearsAgainAfterASampleThatWasNotFinite)
{
    auto const input = noise (2048, 0.1f);

    forEachMode (44100,
                 [&] (Mode const&)
                 {
                     set (filter.resonance, filter.noResonance);
                     bench->render (input);
                     auto const expected = slice (bench->render (input), 1024);

                     for (float poison : { NAN, INFINITY })
                     {
                         bench->render (impulse (8192, 3, poison));
                         auto const error = difference (slice (bench->render (input), 1024), expected);
                         EXPECT_LT (rmsOf (error), 0.05 * rmsOf (expected)) << poison;
                     }
                 });
}

TEST_P (EveryFilter, KeepsItsSidesApart)
{
    TypeBench stereo;
    auto& stereoEffect = stereo.add (filter.id);

    if (! filter.resonance.empty())
        turn (stereo, stereoEffect, filter.resonance, filter.noResonance); // one of them hisses

    stereo.render (silence (22050));

    Signal left = noise (1024), right = silence (1024);
    stereo.render (left, right);
    EXPECT_GT (peakOf (left), 1e-3);
    EXPECT_LT (peakOf (right), 1e-6);
}

TEST_P (EveryFilter, DryWetMovesOverAWholeTickHoweverTheBlocksAreCut)
{
    auto const input = noise (1000, 0.1f);

    for (int const blockFrames : { 37, 128 })
    {
        auto const heard = [&] (float from, float to)
        {
            effect = &bench.emplace().add (filter.id);
            set (filter.resonance, filter.noResonance + 0.2f); // a comb without feedback changes nothing
            set ("Dry/Wet", from);
            bench->render (noise (20000, 0.1f));
            set ("Dry/Wet", to);
            return bench->render (input, blockFrames);
        };

        auto const wet = heard (1, 1), dry = heard (0, 0), moved = heard (1, 0);
        float const audible = 0.3f * peakOf (difference (wet, dry));
        float share = 1, steepest = 0;
        int last = -1;

        // Told by the frames in which the filter has changed the sound most.
        for (int i = 0; i < 1000; ++i)
            if (float const change = wet[(size_t) i] - dry[(size_t) i]; std::abs (change) > audible)
            {
                float const now = (moved[(size_t) i] - dry[(size_t) i]) / change;
                steepest = std::max (steepest, std::abs (now - share) / (float) (i - last));
                share = now;
                last = i;
            }

        EXPECT_LT (steepest, 1.3f / 128);
        EXPECT_LT (share, 0.5);
    }
}

INSTANTIATE_TEST_SUITE_P (, EveryFilter, testing::ValuesIn (allFilters()),
                          [] (auto const& info) { return info.param.id.substr (1); });
} // namespace
