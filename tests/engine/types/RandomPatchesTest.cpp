// Random patches of all types arrive as a host's state, are played, edited, saved and loaded again.
//
// SPINDRA_PATCHES="first count" plays other seeds, and names each before it begins: the last one broke the run.
#include "RandomPatches.h"
#include "engine/shell/Product.h"

#include <set>
#include <thread>
#include <unistd.h>

using namespace testing;

namespace
{
struct RandomPatches : Product
{
    static constexpr unsigned patienceInSeconds = 600; // for one patch; then the alarm ends the program

    RandomPatches()
    {
        for (auto const& [path, bytes] : contentOfRandomPatches())
            write (path, bytes);

        write ("modulationMatrixConfig.json", R"({"sources":[{"uid":"P0"},{"uid":"P1","output":1}],
            "targets":[{"uid":"P0","param":3},{"uid":"P5","param":0},{"uid":"P9","param":5}]})");
    }

    std::vector<Vto::VtoPlugin*> everyPlugin()
    {
        std::vector<Vto::VtoPlugin*> all;

        for (auto const& entry : engine().instrument->plugins.items)
            if (auto* member = dynamic_cast<Vto::VtoPlugin*> (entry.second))
                all.push_back (member);

        std::sort (all.begin(), all.end(), [] (auto* a, auto* b) { return a->serialNumber < b->serialNumber; });
        return all;
    }

    void sendMidi (Dice& dice, int frames)
    {
        int const status = dice.oneOf<int> ({ 0x90, 0x90, 0x90, 0x80, 0x80, 0xa0, 0xb0, 0xd0, 0xe0 });
        int const key = dice.oneOf<int> ({ 0, 1, 36, 60, 60, 64, 64, 67, 123, 127 }); // or controller
        uint8_t const bytes[] { (uint8_t) (status | dice.oneIn (8)), (uint8_t) key, (uint8_t) (dice.knob() * 127) };
        plugin->addMidiEvent (bytes, 3, dice.below (frames + 1));
    }

    void playBlock (Dice& dice, std::vector<Vto::VtoPlugin*> const& members)
    {
        int const frames = dice.oneIn (24) ? 8000 : dice.oneOf<int> ({ 0, 1, 37, 128, 300, 512, 700 });

        for (int count = dice.below (5); count > 0; --count)
            sendMidi (dice, frames);

        for (int count = members.empty() ? 0 : dice.below (4); count > 0; --count)
        {
            auto* member = dice.oneOf (members);
            int const index = dice.below (member->getNumParameters());
            member->setParameter (index, (float) dice.knob());
        }

        host.playing ^= dice.oneIn (8);
        host.tempo = dice.oneIn (8) ? dice.oneOf<float> ({ 0, 5, 120, 999 }) : host.tempo;

        auto left = signals::noise (frames, dice.oneOf<float> ({ 0, 0.5f, 0.5f, 8 }));

        if (frames > 0 && dice.oneIn (60))
            left[0] = dice.oneOf<float> ({ NAN, INFINITY, 3e38f });

        render (left);
        EXPECT_TRUE (signals::isFinite (left) && signals::isFinite (right));
    }

    /** On a thread of its own, as in a host: on this one, calls for the UI thread would run at once. */
    void play (Dice& dice)
    {
        for (int burst = 0; burst < 3; ++burst, plugin->idle())
        {
            std::thread (
                [&, members = everyPlugin()]
                {
                    for (int block = 0; block < 6; ++block)
                        playBlock (dice, members);
                })
                .join();
        }
    }

    /** What an editor would ask. */
    void look()
    {
        for (auto* member : everyPlugin())
        {
            for (int index = 0; index < member->getNumParameters(); ++index)
                member->getParameterDisplay (index, member->getParameter (index));

            if (auto* curves = dynamic_cast<Ostrak::ISampleDataProviderInterface*> (member))
                if (std::unique_ptr<Ostrak::SampleProvider> const curve { curves->getWaveformProvider (0, 16, 1) })
                    curve->refresh();
        }
    }

    void edit (Dice& dice)
    {
        if (auto const members = everyPlugin(); ! members.empty() && dice.oneIn (2))
            dice.oneOf (members)->clone();

        if (auto const members = everyPlugin(); ! members.empty() && dice.oneIn (2))
            engine().instrument->deletePlugin (std::string (dice.oneOf (members)->getUid()));

        if (dice.oneIn (4))
            plugin->prepare (dice.oneOf<double> ({ 44100, 96000 }), dice.oneOf<int> ({ 64, 512 }));
    }

    void run (BlankStates const& blanks, unsigned seed)
    {
        Dice dice (seed);
        host = {};
        open ("[]", R"("maxPolyphony":3,"voiceManagerPolyphonyScaling":2,)");

        restore (RandomPatch (blanks, seed).state.serialize());

        for (auto* member : everyPlugin())
            typesMet.insert (member->getPath());

        play (dice);
        look();
        edit (dice);
        play (dice);

        restore (save());
        play (dice);
        EXPECT_THAT (std::exchange (alerts.shown, {}), Each (Not (HasSubstr ("was not loaded"))));
    }

    std::set<std::string> typesMet;
};

TEST_F (RandomPatches, NeitherCrashNorHangNorSendTheHostASampleThatIsNotFinite)
{
    open();
    BlankStates const blanks;

    size_t first = 0, count = blanks.ids.size() / RandomPatch::typesInTurn + 1;
    auto const* wish = std::getenv ("SPINDRA_PATCHES");

    if (wish != nullptr)
        std::istringstream (wish) >> first >> count;

    for (auto seed = first; seed < first + count; ++seed)
    {
        SCOPED_TRACE (seed);

        if (wish != nullptr)
            std::cout << "seed " << seed << std::endl;

        alarm (patienceInSeconds);
        run (blanks, (unsigned) seed);
        alarm (0);
    }

    // Every type has had its turn, but now and then in a rack that was spoiled.
    EXPECT_TRUE (wish != nullptr || typesMet.size() > blanks.ids.size() * 9 / 10) << typesMet.size();
}
} // namespace
