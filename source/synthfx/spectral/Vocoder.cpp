#include "synthfx/spectral/Vocoder.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeString sides { "Left|Right" };
const qvParameterTypeString modes { "Digital|Analog" };
const qvParameterTypeInt bandCounts { "%d", nullptr, 4, 20, 1 };
const qvParameterTypeExp lowBand { "Hz", "%.0f", 50.0f, 800.0f };
const qvParameterTypeExp highBand { "kHz", "%.1f", 2.0f, 8.0f };
const qvParameterTypeFloat semitones { "%+.2f", nullptr, -12.0f, 12.0f };

constexpr float engineGain = 28.0f;
} // namespace

Vocoder::Vocoder (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { modulatorSlot, "Modulator", "Modulator", &sides, 0.0f },
        { modeSlot, "Mode", "Mode", &modes, 1.0f },
        { bandsSlot, "Bands", "Bands", &bandCounts, 0.5f },
        { lowBandSlot, "LowBand", "Low Band", &lowBand, 0.25f },
        { highBandSlot, "HighBand", "High Band", &highBand, 0.793f },
        { spacingSlot, "LogLin", "Log / Lin", &types::percent, 0.0f },
        { resonanceSlot, "Resonance", "Resonance", &types::percent, 0.5f },
        { attackSlot, "Attack", "Attack", &types::percent, 0.2f },
        { releaseSlot, "Release", "Release", &types::percent, 0.2f },
        { formantSlot, "Formant", "Formant Shift", &semitones, 0.5f },
        { modulatorMixSlot, "ModMix", "Modulator Mix", &types::dB12, 0.0f },
        { modulatorHighSlot, "ModHigh", "Modulator Hi", &types::dB12, 0.0f },
        { vocoderMixSlot, "VocMix", "Vocoder Mix", &types::dB12, 0.5f },
        { vocoderHighSlot, "VocHigh", "Vocoder Hi", &types::dB12, 0.5f },
        { carrierMixSlot, "CarMix", "Carrier Mix", &types::dB12, 0.0f },
    };

    setParameterTable (table);
    addSwitches (*this, { modulatorSlot, modeSlot }, 0.03f);
    addGlides (modulatorMix, modulatorHigh, vocoderHigh, carrierMix);
}

void Vocoder::reset()
{
    analog.reset();
    digital.reset();
    clear (carrierSplit, modulatorSplit, outputFilter, preEmphasis, trebleEnvelope, previousLowBands, held);
    modulatorSplit.setFrequency (11500.0f / sampleRate);

    const int factor = std::max (1, int (sampleRate / 22000.0f));
    decimator = { factor, factor };
}

void Vocoder::apply (int slot, float)
{
    if (slot == modeSlot && isDigital == isOn (modeSlot))
    {
        isDigital = ! isDigital;
        isDigital ? digital.reset() : analog.reset();
    }

    modulatorMix.target = 4.0f * square (valueOf (modulatorMixSlot));
    modulatorHigh.target = 40.0f * square (valueOf (modulatorHighSlot));
    vocoderHigh.target = 500.0f * square (valueOf (vocoderHighSlot));
    carrierMix.target = 4.0f * square (valueOf (carrierMixSlot));
    isStale = isStale || slot < modulatorMixSlot || slot == vocoderMixSlot;
}

void Vocoder::configure()
{
    const auto factor = float (decimator.period);
    const float radiansPerHertz = twoPi * factor / sampleRate, broadness = square (1.0f - valueOf (resonanceSlot));

    // Twice as slow as their texts at every rate: each step does the work of two frames at 48 kHz, for one.
    const float envelopeRate = 2.0f * sampleRate / factor;
    const float attack = timeCoefficient (std::exp (6.0f * valueOf (attackSlot) - 9.0f), envelopeRate);
    const float release = valueOf (releaseSlot) < 0.99f
                              ? timeCoefficient (std::exp (6.0f * valueOf (releaseSlot) - 6.0f), envelopeRate)
                              : 0.0f;
    const float level = 1.2f * square (valueOf (vocoderMixSlot)) * engineGain;

    digital.formantRatio = std::exp2 (-displayOf (formantSlot) / 12.0f);
    digital.gain = level;
    analog.configure ({ indexOf (bandsSlot), displayOf (lowBandSlot) * radiansPerHertz,
                        1000.0f * displayOf (highBandSlot) * radiansPerHertz, square (valueOf (spacingSlot)),
                        0.4f * broadness + 0.05f, attack, release, digital.formantRatio });
    bandGain = level * ((0.5f + valueOf (bandsSlot)) * broadness + 0.75f) / displayOf (bandsSlot);

    for (auto* crossover : { &carrierSplit, &outputFilter })
        crossover->setFrequency ((11000.0f + 7000.0f * valueOf (highBandSlot)) / sampleRate);

    preEmphasis.coefficient = cutoffAt (isDigital ? 9000.0f : 300.0f);
    trebleEnvelope.attack = attack / factor;
    trebleEnvelope.release = release / factor;
    isStale = false;
}

/** Takes the carrier and the modulator. */
void Vocoder::step (Stereo lowBands)
{
    const Stereo summed = lowBands + std::exchange (previousLowBands, lowBands);
    held = isDigital ? digital.process (lowBands[0], lowBands[1]) : analog.process (summed[0], summed[1]) * bandGain;
}

void Vocoder::render (Block block)
{
    if (isStale)
        configure();

    block.transform (
        [&, modulatorIsRight = isOn (modulatorSlot)] (Stereo x)
        {
            const float modulator = modulatorIsRight ? x[1] : x[0], carrier = modulatorIsRight ? x[0] : x[1];
            float modulatorTreble, carrierTreble;
            const Stereo lowBands { carrierSplit.process (carrier, &carrierTreble),
                                    modulatorSplit.process (preEmphasis.highPass (modulator), &modulatorTreble) };

            if (decimator.tick())
                step (lowBands);

            const float hiss = trebleEnvelope.follow (std::abs (modulatorTreble)) * carrierTreble;
            return both (outputFilter.process (held) + vocoderHigh.next() * hiss + modulatorMix.next() * modulator
                         + modulatorHigh.next() * modulatorTreble + carrierMix.next() * carrier);
        });
}
} // namespace Belvik::Qz4M
