// "@Sanitize": silences every sample that is no usable number or reaches a threshold; the others pass bit for bit.
#include "engine/plugins/Effect.h"

#include <cstring>
#include <limits>

namespace Vto
{
namespace
{

// These order as the magnitudes do, with infinity and NaN on top. Comparing the floats themselves would let
// subnormal numbers through, since the processor takes them for zero while it renders.
int32_t magnitudeBits (float x)
{
    int32_t bits;
    std::memcpy (&bits, &x, sizeof (bits));
    return bits & std::numeric_limits<int32_t>::max();
}

class SanitizeEffect : public VtoEffect
{
public:
    enum
    {
        threshold = firstOwnParameter
    };

    static constexpr float highestThreshold = 10; // times full scale

    SanitizeEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        addParameter (threshold, "Threshold", 1,
                      [] (float v) { return Ostrak::formatTwoDecimals (highestThreshold * v) + " x"; });
    }

    struct Voice : VtoVoice
    {
        using VtoVoice::VtoVoice;

        bool process (float** in, float** out, int offset, int frames) override
        {
            auto const clean = [limit = magnitudeBits (highestThreshold * paramValue (threshold))] (float x)
            {
                auto const bits = magnitudeBits (x);
                bool const subnormal = bits != 0 && bits < magnitudeBits (std::numeric_limits<float>::min());
                return bits < limit && ! subnormal ? x : 0.0f;
            };

            forEachFrame (in, out, offset, frames, [=] (Stereo x) { return each (x, clean); });
            return true;
        }
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newSanitize (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SanitizeEffect (instrument, name, info);
}

} // namespace Vto
