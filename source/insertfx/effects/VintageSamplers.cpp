// The converters and output filters of three old samplers. They have no parameters.
#include "insertfx/FxSoftClip.h"
#include "insertfx/effects/kit/LoFi.h"
#include "insertfx/effects/kit/Oversampler.h"
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/filters/Filter.h"
#include "insertfx/vintage/VintageFilters.h"

using namespace InsertFx;

namespace
{
struct TwelveBitSampler : Effect
{
    /** Unlike SampleAndHold, it takes each new value between the last two inputs. Its step is meant for the host's
        rate but counts sub-samples, so it renews four times as often as the 26 kHz it is tuned to. */
    struct Hold
    {
        Frame operator() (Frame input)
        {
            phase += step;

            if (phase >= 1.0f)
            {
                phase -= float (int (phase));
                held = previous * (1.0f - phase) + input * phase;
            }

            previous = input;
            return held;
        }

        float step = 0.0f, phase = 0.0f;
        Frame previous {}, held {};
    };

    static void digitise (StereoBlock& block)
    {
        block = softClipped (block);
        forEachSample (block, [] (float sample) { return maskToBits (sample, 12); });
    }

    void reset()
    {
        lowShelf.reset (Y47_LOW_SHELF, 1, cutoffFraction (85.0), 0.0f, -0.300158f); // -3.1 dB
        oversampler.reset();
        hold = { 26000.0f / Y47SampleRate };
    }

    void process (StereoBlock& block)
    {
        lowShelf.process (block);
        digitise (block);
        DistortionUtilShape4x (block, 1.0f, oversampler, hold);
        digitise (block);
    }

    Oversampler oversampler;
    Hold hold;
    StereoFilter lowShelf;
};

struct Tovask : Effect
{
    ~Tovask() { TovaskFilterDestroy (filter); }

    void reset() { TovaskFilterSetup (filter, Y47SampleRate); }

    void process (StereoBlock& block)
    {
        forEachSample (block, [] (float sample) { return maskToBits (sample, 16); });
        TovaskFilterProcess (filter, samplesOf (block));
    }

    TovaskFilter* const filter = TovaskFilterCreate();
};

struct Ferlin : Effect
{
    ~Ferlin() { FerlinFilterDestroy (filter); }

    /** The louder a sample, the fewer bits it keeps. */
    static float compand (float sample)
    {
        const float level = std::abs (sample);
        return maskToBits (sample, 14 - (level >= 8192 / fullScaleWord) - (level >= 16384 / fullScaleWord));
    }

    void reset() { FerlinFilterSetup (filter, Y47SampleRate); }

    void process (StereoBlock& block)
    {
        forEachSample (block, compand);
        FerlinFilterProcess (filter, samplesOf (block));
    }

    FerlinFilter* const filter = FerlinFilterCreate();
};
} // namespace

constexpr FXBASE SP1200Emulator = describe<TwelveBitSampler, noParameters> ("SP1200");
constexpr FXBASE TovaskEmulator = describe<Tovask, noParameters> ("Tovask");
constexpr FXBASE FerlinEmulator = describe<Ferlin, noParameters> ("Ferlin");
