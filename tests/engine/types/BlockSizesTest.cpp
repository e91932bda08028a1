// A bounce is the same at every buffer size.
#include "RandomPatches.h"
#include "engine/framework/Singletons.h"
#include "engine/instrument/Patches.h"
#include "synthfx/dsp/Generators.h"

#include <gmock/gmock.h>

using namespace signals;

namespace
{
constexpr int rate = InstrumentRig::rate;

/** What a host plays: notes and controllers, and automation, which begins a block of its own. */
struct Phrase
{
    struct Message
    {
        int frame, status, data1, data2;
    };

    struct Turn
    {
        int frame;
        char const* uid;
        int parameter;
        float value;
    };

    std::vector<Message> messages;
    std::vector<Turn> turns = {};
    int length = rate;

    /** The transport runs, and an effect product hears noise. */
    Signal playedOn (InstrumentRig& rig, int blockSize) const
    {
        rig.instrument.rendersOffline = true;
        rig.longestBlock = blockSize;
        rig.startTransport();

        Signal const input = noise (length, 0.3f);
        Signal heard;
        auto message = messages.begin();
        auto turn = turns.begin();

        for (int done = 0, end; done < length; done = end)
        {
            for (; turn != turns.end() && turn->frame <= done; ++turn)
                rig.find (turn->uid)->setParameter (turn->parameter, turn->value);

            end = std::min ({ done + blockSize, length, turn != turns.end() ? turn->frame : length });

            for (; message != messages.end() && message->frame < end; ++message)
                rig.send (message->status, message->data1, message->data2, message->frame - done);

            rig.render (slice (input, done, end));
            heard.insert (heard.end(), rig.left.begin(), rig.left.end());
        }

        return heard;
    }
};

struct RandomPhrase : Phrase, private Dice
{
    explicit RandomPhrase (unsigned seed) : Dice (seed)
    {
        for (int frame = 0; frame < length; frame += below (4000))
            messages.push_back ({ frame, oneOf<int> ({ 0x90, 0x90, 0x90, 0x80, 0x80, 0xa0, 0xb0, 0xd0, 0xe0 }),
                                  oneOf<int> ({ 1, 36, 60, 60, 64, 64, 67 }), (int) (knob() * 127) });
    }

