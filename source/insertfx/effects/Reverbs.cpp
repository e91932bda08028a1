// The reverbs: a pre-delay and diffusers in front of a tank, whose six branches feed each other in a ring.
#include "insertfx/effects/kit/Envelope.h"
#include "insertfx/effects/kit/ReverbParts.h"
#include "insertfx/effects/kit/Shell.h"

using namespace InsertFx;

namespace
{
// The input passes a pre-delay and diffusing allpasses, then feeds six branches; each adds what
// its predecessor wrote to a ring line some time before, and weighted sums of the branches make
// the stereo wet signal. One reverb template takes its lengths and gains from a room table and can
// gate its input or output, while a second, sparser one shifts its weights with the input level.
// Both inherit the ring and the position now, which all their delay lines share: it may move only
// once a block, after the last line has been read and written.
constexpr int numDiffusers = 4, numBranches = 6;

using Branches = std::array<MonoBlock, numBranches>;

struct Range
{
    float operator() (float control) const { return lowest + span * control; }

    // The span is the width and not the upper end: { 0.2f, 0.52f } reaches 0.72 at a control of 1.
    float lowest, span;
};

/** Lengths are in milliseconds. */
struct Room
{
    int preDelaySlots; ///< a stereo frame takes two
    float preDelayMs;  ///< as if it took one
    Range density, diffusion, decay;
    bool cutsInsideDiffuser; ///< the input filter sits in the first diffuser's loop instead of behind the last
    float diffusers[2][numDiffusers];
    float rings[numBranches];
    float tanks[numBranches][2];
    // A trip round the ring collects all six gains, each times the decay gain, so it is the
    // product that has to stay below 1 and not the single values. In the large room at full decay
    // the first branch has 0.8 * 1.55 = 1.24, but the whole trip has 0.0218 * 1.55^6, about 0.3.
    float ringGains[numBranches];
    float firstBranchToRight;

    // At 44.1 kHz the large room's 185.76 ms are 8192 samples, well inside its 32768 slots; above
    // 176.4 kHz the slots set the limit.
    int longestPreDelay() const { return std::min (millisecondsToSamples (preDelayMs), preDelaySlots); }
};

// clang-format off
constexpr Room large {
    32768, 185.759644f,
    { 0.2f, 0.52f }, { 0.4f, 0.3f }, { 0.45f, 1.1f },
    false,
    { { 2.81179142f, 3.60544229f, 5.96371889f, 8.07256222f }, { 2.76643991f, 4.0589571f, 6.1224494f, 8.00453568f } },
    { 67.67f, 91.34f, 78.73f, 103.2f, 89.02f, 129.8f },
    { { 12.89f, 16.73f }, { 17.17f, 22.41f }, { 23.83f, 30.31f },
      { 16.21f, 19.53f }, { 14.91f, 22.89f }, { 31.47f, 29.86f } },
    { 0.8f, 0.545477211f, 0.668926954f, 0.450240195f, 0.566340625f, 0.292781562f },
    0.32f
};

constexpr Room medium {
    8192, 46.4399109f,
    { 0.55f, 0.25f }, { 0.25f, 0.25f }, { 0.2f, 0.5f },
    true,
    { { 2.01814055f, 2.13151932f, 2.74376416f, 3.33333349f }, { 1.70068038f, 2.08616781f, 2.97052169f, 3.4240365f } },
    { 55.1632652f, 57.0f, 63.5306129f, 71.0816345f, 75.3673477f, 68.2244873f },
    { { 24.8458061f, 26.6598644f }, { 26.1156464f, 28.7006798f }, { 29.3809528f, 29.7437649f },
      { 31.1043091f, 30.877552f }, { 33.0997734f, 33.7346954f }, { 33.5532913f, 33.8707504f } },
    { 1.0f, 1.0f, 1.0f, 1.0f, 1.0f, 1.0f },
    0.42f
};

// The decay gain starts at 1, so here the ring gains do the damping: at full decay a whole trip
// keeps 0.0247 * 1.6^6, about 0.41.
constexpr Room small {
    16384, 92.8798218f,
    { 0.35f, 0.45f }, { 0.32f, 0.25f }, { 1.0f, 0.6f },
    true,
    { { 1.54195023f, 2.08616781f, 2.74376416f, 2.42630386f }, { 1.70068038f, 2.29024959f, 2.78911567f, 2.74376416f } },
    { 19.2222214f, 20.3560085f, 19.9478455f, 20.7868481f, 20.4693871f, 21.2630386f },
    { { 7.92290258f, 8.82993221f }, { 8.55782318f, 9.85033989f }, { 10.1904764f, 10.3718824f },
      { 11.0521545f, 10.938776f }, { 12.0498867f, 12.3673468f }, { 12.2766447f, 12.4353743f } },
    { 0.8f, 0.536826849f, 0.61973536f, 0.46131441f, 0.515832424f, 0.390148193f },
    0.32f
};
// clang-format on

/** The parameters that all reverbs share, and the ring that joins their branches. */
struct RingReverb : Effect
{
    enum
    {
        dryWet,
        preDelay,
        early,
        density,
        diffusion,
        decay,
        loCut,
        hiCut,
        numShared
    };

