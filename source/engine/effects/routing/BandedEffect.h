#pragma once

#include "engine/effects/routing/EffectGroup.h"

namespace Vto
{
/** An effect that takes its input apart and runs each part, a band, through a group of its own. */
class BandedEffect : public EffectContainer
{
public:
    class Voice;

    /** The group of "Low" is the "Low Processor", and its uid ends in "_LOW". */
    struct Band
    {
        std::string name, stateKey;
        ParallelEffectChain* group = nullptr; // a member of the rack
    };

    BandedEffect (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info,
                  std::vector<Band> bands);

    /** A band cannot do without its group, so an empty one takes the place. */
    void removeEffect (VtoPlugin* member) override;

    void getProgramState (picojson::value& out, bool full) override;
    bool setProgramState (picojson::value const& in, bool full) override;

    std::vector<Band> bands;

private:
    void createGroup (Band& band);
    bool readState (picojson::value const& in, bool full);
};

class BandedEffect::Voice : public VtoEffect::WithDryWetRamp<MacroVoice>
{
public:
    explicit Voice (BandedEffect* effect) : WithDryWetRamp (effect, nullptr, &effect->effects, nullptr), owner (*effect)
    {
    }

    /** Suspension and the host's transport end here: the bands keep their tails. */
    void clearState() override {}

protected:
    /** Where a band's signal stands while this voice renders, from frame 0 on. */
    float** channelsOf (size_t band) const { return owner.buffers.channels.data() + 2 * band; }

    /** The voice of the band's group. Null while it has none. */
    VtoVoice* groupOf (size_t band);

    /** In place, through the band's group. */
    void processBand (size_t band, int frames);

    BandedEffect& owner;
};
} // namespace Vto
