// What the effects share that only listen: the choice of their input, and voices that let the sound pass as it is.
#pragma once

#include "engine/instrument/StereoBuffers.h"
#include "engine/plugins/Effect.h"

namespace Vto
{

/** "sourceSelection". Any other number selects nothing. */
struct SourceSettings : Settings
{
    enum
    {
        left,
        right,
        both
    };

    int64_t source;

    explicit SourceSettings (int64_t initial = left) : source (initial) { add ("sourceSelection", source); }

    bool hasSource() const { return source >= left && source <= both; }

    /** For a measure of two channels: a single side is heard twice. */
    std::pair<float const*, float const*> pairOf (float* const* in) const
    {
        return { in[source == right ? 1 : 0], in[source == left ? 0 : 1] };
    }

    /** For a measure of one channel: both sides are their plain sum. */
    float select (float l, float r) const
    {
        return source == left ? l : source == right ? r : source == both ? l + r : 0;
    }

    void select (float* const* in, float* selected, int frames) const
    {
        std::transform (in[0], in[0] + frames, in[1], selected, [this] (float l, float r) { return select (l, r); });
    }
};

/** For a setting that is the length of an analysis. */
inline int64_t usableBlockLength (int64_t frames) { return std::clamp<int64_t> (frames, 32, 65536); }

inline void passThrough (float** in, float** out, int offset, int frames)
{
    copyStereo (StereoAt (in, offset), StereoAt (out, offset), frames);
}

class ListeningVoice : public VtoPlugin::VtoVoice
{
public:
    using VtoVoice::VtoVoice;

    /** At least one frame. */
    virtual void listen (float** in, int frames) = 0;

    bool process (float** in, float** out, int offset, int frames) final
    {
        if (frames > 0)
            listen (StereoAt (in, offset), frames);

        passThrough (in, out, offset, frames);
        return true;
    }
};

/** Hears whole blocks of its own length; the sound itself does not wait for them. */
class BlockListeningVoice : public VtoEffect::BlockVoice
{
public:
    using BlockVoice::BlockVoice;

    virtual void listen (float** in, int frames) = 0;

    bool processBlock (float** in, float**, int frames) final
    {
        listen (in, frames);
        return true;
    }

    void writeOutput (float** in, float** out, int offset, int frames) final { passThrough (in, out, offset, frames); }
};

} // namespace Vto