    // The caller has to reset its other lines as well, because they are read and written at now,
    // which starts again from 0.
    void resetRing (const Room& room)
    {
        for (int i = 0; i < numBranches; ++i)
            rings[i].reset (room.rings[i]);

        now = 0;
    }

    /** What the branch before this one put out a while ago. */
    MonoBlock arrivingAt (int branch) const { return rings[(branch + numBranches - 1) % numBranches].read (now); }

    // The outputs are stored only after all six branches have run, so each branch hears earlier
    // blocks and the order in which they run makes no difference.
    void finishBlock (const Branches& outputs)
    {
        for (int i = 0; i < numBranches; ++i)
            rings[i].write (now, outputs[i]);

        now += blockSize;
    }

    void tuneCuts (const float* values) { cuts.tune (values[loCut], values[hiCut]); }

    RingLine rings[numBranches];
    // One set of cut settings serves all signals; each signal brings its own filter memory.
    CutFilters cuts;
    unsigned now = 0;
};

enum class Input
{
    mono,
    stereo
};
enum class Gate
{
    none,
    atInput,
    atOutput
};

template <const Room& room, Input input, Gate gate = Gate::none>
struct Reverb : RingReverb
{
    static constexpr int numInlets = input == Input::stereo ? 2 : 1;

    enum
    {
        gateOffset = numShared,
        // Without a gate, gateOffset equals numParams and names no parameter, so code that reads
        // it is compiled only for the gated versions.
        numParams = numShared + (gate != Gate::none)
    };

    void convert (int index, float& value)
    {
        // Read before it is written, the pre-delay cannot be shorter than a block.
        constexpr int shortest = 2 * blockSize;

        switch (index)
        {
            // A value of 0 gives two blocks, of which a stereo inlet uses half: exactly the one
            // block it needs. A value of 1 gives the longest pre-delay minus 1.
            case preDelay: value = float (room.longestPreDelay() - shortest - 1) * value + shortest; break;
            case early: value = 0.15f + 0.85f * value; break;
            case density: value = room.density (value); break;
            case diffusion: value = room.diffusion (value); break;
            case decay: value = room.decay (value); break;
            case loCut: value = CutFilters::loCutFraction (value); break;
            case hiCut: value = CutFilters::hiCutFraction (value); break;
            // The offset runs from -3 to 0. At 0 percent gateGain adds 3 to the envelope and the
            // gate stays open; at 80 percent the offset is -0.6, and the gate is fully open from
            // an envelope of 0.4.
            case gateOffset: value = 3.0f * value - 3.0f; break;
        }
    }

    void reset()
    {
        resetRing (room);

        for (int c = 0; c < numInlets; ++c)
        {
            inlets[c].preDelayLine.reset();
            inlets[c].filter = {};

            for (int i = 0; i < numDiffusers; ++i)
                inlets[c].diffusers[i].reset (room.diffusers[c][i]);
        }

        for (int i = 0; i < numBranches; ++i)
        {
            branches[i].first.reset (room.tanks[i][0]);
            branches[i].second.reset (room.tanks[i][1]);
            branches[i].damping = 0.0f;
        }

        gateEnvelope = 1.0f;

        if (gate != Gate::none)
            AtkRelKfInit();
    }

    // The version with the output gate tunes its cuts at the end of process, so its first block
    // depends on this call.
    void sync() { tuneCuts (params.smoothed); }

