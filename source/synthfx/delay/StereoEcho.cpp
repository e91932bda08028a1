/*
 * Works out the two tap delays of a stereo echo and runs the crossfade to new ones. `beginBlock`
 * starts a fade that `setTaps` requested and gives the registered glides its pace;
 * `snapFadeGlides` puts them on their targets. `reset` must size the line before `setTaps`, which
 * clamps to that size.
 */
#include "synthfx/delay/StereoEcho.h"

#include <utility>

namespace Belvik::Qz4M
{
StereoEcho::Taps StereoEcho::Taps::fromRatio (float time, float ratio)
{
    constexpr float stretch = 1.010101f; // makes up for the detent in the middle
    // For a time of 1000, a ratio of 0.25 becomes about 0.2525: left is 752 frames, right stays at
    // 1000.
    const float balance = ratio < 0.495f ? ratio * stretch : (ratio >= 0.505f ? 1.0f - (1.0f - ratio) * stretch : 0.5f);
    return { int (std::min (balance + 0.5f, 1.0f) * time), int (std::min (1.5f - balance, 1.0f) * time) };
}

StereoEcho::StereoEcho (qvDSP_Parent* parent, HostContext* hostContext, float secondsOfLine)
    : StereoEffect (parent, hostContext), lineSeconds (secondsOfLine)
{
    addGlides (fadeIn);
}

void StereoEcho::reset()
{
    line.resize (int (lineSeconds * sampleRate));
    tailLength = line.size();
    clearRequested = false;
}

void StereoEcho::settle()
{
    taps.snap();
    snapFadeGlides();
    fadeIn.current = 0.0f;
}

void StereoEcho::setTaps (Taps wanted)
{
    for (int* delay : { &wanted.left, &wanted.right })
        *delay = std::max (1, std::min (*delay, line.size()));

    taps.set (wanted);
}

bool StereoEcho::beginBlock (Block block)
{
    if (std::exchange (clearRequested, false))
        line.clear();

    const bool isFading = taps.begin (controlStep, block);

    if (isFading && block.controlPeriod > 0)
        for (auto* glide : fadeGlides)
            glide->begin (taps.getGlideStep(), block.controlPeriod);

    return isFading;
}

void StereoEcho::snapFadeGlides()
{
    for (auto* glide : fadeGlides)
        glide->snap();
}
} // namespace Belvik::Qz4M
