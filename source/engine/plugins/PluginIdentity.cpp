// The plug-in base's identity: its uid, its clones, and the effect that it may host.
#include "engine/plugins/Copies.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Layer.h"
#include "engine/plugins/PluginFactory.h"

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
} // namespace

VtoPlugin* VtoPlugin::clone()
{
    if (parentPlugin != nullptr)
        return parentPlugin->clonePlugin (this);

    if (layer != nullptr)
        return layer->clonePlugin (this);

    return instrument->clonePlugin (this);
}

void VtoPlugin::updateUids (picojson::value& state, std::string const& prefix)
{
    if (prefix.empty())
        return updateUids (state, "_" + std::to_string (++instrument->cloneCounter) + "_");

    auto const originalUid = Ostrak::getMemberOr (state, "self", Ostrak::getMemberOr<std::string> (state, "uid", {}));

    auto const renew = [&] (std::string& name)
    { name = ! name.empty() && name == originalUid ? getUid() : prefix + withoutClonePrefix (name); };

    renameCopies (state, { "uid", "mainEnv" }, renew);
}

bool VtoPlugin::changeUid (std::string const& newUid)
{
    if (newUid == getUid() || (getRegistry() != nullptr && getRegistry()->find (newUid) != nullptr))
        return false;

    std::string const oldUid = getUid();
    setUid (newUid);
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
    auto* effect = canHostEffect() ? PluginFactory::create<VtoEffect> (type, instrument, {}) : nullptr;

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
    instrument->notifyChanged (true);
}

void VtoPlugin::setFeedbackPlugin (VtoPlugin* effect)
{
    if (effect == feedbackPlugin)
        return;

    if (effect != nullptr)
    {
        effect->start(); // before anyone hears of it: the instrument clears the buffers of a bus from then on
        effect->setLayer (layer);
        effect->setInstrument (instrument);
        effect->parentPlugin = this;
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
            if (voice.isFadingOut())
                return;

            voice.startFeedbackVoice();

            if (voice.feedbackVoice != nullptr) // whose note has finished its start long ago
                voice.feedbackVoice->finishStart();
        });
}

} // namespace Vto
