// What the plug-ins of a layer ask of it. The playing layer derives from it.
#pragma once

#include "engine/dsp/Smoother.h"
#include "engine/plugins/Modulator.h"

namespace Vto
{

struct LayerSettings : Settings
{
    int64_t polyphony = 16, polyphonyLinux = 16, exclusiveZone = 0, maxExclusiveZones = 64, numClones = 0;
    int64_t globalPitchShiftRange = 12, globalTransposeRange = 12; // semitones
    int64_t autoTriggerNoteNum = -1, autoTriggerNoteNumChannel = 0;
    bool monoBehavior = true, trueLegato = false, portamentoRestoredVoices = false, portamentoIsLegato = false;
    bool useParametersForPolyAndTrueLegato = false, useParameterForExclusiveZone = false;
    bool fineTuneRange50 = true, quantizeGlobalPitch = false, quantizeGlobalTranspose = false;
    bool alwaysPlaying = false, dontMixIntoOutput = false;
    bool passMidiToGlobalEffects = false, passMidiToGlobalModulators = false;
    bool stealRepeatedVoices = false, fastVoiceStealing = false, autoTriggerNoteNumSkipMidiPlayers = false;
    bool dbMode = false;
    float levelDezipperTimeMs = 10, noEnvFadeoutTimeMs = 3, restoredVoiceFadeinTimeMs = 3, stealVoiceFadeOutTimeMs = 3;
    float dbMin = -96, dbMax = 0;

    LayerSettings();
};

class VtoLayer : public VtoPlugin
{
public:
    VtoLayer (VtoInstrument* instrument, std::string const& uid);

    /** Announces it, too. */
    void setMainEnvelope (VtoModulator* modulator);

    LayerSettings settings;
    NoteCounts notes;
    LinearRamp channelBend[16];             // semitones
    std::atomic<bool> monophonic { false }; // the polyphony in force is 1, by setting or by parameter
    std::atomic<VtoModulator*> mainEnvelope { nullptr };
    std::string clonedFrom;
    int64_t cloneIndex = 0;
};

} // namespace Vto
