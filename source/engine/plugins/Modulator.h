// The base of modulators: their outputs, and the links that carry those to parameters of other plug-ins.
#pragma once

#include "engine/plugins/Plugin.h"

namespace Vto
{

class VtoModulator : public VtoPlugin
{
public:
    class ModulatorVoice;

    enum
    {
        modAmount = VtoPlugin::firstOwnParameter,
        freeze,
        unused1,
        unused2,
        firstOwnParameter
    };

    VtoModulator (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

    int getNumOutputs() override { return 1; }
    virtual int getNumModulationOutputs() { return 1; } // any thread
    virtual std::string getOutputName (int /*output*/) { return {}; }
    virtual bool canBeMainEnvelope() { return false; }

    /** The notes of all layers share the modulators in the instrument's own rack. */
    int64_t getMaxVoices() const;

    /** The first voice's as of the last control tick, 0 without one. Any thread. */
    float getOutputValue (int output);

    /** The depth that links apply at that "Mod amount": the neutral one while the modulator is bypassed. */
    float getEffectiveAmount (float amount) const { return ! bypassed ? amount : bipolarMode != 0 ? 0.5f : 0.0f; }

    /** The name that the patch gives to an output, or empty. */
    std::string getNameAt (int index) const;

    /** What the first parameter linked to the output would show at that value; empty when there is none. */
    std::string getTargetValueText (int output, float value);

    /** A stored link: the same object until it is removed, also when voices are rebuilt. Its index may change. */
    using Link = std::shared_ptr<Ostrak::ModulationLinkModel>;

    /** Null without a target. */
    Link addModulationLink (VtoPlugin* target, int parameter, int output);
    Link addModulationLink (Ostrak::ModulationLinkModel const& description); // to the plug-in of its target uid
    void removeModulationLink (size_t index);
    void removeAllLinks();

    /** Replaces the links by copies of those whose targets exist. */
    void recreateLinks (Ostrak::ModulationLinksModel const& from);

    /** After the target has got new voices. */
    void relinkTarget (VtoPlugin* target);

    void start() override;
    using VtoPlugin::getState;
    using VtoPlugin::setState;
    void getState (picojson::value& out) override;
    bool setState (picojson::value const& in) override;
    void finishLoading (int pass) override;
    VtoPlugin* clone() override;
    void rebuildVoices (bool notify, bool startGlobal) override;
    void voicesRebuilt() override;
    void startGlobalVoice() override;
    void processControlTick() override;

    /** The buffers are the audio of the modulator's owner, so they are not cleared. */
    bool processReplacingRange (float** in, float** out, int offset, int frames) override
    {
        return processRange (in, out, offset, frames);
    }

    Ostrak::ModulationLinksModel links;
    uint32_t bipolarMode = 0;
    int32_t o = 0; // only saved and restored

protected:
    void showOutputs();

private:
    void followHub (PluginEvents& events);
    VtoPlugin* findTarget (std::string const& targetUid) const;
    bool canReachFromVoices (VtoPlugin const& target, int64_t parameter) const;
    Link addLink (VtoPlugin& target, Ostrak::ModulationLinkModel description);
    void connect (size_t index, VtoPlugin& target);
    void disconnect (size_t index);
    void reconnectAll();
    void dropLinksTo (std::string const& targetUid);
    void dropUnreachableLinks();
    void renameTarget (std::string const& oldUid, std::string const& newUid);
    void describeLinksTo (std::string const& targetUid, int parameter, std::vector<Ostrak::ModulationLinkModel>& found);

    picojson::array pendingLinks; // read, but not made before all their targets exist
    std::vector<std::string> customOutputs;
    std::array<std::atomic<float>, 128> shownOutputs {};
    std::atomic<int> numShownOutputs { 0 }; // 0 while no voice plays
};

/** A type overrides getModulationValue, which every link asks at every tick with whatever output a patch names, and
    updateModulation, one control tick, which is skipped while "Freeze" is on. */
class VtoModulator::ModulatorVoice : public VtoVoice, public Ostrak::ModulationSource
{
public:
    explicit ModulatorVoice (VtoModulator* modulator);

    bool process (float**, float**, int, int) override { return true; }
    void start() override;
    void controlTick() override;
    void detachFromParent() override;
    void bypassChanged (bool complete) override;
    float getModulationAmount() override;
    uint32_t getBipolarMode() override;
    bool isFrozen() const { return values[freeze] > 0.5f; }

    /** The output for displays. A voice overrides it when reading an output changes it. */
    virtual float getShownValue (int output) { return getModulationValue (output); }
};

inline void VtoModulator::ModulatorVoice::controlTick()
{
    VtoVoice::controlTick();

    if (! isFrozen())
        updateModulation();
}

/** The fields of a link that a host parameter can drive, by their numbers in "parameters.json". */
enum LinkField
{
    linkEnabled,
    linkMin,
    linkMax,
    linkAmount,
    linkMode,
    linkShaper,
    linkShaperAmount
};

/** Values are 0 to 1. Any thread. */
void setLinkField (Ostrak::ModulationLinkModel& link, int field, float value);
float getLinkField (Ostrak::ModulationLinkModel const& link, int field);
std::string getLinkFieldText (int field, float value);

} // namespace Vto
