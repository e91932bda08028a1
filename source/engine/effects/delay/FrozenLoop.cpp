/*
 * Carries a loop of stereo frames between a program's members, a plain vector and a ring. On
 * reading, the frames are turned so that the oldest comes first; written in that order by fill(),
 * they leave the seam at the ring's write position. On writing they stay as they lie, and the
 * glitch point goes beside them for the next reading to turn by.
 */
#include "engine/effects/delay/FrozenLoop.h"

#include "engine/content/Base64.h"

namespace Vto
{
namespace
{
// Each side is the base64 of its samples as little-endian floats.
constexpr char const* sideKeys[] { "leftFrozenBuffer", "rightFrozenBuffer" };
constexpr char const* glitchPointKey = "frozenGlitchPoint";

static_assert (__BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__);
} // namespace

FrozenLoop FrozenLoop::readFrom (picojson::value const& program)
{
    auto const decode = [&] (char const* key)
    { return base64Decode (Ostrak::getMemberOr<std::string> (program, key, {})); };
    std::string const sides[] { decode (sideKeys[0]), decode (sideKeys[1]) };
    auto const length = (int64_t) (sides[0].size() / sizeof (float));

    // Fewer than two frames count as none, which also keeps the modulo below from dividing by
    // zero.
    if (length < 2 || sides[0].size() != sides[1].size())
        return {};

    FrozenLoop loop { std::vector<Stereo> ((size_t) length) };

    for (size_t i = 0; i < loop.frames.size(); ++i)
        for (size_t const side : { 0u, 1u })
            std::memcpy (&loop.frames[i][side], &sides[side][i * sizeof (float)], sizeof (float));

    // The stored point may be negative or past the end: with 4 frames, -1 gives 3 and 6 gives 2.
    auto const first = (Ostrak::getMemberOr<int64_t> (program, glitchPointKey, 0) % length + length) % length;
    std::rotate (loop.frames.begin(), loop.frames.begin() + first, loop.frames.end());
    return loop;
}

void FrozenLoop::writeTo (picojson::value& program) const
{
    if (frames.empty())
        return;

    auto& members = Ostrak::makeObject (program);
    std::vector<float> samples (frames.size());

    for (size_t const side : { 0u, 1u })
    {
        std::transform (frames.begin(), frames.end(), samples.begin(), [side] (Stereo x) { return x[side]; });
        members[sideKeys[side]] = picojson::value (
            base64Encode (reinterpret_cast<char const*> (samples.data()), samples.size() * sizeof (float)));
    }
    members[glitchPointKey] = picojson::value ((int64_t) glitchPoint);
}

void FrozenLoop::fill (FrameRing& ring) const
{
    double const step = (double) frames.size() / ring.size();

    for (int i = 0; i < ring.size() && ! frames.empty(); ++i)
    {
        // 4 frames in a ring of 8 give a step of 0.5; the last place, 3.5, has no later frame and
        // repeats frame 3.
        double const place = i * step;
        auto const whole = (size_t) place;
        Stereo const earlier = frames[whole], later = frames[std::min (whole + 1, frames.size() - 1)];
        ring.write (earlier + (later - earlier) * (float) (place - (double) whole));
    }
}

} // namespace Vto
