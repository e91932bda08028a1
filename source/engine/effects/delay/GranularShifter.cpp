// "@GranularShifter": one octave up. Taps, evenly spread over a loop, run at twice the speed of the write position, and
// each fades out and in again where it overtakes it.
#include "engine/dsp/ZeroedArray.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

class GranularShifterEffect : public VtoEffect
{
public:
    enum
    {
        fadeRange = firstOwnParameter,
        delaySize,
        fourTaps
    };

    GranularShifterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        addParameter (fadeRange, "Fade Range", 0.5f);
        addParameter (delaySize, "Delay Size", 0.5f, [] (float v) { return Ostrak::formatTime (secondsAt (v)); });
        addParameter (fourTaps, "4 Taps", 1, Ostrak::formatOnOff);
    }

    static float secondsAt (float v) { return 0.99f * v + 0.01f; }

    struct Voice : VtoVoice
    {
        explicit Voice (GranularShifterEffect* e) : VtoVoice (e) {}

        void prepare() override
        {
            loop.resize ((size_t) std::max ((int) plugin->getSampleRate(), 2));
            numWritten = 0;
        }

        void handleParameterChange (int index, float value) override
        {
            if (index != delaySize)
                return;

            loopSize = std::clamp ((int) (secondsAt (value) * plugin->getSampleRate()), 1, (int) loop.size() - 1);
            writeIndex = loopSize - 1;
            firstTap = 0;
        }

        void clearState() override { loop.clear ((size_t) std::exchange (numWritten, 0)); }

        bool process (float** in, float** out, int offset, int frames) override
        {
            numWritten = std::max (numWritten, loopSize);
            paramValue (fourTaps) > 0.5f ? render<4> (in, out, offset, frames) : render<2> (in, out, offset, frames);
            return true;
        }

        template <int numTaps>
        void render (float** in, float** out, int offset, int frames)
        {
            int const size = loopSize, fadeLength = (int) ((float) size * (0.499f * paramValue (fadeRange) + 0.01f));
            float const fadeSlope = 1.0f / (float) std::max (fadeLength, 1);
            auto const wrap = [size] (int index) { return index < size ? index : index - size; };

            mixFrames (in, out, offset, frames, paramValue (dryWet),
                       [&] (Stereo x)
                       {
                           loop[(size_t) writeIndex] = x;
                           writeIndex = wrap (writeIndex + 1);
                           Stereo sum;

                           for (int tap = 0; tap < numTaps; ++tap)
                           {
                               int const first = wrap (firstTap + tap * size / numTaps), second = wrap (first + 1);
                               int const apart = std::abs (wrap (second + 1) - writeIndex);
                               int const distance = apart < size / 2 ? apart : size - apart;
                               float const gain = distance < fadeLength ? (float) distance * fadeSlope : 1;
                               sum += (loop[(size_t) first] + loop[(size_t) second]) * gain;
                           }

                           firstTap = wrap (wrap (firstTap + 1) + 1);
                           return sum * (1.0f / numTaps);
                       });
        }

        ZeroedArray<Stereo> loop; // one second, of which loopSize frames are in use
        int loopSize = 1, writeIndex = 0, firstTap = 0;
        int numWritten = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newGranularShifter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new GranularShifterEffect (instrument, name, info);
}

} // namespace Vto
