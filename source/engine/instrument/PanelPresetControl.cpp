// Turns the choice among another plug-in's panel presets into a parameter.

#include "engine/plugins/Links.h"
#include "engine/plugins/MidiPlayer.h"

namespace Vto
{
namespace
{
class PanelPresetControl : public VtoUtility
{
public:
    enum
    {
        preset = firstOwnParameter
    };

    PanelPresetControl (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoUtility (instrument, name, info)
    {
        addParameter (preset, "Preset", 0, [this] (float v) { return presetNameAt (v); });
        target.onTargetLeft = [this] { presetNames.clear(); };
    }

    void setParameter (int index, float value) override
    {
        VtoUtility::setParameter (index, value);

        if (index == preset && target.get() != nullptr)
            callOnUiThread ([] (VtoPlugin& self) { static_cast<PanelPresetControl&> (self).loadChosenPreset(); });
    }

    void getState (picojson::value& out) override
    {
        VtoUtility::getState (out);

        if (target.get() != nullptr)
            Ostrak::makeObject (out)["targetPlugin"] = picojson::value (target.getUid());
    }

    // Unbound meanwhile: the target has a saved state of its own, which the preset must not overwrite.
    bool setState (picojson::value const& in) override
    {
        if (! in.is<picojson::object>())
            return false;

        savedTargetUid = Ostrak::getMemberOr<std::string> (in, "targetPlugin", {});
        target.connect ({});
        return VtoUtility::setState (in);
    }

    void finishLoading (int pass) override
    {
        VtoUtility::finishLoading (pass);

        if (pass != 1 || savedTargetUid.empty())
            return;

        target.connect (std::exchange (savedTargetUid, {}));
        presetNames.clear();

        if (auto* plugin = target.get())
            presetNames = plugin->getPanelPresetsFromFilesystem (plugin->getPresetsFolder(), contentFiles());
    }

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<UtilityVoice> (this); }

private:
    FileSystem const* contentFiles() const
    {
        auto const* content = project().getMainExpansion();
        return content != nullptr ? content->files.get() : nullptr;
    }

    std::string presetNameAt (float v) const
    {
        return presetNames.empty() ? std::string() : presetNames[(size_t) choose (v, (int) presetNames.size())];
    }

    void loadChosenPreset()
    {
        if (target.get() == nullptr || presetNames.empty() || loading) // the preset may set this very parameter
            return;

        ScopedValue const scope (loading, true);
        target.get()->loadPanelPreset (presetNameAt (getParameter (preset)), contentFiles());
    }

    PluginLink<VtoPlugin> target { *this };
    std::string savedTargetUid;
    std::vector<std::string> presetNames;
    bool loading = false;
};
} // namespace

VtoUtility* newPanelPresetControl (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new PanelPresetControl (instrument, name, info);
}
} // namespace Vto
