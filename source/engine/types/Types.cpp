// The types that can be created, folder by folder: the id of a type's row in the type table, and the function that
// its file defines.
#include "engine/plugins/PluginFactory.h"

namespace Vto
{

// Declares the function and enters it.
#define TYPE(Kind, id, creator)                                                                                        \
    Creator<Kind> creator;                                                                                             \
    add (id, creator)

void PluginFactory::registerAllPlugins()
{
    // effects/analysis

    // effects/convolution

    // effects/delay
    TYPE (VtoEffect, "@TapeStop", newTapeStop);

    // effects/distortion

    // effects/dynamics

    // effects/equalisers

    // effects/modulation

    // effects/reverb

    // effects/routing
    TYPE (VtoEffect, "@ParallelChain", newEffectGroup);
    TYPE (VtoEffect, "@FxBus", newEffectsBus);

    // effects/utility
    TYPE (VtoEffect, "@Gain", newGain);

    // filters

    // filters/va

    // filters/xpander

    // instrument
    TYPE (VtoUtility, "lppres", newPanelPresetControl);
    TYPE (VtoUtility, "@ModMatrixSlot", newModulationMatrixSlot);

    // midi

    // modulators
    TYPE (VtoModulator, "nQMod", newQMod);

    // modulators/envelope

    // modulators/lfo
    TYPE (VtoModulator, "lLFO", newLfo);

    // modulators/math

    // modulators/midi

    // modulators/steps

    // oscillators
    TYPE (VtoOsc, "@4SINE", newFourSine);

    // oscillators/analog

    // oscillators/fm

    // oscillators/sample

    // oscillators/wavetable
}

} // namespace Vto
