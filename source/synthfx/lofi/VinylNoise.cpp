#include "synthfx/lofi/VinylNoise.h"

namespace Belvik::Qz4M
{
namespace
{
bool isEndless (float v) { return v > 0.99f; }

const qvParameterTypeExpWithWord releaseTime { "s", nullptr, 0.01f, 10.0f, "Inf", isEndless };

constexpr float presenceHertz = 2500.0f;
} // namespace

VinylNoise::VinylNoise (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { depthSlot, "NoiseDepth", "Vinyl Depth", &types::percent, 0.0f },
        { varySlot, "NoiseVary", "Vinyl Vary", &types::percent, 0.0f },
        { crackleSlot, "NoiseCrackleVol", "Vinyl Crackles", &types::dB0, 0.5f },
        { clickSlot, "NoiseClickVol", "Vinyl Clicks", &types::dB0, 0.5f },
        { rateSlot, "NoiseCrackleRate", "Vinyl Rates", &types::percent, 0.7f },
        { popSlot, "NoisePopsVol", "Vinyl Pops", &types::dB0, 0.5f },
        { rumbleSlot, "NoiseRumbleVol", "Vinyl Rumble", &types::dB0, 0.5f },
        { hissSlot, "NoiseWhiteNoise", "Vinyl Noise", &types::dB0, 0.5f },
        { toneSlot, "NoiseTone", "Vinyl Tone", &types::biPercent, 0.5f },
        { stereoSlot, "NoiseStereo", "Vinyl Stereo", &types::percent, 1.0f },
        { humSlot, "NoiseHumVol", "Vinyl Hum", &types::dB0, 0.5f },
        { envelopeSlot, "NoiseEnvFollow", "Vinyl Env", &types::biPercent, 0.7f },
        { releaseSlot, "NoiseRelease", "Vinyl Release", &releaseTime, 0.8f },
        { depthOffsetSlot, "NoiseDepthOffset", "Vinyl Depth Offset", &types::percent, 1.0f },
    };

    setParameterTable (table, depthOffsetSlot);
}

bool VinylNoise::handleMessage (uint32_t code, void*, int64_t)
{
    if (code != raiseGate && code != raiseGateFurther)
        return false;

    gate.thresholdScale.state = code == raiseGate ? 20.0f : 50.0f;
    return true;
}

void VinylNoise::reset()
{
    framesPerSlowFrame = ReducedRate (sampleRate).factor;
    noiseLevel = std::sqrt (float (framesPerSlowFrame));
    gate = { { cutoffAt (50.0f) }, { cutoffAt (0.5f), 10.0f }, { timeCoefficient (1.0f / 29.964104f, sampleRate) } };
    pops = { { 32.0f / sampleRate }, int (dice.nextUnipolar() * sampleRate) };
    clear (clicks, humPhase);
    depthClock = { int (0.2f * sampleRate) };
    densityClock = { int (0.35f * sampleRate) };
    crackleLine.resize (int (0.09f * sampleRate));

    clickResonance.setPeaking (true, presenceHertz, 2.0f, 2.0f, 1.0f, sampleRate);
    presence.setPeaking (true, presenceHertz, decibelsToGain (7.0f), 0.15f, 1.0f, sampleRate);
    setTone (true, valueOf (toneSlot));

    SmoothedBiquad crackleFilter;
    crackleFilter.setLowPass (true, 500.0f, 0.7f, 1.0f, sampleRate);
    sourceFilters.setLowPass (true, 70.0f, 0.7f, 1.0f, sampleRate);
    sourceFilters.copyRightSide (crackleFilter);

    hissFilter = { cutoffAt (8000.0f) };
    surfaceFilter = { cutoffAt (presenceHertz) };
    depth = { timeCoefficient (1.0f / 4.801f, sampleRate) };
    rumbleLowCut = { cutoffAt (20.0f) };
    humLowCut = { cutoffAt (400.0f) };
}

