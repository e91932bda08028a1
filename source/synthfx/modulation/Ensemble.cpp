#include "synthfx/modulation/Ensemble.h"

namespace Belvik::Qz4M
{
namespace
{

constexpr int tickLength = 64;

constexpr struct
{
    float phase, shimmerCycles, centre, delayShare;
} voices[] { { 0.0f, 5.0f, 0.45f, 1.0f }, { 0.64f, 6.0f, 0.4f, 0.9f }, { 1.27f, 7.0f, 0.35f, 1.1f } };
} // namespace

Ensemble::Ensemble (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { rateSlot, "Rate", "Rate", &types::lfoRate, 0.5f },
        { depthSlot, "Depth", "Depth", &types::chorusTime, 0.5f },
        { delaySlot, "Delay", "Delay", &types::chorusTime, 0.0f },
        { shimmerSlot, "Shimmer", "Shimmer", &types::percent, 0.5f },
        { widthSlot, "Width", "Width", &types::percent, 1.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.75f },
    };

    setParameterTable (table);
    addGlides (dry, send, width);
}

void Ensemble::reset()
{
    line.resize (int (0.05f * sampleRate));
    taps.fill ({ 100.0f });
    clear (lfo);
    clock = { tickLength };
}

void Ensemble::apply (int slot, float v)
{
    switch (slot)
    {
        case rateSlot: lfo.setRate (displayOf (slot), sampleRate); break;
        case widthSlot: width.target = 1.5f * v; break;
        case mixSlot:
            dry.target = dryLaw (v);
            send.target = 0.15f * wetLaw (v);
            break;
    }
}

void Ensemble::settle()
{
    glide (1.0f);
    send.current = 0.0f;
}

void Ensemble::glide (float amount)
{
    depth = lerp (depth, framesOf (depthSlot), amount);
    delay = lerp (delay, framesOf (delaySlot), amount);
    shimmer = lerp (shimmer, 0.1f * valueOf (shimmerSlot), amount);
}

void Ensemble::steerVoices()
{
    glide (10.0f * controlStep);
    const float common = lfo.next (tickLength);

    for (size_t i = 0; i < taps.size(); ++i)
    {
        const float phase = wrapPhase (common + voices[i].phase);
        const float slow = (1.0f - std::abs (phase)) * phase + voices[i].centre;
        const float fast = std::sin (voices[i].shimmerCycles * float (pi) * phase) + 1.0f;
        taps[i].steer ((fast * shimmer + slow) * depth + voices[i].delayShare * delay, 1.0f / tickLength);
    }
}

void Ensemble::render (Block block)
{
    constexpr float feedback = 0.2f;

    block.transform (
        [this] (Stereo x)
        {
            if (clock.tick())
                steerVoices();

            const float first = line.read (taps[0].next()), second = line.read (taps[1].next());
            const float all = first + second + line.read (taps[2].next());
            line.write (feedback * all + send.next() * sum (x));
            return dry.next() * x + fromMidSide (all, (first - second) * width.next());
        });
}
} // namespace Belvik::Qz4M
