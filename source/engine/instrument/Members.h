#pragma once

#include "engine/plugins/Effect.h"
#include "engine/plugins/MidiMessage.h"
#include "engine/plugins/Rack.h"

#include <string>
#include <vector>

// What instrument, layer and effect group all do with the members of their racks.

namespace Vto
{
/** Calls with each member as a VtoPlugin&, rack after rack. */
template <class F, class... Kinds>
void forEachMember (F& call, Rack<Kinds> const&... racks)
{
    auto walk = [&call] (auto const& rack)
    {
        for (auto* member : rack.members())
            call (static_cast<VtoPlugin&> (*member));
    };

    (walk (racks), ...);
}

/** Where a member runs, by its processing level. */
inline bool runsPerVoice (VtoPlugin const& member) { return member.processingLevel == 0; }
inline bool runsOnce (VtoPlugin const& member) { return member.processingLevel != 0; }
inline bool runsAnywhere (VtoPlugin const&) { return true; }

/** Like a layer, a member starts nothing while it is bypassed, but follows keys, pedals and wheels. */
inline bool hears (VtoPlugin const& member, MidiMessage message)
{
    return member.wantsMidi && (! message.isNoteOn() || ! member.bypassed);
}

/** The control tick of those members that run at one place. */
template <class Kind, class Place>
void tickMembers (Rack<Kind> const& rack, Place runsHere)
{
    for (auto* member : rack.members())
        if (runsHere (*member))
            member->processControlTick();
}

/** Takes the member with this uid out of the rack that holds it; null when none does. */
template <class... Kinds>
VtoPlugin* detachMember (std::string const& uid, Rack<Kinds>&... racks)
{
    VtoPlugin* member = nullptr;
    ((member = member != nullptr ? member : racks.detachPlugin (uid)), ...);
    return member;
}

/** Adds a new plug-in of the source's type to the owner's rack of that kind; null when it has no such rack. */
template <class Owner, class... Kinds>
VtoPlugin* addSibling (Owner& owner, VtoPlugin* source, Rack<Kinds>&... racks)
{
    VtoPlugin* sibling = nullptr;
    ((sibling = dynamic_cast<Kinds*> (source) != nullptr ? owner.addTo (racks, source->getPluginInfo().id) : sibling),
     ...);
    return sibling;
}

/** Tells the engine that all members are about to go, so that links to them are dropped. */
template <class Owner>
void announceRemovalOfMembers (Owner& owner)
{
    // Listeners may edit racks, which they must not do inside a walk.
    std::vector<std::string> uids;
    owner.forEachPlugin ([&uids] (VtoPlugin& member) { uids.push_back (member.getUid()); });

    if (auto* hub = owner.hub())
        for (auto const& uid : uids)
            hub->pluginRemoved.fire (uid);
}

/** The state of the source with all uids renewed, so that the copy can take it. */
inline picojson::value stateForCopy (VtoPlugin& source, VtoPlugin& copy)
{
    picojson::value state { picojson::object() };
    source.getState (state);
    copy.updateUids (state);
    return state;
}

/** Builds voices and links of a plug-in that took a state while the rest of the patch stayed as it was. */
inline void finishEdit (VtoPlugin& plugin)
{
    plugin.finishLoading (0);
    plugin.finishLoading (1);
    plugin.voicesRebuilt(); // modulators elsewhere find the new voices
}

/** Runs a global effect of a rack in place. */
inline void renderEffect (VtoEffect& effect, float** buffers, int frames)
{
    if (effect.bypassed.isOver() && ! effect.bypassed)
        effect.processReplacingRange (buffers, buffers, 0, frames);
    else
        effect.forEachActiveVoice ([&] (VtoPlugin::VtoVoice& voice) { voice.play (buffers, buffers, frames); });
}
} // namespace Vto
