#include "synthfx/delay/GrainCloud.h"

#include "synthfx/dsp/Generators.h"

namespace Belvik::Qz4M
{
namespace
{
enum Direction
{
    forwards,
    reverse,
    alternating,
    atRandom
};

const auto grainRate = hertzRange (1.0f, 100.0f);
const qvParameterTypeSquared overlap { "%.1f", "%", 0.0f, 800.0f };
const qvParameterTypeString directions { "Forwards|Reverse|Alternating|Random" };
const qvParameterTypeFloat semitones { "%+.2f", "semi", -12.0f, 12.0f };
const qvParameterTypeSquared finePercent { "%.1f", "%", 0.0f, 100.0f };
const qvParameterTypeString scaleNames { "Off|1 semi|2 semi|Major|Minor|Fifths|Octaves" };
const qvParameterTypeSquared longDelay { "%.0f", "ms", 0.0f, 4000.0f };
const qvParameterTypeSquared shortDelay { "%.0f", "ms", 0.0f, 2000.0f };

constexpr float mostFeedback = 0.99f;

/** What the semitones from -12 to 12 become. */
constexpr int8_t scales[][25] {
    { -12, -11, -10, -9, -8, -7, -6, -5, -4, -3, -2, -1, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12 },
    { -12, -10, -10, -8, -8, -6, -6, -4, -4, -2, -2, 0, 0, 0, 2, 2, 4, 4, 6, 6, 8, 8, 10, 10, 12 },
    { -12, -12, -10, -10, -8, -7, -7, -5, -5, -3, -3, -1, 0, 0, 2, 2, 4, 5, 5, 7, 7, 9, 9, 11, 12 },
    { -12, -10, -10, -9, -9, -7, -5, -5, -4, -4, -2, -2, 0, 0, 2, 3, 3, 5, 7, 7, 8, 8, 10, 10, 12 },
    { -12, -12, -12, -12, -5, -5, -5, -5, -5, 0, 0, 0, 0, 0, 0, 0, 7, 7, 7, 7, 7, 12, 12, 12, 12 },
    { -12, -12, -12, -12, -12, -12, -12, -12, 0, 0, 0, 0, 0, 0, 0, 0, 0, 12, 12, 12, 12, 12, 12, 12, 12 },
};
} // namespace

/** Reads twice per frame, which takes the edge off the aliasing of a raised pitch. */
inline Stereo GrainCloud::Grain::next (const LongRing<Stereo>& history)
{
    if ((envelope += envelopeStep) > 1.0f)
    {
        envelope = 1.0f;
        envelopeStep = releaseStep;
    }

    const Stereo x = history.read (delay) + history.read (delay + halfStep);
    delay += 1.0 + 2.0 * halfStep;

    if (delay >= history.size())
        delay -= history.size();

    return x * gains * (0.5f * getLevel());
}

GrainCloud::GrainCloud (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { rateSyncSlot, "RateSync", "Sync", &types::onOff, 0.0f },
        { rateSlot, "Rate", "Rate", &grainRate, 0.5f },
        { lengthSlot, "Length", "Length", &overlap, 0.5f },
        { attackSlot, "Attack", "Attack", &types::percent, 0.5f },
        { directionSlot, "Direction", "Direction", &directions, 0.0f },
        { probabilitySlot, "Probability", "Probability", &types::percent, 1.0f },
        { randomPanSlot, "RandomPan", "Random Pan", &types::percent, 0.0f },
        { pitchSlot, "Pitch", "Pitch", &semitones, 0.5f },
        { randomPitchSlot, "RandomPitch", "Random Pitch", &finePercent, 0.0f },
        { quantizeSlot, "PitchQuantize", "Pitch Quantize", &scaleNames, 0.0f },
        { delaySyncSlot, "DelaySync", "Sync", &types::onOff, 0.0f },
        { delaySlot, "Delay", "Delay", &longDelay, 0.0f },
        { randomDelaySlot, "RandomDelay", "Random Delay", &shortDelay, 0.0f },
        { alternatingDelaySlot, "AltDelay", "Alternating Delay", &shortDelay, 0.0f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.0f },
        { feedbackDelaySlot, "FeedbackDelay", "Feedback Delay", &longDelay, 0.0f },
        { lowCutSlot, "LowCut", "Low Cut", &types::lowCut, 0.0f },
        { highCutSlot, "HighCut", "High Cut", &types::highCut, 1.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addGlides (dry, wet);
}

void GrainCloud::reset()
{
    history.resize (int (16.0f * sampleRate));
    feedbackLine.resize (int (0.001f * longDelay.toDisplayValue (1.0f) * sampleRate) + 2);
    tailLength = history.size();
    clear (filter, fedBack, nextGrain, alternation);
    feedbackDelay = feedbackLine.size(); // an empty line needs no gap
    rest (0);
}

void GrainCloud::rest (int)
{
    phase = 0.0f;

    for (auto& grain : grains)
        clear (grain);
}

void GrainCloud::apply (int, float)
{
    const float periods = 0.01f * displayOf (lengthSlot);
    grainsPerFrame = displayOf (rateSlot) / sampleRate;
    grainLength = std::max (2.0f, periods / grainsPerFrame);
    glideTo (feedback, -mostFeedback * valueOf (feedbackSlot) * 2.0f / std::max (periods, 2.0f));

    // Wide open, the high cut turns into a slight lift that makes up for the double read.
    tune (filter.highCut.coefficient,
          lerp (cutoffOf (highCutSlot), 1.33f, std::max (0.0f, 5.0f * (valueOf (highCutSlot) - 0.8f))));
    tune (filter.lowCut.coefficient, valueOf (lowCutSlot) > 0.01f ? cutoffOf (lowCutSlot) : 10.0f / sampleRate,
          Scale::lowCut);
    dry.target = dryLaw (valueOf (mixSlot));
    wet.target = wetLaw (valueOf (mixSlot));
}

/** A longer delay leaves a gap in the feedback, so that nothing is fed back twice. */
void GrainCloud::moveFeedbackPoint()
{
    const int wanted = int (framesOf (feedbackDelaySlot)) + 1;

    for (; feedbackDelay < wanted; ++feedbackDelay)
        feedbackLine.write (Stereo {});

    feedbackDelay = wanted;
}

void GrainCloud::schedule()
{
    phase += 1.0f;
    alternation = ! alternation;

    if (1.0001f * valueOf (probabilitySlot) > randomUnipolar() && ! grains[nextGrain].isPlaying())
    {
        startGrain (grains[nextGrain]);
        nextGrain = (nextGrain + 1) % int (std::size (grains));
    }
}

/** Negative in reverse. */
float GrainCloud::pickSpeed() const
{
    float pitch = 12.0f * lerp (bipolar (valueOf (pitchSlot)), randomBipolar(), square (valueOf (randomPitchSlot)));

    if (const int scale = indexOf (quantizeSlot); scale > 0)
        pitch = scales[scale - 1][int (pitch + 12.5f)];

    const int direction = indexOf (directionSlot);
    const bool runsForwards = direction == forwards || (direction == alternating && alternation)
                              || (direction == atRandom && randomUnipolar() >= 0.5f);
    return std::exp2 (pitch / 12.0f) * (runsForwards ? 1.0f : -1.0f);
}

void GrainCloud::startGrain (Grain& grain) const
{
    const float attack = std::clamp (smoothStep (valueOf (attackSlot)) * grainLength, 1.0f, grainLength - 1.0f);
    grain.envelope = grain.envelopeStep = 1.0f / attack;
    grain.releaseStep = -1.0f / std::max (1.0f, std::floor (grainLength - attack));

    const float speed = pickSpeed();
    const float delay = framesOf (delaySlot) + 1.0f + randomUnipolar() * framesOf (randomDelaySlot)
                        + (alternation ? 0.0f : framesOf (alternatingDelaySlot));

    // A fast grain starts further back, so that it never overtakes the input.
    const float headStart = grainLength * std::max (0.0f, speed - 1.0f);
    grain.delay = (int (delay) + int (headStart)) % history.size();
    grain.halfStep = -0.5 * speed;
    grain.gains = balanceLaw (0.5f - 0.5f * valueOf (randomPanSlot) * randomBipolar());
}

void GrainCloud::render (Block block)
{
    moveFeedbackPoint();

    block.transform (
        [this] (Stereo x)
        {
            feedbackLine.write (fedBack);
            history.write (x + feedbackLine.at (feedbackDelay));

            if ((phase -= grainsPerFrame) < 0.0f)
                schedule();

            Stereo cloud {};
            float level = 0.0f;

            for (auto& grain : grains)
            {
                if (grain.isPlaying())
                {
                    cloud += grain.next (history);
                    level += grain.getLevel();
                }
            }

            cloud = filter.process (cloud);

            // With a short or a long attack the level swells where grains overlap, and the loop would run away.
            const float amount = feedback.next();
            fedBack = cloud * (amount / std::max (1.0f, -amount * level / mostFeedback));
            return x * dry.next() + cloud * wet.next();
        });
}
} // namespace Belvik::Qz4M
