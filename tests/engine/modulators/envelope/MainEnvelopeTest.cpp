/*
 * Plays a sine layer whose main envelope decides how loud a note is and when its voice ends, then
 * checks the rendered peaks and the voices that are left. Two rigs do the setup. One measures the
 * plain sine first, so that later levels are shares of it; the other fixes the times of three
 * envelope types, so that one test body fits them all. Time passes only as a test renders, so the
 * figures in a test add up from one call to the next.
 */
#include "engine/TypeBench.h"
#include "engine/instrument/Patches.h"

using namespace Vto;
using testing::ElementsAre;

namespace
{
constexpr int c = 60, e = 64, tenth = InstrumentRig::rate / 10;

/** A sine under straight lines: up in 0.1 s, down to half in 0.1 s, and released in 0.5 s. */
struct ShapedLayer : InstrumentRig
{
    explicit ShapedLayer (std::string const& settings = {}, float legatoRetrigger = 0)
    {
        // The doubled braces are for fmt, which turns them into single ones. The one real
        // placeholder is the last entry of the parameter list, which takes legatoRetrigger.
        auto const envelope = fmt::format (
            R"(,"parameters":[1,0,0,1,0,0,0,1,0,1,0.5,1,0,0,0,0,0,0,{}],
               "pluginSettings":{{"maxAttackTime":100,"maxDecayTime":100,"maxReleaseTime":500}})",
            legatoRetrigger);

        load (R"("layers":[)" + sineLayer ("L") + "]");
        press (c);
        render (tenth);
        // This is measured before the envelope is loaded and a tenth of a second into the note.
        // Every level the tests compare is divided by it, so it must come from the same sine
        // without an envelope.
        full = signals::peakOf (render (tenth));

        load (R"("layers":[)"
              + sineLayer ("L", settings, R"(,"mainEnv":"Env","mods":[)" + stateOf ("@ADSR", "Env", envelope) + "]")
              + "]");
    }

    /** The level so many tenths of a second from now, as a share of that without an envelope. */
    float levelAfter (float tenths)
    {
        // The peak is read from the last 256 samples of the span, so the span must be longer than
        // that. A window too short to hold a crest of the sine would read low.
        constexpr int window = 256;
        render ((int) (tenths * tenth) - window);
        return signals::peakOf (render (window)) / full;
    }

    bool sounds() { return find<Layer> ("L")->hasActiveVoices(); }

    float full = 0;
};

TEST (MainEnvelope, ShapesAndEndsEachNoteByItself)
{
    ShapedLayer rig;
    rig.press (c);

    // Steps of 0.05 s land halfway up the attack, at its top, halfway down the decay, at its foot
    // and on the sustain.
    for (float const level : { 0.5f, 1.0f, 0.75f, 0.5f, 0.5f })
        EXPECT_NEAR (rig.levelAfter (0.5f), level, 0.05);

    rig.press (e);
    rig.release (c);
    EXPECT_THAT (rig.heardKeys(), ElementsAre (c, e));
    rig.render (3 * tenth);
    EXPECT_THAT (rig.heardKeys(), ElementsAre (e));

    rig.release (e);
    // Release falls in a straight line from the sustain at 0.5 to 0 in 0.5 s, so half of it is
    // left after 0.25 s. Another 0.3 s goes past the end, where the output must be exactly 0 and
    // the voice gone.
    EXPECT_NEAR (rig.levelAfter (2.5f), 0.25, 0.01);
    EXPECT_TRUE (rig.sounds());
    EXPECT_EQ (rig.levelAfter (3), 0);
    EXPECT_FALSE (rig.sounds());
}

TEST (MainEnvelope, OnceDeletedLeavesTheNoteAtFullLevel)
{
    ShapedLayer rig;
    rig.press (c);
    // After 0.3 s the envelope rests at 0.5, so a return to 1 can only come from its removal.
    rig.levelAfter (3);
    rig.instrument.deletePlugin ("Env");
    EXPECT_NEAR (rig.levelAfter (1), 1, 1e-3);
}

