// The delays that bend the pitch when their time changes, with filters and saturation in the loop: filtered, analog
// and tape.
#include "insertfx/FxSoftClip.h"
#include "insertfx/effects/kit/DelayMemory.h"
#include "insertfx/effects/kit/DelayTime.h"
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/effects/kit/Sweep.h"
#include "insertfx/filters/Filter.h"

using namespace InsertFx;

namespace
{
// Runs five stereo echoes whose read position moves when the delay time changes. In each process
// the echo is read first, because it is part of what is written back; then input plus scaled echo
// goes into the memory, and mix comes last, since it puts the output into block. The effects
// differ in where filter and soft clip sit in that loop. The millisecond delays read through
// GlidingHead, the tempo-synced ones through Tape, which can also jump. sync puts the heads
// straight on the current time.
StereoBlock plusScaled (StereoBlock block, const StereoBlock& other, float gain)
{
    for (int n = 0; n < blockSize; ++n)
        block[n] += gain * other[n];
    return block;
}

/** Moves a time towards its target sample by sample, and answers the way it took. As a float, a time of seconds would
    swallow the last steps of a slow glide and stay some milliseconds off the beat. */
MonoBlock glide (double& time, double target, float coefficient)
{
    MonoBlock times;
    for (float& next : times)
        next = float (time = approach (time, target, coefficient));
    return times;
}

/** The one head of the delays that are set in milliseconds. */
struct GlidingHead
{
    StereoBlock read (float target) { return memory.readGliding (glide (time, target, gFxParamSmoothHardCoeff)); }

    StereoDelayMemory<FreeTime::memorySize> memory;
    // Where the glide has got to, kept from one block to the next.
    double time = 0.0;
};

/** A tape with playback heads, each at a fraction (the spread) of the time of the one before. "Ramp" sets how fast the
    tape finds a new speed; at its top the heads jump instead. */
class Tape
{
public:
    struct Motion
    {
        float ramp; ///< a glide coefficient
        float time;
        float wobble = 1.0f; ///< a factor on the time
        float spread = 1.0f;
    };

    // Control 0 gives 0.999995, the slowest glide. Control 1 gives 0.999895, which lies below
    // fastestGlide in play and so selects the jump.
    static float rampCoefficient (float control) { return 0.999995f - 0.0001f * control; }

    void reset() { memory.reset(); }

    // Sets at once what play otherwise moves, so a following block that asks for the same time
    // needs neither glide nor crossfade.
    void settle (float newTime, float newSpread = 1.0f)
    {
        time = newTime;
        spread = newSpread;
    }

    void record (const StereoBlock& block) { memory.write (block); }

    StereoBlock play (const Motion& motion, const float* levels, int numHeads)
    {
        constexpr float fastestGlide = 0.99989802f; // between "Ramp" 96 and 97
        return motion.ramp > fastestGlide ? playGliding (motion, levels, numHeads)
                                          : playJumping (motion, levels, numHeads);
    }

private:
    StereoBlock playGliding (const Motion& motion, const float* levels, int numHeads)
    {
        // The wobble is part of the target, so the glide smooths it together with changes of the
        // time.
        MonoBlock times = glide (time, motion.time * motion.wobble, motion.ramp);
        StereoBlock sum = scaled (memory.readGliding (times), levels[0]);

        // times is changed in place, so each head builds on the one before: with a spread of 0.5
        // and 1000 samples the heads sit at 1000, 500, 250 and 125. Head 0 must therefore be read
        // before this loop.
        for (int head = 1; head < numHeads; ++head)
        {
            for (float& headTime : times)
            {
                // Advances for each sample of each further head, so four heads move the spread
                // three times as far along per block as two would.
                spread = approach (spread, motion.spread, 0.001f);
                headTime *= spread;
            }

            sum = plusScaled (sum, memory.readGliding (times), levels[head]);
        }

        return sum;
    }

