// What holds for every type, at each processing level that it supports.
#include "TurnedKnobs.h"
#include "engine/TypeBench.h"
#include "engine/framework/Singletons.h"
#include "engine/shell/PatchMistakes.h"
#include "support/RealtimeProbe.h"
#include "synthfx/dsp/Generators.h"

#include <regex>

using namespace Vto;

namespace
{
// clang-format off
std::map<std::string, char const*> const notSavedAsLoaded {
    { "@MidiNoteFilter", "a load switches learning off" },
    { "@MidiPadPlayer", "a load switches learning off" },
    { "nCC", "a load switches learning off" },
    { "lXY", "a load switches learning off" },
    { "lSNAP", "a load lets go of the button that stores a snapshot" },
    { "lFreeDrawStepper", "a load switches recording off" },
};
// clang-format on

std::map<std::string, char const*> const meantToLeap {
    { "@Granulator", "it is silent until it is triggered" },
};

/** Knobs whose modulation does not set how a note begins. */
std::map<std::string, std::string> const startsByItself {
    { "@TapeStop", "Active|Rewind|Fast Forward" }, // on the plug-in they are for the whole tape, not for a note
    { "nMerger", "Value." },                       // the last one that moved is heard
    { "@Crossover2", ".*" },                       // the modulators of notes don't reach a splitter's own knobs
    { "@Crossover", ".*" },
    { "@Crossover4", ".*" },

    // These are the plug-in's, whatever the voice has.
    { "@FM4", "Shape.|Env. (Mode|Sync)" },
    { "@Saw", "DC Phase Link" },
    { "@MBEQ", "Band.* Type" },
    { "@TRF0", "HP" },
    { "@TRF", "HP" },
    { "nAdder", "Bipolar" },
    { "nVel", "Min|Max|Shape" },
    { "nOffVel", "Min|Max|Shape" },
    { "nCC", "Min|Max|Shape" },
    { "nBend", "Min|Max|Shape" },
    { "nAft", "Min|Max|Shape" },
    { "nPAft", "Min|Max|Shape" },
    { "nPos", "Min|Max|Shape" },
    { "nShap", "Min|Max|Shape" },
};

/** The text itself, and its number with a comma, in other units or alone. */
std::vector<std::string> waysToType (std::string const& shown)
{
    static std::regex const quantity (R"(x?([-+]?[0-9]+[.]?[0-9]*) ?(.*))");
    static std::tuple<char const*, double, char const*> const units[] {
        { "s", 1, " sec" }, { "s", 1000, " ms" }, { "ms", 1, "ms" },       { "ms", 0.001, " s" },
        { "kHz", 1, "k" },  { "kHz", 1000, "" },  { "Hz", 0.001, " kHz" }, { "Hz", 1, "" },
        { "dB", 1, " db" }, { "dB", 1, "" },      { "%", 1, "" },          { "", 1, "" },
    };

    std::vector<std::string> ways { shown };
    std::smatch parts;

    if (std::regex_match (shown, parts, quantity))
        for (auto const& [unit, factor, typedUnit] : units)
            if (parts[2] == unit)
            {
                auto number = fmt::format ("{:.6f}", std::stod (parts[1]) * factor);
                ways.push_back (number.replace (number.find ('.'), 1, ",") + typedUnit);
            }

    return ways;
}

class EveryType : public testing::TestWithParam<std::string>
{
protected:
    std::string const& id = GetParam();
    Signal const tone = sine (0.01, 256, 0.5f), longTone = sine (0.01, 4096, 0.5f);

    /** Calls with a fresh rig whose transport runs. */
    template <class F>
    void atEachLevel (F call)
    {
        for (bool const perVoice : { false, true })
        {
            if (! typeInfo (id).has (perVoice ? TypeFlag::perVoice : TypeFlag::global))
                continue;

            SCOPED_TRACE (perVoice ? "per voice" : "global");
            TypeRig rig (id, TypeRig::Setup { {}, perVoice, 2 });
            rig.startTransport();
            call (rig);
        }
    }