TEST (MainEnvelope, StartsAnewWithAMonoNoteButWithALegatoOneOnlyIfAsked)
{
    struct Case
    {
        char const* settings;
        float legatoRetrigger;
        bool newNoteRestarts, restoredNoteRestarts;
    };

    auto const* legato = R"("polyphony":1,"trueLegato":true)";

    for (auto const& row : { Case { R"("polyphony":1)", 0, true, false }, Case { legato, 0, false, false },
                             Case { legato, 0.5f, true, false }, Case { legato, 1, true, true } })
    {
        SCOPED_TRACE (fmt::format ("{} {}", row.settings, row.legatoRetrigger));
        ShapedLayer rig (row.settings, row.legatoRetrigger);
        rig.press (c);
        // The first note has to reach its sustain. From there a restart shows as 1 after 0.1 s,
        // the top of the attack, and no restart as 0.5.
        rig.levelAfter (3);

        rig.press (e);
        EXPECT_NEAR (rig.levelAfter (1), row.newNoteRestarts ? 1 : 0.5, 0.05);
        EXPECT_THAT (rig.heardKeys(), ElementsAre (e));

        rig.release (e);
        // The key of c is still down, so letting e go brings c back. Where e had restarted the
        // envelope, 0.1 s of decay has taken it down to 0.5 by now unless c restarts it again.
        EXPECT_NEAR (rig.levelAfter (1), row.restoredNoteRestarts ? 1 : 0.5, 0.05);
        EXPECT_THAT (rig.heardKeys(), ElementsAre (c));

        rig.release (c);
        rig.levelAfter (6);
        EXPECT_FALSE (rig.sounds());
    }
}

TEST (MainEnvelope, EndsASingleShotWhileTheKeyIsHeldAndRepeatsALoopUntilItIsLetGo)
{
    constexpr int oneShot = 16, looped = 17;

    for (int const mode : { oneShot, looped })
    {
        ShapedLayer rig;
        rig.find ("Env")->setParameter (mode, 1);
        rig.press (c);
        // Attack, decay and release take 0.1 + 0.1 + 0.5 = 0.7 s. At 0.8 s a loop is therefore at
        // the top of its second attack, while a single shot has been over for 0.1 s.
        EXPECT_NEAR (rig.levelAfter (8), mode == looped ? 1 : 0, 0.05);
        EXPECT_EQ (rig.sounds(), mode == looped);

        rig.release (c);
        rig.levelAfter (6);
        EXPECT_FALSE (rig.sounds());
    }
}

/** A sine under an envelope of any type that can be one. It is up after 0.1 s and takes 0.2 s to end. */
struct EnvelopedLayer : InstrumentRig
{
    explicit EnvelopedLayer (std::string const& type)
    {
        // Equal minimum and maximum times pin a stage whatever its parameter says. The list holds
        // the names used by all three types, so one text serves each of them.
        std::string const settings = R"(,"pluginSettings":{"maxDelayTime":0,"minAttackTime":10,"maxAttackTime":10,
            "minHoldTime":10,"maxHoldTime":10,"minDecayTime":10,"maxDecayTime":10,"minDecay1Time":10,"maxDecay1Time":10,
            "minDecay2Time":10,"maxDecay2Time":10,"minReleaseTime":200,"maxReleaseTime":200,
            "minTimeMs":200,"maxTimeMs":200})";
        load (R"("layers":[)"
              + sineLayer ("L", {}, R"(,"mainEnv":"Env","mods":[)" + stateOf (type, "Env", settings + perVoice) + "]")
              + "]");

        // The step type needs levels above 0 here, or there would be no sound to end.
        if (type == "lSTEP")
            for (auto const* level : { "Level0", "Level1" })
                set (level, 1);

        render (tick);
    }

    void set (std::string const& parameter, float value)
    {
        find ("Env")->setParameter (indexOf (*find ("Env"), parameter), value);
    }

    Layer& layer() { return *find<Layer> ("L"); }
};