    StereoBlock playJumping (const Motion& motion, const float* levels, int numHeads)
    {
        // A change of more than 10 ms (441 samples at 44.1 kHz) is crossfaded over one block, a
        // smaller one is taken at once. The wobble is left out, as at long times it could pass
        // that limit by itself and set off a fade.
        const bool wouldClick = std::abs (motion.time - time) > 0.01f * Y47SampleRate;
        StereoBlock sum = playSteady (motion.time * motion.wobble, levels, numHeads);

        if (wouldClick)
        {
            const StereoBlock before = playSteady (float (time), levels, numHeads);

            for (int n = 0; n < blockSize; ++n)
            {
                // Runs from 0 to just under 1: the block starts on the old time alone, and the
                // next one carries on with the new time alone.
                const float progress = float (n) / blockSize;
                sum[n] = before[n] * (1.0f - progress) + sum[n] * progress;
            }
        }

        // Stored without the wobble, to suit the comparison above, and only now, because the fade
        // still needs the old time.
        time = motion.time;
        return sum;
    }

    // Holds one time for the whole block and leaves the tape's state alone, so playJumping can
    // call it for the new and the old time.
    StereoBlock playSteady (float headTime, const float* levels, int numHeads) const
    {
        StereoBlock sum {};

        for (int head = 0; head < numHeads; ++head, headTime *= spread)
            sum = plusScaled (sum, memory.readSteady (headTime), levels[head]);

        return sum;
    }

    StereoDelayMemory<NoteTime::memorySize> memory;
    double time = 0.0;
    float spread = 1.0f;
};

/** A ladder low-pass and a high-pass: the band that the medium lets through. */
struct BandLimit
{
    // Fixed limits. The tape echo does not use them, as its tone control sets both cutoffs.
    void resetToBucketBrigade()
    {
        lowpass.reset (Y47_LADDER_4_POLE, 1, cutoffFraction (7000.0));
        highpass.reset (Y47_HIGHPASS, 1, cutoffFraction (120.0));
    }

    StereoBlock process (StereoBlock block)
    {
        lowpass.process (block);
        highpass.process (block);
        return block;
    }

    StereoFilter lowpass, highpass;
};

struct LoopFilter
{
    int type;
    // On the filters' logarithmic scale, where a decade is about 0.1655. The low-pass at control
    // 0.5 gets 0.66199 + 0.5 * 0.33100 = 0.82749, which is 2 kHz.
    float lowestCutoff, cutoffSpan;
    float highestResonance;
    float highestFeedback;
    // Loop gain taken away per unit of scaled resonance: at full resonance the high-pass loop
    // loses 1.8 * 0.25 = 0.45.
    float feedbackLostToResonance;
};

constexpr LoopFilter highpassLoop { Y47_HIGHPASS, 0.44667342f, 0.49649322f, 0.25f, 1.0f, 1.8f };    // 10 Hz to 10 kHz
constexpr LoopFilter lowpassLoop { Y47_LADDER_4_POLE, 0.66199094f, 0.33099547f, 0.7f, 1.3f, 0.0f }; // 200 Hz to 20 kHz

template <const LoopFilter& loop>
struct FilteredDelay : Effect
{
    enum
    {
        dryWet,
        time,
        feedback,
        cutoff,
        resonance,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case feedback: value *= loop.highestFeedback; break;
            case cutoff: value = loop.lowestCutoff + loop.cutoffSpan * value; break;
            case resonance: value *= loop.highestResonance; break;
        }
    }

    void apply (int index, float value)
    {
        if (index == cutoff)
            filter.setCutoff (value);

        if (index == resonance)
            filter.setResonance (value);
    }

    void reset()
    {
        head.memory.reset();
        filter.reset (loop.type, 1);
    }

    void sync() { head.time = params.converted[time]; }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        // At the high-pass defaults this is 0.5 - 1.8 * 0.0825 = 0.3515. The limit at zero matters
        // when the feedback is small: a negative gain would feed the echo back inverted.
        const float loopGain = std::max (0.0f, now[feedback] - loop.feedbackLostToResonance * now[resonance]);

