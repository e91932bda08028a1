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
        auto const envelope = fmt::format (
            R"(,"parameters":[1,0,0,1,0,0,0,1,0,1,0.5,1,0,0,0,0,0,0,{}],
               "pluginSettings":{{"maxAttackTime":100,"maxDecayTime":100,"maxReleaseTime":500}})",
            legatoRetrigger);

        load (R"("layers":[)" + sineLayer ("L") + "]");
        press (c);
        render (tenth);
        full = signals::peakOf (render (tenth));

        load (R"("layers":[)"
              + sineLayer ("L", settings, R"(,"mainEnv":"Env","mods":[)" + stateOf ("@ADSR", "Env", envelope) + "]")
              + "]");
    }

    /** The level so many tenths of a second from now, as a share of that without an envelope. */
    float levelAfter (float tenths)
    {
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

    for (float const level : { 0.5f, 1.0f, 0.75f, 0.5f, 0.5f })
        EXPECT_NEAR (rig.levelAfter (0.5f), level, 0.05);

    rig.press (e);
    rig.release (c);
    EXPECT_THAT (rig.heardKeys(), ElementsAre (c, e));
    rig.render (3 * tenth);
    EXPECT_THAT (rig.heardKeys(), ElementsAre (e));

    rig.release (e);
    EXPECT_NEAR (rig.levelAfter (2.5f), 0.25, 0.01);
    EXPECT_TRUE (rig.sounds());
    EXPECT_EQ (rig.levelAfter (3), 0);
    EXPECT_FALSE (rig.sounds());
}

TEST (MainEnvelope, OnceDeletedLeavesTheNoteAtFullLevel)
{
    ShapedLayer rig;
    rig.press (c);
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
        rig.levelAfter (3);

        rig.press (e);
        EXPECT_NEAR (rig.levelAfter (1), row.newNoteRestarts ? 1 : 0.5, 0.05);
        EXPECT_THAT (rig.heardKeys(), ElementsAre (e));

        rig.release (e);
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
        EXPECT_NEAR (rig.levelAfter (8), mode == looped ? 1 : 0, 0.05);
        EXPECT_EQ (rig.sounds(), mode == looped);

        rig.release (c);
        rig.levelAfter (6);
        EXPECT_FALSE (rig.sounds());
    }
}
} // namespace