TEST (MainEnvelope, LeavesTheEndOfANoteToItsKeyWhenItGoesAway)
{
    // None of the lambdas captures anything, which lets them convert to plain function pointers.
    // Each one gets a fresh rig.
    std::pair<char const*, void (*) (EnvelopedLayer&)> const ways[] {
        { "off", [] (EnvelopedLayer& rig) { rig.set ("Bypass", 0); } },
        { "frozen", [] (EnvelopedLayer& rig) { rig.set ("Freeze", 1); } },
        { "deleted", [] (EnvelopedLayer& rig) { rig.instrument.deletePlugin ("Env"); } },
        { "replaced", [] (EnvelopedLayer& rig) { rig.layer().addTo (rig.layer().modulators, "@ADSR", "Env"); } },
        { "no longer the main one", [] (EnvelopedLayer& rig)
          { rig.layer().setMainEnvelope (rig.layer().addTo (rig.layer().modulators, "@ADSR")); } },
    };

    for (std::string const type : { "@ADSR", "@ADSRxt", "lSTEP" })
    {
        for (auto const& [name, goAway] : ways)
        {
            for (bool const isReleased : { false, true })
            {
                SCOPED_TRACE (fmt::format ("{} {} {}", type, name, isReleased ? "as the note ends" : "under the key"));
                EnvelopedLayer rig (type);
                rig.press (c);
                rig.render (tenth);

                if (isReleased)
                    rig.release (c);

                rig.render (tenth / 5);
                float const level = signals::peakOf (rig.render (tenth / 10));
                // Without this check a note that was already silent would pass all that follows.
                EXPECT_GT (level, 0.01);
                goAway (rig);

                if (! isReleased)
                    rig.release (c);

                float const rest = signals::peakOf (rig.render (tenth));
                // A note in its release may not jump back up when the envelope goes; 5 percent is
                // left for the measurement. One still under its key may rise to full level.
                EXPECT_LT (rest, isReleased ? 1.05f * level : 1.05f);
                // A released note is only about 0.13 s past its key here, less than the 0.2 s the
                // envelope would have taken. The voice must have ended without waiting for it.
                EXPECT_FALSE (rig.layer().hasActiveVoices());
            }
        }
    }
}

TEST (MainEnvelope, EndsAReleasedNoteWhateverItsSwitchesDo)
{
    struct Switch
    {
        char const* name;
        std::vector<float> values;
    };

    std::pair<char const*, std::vector<Switch>> const types[] {
        { "@ADSR", { { "OneShot", { 0, 1 } }, { "Looped", { 0, 1 } }, { "Retrigger", { 0, 1 } } } },
        { "@ADSRxt", { { "Mode", { 0, 0.5f, 1 } }, { "Retrigger", { 0, 1 } } } },
        { "lSTEP", { { "Retrigger", { 0, 1 } } } },
    };

    for (auto const& [type, switches] : types)
    {
        // A story is one choice of value for every switch at three moments, hence the cube.
        // "@ADSR" has 2^3 for each of three switches, 512 in all.
        size_t numStories = 1;

        for (auto const& one : switches)
            numStories *= (size_t) std::pow (one.values.size(), 3);

        // Each switch is set before the note, under its key, and as it ends. A fifth of all stories is mixture enough.
        for (size_t story = 0; story < numStories; story += 5)
        {
            EnvelopedLayer rig (type);
            std::string told = type;

            // The story number is read digit by digit, each switch taking a remainder and passing
            // on the quotient. The lambda is mutable so that its three calls go on through the
            // same number: story 5 of "lSTEP" sets "Retrigger" to 1, 0 and 1.
            auto setSwitches = [&, choices = story, &switches = switches]() mutable
            {
                for (auto const& [name, values] : switches)
                {
                    float const value = values[choices % values.size()];
                    choices /= values.size();
                    rig.set (name, value);
                    told += fmt::format (" {} {}", name, value);
                }

                told += ";";
                rig.render (tenth / 2);
            };

            setSwitches();
            rig.press (c);
            rig.render (tenth);
            setSwitches();
            rig.release (c);
            setSwitches();
            // With the 0.05 s inside setSwitches this makes 0.45 s since the last change, over
            // twice the 0.2 s release.
            rig.render (4 * tenth);
            EXPECT_FALSE (rig.layer().hasActiveVoices()) << told;
        }
    }
}

TEST (MainEnvelope, EndsANoteWhoseReleaseNeverStandsStill)
{
    InstrumentRig rig;
    // The link goes to parameter 11 of the envelope, its release time, so the length of the
    // release keeps moving while the note ends.
    auto const shaker = stateOf (
        "lLFO", "Shaker", R"(,"parameters":[1,0,0,1,0,0,0,0.5,0,1,1],"links":[)" + linkTo ("Env", 11) + "]" + perVoice);
    rig.load (R"("layers":[)"
              + sineLayer ("L", {},
                           R"(,"mainEnv":"Env","mods":[)" + shaker + ","
                               + stateOf ("@ADSR", "Env", R"(,"pluginSettings":{"maxReleaseTime":500})" + perVoice)
                               + "]")
              + "]");
    rig.press (c);
    rig.render (tenth);
    rig.release (c);

    // Two seconds are four times the longest release the envelope allows.
    for (int i = 0; i < 4; ++i)
        rig.render (5 * tenth);

    EXPECT_FALSE (rig.find<Layer> ("L")->hasActiveVoices());
}
} // namespace
