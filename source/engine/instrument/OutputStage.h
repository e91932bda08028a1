#pragma once

#include "engine/dsp/Smoother.h"

namespace Vto
{
/** Where a sound is cut, it goes on from its last sample and decays, while what follows fades in. */
class Declick
{
public:
    void holdLastSample();
    bool isSilent() const { return last[0] == 0 && last[1] == 0; }
    /** At the end of every block, rendered or not. */
    void process (float** out, int frames);

private:
    float decaying[2] {}, last[2] {};
    float muting = 0; // the share of the rendered sound that is not heard yet
};

/** The end of the instrument's signal path: dry/wet, last fade, level and pan, and the de-click of interruptions. */
struct OutputStage
{
    float level = 1, leftPan = 1, rightPan = 1;
    bool wetIsAdded = false; // the wet signal joins the whole dry one instead of replacing it
    Smoother left, right, wet;
    LinearRamp fade;
    Declick declick;

    OutputStage();
    void start (float rate);
    /** Takes the smoothing time for this rate and jumps to the present values. */
    void settle (float rate);
    void setPan (float pan);
    void startFadeOut (int frames);
    void controlTick();

    /** The dry signal is null for a synthesizer. */
    void process (float** dry, float** out, int frames, bool fading);

    /** Neither was a sound heard at last, nor was there one that an edit could let through. */
    bool isSilent() const { return ! hasInput && declick.isSilent(); }

private:
    void mixDry (float** dry, float** out, int frames, bool added);

    bool hasInput = false;
};

/** Multiplies the samples by a gain that may be on its way; whoever owns it lets it settle at the control tick. */
void applyGain (Smoother& gain, float* samples, int frames);
} // namespace Vto