    void process (StereoBlock& block)
    {
        // Only the reverb with the output gate glides more than its mix; its cuts follow one block late.
        constexpr bool glides = gate == Gate::atOutput;
        const float* const values = glides ? params.smoothed : params.converted;

        if (! glides)
            tuneCuts (values);

        MonoBlock diffused[numInlets];

        for (int c = 0; c < numInlets; ++c)
            diffused[c] = diffuse (inlets[c], delayInput (block, c), values[density]);

        Branches outputs;

        // In stereo, even branches take the left inlet and odd ones the right; in mono all six
        // share one signal.
        for (int i = 0; i < numBranches; ++i)
            outputs[i] = runBranch (i, diffused[i % numInlets], values[diffusion], values[decay]);

        StereoBlock wet = mixBranches (outputs, diffused[0], diffused[numInlets - 1], values[early]);
        finishBlock (outputs);

        // Both channels get the same gain, taken from the louder one, so gating does not shift the
        // stereo image.
        if constexpr (gate == Gate::atOutput)
            for (auto& frame : wet)
                frame *= gateGain (louderChannel (frame));

        mix (block, wet, params.smoothed[dryWet]);

        if (glides)
            tuneCuts (values);
    }

    struct Inlet
    {
        // A stereo reverb splits the slots between its two inlets: 32768 become 16384 for each
        // side.
        ReverbLine<room.preDelaySlots / numInlets> preDelayLine;
        DiffuserLine diffusers[numDiffusers];
        CutFilters::Memory filter;
    };

    struct Branch
    {
        TankLine first, second;
        float damping = 0.0f;
    };

    MonoBlock delayInput (const StereoBlock& block, int channel)
    {
        MonoBlock fresh;

        for (int n = 0; n < blockSize; ++n)
            fresh[n] = 0.5f * (input == Input::mono ? channelSum (block[n]) : block[n][channel]);

        // The setting counts pairs of slots, so a mono input is delayed twice as long.
        auto& line = inlets[channel].preDelayLine;
        // Clearing the lowest bit lets the halving come out even: a setting of 8191 becomes 8190
        // samples in mono and 4095 in stereo.
        MonoBlock delayed = line.read (now, (int (params.converted[preDelay]) & ~1) / numInlets);
        line.write (now, fresh);

        // The gate listens to the delayed signal, so it opens with the sound it lets through and
        // not a pre-delay early.
        if constexpr (gate == Gate::atInput)
            for (float& sample : delayed)
                sample *= gateGain (std::abs (sample));

        return delayed;
    }

    MonoBlock diffuse (Inlet& inlet, MonoBlock signal, float gain)
    {
        for (int i = 0; i < numDiffusers; ++i)
        {
            // Read apart from the allpass step, so that the first diffuser's delayed signal can be
            // filtered inside its loop.
            MonoBlock delayed = inlet.diffusers[i].read (now);

            if (room.cutsInsideDiffuser && i == 0)
                cuts.cutBoth (delayed, inlet.filter);

            inlet.diffusers[i].allpass (now, signal, delayed, i % 2 == 0 ? gain : -gain);
        }

        // A room filters in only one of the two places, so one filter memory per inlet is enough.
        if (! room.cutsInsideDiffuser)
            cuts.cutBoth (signal, inlet.filter);

        return signal;
    }

    // Fresh input goes through both allpasses; the ring signal joins between them and meets only
    // the second. The signal is passed by value, so branches that share an inlet do not disturb
    // each other.
    MonoBlock runBranch (int index, MonoBlock signal, float allpassGain, float decayGain)
    {
        Branch& branch = branches[index];
        branch.first.allpass (now, signal, allpassGain);

        const MonoBlock arriving = arrivingAt (index);

        for (int n = 0; n < blockSize; ++n)
            signal[n] += room.ringGains[index] * decayGain * arriving[n];

        // Damping the delayed signal inside the allpass loop takes more treble away with each
        // pass, so the highs die sooner than the lows.
        MonoBlock damped = branch.second.read (now);
        cuts.cutHighs (damped, branch.damping);
        branch.second.allpass (now, signal, damped, -allpassGain);
        return signal;
    }

