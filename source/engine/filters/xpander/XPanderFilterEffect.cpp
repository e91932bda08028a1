// "@XPANDF": a pole-mixing ladder with twelve modes, and a morph between two of them.
#include "engine/filters/xpander/XPanderFilter.h"
#include "engine/plugins/Filter.h"

namespace Vto
{
namespace
{

struct Mode
{
    char const* name;
    PoleMix poles;
};

// clang-format off
constexpr Mode kModeMatrix[] {
    { "LP1",    { { 0,  1,  0,   0, 0 }, 1 } },
    { "LP2",    { { 0,  0,  1,   0, 0 }, 1 } },
    { "LP3",    { { 0,  0,  0,   1, 0 }, 1 } },
    { "LP4",    { { 0,  0,  0,   0, 1 }, 1 } },
    { "BP2",    { { 0, -1,  1,   0, 0 }, 1 } },
    { "BP4",    { { 0,  0,  1,  -2, 1 }, 1 } },
    { "HP1",    { { 1, -1,  0,   0, 0 }, 0.6666f } },
    { "HP2",    { { 1, -2,  1,   0, 0 }, 0.6666f } },
    { "HP3",    { { 1, -3,  3,  -1, 0 }, 0.6666f } },
    { "HP4",    { { 1, -4,  6,  -4, 1 }, 0.6666f } },
    { "Notch",  { { 1, -2,  2,   0, 0 }, 0.6666f } },
    { "Phaser", { { 1, -4, 12, -16, 8 }, 0.6666f } },
};
// clang-format on

constexpr int numModes = (int) std::size (kModeMatrix);
Mode const& modeAt (float v) { return kModeMatrix[choose (v, numModes)]; }

// "Cutoff" spans more notes than that of the other filters, and so is no NoteCutoff.
constexpr float numNotes = 134, highestHz = 18000;

float hzAt (float v) { return std::min (Ostrak::defaultTuningScale().noteToFrequency (v * numNotes), highestHz); }

struct VtoXPanderFilterSettings : Settings
{
    int64_t cutoffApproximationMode = 0; // a Tangent
    int64_t distortionModel = 0;         // a Saturator
    int64_t oversample = 1;              // four times at 2, else twice
    float cutoffSmoothingTimeMs = 50, rezSmoothingTimeMs = 20, morphSmoothingTimeMs = 20, dryWetSmoothingTimeMs = 20;

    VtoXPanderFilterSettings()
    {
        add ("cutoffApproximationMode", cutoffApproximationMode);
        add ("cutoffSmoothingTimeMs", cutoffSmoothingTimeMs);
        add ("rezSmoothingTimeMs", rezSmoothingTimeMs);
        add ("morphSmoothingTimeMs", morphSmoothingTimeMs);
        add ("dryWetSmoothingTimeMs", dryWetSmoothingTimeMs);
        add ("distortionModel", distortionModel);
        add ("oversample", oversample);
    }

    void afterReading (picojson::value const& json) override
    {
        if (auto const& oldSwitch = Ostrak::getMember (json, "cutoffApproximation"); oldSwitch.is<bool>())
            cutoffApproximationMode = (int64_t) (oldSwitch.get<bool>() ? Tangent::pade32 : Tangent::exact);

        oversample = std::clamp<int64_t> (oversample, 0, 2);
    }
};

class XPanderFilterEffect : public VtoFilter
{
public:
    enum
    {
        modeA = resonance + 1,
        modeB,
        morph
    };

    XPanderFilterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoFilter (instrument, name, info)
    {
        auto const modeName = [] (float v) { return modeAt (v).name; };

        useSettings (settings);
        addShape (cutoff, "Cutoff", 0.5f, [] (float v) { return Ostrak::formatFrequency (hzAt (v)); });
        addShape (resonance, "Rez", 0.5f);
        addShape (modeA, "Mode", 0, modeName);
        addShape (modeB, "", 0, modeName);
        addShape (morph, "");

        parameters[cutoff].range = [] { return std::pair (hzAt (0), highestHz); };
        parameters[cutoff].fromDisplay = [] (float hz)
        { return Ostrak::defaultTuningScale().frequencyToNote (std::min (hz, highestHz)) / numNotes; };
    }

    // The curve is not oversampled, whatever the settings are.
    void computeImpulseResponse (std::vector<float>& samples) override
    {
        auto const values = parameterValues();

        XPanderFilter<0, Tangent::exact, Saturator::padeTanh> kernel;
        kernel.set (std::min (hzAt (values[cutoff]) * getInverseSampleRate(), 0.499f), values[resonance]);
        kernel.poles = modeAt (values[modeA]).poles.towards (modeAt (values[modeB]).poles, values[morph]);
        strikeKernel (kernel, samples);
    }

