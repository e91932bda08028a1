#include "synthfx/eq/EqEffects.h"

namespace Belvik::Qz4M
{
namespace
{
enum BandType
{
    shelf,
    bell,
    cut
};

const qvParameterTypeString bandTypes { "Shelf|Bell|Cut" };
const qvParameterTypeString cutOrders { "12 dB|24 dB" };
const qvParameterTypeFloat shelfSlope { "%.2f", nullptr, 0.4f, 1.0f };

template <int count>
void renderSeries (SmoothedBiquad (&biquads)[count], const Block& block, Glide& output)
{
    if (output.step == 0.0f) // then no frame waits for the gain of the one before it
        return processSeries (biquads, block, [gain = output.current] (Stereo x) { return x * gain; });

    Glide gain = output; // a copy, which the writes to the block cannot touch
    processSeries (biquads, block, [&] (Stereo x) { return x * gain.next(); });
    output = gain;
}
} // namespace

ParametricEQ::ParametricEQ (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { outputSlot, "Output", "Output", &types::output, 0.5f },
        { lowCutSlot, "LowCut", "Low Cut", &types::eqLowCut, 0.0f },
        { highCutSlot, "HighCut", "High Cut", &types::eqHighCut, 1.0f },
        { lowFreqSlot, "LowFreq", "Low Freq", &types::eqLow, 0.35f },
        { lowGainSlot, "LowGain", "Low Gain", &types::cutBoost, 0.5f },
        { lowQSlot, "LowQ", "Low Q", &shelfSlope, 0.3f },
        { lowTypeSlot, "LowType", "Low Type", &bandTypes, 0.0f },
        { firstMidSlot, "Mid1Freq", "Mid 1 Freq", &types::eqMid, 0.3f },
        { firstMidSlot + 1, "Mid1Gain", "Mid 1 Gain", &types::cutBoost, 0.5f },
        { firstMidSlot + 2, "Mid1Q", "Mid 1 Q", &types::q, 0.3f },
        { firstMidSlot + 3, "Mid2Freq", "Mid 2 Freq", &types::eqMid, 0.5f },
        { firstMidSlot + 4, "Mid2Gain", "Mid 2 Gain", &types::cutBoost, 0.5f },
        { firstMidSlot + 5, "Mid2Q", "Mid 2 Q", &types::q, 0.3f },
        { firstMidSlot + 6, "Mid3Freq", "Mid 3 Freq", &types::eqMid, 0.7f },
        { firstMidSlot + 7, "Mid3Gain", "Mid 3 Gain", &types::cutBoost, 0.5f },
        { firstMidSlot + 8, "Mid3Q", "Mid 3 Q", &types::q, 0.3f },
        { highFreqSlot, "HighFreq", "High Freq", &types::eqHigh, 0.5f },
        { highGainSlot, "HighGain", "High Gain", &types::cutBoost, 0.5f },
        { highQSlot, "HighQ", "High Q", &shelfSlope, 0.3f },
        { highTypeSlot, "HighType", "High Type", &bandTypes, 0.0f },
        { lowOnSlot, "LowOn", "Low On", &types::onOff, 1.0f },
        { firstMidOnSlot, "Mid1On", "Mid 1 On", &types::onOff, 1.0f },
        { firstMidOnSlot + 1, "Mid2On", "Mid 2 On", &types::onOff, 1.0f },
        { firstMidOnSlot + 2, "Mid3On", "Mid 3 On", &types::onOff, 1.0f },
        { highOnSlot, "HighOn", "High On", &types::onOff, 1.0f },
    };

    setParameterTable (table);
    addGlides (output);
}

void ParametricEQ::apply (int, float)
{
    constexpr float flattestQ = 0.7071f;
    output.target = gainOf (outputSlot);
    setCut (sections[lowCut], true, valueOf (lowCutSlot) >= 0.01f, displayOf (lowCutSlot), flattestQ);
    setCut (sections[highCut], false, valueOf (highCutSlot) <= 0.99f, displayOf (highCutSlot), flattestQ);
    setOuterBand (true);
    setOuterBand (false);

    for (int band = 0; band < 3; ++band)
    {
        const int frequency = firstMidSlot + 3 * band, gain = frequency + 1, q = frequency + 2;
        const float amplitude = isOn (firstMidOnSlot + band) ? amplitudeOf (gain) : 1.0f;
        sections[firstMid + band].setPeaking (! isPlaying(), displayOf (frequency), amplitude, qOf (q), 1.0f,
                                              sampleRate);
    }
}

/** An idle cut is a flat bell with the same poles, so that switching it glides like any other change. */
void ParametricEQ::setCut (SmoothedBiquad& section, bool isLow, bool isActive, float frequency, float q)
{
    if (! isActive)
        section.setPeaking (! isPlaying(), frequency, 1.0f, q, 1.0f, sampleRate);
    else if (isLow)
        section.setHighPass (! isPlaying(), frequency, q, 1.0f, sampleRate);
    else
        section.setLowPass (! isPlaying(), frequency, q, 1.0f, sampleRate);
}