    /** Only the first and the last branch differ between the sides. */
    static StereoBlock mixBranches (const Branches& out, const MonoBlock& earlyLeft, const MonoBlock& earlyRight,
                                    float earlyLevel)
    {
        MonoBlock left, right;

        for (int n = 0; n < blockSize; ++n)
        {
            const float centre = 0.38f * out[1][n] + 0.45f * out[2][n] + 0.4f * out[3][n] + 0.45f * out[4][n];
            // The outer branches cross over: in stereo, branch 5 is fed from the right and heard
            // only on the left, and branch 0 the other way round.
            left[n] = earlyLevel * earlyLeft[n] + centre + 0.55f * out[5][n];
            right[n] = earlyLevel * earlyRight[n] + centre + room.firstBranchToRight * out[0][n];
        }

        return interleave (left, right);
    }

    /** Open while envelope and offset make 1 or more; below, the gain falls with the eighth power. */
    float gateGain (float level)
    {
        follow (gateEnvelope, level, AtkRelFilterEPType4[0], AtkRelFilterEPType4[1]);
        // An opening of 0.5 leaves a gain of 0.5^8, about 0.004.
        const float opening = limit (gateEnvelope - params.converted[gateOffset], 0.0f, 1.0f);
        const float fourthPower = (opening * opening) * (opening * opening);
        return fourthPower * fourthPower;
    }

    Inlet inlets[numInlets];
    Branch branches[numBranches];
    // One envelope serves the whole reverb. The input gate is used with a mono input only, so a
    // single inlet moves it.
    float gateEnvelope = 1.0f;
    Parameters<numParams> params;
};

/** A sparser tank on the large room's ring. The louder the input, the more the weight moves from the branches fed by
    the left to those fed by the right. */
struct SpacyReverb : RingReverb
{
    static constexpr int preDelayFrames = large.preDelaySlots / 2;
    static constexpr float diffuserMs[2] = { 16.9f, 14.31f };
    static constexpr float tankMs[numBranches] = { 26.51f, 17.34f, 31.47f, 20.3f, 29.86f, 22.92f };
    static constexpr Frame branchLevels[numBranches] = { { 0.4f, 0.0f },  { 0.35f, 0.15f }, { 0.2f, 0.35f },
                                                         { 0.2f, 0.36f }, { 0.4f, 0.4f },   { 0.0f, 0.4f } };

    void convert (int index, float& value)
    {
        switch (index)
        {
            // This needs no lower limit, as diffuse writes the line before reading it.
            case preDelay: value *= float (large.longestPreDelay()); break;
            case density: value = 0.35f + 0.47f * value; break;
            case diffusion: value = 0.45f + 0.47f * value; break;
            // There are no ring gains here, so this bounds the loop: at most 0.85 for each branch
            // and 0.377 for a whole trip.
            case decay: value *= 0.85f; break;
            case loCut: value = CutFilters::loCutFraction (value); break;
            case hiCut: value = CutFilters::hiCutFraction (value); break;
        }
    }

    void reset()
    {
        resetRing (large);

        for (int c = 0; c < 2; ++c)
        {
            inlets[c].preDelayLine.reset();
            inlets[c].diffuser.reset (diffuserMs[c]);
            inlets[c].filter = {};
        }

        for (int i = 0; i < numBranches; ++i)
        {
            branches[i].line.reset (tankMs[i]);
            branches[i].damping = {};
        }

        levelEnvelope = 0.01f;
    }

    void process (StereoBlock& block)
    {
        tuneCuts (params.smoothed);
        const MonoBlock diffused[] = { diffuse (inlets[0], channelOf (block, 0)),
                                       diffuse (inlets[1], channelOf (block, 1)) };
        Branches outputs;

        for (int i = 0; i < numBranches; ++i)
            outputs[i] = runBranch (i, diffused[i % 2]);

        StereoBlock wet {};

        for (int n = 0; n < blockSize; ++n)
        {
            const float level = channelSum (block[n]);
            // A running mean of the squared level, with a time constant of about 3333 samples. A
            // steady sum of 0.5 settles at 0.25, which weights even branches by 0.75 and odd ones
            // by 1.25.
            levelEnvelope = 0.9997f * levelEnvelope + 0.0003f * (level * level);

            for (int i = 0; i < numBranches; ++i)
                wet[n] +=
                    branchLevels[i] * ((i % 2 == 0 ? 1.0f - levelEnvelope : 1.0f + levelEnvelope) * outputs[i][n]);
        }

        finishBlock (outputs);
        mix (block, wet, params.smoothed[dryWet]);
    }

