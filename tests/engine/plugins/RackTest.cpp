// The type table, the registry and racks.
#include "engine/TypeBench.h"

#include <set>

using namespace Vto;
using testing::ElementsAre;

namespace
{
// Keeps the order of the rack, which the tests compare as well as the names.
std::vector<std::string> uidsIn (Rack<VtoEffect> const& rack)
{
    std::vector<std::string> uids;
    for (auto* member : rack.members())
        uids.push_back (member->getUid());
    return uids;
}

TEST (TypeTable, KnowsAllTypesAndTheirVersions)
{
    std::set<std::string> ids;
    for (auto const& type : allTypes())
        ids.insert (type.id);

    // A set drops duplicates, so equal sizes mean that no id stands in the table twice.
    EXPECT_EQ (ids.size(), allTypes().size());
    EXPECT_EQ (typeInfo ("@Delay").flags, 4382);
    EXPECT_EQ (typeInfo ("@Qz4AnimatedReverb").displayName, "Animated Reverb");
    // Ids are compared with their case, and an unknown one gives a record with an empty id instead
    // of a failure.
    EXPECT_EQ (typeInfo ("@delay").id, "");

    // Each key is a type id and each number the version that is asked for. 258 is still met for
    // the delay and 259 is not. An unknown type is refused even at 0, and so is a version that is
    // no number.
    for (auto const* required : { "{}", R"({"@Delay":258})", R"({"@TapeStop":0,"lLFO":0})" })
        EXPECT_TRUE (supportsPluginVersions (json (required))) << required;

    for (auto const* required : { R"({"@Delay":259})", R"({"lLFO":0,"@Nothing":0})", R"({"lLFO":"new"})" })
        EXPECT_FALSE (supportsPluginVersions (json (required))) << required;
}

TEST (Rack, ATakenUidReplacesTheMemberUnlessTheTypeIsUnknown)
{
    TypeBench bench;
    bench.effects.addPlugin ("@Gain", "A");
    bench.effects.addPlugin ("@Gain", "B");
    // At the front, a taken uid does not replace its holder: the new member gets an underscore and
    // both stay.
    bench.effects.addPluginToFront ("@Gain", "B");
    EXPECT_THAT (uidsIn (bench.effects), ElementsAre ("B_", "A", "B"));

    // Here the uid does replace. The new member takes the place of the old one between B_ and B,
    // and the instrument still counts three plug-ins, so the old one is gone from there too.
    auto* tape = bench.effects.addPlugin ("@TapeStop", "A");
    EXPECT_EQ (bench.effects.addPlugin ("lLFO", "A"), nullptr); // of another kind
    EXPECT_THAT (uidsIn (bench.effects), ElementsAre ("B_", "A", "B"));
    EXPECT_EQ (bench.instrument.findPlugin ("A"), tape);
    EXPECT_EQ (bench.instrument.plugins.items.size(), 3u);

    // A detached plug-in belongs to the caller, hence the owning wrapper. The rack forgets it at
    // once, so the second call finds nothing.
    OwnedPlugin<VtoEffect> const detached (bench.effects.detachPlugin ("A"));
    EXPECT_EQ (detached->instanceName, "Tape Stop");
    EXPECT_EQ (bench.effects.detachPlugin ("A"), nullptr);
}

TEST (Rack, ExpandsClones)
{
    TypeBench bench;
    // numClone counts the copies besides the original: 2 makes three members. The first copy is
    // number 2. A uid that already has an index counts on from it, in place, so Osc[1]x is
    // followed by Osc[2]x.
    bench.effects.setState (
        json (R"([{"path":"@Gain","uid":"Echo","numClone":2},{"path":"@Gain","uid":"Osc[1]x","numClone":1}])"));
    EXPECT_THAT (uidsIn (bench.effects), ElementsAre ("Echo", "Echo[2]", "Echo[3]", "Osc[1]x", "Osc[2]x"));

    // The callback runs for the original and then for its copies, so what remains is the second
    // copy, with cloneIndex_ 2 and the suffix [3]. The reference inside it gets the same suffix.
    picojson::value last;
    forEachMemberState ({ json (R"({"path":"p","uid":"Echo","numClone":2,"in":[{"self":"E"}]})") },
                        [&] (auto& state) { last = state; });
    EXPECT_EQ (last, json (R"({"path":"p","uid":"Echo[3]","numClone":2,"in":[{"self":"E[3]"}],"clonedFrom_":"Echo",
                              "cloneIndex_":2,"editorCollapsed":true})"));
}

TEST (Rack, MakesNoClonesBeyondTheLimit)
{
    TypeBench bench;
    // A count beyond the limit is not cut down to it: no copy is made and the original stays
    // alone.
    bench.effects.setState (json (R"([{"path":"@Gain","uid":"G","numClone":5000}])"));
    EXPECT_EQ (bench.effects.members().size(), 1u);
}

TEST (Copies, KeepTheirReferencesAmongThemselvesAndThoseToOthers)
{
    for (std::string const key : { "sidechainUid", "sourcePlugin", "qmodSourcePlugin", "layerGroupSource", "bus" })
    {
        // The first entry defines A within the state, so references to A must follow the copy.
        // Nothing in here is called Outside, so that name must stay. A-step7 is built upon A, and
        // its new part goes before the dash.
        auto const original = json (R"({"path":"p","uid":"G","numClone":2,"in":[{"path":"p","uid":"A"},
            {")" + key + R"(":"A"},{")"
                                    + key + R"(":"Outside"},{"uid":"A-step7"}]})");

        auto const referencesIn = [&] (picojson::value const& state)
        {
            auto const& in = state.get ("in");
            return std::vector { in.get (1).get (key).to_str(), in.get (2).get (key).to_str(),
                                 in.get (3).get ("uid").to_str() };
        };

        picojson::value copy;
        forEachMemberState ({ original }, [&] (auto& state) { copy = state; });
        EXPECT_THAT (referencesIn (copy), ElementsAre ("A[3]", "Outside", "A[3]-step7")) << key;

        TypeBench bench;
        // The assignment puts the original state back over the renamed one from above, and
        // updateUids then changes it in place.
        bench.effects.addPlugin ("@Gain", "Copy")->updateUids (copy = original, "_1_");
        EXPECT_THAT (referencesIn (copy), ElementsAre ("_1_A", "Outside", "_1_A-step7")) << key;
    }
}

TEST (Rack, LeavesOutWhatItCannotMakeAndKeepsItsMembersForWhatIsNoList)
{
    TypeBench bench;
    // The entries fail in turn: no object, no path, an unknown type and no uid. They are skipped
    // without making the call fail, and leave no plug-in behind in the instrument.
    EXPECT_TRUE (bench.effects.setState (json (R"({"a":[7,{"uid":"NoType"},{"path":"@Nothing","uid":"Unknown"},
        {"path":"@Gain","numClone":3},{"path":"@Gain","uid":"Good"}]})")));
    EXPECT_EQ (bench.instrument.plugins.items.size(), 1u);

    EXPECT_FALSE (bench.effects.setState (json ("{}")));
    // The modulators refuse the key under which the effects save their list.
    EXPECT_FALSE (bench.modulators.setState (json (R"({"a":[]})")));

    picojson::value saved;
    bench.effects.getState (saved);
    EXPECT_TRUE (saved.contains ("a"));
    // The saved state still holds Good, so the refused one before it has removed nothing.
    EXPECT_TRUE (bench.effects.setState (saved));
    EXPECT_THAT (uidsIn (bench.effects), ElementsAre ("Good"));
}
} // namespace
