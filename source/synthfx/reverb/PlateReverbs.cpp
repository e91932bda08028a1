/*
 * Runs three plate reverbs on one shared path. For each frame renderPlate delays the mono input,
 * feeds it to the plate, lets the halves circulate, crosses the sides and mixes the result with
 * the input. Each reverb passes in two functions, one for the plate's input and one for what
 * enters its second half, and that is where the octave shifter and the granular voices come in.
 * Most knobs reach the plate through apply, while the shimmer's mix, mode and feedback are read
 * once per block by render.
 */
#include "synthfx/reverb/PlateReverbs.h"

#include "synthfx/dsp/Generators.h"

namespace Belvik::Qz4M
{
namespace
{
/** Shows the shares of the plain and the granular signal. */
struct qvParameterTypeOctavesMix : qvParameterTypeFloat
{
    qvParameterTypeOctavesMix() : qvParameterTypeFloat ("%.2f", nullptr, 0.0f, 100.0f) {}

    void valueToText (Text& out, float v) const override
    {
        // A value of 0.25 shows as 075/025, and the two numbers add up to 100.
        const double share = std::floor (100.0f * v);
        printText (out, "%03.0f/%03.0f", 100.0 - share, share);
    }

    /** Of a pair as it is shown, the second number is the value. */
    float textToValue (const char* text, float current) const override
    {
        const float second = readNumberAfter ('/', text);

        // Text without a readable number after a slash is taken as a plain number by the base
        // class.
        if (std::isnan (second))
            return qvParameterTypeFloat::textToValue (text, current);

        // The text rounds down, so the value must not fall short by a bit.
        const float share = std::clamp (second, min, max), v = share / 100.0f;
        return 100.0f * v < share ? std::nextafter (v, 1.0f) : v;
    }
};

const qvParameterTypeOctavesMix granularMix;
const qvParameterTypeString shimmerModes { "Once|Infinite" };
const qvParameterTypeSquared sweepRate { "%.2f", "Hz", 0.01f, 10.0f };
const qvParameterTypeFloat grainLength { "%.2f", "ms", 10.0f, 100.0f };
const qvParameterTypeInt grainPitch { "%+d", "semis", -24, 48, 12 };

constexpr float shimmerSeconds = 0.75f;
constexpr auto unchanged = [] (float x) { return x; };
} // namespace

// missingSlots is how many of the three shimmer rows were left out: 3 for a plate without them,
// else 0. The rows are gathered in slot order, and own rows come last.
PlateReverb::PlateReverb (qvDSP_Parent* parent, HostContext* hostContext, Rows shimmerRows, Rows ownRows)
    : StereoEffect (parent, hostContext), missingSlots (speedSlot - shimmerMixSlot - int (shimmerRows.size()))
{
    std::vector<ParameterDescriptor> table {
        { preDelaySlot, "PreDelay", "Pre-Delay", &types::preDelay, 0.25f },
        { preLowCutSlot, "PreLowCut", "Pre-Low Cut", &types::lowCut, 0.5f },
        { preHighCutSlot, "PreHighCut", "Pre-High Cut", &types::highCut, 0.5f },
        { diffusionSlot, "Diffusion", "Diffusion", &types::percent, 0.5f },
        { decaySlot, "Decay", "Decay", &types::percent, 0.75f },
        { dampingLowSlot, "DampingLowCut", "Damping (Low)", &types::lowCut, 0.5f },
        { dampingHighSlot, "DampingHighCut", "Damping (High)", &types::highCut, 0.5f },
    };

    table.insert (table.end(), shimmerRows);
    table.insert (table.end(), {
                                   { speedSlot, "ModulationSpeed", "Modulation Speed", &sweepRate, 0.0f },
                                   { amountSlot, "ModulationAmount", "Modulation Amount", &types::percent, 0.0f },
                                   { widthSlot, "StereoWidth", "Stereo Width", &types::percent, 0.5f },
                                   { mixSlot, "Mix", "Dry/Wet Mix", &types::percent, 0.15f },
                               });
    table.insert (table.end(), ownRows);

    // Closes the gap in the numbering. Without shimmer rows speedSlot moves from 10 to 7; apply
    // has to undo the same shift.
    for (auto& row : table)
        row.index -= row.index >= speedSlot ? missingSlots : 0;

    setParameterTable (table.data(), int64_t (table.size()), int64_t (table.size()));
    // The other two glides are run elsewhere: depth is begun in renderPlate and snapped by settle,
    // and crossFeed is moved by glideTo.
    addGlides (mix);
}

void PlateReverb::reset()
{
    // As long as the 250 ms at which the pre-delay's range ends.
    preDelayLine.resize (int (0.25f * sampleRate));
    plate.prepare (sampleRate);
}

void PlateReverb::apply (int slot, float v)
{
    // Back from the table's numbering to the enum's: without shimmer rows 7 becomes 10 again.
    // Shimmer and own slots end in the default case, as render or the derived class reads them.
    switch (slot < shimmerMixSlot ? slot : slot + missingSlots)
    {
        // Linear, although it is shown squared: stored sounds rely on that.
        case preDelaySlot: preDelay = int (float (preDelayLine.size() - 1) * v); break;
        case preLowCutSlot: plate.inputBand.lowCut.coefficient = cutoffOf (slot); break;
        case preHighCutSlot: plate.inputBand.highCut.coefficient = cutoffOf (slot); break;
        case diffusionSlot: plate.setDiffusion (v); break;
        // Rises steeply at first and flattens out: 0.1 at zero, about 0.943 at 0.75 and 0.999 at
        // one. It must stay below one, or the figure of eight would not die away.
        case decaySlot: plate.decay = 0.1f + 0.899f * v * (2.0f - v); break;
        case dampingLowSlot: plate.damping.lowCut.coefficient = cutoffOf (slot); break;
        case dampingHighSlot: plate.damping.highCut.coefficient = cutoffOf (slot); break;
        // The lookup takes the slot as it came in, because the table knows it by that number and
        // not by the enum's.
        case speedSlot: plate.setSweepRate (displayOf (slot) * inverseSampleRate); break;
        // At most half of an allpass is swept away, which keeps the moving read, and the neighbour
        // it blends with, inside its own element.
        case amountSlot: depth.target = 0.5f * v; break;
        case widthSlot: glideTo (crossFeed, getCrossFeed (v)); break;
        case mixSlot: mix.target = v; break;
        default: break;
    }
}

template <typename AtInput, typename InTank>
void PlateReverb::renderPlate (Block block, AtInput&& atInput, InTank&& inTank)
{
    // depth is not among the glides registered in the constructor, so its ramp is started here.
    if (block.controlPeriod > 0)
        depth.begin (0.5f * controlStep, block.controlPeriod);

    // feed must come before circulate: it advances both lines and reads the ends that circulate
    // then builds on. inTank sees only the second lane. A crossFeed of 1 makes both sides equal,
    // and 0 leaves the taps as they are.
    block.transform (
        [&] (Stereo x)
        {
            preDelayLine.write (mid (x));
            const Stereo fed = plate.feed (atInput (preDelayLine.at (preDelay)));
            const Stereo y = plate.circulate (Stereo { fed[0], inTank (fed[1]) }, depth.next());
            return lerp (x, (y + crossFeed.next() * swapped (y)) * outputGain, mix.next());
        });
}

//==============================================================================
DattorroReverbSimplified::DattorroReverbSimplified (qvDSP_Parent* parent, HostContext* hostContext)
    : PlateReverb (parent, hostContext, {})
{
}

void DattorroReverbSimplified::render (Block block) { renderPlate (block, unchanged, unchanged); }

//==============================================================================
void OctaveShifter::prepare (float rate)
{
    const auto length = int (shimmerSeconds * rate);
    line.resize (length);
    // The heads start a quarter of the line apart and keep that distance, since they all move
    // alike.
    delays = length - 2 - QuadInt { 1, length / 4, length / 2, 3 * length / 4 };
    gain = 1.0f / float (length);
}

// Each head is weighted by its distance to the nearer end of the line, so it is silent where it
// wraps. With heads at 0, 1/4, 1/2 and 3/4 of the line the weights are 0, 1/4, 1/2 and 1/4; they
// add up to one, give or take rounding, wherever the heads stand.
inline float OctaveShifter::process (float x, float feedback)
{
    const Quad behind = toFloat (delays), ahead = float (line.size()) - behind;
    const float y = gain * sum (line.read (delays, Quad {} + 0.5f) * (behind < ahead ? behind : ahead));
    // The delay shrinks by a frame while the write head moves on by one, so a head covers two
    // frames per frame. After 0 comes the far end of the line.
    delays = (delays > 0 ? delays : line.size()) - 1;
    // What is fed back is already an octave up and comes out two octaves up the next time.
    line.write (x + feedback * y);
    return y;
}

DattorroReverb::DattorroReverb (qvDSP_Parent* parent, HostContext* hostContext)
    : PlateReverb (parent, hostContext,
                   {
                       { shimmerMixSlot, "OctaveMix", "Octaves", &types::percent, 0.25f },
                       { shimmerModeSlot, "OctaveMode", "Octaves Mode", &shimmerModes, 0.0f },
                       { shimmerFeedbackSlot, "OctaveFeedback", "Octaves Feedback", &types::biPercent, 0.5f },
                   })
{
    // Four times the gain of the other plates, until a "gain" message brings it down to theirs.
    // Nothing here raises it again.
    outputGain = 1.0f;
}

bool DattorroReverb::handleMessage (uint32_t code, void*, int64_t)
{
    if (code == fourCC ("gain"))
        outputGain = 0.25f;

    return code == fourCC ("gain");
}

void DattorroReverb::reset()
{
    PlateReverb::reset();
    shifter.prepare (sampleRate);
}

// A single shifter serves both modes. At the input a sound is shifted once on its way in; in the
// tank it is shifted again on each trip round the figure, and so keeps climbing. Even at full mix
// a quarter of the plain signal stays.
void DattorroReverb::render (Block block)
{
    const auto shift = [this, amount = 0.75f * valueOf (shimmerMixSlot), feedback = getShimmerFeedback()] (float x)
    { return lerp (x, shifter.process (x, feedback), amount); };

    if (isShimmerInTank())
        renderPlate (block, unchanged, shift);
    else
        renderPlate (block, shift, unchanged);
}

//==============================================================================
void ModReverb::GranularVoice::prepare (float rate, const GrainSetting& setting)
{
    line.resize (int (shimmerSeconds * rate));

    // Marks every grain as ended, so that replaceEnded starts all eight. The line must have its
    // size by then, because spawn draws the delays from it.
    for (auto& grains : banks)
        grains.phase = Quad {} + 1.0f;

    replaceEnded (setting);
}

void ModReverb::GranularVoice::spawn (Grains& grains, int lane, const GrainSetting& setting) const
{
    grains.delay[lane] = int (randomUnipolar() * float (line.size() - 1));
    grains.part[lane] = 0.0f;
    // The change of the delay per frame: -1 at double speed, 0 at the original pitch, 0.75 at a
    // quarter of the speed.
    grains.drift[lane] = 1.0f - setting.speed;
    // The wait is kept as a negative phase. One of 100 frames with an increment of 1/500 starts at
    // -0.2 and reaches zero 100 frames later.
    grains.phase[lane] = -randomUnipolar() * setting.longestWait * setting.increment;
    grains.increment[lane] = setting.increment;
    grains.skew[lane] = setting.skew;
    grains.shape[lane] = setting.shape;
}

inline Quad ModReverb::GranularVoice::play (Grains& grains) const
{
    const Quad samples = line.read (grains.delay, grains.part);

    constexpr int highestSpeed = 4; // added so that truncation rounds down
    const Quad moved = grains.part + grains.drift;
    // Keeps part between 0 and 1. A part of 0.25 with a drift of -0.5 gives -0.25; with 4 added
    // that truncates to 3, so the carry is -1, the delay a frame shorter and the part 0.75. The
    // sum must not fall below zero, where truncation would round up.
    const QuadInt carry = toWhole (moved + float (highestSpeed)) - highestSpeed, delay = grains.delay + carry;
    grains.part = moved - toFloat (carry);
    // A comparison sets all bits of the lanes where it holds, so the size is added or taken off in
    // just those.
    grains.delay = delay + ((delay < 0) & line.size()) - ((delay >= line.size()) & line.size());

    const Quad phase = grains.phase > 0.0f ? grains.phase : Quad {};
    // Bends the phase to move the peak of the window. A skew of 0.5 leaves it straight, 0 gives
    // phase * (2 - phase) with a peak at about 0.29, and 1 gives the square with a peak at about
    // 0.71. A waiting grain has place 0 and is silent.
    const Quad place = phase * (2.0f - phase + 2.0f * grains.skew * (phase - 1.0f));
    grains.phase += grains.increment;
    return samples * square (4.0f * place * (1.0f - place)) * grains.shape;
}

void ModReverb::GranularVoice::replaceEnded (const GrainSetting& setting)
{
    for (auto& grains : banks)
        for (int lane = 0; lane < 4; ++lane)
            if (grains.phase[lane] >= 1.0f)
                spawn (grains, lane, setting);
}

inline float ModReverb::GranularVoice::process (float x, float feedback, const GrainSetting& setting)
{
    const float total = sum (play (banks[0]) + play (banks[1]));

    // Each ended lane counts as -1, so one test covers all eight and the loop over the lanes runs
    // only when a grain has ended. This comes after play, which therefore never meets a phase of
    // one or more.
    if (const QuadInt ended = (banks[0].phase >= 1.0f) | (banks[1].phase >= 1.0f); sum (toFloat (ended)) != 0.0f)
        replaceEnded (setting);

    line.write (x + feedback * 0.25f * total);
    return 0.5f * total;
}

ModReverb::ModReverb (qvDSP_Parent* parent, HostContext* hostContext)
    : PlateReverb (parent, hostContext,
                   {
                       { shimmerMixSlot, "OctaveMix", "Base/Granular Mix", &granularMix, 0.25f },
                       { shimmerModeSlot, "OctaveMode", "Granular Mode", &shimmerModes, 0.0f },
                       { shimmerFeedbackSlot, "OctaveFeedback", "Granular Feedback", &types::biPercent, 0.5f },
                   },
                   {
                       { lengthSlot, "GrainLength", "Grain Length", &grainLength, 0.1111f },
                       { pitchSlot, "GrainPitch", "Grain Pitch", &grainPitch, 0.75f },
                       { shapeSlot, "GrainShape", "Grain Shape", &types::percent, 0.28f },
                       { skewSlot, "GrainSkew", "Grain Skew", &types::biPercent, 0.5f },
                   })
{
}

void ModReverb::apply (int slot, float v)
{
    PlateReverb::apply (slot, v);

    // A move of any grain knob renews the whole setting, in the order of the struct, where skew
    // precedes shape. Grains under way keep their copy. At 48 kHz a grain of 20 ms has 960 frames
    // and an increment of 1/960; 12 semitones up give a speed of 2.
    if (slot >= firstOwnSlot)
        grain = { 1.0f / std::floor (framesOf (lengthSlot)), std::exp2 (displayOf (pitchSlot) / 12.0f),
                  valueOf (skewSlot), valueOf (shapeSlot), 0.01f * sampleRate };
}

void ModReverb::settle()
{
    PlateReverb::settle();
    // grain must be up to date here, since the first eight grains of each voice copy it.
    inputVoice.prepare (sampleRate, grain);
    tankVoice.prepare (sampleRate, grain);
}

void ModReverb::render (Block block)
{
    const float amount = valueOf (shimmerMixSlot), feedback = getShimmerFeedback();
    const bool isInTank = isShimmerInTank();
    // Unlike the octave shifter, the input voice runs in both modes, and the tank voice joins it
    // in the second. Each needs its own line, as both may run in the same frame.
    const auto blend = [&] (GranularVoice& voice, float x)
    { return lerp (x, voice.process (x, feedback, grain), amount); };

    renderPlate (
        block, [&] (float x) { return blend (inputVoice, x); },
        [&] (float x) { return isInTank ? blend (tankVoice, x) : x; });
}
} // namespace Belvik::Qz4M
