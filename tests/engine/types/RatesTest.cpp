// A project that moves to another sample rate keeps its sound.
#include "engine/dsp/Fft.h"
#include "engine/framework/Singletons.h"
#include "synthfx/dsp/Generators.h"
#include "tools/support/TypeRig.h"

#include <gmock/gmock.h>

#include <map>

using namespace signals;

namespace
{
constexpr float defaults = -1;
constexpr double clickAt = 0.05, noteAt = 0.6, noteLength = 0.3, end = 1.2; // seconds

/** A click and a note that are the same at every rate. */
Signal inputAt (int rate)
{
    return generate ((int) (end * rate),
                     [rate] (int i)
                     {
                         double const t = (double) i / rate, fromClick = (t - clickAt) / 50e-6, into = t - noteAt;
                         double x = 0.9 * std::exp (-fromClick * fromClick);

                         if (into > 0 && into < noteLength)
                             for (int partial = 1; partial <= 14; ++partial)
                                 x += 0.2 * std::min ({ 1.0, into * 200, (noteLength - into) * 200 })
                                      * std::sin (2 * M_PI * 441 * partial * into) / partial;
                         return x;
                     });
}

struct Measures
{
    std::array<double, 7> decibels; // in the octaves from 62.5 Hz to 8 kHz
    double middle = 0;              // of the energy, in seconds: a longer tail moves it
    double cents = 0;               // the pitch, where one stands out
};

Measures measure (Signal sound, int rate)
{
    Measures measures;

    for (size_t i = 0; i < sound.size(); ++i)
        measures.middle += sound[i] * sound[i] * (double) i / rate;

    measures.middle /= dot (sound, sound) + 1e-20;

    Vto::RealFft const fft (rate < 64000 ? 1 << 16 : 1 << 17);
    sound.resize ((size_t) fft.size());
    std::vector<std::complex<float>> bins (sound.size() / 2 + 1);
    fft.forward (sound.data(), bins.data());

    auto const binAt = [&] (double hz) { return bins.begin() + (int) (hz * fft.size() / rate); };
    auto const energyIn = [&] (double from, double to)
    {
        return std::accumulate (binAt (from), binAt (to), 1e-20,
                                [] (double sum, auto bin) { return sum + std::norm (bin); });
    };

    for (size_t i = 0; i < measures.decibels.size(); ++i)
        measures.decibels[i] = 10 * std::log10 (energyIn (62.5 * (1 << i), 125 * (1 << i)) / rate / rate);

    auto const top =
        std::max_element (binAt (40), binAt (8000), [] (auto a, auto b) { return std::norm (a) < std::norm (b); });
    double const below = std::abs (top[-1]), here = std::abs (top[0]), above = std::abs (top[1]);
    double const hz =
        ((double) (top - bins.begin()) + (above - below) / (4 * here - 2 * (above + below))) * rate / fft.size();

    if (hz > 40 && energyIn (0.97 * hz, 1.03 * hz) > 0.8 * energyIn (20, 20000))
        measures.cents = 1200 * std::log2 (hz);

    return measures;
}

/** The answers to the click and to the note. */
std::array<Measures, 2> play (std::string const& id, float knobs, int rate)
{
    Ostrak::globalRandomState = 1;
    Belvik::Qz4M::seedRandom (67); // by which crackles and glitches fall alike at both rates

    TypeRig rig (id);
    rig.setSampleRate ((float) rate);
    rig.setTempo (120);

    for (int i = Vto::VtoPlugin::contextual; knobs != defaults && i < rig.plugin().getNumParameters(); ++i)
        if (auto const name = rig.plugin().getParameterName (i); name != "Dry/Wet" && name != "Mix")
            rig.plugin().setParameter (i, knobs);

    rig.idle();
    rig.startTransport();

    auto const input = inputAt (rate);
    Signal sound;

    for (int block = 0; block < std::lround (end * 100); ++block)
    {
        for (double const at : { clickAt, noteAt })
        {
            if (block == std::lround (at * 100))
                rig.press (69);
            if (block == std::lround ((at + noteLength) * 100))
                rig.release (69);
        }

        auto const piece = slice (input, block * rate / 100, (block + 1) * rate / 100);
        rig.render (rig.playsNotes ? silence (rate / 100) : piece);

        sound.insert (sound.end(), rig.left.begin(), rig.left.end());
    }

    int const middle = (int) std::lround (noteAt * rate);
    return { measure (slice (sound, 0, middle), rate), measure (slice (sound, middle), rate) };
}

// clang-format off
std::map<std::string, char const*> const differ {
    { "@Decimator",           "holds samples, and which ones depends on the rate" },
    { "@SineShaper",          "folds a click into overtones, and those above half the rate come back elsewhere" },
    { "@WaveFolder",          "likewise" },
    { "@Tube",                "likewise" },
    { "@Velmora",             "likewise, with a note" },
    { "@FM4",                 "its operators hear each other a frame late" },
    { "@RingMod",             "the click meets its carrier near zero, a few frames late" },
    { "@Qz4FrequencyShifter", "its quadrature filters cover a share of the rate" },
    { "@Phaser",              "its highest notches lie where the rate bends all-passes" },
    { "@Qz4Phaser",           "likewise" },
    { "@Chorus",              "its delays last whole frames" },
    { "@Qz4FuzzWah",          "distorts the ringing of a filter: a little difference grows" },
    { "@Qz4TalkBox",          "moves by chance" },
    { "@Qz4VocalDoubler",     "moves by chance" },
    { "@Qz4VocalHarmonizer",  "splices where the sound's periods allow" },
};
// clang-format on

/** Where all knobs stand besides their defaults, so that filters ring and noises are heard. */
float knobsOf (std::string const& id)
{
    constexpr float usual = 0.6f;
    std::map<std::string, float> const others {
        { "@OTAF", 0.8f }, { "@SH101F", 0.7f }, { "@TRANSFLT", 0.3f }, { "@TapeStop", defaults } // it would stand
    };
    auto const found = others.find (id);
    return found != others.end() ? found->second : usual;
}

class Rates : public testing::TestWithParam<std::string>
{
};

TEST_P (Rates, KeepTheSound)
{
    if (differ.count (GetParam()) > 0)
        return;

    for (float const knobs : { defaults, knobsOf (GetParam()) })
    {
        auto const at48k = play (GetParam(), knobs, 48000), at96k = play (GetParam(), knobs, 96000);

        for (size_t part = 0; part < at48k.size(); ++part)
        {
            SCOPED_TRACE (fmt::format ("the {}, knobs at {}", part == 0 ? "click" : "note", knobs));
            auto const &expected = at48k[part], &heard = at96k[part];
            double const loudest = *std::max_element (expected.decibels.begin(), expected.decibels.end());

            if (loudest < -90)
                continue;

            for (size_t octave = 0; octave < expected.decibels.size(); ++octave)
                if (expected.decibels[octave] > loudest - 30)
                    EXPECT_NEAR (heard.decibels[octave], expected.decibels[octave], 1.5) << 62.5 * (1 << octave);

            EXPECT_NEAR (heard.middle / expected.middle, 1, 0.05);

            if (expected.cents > 0 && heard.cents > 0)
                EXPECT_NEAR (heard.cents, expected.cents, 5);
        }
    }
}

INSTANTIATE_TEST_SUITE_P (, Rates, testing::ValuesIn (TypeRig::allIds()),
                          [] (auto const& row) { return TypeRig::nameOf (row.param); });
} // namespace
