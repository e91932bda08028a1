// Sends, side chains and named routes: whatever ties one effect to another by its uid.
#include "engine/effects/routing/EffectGroup.h"
#include "engine/instrument/Patches.h"
#include "tools/support/Signals.h"

#include <thread>

using namespace Vto;

namespace
{
std::string list (std::vector<std::string> const& states) { return fmt::format ("{}", fmt::join (states, ",")); }

std::string namedOut (std::string const& uid, std::string const& more = {}) { return stateOf ("@NamedOut", uid, more); }

std::string namedIn (std::string const& uid, std::string const& source, std::string const& more = {})
{
    return stateOf ("@NamedIn", uid, R"(,"sourcePlugin":")" + source + '"' + more);
}

/** Sends the whole signal. */
std::string sendTo (std::string const& uid, std::string const& bus, std::string const& more = {})
{
    return stateOf ("@BusSend", uid,
                    R"(,"parameters":[1,0,0,1,0,1],"pluginSettings":{"gainScale":0},"bus":")" + bus + '"' + more);
}

std::string bus (std::string const& uid, std::string const& effects = {})
{
    return stateOf ("@FxBus", uid, R"(,"mods":[],"fxs":[)" + effects + "]");
}

std::string follower (std::string const& uid, std::string const& key, std::string const& more = {})
{
    return stateOf ("@SidechainGain", uid, R"(,"sidechainUid":")" + key + '"' + more);
}

std::string inSeries (std::string const& uid, std::vector<std::string> const& effects)
{
    return group (uid, list (effects), "", R"(,"parameters":[1,0,0,1,0,1])");
}

std::string const key = stateOf ("@SidechainCompressor", "Key");

/** The group "All", with both ends of every kind of link; each of them is heard. */
std::string const everyLink = inSeries (
    "All",
    { key, follower ("Follower", "Key"), sendTo ("Send", "Bus"),
      stateOf ("@Crossover2", "Split",
               R"(,"low":)" + inSeries ("Low", { namedOut ("Out"), gain ("Mute", 0), namedIn ("In", "Out") })
                   + R"(,"hi":)"
                   + inSeries ("Hi", { stateOf ("@NamedInMixer", "Mixer", R"(,"sources":[{"sourcePlugin":"Out"}])") })),
      bus ("Bus", gain ("Return", 0.5f)) });

struct Rig : InstrumentRig
{
    explicit Rig (std::vector<std::string> const& effects) : InstrumentRig (effectProduct)
    {
        load (R"("fxs":[)" + list (effects) + "]");
    }

    picojson::value saved (std::string const& uid)
    {
        picojson::value state;
        find (uid)->getState (state);
        return state;
    }

