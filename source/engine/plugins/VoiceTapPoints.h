// The last piece that went through a voice, for other voices to read later in the same pass.
#pragma once

#include "engine/framework/Finite.h"
#include "engine/plugins/Plugin.h"

namespace Vto
{

struct VoiceTapPoints
{
    struct Tap
    {
        std::vector<float> left, right;
    };

    VoiceTapPoints (int frames, size_t count)
        : taps (count, Tap { std::vector<float> ((size_t) frames), std::vector<float> ((size_t) frames) })
    {
    }

    virtual ~VoiceTapPoints() = default;

    /** The frames land where the call stands in the piece; those that don't fit are left out. A reader that runs first
        closes a loop, so only sound is kept. */
    void write (size_t tap, float const* left, float const* right, int frames)
    {
        auto& to = taps[tap];
        int const first = VtoPlugin::VtoVoice::pieceFrame;
        int const count = std::min (frames, (int) to.left.size() - first);

        if (count > 0)
        {
            std::transform (left, left + count, to.left.begin() + first, Ostrak::soundOrZero);
            std::transform (right, right + count, to.right.begin() + first, Ostrak::soundOrZero);
        }
    }

    void clear()
    {
        for (auto& tap : taps)
        {
            std::fill (tap.left.begin(), tap.left.end(), 0.0f);
            std::fill (tap.right.begin(), tap.right.end(), 0.0f);
        }
    }

    std::vector<Tap> taps;
};

} // namespace Vto
