/*
 * Turns the lists in the engine's description into entries that can be polled. Each applied state
 * builds them anew, finding existing entries by kind, name and channel, and a disposed plug-in has
 * its entries emptied. In between, update() reads the values, asks the curves whether they have
 * changed, and stamps what did. The entries read through plain pointers to plug-ins, so they must
 * be emptied before a plug-in is gone.
 */
#include "engine/shell/DisplayValues.h"

#include "engine/framework/Alerts.h"

#include <fmt/format.h>

#include <algorithm>

namespace Vto
{
namespace
{
using Ostrak::getMemberOr;

// Stands for a description without a threshold, and switches the override off.
constexpr int neverOverridden = 999999;

std::string nameOf (picojson::value const& description) { return getMemberOr (description, "name", std::string()); }

// Kind, name and channel together are the key; the plug-in is not part of it, so a successor takes
// over the entry with its stamp. The reference holds only until the next entry is appended, which
// may move the vector's contents.
template <class Entry>
Entry& findOrAppend (std::vector<Entry>& entries, DisplayValues::Kind kind, std::string const& name, int channel,
                     VtoPlugin* plugin)
{
    auto const matches = [&] (Entry const& entry)
    { return entry.kind == kind && entry.name == name && entry.channel == channel; };
    auto const found = std::find_if (entries.begin(), entries.end(), matches);

    auto& entry = found != entries.end() ? *found : entries.emplace_back();
    entry.kind = kind;
    entry.name = name;
    entry.channel = channel;
    entry.plugin = plugin;
    return entry;
}

int countEnabledLinks (VtoPlugin& plugin, int parameter)
{
    std::vector<Ostrak::ModulationLinkModel> links;
    // The query is answered into the vector before fire() returns. If nobody answers, the count is
    // 0.
    plugin.hub()->linkQuery.fire (plugin.getUid(), parameter, &links);
    return (int) std::count_if (links.begin(), links.end(), [] (auto& link) { return link.enabled; });
}
} // namespace

DisplayValues::DisplayValues (EngineVst& engine) : engine (engine)
{
    add (engine.hub().stateApplied, [this] { build(); });
    add (engine.hub().pluginDisposed, [this] (VtoPlugin* plugin) { forget (plugin); });
}

void DisplayValues::build()
{
    if (engine.instrument == nullptr)
        return;

    auto const& description = *engine.description;
    // Only what the latest build fails to find is worth reporting.
    missing.clear();

    for (auto const& meter : description.getVuMeters())
        addMeter (meter);
    for (auto const& value : Ostrak::getElements (description.getValue ("modulatedValues")))
        addModulatedValue (value);
    for (auto const& output : Ostrak::getElements (description.getValue ("modulatorSources")))
        addModulatorOutput (output);
    // The parameter list may name further modulator outputs; they share the key space with those
    // of the description.
    for (auto const& output : engine.content.parameters.modulatorSources)
        addModulatorOutput (output);
    for (auto const& curve : Ostrak::getElements (description.getValue ("curveSources")))
        addCurve (curve);
}

// The engine's own input and output meters have no plug-in in their entries and so are left alone.
void DisplayValues::forget (VtoPlugin const* plugin)
{
    for (auto& value : values)
    {
        if (value.plugin != plugin)
            continue;

        value.plugin = nullptr;
        // Dropping the function also ends a meter's use, which it holds.
        value.read = nullptr;
    }

    for (auto& curve : curves)
    {
        if (curve.plugin != plugin)
            continue;

        curve.plugin = nullptr;
        curve.source = nullptr;
        // update() and sample() take this pointer as the sign that the source is there too, so
        // both must be cleared together.
        curve.points = nullptr;
    }
}

// Not while building, which also happens just before a load brings what is missing.
void DisplayValues::reportMissing()
{
    // Taking the set leaves it empty for the next build, while the other remembers what the user
    // has been told.
    for (auto const& alert : std::exchange (missing, {}))
        if (reported.insert (alert).second)
            Ostrak::showAlert (alert.first, alert.second);
}

template <class T>
T* DisplayValues::findPanel (picojson::value const& description)
{
    auto const uid = getMemberOr (description, "uid", std::string());
    // Null both for an unknown uid and for a plug-in of another type; either way the uid is noted.
    auto* const panel = dynamic_cast<T*> (engine.instrument->findPlugin (uid));

    if (panel == nullptr)
        missing.emplace ("Error: Panel not found", uid);
    return panel;
}

void DisplayValues::addMeter (Ostrak::VuMeterDescription const& description)
{
    auto* meter = description.target == "Input"    ? engine.getInputMeter()
                  : description.target == "Output" ? engine.getOutputMeter()
                                                   : nullptr;
    // Any target but the two names above is taken for the uid of a plug-in, which must provide a
    // meter itself.
    auto* const plugin = meter == nullptr ? engine.instrument->findPlugin (description.target) : nullptr;

    if (auto* const owner = dynamic_cast<Ostrak::VuMeterProviderInterface*> (plugin))
        meter = owner->getVuMeterProvider();

    if (meter == nullptr)
    {
        missing.emplace ("Error: Vu Meter not found", description.target);
        return;
    }

    // The meter measures for as long as the entry reads it.
    meter->addUser();
    // The deleter gives back the use and leaves the meter itself alone. Copies of the function
    // below share this one use. On a rebuild the new use begins before the old function is
    // replaced, so a meter that stays is not let go in between.
    std::shared_ptr<Ostrak::VuMeterProvider> const use (meter, std::mem_fn (&Ostrak::VuMeterProvider::removeUser));

    auto& entry = findOrAppend (values, Kind::meter, description.name, description.channel, plugin);
    entry.read = [use, channel = description.channel] { return use->getLevel (channel); };
    // The level is a fraction of the range: from -60 to 0, a level of 0.5 reads "-30.00 dB".
    entry.text = [range = meter->getRange()] (float level)
    { return fmt::format ("{:.2f} dB", level * (range.second - range.first) + range.first); };
}

void DisplayValues::addModulatedValue (picojson::value const& description)
{
    auto* const plugin = findPanel<VtoPlugin> (description);
    if (plugin == nullptr)
        return;

    auto const parameter = getMemberOr (description, "parameter", 0);
    auto const threshold = getMemberOr (description, "linksThresholdForOverride", neverOverridden);
    auto const unlinkedValue = getMemberOr (description, "overrideValueIfNoModLinks", 0.0f);

    findOrAppend (values, Kind::modulatedValue, nameOf (description), parameter, plugin).read = [=]
    {
        // A threshold of 0 overrides when no link is enabled, a threshold of 1 also when a single
        // one is. The links are counted at each reading, so changes to them show without a
        // rebuild.
        bool const isOverridden = threshold != neverOverridden && threshold >= countEnabledLinks (*plugin, parameter);
        return isOverridden ? unlinkedValue : plugin->getDisplayedParameterValue (parameter);
    };
}

void DisplayValues::addModulatorOutput (picojson::value const& description)
{
    auto* const modulator = findPanel<VtoModulator> (description);
    if (modulator == nullptr)
        return;

    auto const output = getMemberOr (description, "output", 0);
    findOrAppend (values, Kind::modulatorOutput, nameOf (description), output, modulator).read = [=]
    { return modulator->getOutputValue (output); };
}

void DisplayValues::addCurve (picojson::value const& description)
{
    auto* const source = findPanel<Ostrak::ISampleDataProviderInterface> (description);
    if (source == nullptr)
        return;

    std::unique_ptr<Ostrak::SampleProvider> provider (
        source->getWaveformProvider (getMemberOr (description, "index", 0), numCurvePoints, 1));
    if (provider == nullptr)
        return;

    // The source is known only by its interface; the cast finds the plug-in that forget() will
    // compare with.
    auto& curve = findOrAppend (curves, Kind::curve, nameOf (description), getMemberOr (description, "channel", 0),
                                dynamic_cast<VtoPlugin*> (source));
    curve.source = source;
    curve.points = std::move (provider);

    // A new provider is up to date, and would never announce the curve that the state has brought.
    curve.points->lastChangeCount = 0;
}

void DisplayValues::update()
{
    reportMissing();

    // Entries that change in one pass share a stamp: after 7, three changes all get 8. A pass
    // without changes leaves the stamp as it was.
    auto const mark = [this, next = stamp + 1] (Entry& entry)
    {
        entry.stamp = stamp = next;
        entry.changed = true;
    };

    for (auto& entry : values)
        if (entry.read)
            if (float const value = entry.read(); std::exchange (entry.value, value) != value)
                mark (entry);

    for (auto& curve : curves)
        if (curve.points != nullptr && curve.points->update (curve.source->changeCounter))
            mark (curve);
}

std::vector<float> const& DisplayValues::sample (Curve const& curve)
{
    // Also clears what the previous curve left in the shared buffer.
    points.assign (numCurvePoints, 0.0f);
    if (curve.points == nullptr)
        return points;

    auto& provider = *curve.points;
    provider.beginRead();
    auto const length = provider.getNumPoints();
    provider.setChannel (curve.channel);

    // An empty provider keeps the zeros, and length - 1 is not reached, which would wrap round.
    // With 513 points the step is 1 and the last position read is 511.
    for (size_t i = 0; i < points.size() && length > 0; ++i)
        points[i] = provider.getInterpolatedValue ((float) i * ((float) (length - 1) / numCurvePoints));

    provider.endRead();
    return points;
}
} // namespace Vto