    std::string saved (std::string const& uid, std::string const& member) { return saved (uid).get (member).to_str(); }
};

TEST (Routes, CarryTheirSignalOrNoneWhenTheOtherEndIsWrong)
{
    auto const out = namedOut ("Out"), half = gain ("Half", 0.5f), mute = gain ("Mute", 0);

    auto const mixer = [] (std::string const& slots)
    {
        return stateOf (
            "@NamedInMixer", "Mixer",
            R"(,"parameters":[1,1,1,1,1,0.5,0.25,1,1],"pluginSettings":{"numSlots":)" + slots
                + R"(},"sources":[{"sourcePlugin":"Out"},{"sourcePlugin":"Out2"},7,{"sourcePlugin":"Out"}])");
    };

    std::pair<std::vector<std::string>, float> const cases[] {
        { { out, half, namedIn ("In", "Out") }, 1 },
        { { out, half, namedIn ("In", "Out", R"(,"parameters":[1,0,0,0.5])") }, 0.75f },
        { { out, half, namedIn ("In", "Out", R"(,"sourceTap":1)") }, 0.5f },
        { { out, half, namedIn ("In", "Out", R"(,"sourceTap":-1)") }, 0.5f },
        { { half, namedIn ("In", "Nobody"), namedIn ("In2", "Half"), namedIn ("In3", "In3") }, 0.5f },
        { { group ("Group", list ({ out, namedIn ("In", "") })) }, 2 },
        { { out, half, namedIn ("In", "Out", R"(,"physOut":0)") }, 1 },
        { { out, half, namedIn ("In", "Out", R"(,"physOut":1)") }, 0.5f },
        { { namedIn ("In", "", R"(,"physOut":0)") }, 0 },
        { { out, half, namedOut ("Out2"), mixer ("2") }, 0.625f },
        { { out, half, namedOut ("Out2"), mixer ("1000") }, 1.625f },
        { { out, half, namedOut ("Out2"), mixer ("-1") }, 0 },
        { { sendTo ("Send", "Bus"), sendTo ("Send2", "Bus"), mute, bus ("Bus", half) }, 1 },
        { { stateOf ("@BusSend", "Send", R"(,"parameters":[1,0,0,1,0,1],"busNumber":2)"), mute, bus ("Bus3") },
          1.99526f },
        { { sendTo ("Send", "Nobody"), sendTo ("Send2", "Half"), sendTo ("Send3", "Send3"), half, bus ("Bus") }, 0.5f },
        { { bus ("Bus", sendTo ("Send", "Bus")) }, 1 },
        { { follower ("F", "Nobody"), follower ("F2", "Half"), follower ("F3", "F3"), half }, 0.5f },
    };

    for (auto const& [effects, expected] : cases)
        EXPECT_NEAR (Rig (effects).settled (1), expected, 1e-4) << list (effects);
}

TEST (Routes, KeepEveryFrameInItsPlaceInsideAFeedbackLoop)
{
    // Two effects that run frame by frame, without feedback; only the second is heard.
    auto const loop = [] (std::string const& first, std::string const& second)
    { return group ("Loop", first + "," + second, "", R"(,"parameters":[1,0,0,1,0,0.5,0.5,0,0.5,0,1])"); };

    auto const mute = gain ("Mute", 0);
    auto const sound = [] (std::vector<std::string> const& effects)
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L") + R"(],"fxs":[)" + list (effects) + "]");
        rig.press (69);
        return rig.render (1000);
    };

    auto const isLike = [] (auto const& samples) { return testing::Pointwise (testing::FloatNear (1e-6f), samples); };

    EXPECT_THAT (sound ({ loop (namedOut ("Out"), mute), namedIn ("In", "Out") }), isLike (sound ({})));
    EXPECT_THAT (sound ({ namedOut ("Out"), loop (mute, namedIn ("In", "Out")) }), isLike (sound ({})));
    EXPECT_THAT (sound ({ loop (sendTo ("Send", "Bus"), mute), bus ("Bus") }), isLike (sound ({})));
    EXPECT_THAT (sound ({ key, loop (namedOut ("Out"), follower ("F", "Key")) }),
                 isLike (sound ({ key, follower ("F", "Key") })));
}

TEST (Routes, FollowARenameAndLetGoWhenTheGroupOfTheOtherEndIsRemoved)
{
    Rig rig ({ inSeries ("Sources", { key, namedOut ("Out") }), gain ("Mute", 0), namedIn ("In", "Out"),
               follower ("Follower", "Key"), sendTo ("Send", "Bus"), inSeries ("Buses", { bus ("Bus") }) });

    for (std::string const uid : { "Key", "Out", "Bus" })
        rig.find (uid)->changeUid (uid + "2");

    rig.find ("Sources")->addEffect ("@Gain", {});
    rig.render (rig.rate, 0.5f);
    EXPECT_NEAR (rig.settled (0.5f), 2 * 0.43945, 1e-4);

    auto const ends = [&]
    {
        return list (
            { rig.saved ("Follower", "sidechainUid"), rig.saved ("In", "sourcePlugin"), rig.saved ("Send", "bus") });
    };

    for (auto const* uid : { "Follower", "In", "Send" })
        EXPECT_FALSE (rig.find (uid)->setState (rig.json ("{}")));

    EXPECT_EQ (ends(), "Key2,Out2,Bus2");

    rig.instrument.deletePlugin ("Sources");
    rig.instrument.deletePlugin ("Buses");
    EXPECT_EQ (rig.settled (0.5f), 0);
    EXPECT_EQ (ends(), ",,");
}

TEST (Routes, AFollowerTakesAsMuchOfTheGainAsItsDryWetSays)
{
    Rig rig ({ key, follower ("Follower", "Key", R"(,"parameters":[1,0,0,0.5])") });
    rig.render (rig.rate, 0.5f);
    EXPECT_NEAR (rig.settled (0.5f), 0.46973, 1e-4);
}

