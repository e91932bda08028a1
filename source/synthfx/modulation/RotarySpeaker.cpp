#include "synthfx/modulation/RotarySpeaker.h"

namespace Belvik::Qz4M
{
namespace
{
struct qvParameterTypeLoHiBal : qvParameterTypeFloat
{
    qvParameterTypeLoHiBal() : qvParameterTypeFloat (nullptr, nullptr, 0.0f, 100.0f) {}

    void valueToText (Text& out, float v) const override
    {
        const float high = std::rint (100.0f * v);
        printText (out, "%.0f:%.0f", 100.0f - high, high);
    }

    /** A single number is the share of the horn. */
    float textToValue (const char* text, float current) const override
    {
        const float low = readNumber (text, NAN), high = readNumberAfter (':', text);
        return low >= 0.0f && high >= 0.0f && low + high > 0.0f ? high / (low + high)
                                                                : qvParameterTypeFloat::textToValue (text, current);
    }
};

const qvParameterTypeString speeds { "Slow|Stop|Fast" };
const qvParameterTypeFloat slowSpeed { "%.1f", "Hz", 0.5f, 1.5f };
const qvParameterTypeFloat fastSpeed { "%.1f", "Hz", 3.0f, 9.0f };
const auto crossoverFrequency = hertzRange (400.0f, 1600.0f);
const qvParameterTypeLoHiBal lowToHigh;
const qvParameterTypeString models { "A|B" };

constexpr int tickLength = 16, directions = 16, latticeOrder = 20;
constexpr float hornRest = 2.2f / directions, drumRest = 0.33f;

constexpr float directivity[directions] { 0.31f, 0.28f, 0.32f, 0.13f, 0.05f, 0.24f, 0.5f,  0.77f,
                                          0.97f, 0.67f, 0.33f, 0.28f, 0.21f, 0.28f, 0.16f, 0.38f };

struct HornResponse
{
    float gain, reflection[latticeOrder];
};

constexpr HornResponse hornAt48k { 0.4028f,
                                   { -0.470516f, 0.273727f, 0.270388f,  0.210434f, 0.149565f, 0.047009f,  0.272814f,
                                     0.213043f,  0.108029f, 0.314345f,  0.127739f, 0.153639f, -0.043008f, 0.209059f,
                                     0.216511f,  0.004638f, -0.030756f, 0.149969f, 0.039422f, 0.152509f } };
constexpr HornResponse hornAt44k { 0.3556f,
                                   { -0.486413f, 0.418845f, 0.190945f, 0.295647f, 0.014368f,  0.232066f, 0.268487f,
                                     0.156058f,  0.275748f, 0.212702f, 0.108999f, 0.026464f,  0.236691f, 0.23234f,
                                     -0.0814f,   0.179234f, 0.069965f, 0.258535f, -0.078043f, 0.236505f } };

float getDirectivity (float direction)
{
    const auto i = int (direction);
    return lerp (directivity[i % directions], directivity[(i + 1) % directions], direction - float (i));
}

float getDrumOpening (float turns) { return 0.5f - std::abs (0.5f - fraction (turns)); }
} // namespace

RotarySpeaker::RotarySpeaker (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { speedSlot, "Speed", "Speed", &speeds, 1.0f },
        { slowSlot, "Slow", "Slow Speed", &slowSpeed, 0.5f },
        { fastSlot, "Fast", "Fast Speed", &fastSpeed, 0.5f },
        { crossoverSlot, "Xover", "Crossover", &crossoverFrequency, 0.5f },
        { balanceSlot, "Balance", "Lo/Hi Balance", &lowToHigh, 0.5f },
        { driveSlot, "Drive", "Overdrive", &types::percent, 0.2f },
        { widthSlot, "Width", "Width", &types::percent, 1.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
        { modelSlot, "Model", "Model", &models, 0.0f },
        { chorusSlot, "Chorus", "Chorus", &types::percent, 0.5f },
        { crosstalkSlot, "FlaDepth", "Fla Mix", &types::percent, 0.45f },
        { directSlot, "ChoDepth", "Cho Mix", &types::percent, 0.5f },
    };

    setParameterTable (table, chorusSlot);
    addSwitches (*this, { modelSlot }, 0.005f);
    addGlides (mix, driveGain, driveMix, narrowing);
}

void RotarySpeaker::reset()
{
    const ReducedRate reduced (sampleRate);
    const HornResponse& response = reduced.is48kFamily() ? hornAt48k : hornAt44k;
    lattice.configure (response.reflection, latticeOrder, &response.gain, 3 * reduced.factor);
    lattice.reset();
    line.resize (int (0.003f * sampleRate) + 2);

    clear (horn, drum, microphones[0], microphones[1], hornGain, driveFilter, hornInput, cabinet, crossover,
           hornResonance);
    horn.acceleration = 22000.0f / directions / square (sampleRate);
    drum.acceleration = 300.0f / square (sampleRate);
    clock = { tickLength };
    drumGain = { 0.002f };
    bassLift = { 1200.0f / sampleRate };
    cabinetTuning = twoPoleCoefficient (20000.0f, sampleRate);
    startingBlocks = 2;
}

void RotarySpeaker::apply (int slot, float v)
{
    switch (slot)
    {
        case speedSlot:
        case slowSlot:
        case fastSlot: updateSpeeds(); break;
        case crossoverSlot:
            hornInput.coefficient = crossoverTuning = twoPoleCoefficient (std::exp (1.386f * v + 8.7f), sampleRate);
            break;
        case driveSlot:
            driveGain.target = 8.0f * v;
            driveMix.target = v - 0.5f * v * v;
            driveFilter.coefficient = (5000.0f * v * v + 3160.0f) / sampleRate;
            break;
        case widthSlot: narrowing.target = 0.5f - 0.65f * v; break;
        case mixSlot: mix.target = v; break;
        case modelSlot: isModelB = isOn (slot); break;
        case crosstalkSlot: hornDamping = 0.6f - 0.35f * v; break;
    }
}

void RotarySpeaker::updateSpeeds()
{
    constexpr struct
    {
        float horn, drum;
    } turnsPerSecond[] { { 0.85f, 1.42f }, { 0.0f, 0.0f }, { 6.52f, 5.77f } };

    const int speed = indexOf (speedSlot);
    const float scale = (valueOf (speed == 0 ? slowSlot : fastSlot) + 0.5f) * tickLength / sampleRate;
    horn.wantedSpeed = turnsPerSecond[speed].horn * scale;
    drum.wantedSpeed = turnsPerSecond[speed].drum * scale;
}

void RotarySpeaker::rest (int frames)
{
    settle();
    horn.speed = lerp (horn.speed, horn.wantedSpeed, std::min (0.1f, float (frames) * inverseSampleRate));
    horn.position = fraction (horn.position + float (frames) / tickLength * horn.speed);
}

/** Stopped rotors always come to rest at the same angles, and the horn gets there going forwards. */
void RotarySpeaker::startAndPark (int frames)
{
    const bool isStarting = startingBlocks > 0;

    if (isStarting)
    {
        --startingBlocks;
        horn.speed = horn.wantedSpeed;
        drum.speed = drum.wantedSpeed;
    }

    if (horn.wantedSpeed == 0.0f)
    {
        constexpr float margin = 0.1f / directions;
        const float pull = isStarting ? 1.0f : std::min (0.1f, float (frames) * inverseSampleRate);
        const bool isPast = horn.position > hornRest + margin && ! isStarting;
        horn.position = lerp (horn.position, isPast ? 1.0f + margin : hornRest, pull);
        drum.position = lerp (drum.position, drumRest, pull);
    }
}

void RotarySpeaker::turnRotors()
{
    const float direction = horn.turn() * directions, hornLevel = 0.333f * balance;
    const Stereo facing { getDirectivity (direction), getDirectivity (direction + 5.0f) };
    hornGain.steer ((1.5f * facing + 0.2f) * hornLevel, tickLength);

    const Stereo distances = Stereo { 1.0f, 1.25f } * (1.0f + 0.0004f * sampleRate)
                             + facing * (0.00136f * sampleRate * valueOf (chorusSlot));

    for (const int channel : { 0, 1 })
        microphones[channel].steer (distances[channel], 1.0f / tickLength);

    balance = lerp (balance, valueOf (balanceSlot), 0.01f);
    crosstalk = valueOf (crosstalkSlot) * hornLevel;
    direct = valueOf (directSlot) * hornLevel;

    const float angle = drum.turn();
    wantedDrumGain =
        Stereo { getDrumOpening (angle + 0.25f), getDrumOpening (angle) } * (0.7f * (1.0f - balance)) + 0.05f;
}

inline float RotarySpeaker::overdrive (float x)
{
    return x + driveFilter.lowPass (cubicClip (driveGain.next() * x) - x) * driveMix.next();
}

inline float RotarySpeaker::voiceCabinet (float x)
{
    if (isModelB)
        return x;

    cabinet.process (-x, cabinetTuning, 1.0f);
    return cabinet.low + bassLift.lowPass (cabinet.low);
}

inline float RotarySpeaker::voiceHorn (float x)
{
    if (isModelB)
    {
        const float previous = hornInput.state;
        return lattice.processSample (hornInput.lowPass (x) + previous);
    }

    hornResonance.process (-x, crossoverTuning, hornDamping);
    return hornResonance.band;
}

inline Stereo RotarySpeaker::pickUp (float hornSample, float drumSample)
{
    line.write (hornSample);
    const Stereo heard { line.read (microphones[0].next()), line.read (microphones[1].next()) };
    return (heard + hornSample * direct) * hornGain.next() + drumGain.lowPass (wantedDrumGain) * drumSample
           + crosstalk * swapped (heard);
}

void RotarySpeaker::render (Block block)
{
    if (block.controlPeriod > 0)
        startAndPark (block.controlPeriod);

    block.transform (
        [&] (Stereo x)
        {
            if (clock.tick())
                turnRotors();

            const float high =
                crossover.process (voiceCabinet (overdrive (2.0f * sum (x))), 0.33f * crossoverTuning, 1.0f);
            return lerp (x, narrowed (pickUp (voiceHorn (high), crossover.low), narrowing.next()), mix.next());
        });
}
} // namespace Belvik::Qz4M
