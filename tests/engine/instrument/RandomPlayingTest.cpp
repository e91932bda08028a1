// Plays random patches as no musician would, and listens whether they fall silent once all keys and pedals are up.
#include "Patches.h"

using namespace Vto;

namespace
{
// Builds a patch from the seed, plays it block by block and then lifts whatever is still held.
// `down` links the two phases: it knows which keys were pressed and not yet released, so releases
// match presses on both channels.
class RandomPlayer
{
public:
    // The generator has to be seeded before `rig` is built, since coin() already draws the
    // product's two settings from it; the order of the members sees to that.
    explicit RandomPlayer (unsigned seed)
        : random (seed),
          rig (fmt::format (R"({{"exclusiveLayerSolo":{},"dontRenderBypassedLayers":{}}})", coin(), coin()))
    {
        std::string layers;

        // Between one and three layers, with uids counting down: a draw of 2 gives "L2", "L1" and
        // "L0".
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

            if (below (6) == 0)
                editSomething();

            rig.render (1 + below (300));
        }
    }

    /** Answers what still sounds. */
    float loudestAfterAllIsUp()
    {
        for (int channel = 0; channel < numChannels; ++channel)
        {
            // The exchange clears the entry as it reads it, so a second call sends no releases
            // again and reveals a note that still hangs instead of ending it.
            for (int key = 0; key < numKeys; ++key)
                if (std::exchange (down[channel][key], false))
                    rig.release (firstKey + key, channel);

            rig.send (0xb0 | channel, 64, 0);
        }

        for (int second = 0; second < 3; ++second) // for some note delays in a row
            rig.render (rig.rate);

        return signals::peakOf (rig.render (rig.rate / 4));
    }

    // A layer that is bypassed, switched off or muted by another's solo could keep a note without
    // being heard. This brings all of them back (a bypass value of 1 means running), so that the
    // next listening catches such notes.
    void wakeAllLayers()
    {
        for (auto* layer : rig.instrument.layers.members())
        {
            layer->setParameter (Layer::solo, 0);
            layer->setParameter (VtoPlugin::bypass, 1);
            layer->isOff = false;
        }
    }

    // Finds voices that stay active without a sound, which a peak of 0 would not show.
    bool hasVoices()
    {
        auto const all = rig.instrument.layers.members();
        return std::any_of (all.begin(), all.end(), [] (Layer* layer) { return layer->hasActiveVoices(); });
    }

private:
    static constexpr int numChannels = 2, numKeys = 5, firstKey = 60;

    // Drops the generator's low bits and yields 0 to count - 1. A count of 0 would divide by zero,
    // so a list that is drawn from must have a member.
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
        // The main envelope is found by its uid: layer "1" names "E1" and brings along the
        // modulator "E1". If the coin falls the other way, the layer names none.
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
                // A key alternates: the exchange stores the new state and answers the old one, so
                // a key that was down is released and one that was up is pressed.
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
            default:
                auto turn = [this] (VtoPlugin& player)
                { player.setParameter (VtoMidiPlayer::firstOwnParameter, coin() ? 0.5f : 0.6f); };
                return forEachMember (turn, layer->midiPlayers, rig.instrument.midiPlayers);
        }
    }

    /** Clones, removes or reloads a layer or a player. */
    void editSomething()
    {
        std::vector<VtoPlugin*> members; // since no edit may run inside a walk
        auto list = [&members] (VtoPlugin& member) { members.push_back (&member); };
        forEachMember (list, rig.instrument.layers, rig.instrument.midiPlayers);

        for (auto* layer : rig.instrument.layers.members())
            forEachMember (list, layer->midiPlayers);

        auto* member = members[(size_t) below ((int) members.size())];
        picojson::value program (picojson::object {});

        switch (below (3))
        {
            case 0:
                if (members.size() < 12)
                    member->clone();
                return;
            case 1:
                // Layers were listed first, so the front member is a layer. Sparing it keeps
                // changeSomething() from drawing from an empty list.
                if (member != members.front()) // one layer stays
                    rig.instrument.deletePlugin (std::string (member->getUid()));
                return;
            default:
                member->getProgramState (program, false);
                member->setProgramState (program, false);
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
    // Starts at 1 because this generator treats a seed of 0 like 1 and would play the same patch
    // twice.
    for (int seed = 1; seed <= 100; ++seed)
    {
        SCOPED_TRACE (seed);
        RandomPlayer player ((unsigned) seed);
        player.playFor (200);
        EXPECT_EQ (player.loudestAfterAllIsUp(), 0);

        // No key is pressed between the two listenings, so a sound now would come from a note that
        // a silent layer had kept.
        player.wakeAllLayers();
        EXPECT_EQ (player.loudestAfterAllIsUp(), 0);
        EXPECT_FALSE (player.hasVoices());
    }
}
