// A bounce is the same at every buffer size.
#include "RandomPatches.h"
#include "engine/framework/Singletons.h"

#include <gmock/gmock.h>

using namespace signals;

namespace
{
struct RandomPhrase : Dice
{
    static constexpr int length = 48000;

    explicit RandomPhrase (unsigned seed) : Dice (seed)
    {
        for (int frame = 0; frame < length; frame += below (4000))
            messages.push_back ({ frame, oneOf<int> ({ 0x90, 0x90, 0x90, 0x80, 0x80, 0xa0, 0xb0, 0xd0, 0xe0 }),
                                  oneOf<int> ({ 1, 36, 60, 60, 64, 64, 67 }), (int) (knob() * 127) });
    }

    /** The host's transport runs, and an effect product hears noise. */
    Signal playedBy (picojson::value const& patch, int blockSize, uint64_t firstRandomNumber = 0) const
    {
        Ostrak::globalRandomState = firstRandomNumber;
        static auto const content = contentOfRandomPatches();

        InstrumentRig rig (R"({"isSynth":false,"maxPolyphony":4})", content);
        rig.instrument.rendersOffline = true;
        rig.setTempo (137);
        rig.instrument.setState (patch);
        rig.startTransport();

        Signal const input = noise (length, 0.3f);
        Signal heard;
        auto next = messages.begin();

        for (int done = 0; done < length; done += blockSize)
        {
            int const end = std::min (done + blockSize, length);

            for (; next != messages.end() && next->frame < end; ++next)
                rig.send (next->status, next->data1, next->data2, next->frame - done);

            rig.render (slice (input, done, end));
            heard.insert (heard.end(), rig.left.begin(), rig.left.end());
        }

        return heard;
    }

private:
    struct Message
    {
        int frame, status, data1, data2;
    };

    std::vector<Message> messages;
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
} // namespace
