#pragma once

// The sections around the network of the animated reverb.

#include "synthfx/dsp/CrossfadeDelay.h"
#include "synthfx/dsp/Filters.h"
#include "synthfx/dsp/Generators.h"
#include "synthfx/pitch/PitchShifter.h"

namespace Belvik::Qz4M::animated
{
/** Blends the input with two shifted copies: with rising depth the first takes over, and then the second. */
class PitchSection
{
public:
    PitchSection (qvDSP_Parent* owner, HostContext* context) : voices { { { owner, context }, { owner, context } } } {}

    void prepare (HostContext* context, float rate, int blockSize);
    /** 0 is the shifters' reverb mode; their list follows. */
    void setAlgorithm (int index);
    void setPitch (int mode, float depth);
    void beginControlPeriod (float controlStep, int frames);
    void process (Stereo* frames, int count);

private:
    struct Voice
    {
        Voice (qvDSP_Parent* owner, HostContext* context) : shifter (owner, context) {}

        void set (float newSemitones, float level, float brightness = 1.0f);

        PitchShifter shifter;
        SmoothedBiquad lowPass;
        OnePole<float> cutoff;
        float cutoffTarget = 0.0f, semitones = 0.0f;
        Glide gain;
    };

    void glideCutoff (Voice&) const;

    std::array<Voice, 2> voices;
    std::array<std::vector<float>, 4> copies;
    ControlClock clock;
    Glide dry;
    float sampleRate = 0.0f;
};

/** A stereo or ping-pong delay. */
struct Echo
{
    struct Output
    {
        Stereo dry, wet;
    };

    /** With `repeatsInPairs` a ping-pong loses level only on its way back to the left. */
    Output process (Stereo x, bool repeatsInPairs = false)
    {
        const Stereo heard = line.read();
        const float gain = feedback.next();
        const Stereo straight = x + gain * heard;
        const Stereo crossed { x[0] + gain * heard[1], repeatsInPairs ? heard[0] : gain * heard[0] };
        const float share = presence.next(), crossing = cross.next();
        line.write (share * ((1.0f - crossing) * straight + crossing * crossed));
        return { (1.0f - share) * x + share * (x * dry.next()), share * (heard * wet.next()) };
    }

    CrossfadeDelay<Stereo> line;
    Glide feedback, dry, wet, cross;
    LinearRamp presence { 1.0f }; ///< at 0 the echo is out, and may take another place
};

/** Two shelves, a high-pass and a low-pass. */
class ToneSection
{
public:
    void prepare (float rate);
    void beginControlPeriod (float controlStep, int frames);

    Stereo process (Stereo x)
    {
        x = processSeries (shelves, x);
        Stereo y = highPass.processFixed (x);

        if (highPassFade < 1.0f)
            y = lerp (oldHighPass.processFixed (x), y, highPassFade = std::min (highPassFade + fadeStep, 1.0f));

        return lowPass.processSmoothed (y);
    }

    Glide lowAmplitude, highAmplitude, lowPassCutoff; ///< only their targets are for the owner
    float highPassCutoff = 0.0f;

private:
    void design (bool reset);

    std::array<SmoothedBiquad, 2> shelves;
    SmoothedBiquad highPass, oldHighPass;
    OnePoleFilter lowPass;
    float sampleRate = 0.0f, designedHighPass = 0.0f, highPassFade = 1.0f, fadeStep = 0.0f;
};

/** Plays a plain and a coloured copy of the reverb against each other, each under a rhythmic shape. */
class Animation
{
public:
    void prepare (float rate);
    void setMode (int mode, bool isInverted);
    void setColour (int index, bool reset, float rate);
    void setSmoothing (float coefficient) { shapeGains.coefficient = coefficient; }
    void setDepth (float newDepth, float balance);
    Stereo process (Stereo x);

    double phase = 0.0, increment = 0.0;
    Glide plainGain, colouredGain;

private:
    std::array<SmoothedBiquad, 3> colour;
    OnePole<Stereo> shapeGains; ///< of the plain and of the coloured copy
    int plainShape = 0, colouredShape = 1;
    float depth = 0.0f;
};

/** Finds the onsets of the input: moments in which a quick envelope runs ahead of a slow one. */
class TriggerDetector
{
public:
    void prepare (float rate);
    /** True when the block holds an onset. */
    bool process (Block block, float threshold);

    /** For displays, which make them fall back by reading them. */
    float readStrength();
    float readTrigger();

private:
    OnePole<float> highPass, fast, slow;
    Follower level;
    float highestRatio = 0.0f;
    int readsToGo = 0;
};
} // namespace Belvik::Qz4M::animated