TEST (Routes, SoundTheSameReloadedAndAsAPreset)
{
    auto const sound = [] (Rig& rig) { return rig.render (5000, 0.5f); };

    Rig original ({ everyLink }), preset ({ group ("Empty", "") });
    Rig reloaded ({ Ostrak::toJsonText (original.saved ("All")) });
    preset.find ("Empty")->setProgramStateFromText (Ostrak::toJsonText (original.saved ("All")));

    auto const expected = sound (original);
    EXPECT_EQ (sound (reloaded), expected);
    EXPECT_EQ (sound (preset), expected);

    // The low band, half of it again from the mixer in the high band, and half from the bus.
    original.render (original.rate, 0.5f);
    EXPECT_NEAR (original.settled (0.5f), 2 * 0.43945, 1e-4);
}

TEST (Routes, EachCopyOfALayerIsTiedToItsOwnEnds)
{
    auto const sound = [] (std::string const& more, bool clone)
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L", "", R"(,"fxs":[)" + everyLink + "]" + more) + "]");

        if (clone)
            rig.find ("L")->clone();

        // A copy that leant on the original would lose its ends with it.
        if (clone || ! more.empty())
            rig.instrument.deletePlugin ("L");

        rig.press (69);
        return rig.render (5000);
    };

    auto const original = sound ("", false);
    EXPECT_GT (signals::peakOf (original), 0.1);
    EXPECT_EQ (sound ("", true), original);
    EXPECT_EQ (sound (R"(,"numClone":1)", false), original);
}

TEST (NamedInput, HearsItsOwnNoteOrElseTheNewest)
{
    auto const source = namedOut ("Out", perVoice) + "," + gain ("Mute", 0, perVoice) + ",";

    for (auto const& [level, keys] : { std::pair (perVoice, std::vector { 60, 64 }), { "", { 64 } } })
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L", "", R"(,"fxs":[)" + source + namedIn ("In", "Out", level) + "]")
                  + "]");
        rig.render (1000);
        rig.press (60);
        rig.press (64);
        EXPECT_EQ (rig.heardKeys(), keys);
    }
}

TEST (NamedInput, DoesNotTakeAnotherNoteForItsOwn)
{
    auto const muted = [] (std::string const& uid, std::string const& before, std::string const& after)
    { return sineLayer (uid, "", R"(,"fxs":[)" + before + gain (uid + "Mute", 0, perVoice) + after + "]"); };

    InstrumentRig rig;
    rig.load (R"("layers":[)" + muted ("A", namedOut ("Out", perVoice) + ",", "") + ","
              + muted ("B", "", "," + namedIn ("In", "Out", perVoice)) + "]");
    rig.press (60);
    rig.press (64);
    EXPECT_EQ (signals::peakOf (rig.render (1000)), 0);
}

TEST (NamedInput, FallsSilentWithASourceThatNoLongerRuns)
{
    for (auto const* bypassed : { "Out", "L" })
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L", "", R"(,"fxs":[)" + namedOut ("Out") + "]") + R"(],"fxs":[)"
                  + namedIn ("In", "Out") + "]");
        rig.press (60);
        ASSERT_THAT (rig.heardKeys(), testing::ElementsAre (60));

        rig.find (bypassed)->setParameter (VtoPlugin::bypass, 0);
        rig.render (rig.rate / 20); // the bypass fades
        EXPECT_EQ (signals::peakOf (rig.render (1000)), 0) << bypassed;
    }
}

TEST (NamedInput, DropsWhatIsNotFiniteFromALoopWithItsSource)
{
    Rig rig ({ namedIn ("In", "Out", R"(,"parameters":[1,0,0,0.5])"), namedOut ("Out") });
    rig.render (rig.tick, NAN);
    EXPECT_NEAR (rig.settled (1), 1, 1e-4);
}

TEST (NamedInput, FindsASourceThatIsAddedLater)
{
    Rig rig ({ group ("Group", ""), gain ("Mute", 0), namedIn ("In", "Out") });
    rig.find ("Group")->addEffect ("@NamedOut", "Out");
    EXPECT_EQ (rig.settled (1), 1);
}

