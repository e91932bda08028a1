// "@TEVF": a four-pole ladder low-pass behind a drive.
#include "engine/filters/FilterSettings.h"
#include "engine/filters/kernels/DrivenLadder.h"

namespace Vto
{
namespace
{

struct VtoTevFilterSettings : SteppedKernelSettings
{
    bool midiTuning = true;
    float cutoffOffset = 12; // notes
    bool monoInput = false;
    float maxDrive = 1;

    VtoTevFilterSettings() : SteppedKernelSettings (2, false)
    {
        // Unlike the other filters, this one had settings before it had these two.
        add ("midiTuning", midiTuning).whenAbsent = 0;
        add ("cutoffOffset", cutoffOffset).whenAbsent = 0;
        add ("monoInput", monoInput);
        add ("maxDrive", maxDrive);
    }

    void afterReading (picojson::value const&) override { maxDrive = std::clamp (maxDrive, -1e6f, 1e6f); }

    float cutoffFactor() const { return midiTuning || oversample == 0 ? 1 : oversample == 1 ? 1.5f : 1.75f; }
};

class VtoTevFilter : public VtoFilter
{
public:
    enum
    {
        drive = resonance + 1
    };

    VtoTevFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoFilter (instrument, name, info)
    {
        useSettings (settings);
        addCutoffWithRange();
        addShape (resonance, "Rez", 0.5f);
        addShape (drive, "Drive");
    }

    NoteCutoff cutoffLaw() const override { return { settings.cutoffOffset, settings.cutoffFactor() }; }

    // The curve shows the finest variant and the plain drive, whatever the settings are.
    void computeImpulseResponse (std::vector<float>& samples) override
    {
        Z1Z324DB<4, false> kernel;
        kernel.set (cyclesAt (getParameter (cutoff)), getParameter (resonance));
        kernel.driveGain = 1 + 2 * getParameter (drive);
        strikeKernel (kernel, samples);
    }

    template <int steps, bool approximate>
    struct Voice : FilterVoice<Z1Z324DB<steps, approximate>>
    {
        explicit Voice (VtoTevFilter* f)
            : Voice::FilterVoice (f, f->settings.cutoffSmoothingTimeMs, f->settings.rezSmoothingTimeMs,
                                  f->settings.monoInput),
              filter (*f)
        {
        }

        void handleParameterChange (int index, float value) override
        {
            if (index == drive)
                driveGain.set (1 + 2 * value * filter.settings.maxDrive);
            else
                Voice::FilterVoice::handleParameterChange (index, value);
        }

        void clearState() override
        {
            Voice::FilterVoice::clearState();
            driveGain.settle();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            driveGain.duringPiece (offset, frames,
                                   [&] (float now, int from, int count)
                                   {
                                       takeUp (this->kernel.driveGain, now);
                                       Voice::FilterVoice::process (in, out, from, count);
                                   });
            return true;
        }

        VtoTevFilter& filter;
        Gliding<float> driveGain;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeSteppedVoices<Voice> (this); }

    VtoTevFilterSettings settings;
};

} // namespace

VtoEffect* newDrivenLowPass (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoTevFilter (instrument, name, info);
}

} // namespace Vto