void ParametricEQ::setOuterBand (bool isLow)
{
    const int frequencySlot = isLow ? lowFreqSlot : highFreqSlot, gainSlot = frequencySlot + 1,
              qSlot = frequencySlot + 2;
    const int type = indexOf (isLow ? lowTypeSlot : highTypeSlot);
    type == cut ? showAs (gainSlot, cutOrders) : showAs (gainSlot, types::cutBoost);
    type == shelf ? showAs (qSlot, shelfSlope) : showAs (qSlot, types::q);

    const bool isActive = isOn (isLow ? lowOnSlot : highOnSlot);
    const float frequency = displayOf (frequencySlot), amplitude = isActive ? amplitudeOf (gainSlot) : 1.0f;
    SmoothedBiquad* const band = &sections[isLow ? lowBand : highBand];

    if (type == cut)
        setCut (band[0], isLow, isActive, frequency, qOf (qSlot));
    else if (type == bell)
        band[0].setPeaking (! isPlaying(), frequency, amplitude, qOf (qSlot), 1.0f, sampleRate);
    else if (isLow)
        band[0].setLowShelf (! isPlaying(), frequency, amplitude, displayOf (qSlot), 1.0f, sampleRate);
    else
        band[0].setHighShelf (! isPlaying(), frequency, amplitude, displayOf (qSlot), 1.0f, sampleRate);

    setCut (band[1], isLow, isActive && type == cut && indexOf (gainSlot) == 1, frequency, qOf (qSlot));
}

void ParametricEQ::render (Block block) { renderSeries (sections, block, output); }

//==============================================================================
namespace
{
const ParameterDescriptor glornTable[] {
    { "Low", "Low", &types::cutBoost, 0.5f },
    { "High", "High", &types::cutBoost, 0.5f },
};
} // namespace

Glorn::Glorn (qvDSP_Parent* parent, HostContext* hostContext)
    : Qz4Effect (parent, hostContext), equaliser (parent, hostContext)
{
    setParameterTable (glornTable);
}

bool Glorn::prepare (HostContext* newContext)
{
    Qz4Effect::prepare (newContext);
    passValuesOn();
    return equaliser.prepare (newContext);
}

void Glorn::setParameter (int64_t slot, float v)
{
    qvDSP::setParameter (slot, v);
    passValuesOn();
}

void Glorn::passValuesOn()
{
    equaliser.setParameter (ParametricEQ::lowGainSlot, values[0]);
    equaliser.setParameter (ParametricEQ::highGainSlot, values[1]);
}

//==============================================================================
GraphicEQ::GraphicEQ (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { "31", "31", &types::cutBoost, 0.5f },
        { "62", "62", &types::cutBoost, 0.5f },
        { "125", "125", &types::cutBoost, 0.5f },
        { "250", "250", &types::cutBoost, 0.5f },
        { "500", "500", &types::cutBoost, 0.5f },
        { "1k", "1k", &types::cutBoost, 0.5f },
        { "2k", "2k", &types::cutBoost, 0.5f },
        { "4k", "4k", &types::cutBoost, 0.5f },
        { "8k", "8k", &types::cutBoost, 0.5f },
        { "16k", "16k", &types::cutBoost, 0.5f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
    };

    setParameterTable (table);
    addGlides (output);
}

void GraphicEQ::apply (int slot, float)
{
    if (slot == outputSlot)
        output.target = gainOf (slot);
    else
        bands[slot].setPeaking (! isPlaying(), std::ldexp (31.25f, slot), amplitudeOf (slot), 1.4f, 1.0f, sampleRate);
}

void GraphicEQ::render (Block block) { renderSeries (bands, block, output); }

//==============================================================================
HarmonicEQ::HarmonicEQ (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { frequencySlot, "Frequency", "Frequency", &types::eqLow, 0.35f },
        { oddSlot, "Odd", "Odd", &types::cutBoost, 0.5f },
        { evenSlot, "Even", "Even", &types::cutBoost, 0.5f },
        { qSlot, "Q", "Q", &types::q, 0.8f },
    };

    setParameterTable (table);
}

void HarmonicEQ::apply (int, float)
{
    for (int harmonic = 1; harmonic <= int (std::size (bells)); ++harmonic)
    {
        const float frequency = float (harmonic) * displayOf (frequencySlot);
        const float amplitude =
            frequency > 0.45f * sampleRate ? 1.0f : amplitudeOf (harmonic % 2 == 1 ? oddSlot : evenSlot);
        bells[harmonic - 1].setPeaking (! isPlaying(), frequency, amplitude, 2.0f * qOf (qSlot), 1.0f, sampleRate);
    }
}

