#include "engine/instrument/OutputStage.h"

#include "engine/dsp/Frames.h"
#include "engine/dsp/Values.h"

#include <cmath>

namespace Vto
{
namespace
{
constexpr float smoothingMs = 20;
constexpr float decayPerFrame = 0.98f;
constexpr float inaudible = 1e-4f;
} // namespace

void applyGain (Smoother& gain, float* samples, int frames)
{
    if (gain.settled && gain.target == 1)
        return;

    Smoother now = gain; // a local copy stays in registers

    if (now.settled)
        for (int i = 0; i < frames; ++i)
            samples[i] *= now.target;
    else
        for (int i = 0; i < frames; ++i)
            samples[i] *= now.next();

    gain = now;
}

OutputStage::OutputStage()
{
    wet.snap (1);
    fade.start (1, 0);
}

void OutputStage::start (float rate)
{
    declick = {};
    hasInput = false;
    settle (rate);
}

void OutputStage::settle (float rate)
{
    for (auto* smoother : { &left, &right, &wet })
        smoother->setTime (smoothingMs, rate);

    left.snap (level * leftPan);
    right.snap (level * rightPan);
    wet.snap();
}

void OutputStage::setPan (float pan)
{
    float const centre = sineOfQuarters<1> (0.5f);
    leftPan = sineOfQuarters<1> (1 - pan) / centre;
    rightPan = sineOfQuarters<1> (pan) / centre;
}

void OutputStage::startFadeOut (int frames)
{
    fade.start (1, 0);
    fade.start (0, frames);
}

void OutputStage::controlTick()
{
    for (auto* smoother : { &left, &right, &wet })
        smoother->endBlock();
}

void OutputStage::process (float** dry, float** out, int frames, bool fading)
{
    hasInput = dry != nullptr && (dry[0][frames - 1] != 0 || dry[1][frames - 1] != 0);

    if (dry != nullptr)
        mixDry (dry, out, frames, wetIsAdded && ! fading);

    if (fading)
        forEachFrame (out, out, 0, frames, [this] (Stereo x) { return x * fade.next(); });

    left.setTarget (level * leftPan);
    right.setTarget (level * rightPan);
    applyGain (left, out[0], frames);
    applyGain (right, out[1], frames);
}

void OutputStage::mixDry (float** dry, float** out, int frames, bool added)
{
    if (! added && wet.settled && wet.target == 1)
        return;

    for (int i = 0; i < frames; ++i)
    {
        float const amount = wet.next();

        for (int c = 0; c < 2; ++c)
            out[c][i] = added ? dry[c][i] + out[c][i] * amount : mix (dry[c][i], out[c][i], amount);
    }
}

void Declick::holdLastSample()
{
    for (int c = 0; c < 2; ++c)
        decaying[c] = std::isfinite (last[c]) && std::abs (last[c]) >= inaudible ? last[c] : 0;

    muting = 1;
}

void Declick::process (float** out, int frames)
{
    for (int i = 0; i < frames && muting >= inaudible; ++i, muting *= decayPerFrame)
        for (int c = 0; c < 2; ++c)
            out[c][i] = mix (out[c][i], decaying[c], muting);

    for (int c = 0; c < 2 && frames > 0; ++c)
        last[c] = out[c][frames - 1];
}
} // namespace Vto
