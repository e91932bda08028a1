#include "engine/plugins/Bypass.h"

#include <algorithm>
#include <utility>

namespace Vto
{
namespace
{
float smooth (float x)
{
    x = std::clamp (x, 0.0f, 1.0f);
    return x * x * (3 - 2 * x);
}
} // namespace

bool Bypass::follow (int64_t frame, int fadeFrames)
{
    auto const before = std::exchange (followed, switches);
    int toGo = framesToGo (frame);

    if (isOn (before) != isOn (followed))
        toGo = fadeFrames - toGo;

    length = fadeFrames;
    end = frame + std::clamp (toGo, 0, length);

    bool const wasComplete = isComplete();
    state = end > frame ? State::fading : isOn (followed) ? State::complete : State::over;
    return isComplete() != wasComplete || (length == 0 && followed - before > 1);
}

int Bypass::getRunningFrames (int64_t frame, int frames) const
{
    return isOn (followed) ? std::min (framesToGo (frame), frames) : frames;
}

float Bypass::inputGainAt (int64_t frame) const { return smooth (2 * presenceAt (frame)); }
float Bypass::heardAt (int64_t frame) const { return smooth (2 * presenceAt (frame) - 1); }

int Bypass::framesToGo (int64_t frame) const { return (int) std::clamp<int64_t> (end - frame, 0, length); }

float Bypass::presenceAt (int64_t frame) const
{
    float const toGo = length > 0 ? (float) framesToGo (frame) / (float) length : 0;
    return isOn (followed) ? toGo : 1 - toGo;
}

} // namespace Vto
