// The settings and the content of a product; read-only once open, so any thread reads it.

#pragma once

#include "engine/content/Expansion.h"
#include "engine/content/TempoDivisions.h"
#include "engine/framework/Descriptions.h"
#include "engine/framework/Hub.h"

#include <map>
#include <memory>
#include <string>
#include <vector>

namespace Vto
{
class VtoProject
{
public:
    VtoProject (Ostrak::PluginDescription const& description, PluginEvents* events);

    /** Finds the expansions and reads the tempo divisions. */
    void open (std::string const& contentPath, VersionCheck const& supportsPluginVersions);

    Ostrak::Configuration* getConfiguration() const; // null without a shell
    picojson::value const& getOverrideSetting (std::string const& typeId) const;
    VtoExpansion const* getMainExpansion() const; // the product's own content, or null
    VtoExpansion const* findExpansion (std::string const& id) const;

    // Both take the prefix "<id>:" off the path; without one they answer the main expansion.
    VtoExpansion const* findExpansionForPath (std::string& path) const; // an unknown id: the main one
    VtoExpansion const* getExpansionForPath (std::string& path) const;  // an unknown id: null

    Ostrak::PluginDescription const& description;
    PluginEvents* const events;
    int controlRate, maxPolyphony, maxLinuxPolyphony, voiceManagerPolyphonyScaling, silentDelayMsAfterPresetChanges;
    float inverseControlRate, instrumentOutputGain, panCenterGainCompensation, linearPanCenterGainCompensation;
    bool flipTempoSyncTimes, flipTempoSyncDelays, savePresetsAsParameters, reloadInitialTemplateWhenReceivingPreset;
    std::vector<std::unique_ptr<VtoExpansion>> expansions;
    TempoSyncDivisionsManager tempoDivisions;    // the shown ones
    std::map<float, std::string> divisionLabels; // of all, by ratio

private:
    void readSettings();
    bool readDivisions();
    void useBuiltInDivisions();
};

/** No content, every setting at its default, and a hub of its own: for tools and tests that play without a shell. */
VtoProject const& defaultProject();
} // namespace Vto