void VinylNoise::apply (int slot, float v)
{
    levels[slot] = v * v;

    switch (slot)
    {
        case depthSlot:
        case depthOffsetSlot:
            setDepth = valueOf (depthSlot) * valueOf (depthOffsetSlot);
            wantedDepth = square (setDepth);
            depthWasWritten = true;
            break;
        case envelopeSlot: following = std::copysign (wetLaw (std::abs (bipolar (v))), bipolar (v)); break;
        case releaseSlot:
            release = isEndless (v) ? 1.0f : std::exp (-std::exp (5.44f - 6.9077f * v) / sampleRate);
            break;
    }
}

void VinylNoise::settle()
{
    depth.state = wantedDepth;
    baseLevel = 0.25f * wantedDepth;
}

void VinylNoise::setTone (bool reset, float tone)
{
    const float tilt = bipolar (tone), trim = decibelsToGain (-6.0f * std::abs (tilt));
    highShelf.setHighShelf (reset, 1500.0f, decibelsToGain (12.0f * std::max (tilt, 0.0f)), 0.2f, trim, sampleRate);
    lowShelf.setLowShelf (reset, 1500.0f, decibelsToGain (12.0f * std::max (-tilt, 0.0f)), 0.2f, trim, sampleRate);
}

inline void VinylNoise::wander()
{
    const auto draw = [this] (float value, float reach)
    { return std::min (1.0f, dice.vary (value, reach * valueOf (varySlot))); };

    if (depthClock.tick())
    {
        wantedDepth = lerp (wantedDepth, square (draw (setDepth, 0.3f)), 0.5f);
        setTone (false, draw (valueOf (toneSlot), 0.05f));
    }

    if (densityClock.tick())
    {
        density = draw (valueOf (rateSlot), 0.6f);
        longestClickGap = std::exp (1.69f - 4.69f * density) * sampleRate;
    }

    depth.lowPass (wantedDepth);
}

/** Works the gate; answers the gain with which the noise follows the input or ducks under it. */
inline float VinylNoise::followInput (Stereo x)
{
    const float level = gate.envelope.follow (gate.inputLowCut.highPass (3.0f * std::abs (x[0]) + std::abs (x[1])));
    gate.isOpen = level > gate.thresholdScale.lowPass (1.0f) * (gate.isOpen ? 0.004f : 0.008f);
    gate.opening = gate.isOpen ? 1.0f : gate.opening * release;

    if (gate.isOpen && baseLevel < 0.2f * depth.state)
        baseLevel = 0.4f * depth.state;

    return 1.0f + following * (std::min (level, 1.0f) - (following > 0.0f ? 1.0f : 0.0f));
}

/** Three times in four another pop follows, shortly before the next regular one. */
void VinylNoise::kickPop (float chance, float amount)
{
    pops.pulse.state += (chance - 0.5f) * 1.2f * levelOf (popSlot) * amount;
    const float timing = dice.nextUnipolar();
    pops.secondAt = timing > 0.75f ? -1 : int (sampleRate * 0.04f * timing + 0.02f);
    pops.isMuffled = pops.secondAt % 2 != 0;
}

inline float VinylNoise::nextPop (float chance, float amount)
{
    if (isCrackling() && pops.countdown-- <= 0)
    {
        pops.countdown = int ((chance + 0.8f) * sampleRate * (0.8f - 0.5f * density));
        kickPop (chance, amount);
    }
    else if (isCrackling() && pops.countdown == pops.secondAt)
    {
        kickPop (chance, amount);
    }

    return pops.pulse.lowPass (0.0f);
}

/** Single samples of a dull noise; its own echo makes the sides differ. */
inline Stereo VinylNoise::nextCrackle (float chance, float source)
{
    crackleLine.write (source);
    const float probability = (0.003f + 0.097f * density) / float (framesPerSlowFrame);

    if (! isCrackling() || chance >= probability)
        return Stereo {};

    return fromMidSide (crackleLine.at (crackleLine.size() - 1), crackleLine.at (0))
           * (2.0f * levelOf (crackleSlot) * chance / probability * float (framesPerSlowFrame));
}

