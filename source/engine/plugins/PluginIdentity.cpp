// The plug-in base's identity: its uid, its clones, and the effect that it may host.
#include "engine/plugins/Effect.h"
#include "engine/plugins/Layer.h"
#include "engine/plugins/PluginFactory.h"

#include <set>

namespace Vto
{
namespace
{
/** A clone of a clone gets a new prefix in place of the old one: "_3_Echo" is "Echo". */
std::string withoutClonePrefix (std::string const& uid)
{
    auto const end = uid.find_first_not_of ("0123456789", 1);
    bool const hasPrefix = end != std::string::npos && end > 1 && uid[0] == '_' && uid[end] == '_';
    return hasPrefix ? uid.substr (end + 1) : uid;
}

/** The uids of the plug-ins whose states stand anywhere in this one. A link's target has no "path" beside it. */
void collectPluginUids (picojson::value const& state, std::set<std::string>& uids)
{
    if (state.is<picojson::array>())
    {
        for (auto const& element : state.get<picojson::array>())
            collectPluginUids (element, uids);
    }
    else if (state.is<picojson::object>())
    {
        if (auto const& uid = Ostrak::getMember (state, "uid"); uid.is<std::string>() && state.contains ("path"))
            uids.insert (uid.get<std::string>());

        for (auto const& member : state.get<picojson::object>())
            collectPluginUids (member.second, uids);
    }
}
} // namespace

VtoPlugin* VtoPlugin::clone()
{
    if (parentPlugin != nullptr)
        return parentPlugin->clonePlugin (this);

    if (layer != nullptr)
        return layer->clonePlugin (this);

    return instrument != nullptr ? instrument->clonePlugin (this) : nullptr;
}

void VtoPlugin::updateUids (picojson::value& state, std::string const& prefix)
{
    if (prefix.empty())
        return updateUids (state, "_" + std::to_string (instrument != nullptr ? ++instrument->cloneCounter : 0) + "_");

    auto const originalUid = Ostrak::getMemberOr (state, "self", Ostrak::getMemberOr<std::string> (state, "uid", {}));
    std::set<std::string> copied;
    collectPluginUids (state, copied);

    auto const renew = [&] (std::string& name)
    { name = ! name.empty() && name == originalUid ? getUid() : prefix + withoutClonePrefix (name); };

    // A send or a side chain moves with the copy only when its other end is copied, too.
    auto const renewWhenCopied = [&] (std::string& name)
    {
        if (copied.count (name) != 0)
            renew (name);
    };

    updateValueForKeys (state, { "uid", "mainEnv" }, renew);
    updateValueForKeys (state, { "sidechainUid", "sourcePlugin", "bus" }, renewWhenCopied);
}

bool VtoPlugin::changeUid (std::string const& newUid)
{
    if (newUid == getUid() || (getRegistry() != nullptr && getRegistry()->find (newUid) != nullptr))
        return false;

    std::string const oldUid = getUid();
    setUid (newUid);

    if (hub() != nullptr)
        hub()->pluginUidChanged.fire (oldUid, getUid());

    return true;
}

// An instance name "[$]Osc" in the layer "Bass" asks for the uid "BassOsc".
void VtoPlugin::deriveUidFromOwner()
{
    std::string const ownerMark = "[$]";
    auto const* owner = parentPlugin != nullptr ? parentPlugin : layer;

    if (owner != nullptr && instanceName.size() > ownerMark.size() && instanceName.rfind (ownerMark, 0) == 0)
        changeUid (owner->getUid() + instanceName.substr (ownerMark.size()));
}

VtoPlugin* VtoPlugin::addEffect (std::string const& type, std::string const&)
{
    auto* effect = canHostEffect() ? PluginFactory::get().create<VtoEffect> (type, instrument, {}) : nullptr;

    if (effect != nullptr)
    {
        effect->instanceName = effect->getName();
        setFeedbackPlugin (effect);
    }
    return effect;
}

void VtoPlugin::removeEffect (VtoPlugin* member)
{
    if (member == nullptr || member != feedbackPlugin)
        return;

    {
        RenderHold const hold (instrument);
        feedbackPlugin = nullptr;
        member->killAllVoices (false);
    }

    if (instrument != nullptr)
        instrument->notifyChanged (true);
}

void VtoPlugin::setFeedbackPlugin (VtoPlugin* effect)
{
    if (effect == feedbackPlugin)
        return;

    if (effect != nullptr)
    {
        effect->setLayer (layer);
        effect->setInstrument (instrument);
        effect->parentPlugin = this;
        effect->start();
        effect->setProcessingLevel (processingLevel);
        effect->rebuildVoices (true, true);
    }

    RenderHold const hold (instrument);
    OwnedPlugin<VtoPlugin> const old (std::exchange (feedbackPlugin, effect));
    restartFeedbackVoices();
}

void VtoPlugin::restartFeedbackVoices()
{
    forEachActiveVoice (
        [] (VtoVoice& voice)
        {
            if (! voice.isFadingOut())
                voice.startFeedbackVoice();
        });
}

} // namespace Vto
