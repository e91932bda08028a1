/*
 * Checks the path of a value from a tape stop through a modulator to parameter 5 of a gain, and
 * what becomes of that path when the tape is renamed, reloaded or lost. The tests look plugins up
 * by uid at each use, since loading a patch may replace the objects.
 */
#include "engine/TypeBench.h"

using namespace Vto;
using testing::ElementsAre;

namespace
{
/** The tape's speed drives a gain. */
struct QMod : testing::Test
{
    void SetUp() override
    {
        bench.load (json (R"([{"path":"@TapeStop","uid":"Tape"},{"path":"@Gain","uid":"Gain"}])"),
                    json (R"([{"path":"nQMod","uid":"Q","qmodSourcePlugin":"Tape","links":[{"uid":"Gain","p":5}]}])"));
    }

    VtoPlugin& plugin (std::string const& uid) { return *bench.instrument.findPlugin (uid); }
    VtoModulator& qmod() { return dynamic_cast<VtoModulator&> (plugin ("Q")); }

    TypeBench bench;
};

TEST_F (QMod, PassesOnWhatTheTapePublishesAlsoAfterRenameAndReload)
{
    plugin ("Tape").changeUid ("Deck");
    bench.reload();
    EXPECT_THAT ((std::vector { qmod().getOutputName (0), qmod().getOutputName (1), qmod().getOutputName (2) }),
                 ElementsAre ("Speed", "Position", "*** Invalid QMOD ***"));

    bench.set (plugin ("Deck"), "Active", 1);
    bench.render (constant (0, 1280));
    // The speed falls in a straight line: after 1280 of 2646 samples it stands at about 0.516.
    EXPECT_NEAR (qmod().getOutputValue (0), 1 - 1280 / 2646.0, 1e-3);
    EXPECT_NEAR (plugin ("Gain").getDisplayedParameterValue (5), qmod().getOutputValue (0) / 2, 1e-6);

    bench.reload();
    EXPECT_EQ (qmod().getOutputValue (0), 0) << "a tape that is loaded with its stop on is shown as stopped";
}

TEST_F (QMod, DropsItsLinksWithItsSource)
{
    // The source is deleted, or its uid goes to a gain, or its processing level changes.
    std::function<void()> const losses[] {
        [&] { bench.instrument.deletePlugin ("Tape"); },
        [&] { bench.effects.addPlugin ("@Gain", "Tape"); },
        [&]
        {
            plugin ("Tape").setProcessingLevel (0);
            plugin ("Tape").rebuildVoices (true, true);
        },
    };

    for (auto const& loseSource : losses)
    {
        // Each loss breaks the patch, so the next one needs it loaded afresh.
        SetUp();
        ASSERT_EQ (qmod().links.size(), 1u);
        loseSource();
        bench.tick();

        EXPECT_EQ (qmod().links.size(), 0u);
        EXPECT_EQ (qmod().getOutputName (0), "none");
        EXPECT_FALSE (stateOf (qmod()).contains ("qmodSourcePlugin"));
    }
}
} // namespace