TEST (Routes, GainsGlideAsTheirSettingsSay)
{
    constexpr int firstGain = 5;

    std::vector<std::string> const cases[] {
        { stateOf ("@BusSend", "G", R"(,"bus":"Bus","pluginSettings":{"gainScale":0,"dezipper":10})"), gain ("Mute", 0),
          bus ("Bus") },
        { namedOut ("Out"),
          stateOf ("@NamedInMixer", "G", R"(,"parameters":[1,1,1,1,1,0],"sources":[{"sourcePlugin":"Out"}])") },
    };

    for (auto const& effects : cases)
    {
        Rig rig (effects);
        rig.render (rig.tick, 1);
        rig.find ("G")->setParameter (firstGain, 1);
        rig.render (rig.tick, 1);
        EXPECT_NEAR (rig.render (100, 1).back(), 1 - std::exp (-2 * piAs<double> * 100 / (0.01 * rig.rate)), 1e-4);
        EXPECT_EQ (rig.settled (1), 1);
    }
}

TEST (Routes, AReaderBeforeItsSourceIsAConstantTimeLate)
{
    auto const sound = [] (std::string const& first, std::string const& second, Rig::Samples const& input)
    {
        Rig rig ({ group ("Both", first + "," + second) });
        Rig::Samples whole;

        for (size_t done = 0, block = 1; done < input.size(); done += block, block = block * 7 % 151)
        {
            auto const& output =
                rig.render (signals::slice (input, (int) done, (int) std::min (done + block, input.size())));
            whole.insert (whole.end(), output.begin(), output.end());
        }
        return whole;
    };

    auto const tone = signals::sine (0.01, 6000, 0.25f), steady = signals::constant (0.5f, 6000);
    auto const route = sound (namedIn ("In", "Out"), namedOut ("Out"), tone);
    auto const ducked = sound (follower ("Follower", "Key"), key, steady),
               duckedAtOnce = sound (key, follower ("Follower", "Key"), steady);

    for (size_t i = 3000; i < 6000; ++i)
    {
        ASSERT_NEAR (route[i], tone[i] + tone[i - Rig::tick], 1e-5) << i;
        ASSERT_NEAR (ducked[i], duckedAtOnce[i - Rig::tick], 1e-5) << i;
    }
}

TEST (Routes, EndWithTheNoteThatTheyTap)
{
    auto const mute = gain ("Mute", 0, perVoice);
    const std::pair<std::string, std::string> cases[] {
        { sendTo ("Send", "Bus", perVoice), bus ("Bus") },
        { namedOut ("Out", perVoice), namedIn ("In", "Out") },
        { group ("Group", sendTo ("Send", "Bus"), "", perVoice), bus ("Bus") },
    };

    for (std::string const stealing : { "", R"("polyphony":1,"fastVoiceStealing":true)" })
    {
        for (auto const& [tap, reader] : cases)
        {
            InstrumentRig rig;
            rig.load (R"("layers":[)" + sineLayer ("L", stealing, R"(,"fxs":[)" + tap + "," + mute + "]")
                      + R"(],"fxs":[)" + reader + "]");

            // A note that is cut ends where the next block begins.
            Rig::Samples whole;
            auto const play = [&] (int frames)
            {
                auto const& block = rig.render (frames);
                whole.insert (whole.end(), block.begin(), block.end());
            };

            for (int const key : { 36, 31 })
            {
                rig.press (key);
                play (1000);
            }

            for (int const key : { 31, 36 })
            {
                rig.release (key);
                play (4800);
            }

            EXPECT_LT (signals::clickIn (whole), 0.02) << stealing << tap;
            EXPECT_EQ (rig.settled (0), 0);
        }
    }
}

TEST (Routes, HearANoteAsLoudAsItsLayerDoes)
{
    // The notes of the chord begin and end between two ticks.
    auto const soundSentBy = [] (std::string const& level)
    {
        auto const more = R"(,"midiPlayers":[)" + stateOf ("@MidiChord", "Chord") + R"(],"mainEnv":"Env","mods":[)"
                          + stateOf ("@ADSR", "Env", perVoice) + R"(],"fxs":[)" + sendTo ("Send", "Bus", level) + ","
                          + gain ("Mute", 0, level) + "]";
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("L", "", more) + R"(],"fxs":[)" + bus ("Bus") + "]");
        rig.press (60);
        rig.send (0x80, 60, 64, 1000);
        return rig.render (6000);
    };

    EXPECT_THAT (soundSentBy (perVoice), testing::Pointwise (testing::FloatNear (1e-5f), soundSentBy ("")));
}

