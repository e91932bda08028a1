#include "synthfx/modulation/VintagePhaser.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeExp sweepRate { "Hz", "%.2f", 0.1f, 10.0f };
const qvParameterTypeExp rateOffset { "%", "%.0f", 25.0f, 400.0f };
const qvParameterTypeString offsetTypes { "Phase|Rate" };
const qvParameterTypeString models { "Vibe|Stone|Ninety|Tron" };

/** Places are shares of the sweep range, by which the depth moves the ends away from the centre. */
struct Voicing
{
    float centre, reachDown, reachUp;
    float upwardBend;     ///< lets the top rise early
    float evenStageRatio; ///< tuning of every second stage
};

constexpr Voicing voicings[] {
    { 0.69f, 0.44f, 0.287f, 0.4f, 0.03f },
    { 0.34f, 0.34f, 0.58f, 0.0f, 1.0f },
    { 0.5f, 0.4f, 0.42f, 0.0f, 0.39f },
    { 0.77f, 0.56f, 0.14f, 1.0f, 1.0f },
};
} // namespace

VintagePhaser::VintagePhaser (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { rateSlot, "Rate", "Rate", &sweepRate, 0.5f },
        { depthSlot, "Depth", "Depth", &types::percent, 0.5f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.0f },
        { offsetSlot, "Offset", "Offset", &types::phase, 0.5f },
        { offsetTypeSlot, "OffsetType", "Offset Type", &offsetTypes, 0.0f },
        { modelSlot, "Model", "Model", &models, 0.67f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.5f },
    };

    setParameterTable (table);
    addSwitches (*this, { modelSlot }, 0.005f);
    addGlides (dry, wet, sixStageFeedback, fourStageFeedback);
}

void VintagePhaser::reset()
{
    clear (memories, leftLfo, rightLfo, oddStages, evenStages, fedBack);
    clock = { 64 };
    dcBlocker = { 750.0f / sampleRate };
}

void VintagePhaser::apply (int slot, float v)
{
    switch (slot)
    {
        case rateSlot:
        case offsetSlot:
        case offsetTypeSlot:
            isOn (offsetTypeSlot) ? showAs (offsetSlot, rateOffset) : showAs (offsetSlot, types::phase);
            leftLfo.setRate (displayOf (rateSlot), sampleRate);
            rightLfo.increment = leftLfo.increment * 0.01f * rateOffset.toDisplayValue (valueOf (offsetSlot));
            break;
        case mixSlot:
            dry.target = dryLaw (v);
            wet.target = wetLaw (v);
            break;
        default: updateModel();
    }
}

void VintagePhaser::updateModel()
{
    model = indexOf (modelSlot);
    const Voicing& voicing = voicings[model];
    const float depth = valueOf (depthSlot), feedback = valueOf (feedbackSlot);
    const float top = voicing.centre + voicing.reachUp * (depth + voicing.upwardBend * (depth - depth * depth));
    span = top - (voicing.centre - voicing.reachDown * depth);
    logOfTop = logOfSweepRange * top + logOfLowestCorner (sampleRate);

    const float negative = -0.9f * wetLaw (feedback);
    fourStageFeedback.target = model == stone ? negative : 0.6f * negative - 0.1f;
    sixStageFeedback.target = 0.4f * (feedback * feedback + feedback);
}

void VintagePhaser::sweep()
{
    const float left = leftLfo.next (clock.period);

    if (isOn (offsetTypeSlot))
    {
        rightLfo.next (clock.period);
    }
    else
    {
        offset = lerp (offset, bipolar (valueOf (offsetSlot)), leftLfo.increment * float (clock.period));
        rightLfo.phase = wrapPhase (left + offset);
    }

    const Stereo triangle = magnitude (Stereo { left, float (rightLfo.phase) }), parabola = triangle * triangle;
    const Stereo shape = model == stone || model == ninety ? 2.0f * parabola - parabola * parabola
                                                           : lerp (triangle, parabola, model == tron ? span : 0.3f);
    const Stereo corner = allpassCorner (logOfTop - logOfSweepRange * span * shape);
    oddStages.steer (corner - 1.0f, clock.period);
    evenStages.steer (corner * voicings[model].evenStageRatio - 1.0f, clock.period);
}

inline Stereo VintagePhaser::runStage (size_t stage, Stereo coefficient, Stereo x)
{
    const Stereo y = coefficient * x + memories[stage];
    memories[stage] = x - coefficient * y;
    return y;
}

inline Stereo VintagePhaser::runSixStages (Stereo x)
{
    x += sixStageFeedback.next() * fedBack;

    for (size_t stage = 0; stage < memories.size(); ++stage)
        x = runStage (stage, oddStages.value, x);

    fedBack = dcBlocker.highPassAhead (x);
    return x;
}

/** The feedback runs round the last two stages only. */
inline Stereo VintagePhaser::runFourStages (Stereo x)
{
    x = runStage (1, evenStages.value, runStage (0, oddStages.value, x)) + fourStageFeedback.next() * fedBack;
    return fedBack = runStage (3, evenStages.value, runStage (2, oddStages.value, x));
}

void VintagePhaser::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            if (clock.tick())
                sweep();

            oddStages.next();
            evenStages.next();
            return wet.next() * (model == tron ? runSixStages (x) : runFourStages (x)) + dry.next() * x;
        });

    (model == tron ? fourStageFeedback : sixStageFeedback).snap();

    if (model != tron)
        dcBlocker.state = Stereo {};
}
} // namespace Belvik::Qz4M
