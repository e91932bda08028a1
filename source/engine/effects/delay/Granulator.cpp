// "@Granulator": records into a ring, and at each rise of "Trigger" plays grains out of it: short windowed pieces at
// their own pitch, place and pan. Their sum is the output, and returns into the ring.
//
// A second ring keeps the plain input. While frozen, that one is looped in place of the input.
#include "engine/dsp/Noise.h"
#include "engine/dsp/OnePole.h"
#include "engine/effects/delay/FrozenLoop.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"

#include <optional>

namespace Vto
{
namespace
{

struct GranulatorSettings : Settings
{
    float maxDelayTime = 1000;                       // ms: the length of the rings
    float minGrainLength = 10, maxGrainLength = 100; // ms
    int64_t maxGrains = 16;
    bool saveFrozenBuffer = false;

    GranulatorSettings()
    {
        addTransportClearing();
        add ("maxDelayTime", maxDelayTime);
        add ("minGrainLength", minGrainLength);
        add ("maxGrainLength", maxGrainLength);
        add ("maxGrains", maxGrains);
        add ("saveFrozenBuffer", saveFrozenBuffer);
    }

    void afterReading (picojson::value const&) override
    {
        // The lower end keeps the rings from being empty, since FrameRing::wrap() divides by their
        // length.
        maxDelayTime = std::clamp (maxDelayTime, 100.0f, longestLineMs);

        for (auto* ms : { &minGrainLength, &maxGrainLength })
            *ms = std::clamp (*ms, 0.0f, longestLineMs);
    }
};

/** A trapezium whose peak can lean to either side, and whose flanks can bulge or sag. */
struct GrainWindow
{
    // Shape and skew become amounts from -1 to 1, and sustain a slope from 1 to 100: 0.5 gives
    // about 2, so the flanks reach the top halfway to the peak.
    GrainWindow (float shapeValue, float sustainValue, float skewValue)
        : bulge (2 * shapeValue - 1), skew (2 * skewValue - 1), steepness (1 / (1 - 0.99f * sustainValue))
    {
    }

    /** Over 0 to 1. */
    float at (float x) const
    {
        // The peak is where the bent x passes 0.5: at x = 0.5 without skew, at about 0.29 with
        // full skew. At x = 0.25 without skew or sustain the height is 0.5, which the bulge turns
        // into 0.75 at 1 and 0.25 at -1.
        float const fromPeak = std::abs (2 * bend (x, skew) - 1);
        return bend (std::min ((1 - fromPeak) * steepness, 1.0f), bulge);
    }

    // Leaves 0 and 1 in place and, for amounts from -1 to 1, keeps everything between them in
    // order.
    static float bend (float x, float amount) { return x + amount * x * (1 - x); }

    float bulge, skew, steepness;
};

// Waits for its start delay, plays its length and is then over; stealing ends it sooner, by a
// fade. The position is wrapped after each step, as FrameRing::read() needs a place within the
// ring.
class Grain
{
public:
    // A length of 0 is allowed: the divisor is then 1, and render() ends the grain before it
    // sounds.
    Grain (double position, float increment, int length, int startDelay, Stereo gains, GrainWindow window)
        : position (position), increment (increment), inverseLength (1.0f / (float) std::max (length, 1)),
          remaining (length), startDelay (startDelay), gains (gains), window (window)
    {
    }

    bool isEasyToSteal() const { return fadeStep == 0 && (float) remaining * inverseLength < 0.5f; }

    // Takes at least one frame, as it divides by the number. A step other than 0 is also the mark
    // of a stolen grain.
    void fadeOut (int frames)
    {
        fadeCountdown = frames;
        fadeStep = 1.0f / (float) frames;
    }

