#include "engine/oscillators/fm/Tx81Wavetables.h"

#include <cmath>

namespace Vto
{
namespace
{
constexpr int quarter = Tx81Wavetables::length / 4, half = 2 * quarter;

float sine (int i) { return std::sin ((float) i * 0.0015339808f); } // 2 pi / length

/** 1 - |cos|, with the sign of the sine. */
float hump (int i)
{
    if (i > half)
        return -hump (2 * half - i);

    return i == half ? 0 : i == quarter ? 1 : sine (3 * quarter + std::min (i, half - i)) + 1;
}

/** A quarter of a table: `wave` read from the quarter `from` on, at single or double speed. */
struct Piece
{
    float (*wave) (int) = nullptr; // silence
    int from = 0, speed = 1;
};

constexpr Piece s0 { sine, 0 }, s1 { sine, 1 }, s2 { sine, 2 }, s3 { sine, 3 }, sUp { sine, 0, 2 },
    sDown { sine, 2, 2 };
constexpr Piece h0 { hump, 0 }, h1 { hump, 1 }, h2 { hump, 2 }, h3 { hump, 3 }, hUp { hump, 0, 2 },
    hDown { hump, 2, 2 };

// clang-format off
constexpr Piece shapes[Tx81Wavetables::count][4] {
    { s0, s1, s2, s3 },   { h0, h1, h2, h3 },
    { s0, s1 },           { h0, h1 },
    { sUp, sDown },       { hUp, hDown },
    { sUp, sUp },         { hUp, hUp },
    { sUp, sUp, s2, s3 }, { hUp, hUp, s2, s3 },
    { sUp, sUp, h2, h3 }, { hUp, hUp, h2, h3 },
    { sUp, {}, sDown },   { hUp, {}, hDown },
    { sUp },              { hUp },
};
// clang-format on
} // namespace

Tx81Wavetables const& Tx81Wavetables::get()
{
    static Tx81Wavetables const instance;
    return instance;
}

Tx81Wavetables::Tx81Wavetables()
{
    for (auto const& pieces : shapes)
    {
        auto& samples = tables.emplace_back (length).samples;

        for (int i = 0; i < length; ++i)
            if (auto const& piece = pieces[i / quarter]; piece.wave != nullptr)
                samples[(size_t) i] = piece.wave (piece.from * quarter + i % quarter * piece.speed);
    }
}

} // namespace Vto
