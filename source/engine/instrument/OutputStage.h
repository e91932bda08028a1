#pragma once

#include "engine/plugins/Smoother.h"

namespace Vto
{
/** The end of the instrument's signal path: dry/wet, last fade, level and pan, and the de-click after a preset change.
 */
struct OutputStage
{
    float level = 1, leftPan = 1, rightPan = 1;
    bool wetIsAdded = false; // the wet signal joins the whole dry one instead of replacing it
    Smoother left, right, wet;
    LinearRamp fade;

    OutputStage();
    void start (float rate);
    /** Takes the smoothing time for this rate and jumps to the present values. */
    void settle (float rate);
    void setPan (float pan);
    void startFadeOut (int frames);
    void controlTick();

    /** The dry signal is null for a synthesizer. */
    void process (float** dry, float** out, int frames, bool fading);

    /** The next blocks go on from the last sample and decay. */
    void holdLastSample();
    /** At the start of every block. */
    void addDecay (float** out, int frames);
    /** At the end of every rendered block. */
    void keepLastSample (float** out, int frames);

private:
    void mixDry (float** dry, float** out, int frames, bool added);

    float decaying[2] {}, last[2] {};
};

/** Multiplies the samples by a gain that may be on its way; whoever owns it lets it settle at the control tick. */
void applyGain (Smoother& gain, float* samples, int frames);
} // namespace Vto
