// A modulator's links. The stored ones are saved with it; each has run-time links that join playing voices.
// Here only global voices and modulation processors are joined: the voices of a note are joined when it starts.
#include "engine/plugins/Effect.h"
#include "engine/plugins/Layer.h"
#include "engine/plugins/Modulator.h"

namespace Vto
{
namespace
{
using LinkModel = Ostrak::ModulationLinkModel;

constexpr int numModes = Ostrak::ModulationLink::reverseUnipolar + 1;

/** Indices come from patches; one that no plug-in can have becomes -1. */
int toIndex (int64_t stored) { return stored >= 0 && stored < 128 ? (int) stored : -1; }

Ostrak::ModulationTarget* findGlobalTarget (VtoPlugin& plugin, int parameter)
{
    if (auto* processor = plugin.getModulationProcessor (parameter))
        return processor;

    auto manager = plugin.voices.read();
    return manager && manager->getNumVoices() == 1 ? static_cast<VtoPlugin::VtoVoice*> (manager->getActiveVoice (0))
                                                   : nullptr;
}

/** Stands in for the voice where a link is worked out on the UI thread. */
struct StillSource : Ostrak::ModulationSource
{
    explicit StillSource (VtoModulator& modulator) : ModulationSource (nullptr), modulator (modulator) {}

    float getModulationValue (int) override { return 0; }
    uint32_t getBipolarMode() override { return modulator.bipolarMode; }

    float getModulationAmount() override
    {
        return modulator.getEffectiveAmount (modulator.getDisplayedParameterValue (VtoModulator::modAmount));
    }

