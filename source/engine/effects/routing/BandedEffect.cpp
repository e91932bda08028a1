/*
 * Gives each band a ParallelEffectChain in the effects rack and keeps the band's pointer up to
 * date when a group is removed. The rack holds the groups; a band only points to its own. A state
 * keeps each group under its band's stateKey, and readState loads the groups before the rest of
 * the container. While rendering, a derived voice puts a band's signal into that band's pair of
 * buffers, and processBand runs it through the group's voice.
 */
#include "engine/effects/routing/BandedEffect.h"

namespace Vto
{
// Two buffers a band, left and right: three bands ask for six. The base is built before bands, so
// the size is read before the vector is moved away.
BandedEffect::BandedEffect (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info,
                            std::vector<Band> ownBands)
    : EffectContainer (instrument, uid, info, 2 * (int) ownBands.size()), bands (std::move (ownBands))
{
    for (auto& band : bands)
        createGroup (band);
}

void BandedEffect::createGroup (Band& band)
{
    auto groupUid = getUid() + "_";

    for (char const c : band.name)
        groupUid += c >= 'a' && c <= 'z' ? (char) (c - 'a' + 'A') : c;

    band.group = new ParallelEffectChain (instrument, groupUid);
    band.group->instanceName = band.name + " Processor";
    band.group->parentPlugin = this;
    effects.addPlugin (band.group);
}

void BandedEffect::removeEffect (VtoPlugin* member)
{
    RenderHold const hold (instrument);
    EffectContainer::removeEffect (member);

    for (auto& band : bands)
    {
        if (band.group == member)
        {
            createGroup (band);
            // The container's start() reached only the members it had then, so the new group is
            // started by hand.
            band.group->start();
            memberAdded (*band.group);
        }
    }
}

void BandedEffect::getProgramState (picojson::value& out, bool full)
{
    EffectContainer::getProgramState (out, full);

    for (auto const& band : bands)
        band.group->getState (Ostrak::makeObject (out)[band.stateKey] = picojson::value (picojson::object()));
}

bool BandedEffect::setProgramState (picojson::value const& in, bool full)
{
    if (! in.is<picojson::object>())
        return false;

    RenderHold const hold (instrument);

    if (full)
        return readState (in, true);

    auto program = in;
    updateUids (program);
    announceRemovalOfMembers (*this); // the groups stay, but not under the uids that others know them by

    bool const accepted = readState (program, false);
    // Runs even after a refused state, since old members may already be gone.
    finishNewMembers();
    return accepted;
}

bool BandedEffect::readState (picojson::value const& in, bool full)
{
    bool accepted = true;

    // All old members go first, or a route from one band to the next would be tied to an end that is about to go.
    for (auto const& band : bands)
        if (Ostrak::getMember (in, band.stateKey).is<picojson::object>())
            band.group->destroyMembers();

    for (auto const& band : bands)
    {
        // &= has no short cut: a band that fails does not keep the next ones from loading.
        accepted &= band.group->setState (Ostrak::getMember (in, band.stateKey));
        adopt (*band.group);
    }

    return EffectContainer::setProgramState (in, full) && accepted;
}

VtoPlugin::VtoVoice* BandedEffect::Voice::groupOf (size_t band)
{
    auto const isGroup = [group = owner.bands[band].group] (VtoVoice* voice) { return voice->getPlugin() == group; };
    auto const found = std::find_if (effectVoices.begin(), effectVoices.end(), isGroup);
    return found != effectVoices.end() ? *found : nullptr;
}

void BandedEffect::Voice::processBand (size_t band, int frames)
{
    // Without a group voice the buffer keeps the band's signal as it was split.
    if (auto* group = groupOf (band))
        group->play (channelsOf (band), channelsOf (band), frames);
}
} // namespace Vto
