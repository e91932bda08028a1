// The first frame of a note is at the level that its modulators ask for, wherever they and their target stand.
#include "Keys.h"
#include "Patches.h"

using namespace Vto;

namespace
{
struct Scene
{
    char const* name;
    std::string effects, layerModulators, instrumentModulators;
    std::string oscillator = stateOf ("@4SINE", "Osc");
};

InstrumentRig::Samples beginningOf (Scene const& scene)
{
    InstrumentRig rig;
    auto const layer =
        fmt::format (R"(,"oscs":[{}],"fxs":[{}],"mods":[{}])", scene.oscillator, scene.effects, scene.layerModulators);
    rig.load (
        fmt::format (R"("mods":[{}],"layers":[{}])", scene.instrumentModulators, stateOf ("@VtoLayer", "L", layer)));
    rig.press (c);
    return rig.render (4 * tick);
}

/** Each halves what it moves: the first a gain, every other one the one before it. */
std::string halvings (std::string const& order, std::string const& level)
{
    std::string all;

    for (char const name : order)
    {
        constexpr int minimum = 8, maximum = 9; // of an LFO
        std::string const uid (1, name), moved (1, (char) (name - 1));
        auto const links =
            uid == "A" ? linkTo ("Gain", gainParameter) : linkTo (moved, minimum) + "," + linkTo (moved, maximum);
        all += (all.empty() ? "" : ",") + constant (uid, 0.5f, links, level);
    }

    return all;
}
} // namespace

TEST (ModulatedStarts, AreRightFromTheFirstFrameOn)
{
    std::string const global = R"(,"processingLevel":1)", full = gain ("Gain", 1, perVoice);
    std::vector<Scene> scenes;

    for (std::string const order : { "ABC", "CBA", "BCA" })
    {
        auto const perNote = halvings (order, perVoice), once = halvings (order, global);

        scenes.push_back ({ "in the layer", full, perNote, "" });
        scenes.push_back ({ "in the instrument", full, "", perNote });
        scenes.push_back ({ "once for the layer", full, once, "" });
        scenes.push_back ({ "once for the instrument", full, "", once });
        scenes.push_back ({ "around a group", group ("Group", full, "", perVoice), perNote, "" });
        scenes.push_back ({ "in a group", group ("Group", full, perNote, perVoice), "", "" });
        scenes.push_back ({ "on an effect of the layer", gain ("Gain", 1, global), once, "" });
        scenes.push_back ({ "on an effect of a group of the layer",
                            group ("Group", gain ("Gain", 1, global), once, global), "", "" });
        scenes.push_back (
            { "on a hosted effect", "", perNote, "", stateOf ("@4SINE", "Osc", R"(,"customFeedbackPlugin":)" + full) });
    }

    scenes.push_back ({ "on either side of a group's edge", group ("Group", full, halvings ("A", perVoice), perVoice),
                        halvings ("BC", perVoice), "" });

    auto const expected = beginningOf ({ "", gain ("Gain", 0.125f, perVoice), "", "" });
    ASSERT_GT (signals::peakOf (expected), 0.01f);

    for (auto const& scene : scenes)
        EXPECT_LT (signals::peakOf (signals::difference (beginningOf (scene), expected)), 1e-6f) << scene.name;
}
