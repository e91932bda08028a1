// The clean delays, which crossfade to a new time: mono, stereo, ping-pong and multi-tap.
#include "insertfx/FxSoftClip.h"
#include "insertfx/effects/kit/DelayMemory.h"
#include "insertfx/effects/kit/DelayTime.h"
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/filters/Filter.h"

using namespace InsertFx;

namespace
{
// One effect keeps a separate line per channel and can cross the feedback between them; the other
// reads three panned taps from a single line. In both, a block is first read through taps that
// crossfade when the time changes, then input plus feedback is written back, and the dry/wet mix
// comes last because it overwrites the input. Converting the damping also retunes the lowpass
// filters. Reset reads the converted times and damping, so conversion has to come before it.
constexpr float highestFeedback = 0.99f;

/** 300 Hz to 20 kHz, and fully open at the very top. */
float dampingCutoff (float damping) { return damping == 1.0f ? 1.0f : 0.6911337f + 0.30185276f * damping; }

enum class Routing
{
    mono,
    stereo,
    pingPong
};

/** Only the feedback is damped, so the first echo is unfiltered. */
template <Routing routing, typename Time>
struct PlainDelay : Effect
{
    static constexpr int numChannels = routing == Routing::mono ? 1 : 2;

    enum
    {
        dryWet,
        leftTime,
        // Only ping-pong has a second time, which puts feedback at 3, damping at 4 and the count
        // at 5. In the other routings rightTime equals leftTime and the later indices move down by
        // one.
        rightTime = leftTime + (routing == Routing::pingPong),
        feedback,
        damping,
        numParams
    };

    void convert (int index, float& value)
    {
        // Full feedback becomes 0.99, so the loop still loses level on each pass.
        if (index == feedback)
            value *= highestFeedback;

        if (index == damping)
        {
            // The cutoff replaces the setting, and reset reads it back from there; a damping of
            // 0.5, for example, gives 0.842.
            value = dampingCutoff (value);

            for (auto& channel : channels)
                channel.lowpass.setCutoff (value);
        }
    }

    void reset()
    {
        for (auto& channel : channels)
        {
            channel.memory.reset();
            channel.lowpass.reset (Y47_LOWPASS, 0, params.converted[damping]);
        }

        restTaps();
    }

    void sync()
    {
        // The host sets the tempo after the reset.
        if (clock() != nullptr)
            restTaps();
    }

    void process (StereoBlock& block)
    {
        MonoBlock echoes[numChannels], damped[numChannels];

        for (int c = 0; c < numChannels; ++c)
        {
            // The read comes before this block's write. The echo goes to the output as it is,
            // while its copy is filtered for the loop.
            damped[c] = echoes[c] = channels[c].memory.readCrossfading (channels[c].tap, timeOf (c));
            channels[c].lowpass.process (damped[c]);
        }

        // This is a second loop because ping-pong needs the other channel's echo before anything
        // is written.
        for (int c = 0; c < numChannels; ++c)
        {
            // Ping-pong swaps the two: channel 0 overwrites damped[1] and channel 1 overwrites
            // damped[0], so neither destroys what the other still has to read.
            MonoBlock& feed = damped[routing == Routing::pingPong ? 1 - c : c];

            for (int n = 0; n < blockSize; ++n)
            {
                const float input = routing == Routing::mono ? channelSum (block[n]) * 0.5f : block[n][c];
                feed[n] = feed[n] * params.smoothed[feedback] + input;
            }

            channels[c].memory.write (feed);
        }

        // In mono numChannels - 1 is 0, so the same echo goes to both sides.
        mix (block, interleave (echoes[0], echoes[numChannels - 1]), params.smoothed[dryWet]);
    }

    Metronome* clock() { return time.clock(); }

    float timeOf (int channel) { return time.samples (params.converted[channel == 0 ? leftTime : rightTime]); }

    // Puts each tap straight at its current time, so that playing starts without a crossfade from
    // an older position.
    void restTaps()
    {
        for (int c = 0; c < numChannels; ++c)
            channels[c].tap = tapAtRest (timeOf (c));
    }

    struct Channel
    {
        DelayMemory<Time::memorySize> memory;
        DelayTap tap {};
        MonoFilter lowpass;
    };

    Time time;
    Channel channels[numChannels];
    Parameters<numParams> params;
};

/** Three panned taps on one line. Here the damping sits in front of the line, so it colours the first echo too. */
struct MultiTap : Effect
{
    static constexpr int numTaps = 3;