TEST (Routes, ABusFadesTowardsSilence)
{
    Rig rig ({ sendTo ("Send", "Bus"), bus ("Bus", gain ("Return", 0.2f)) });
    EXPECT_NEAR (rig.settled (1), 1.2, 1e-4);

    for (bool const on : { false, true })
    {
        rig.find ("Bus")->setParameter (VtoPlugin::bypass, on ? 1.0f : 0.0f);
        auto const sound = rig.render (rig.rate / 10, 1);
        EXPECT_LT (signals::clickIn (sound), 1e-3);
        EXPECT_LT (signals::peakOf (sound), 1.2001);
        EXPECT_NEAR (sound.back(), on ? 1.2 : 1, 1e-4);
    }
}

TEST (RoutesThreads, OneRendersWhileAnotherEditsBothEnds)
{
    auto const outside = list (
        { namedIn ("Far", "Out", perVoice), sendTo ("FarSend", "Bus", perVoice), follower ("FarFollower", "Key") });
    auto const perNote =
        group ("PerNote", list ({ namedOut ("NoteOut"), namedIn ("NoteIn", "NoteOut") }), "", perVoice);
    auto const patch = R"("layers":[)" + sineLayer ("L", "", R"(,"fxs":[)" + list ({ perNote, outside }) + "]")
                       + R"(],"fxs":[)" + list ({ everyLink, namedIn ("Last", "NoteOut") }) + "]";

    InstrumentRig rig (R"({"maxPolyphony":4})");
    std::atomic<bool> done { false };
    std::atomic<int> blocks { 0 };

    std::thread audio (
        [&]
        {
            for (; ! done; ++blocks)
            {
                blocks % 2 == 0 ? rig.press (60 + blocks % 5) : rig.release (60 + blocks % 5);
                rig.render (100);
            }
        });

    std::minstd_rand random;

    for (int edit = 0; edit < 400; ++edit)
    {
        if (edit % 20 == 0)
            rig.load (patch);

        auto const& all = rig.instrument.plugins.items;
        auto* plugin = dynamic_cast<VtoPlugin*> (std::next (all.begin(), (long) (random() % all.size()))->second);

        if (plugin == nullptr)
            continue;

        picojson::value program;
        plugin->getProgramState (program, false);

        switch (random() % 4)
        {
            case 0: rig.instrument.deletePlugin (plugin->getUid()); break;
            case 1: plugin->clone(); break;
            case 2: plugin->addEffect ("@NamedOut", "Out"); break;
            default: plugin->setProgramState (program, false);
        }

        // Edits in a row would keep the gate closed, and nothing would sound between them.
        for (int const before = blocks; blocks < before + 2;)
            std::this_thread::yield();
    }

    done = true;
    audio.join();
    rig.instrument.clear (false);
    EXPECT_EQ (rig.instrument.plugins.items.size(), 1u);
}

// The rendering thread clears the inputs of every bus that it has heard of.
TEST (Routes, ABusIsAnnouncedWithItsBuffersAlsoInsideAnotherEffect)
{
    Rig rig ({ bus ("Bus"), stateOf ("@Delay", "Host") });
    std::vector<int> sizes;
    picoevents::ScopedCallbacksHolder listener;
    listener.add (rig.instrument.events->pluginAdded,
                  [&sizes] (VtoPlugin* plugin)
                  {
                      if (auto* added = dynamic_cast<EffectsBus*> (plugin))
                          sizes.push_back (added->inputs.size);
                  });

    ASSERT_NE (rig.find ("Host")->addEffect ("@FxBus", {}), nullptr);
    rig.find ("Bus")->clone();
    EXPECT_THAT (sizes, testing::AllOf (testing::SizeIs (testing::Ge (2)), testing::Each (rig.tick)));
}
} // namespace