        // Takes the converted time and not the smoothed one, because the head does its own
        // gliding.
        StereoBlock echo = head.read (params.converted[time]);
        filter.process (echo);
        // Clipped inside the loop, since the low-pass version lets the gain reach 1.3, where the
        // repeats could otherwise keep growing.
        echo = softClipped (echo);

        // The input is recorded unfiltered and the echo filtered, so the first repeat has passed
        // the filter once, the second twice, and so on.
        head.memory.write (plusScaled (block, echo, loopGain));
        mix (block, echo, now[dryWet]);
    }

    GlidingHead head;
    StereoFilter filter;
    Parameters<numParams> params;
};

struct BucketBrigade : Effect
{
    enum
    {
        dryWet,
        time,
        feedback,
        numParams
    };

    void convert (int index, float& value)
    {
        if (index == feedback)
            value *= 0.99f;
    }

    void reset()
    {
        head.memory.reset();
        band.resetToBucketBrigade();
    }

    void sync() { head.time = params.converted[time]; }

    void process (StereoBlock& block)
    {
        const StereoBlock echo = softClipped (head.read (params.converted[time]));
        // The band limit sits on the way into the memory, so input and feedback both pass it
        // before they are heard as an echo. The gain on the echo reaches 1.2 * 0.99 = 1.188 at
        // most.
        head.memory.write (band.process (plusScaled (block, echo, 1.2f * params.smoothed[feedback])));
        mix (block, echo, params.smoothed[dryWet]);
    }

    GlidingHead head;
    BandLimit band;
    Parameters<numParams> params;
};

/** Unlike the free one, it saturates only what it feeds back. */
struct SyncedBucketBrigade : Effect
{
    enum
    {
        dryWet,
        time,
        feedback,
        ramp,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            // Goes above 1 so that the echoes can build up, with the soft clip in process to hold
            // them. The default of 50 gives 0.7.
            case feedback: value *= 1.4f; break;
            case ramp: value = Tape::rampCoefficient (value); break;
        }
    }

    void reset()
    {
        tape.reset();
        band.resetToBucketBrigade();
    }

    void sync() { tape.settle (note.samples (params.converted[time])); }

    void process (StereoBlock& block)
    {
        const float level = 1.0f;
        // A single head needs a single level, and the defaults of Motion leave wobble and spread
        // at 1.
        const StereoBlock echo =
            tape.play ({ params.converted[ramp], note.samples (params.converted[time]) }, &level, 1);
        tape.record (band.process (plusScaled (block, softClipped (echo), params.smoothed[feedback])));
        mix (block, echo, params.smoothed[dryWet]);
    }

    Metronome* clock() { return note.clock(); }

    NoteTime note;
    Tape tape;
    BandLimit band;
    Parameters<numParams> params;
};

struct TapeEcho : Effect
{
    static constexpr int numHeads = 4;

