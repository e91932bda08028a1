// Plays random patches as no musician would, and listens whether they fall silent once all keys and pedals are up.
#include "Patches.h"

using namespace Vto;

namespace
{
class RandomPlayer
{
public:
    explicit RandomPlayer (unsigned seed)
        : random (seed),
          rig (fmt::format (R"({{"exclusiveLayerSolo":{},"dontRenderBypassedLayers":{}}})", coin(), coin()))
    {
        std::string layers;

        for (int i = below (3); i >= 0; --i)
            layers += (layers.empty() ? "" : ",") + randomLayer (std::to_string (i));

        rig.load (R"("pitchBendRange":12,"layers":[)" + layers + "]" + randomPlayers());
    }

    void playFor (int numBlocks)
    {
        for (int block = 0; block < numBlocks; ++block)
        {
            for (int i = below (4); i > 0; --i)
                sendSomething();

            if (below (4) == 0)
                changeSomething();

            if (below (16) == 0)
                editSomething();

            rig.render (1 + below (300));
        }
    }

    /** Answers what still sounds. */
    float loudestAfterAllIsUp()
    {
        for (int channel = 0; channel < numChannels; ++channel)
        {
            for (int key = 0; key < numKeys; ++key)
                if (std::exchange (down[channel][key], false))
                    rig.release (firstKey + key, channel);

            rig.send (0xb0 | channel, 64, 0);
        }

        for (int second = 0; second < 3; ++second) // for some note delays in a row
            rig.render (rig.rate);

        return signals::peakOf (rig.render (rig.rate / 4));
    }

    void wakeAllLayers()
    {
        for (auto* layer : rig.instrument.layers.members())
        {
            layer->setParameter (Layer::solo, 0);
            layer->setParameter (VtoPlugin::bypass, 1);
            layer->isOff = false;
        }
    }

    bool hasVoices()
    {
        auto const all = rig.instrument.layers.members();
        return std::any_of (all.begin(), all.end(), [] (Layer* layer) { return layer->hasActiveVoices(); });
    }

private:
    static constexpr int numChannels = 2, numKeys = 5, firstKey = 60;

    int below (int count) { return (int) (random() >> 8) % count; }
    bool coin() { return below (2) == 0; }

    std::string randomLayer (std::string const& uid)
    {
        constexpr int polyphonies[] { 1, 1, 2, 16 };
        auto const settings = fmt::format (
            R"("polyphony":{},"trueLegato":{},"monoBehavior":{},"exclusiveZone":{},"fastVoiceStealing":{},)"
            R"("stealRepeatedVoices":{},"useParametersForPolyAndTrueLegato":true)",
            polyphonies[below (4)], coin(), below (4) > 0, below (2), below (4) == 0, below (4) == 0);

        auto const envelope = stateOf ("@ADSR", "E" + uid, perVoice);
        auto const more = coin() ? fmt::format (R"(,"mainEnv":"E{}","mods":[{}])", uid, envelope) : "";
        return sineLayer ("L" + uid, settings, more + randomPlayers());
    }

    std::string randomPlayers()
    {
        char const* const types[] { "@MidiArpeggiator", "@MidiNoteDelay", "@MidiTransposer", "@MidiChord" };
        return below (3) == 0 ? R"(,"midiPlayers":[)" + stateOf (types[below (4)], "") + "]" : "";
    }

    void sendSomething()
    {
        int const channel = below (numChannels), key = below (numKeys);

        switch (below (8))
        {
            case 0: return rig.send (0xb0 | channel, 64, coin() ? 127 : 0);
            case 1: return rig.send (0xe0 | channel, 0, below (128));
            default:
                if (auto& isDown = down[channel][key]; std::exchange (isDown, ! isDown))
                    rig.release (firstKey + key, channel);
                else
                    rig.press (firstKey + key, channel);
        }
    }

    void changeSomething()
    {
        auto const layers = rig.instrument.layers.members();
        auto* layer = layers.begin()[below ((int) layers.size())];

        switch (below (8))
        {
            case 0: return layer->setParameter (Layer::solo, coin() ? 1 : 0);
            case 1: return layer->setParameter (VtoPlugin::bypass, coin() ? 1 : 0);
            case 2: layer->isOff = coin(); return;
            case 3: return layer->setParameter (Layer::polyphony, coin() ? 0 : 0.1f);
            case 4: return layer->setParameter (Layer::trueLegato, coin() ? 1 : 0);
            case 5:
                for (auto* player : layer->midiPlayers.members())
                    player->setParameter (VtoPlugin::bypass, coin() ? 1 : 0);
                return;
            case 6:
                if (below (8) != 0)
                    return;

                rig.instrument.suspend();
                rig.instrument.resume();
                return;
            default: return;
        }
    }

    /** Clones, removes or reloads a player, or a layer with all that it holds. */
    void editSomething()
    {
        auto& instrument = rig.instrument;
        std::vector<VtoPlugin*> members;

        auto const list = [&members] (auto const& rack)
        {
            for (auto* member : rack.members())
                members.push_back (member);
        };

        list (instrument.layers);
        list (instrument.midiPlayers);

        for (auto* layer : instrument.layers.members())
            list (layer->midiPlayers);

        auto* member = members[(size_t) below ((int) members.size())];
        bool const isLayer = member->getPath() == "@VtoLayer";

        switch (below (isLayer ? 4 : 3))
        {
            case 0:
                if (members.size() < 12)
                    member->clone();
                return;
            case 1:
                if (! isLayer || instrument.layers.members().size() > 1)
                    instrument.deletePlugin (std::string (member->getUid()));
                return;
            case 2:
            {
                picojson::value program (picojson::object {});
                member->getProgramState (program, false);
                member->setProgramState (program, false);
                return;
            }
            default:
                static_cast<Layer*> (member)->addTo (static_cast<Layer*> (member)->midiPlayers, "@MidiTransposer");
                return;
        }
    }

    std::minstd_rand random;
    InstrumentRig rig;
    bool down[numChannels][numKeys] {};
};
} // namespace

TEST (Notes, NoneHangsAfterRandomPlaying)
{
    for (int seed = 1; seed <= 100; ++seed)
    {
        SCOPED_TRACE (seed);
        RandomPlayer player ((unsigned) seed);
        player.playFor (200);
        EXPECT_EQ (player.loudestAfterAllIsUp(), 0);

        player.wakeAllLayers();
        EXPECT_EQ (player.loudestAfterAllIsUp(), 0);
        EXPECT_FALSE (player.hasVoices());
    }
}