    /** What the voices of all variants have in common. */
    struct GlidingVoice : DryWetVoice
    {
        explicit GlidingVoice (XPanderFilterEffect* f) : DryWetVoice (f, f->settings.dryWetSmoothingTimeMs), filter (*f)
        {
        }

        void handleParameterChange (int index, float value) override
        {
            stale |= index >= cutoff;

            if (index == cutoff)
                cutoffGlide.setTarget (std::min (hzAt (value) * filter.getInverseSampleRate(), 0.49f));
            else if (index == resonance)
                resonanceGlide.setTarget (value);
            else if (index == morph)
                morphGlide.setTarget (value);
        }

        void clearState() override
        {
            DryWetVoice::clearState();
            cutoffGlide.setTime (filter.settings.cutoffSmoothingTimeMs, filter.getSampleRate());
            resonanceGlide.setTime (filter.settings.rezSmoothingTimeMs, filter.getSampleRate());
            morphGlide.setTime (filter.settings.morphSmoothingTimeMs, filter.getSampleRate());

            for (auto* glide : { &cutoffGlide, &resonanceGlide, &morphGlide })
                glide->snap();

            stale = true;
        }

        XPanderFilterEffect& filter;
        Smoother cutoffGlide, resonanceGlide, morphGlide; // the cutoff in cycles per sample
        bool stale = true;
    };

    template <class Kernel>
    struct Voice : GlidingVoice
    {
        using GlidingVoice::GlidingVoice;

        void handleParameterChange (int index, float value) override
        {
            GlidingVoice::handleParameterChange (index, value);

            if (index == modeA || index == modeB)
                change.request (numModes * choose (paramValue (modeA), numModes)
                                + choose (paramValue (modeB), numModes));
        }

        void clearState() override
        {
            GlidingVoice::clearState();
            kernel.clear();
            change.settle (filter.getSampleRate());
        }

        void select()
        {
            from = modeAt (paramValue (modeA)).poles;
            to = modeAt (paramValue (modeB)).poles;
            stale = true;
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            if (change.begin (kernel))
                select();

            bool const tuning = ! (cutoffGlide.settled && resonanceGlide.settled), morphing = ! morphGlide.settled;

            // The first piece after a glide takes the targets.
            if (std::exchange (stale, tuning || morphing))
            {
                kernel.set (cutoffGlide.target, resonanceGlide.target);
                kernel.poles = from.towards (to, morphGlide.target);
            }

            withConstant<4> (tuning + 2 * morphing, [&] (auto moving)
                             { renderFrames<(moving & 1) != 0, (moving & 2) != 0> (in, out, offset, frames); });

            clearIfPoisoned (kernel, out, offset, frames);
            return true;
        }

        template <bool tuning, bool morphing>
        void renderFrames (float** in, float** out, int offset, int frames)
        {
            change.run (kernel,
                        [&] (Kernel& tuned, auto tick)
                        {
                            Smoother::Block cycles (cutoffGlide), rez (resonanceGlide), amount (morphGlide);

                            mixFrames (in, out, offset, frames, wet(),
                                       [&] (Stereo x)
                                       {
                                           if constexpr (tuning)
                                               tuned.set (cycles.next(), rez.next());

                                           if constexpr (morphing)
                                               tuned.poles = from.towards (to, amount.next());

                                           return tick (x);
                                       });
                        });
        }

        Kernel kernel;
        KernelSwitch<Kernel> change;
        PoleMix from {}, to {}; // the present modes
    };

    template <Tangent tangent, Saturator saturator>
    Ostrak::IVoiceManager* makeVariant()
    {
        return settings.oversample == 2 ? makeVoices<Voice<XPanderFilter<2, tangent, saturator>>> (this)
                                        : makeVoices<Voice<XPanderFilter<1, tangent, saturator>>> (this);
    }

    Ostrak::IVoiceManager* createVoiceManager() override
    {
        auto const oneOfThree = [] (int64_t setting) { return setting == 0 || setting == 1 ? setting : 2; };
        Ostrak::IVoiceManager* made = nullptr;

        withConstant<9> (oneOfThree (settings.cutoffApproximationMode) * 3 + oneOfThree (settings.distortionModel),
                         [&] (auto variant) { made = makeVariant<Tangent (variant / 3), Saturator (variant % 3)>(); });
        return made;
    }

    VtoXPanderFilterSettings settings;
};

} // namespace

VtoEffect* newXPanderFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new XPanderFilterEffect (instrument, name, info);
}

} // namespace Vto