    enum
    {
        dryWet,
        time,
        feedback,
        ramp,
        // The first of four neighbouring entries, one per head. process passes them to the tape as
        // an array, so they must stay together, and tone follows at 4 + 4 = 8.
        levels,
        tone = levels + numHeads,
        spread,
        wowAndFlutter,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case feedback: value *= 1.2f; break;
            case ramp: value = Tape::rampCoefficient (value); break;
            // The default of 50 gives 0.625, which puts the heads at 1, 0.625, 0.39 and 0.24 of
            // the time. At 100 they all coincide.
            case spread: value = 0.25f + 0.75f * value; break;
            case wowAndFlutter: value *= 0.05f; break;
        }
    }

    void apply (int index, float value)
    {
        if (index == tone)
        {
            // A higher tone widens the band at both ends. At 0.5 it runs from about 95 Hz to 8
            // kHz.
            band.lowpass.setCutoff (0.8773085f + 0.099639565f * value); // 4 kHz up to 16 kHz
            band.highpass.setCutoff (0.6911337f - 0.16549774f * value); // 300 Hz down to 30 Hz
        }
    }

    void reset()
    {
        tape.reset();
        band.lowpass.reset (Y47_LADDER_4_POLE, 1);
        band.highpass.reset (Y47_HIGHPASS, 0);

        // In cycles per sample: 0.66 Hz and 7.9 Hz at 44.1 kHz.
        LFOInitialize (&wow);
        LFOSetRate (&wow, 0.000015f);
        LFOInitialize (&flutter);
        LFOSetRate (&flutter, 0.00018f);
    }

    void sync() { tape.settle (note.samples (params.converted[time]), params.converted[spread]); }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        // One factor for the whole block. With the control at its top and both LFOs at 1 it would
        // be 1 + 0.05 * (0.4 + 0.1) = 1.025, a time 2.5 percent longer.
        const float wobble = 1.0f + now[wowAndFlutter] * (0.4f * advance (wow) + 0.1f * advance (flutter));
        const Tape::Motion motion { params.converted[ramp], note.samples (params.converted[time]), wobble,
                                    params.converted[spread] };

        // The heads are summed before the band limit and the clip, so they share one filter and
        // one feedback gain.
        const StereoBlock echo = softClipped (band.process (tape.play (motion, now + levels, numHeads)));
        tape.record (plusScaled (block, echo, now[feedback]));
        mix (block, echo, now[dryWet]);
    }

    Metronome* clock() { return note.clock(); }

    NoteTime note;
    Tape tape;
    BandLimit band;
    LFO wow {}, flutter {};
    Parameters<numParams> params;
};

constexpr FXPARAM highpassTable[] = {
    Row::dryWet (50),
    Row::milliseconds ("Time", 100, 1),
    Row::percent ("Feedbk", 50, 2),
    Row::percent ("Cutoff", 33, 3),
    Row::percent ("Res", 33, 4),
};

constexpr FXPARAM lowpassTable[] = {
    Row::dryWet (50),
    Row::milliseconds ("Time", 500, 1),
    Row::percent ("Feedbk", 50, 2),
    Row::percent ("Cutoff", 50, 3),
    Row::percent ("Res", 20, 4),
};

constexpr FXPARAM analogTable[] = {
    Row::dryWet (50),
    Row::milliseconds ("Time", 100),
    Row::percent ("Feedbk", 25),
};

constexpr FXPARAM syncedAnalogTable[] = {
    Row::dryWet (50),
    Row::note ("Time", 6, 14),
    Row::percent ("Feedbk", 50),
    Row::percent ("Ramp", 50),
};

// The rows must follow the enum of TapeEcho, with the head levels at 4 to 7.
constexpr FXPARAM tapeTable[] = {
    Row::dryWet (50),
    Row::note ("Time", 6, 14, 1),
    Row::percent ("Feedbk", 50, 2),
    Row::percent ("Ramp", 50, 3),
    Row::percent ("Head1", 100, 4),
    Row::percent ("Head2", 0, 5),
    Row::percent ("Head3", 0, 6),
    Row::percent ("Head4", 0, 7),
    Row::percent ("Tone", 50, 8),
    Row::percent ("Spread", 50, 9),
    Row::percent ("WowFlut", 50, 11),
};
} // namespace

constexpr FXBASE HPStereoDelay = describe<FilteredDelay<highpassLoop>, highpassTable> ("Delay HP");
constexpr FXBASE LPStereoDelay = describe<FilteredDelay<lowpassLoop>, lowpassTable> ("Delay LP");
constexpr FXBASE AnalogDelay = describe<BucketBrigade, analogTable> ("Delay Analog");
constexpr FXBASE AnalogDelayBeatSync = describe<SyncedBucketBrigade, syncedAnalogTable> ("Delay Analog Sync");
constexpr FXBASE TapeDelayBeatSync = describe<TapeEcho, tapeTable> ("Delay Tape Sync");