    // The groups take consecutive indices: times 1 to 3, feedback 4, pans 5 to 7, damping 8 and
    // gains 9 to 11. The rows of multiTapTable have to keep this order.
    enum
    {
        dryWet,
        times,
        feedback = times + numTaps,
        pans,
        damping = pans + numTaps,
        gains,
        numParams = gains + numTaps
    };

    void convert (int index, float& value)
    {
        if (index == feedback)
            value *= highestFeedback;

        if (index == damping)
        {
            value = dampingCutoff (value);
            lowpass.setCutoff (value);
        }
    }

    void reset()
    {
        memory.reset();
        lowpass.reset (Y47_LOWPASS, 0, params.converted[damping]);

        for (int i = 0; i < numTaps; ++i)
            taps[i] = tapAtRest (params.converted[times + i]);
    }

    void process (StereoBlock& block)
    {
        StereoBlock wet {};
        float totalGain = 0.0f;

        for (int i = 0; i < numTaps; ++i)
        {
            const MonoBlock echo = memory.readCrossfading (taps[i], params.converted[times + i]);
            const float pan = params.smoothed[pans + i];
            // The two pan weights add up to 1, so summing the channels of wet later gives back
            // each echo times its gain, wherever it is panned.
            const Frame level = Frame { 1.0f - pan, pan } * params.smoothed[gains + i];
            totalGain += params.smoothed[gains + i];

            for (int n = 0; n < blockSize; ++n)
                wet[n] += level * echo[n];
        }

        // However loud the taps are, together they must not push the loop above the feedback setting.
        const float loopGain = params.smoothed[feedback] / std::max (totalGain, 1.0f);
        // With three gains of 1 and a feedback of 0.99, each tap returns at 0.33. With three gains
        // of 0.25 the total is 0.75, the divisor stays 1, and the quieter taps shorten the tail.
        MonoBlock feed;

        for (int n = 0; n < blockSize; ++n)
            feed[n] = FxSoftClip (channelSum (wet[n]) * loopGain + channelSum (block[n]));

        lowpass.process (feed);
        memory.write (feed);
        mix (block, wet, params.smoothed[dryWet]);
    }

    DelayMemory<FreeTime::memorySize> memory;
    DelayTap taps[numTaps] {};
    MonoFilter lowpass;
    Parameters<numParams> params;
};

constexpr FXPARAM freeTable[] = {
    Row::dryWet (50),
    Row::milliseconds ("Time", 100),
    Row::percent ("Feedbk", 25),
    Row::percent ("Damping", 100),
};

constexpr FXPARAM syncedTable[] = {
    Row::dryWet (50),
    Row::note ("Time", 6, 14),
    Row::percent ("Feedbk", 50),
    Row::percent ("Damping", 100),
};

// Has one row more than freeTable, since ping-pong has two times.
constexpr FXPARAM pingPongTable[] = {
    Row::dryWet (50),
    Row::milliseconds ("Time L", 100),
    Row::milliseconds ("Time R", 100),
    Row::percent ("Feedbk", 25),
    Row::percent ("Damping", 100),
};

constexpr FXPARAM multiTapTable[] = {
    Row::dryWet (50),
    Row::milliseconds ("Time 1", 100),
    Row::milliseconds ("Time 2", 100),
    Row::milliseconds ("Time 3", 100),
    Row::percent ("Feedbk", 25),
    Row::percent ("Pan 1", 50),
    Row::percent ("Pan 2", 50),
    Row::percent ("Pan 3", 50),
    Row::percent ("Damping", 100),
    Row::percent ("Gain 1", 25),
    Row::percent ("Gain 2", 25),
    Row::percent ("Gain 3", 25),
};
} // namespace

constexpr FXBASE SingleMonoDelay = describe<PlainDelay<Routing::mono, FreeTime>, freeTable> ("Delay Mono");
constexpr FXBASE SingleStereoDelay = describe<PlainDelay<Routing::stereo, FreeTime>, freeTable> ("Delay Stereo");
constexpr FXBASE PingPongDelay = describe<PlainDelay<Routing::pingPong, FreeTime>, pingPongTable> ("Delay Ping Pong");
constexpr FXBASE SingleMonoDelayBeatSync =
    describe<PlainDelay<Routing::mono, NoteTime>, syncedTable> ("Delay Mono Sync");
constexpr FXBASE SingleStereoDelayBeatSync =
    describe<PlainDelay<Routing::stereo, NoteTime>, syncedTable> ("Delay Sync");
constexpr FXBASE MultiTapDelay = describe<MultiTap, multiTapTable> ("Delay Multi-Tap");