    /** Adds one frame to the sum; false when the grain is over instead. */
    bool render (FrameRing const& source, Stereo& sum)
    {
        bool const isStolen = fadeStep != 0;

        if (isStolen && fadeCountdown == 0)
            return false;

        if (startDelay > 0)
        {
            --startDelay;
            return true;
        }

        if (remaining == 0)
            return false;

        // Counted down first, so a fade over 4 frames gives 0.75, 0.5, 0.25 and 0, squared 0.56,
        // 0.25, 0.06 and 0; the call after that ends the grain.
        float const fade = isStolen ? (float) --fadeCountdown * fadeStep : 1;
        sum += source.read (position) * (window.at (progress()) * fade * fade) * gains;
        position = source.wrap (position + increment);
        --remaining;
        return true;
    }

private:
    float progress() const { return 1 - (float) remaining * inverseLength; }

    double position;
    float increment, inverseLength;
    int remaining, startDelay;
    Stereo gains;
    GrainWindow window;
    float fadeStep = 0;
    int fadeCountdown = 0;
};

// The effect holds what its voices share, and each voice has its own rings and grains. Loading a
// program and changing the sample rate hold the rendering while the loop is handed out; saving
// does not, and relies on the voice's gate instead.
class VtoGranulator : public VtoEffect, public DrawnCurve
{
public:
    class Voice;

    enum
    {
        range = firstOwnParameter,
        simultaneous,
        shape,
        reverse,
        length,
        steal,
        trigger,
        feedback,
        pitch,
        sustain,
        skew,
        pan,
        freeze,
        fine,
        level
    };

    VtoGranulator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info), DrawnCurve (*this, 0)
    {
        useSettings (settings);

        addParameter (range, "Range", 1,
                      [this] (float v) { return Ostrak::formatTime (settings.maxDelayTime * 0.001f * v); });
        addParameter (simultaneous, "Simult", 0, [] (float v) { return Ostrak::formatTwoDecimals (numGrainsAt (v)); });
        addParameter (shape, "Shape", 1).drawn = true;
        addParameter (reverse, "Reverse", 0, Ostrak::formatOnOff);
        addParameter (length, "Length", 0.5f, [this] (float v) { return Ostrak::formatTime (grainMsAt (v) * 0.001f); });
        addParameter (steal, "Steal", 0, Ostrak::formatOnOff);
        addParameter (trigger, "Trigger", 0, Ostrak::formatOnOff);
        addParameter (feedback, "Feedback", 0.5f);
        addParameter (pitch, "Pitch", 0.5f, [] (float v) { return std::to_string (nearest (24 * v) - 12); });
        addParameter (sustain, "Sustain", 0.5f).drawn = true;
        addParameter (skew, "Skew", 0.5f).drawn = true;
        addParameter (pan, "Pan", 0.5f, Ostrak::formatBalance);
        addParameter (freeze, "Freeze", 0, Ostrak::formatOnOff);
        addParameter (fine, "Fine", 0.5f, [] (float v) { return std::to_string (nearest (100 * v) - 50); });
        addParameter (level, "Level", 1, [] (float v) { return gainToDecibelText (gainAt (v)); });

        for (size_t const index : { shape, feedback, pitch, skew, pan, fine })
            parameters[index].bipolar = true;
    }

    static float numGrainsAt (float v) { return mix (1, 8, v); }
    static float gainAt (float v) { return PowerLaw { 0.01f, 1, 2 }.at (v); }
    float grainMsAt (float v) const { return mix (settings.minGrainLength, settings.maxGrainLength, v); }

    void drawCurve (std::vector<float>& points, int) override
    {
        GrainWindow const window (getParameter (shape), getParameter (sustain), getParameter (skew));

        for (size_t i = 0; i < points.size(); ++i)
            points[i] = window.at ((float) i / (float) points.size());
    }

    std::string getWaveformName (int) override { return "Shape"; }

    void getProgramState (picojson::value& out, bool full) override;
    bool setProgramState (picojson::value const& in, bool full) override;
    void setSampleRate (float rate) override;
    Ostrak::IVoiceManager* createVoiceManager() override;

