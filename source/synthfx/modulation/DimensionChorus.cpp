#include "synthfx/modulation/DimensionChorus.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeFloat speed { "%.2f", "Hz", 0.1f, 1.0f };
} // namespace

DimensionChorus::DimensionChorus (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { speedSlot, "Speed", "Speed", &speed, 0.5f },
        { depthSlot, "Depth", "Depth", &types::percent, 0.5f },
        { intensitySlot, "Intensity", "Intensity", &types::percent, 0.5f },
        { spreadSlot, "Spread", "Stereo Spread", &types::percent, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
        { monoSlot, "MonoMode", "MonoMode", &types::onOff, 0.0f },
    };

    setParameterTable (table, monoSlot);
    addSwitches (*this, { monoSlot }, 0.0165f);
    addGlides (centre, depth, spread, cross, wet);
}

void DimensionChorus::reset()
{
    const float x = 80.0f / sampleRate;
    lowCut = { ((1.448f * x - 3.482f) * x + 2.897f) * x };
    line.resize (int (0.0165f * sampleRate));
    lfo.phase = 0.5;
}

void DimensionChorus::apply (int slot, float v)
{
    switch (slot)
    {
        case speedSlot: lfo.setRate (0.5f * displayOf (slot), sampleRate); break; // the speed counts crossings
        case depthSlot: depth.target = (0.0035f * v + 0.001f) * sampleRate; break;
        case intensitySlot: centre.target = (0.005f * v * v + 0.005f) * sampleRate; break;
        case spreadSlot:
            spread.target = 0.001f * v * sampleRate;
            cross.target = 2.0f * v;
            break;
        case mixSlot: wet.target = 0.5f * v; break;
    }
}

void DimensionChorus::render (Block block)
{
    block.transform (
        [&, isMono = isOn (monoSlot)] (Stereo x)
        {
            x = isMono ? both (x[0]) : x;
            const float direct = lowCut.highPass (mid (x));
            line.write (direct);

            const float middle = centre.next() - 1.0f, swing = bipolar (std::abs (lfo.next())) * depth.next();
            const float first = line.read (middle - swing), second = line.read (middle + swing + spread.next());
            const Stereo cancelled = isMono ? Stereo { 0.0f, first } : Stereo { first, second };
            return x - wet.next() * (first + second + direct - cross.next() * cancelled);
        });
}
} // namespace Belvik::Qz4M