void HarmonicEQ::render (Block block)
{
    processSeries (bells, block, [] (Stereo x) { return x; });
}

//==============================================================================
namespace
{
const auto fadeTime = secondsRange (0.001f, 1.0f);
} // namespace

KillEQ::KillEQ (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { firstKillSlot, "LowKill", "Low Kill", &types::onOff, 0.0f },
        { firstKillSlot + 1, "MidKill", "Mid Kill", &types::onOff, 0.0f },
        { firstKillSlot + 2, "HighKill", "High Kill", &types::onOff, 0.0f },
        { firstLevelSlot, "Low", "Low", &types::dB12, 0.5f },
        { firstLevelSlot + 1, "Mid", "Mid", &types::dB12, 0.5f },
        { firstLevelSlot + 2, "High", "High", &types::dB12, 0.5f },
        { lowFreqSlot, "LowFreq", "Low Freq", &types::eqLow, 0.6f },
        { highFreqSlot, "HighFreq", "High Freq", &types::highCut, 0.35f },
        { fadeSlot, "Fade", "Fade", &fadeTime, 0.3f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
    };

    setParameterTable (table);
    addGlides (output);
}

void KillEQ::reset() { clear (lowSplit, highSplit, lowAligner); }

void KillEQ::apply (int, float)
{
    lowTuning.aimAt (StereoCrossover::tuningAt (2.0 * displayOf (lowFreqSlot) / sampleRate));
    highTuning.aimAt (StereoCrossover::tuningAt (2.0 * displayOf (highFreqSlot) / sampleRate));
    output.target = gainOf (outputSlot);

    for (int i = 0; i < 3; ++i)
    {
        bands[i].target = isOn (firstKillSlot + i) ? 0.0f : 4.0f * square (valueOf (firstLevelSlot + i));
        bands[i].gain.coefficient = timeCoefficientOf (fadeSlot);

        if (! isPlaying())
            bands[i].gain.state = bands[i].target;
    }
}

void KillEQ::settle()
{
    lowTuning.settle();
    highTuning.settle();
    tune();
}

void KillEQ::tune()
{
    lowSplit.tuning = lowTuning.now;
    highSplit.tuning = lowAligner.tuning = highTuning.now;
}

void KillEQ::render (Block block)
{
    const auto equalise = [this] (Stereo x)
    {
        Stereo rest, high, lowRest;
        const Stereo low = lowAligner.process (lowSplit.process (x, &rest), &lowRest);
        const Stereo middle = highSplit.process (rest, &high);
        return ((low + lowRest) * bands[0].next() + middle * bands[1].next() + high * bands[2].next()) * output.next();
    };

    if (! lowTuning.isMoving() && ! highTuning.isMoving())
        return block.transform (equalise);

    block.transform (
        [&] (Stereo x)
        {
            for (auto* tuning : { &lowTuning, &highTuning })
                if (tuning->isMoving())
                    tuning->step();

            tune();
            return equalise (x);
        });
}

//==============================================================================
ThreeBandEQ::ThreeBandEQ (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { lowGainSlot, "LowGain", "Low Gain", &types::cutBoost, 0.5f },
        { lowFreqSlot, "LowFreq", "Low Freq", &types::eqLow, 0.5f },
        { midGainSlot, "MidGain", "Mid Gain", &types::cutBoost, 0.5f },
        { midFreqSlot, "MidFreq", "Mid Freq", &types::eqMid, 0.5f },
        { midQSlot, "MidQ", "Mid Q", &types::q, 0.3f },
        { highGainSlot, "HighGain", "High Gain", &types::cutBoost, 0.5f },
        { highFreqSlot, "HighFreq", "High Freq", &types::eqHigh, 0.5f },
        { outputSlot, "Output", "Output", &types::output, 0.5f },
        { monoModeSlot, "MonoMode", "MonoMode", &types::onOff, 0.0f },
    };

    setParameterTable (table, 8);
    addGlides (output);
}

void ThreeBandEQ::apply (int, float)
{
    constexpr float slope = 0.7f;
    bands[0].setLowShelf (! isPlaying(), displayOf (lowFreqSlot), amplitudeOf (lowGainSlot), slope, 1.0f, sampleRate);
    bands[1].setPeaking (! isPlaying(), displayOf (midFreqSlot), amplitudeOf (midGainSlot), qOf (midQSlot), 1.0f,
                         sampleRate);
    bands[2].setHighShelf (! isPlaying(), displayOf (highFreqSlot), amplitudeOf (highGainSlot), slope, 1.0f,
                           sampleRate);
    output.target = gainOf (outputSlot);
}

void ThreeBandEQ::render (Block block)
{
    if (isOn (monoModeSlot))
    {
        block.transform ([] (Stereo x) { return both (mid (x)); });
        block.inLeft = block.outLeft;
        block.inRight = block.outRight;
    }

    renderSeries (bands, block, output);
}
} // namespace Belvik::Qz4M