    GranulatorSettings settings;
    FrozenLoop loadedLoop;                       // every voice begins with it
    std::atomic<Voice*> oldestVoice { nullptr }; // for saving: the list of playing voices is the rendering thread's

private:
    FrozenLoop currentLoop();
    void handLoopToPlayingVoices();
};

class VtoGranulator::Voice : public DryWetRampVoice
{
public:
    explicit Voice (VtoGranulator* e) : DryWetRampVoice (e), effect (*e) {}

    void prepare() override
    {
        constexpr size_t mostGrains = 1024; // stealing goes beyond "maxGrains"

        // Both rings get the same length, since anchor() uses a place in the history as one in the
        // source.
        for (auto* ring : { &source, &history })
            prepareRing (*this, *ring, (int) (effect.settings.maxDelayTime * 0.001f * effect.getSampleRate()));

        grains.resize (mostGrains);
    }

    void start() override
    {
        DryWetRampVoice::start();
        takeLoadedLoop();

        if (manager->getNumActiveVoices() == 0)
            effect.oldestVoice = this;
    }

    void detachFromParent() override
    {
        // Comes first, so that the list below no longer holds this voice.
        VtoVoice::detachFromParent();
        effect.oldestVoice = static_cast<Voice*> (manager->getActiveVoice (0));
    }

    // Many hosts load a project first and then prepare its plug-ins, which suspends them.
    void suspend() override { takeLoadedLoop(); }

    void takeLoadedLoop() { beginAnew (Beginning::loadedLoop); }

    /** Beside the rendering thread, which plays on meanwhile but leaves the history as it is. */
    FrozenLoop copyLoop()
    {
        FrozenLoop loop { std::vector<Stereo> ((size_t) history.size()) };

        // While this is held, process() only replays the history, and beginAnew() puts off its
        // work on the rings.
        historyGate.hold();
        // A history that is not full is copied up to its end, and the rest stays silent. The
        // recorded end is used because the ring's own write position runs on while frozen.
        std::copy_n (history.data(), historyIsFull ? history.size() : endOfHistory, loop.frames.begin());
        loop.glitchPoint = endOfHistory;
        historyGate.release();
        return loop;
    }

    void handleParameterChange (int index, float value) override
    {
        if (index != trigger)
            return;

        // Only a step from off to on counts. It waits for the next piece, and several before that
        // start grains just once.
        bool const wasOn = std::exchange (triggerIsOn, value > 0.5f);
        triggerPending = triggerPending || (triggerIsOn && ! wasOn);
    }

    void noteOff (uint8_t, uint8_t, uint8_t) override {}

    void clearState() override { beginAnew (Beginning::silence); }
    void settle() override {} // it may hold a loop from the patch

    [[gnu::flatten]] bool process (float** in, float** out, int offset, int frames) override
    {
        RenderGate::Block const mayWrite (historyGate);
        bool const frozen = isOn (freeze), records = mayWrite && ! frozen;

        // Done before the grains start, since beginAnew() drops them all.
        if (mayWrite && postponed)
            beginAnew (*postponed);

        if (std::exchange (triggerPending, false))
            startGrains();

        float const gain = feedbackGain (paramValue (feedback), 0.99f);
        HostedEffect hosted (*this);

        mixFrames (in, out, offset, frames, wet(),
                   [&] (Stereo x)
                   {
                       // Either way the history moves on by one frame, which keeps it in step with
                       // the source. When a save alone stops the recording, the replayed frame is
                       // dropped and the input goes on as it is.
                       if (records)
                           history.write (x);
                       else if (Stereo const looped = history.replay(); frozen)
                           x = looped;

                       // The grains read before the source takes its new frame. The output is
                       // taken ahead of the feedback gain, the DC blocker and the clipping, which
                       // keeps what enters the ring within 1: at its limit, 1.5 * (1 - 4/27 *
                       // 2.25) = 1.
                       Quad const sum = hosted.process (quadOf (renderGrains()));
                       source.write (stereoOf (softClip (dcBlocker.process (sum * gain + quadOf (x)))));
                       return stereoOf (sum);
                   });

        // Left alone while frozen, so that the seam keeps its place while the history turns.
        if (records)
        {
            endOfHistory = history.writePosition();
            historyIsFull = history.isFull();
        }

        // The filter works from its own last output, so a value that is not finite would stay in
        // it; the clipping guards only the ring.
        if (! std::isfinite (dcBlocker.lastOut[0] + dcBlocker.lastOut[1]))
            clearDcBlocker();

        return true;
    }

private:
    enum class Beginning
    {
        silence,
        loadedLoop
    };

