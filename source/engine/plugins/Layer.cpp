#include "engine/plugins/Layer.h"

namespace Vto
{

namespace
{
// Not in the table of types: only the instrument makes layers.
VtoPluginInfo const layerInfo { "@Layer", "Layer", "" };
} // namespace

LayerSettings::LayerSettings()
{
    add ("polyphony", polyphony);
    add ("polyphonyLinux", polyphonyLinux);
    add ("monoBehavior", monoBehavior);
    add ("trueLegato", trueLegato);
    add ("useParametersForPolyAndTrueLegato", useParametersForPolyAndTrueLegato);
    add ("portamentoRestoredVoices", portamentoRestoredVoices);
    add ("portamentoIsLegato", portamentoIsLegato);
    add ("exclusiveZone", exclusiveZone);
    add ("useParameterForExclusiveZone", useParameterForExclusiveZone);
    add ("maxExclusiveZones", maxExclusiveZones);
    add ("globalPitchShiftRange", globalPitchShiftRange);
    add ("globalTransposeRange", globalTransposeRange);
    add ("fineTuneRange50", fineTuneRange50).whenAbsent = 0;
    add ("quantizeGlobalPitch", quantizeGlobalPitch);
    add ("quantizeGlobalTranspose", quantizeGlobalTranspose);
    add ("alwaysPlaying", alwaysPlaying);
    add ("dontMixIntoOutput", dontMixIntoOutput);
    add ("passMidiToGlobalEffects", passMidiToGlobalEffects);
    add ("passMidiToGlobalModulators", passMidiToGlobalModulators);
    add ("levelDezipperTimeMs", levelDezipperTimeMs);
    add ("noEnvFadeoutTimeMs", noEnvFadeoutTimeMs);
    add ("restoredVoiceFadeinTimeMs", restoredVoiceFadeinTimeMs);
    add ("stealVoiceFadeOutTimeMs", stealVoiceFadeOutTimeMs);
    add ("dbMin", dbMin);
    add ("dbMax", dbMax);
    add ("dbMode", dbMode);
    add ("stealRepeatedVoices", stealRepeatedVoices);
    add ("fastVoiceStealing", fastVoiceStealing);
    add ("autoTriggerNoteNum", autoTriggerNoteNum);
    add ("autoTriggerNoteNumChannel", autoTriggerNoteNumChannel);
    add ("autoTriggerNoteNumSkipMidiPlayers", autoTriggerNoteNumSkipMidiPlayers);
    add ("numClones", numClones);
}

VtoLayer::VtoLayer (VtoInstrument* instrument, std::string const& uid) : VtoPlugin (instrument, uid, layerInfo)
{
    useSettings (settings);
    processingLevel = 0;
    instanceName = "Layer";
}

void VtoLayer::setMainEnvelope (VtoModulator* modulator)
{
    mainEnvelope = modulator;
    hub()->mainEnvelopeChanged.fire (this, modulator);
}

} // namespace Vto