    VtoModulator& modulator;
};
} // namespace

void VtoModulator::followHub (PluginEvents& events)
{
    add (events.pluginUidChanged, [this] (Uid oldUid, Uid newUid) { renameTarget (oldUid, newUid); });
    add (events.pluginRemoved, [this] (Uid removed) { dropLinksTo (removed); });
    add (events.effectVoicesRebuilt, [this] (VtoEffect* effect) { relinkTarget (effect); });
    add (events.modulatorVoicesRebuilt, [this] (VtoModulator* modulator) { relinkTarget (modulator); });
    add (events.looseVoicesRebuilt, [this] (VtoPlugin* plugin) { relinkTarget (plugin); });
    add (events.linkQuery,
         [this] (Uid target, int parameter, auto* found) { describeLinksTo (target, parameter, *found); });
}

VtoPlugin* VtoModulator::findTarget (std::string const& targetUid) const { return instrument->findPlugin (targetUid); }

// Adding and removing

VtoModulator::Link VtoModulator::addModulationLink (VtoPlugin* target, int parameter, int output)
{
    if (target == nullptr)
        return nullptr;

    LinkModel description;
    description.parameter = parameter;
    description.output = output;
    description.mode =
        target->isParameterBipolar (parameter) ? Ostrak::ModulationLink::bipolar : Ostrak::ModulationLink::scaled;
    return addLink (*target, description);
}

VtoModulator::Link VtoModulator::addModulationLink (LinkModel const& description)
{
    auto* target = findTarget (description.targetUid);
    return target != nullptr ? addLink (*target, description) : nullptr;
}

VtoModulator::Link VtoModulator::addLink (VtoPlugin& target, LinkModel description)
{
    description.sourceUid.clear();
    description.targetUid = target.getUid();
    description.serial = Ostrak::nextModulationLinkSerial();

    RenderHold const hold (instrument);
    auto const index = links.addLink();
    auto link = links.getLink (index);
    *link = std::move (description);
    connect (index, target);

    if (! instrument->applyingState) // a patch grows the pool once, at its end
        instrument->growLinkPool();

    return link;
}

void VtoModulator::removeModulationLink (size_t index)
{
    if (index >= links.size())
        return;

    RenderHold const hold (instrument);
    disconnect (index);
    hub()->modulationLinkRemoved.fire (this, index);

    links.removeLink (index);
}

void VtoModulator::removeAllLinks()
{
    for (auto index = links.size(); index-- > 0;)
        removeModulationLink (index);
}

void VtoModulator::recreateLinks (Ostrak::ModulationLinksModel const& from)
{
    Ostrak::ModulationLinksModel const wanted (from); // which may be this modulator's own list
    RenderHold const hold (instrument);
    removeAllLinks();

    for (size_t i = 0; i < wanted.size(); ++i)
        addModulationLink (*wanted.getLink (i));
}

void VtoModulator::dropLinksTo (std::string const& targetUid)
{
    if (! links.hasLinkTo (targetUid))
        return;

    RenderHold const hold (instrument);

    for (size_t i = 0; i < links.size(); ++i)
        if (links.getLink (i)->targetUid == targetUid)
            disconnect (i);

    links.removeLinksTo (targetUid);
}

// Run-time links; all of this under a hold

void VtoModulator::connect (size_t index, VtoPlugin& target)
{
    auto const link = links.getLink (index);
    link->runtimeValue = target.serialNumber;

    auto manager = voices.read();
    auto* source = manager ? static_cast<ModulatorVoice*> (manager->getVoice (0)) : nullptr;
    auto* destination = findGlobalTarget (target, toIndex (link->parameter));

    if (source == nullptr || source->pool == nullptr || destination == nullptr)
        return;

    if (auto* runtimeLink = source->pool->acquire())
        Ostrak::ModulationLink::connect (runtimeLink, source, destination, links, index);
}

void VtoModulator::disconnect (size_t index)
{
    forEachVoice (
        [serial = links.getLink (index)->serial] (VtoVoice& voice)
        {
            // A global voice has one for every note that it modulates.
            while (auto* runtimeLink = static_cast<ModulatorVoice&> (voice).findLink (serial))
                runtimeLink->unlink();
        });
}

// Following the targets

void VtoModulator::relinkTarget (VtoPlugin* target)
{
    if (target == nullptr || ! links.hasLinkTo (target->getUid()))
        return;

    // The voices of many notes can't share one global target.
    if (processingLevel == 0 && target->processingLevel != 0)
        return dropLinksTo (target->getUid());

    RenderHold const hold (instrument);

    for (size_t i = 0; i < links.size(); ++i)
    {
        auto const link = links.getLink (i);

        if (link->targetUid != target->getUid())
            continue;

        if (findGlobalTarget (*target, toIndex (link->parameter)) != nullptr)
            disconnect (i); // else the voices of notes that sound would lose what they were joined to

        connect (i, *target);
    }
}

void VtoModulator::rebuildVoices (bool notify, bool startGlobal)
{
    if (processingLevel == 0)
        dropUnreachableLinks();

    VtoPlugin::rebuildVoices (notify, startGlobal);
    reconnectAll();
}

void VtoModulator::reconnectAll()
{
    if (links.size() == 0)
        return;

    RenderHold const hold (instrument);

    for (size_t i = 0; i < links.size();)
    {
        if (auto* target = findTarget (links.getLink (i)->targetUid))
        {
            disconnect (i);
            connect (i++, *target);
        }
        else
        {
            removeModulationLink (i);
        }
    }
}

// A note's voice reaches only the other voices of the same note.
bool VtoModulator::canReachFromVoices (VtoPlugin const& target, int64_t parameter) const
{
    return &target != layer && parameter != bypass && (layer == nullptr || target.layer == layer)
           && target.processingLevel == 0;
}

void VtoModulator::dropUnreachableLinks()
{
    std::vector<std::string> unreachable;

    for (size_t i = 0; i < links.size(); ++i)
    {
        auto const link = links.getLink (i);

        if (auto* target = findTarget (link->targetUid);
            target != nullptr && ! canReachFromVoices (*target, link->parameter))
            unreachable.push_back (link->targetUid);
    }

    for (auto const& targetUid : unreachable)
        dropLinksTo (targetUid);
}

void VtoModulator::renameTarget (std::string const& oldUid, std::string const& newUid)
{
    for (size_t i = 0; i < links.size(); ++i)
        if (auto const link = links.getLink (i); link->targetUid == oldUid)
            link->targetUid = newUid;
}

// Questions about the links

void VtoModulator::describeLinksTo (std::string const& targetUid, int parameter, std::vector<LinkModel>& found)
{
    constexpr int anyParameter = -1;

    for (size_t i = 0; i < links.size(); ++i)
    {
        auto const link = links.getLink (i);

        if (link->targetUid != targetUid || (parameter != anyParameter && link->parameter != parameter))
            continue;

        // Displays get the range of a link, but neither its shape nor its identity.
        LinkModel const blank;
        auto& description = found.emplace_back (*link);
        description.sourceUid = getUid();
        description.x = blank.x;
        description.shaper = blank.shaper;
        description.shaperAmount = blank.shaperAmount;
        description.runtimeValue = blank.runtimeValue;
        description.serial = blank.serial;
    }
}

std::string VtoModulator::getTargetValueText (int output, float value)
{
    // The target's text may in turn be that of its own target, and so on in a circle.
    constexpr int deepest = 8;
    static thread_local int depth = 0;

    if (numShownOutputs == 0 || depth >= deepest)
        return {};

    ScopedValue const deeper (depth, depth + 1);

    for (size_t i = 0; i < links.size(); ++i)
    {
        auto const link = std::make_shared<LinkModel> (*links.getLink (i));
        auto* target = findTarget (link->targetUid);

        if (target == nullptr || link->output != output || ! link->enabled)
            continue;

        StillSource source (*this);
        Ostrak::ModulationLink trial;
        trial.source = &source;
        trial.model = link;

        float scale = 1, offset = 0;
        trial.apply (scale, offset, value);

        int const parameter = toIndex (link->parameter);
        float const modulated = target->getParameter (parameter) * scale + offset;
        return target->getParameterDisplay (parameter, modulated > 0 ? std::min (modulated, 1.0f) : 0);
    }
    return {};
}

// The fields that host parameters drive

void setLinkField (LinkModel& link, int field, float value)
{
    switch (field)
    {
        case linkEnabled: link.enabled = value > 0.5f; break;
        case linkMin: link.minimum = value; break;
        case linkMax: link.maximum = value; break;
        case linkAmount: link.amount = value; break;
        case linkMode: link.mode = choose (value, numModes); break;
        case linkShaper: link.shaper = choose (value, Ostrak::getNumModulationShapers()); break;
        case linkShaperAmount: link.shaperAmount = value; break;
        default: break;
    }
}

float getLinkField (LinkModel const& link, int field)
{
    switch (field)
    {
        case linkEnabled: return link.enabled ? 1.0f : 0.0f;
        case linkMin: return link.minimum;
        case linkMax: return link.maximum;
        case linkAmount: return link.amount;
        case linkMode: return (float) link.mode / (numModes - 1);
        case linkShaper: return (float) link.shaper / (float) (Ostrak::getNumModulationShapers() - 1);
        case linkShaperAmount: return link.shaperAmount;
        default: return 0;
    }
}

std::string getLinkFieldText (int field, float value)
{
    switch (field)
    {
        case linkEnabled: return Ostrak::formatOnOff (value);
        case linkMode: return Ostrak::getModulationModeName (choose (value, numModes));
        case linkShaper: return Ostrak::getModulationShaperName (choose (value, Ostrak::getNumModulationShapers()));
        case linkMin:
        case linkMax:
        case linkAmount:
        case linkShaperAmount:
            return Ostrak::formatPercent (std::isfinite (value) ? std::clamp (value, -1e6f, 1e6f) : 0);
        default: return "??";
    }
}

} // namespace Vto
