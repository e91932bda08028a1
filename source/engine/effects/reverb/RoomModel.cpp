#include "engine/effects/reverb/RoomModel.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

namespace Vto
{
namespace
{
constexpr size_t numLines = RoomData::numLines;
constexpr int numSectors = 16, highestOrder = 12;

// clang-format off
/** Around the head: the first eight on the right, the others on the left. */
constexpr Arrival arrivals[numSectors] {
    { { 0.615f, 0.787f }, {  5,  0 }, { 0.04f, 0.03f } },
    { { 0.51f,  0.877f }, { 21,  0 }, { 0.05f, 0.02f } },
    { { 0.525f, 0.941f }, { 32,  0 }, { 0.06f, 0.01f } },
    { { 0.48f,  1      }, { 40,  0 }, { 0.01f, 0     } },
    { { 0.463f, 0.941f }, { 41,  0 }, { 0,     0.01f } },
    { { 0.58f,  0.877f }, { 33,  0 }, { 0.01f, 0.02f } },
    { { 0.525f, 0.787f }, { 22,  0 }, { 0.06f, 0.03f } },
    { { 0.61f,  0.615f }, {  6,  0 }, { 0.05f, 0.04f } },
    { { 0.715f, 0.51f  }, {  0,  6 }, { 0.04f, 0.05f } },
    { { 0.787f, 0.525f }, {  0, 22 }, { 0.03f, 0.06f } },
    { { 0.877f, 0.48f  }, {  0, 33 }, { 0.02f, 0.01f } },
    { { 0.941f, 0.463f }, {  0, 41 }, { 0.01f, 0     } },
    { { 1,      0.58f  }, {  0, 40 }, { 0,     0.01f } },
    { { 0.941f, 0.525f }, {  0, 32 }, { 0.01f, 0.06f } },
    { { 0.877f, 0.61f  }, {  0, 21 }, { 0.02f, 0.05f } },
    { { 0.787f, 0.715f }, {  0,  5 }, { 0.03f, 0.04f } },
};
// clang-format on

/** The source as the walls mirror it, seen from the microphone. */
struct Image
{
    float distance;
    int order, sector;
};

struct MirroredCoordinate
{
    float offset;
    int reflections;
};

std::vector<MirroredCoordinate> mirror (float extent, float source, float microphone)
{
    std::vector<MirroredCoordinate> all;

    for (int walls = -4; walls <= 4; walls += 2)
    {
        all.push_back ({ (float) walls * extent + source * extent - microphone * extent, std::abs (walls) });
        all.push_back ({ (float) walls * extent - source * extent - microphone * extent, std::abs (walls - 1) });
    }
    return all;
}

int sectorOf (float right, float front)
{
    float const halfTurns = std::atan2 (right, front) / 3.14159f;
    return (int) (8 * (halfTurns < 0 ? halfTurns + 2 : halfTurns)) % numSectors;
}

/** The nearest comes first, and is the direct sound. */
std::vector<Image> findImages (RoomShape const& shape, std::array<float, 3> const& extents)
{
    auto const xs = mirror (extents[0], shape.source[0], shape.microphone[0]),
               ys = mirror (extents[1], 1 - shape.source[1], 1 - shape.microphone[1]),
               zs = mirror (extents[2], shape.source[2], shape.microphone[2]);
    std::vector<Image> images;

    for (auto const& x : xs)
        for (auto const& y : ys)
            for (auto const& z : zs)
                images.push_back ({ std::sqrt (x.offset * x.offset + y.offset * y.offset + z.offset * z.offset),
                                    std::min (highestOrder, x.reflections + y.reflections + z.reflections),
                                    sectorOf (x.offset, y.offset) });

    std::stable_sort (images.begin(), images.end(), [] (auto& a, auto& b) { return a.distance < b.distance; });
    return images;
}

/** Gives each of sixteen images a sector of its own: the nearest to its true one that no earlier image has taken. */
void spreadOverSectors (Image* images)
{
    std::array<bool, numSectors> taken {};

    for (auto* image = images; image < images + numSectors; ++image)
    {
        int const wanted = image->sector, firstDirection = wanted < numSectors / 2 ? 1 : -1;

        for (int attempt = 1; taken[(size_t) image->sector]; ++attempt)
        {
            int const step = (attempt + 1) / 2 * (attempt % 2 == 1 ? firstDirection : -firstDirection);
            image->sector = (wanted + step + numSectors) % numSectors;
        }
        taken[(size_t) image->sector] = true;
    }
}

/** Edges and face diagonals. Those that come more than once are stretched by thirds of a semitone. */
std::array<float, numLines> lineLengths (std::array<float, 3> const& extents)
{
    constexpr float third = 1.0194459f, twoThirds = 1.0392699f, semitone = 1.0594795f;
    auto const [x, y, z] = extents;
    float const xy = std::sqrt (x * x + y * y), xz = std::sqrt (x * x + z * z), yz = std::sqrt (y * y + z * z);

    return { y,
             yz,
             xy,
             xz * third,
             x * semitone,
             xz * twoThirds,
             xy * twoThirds,
             z * semitone,
             y * semitone,
             z,
             xy * semitone,
             xz * semitone,
             x,
             xz,
             xy * third,
             yz * semitone };
}

/** Not the engine's generator: a room must sound the same each time it is computed. */
class RoomRandom
{
public:
    /** 0 to 1. */
    float next()
    {
        uint32_t const oldest = c;
        c = b;
        b = a;
        a = ((a - 1014918086u) ^ oldest) + (c >> 1);
        return (float) (a % 65536) / 65536;
    }

private:
    uint32_t a = 46423, b = 22299, c = 17583;
};

/** Makes room in the lines that end too soon behind their taps. The first two are always scattered. */
void fitTaps (std::array<RoomData::Line, numLines>& lines)
{
    constexpr float margin = 50; // more than the delay between the ears
    RoomRandom random;

    for (size_t n = 0; n < numLines; ++n)
    {
        auto& line = lines[n];

        if (n >= 2 && line.injectDelay + line.tapOffset + margin <= line.length)
            continue;

        if (line.tapOffset + 2 * margin > line.length)
            line.length = line.tapOffset + 2 * margin + margin * random.next();

        line.injectDelay = line.length - (line.tapOffset + margin + margin * random.next());
        line.length = line.injectDelay + line.tapOffset + (margin + margin * random.next());
    }
}
} // namespace

RoomData computeRoom (RoomShape const& shape)
{
    auto extents = shape.proportions;

    for (float& extent : extents)
        extent = 5999 * (0.99f * shape.size + 0.01f) * extent + 1;

    auto const images = findImages (shape, extents);

    // One reflection for each distance; a room with too few repeats its last.
    std::vector<Image> ranked;
    std::unique_copy (images.begin() + 1, images.end(), std::back_inserter (ranked),
                      [] (auto& a, auto& b) { return a.distance == b.distance; });
    ranked.resize (2 * numLines, Image (ranked.back()));
    spreadOverSectors (&ranked[0]);
    spreadOverSectors (&ranked[numLines]);

    // The source may stand right at the microphone.
    float const direct = std::max (images[0].distance, 1.0f), first = std::max (ranked[0].distance, direct);
    auto const lateness = [first] (Image const& image) { return std::max (image.distance - first, 0.0f); };
    auto const squared = [] (float x) { return x * x; };
    auto const lengths = lineLengths (extents);

    float const loudest = std::min (3.0f, squared (first / direct));
    RoomData room { {}, first - direct };

    for (size_t n = 0; n < numLines; ++n)
    {
        auto const& image = ranked[n];
        auto const& partner = *std::find_if (ranked.begin() + numLines, ranked.end(),
                                             [&] (Image const& later) { return later.sector == image.sector; });
        float const gain = loudest * squared (direct / std::max (image.distance, direct));

        room.lines[n] = { lengths[n],
                          std::max (1.0f, lateness (partner) - lateness (image)),
                          std::max (1.0f, lateness (image)),
                          image.order % 2 == 0 ? gain : -gain,
                          image.order,
                          arrivals[image.sector] };
    }

    fitTaps (room.lines);
    return room;
}

} // namespace Vto
