#pragma once

#include "engine/plugins/Layer.h"
#include "engine/plugins/Oscillator.h"

namespace Vto
{
/** A layer's global transpose, fine tune and pitch shift.

    It is an oscillator without a sound, so that these can be automated and modulated in each voice like any other
    parameter. The layer's voice reads them and hands them to the oscillators that do sound.
*/
class PitchControls : public VtoOsc
{
public:
    explicit PitchControls (VtoLayer& owner);

    /** Takes the ranges from the layer's settings, also for the notes that sound. */
    void takeRanges();
    LayerSettings const& getLayerSettings() const { return owner.settings; }

    void start() override;
    void setProcessingLevel (uint8_t) override { VtoOsc::setProcessingLevel (0); }
    Ostrak::IVoiceManager* createVoiceManager() override;

private:
    void tickVoices() override;

    VtoLayer& owner;
};
} // namespace Vto