    /** One block in which a note begins and the one before ends. */
    bool playsFinite (TypeRig& rig, VtoPlugin& plugin, int step)
    {
        rig.release (48 + (step + 6) % 7 * 5);
        rig.press (48 + step % 7 * 5);
        rig.render (tone);

        auto* modulator = dynamic_cast<VtoModulator*> (&plugin);

        for (int output = 0; modulator != nullptr && output < modulator->getNumModulationOutputs(); ++output)
            if (! std::isfinite (modulator->getOutputValue (output)))
                return false;

        return isFinite (rig.left) && isFinite (rig.right);
    }

    /** Takes every parameter but the bypass through its range; answers the one at which the sound broke, or -1. */
    int sweep (TypeRig& rig, VtoPlugin& plugin)
    {
        for (float const value : { 1.0f, 0.4f, 0.0f })
        {
            for (int index = VtoPlugin::tempoSync; index < plugin.getNumParameters(); ++index)
            {
                plugin.setParameter (index, value);

                if (! playsFinite (rig, plugin, index))
                    return index;
            }
        }
        return -1;
    }
};

TEST (TypeTable, HasNoRowThatCannotBeCreated)
{
    EXPECT_GE (allTypes().size(), 238u); // patches may name any of them

    for (auto const& type : allTypes())
        EXPECT_NE (TypeRig::rackOf (type.id), "") << type.id;
}

TEST_P (EveryType, SavesWhatItLoaded)
{
    if (notSavedAsLoaded.count (id) > 0)
        return;

    atEachLevel (
        [] (TypeRig& rig)
        {
            for (int index = VtoPlugin::contextual; index < rig.plugin().getNumParameters(); ++index)
                rig.plugin().setParameter (index, 0.25f);

            rig.idle();
            auto const saved = rig.plugin().getState (false);
            ASSERT_TRUE (rig.reload());
            EXPECT_EQ (rig.plugin().getState (false), saved);
            EXPECT_THAT (findPatchMistakes (rig.json (rig.instrument.getState (false)), rig.instrument),
                         testing::IsEmpty());
        });
}

TEST_P (EveryType, UnderstandsWhatItShowsInAllTheWaysInWhichPeopleTypeIt)
{
    TypeRig rig (id);
    auto& plugin = rig.plugin();
    auto const textAt = [&] (int index, float v)
    {
        auto const text = plugin.getParameterDisplay (index, v);
        return text == "-0.0 dB" ? "0.0 dB" : text; // rounded to the same
    };

    for (int index = 0; index < plugin.getNumParameters(); ++index)
    {
        for (float const v : { 0.0f, 0.23f, 0.5f, 0.81f, 1.0f })
        {
            auto const shown = textAt (index, v);

            for (auto const& typed : waysToType (shown))
            {
                float const value = plugin.getParameterValueFromText (index, typed);
                EXPECT_EQ (textAt (index, value), shown) << plugin.getParameterName (index) << ": " << typed;
            }
        }

        EXPECT_EQ (plugin.getParameterValueFromText (index, "nonsense!"), plugin.getParameter (index))
            << plugin.getParameterName (index);
    }
}

TEST (TypedTexts, AreReadWithTheirUnits)
{
    struct
    {
        char const *id, *parameter, *typed, *shown;
    } const cases[] {
        { "@ADSR", "Attack", "1 s", "1.00 s" },
        { "@ADSR", "Attack", "1,5 s", "1.50 s" },
        { "@ADSR", "Attack", "1500ms", "1.50 s" },
        { "@ADSR", "Attack", "1500 msec", "1.50 s" },
        { "@ADSR", "Attack", "1.5 seconds", "1.50 s" },
        { "@MBEQ", "Band1 Freq", "3.49 kHz", "3.49 kHz" },
        { "@MBEQ", "Band1 Freq", "3490 Hz", "3.49 kHz" },
        { "@Pan", "Pan", "90:10", "90:10" },
        { "@Saw", "Pan", "0", "C" },
        { "@Qz4FilterTapDelay", "Tap 3 Pan", "0", "<C> " },
        { "@Qz4FilterTapDelay", "Tap 1 Pan", "C", "<C> " },
        { "@Qz4VintageFilter", "Cutoff", "0", "20.0 Hz" },
        { "@Saw", "Portamento", "0 ms", "Off" },
        { "@Gain", "Gain", "-8.0 dB", "-8.0 dB" },
        { "@Gain", "Gain", "-8 db", "-8.0 dB" },
        { "@Gain", "Gain", "-inf dB", "-oo" },
        { "@TapeStop", "Stop Time", "0,05 sec", "50 ms" },
        { "@TapeStop", "Max Rewind Speed", "2,5x", "x2.50" },
        { "@Saw", "Pitch", "7 st", "7" },
        { "@Gain", "Gain", "100 dB", "6.0 dB" },
        { "@Gain", "Bypass", "on", "ON" },
        { "@Gain", "Bypass", "OFF", "OFF" },
        { "@Gain", "Bypass", "0", "OFF" },
        { "@MBEQ", "Band1 Enabled", "0", "OFF" },
        { "@MBEQ", "Band2 Type", "0", "LowShelf" },
        { "@Limiter", "Oversample", "0", "OFF" },
        { "@Qz4MultiTapDelay", "To", "0", "Input " },
        { "@Saw", "Tempo sync", "1", "ON" },
        { "@FM4", "Algorithm", "2", "ALG2" },
        { "@FM4", "Shape1", "4", "Shape4" },
    };

    for (auto const& c : cases)
    {
        TypeRig rig (c.id);
        int const index = indexOf (rig.plugin(), c.parameter);
        float const v = rig.plugin().getParameterValueFromText (index, c.typed);
        EXPECT_EQ (rig.plugin().getParameterDisplay (index, v), c.shown) << c.id << " " << c.typed;
    }
}

TEST (WholeNumbers, SurviveTheDigitsOfAState)
{
    for (auto const& [id, parameter] : { std::pair ("@Saw", "Keytrack low"), { "@MidiCCFilter", "CC" } })
    {
        TypeRig rig (id);

        for (int number = 0; number < 128; ++number)
        {
            int const index = indexOf (rig.plugin(), parameter);
            rig.plugin().setParameter (index, (float) number / 127);
            auto const shown = rig.plugin().getParameterDisplay (index, rig.plugin().getParameter (index));
            rig.plugin().setState (rig.plugin().getState (false));
            EXPECT_EQ (rig.plugin().getParameterDisplay (index, rig.plugin().getParameter (index)), shown);
        }
    }
}

TEST_P (EveryType, PlaysEverySettingOfItsParametersWithoutAllocatingOrLocking)
{
    atEachLevel (
        [&] (TypeRig& rig)
        {
            auto& plugin = rig.plugin();
            int brokenBy = -1;
            long allocations = 0, locks = 0, waits = 0;

            // A thread of its own: on the one that made the engine, calls for the UI thread would run at once.
            std::thread (
                [&]
                {
                    RealtimeProbe const probe;
                    brokenBy = sweep (rig, plugin);
                    rig.stopTransport();
                    rig.startTransport();
                    playsFinite (rig, plugin, 0);

                    for (float const on : { 0.0f, 1.0f })
                    {
                        plugin.setParameter (VtoPlugin::bypass, on);
                        rig.render (longTone);
                    }

                    allocations = probe.GetAllocations(), locks = probe.GetLocks(), waits = probe.GetWaits();
                })
                .join();

            EXPECT_EQ (brokenBy, -1) << plugin.getParameterName (brokenBy);
            EXPECT_THAT ((std::array { allocations, locks, waits }), testing::Each (0));

            rig.idle();
            EXPECT_TRUE (playsFinite (rig, plugin, 0));
        });
}

TEST_P (EveryType, PlaysAfterAChangeOfRate)
{
    atEachLevel (
        [&] (TypeRig& rig)
        {
            for (float const rate : { 192000.0f, 44100.0f })
            {
                EXPECT_TRUE (playsFinite (rig, rig.plugin(), 0));
                rig.setSampleRate (rate);
                EXPECT_EQ (sweep (rig, rig.plugin()), -1) << rate;
            }
        });
}

TEST_P (EveryType, SurvivesSenselessSettings)
{
    for (auto const* nonsense : { "0", "-5", "37", "1e30", "-1e30", "\"text\"", "[[],7]", "null" })
    {
        SCOPED_TRACE (nonsense);

        atEachLevel (
            [&] (TypeRig& fresh)
            {
                auto state = stateOf (fresh.plugin());
                auto& settings = Ostrak::makeObject (state)["pluginSettings"];

                if (Ostrak::makeObject (settings).empty())
                    return;

                for (auto& setting : Ostrak::makeObject (settings))
                    setting.second = json (nonsense);

                TypeRig rig (id, TypeRig::Setup { settings.serialize(), fresh.plugin().processingLevel == 0, 1 });
                EXPECT_EQ (sweep (rig, rig.plugin()), -1);

                for (int index = 0; index < rig.plugin().getNumParameters(); ++index)
                    rig.plugin().getParameterDisplay (index, 1);
            });
    }
}

TEST_P (EveryType, IsFiniteAgainSoonAfterAnInputThatWasNot)
{
    if (TypeRig::rackOf (id) != "fxs")
        return;

    for (float const poison : { NAN, INFINITY })
    {
        TypeBench bench (48000);
        bench.add (id);
        auto input = sine (0.01, 3 * 48000, 0.5f);
        input[4800] = poison;
        EXPECT_TRUE (isFinite (slice (bench.render (input), 2 * 48000))) << poison;
    }
}

TEST_P (EveryType, StaysFiniteBehindALoopThatRanAway)
{
    if (TypeRig::rackOf (id) != "fxs")
        return;

    TypeBench bench (48000);
    bench.add (id);
    EXPECT_TRUE (isFinite (bench.render (noise (4800, 1e6f))));
}

TEST_P (EveryType, GivesTheSameInPlaceAndIntoSeparateBuffers)
{
    if (TypeRig::rackOf (id) != "fxs")
        return;

    auto const play = [&] (bool inPlace)
    {
        constexpr int frames = 4096, piece = 128;
        Ostrak::globalRandomState = 1;
        Belvik::Qz4M::seedRandom (1);
        TypeBench bench (48000);
        auto& effect = bench.add (id);
        bench.set (effect, "Dry/Wet", 0.7f);

        std::array input { noise (frames, 0.5f, 1), noise (frames, 0.5f, 2) };
        std::array output { constant (9, frames), constant (9, frames) };
        auto& written = inPlace ? input : output;

        for (int at = 0; at < frames; at += piece, bench.tick())
        {
            float *in[] { &input[0][(size_t) at], &input[1][(size_t) at] },
                *out[] { &written[0][(size_t) at], &written[1][(size_t) at] };
            effect.processRange (in, out, 0, piece);
        }
        return written;
    };

    auto const inPlace = play (true), separate = play (false);

    for (size_t const side : { 0u, 1u })
        EXPECT_EQ (peakOf (difference (inPlace[side], separate[side])), 0);
}

TEST_P (EveryType, SwitchesOffAndOnWithoutAClick)
{
    if (TypeRig::rackOf (id) != "fxs")
        return;

    atEachLevel (
        [&] (TypeRig& rig)
        {
            // It is at its crest wherever one block ends and the next begins.
            constexpr int period = TypeRig::rate / 50;
            auto const lowTone = generate (10 * period, [] (int i) { return 0.5 * std::cos (2 * M_PI * i / period); });

            Signal sound (2);

            auto const play = [&] (int blocks)
            {
                for (sound.erase (sound.begin(), sound.end() - 2); blocks > 0; --blocks)
                {
                    auto const& block = rig.render (lowTone);
                    sound.insert (sound.end(), block.begin(), block.end());
                }
                return clickIn (sound);
            };

            auto const switchTo = [&] (float value) { rig.plugin().setParameter (VtoPlugin::bypass, value); };

            rig.press (24);
            play (4);
            float const on = play (4);
            switchTo (0);
            float const leaving = play (1), off = play (2);
            switchTo (1);
            float const allowed = std::max (on, off) * 1.2f + 0.002f;
            EXPECT_LT (leaving, allowed) << on << ' ' << off;
            EXPECT_LT (play (2), allowed) << on << ' ' << off;
        });
}

TEST_P (EveryType, IsHardlyLouderWhileAKnobMovesThanWhereItRests)
{
    if (auto const rack = TypeRig::rackOf (id); (rack != "fxs" && rack != "oscs") || meantToLeap.count (id) > 0)
        return;

    Ostrak::globalRandomState = 1;
    Belvik::Qz4M::seedRandom (1);
    TurnedKnobs knobs (id);
    EXPECT_EQ (knobs.findBursts(), "");

    for (unsigned const seed : { 1u, 2u })
    {
        knobs.scatter (seed);
        EXPECT_EQ (knobs.findBursts(), "") << "scattered by " << seed;
    }
}

TEST_P (EveryType, ComesBackFromABypassWithoutItsOldSound)
{
    if (TypeRig::rackOf (id) != "fxs" || id == "@TapeStop") // which keeps its tape
        return;

    TypeRig rig (id), fresh (id);
    auto const silenceAfter = [] (TypeRig& played) { return peakOf (played.render (silence (48000))); };

    rig.render (noise (48000));
    rig.plugin().setParameter (VtoPlugin::bypass, 0);
    rig.render (silence (4800));
    rig.plugin().setParameter (VtoPlugin::bypass, 1);
    EXPECT_LE (silenceAfter (rig), 1.5f * silenceAfter (fresh) + 1e-4f);
}

TEST_P (EveryType, BeginsANoteWhereItsModulationStands)
{
    auto const rack = TypeRig::rackOf (id);
    auto const exception = startsByItself.find (id);
    std::regex const excepted ("Random Phase" + (exception != startsByItself.end() ? "|" + exception->second : ""));

    if (! typeInfo (id).has (TypeFlag::perVoice) || (rack != "fxs" && rack != "mods" && rack != "oscs"))
        return;

    // Each knob in turn follows the velocity in one rig, and stands there in the other.
    TypeRig::Setup const perVoice { {}, true, 2 };
    TypeRig modulated (id, perVoice), set (id, perVoice);
    auto& instrument = modulated.instrument;
    auto& velocity = *instrument.addTo (instrument.modulators, "nVel");
    velocity.setProcessingLevel (0);
    velocity.rebuildVoices (true, true);

    auto const beginNote = [] (TypeRig& rig, int index, float value, int noteVelocity)
    {
        rig.plugin().setParameter (index, value);
        rig.render (rig.tick);
        Ostrak::globalRandomState = 1;
        rig.send (0x90, 60, noteVelocity);
        auto const beginning = rig.render (2 * rig.tick);
        rig.release (60);
        rig.render (rig.rate / 20);
        return beginning;
    };

    for (bool const atDefaults : { true, false })
    {
        for (int index = VtoPlugin::contextual; index < set.plugin().getNumParameters(); ++index)
        {
            if (std::regex_match (set.plugin().getParameterName (index), excepted))
                continue;

            Ostrak::ModulationLinkModel link;
            link.targetUid = "It";
            link.parameter = index;
            link.mode = Ostrak::ModulationLink::unipolar;
            velocity.addModulationLink (link);

            for (int const noteVelocity : { 127, 32 })
            {
                auto const expected = beginNote (set, index, (float) noteVelocity / 127, noteVelocity);
                auto const heard = beginNote (modulated, index, 0, noteVelocity);
                EXPECT_LE (peakOf (difference (heard, expected)), 1e-3f)
                    << set.plugin().getParameterName (index) << " by " << noteVelocity
                    << (atDefaults ? "" : ", others turned");
            }

            velocity.removeModulationLink (0);

            for (auto* rig : { &modulated, &set })
                rig->plugin().setParameter (index, atDefaults ? rig->plugin().getParameterDefault (index) : 0.4f);
        }

        for (auto* rig : { &modulated, &set })
            for (int index = VtoPlugin::contextual; index < set.plugin().getNumParameters(); ++index)
                rig->plugin().setParameter (index, 0.4f);
    }
}

INSTANTIATE_TEST_SUITE_P (, EveryType, testing::ValuesIn (TypeRig::allIds()),
                          [] (auto const& row) { return TypeRig::nameOf (row.param); });
} // namespace
