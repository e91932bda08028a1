// "@SVIS": an oscilloscope. Its picture begins at a rising zero crossing, so that a steady wave stands still.
#include "engine/effects/analysis/Listening.h"
#include "engine/effects/analysis/SampleRing.h"
#include "engine/framework/Displays.h"
#include "engine/framework/Finite.h"

namespace Vto
{
namespace
{

class SignalVisualizerEffect : public VtoEffect, public Ostrak::ISampleDataProviderInterface
{
public:
    SignalVisualizerEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addParameter (firstOwnParameter, "Pitch", 0.5f); // nothing reads it, but patches store it
    }

    // Nothing here keeps the new Trace, so it is the receiver's to delete. Until then it counts as
    // a display user.
    Ostrak::SampleProvider* getWaveformProvider (int, int resolution, int) override
    {
        return new Trace (*this, resolution);
    }
    std::string getWaveformName (int) override { return getProgramName(); }

    struct Voice : ListeningVoice
    {
        explicit Voice (SignalVisualizerEffect* e) : ListeningVoice (e), effect (*e) {}

        void listen (float** in, int frames) override
        {
            // The buffers are captured as bare pointers, which is enough because write calls the
            // lambda before it returns. An unknown source writes zeros.
            effect.ring.write (frames, [&settings = effect.settings, left = in[0], right = in[1]] (int i)
                               { return settings.select (left[i], right[i]); });
        }

        SignalVisualizerEffect& effect;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    // The trigger lies at most 256 samples behind the oldest one and the picture spans 256 more,
    // so it ends well before the newest of the 1024 and never runs across the seam.
    static constexpr int ringLength = 1024, numPoints = 256, triggerReach = 256;
    static constexpr unsigned refreshMs = 100;

    /** The picture is refreshed for as long as one of these lives. */
    struct Trace : Ostrak::SampleProvider
    {
        // Spreads the 256 samples over the points asked for: a resolution of 129 gives 2 samples
        // per point. At least 2 points are assumed, or the division would be by 0.
        Trace (SignalVisualizerEffect& e, int resolution)
            : effect (e), samplesPerPoint ((float) numPoints / (float) (std::max (resolution, 2) - 1))
        {
            effect.addDisplayUser();
        }

        ~Trace() override { effect.removeDisplayUser(); }

        size_t getNumPoints() override { return numPoints; }

        // Reads between two samples: at 0.5 samples per point, index 3 lies halfway between the
        // first and the second sample after the trigger.
        float getValue (size_t index) override
        {
            float const position = (float) index * samplesPerPoint;
            int const whole = (int) position, at = effect.trigger + whole;
            return mix (effect.shownAt (at), effect.shownAt (at + 1), position - (float) whole);
        }

        SignalVisualizerEffect& effect;
        float const samplesPerPoint;
    };

    // The first user starts the timer and the last one stops it. The count is a plain int, so both
    // calls belong on the UI thread.
    void addDisplayUser()
    {
        if (displayUsers++ == 0)
            refreshCall =
                hub()->getMainTimer()->scheduleCall (this, &SignalVisualizerEffect::refreshDisplay, refreshMs, {});
    }

    void removeDisplayUser()
    {
        if (--displayUsers == 0)
            refreshCall.cancel();
    }

    bool refreshDisplay (void*&)
    {
        for (int i = 0; i < ringLength; ++i)
            shown[(size_t) i] = Ostrak::finiteOrZero (ring[i]);

        // Asked after the copy, so that the search begins behind what was overwritten meanwhile.
        int const oldest = ring.getWritePosition();
        // Silence counts as a crossing too, since 0 followed by 0 passes both tests; a flat line
        // then begins at the oldest sample.
        auto const risesAt = [this] (int at) { return shownAt (at) <= 0 && shownAt (at + 1) >= 0; };

        trigger = oldest;
        // Without a crossing in reach the picture begins 256 samples after the oldest. The trigger
        // may pass the end of the ring, as shownAt wraps it: 1256 reads position 232.
        while (trigger < oldest + triggerReach && ! risesAt (trigger))
            ++trigger;

        ++changeCounter;
        return true;
    }

    float shownAt (int position) const { return shown[(size_t) ring.wrap (position)]; }

    SourceSettings settings { SourceSettings::both };
    SampleRing<ringLength> ring;

    // The UI thread's
    std::array<float, ringLength> shown {};
    int trigger = 0, displayUsers = 0;
    Ostrak::MainTimer::CallID refreshCall;
};

} // namespace

VtoEffect* newSignalVisualizer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new SignalVisualizerEffect (instrument, name, info);
}

} // namespace Vto
