// What a product says about itself and about its parameters.

#pragma once

#include "engine/framework/Serializable.h"

#include <string>
#include <vector>

namespace Ostrak
{
struct VuMeterDescription
{
    std::string name, target;
    int channel = 0;
};

/** "pluginDescription.json" */
class PluginDescription : public JsonObject
{
public:
    std::string folder; // of the installed content; set by the engine
    std::string getFolder() const;

    // Returns a reference instead of a copy, so a caller that keeps the value past a change of
    // json must copy it first.
    picojson::value const& getValue (std::string const& key) const { return getMember (json, key); }
    std::string getName() const { return getString ("name"); }
    std::string getVendorName() const { return getString ("vendorName"); }
    std::string getVstId() const { return getString ("vstid"); }
    std::string getInitialPreset() const { return getString ("initialPreset"); }
    std::vector<std::string> getCanDos() const;
    std::vector<VuMeterDescription> getVuMeters() const;
    // The second argument stands in for an absent key. An effect therefore has to say false here,
    // and a plug-in without MIDI output has to say so below.
    bool isSynth() const { return getBool ("isSynth", true); }
    bool hasMidiOut() const { return getBool ("hasMidiOut", true); }
    bool useCompression() const { return getBool ("useCompression", false); }
    int getNumInputs() const { return getInt ("numInputs", 0); }
    // With both keys absent the answers are no inputs and two outputs, which goes with the
    // fallback of isSynth.
    int getNumOutputs() const { return getInt ("numOutputs", 2); }
    int getNumPrograms() const { return getInt ("numPrograms", 1); }
    int getTailSize() const { return getInt ("tailSize", 0); }
    int getInitialDelay() const { return getInt ("initialDelay", 0); }
    int getNumDecimators() const { return getInt ("numDecimators", 0); }
    int getVendorVersion() const { return getInt ("vendorVersion", 1); }
    int getPatchFormatVersion() const { return getInt ("patchFormatVersion", 1); }
    // Two keys can set this rate, and modulatorsRate wins. The inner call supplies the fallback:
    // controlRate 64 alone gives 64, both keys absent give 128.
    int getControlRate() const { return getInt ("modulatorsRate", getInt ("controlRate", 128)); }
    int getMidiNoteDisplayOffset() const;
    int getPitchBendRangeUp() const;
    int getPitchBendRangeDown() const;
    bool getVuMeterDbMode() const { return getBool ("vuMeterDbMode", false); }
    // This fallback and the next one equal the range that a VuMeterProvider starts with, so keep
    // them in step.
    float getVuMeterDbMin() const { return getFloat ("vuMeterDbMin", -96); }
    float getVuMeterDbMax() const { return getFloat ("vuMeterDbMax", 0); }
    float getInputLevelScaling() const { return getFloat ("inputLevelScaling", 1); }
    float getOutputLevelScaling() const { return getFloat ("outputLevelScaling", 1); }
};

// Parameters are known here by index alone. The virtual destructor lets an implementation be
// deleted through this type.
class ParametersDescription
{
public:
    virtual ~ParametersDescription() = default;
    virtual int getNumParameters() const = 0;
    virtual std::string getParameterName (int index) const = 0;
    virtual bool isAutomatable (int index) const = 0;
};
} // namespace Ostrak
