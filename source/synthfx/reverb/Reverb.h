#pragma once

#include "synthfx/core/StereoEffect.h"

namespace Belvik::Qz4M
{
namespace types
{
inline const qvParameterTypeSquared preDelay { "%.0f", "ms", 0.0f, 250.0f };
}

/** The wet gain of the small reverbs: slow to start, then linear. */
constexpr float easedWetLaw (float mix) { return mix < 0.5f ? 2.0f * mix * mix : mix; }

/** A reverb that its owner can declare a send effect: fully wet, now and by default. */
class SendReverb : public StereoEffect
{
public:
    bool handleMessage (uint32_t code, void*, int64_t) override
    {
        if (code != fourCC ("PTCC"))
            return false;

        const int64_t slot = findParameter ("Mix", 0);
        getDescriptor (slot)->defaultValue = 1.0f;
        setParameter (slot, 1.0f);
        return true;
    }

protected:
    using StereoEffect::StereoEffect;
};
} // namespace Belvik::Qz4M