    // While the history is being copied, the rings have to wait for a later piece.
    void beginAnew (Beginning beginning)
    {
        RenderGate::Block const mayWrite (historyGate);
        // The grains and the filter can be reset even while a save is copying, as it reads only
        // the history and its end.
        numGrains = 0;
        clearDcBlocker();
        postponed = mayWrite ? std::nullopt : std::optional (beginning);

        if (postponed)
            return;

        source.clear();
        history.clear();
        endOfHistory = 0;

        // A fill writes just one ring's length, so the write position ends where it began and the
        // end of 0 still holds. An empty loop writes nothing, which leaves the history not full.
        if (beginning == Beginning::loadedLoop)
            effect.loadedLoop.fill (history);

        historyIsFull = history.isFull();
    }

    bool isOn (int parameter) const { return paramValue (parameter) > 0.5f; }

    /** The end of what is recorded; both rings turn in step. */
    int anchor() const { return isOn (freeze) ? endOfHistory : source.writePosition(); }

    void clearDcBlocker()
    {
        dcBlocker = {};
        dcBlocker.setCutoff (20, effect.getSampleRate());
    }

    // A fraction of a grain is the chance of one more.
    void startGrains()
    {
        // "Simult" at 0.5 wants 4.5 grains: 4 are tried in any case, and a fifth when the random
        // number is below 0.5.
        float const wanted = numGrainsAt (paramValue (simultaneous));
        int const count = (int) wanted + (wanted - std::floor (wanted) > randomUnipolar() ? 1 : 0);

        for (int i = 0; i < count; ++i)
            if (makeRoom())
                grains[numGrains++] = makeGrain();
    }

    // Beyond "maxGrains" a grain gets in only with "Steal" on, and then on top of the others, as
    // the stolen one sounds on through its fade. The size of the pool is the hard limit.
    bool makeRoom()
    {
        constexpr float fadeSeconds = 256.0f / 44100;

        if (numGrains == grains.size())
            return false;

        if ((int64_t) numGrains < effect.settings.maxGrains)
            return true;

        // The fade lasts about 5.8 ms, or 278 frames at 48 kHz. The check for grains matters when
        // "maxGrains" is 0, as victim() needs at least one.
        if (isOn (steal) && numGrains > 0)
            victim().fadeOut (std::max ((int) (effect.getSampleRate() * fadeSeconds), 1));

        return isOn (steal);
    }

    // Searches from the end for an easy one and falls back to the first. The order is not strictly
    // that of age, as renderGrains() fills gaps with the last grain.
    Grain& victim()
    {
        size_t index = numGrains - 1;

        while (index > 0 && ! grains[index].isEasyToSteal())
            --index;

        return grains[index];
    }