    struct Inlet
    {
        ReverbLine<preDelayFrames> preDelayLine;
        DiffuserLine diffuser;
        CutFilters::Memory filter;
    };

    struct Branch
    {
        TankLine line;
        CutFilters::Memory damping;
    };

    /** The input enters at once; the pre-delay only adds an early copy of it. */
    MonoBlock diffuse (Inlet& inlet, MonoBlock signal)
    {
        // Written before it is read, so that the copy can be less than a block late.
        inlet.preDelayLine.write (now, signal);
        // Halving turns slots into frames. The newest block is already in the line, so a delay
        // above the limit would reach slots that it has just overwritten.
        const MonoBlock copy =
            inlet.preDelayLine.read (now, std::min (int (params.converted[preDelay]) / 2, preDelayFrames - blockSize));

        for (int n = 0; n < blockSize; ++n)
            signal[n] = 0.5f * (signal[n] + params.converted[early] * copy[n]);

        inlet.diffuser.allpass (now, signal, params.converted[density]);
        cuts.cutBoth (signal, inlet.filter);
        return signal;
    }

    MonoBlock runBranch (int index, MonoBlock signal)
    {
        // Unlike in Reverb, both cuts act on the ring signal, so lows as well as highs fade with
        // each pass.
        MonoBlock arriving = arrivingAt (index);
        cuts.cutBoth (arriving, branches[index].damping);

        for (int n = 0; n < blockSize; ++n)
            signal[n] += params.converted[decay] * arriving[n];

        branches[index].line.allpass (now, signal, params.converted[diffusion]);
        return signal;
    }

    Inlet inlets[2];
    Branch branches[numBranches];
    float levelEnvelope = 0.0f;
    Parameters<numShared> params;
};

// The first eight rows follow the shared enum, so a gate row passed in more lands at gateOffset,
// index 8.
template <typename... MoreRows>
constexpr auto tableWith (int lowestPreDelay, int decay, int loCut, int hiCut, MoreRows... more)
{
    return std::array {
        Row::dryWet (50),
        Row::ranged ("PreDel", 50, lowestPreDelay, 100, 2),
        Row::percent ("Early", 50, 2),
        Row::percent ("Dnsity", 50, 3),
        Row::percent ("Diffus", 50, 4),
        Row::percent ("Decay", decay, 5),
        Row::percent ("Lo Cut", loCut, 6),
        Row::percent ("Hi Cut", hiCut, 7),
        more...,
    };
}

constexpr auto hallTable = tableWith (1, 75, 10, 10);
constexpr auto roomTable = tableWith (1, 50, 15, 10);
constexpr auto inGateTable = tableWith (1, 75, 10, 10, Row::percent ("InGate", 0, 9));
constexpr auto outGateTable = tableWith (1, 75, 10, 10, Row::percent ("OutGate", 0, 9));
constexpr auto spacyTable = tableWith (0, 50, 0, 0);
} // namespace

constexpr FXBASE ReverbLarge = describe<Reverb<large, Input::stereo>, hallTable, 1442128> ("Reverb Large");
constexpr FXBASE ReverbMedium = describe<Reverb<medium, Input::stereo>, roomTable, 1343824> ("Reverb Medium");
constexpr FXBASE ReverbSmall = describe<Reverb<small, Input::stereo>, roomTable, 1376592> ("Reverb Small");
constexpr FXBASE ReverbLarge2 = describe<Reverb<large, Input::mono>, hallTable, 1376568> ("Reverb Large 2");
constexpr FXBASE ReverbLargeInGated =
    describe<Reverb<large, Input::mono, Gate::atInput>, inGateTable, 1376588> ("Reverb In Gate");
constexpr FXBASE ReverbLargeOutGated =
    describe<Reverb<large, Input::mono, Gate::atOutput>, outGateTable, 1376588> ("Reverb Out Gate");
constexpr FXBASE ReverbEnvMod = describe<SpacyReverb, spacyTable, 1245500> ("Reverb Spacy");
