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
Signal makeInput (int rate)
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

/** Of one sound, or of the mean of several that chance has made different. */
Measures measure (std::vector<Signal> const& sounds, int rate)
{
    Vto::RealFft const fft (rate < 64000 ? 1 << 16 : 1 << 17);
    std::vector<std::complex<float>> bins ((size_t) fft.size() / 2 + 1);
    std::vector<double> energies (bins.size());
    double energy = 1e-20;
    Measures measures;

    for (auto sound : sounds)
    {
        for (size_t i = 0; i < sound.size(); ++i)
            measures.middle += sound[i] * sound[i] * (double) i / rate;

        energy += dot (sound, sound);
        sound.resize ((size_t) fft.size());
        fft.forward (sound.data(), bins.data());

        for (size_t i = 0; i < bins.size(); ++i)
            energies[i] += std::norm (bins[i]) / (double) sounds.size();
    }

    measures.middle /= energy;

    auto const binAt = [&] (double hz) { return energies.begin() + (int) (hz * fft.size() / rate); };
    auto const energyIn = [&] (double from, double to) { return std::accumulate (binAt (from), binAt (to), 1e-20); };

    for (size_t i = 0; i < measures.decibels.size(); ++i)
        measures.decibels[i] = 10 * std::log10 (energyIn (62.5 * (1 << i), 125 * (1 << i)) / rate / rate);

    auto const top = std::max_element (binAt (40), binAt (8000));
    double const below = std::sqrt (top[-1]), here = std::sqrt (top[0]), above = std::sqrt (top[1]);
    double const hz =
        ((double) (top - energies.begin()) + (above - below) / (4 * here - 2 * (above + below))) * rate / fft.size();

    if (hz > 40 && energyIn (0.97 * hz, 1.03 * hz) > 0.8 * energyIn (20, 20000))
        measures.cents = 1200 * std::log2 (hz);

    return measures;
}

/** The answers to the click and to the note. */
std::pair<Signal, Signal> play (std::string const& id, float knobs, Signal const& input, int rate, uint32_t seed)
{
    Ostrak::globalRandomState = seed;
    Belvik::Qz4M::seedRandom (seed);

    TypeRig rig (id);
    rig.setSampleRate ((float) rate);
    rig.setTempo (120);

    for (int i = Vto::VtoPlugin::contextual; knobs != defaults && i < rig.plugin().getNumParameters(); ++i)
        if (auto const name = rig.plugin().getParameterName (i); name != "Dry/Wet" && name != "Mix")
            rig.plugin().setParameter (i, knobs);

    rig.idle();
    rig.startTransport();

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
    return { slice (sound, 0, middle), slice (sound, middle) };
}

/** How many sounds it takes until chance has no part in their mean. One of each other type is enough. */
std::map<std::string, size_t> const numSounds {
    { "@Noise", 4 }, { "@SSAW", 8 }, { "@Qz4TapeDelay", 4 }, { "@Qz4CadrelMKII", 24 }, { "@Qz4VinylNoise", 80 }
};

std::array<Measures, 2> measureAnswers (std::string const& id, float knobs, int rate)
{
    static std::map<int, Signal> inputs;
    auto& input = inputs[rate];

    if (input.empty())
        input = makeInput (rate);

    auto const found = numSounds.find (id);
    size_t const count = found != numSounds.end() ? found->second : 1;
    auto seed = 1 + 1000 * (uint32_t) testing::UnitTest::GetInstance()->random_seed(); // 0 unless tests are shuffled
    std::vector<Signal> toClick, toNote;

    for (size_t i = 0; i < count; ++i, seed += 2) // an even one draws as the next odd one does
    {
        auto [click, note] = play (id, knobs, input, rate, seed);
        toClick.push_back (std::move (click));
        toNote.push_back (std::move (note));

        if (i == 1 && toNote[0] == toNote[1]) // with these knobs its noise is off
            break;
    }

    return { measure (toClick, rate), measure (toNote, rate) };
}

// clang-format off
std::map<std::string, char const*> const differ {
    { "@Decimator",           "holds samples, and which ones depends on the rate" },
    { "@Qz4Decimator",        "likewise, and on chance" },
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
        { "@OTAF", 0.8f },
        { "@SH101F", 0.7f },
        { "@TRANSFLT", 0.3f },
        { "@Qz4PitchShifter", 0.65f },  // else the click falls on a splice
        { "@Qz4VintagePhaser", 0.65f }, // or into a notch
        { "@TapeStop", defaults },      // it would stand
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
        auto const at48k = measureAnswers (GetParam(), knobs, 48000), at96k = measureAnswers (GetParam(), knobs, 96000);

        for (size_t part = 0; part < at48k.size(); ++part)
        {
            SCOPED_TRACE (fmt::format ("the {}, knobs at {}", part == 0 ? "click" : "note", knobs));
            auto const &expected = at48k[part], &heard = at96k[part];
            double const loudest = *std::max_element (expected.decibels.begin(), expected.decibels.end());

            if (loudest < -90)
                continue;

            for (size_t octave = 0; octave < expected.decibels.size(); ++octave)
                if (expected.decibels[octave] > loudest - 30)
                {
                    EXPECT_NEAR (heard.decibels[octave], expected.decibels[octave], 1.5) << 62.5 * (1 << octave);
                }

            EXPECT_NEAR (heard.middle / expected.middle, 1, 0.05);

            if (expected.cents > 0 && heard.cents > 0)
            {
                EXPECT_NEAR (heard.cents, expected.cents, 5);
            }
        }
    }
}

INSTANTIATE_TEST_SUITE_P (, Rates, testing::ValuesIn (TypeRig::allIds()),
                          [] (auto const& row) { return TypeRig::nameOf (row.param); });
} // namespace