    // Without any range, a forward grain ends at the anchor and a reversed one begins there.
    Grain makeGrain()
    {
        int const frames = (int) (effect.getSampleRate() * effect.grainMsAt (paramValue (length)) * 0.001f);
        // A grain of 2640 frames in a ring of 48000 leaves a reach of 45360 at full range; one
        // longer than the ring leaves none.
        int const reach = (int) ((float) std::max (source.size() - frames, 0) * paramValue (range));
        float const semitones = (24 * paramValue (pitch) - 12) + (paramValue (fine) - 0.5f);
        float const ratio = Ostrak::defaultTuningScale().getIntervalRatio (semitones);

        int const startDelay = (int) ((float) frames * randomUnipolar());
        // A forward grain passes frames * ratio of the ring: at ratio 2, 2640 frames start 5280
        // behind the anchor. A reversed one moves away from the anchor by itself.
        double const behind = (isOn (reverse) ? 0 : (double) frames * ratio) + (double) randomUnipolar() * reach;
        float const toRight = paramValue (VtoGranulator::pan);
        Stereo const panGains (sineOfQuarters<0> (1 - toRight), sineOfQuarters<0> (toRight));
        GrainWindow const window (paramValue (shape), paramValue (sustain), paramValue (skew));

        return Grain (source.wrap (anchor() - behind), isOn (reverse) ? -ratio : ratio, frames, startDelay,
                      panGains * gainAt (paramValue (level)), window);
    }

    Stereo renderGrains()
    {
        Stereo sum;

        for (size_t i = 0; i < numGrains;)
        {
            // The last grain fills the gap, and i stays, so that it too gets its frame.
            if (grains[i].render (source, sum))
                ++i;
            else
                grains[i] = grains[--numGrains];
        }
        return sum;
    }

    VtoGranulator& effect;
    FrameRing source, history;
    DcBlocker<Quad> dcBlocker;
    ZeroedArray<Grain> grains;
    size_t numGrains = 0;
    bool triggerIsOn = false, triggerPending = false;

    RenderGate historyGate; // closed while a save copies the history and its end
    int endOfHistory = 0;
    bool historyIsFull = false; // else only up to that end
    std::optional<Beginning> postponed;
};

Ostrak::IVoiceManager* VtoGranulator::createVoiceManager() { return makeVoices<Voice> (this); }

// The frozen loop in programs

void VtoGranulator::getProgramState (picojson::value& out, bool full)
{
    VtoEffect::getProgramState (out, full);

    if (settings.saveFrozenBuffer && getParameter (freeze) > 0.5f)
        currentLoop().writeTo (out);
}

// That of the oldest voice; between notes, the one that was loaded.
FrozenLoop VtoGranulator::currentLoop()
{
    // Stays in scope until the copy is made, as the voice has to live that long.
    auto const keepsVoices = voices.read();
    auto* const voice = oldestVoice.load();
    return voice != nullptr ? voice->copyLoop() : loadedLoop;
}

bool VtoGranulator::setProgramState (picojson::value const& in, bool full)
{
    // Decoded before the rendering is held, which keeps the hold short. A program without a loop
    // gives an empty one, and that replaces the old one below.
    auto loop = FrozenLoop::readFrom (in);
    RenderHold const hold (instrument);

    if (! VtoEffect::setProgramState (in, full))
        return false;

    // Only after the base call has succeeded: a failure keeps the old loop, and a loop handed out
    // earlier would be cleared again.
    loadedLoop = std::move (loop);
    handLoopToPlayingVoices();
    return true;
}

void VtoGranulator::setSampleRate (float rate)
{
    RenderHold const hold (instrument);
    // Comes before the loop is handed out, because it clears the voices. The loop is then
    // stretched afresh from the loaded frames, so repeated changes of rate do not add up their
    // losses.
    VtoEffect::setSampleRate (rate);
    handLoopToPlayingVoices();
}

// They have just been cleared, and a global voice will not start again.
void VtoGranulator::handLoopToPlayingVoices()
{
    forEachActiveVoice ([] (VtoVoice& voice) { static_cast<Voice&> (voice).takeLoadedLoop(); });
}

} // namespace

VtoEffect* newGranulator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoGranulator (instrument, name, info);
}

} // namespace Vto
