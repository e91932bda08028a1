#include "synthfx/spectral/TalkBox.h"

#include "synthfx/core/TimeTypes.h"

namespace Belvik::Qz4M
{
namespace
{
struct qvParameterTypeVowel : qvParameterTypeFloat
{
    qvParameterTypeVowel() : qvParameterTypeFloat (nullptr, nullptr, 0.0f, 1.0f) {}

    void valueToText (Text& out, float v) const override
    {
        names.valueToText (out, names.indexToValue (int (namesPerUnit * std::min (std::max (0.0f, v), 1.0f))));
    }

    /** A name gives the middle of its stretch. */
    float textToValue (const char* text, float current) const override
    {
        const float named = names.textToValue (text, NAN);
        return std::isnan (named) ? qvParameterTypeFloat::textToValue (text, current)
                                  : (names.toDisplayValue (named) + 0.5f) / namesPerUnit;
    }

    static constexpr float namesPerUnit = 12.9f;
    const qvParameterTypeString names { "OO|OU|AU|AH|AA|AE|EA|EE|EH|ER|UH|OH|OO" };
};

const qvParameterTypeVowel vowelNames;
const qvParameterTypeFloat semitones { "%.2f", nullptr, -12.0f, 12.0f };
const qvParameterTypeString waves { "Sine|Tri|Saw|Square|S&H|Random" };
const qvParameterTypeFloat thresholdLevel { "%.1f", "dB", -60.0f, 0.0f };
const qvParameterTypeExp envelopeTime { "s", "%.1f", 0.1f, 10.0f };

constexpr uint32_t vowelPlaceCode = 12;
} // namespace

TalkBox::TalkBox (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { vowelSlot, "Vowel", "Vowel", &vowelNames, 0.3f },
        { formantSlot, "Formant", "Formant Shift", &semitones, 0.5f },
        { syncSlot, "LfoSync", "LFO Sync", &types::onOff, 0.0f },
        { rateSlot, "LfoRate", "LFO Rate", &types::lfoRate, 0.5f },
        { waveSlot, "LfoWave", "LFO Wave", &waves, 0.0f },
        { lfoDepthSlot, "LfoDepth", "LFO Depth", &types::biPercent, 0.5f },
        { thresholdSlot, "EnvThresh", "Env Thresh", &thresholdLevel, 0.5f },
        { attackSlot, "EnvAttack", "Env Attack", &envelopeTime, 0.33f },
        { releaseSlot, "EnvRelease", "Env Release", &envelopeTime, 0.33f },
        { envelopeDepthSlot, "EnvDepth", "Env Depth", &types::biPercent, 0.5f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addGlides (mix);
    place = valueOf (vowelSlot);
}

const void* TalkBox::getData (uint32_t code, int64_t* size)
{
    *size = code == vowelPlaceCode ? sizeof (place) : 0;
    return code == vowelPlaceCode ? &place : nullptr;
}

void TalkBox::reset()
{
    tract.configure (mouth.reflection.data(), Vowel::order, &mouth.gain, 3 * ReducedRate (sampleRate).factor);
    tract.reset();

    dither.setState (9999);
    clock = makeControlClock (sampleRate);
    clear (inputPeak, envelopeOffset);
}

void TalkBox::apply (int slot, float v)
{
    switch (slot)
    {
        case vowelSlot: place = v; break;
        case formantSlot:
            stretch = (0.66f * v + 0.67f) * (ReducedRate (sampleRate).is48kFamily() ? 44100.0f / 48000.0f : 1.0f);
            break;
        case syncSlot:
        case rateSlot:
        case waveSlot:
        {
            showAs (rateSlot, getLfoRateType (isOn (syncSlot)));
            const float hertz = getLfoHertz (isOn (syncSlot), valueOf (rateSlot), host().tempo);
            wave = indexOf (waveSlot);
            increment = std::min (0.5f, hertz * float (clock.period) * inverseSampleRate
                                            * (wave >= sampleAndHold ? 2.0f : 1.0f));
            break;
        }
        case thresholdSlot: threshold = std::exp ((v - 1.0f) * 6.9f); break;
        case attackSlot: attack = timeCoefficient (std::exp (9.0f * v - 10.0f), sampleRate); break;
        case releaseSlot: release = timeCoefficient (std::exp (9.0f * v - 10.0f), sampleRate); break;
        case mixSlot: mix.target = wetLaw (v); break;
    }
}

void TalkBox::settle() { mouth = getVowels()[size_t (vowelCount * valueOf (vowelSlot)) % vowelCount]; }

void TalkBox::rest (int frames)
{
    if (! isOn (syncSlot))
        phase = fraction (phase + float (frames / clock.period) * increment);

    clear (inputPeak, envelopeOffset);
}

/** A phase that wrapped with the host is left above 1, so that the next step draws a new value. */
void TalkBox::lockLfo()
{
    const float synced = getSyncedPhase (host(), types::divisions.getNumber (valueOf (rateSlot)));
    phase = synced < phase - 0.9f ? synced + 1.0f : synced;
}

float TalkBox::nextLfoValue()
{
    if ((phase += increment) > 1.0f)
    {
        phase = fraction (phase);
        previousDrawn = std::exchange (drawn, randomUnipolar());
    }

    switch (wave)
    {
        case sine: return phase < 0.5f ? 1.0f - 8.0f * square (phase - 0.25f) : 8.0f * square (phase - 0.75f);
        case triangle: return 1.0f - std::abs (bipolar (phase));
        case saw: return phase;
        case pulse: return phase < 0.5f ? 1.0f : 0.0f;
        case sampleAndHold: return drawn;
        default: return lerp (previousDrawn, drawn, phase);
    }
}

/** The vowel rests at its offset in silence, and sound pulls it back to the set one. */
void TalkBox::followInput()
{
    envelopeOffset = inputPeak > threshold ? lerp (envelopeOffset, 0.0f, attack * std::min (1.0f, 4.0f * inputPeak))
                                           : lerp (envelopeOffset, valueOf (envelopeDepthSlot) - 0.5f, release);
    inputPeak *= 0.9f;
}

/** Chance picks between two neighbouring vowels, and the glide blends them. Stretching the tract moves its formants. */
void TalkBox::moveMouth()
{
    const float lfoDepth = bipolar (valueOf (lfoDepthSlot)), glide = 1000.0f * inverseSampleRate;
    place = fraction (nextLfoValue() * lfoDepth * std::abs (lfoDepth) + valueOf (vowelSlot) + envelopeOffset);

    const float position = vowelCount * place;
    const Vowel& vowel =
        getVowels()[(size_t (position) + (fraction (position) > dither.nextUnipolar() ? 1 : 0)) % vowelCount];
    mouth.gain = lerp (mouth.gain, vowel.gain, glide);

    for (size_t i = 0; i < Vowel::order; ++i)
    {
        const float section = std::min (float (i) * stretch, Vowel::order - 1.0f);
        const int whole = std::min (int (section), Vowel::order - 2);
        const float* const k = vowel.reflection.data() + whole;
        mouth.reflection[i] = lerp (mouth.reflection[i], lerp (k[0], k[1], section - float (whole)), glide);
    }
}

void TalkBox::render (Block block)
{
    if (isOn (syncSlot) && wave != random && block.controlPeriod > 0)
        lockLfo();

    block.transform (
        [this] (Stereo x)
        {
            inputPeak = std::max (inputPeak, std::abs (sum (x)));

            if (clock.tick())
            {
                followInput();
                moveMouth();
            }

            return lerp (x, tract.processSample (x), mix.next());
        });
}
} // namespace Belvik::Qz4M
