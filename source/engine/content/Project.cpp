/*
 * Gathers a product's settings, its packs of content and its tempo divisions. The constructor
 * fills in settings and built-in divisions, so a project is usable without open(), which loads the
 * packs, reads the settings again and takes the divisions from the main pack if that has a proper
 * list. After open() the main pack stands first in expansions even if its files did not open;
 * extra packs join only if they opened and suit the product. Lookups by path strip the pack's
 * prefix from the caller's own string.
 */
#include "engine/content/Project.h"

#include "engine/content/ContentFiles.h"
#include "engine/framework/Shell.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>

namespace Vto
{
namespace
{
// The product of the two is the number of voices that every plug-in of a layer makes.
constexpr int polyphonyLimit = 1024, scalingLimit = 64, controlRateLimit = 8192;

// Lengths in beats. Parameters step through the shown ones; the others only have a label.
// clang-format off
constexpr char const* shownDivisions[] = {
    "8", "6", "5", "4", "3 1/2", "3", "2 1/2", "2", "1 3/4", "1 2/3", "1 1/2", "1 1/3", "1 1/4", "1",
    "3/4", "2/3", "1/2", "1/3", "1/4", "1/5", "1/6", "1/8", "1/12", "1/16", "1/24", "1/32" };

constexpr char const* otherDivisions[] = {
    "7 3/4", "7 2/3", "7 1/2", "7 1/3", "7 1/4", "7", "6 3/4", "6 2/3", "6 1/2", "6 1/3", "6 1/4",
    "5 3/4", "5 2/3", "5 1/2", "5 1/3", "5 1/4", "4 3/4", "4 2/3", "4 1/2", "4 1/3", "4 1/4",
    "3 3/4", "3 2/3", "3 1/3", "3 1/4", "2 3/4", "2 2/3", "2 1/3", "2 1/4",
    "31/32", "23/24", "15/16", "11/12", "29/32", "7/8", "27/32", "10/12", "13/16", "19/24", "25/32",
    "23/32", "17/24", "11/16", "21/32", "5/8", "19/32", "7/12", "9/16", "13/24", "17/32",
    "15/32", "11/24", "7/16", "5/12", "13/32", "3/8", "11/32", "5/16", "7/24", "9/32",
    "7/32", "5/24", "3/16", "5/32", "3/32", "1/48", "1/64", "1/96", "1/128" };
// clang-format on

float ratioOfLabel (char const* label)
{
    int whole = 0, numerator = 0, denominator = 1;

    // Tries the mixed form first: "3 1/2" gives 2 / (3 * 2 + 1) = 2/7, in divisions per beat.
    // Anything shorter is scanned again as a fraction, so "3/4" gives 4/3, and "8", with the
    // denominator still 1, gives 1/8.
    if (std::sscanf (label, "%d %d/%d", &whole, &numerator, &denominator) < 3)
    {
        whole = 0;
        std::sscanf (label, "%d/%d", &numerator, &denominator);
    }

    return (float) denominator / (float) (whole * denominator + numerator);
}

// Guards the typed reads in readDivisions. [4, true, "1/4"] passes, and cells past the third are
// ignored.
bool isDivisionRow (picojson::value const& row)
{
    auto const& cells = Ostrak::getElements (row);
    return cells.size() >= 3 && Ostrak::isNumber (cells[0]) && cells[1].is<bool>() && cells[2].is<std::string>();
}

// "<ABCD>:samples/x.wav" names the expansion ABCD.
std::optional<std::string> takeExpansionId (std::string& path)
{
    constexpr size_t idLength = 4, prefixLength = 7;
    if (path[0] != '<')
        return {};

    // Goes by fixed positions: the id is the four characters after "<", and seven are erased, ">:"
    // included, which leaves "samples/x.wav" of the example.
    auto id = path.substr (1, idLength);
    path.erase (0, prefixLength);
    return id;
}
} // namespace

VtoProject::VtoProject (Ostrak::PluginDescription const& description, PluginEvents* events)
    : description (description), events (events)
{
    readSettings();
    useBuiltInDivisions();
}

void VtoProject::open (std::string const& contentPath, VersionCheck const& supportsPluginVersions)
{
    expansions.clear();
    expansions.push_back (std::make_unique<VtoExpansion> (contentPath, supportsPluginVersions));

    for (auto const& folder : Ostrak::getElements (description.getValue ("extraExpansionFolders")))
    {
        if (! folder.is<std::string>())
            continue;

        // By its text alone: the system does not follow ".." out of an archive.
        auto const path = std::filesystem::path (contentPath + "/" + folder.get<std::string>()).lexically_normal();
        auto pack = std::make_unique<VtoExpansion> (path.string(), supportsPluginVersions);
        // A product without an id of its own takes any extra pack that opened.
        auto const vstId = description.getVstId();

        if (pack->files != nullptr && (vstId.empty() || pack->vstId == vstId))
            expansions.push_back (std::move (pack));
    }

    // The description is held by reference, so it may have been filled since the constructor read
    // it.
    readSettings();
    if (! readDivisions())
        useBuiltInDivisions();
}

void VtoProject::readSettings()
{
    controlRate = std::min (description.getControlRate(), controlRateLimit); // buffers are as long
    // A rate of 0 has no inverse, so 1 stands in for it.
    inverseControlRate = controlRate != 0 ? 1.0f / (float) controlRate : 1.0f;
    // With both clamps, the product of scaling and polyphony stays within 64 * 1024 = 65536
    // voices.
    voiceManagerPolyphonyScaling = std::clamp (description.getInt ("voiceManagerPolyphonyScaling", 4), 1, scalingLimit);
    maxPolyphony = std::clamp (description.getInt ("maxPolyphony", 64), 1, polyphonyLimit);
    maxLinuxPolyphony = description.getInt ("maxLinuxPolyphony", 16);
    flipTempoSyncTimes = description.getBool ("flipTempoSyncTimes", false);
    flipTempoSyncDelays = description.getBool ("flipTempoSyncDelays", false);
    savePresetsAsParameters = description.getBool ("savePresetsAsParameters", false);
    reloadInitialTemplateWhenReceivingPreset = description.getBool ("reloadInitialTemplateWhenReceivingPreset", false);
    silentDelayMsAfterPresetChanges = description.getInt ("silentDelayMsAfterPresetChanges", 0);
    instrumentOutputGain = description.getFloat ("instrumentOutputGain", 1);
    panCenterGainCompensation = description.getFloat ("panCenterGainCompensation", 1);
    linearPanCenterGainCompensation = description.getFloat ("linearPanCenterGainCompensation", 1);
}

bool VtoProject::readDivisions()
{
    std::string const fileName = "tempoDivisions.json";
    // Needs the main pack in place, so open() adds it before calling this.
    auto const& content = *getMainExpansion();
    ContentFile const file (content.files.get(), fileName);
    if (file.isAbsent)
        return false;

    auto const& rows = Ostrak::getElements (file.json);

    // All rows are checked before the present divisions are cleared, so a bad list changes
    // nothing, and the false makes open() take the built-in ones.
    if (rows.empty() || ! std::all_of (rows.begin(), rows.end(), isDivisionRow))
    {
        showContentAlert (fileName, content.path,
                          file.problem.empty() ? "not a list of [ratio, shown, label]" : file.problem);
        return false;
    }

    tempoDivisions = {};
    divisionLabels.clear();

    for (auto const& row : rows)
    {
        auto const ratio = Ostrak::toFloat (row.get (0));
        divisionLabels[ratio] = row.get (2).get<std::string>();

        if (row.get (1).get<bool>())
            tempoDivisions.addDivision (ratio);
    }

    return true;
}

void VtoProject::useBuiltInDivisions()
{
    tempoDivisions = {};
    // The off marker gets a label but no step; a table restored by setState may hold it.
    divisionLabels = { { TempoSyncDivisionsManager::offMarker, "OFF" } };

    for (auto* label : otherDivisions)
        divisionLabels[ratioOfLabel (label)] = label;

    // Key and division come from the same calculation, so the later lookup by exact float finds
    // the label.
    for (auto* label : shownDivisions)
    {
        divisionLabels[ratioOfLabel (label)] = label;
        tempoDivisions.addDivision (ratioOfLabel (label));
    }
}

Ostrak::Configuration* VtoProject::getConfiguration() const
{
    // events itself must not be null; only its shell may be.
    return events->shell != nullptr ? events->shell->getConfiguration() : nullptr;
}

picojson::value const& VtoProject::getOverrideSetting (std::string const& typeId) const
{
    return Ostrak::getMember (description.getValue ("overrideSettings"), typeId);
}

VtoExpansion const* VtoProject::getMainExpansion() const
{
    return expansions.empty() ? nullptr : expansions.front().get();
}

VtoExpansion const* VtoProject::findExpansion (std::string const& id) const
{
    // The first match holds, so the main pack comes before an extra one with the same id.
    auto const found = std::find_if (expansions.begin(), expansions.end(), [&] (auto& pack) { return pack->id == id; });
    return found != expansions.end() ? found->get() : nullptr;
}

VtoExpansion const* VtoProject::findExpansionForPath (std::string& path) const
{
    if (path.empty())
        return nullptr;

    // The prefix is gone even when its id is unknown, so the main pack is searched with the bare
    // path: "<WXYZ>:a.wav" has become "a.wav".
    auto const* const named = getExpansionForPath (path);
    return named != nullptr ? named : getMainExpansion();
}

VtoExpansion const* VtoProject::getExpansionForPath (std::string& path) const
{
    if (path.empty())
        return nullptr;

    auto const id = takeExpansionId (path);
    return id ? findExpansion (*id) : getMainExpansion();
}

VtoProject const& defaultProject()
{
    // The project refers to these two, so they are static as well and stand before it, to be made
    // earlier and destroyed later. As open() is not called, getMainExpansion() answers null.
    static Ostrak::PluginDescription const description;
    static PluginEvents events;
    static VtoProject const project (description, &events);
    return project;
}
} // namespace Vto
