// The types that can be created: two lines for each, in the order of the type table.
#include "engine/plugins/PluginFactory.h"

namespace Vto
{

Creator<VtoOsc> newFourSine;

Creator<VtoEffect> newGain;
Creator<VtoEffect> newTapeStop;
Creator<VtoEffect> newEffectGroup;
Creator<VtoEffect> newEffectsBus;

Creator<VtoModulator> newLfo;
Creator<VtoModulator> newQMod;

Creator<VtoUtility> newPanelPresetControl;
Creator<VtoUtility> newModulationMatrixSlot;

void PluginFactory::registerAllPlugins()
{
    add ("@4SINE", newFourSine);

    add ("@Gain", newGain);
    add ("@TapeStop", newTapeStop);
    add ("@ParallelChain", newEffectGroup);
    add ("@FxBus", newEffectsBus);

    add ("lLFO", newLfo);
    add ("nQMod", newQMod);

    add ("lppres", newPanelPresetControl);
    add ("@ModMatrixSlot", newModulationMatrixSlot);
}

} // namespace Vto