void VinylNoise::startClick (float chance, float amount)
{
    const float spread = density < 0.01f ? 0.0f : 0.22f;
    surfaceFilter.coefficient = cutoffAt ((1.0f - spread * (1.0f - chance)) * presenceHertz);
    clickResonance.setPeaking (true, 500.0f + 3000.0f * chance, 2.0f, 2.0f, 1.0f, sampleRate);
    baseLevel = lerp (baseLevel, 0.4f * amount * chance, 0.33f);

    const float size = (1.0f - 0.6f * density) * 2.5f * levelOf (clickSlot) * amount * chance * chance;
    clicks.level = size * square (Stereo { dice.nextUnipolar(), dice.nextUnipolar() });
    clicks.hold = framesPerSlowFrame * (1 + int (size * size));
    clicks.countdown = int (square (square (chance)) * longestClickGap);
}

inline Stereo VinylNoise::nextClick (float chance, float amount)
{
    if (isCrackling() && clicks.countdown-- <= 0)
        startClick (chance, amount);

    const Stereo pulse = clicks.hold > 0 ? clicks.level : Stereo {};
    clicks.hold = std::max (clicks.hold - 1, 0);
    return clickResonance.processFixed (pulse);
}

inline float VinylNoise::nextHum (float amount)
{
    const float triangle = 1.0f - 4.0f * std::abs (humPhase - 0.5f);
    humPhase += 60.0f * inverseSampleRate;
    humPhase -= humPhase > 1.0f ? 1.0f : 0.0f;
    return humLowCut.highPass (triangle) * (0.4f + 0.6f * baseLevel) * amount * 1.2f * levelOf (humSlot);
}

/** One draw decides on pop, crackle and click together, so a big click is followed by a long pause. */
[[gnu::always_inline]] inline Stereo VinylNoise::nextNoise (float amount)
{
    float draws[drawCount];
    random.fillBipolar (draws, drawCount);

    const float chance = 0.5f + 0.5f * draws[eventDraw], pop = nextPop (chance, amount);
    const float muffledPop = pops.isMuffled ? 0.25f * pop : 0.0f;
    const Stereo sources = sourceFilters.processFixed (
        (Stereo { draws[rumbleDraw], draws[crackleDraw] } * noiseLevel + muffledPop) * baseLevel);
    const float rumble = rumbleLowCut.highPass (sources[0] * 8.0f * levelOf (rumbleSlot));
    const Stereo crackle = nextCrackle (chance, sources[1]);
    const Stereo hiss = Stereo { draws[leftHissDraw], draws[rightHissDraw] }
                        * (baseLevel * amount * 0.015f * levelOf (hissSlot) * noiseLevel);
    const Stereo click = nextClick (chance, amount) * (0.5f + 0.5f * draws[clickDraw]);

    const Stereo surface = surfaceFilter.lowPass (
        presence.processFixed (hissFilter.lowPass (hiss + crackle) + click + (pops.isMuffled ? 0.0f : pop)));
    return highShelf.process (lowShelf.process (surface + (rumble + nextHum (amount))));
}

void VinylNoise::render (Block block)
{
    if (block.controlPeriod > 0)
    {
        // A turn of the depth knob is answered with a click at once.
        if ((isCrackling() && depthWasWritten) || float (clicks.countdown) > longestClickGap)
            clear (clicks.countdown, depthWasWritten);

        baseLevel = std::min (baseLevel, 0.4f * depth.state);
    }

    const float width = valueOf (stereoSlot);

    block.transform (
        [&] (Stereo x)
        {
            wander();
            const float gain = followInput (x);
            const Stereo noise = nextNoise (depth.state * gate.opening);
            return x + fromMidSide (mid (noise), side (noise) * width) * (2.0f * gain);
        });
}
} // namespace Belvik::Qz4M