    Signal playedBy (picojson::value const& patch, int blockSize, uint64_t firstRandomNumber = 0) const
    {
        Ostrak::globalRandomState = firstRandomNumber;
        static auto const content = contentOfRandomPatches();

        InstrumentRig rig (R"({"isSynth":false,"maxPolyphony":4})", content);
        rig.setTempo (137);
        rig.instrument.setState (patch);
        return playedOn (rig, blockSize);
    }
};

/** A synth effect is a single module, in which notes would mix: no layer that was meant so runs it in each of them. */
bool mixesNotes (picojson::value const& json)
{
    if (json.is<picojson::array>())
    {
        auto const& elements = json.get<picojson::array>();
        return std::any_of (elements.begin(), elements.end(), mixesNotes);
    }

    if (! json.is<picojson::object>())
        return false;

    if (Ostrak::getMemberOr<std::string> (json, "path", {}).rfind ("@Qz4", 0) == 0
        && Ostrak::getMemberOr (json, "processingLevel", 1) == 0)
        return true;

    auto const& members = json.get<picojson::object>();
    return std::any_of (members.begin(), members.end(), [] (auto const& member) { return mixesNotes (member.second); });
}

TEST (BlockSizes, DoNotChangeTheSoundOfAPatch)
{
    BlankStates const blanks;
    auto const numPatches = (unsigned) (blanks.ids.size() / RandomPatch::typesInTurn + 1);
    unsigned numExcused = 0;

    for (unsigned seed = 0; seed < numPatches; ++seed)
    {
        auto const patch = RandomPatch (blanks, seed).state;
        RandomPhrase const phrase (seed);
        auto const whole = phrase.playedBy (patch, 4096);
        float const tolerance = 1e-4f * std::max (peakOf (whole), 1e-3f);

        for (int const blockSize : { 64, 100, 512 })
        {
            if (peakOf (difference (phrase.playedBy (patch, blockSize), whole)) <= tolerance)
                continue;

            // Several that draw random numbers take turns at it in each piece.
            EXPECT_TRUE (mixesNotes (patch) || phrase.playedBy (patch, 4096, 1) != whole) << seed << ", " << blockSize;
            ++numExcused;
            break;
        }
    }

    EXPECT_LT (numExcused, numPatches / 3);
}

/** Empty when the phrase sounds the same at all of them. */
template <class MakeRig>
std::string differenceAtBlockSizes (Phrase const& phrase, MakeRig makeRig)
{
    auto const played = [&] (int blockSize)
    {
        Ostrak::globalRandomState = 0;
        Belvik::Qz4M::seedRandom (1);
        auto const rig = makeRig();
        rig->setTempo (131);
        return phrase.playedOn (*rig, blockSize);
    };

    auto const whole = played (4096);
    std::string text;

    for (int const blockSize : { 64, 100, 441, 512 })
    {
        auto const off = difference (played (blockSize), whole);

        if (float const peak = peakOf (off); ! (peak <= 1e-5f * peakOf (whole)))
            text += fmt::format (" {:.1f} dB at {} from frame {}", toDecibels (peak / peakOf (whole)), blockSize,
                                 std::find_if (off.begin(), off.end(), [] (float x) { return std::abs (x) > 1e-6f; })
                                     - off.begin());
    }

    return text;
}

/** Off, on again, and once more before the fade has ended. */
std::vector<Phrase::Turn> switched (int parameter, float off = 0, float on = 1)
{
    return { { rate / 14, "It", parameter, off },
             { rate / 6, "It", parameter, on },
             { rate / 4, "It", parameter, off },
             { rate / 4 + 301, "It", parameter, on } };
}

TEST (BlockSizes, DoNotChangeHowATypeGoesOnAfterABypass)
{
    Phrase const phrase { { { 0, 0x90, 57, 100 } }, switched (Vto::VtoPlugin::bypass), rate / 2 };

    for (auto const& id : TypeRig::allIds())
        if (TypeRig::rackOf (id) != "")
        {
            EXPECT_EQ (differenceAtBlockSizes (phrase, [&] { return std::make_unique<TypeRig> (id); }), "") << id;
        }
}

/** Eight keys, each an eighth of a second after the one before. */
Phrase keysFor (int frames, std::vector<Phrase::Turn> const& turns = {})
{
    Phrase phrase { {}, turns };

    for (int key = 0; key < 8; ++key)
    {
        phrase.messages.push_back ({ key * rate / 8 + 11 * key, 0x90, 50 + 5 * key, 100 });
        phrase.messages.push_back ({ key * rate / 8 + frames, 0x80, 50 + 5 * key, 0 });
    }

    std::sort (phrase.messages.begin(), phrase.messages.end(), [] (auto& a, auto& b) { return a.frame < b.frame; });
    return phrase;
}

std::string layerOf (std::string const& uid, std::string const& oscillator, std::string const& members)
{
    return stateOf ("@VtoLayer", uid, R"(,"oscs":[)" + oscillator + "]," + members);
}

std::string sawWith (std::string const& members) { return layerOf ("Layer", stateOf ("@Saw", "Saw"), members); }

std::string parametersFrom (int first, std::string const& values)
{
    std::string text = R"(,"parameters":[)";

    for (int i = 0; i < first; ++i)
        text += R"("-",)";

    return text + values + "]";
}

std::string zonedLayer (std::string const& uid, std::string const& range)
{
    return layerOf (uid, stateOf ("@Saw", uid + "Saw"),
                    R"("pluginSettings":{"exclusiveZone":1},"midiPlayers":[)"
                        + stateOf ("@MidiNoteFilter", uid + "Keys", parametersFrom (5, range)) + ","
                        + stateOf ("@MidiNoteDelay", uid + "Delay", R"(,"pluginSettings":{"passthrough":false})")
                        + "]");
}

std::string movedByLfo (std::string const& uid, int parameter)
{
    auto const sine = parametersFrom (7, R"(0.5,"-","-",0.8)");
    return R"("mods":[)" + stateOf ("lLFO", "LFO", sine + R"(,"links":[)" + linkTo (uid, parameter) + "]") + "]";
}

TEST (BlockSizes, DoNotMoveWhatAPatchDoesByItself)
{
    auto const chorus = stateOf ("@Chorus", "It"), chorusPerNote = stateOf ("@Chorus", "It", perVoice);
    auto const bypassed = keysFor (rate / 5, switched (Vto::VtoPlugin::bypass));
    constexpr int soloedBand = 6;

    struct
    {
        char const* what;
        std::string layers;
        Phrase phrase;
    } const songs[] {
        { "an arpeggio's second phrase",
          sawWith (R"("midiPlayers":[)" + stateOf ("@MidiArpeggiator", "Arp", parametersFrom (11, "0.7")) + "]"),
          keysFor (rate / 32) },
        { "an exclusive zone", zonedLayer ("Low", "0,0.5,0,0") + "," + zonedLayer ("High", "0.51,1,0,0"),
          keysFor (rate / 5) },
        { "a string under vibrato",
          layerOf ("Layer", stateOf ("@WGO", "String", R"(,"levels":[1])" + parametersFrom (11, "0,0,0.5")),
                   movedByLfo ("String", Vto::VtoOsc::pitchShift)),
          keysFor (rate / 5) },
        { "an echo that comes in again at a moving tap",
          sawWith (R"("fxs":[)"
                   + stateOf ("@Qz4MultiTapDelay", "Echo", parametersFrom (5, R"(0,0.1,0.7,0.75,0.4,"-","-",0.5)"))
                   + "]," + movedByLfo ("Echo", 18)),
          keysFor (rate / 5) },
        { "a bypass in each note", sawWith (R"("fxs":[)" + chorusPerNote + "]"), bypassed },
        { "a bypass in a group", sawWith (R"("fxs":[)" + group ("Group", chorus) + "]"), bypassed },
        { "the solo of a band",
          sawWith (
              R"("fxs":[)"
              + stateOf ("@Crossover2", "It",
                         R"(,"low":)" + group ("Low", stateOf ("@Chorus", "Chorus")) + R"(,"hi":)" + group ("High", ""))
              + "]"),
          keysFor (rate / 5, switched (soloedBand, 1, 0)) },
    };

    for (auto const& [what, layers, phrase] : songs)
    {
        auto const makeRig = [&members = layers]
        {
            auto rig = std::make_unique<InstrumentRig>();
            EXPECT_TRUE (rig->load (R"("layers":[)" + members + "]"));
            return rig;
        };

        EXPECT_EQ (differenceAtBlockSizes (phrase, makeRig), "") << what;
    }
}
} // namespace
