/*
 * Holds changes of size and density back until a fade has hidden the old sound, then reshapes the
 * chains.
 */
#include "synthfx/reverb/StereoReverbTail.h"

namespace Belvik::Qz4M
{
namespace
{
constexpr AllpassChains::Lengths lengths {
    Quad { 487, 509, 659, 739 },     Quad { 719, 761, 971, 1093 },    Quad { 1069, 1123, 1433, 1613 },
    Quad { 1567, 1657, 2113, 2381 }, Quad { 2309, 2447, 3119, 3511 }, Quad { 3407, 3607, 4603, 5179 },
};
} // namespace

StereoReverbTail::StereoReverbTail() : lines (lengths, { 0.7f, 0.6f, 0.5f, 0.4f, 0.3f, 0.2f }) {}

void StereoReverbTail::setSampleRate (float rate)
{
    rate = std::max (rate, lowestNetworkRate);
    lines.prepare (rate);
    fade.prepare (rate);
    decay.clear();
}

void StereoReverbTail::clear()
{
    lines.clear();
    decay.clear();
}

void StereoReverbTail::setRoom (float newSize, float newDensity)
{
    // Writing the same values again must not cause a gap in the sound.
    if (newSize != size || newDensity != density)
        fade.request();

    // Stored at once but not yet heard: several changes during one fade-out end in a single
    // reshaping with the latest pair.
    size = newSize;
    density = newDensity;
}

void StereoReverbTail::settle()
{
    fade.finish();
    lines.setShape (size, density);
}

void StereoReverbTail::endControlPeriod()
{
    if (fade.endControlPeriod())
        lines.setShape (size, density);
}
} // namespace Belvik::Qz4M
