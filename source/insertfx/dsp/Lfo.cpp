/*
 * Builds one-cycle sine and triangle tables at compile time and reads them without interpolation.
 * A free LFO only holds its phase and increments; a tempo-synced one takes its phase from a
 * Metronome and crossfades between two note durations. For the latter, LFOBeatSyncSet records a
 * request, LFOBeatSyncUpdate moves the fade by one step per call, and LFOBeatSyncRead mixes the
 * two waves.
 */
#include "insertfx/dsp/Lfo.h"

#include "insertfx/dsp/Block.h"
#include "insertfx/dsp/Maths.h"

namespace
{
constexpr int halfCycle = Y47_TABLE_STEPS / 2;
constexpr int quarterCycle = Y47_TABLE_STEPS / 4;

// A power series, because std::sin is not available at compile time.
constexpr float sinePoint (int i)
{
    if (i > halfCycle)
        return 0.0f - sinePoint (i - halfCycle);

    // Folding the half cycle at its middle keeps the angle within pi / 2, where twelve terms are
    // enough for a float.
    const double angle = InsertFx::pi * std::min (i, halfCycle - i) / halfCycle;
    double sum = 0.0;
    double term = angle;

    for (int power = 1; power < 25; power += 2)
    {
        sum += term;
        term *= -angle * angle / ((power + 1) * (power + 2));
    }

    return float (sum);
}

// Peak and trough last two entries each, so the cycle is two steps longer than the table and ends with a small jump.
constexpr float trianglePoint (int i)
{
    const int rising = i;
    const int falling = halfCycle + 1 - i;
    const int risingAgain = i - (Y47_TABLE_STEPS + 2);
    // Entries 256 and 257 are both 256 steps high, about 0.999; entry 1023 is at -3 steps, about
    // -0.012.
    const int steps = std::max (std::min (rising, falling), risingAgain);
    return i == Y47_TABLE_STEPS ? 0.0f : float (steps * 4.0 / (Y47_TABLE_STEPS + 1));
}

int tableIndex (float phase) { return int (phase * Y47_TABLE_STEPS) & (Y47_TABLE_STEPS - 1); }

float readNote (Metronome* clock, const LFOBeatSync& lfo, int note, float offset)
{
    float phase = 0.0f;
    MetronomeGetPhase (clock, note, &phase);
    return lfo.lookup (phase + offset);
}
} // namespace

// A constant C array can only be filled from a list of values.
#define POINTS_4(f, i) f (i), f (i + 1), f (i + 2), f (i + 3)
#define POINTS_16(f, i) POINTS_4 (f, i), POINTS_4 (f, i + 4), POINTS_4 (f, i + 8), POINTS_4 (f, i + 12)
#define POINTS_64(f, i) POINTS_16 (f, i), POINTS_16 (f, i + 16), POINTS_16 (f, i + 32), POINTS_16 (f, i + 48)
#define POINTS_256(f, i) POINTS_64 (f, i), POINTS_64 (f, i + 64), POINTS_64 (f, i + 128), POINTS_64 (f, i + 192)
#define ALL_POINTS(f) POINTS_256 (f, 0), POINTS_256 (f, 256), POINTS_256 (f, 512), POINTS_256 (f, 768), f (1024)

constexpr float gY47SineTable[] = { ALL_POINTS (sinePoint) };
constexpr float gY47TriTable[] = { ALL_POINTS (trianglePoint) };

static_assert (gY47SineTable[quarterCycle] == 1.0f && gY47TriTable[quarterCycle] == gY47TriTable[quarterCycle + 1]);

float LFOSineLookup (float phase) { return gY47SineTable[tableIndex (phase)]; }

float LFOTriangleLookup (float phase) { return gY47TriTable[tableIndex (phase)]; }

LFOLookupFunction LFOGetLookupTableFunction (int shape)
{
    return shape == 0 || shape == 1 ? LFOTriangleLookup : LFOSineLookup;
}

void LFOInitialize (LFO* l) { *l = { 0.0f, 0.0f, 0.0f, LFOSineLookup }; }

void LFOReset (LFO* l, float increment, float phase)
{
    LFOSetRate (l, increment);
    LFOSetPhase (l, phase);
}

void LFOSetRate (LFO* l, float increment)
{
    l->incrementPerSample = increment;
    l->incrementPerBlock = increment * InsertFx::blockSize;
}

void LFOSetPhase (LFO* l, float phase) { l->phase = phase; }

void LFOSetShape (LFO*, int) {}

void LFOBeatSyncInit (LFOBeatSync* l, int shape, int index)
{
    *l = { LFOGetLookupTableFunction (shape), index, index, index, 1.0f, 1.0f };
}

void LFOBeatSyncSet (LFOBeatSync* l, int index)
{
    l->requested = index;

    // "None" has no wave to fade out.
    if (l->next == 0)
    {
        l->next = index;

        // If a fade towards 0 is still running, current keeps its wave and the fade goes on
        // towards the new index.
        if (l->current == 0)
            l->current = index;
    }
}

void LFOBeatSyncUpdate (LFOBeatSync* l)
{
    constexpr float fadeStep = 0.01f;
    constexpr float fadedOut = 0.00001f;

    if (l->settled == 0.0f)
        l->fade -= fadeStep;

    // The tolerance absorbs the rounding error of a hundred subtractions, which need not end at
    // exactly 0.
    if (l->settled < fadedOut && l->fade < fadedOut)
    {
        l->fade = l->settled = 1.0f;
        l->current = l->next;
    }

    // With a fade from 3 to 5 under way, a request for 7 waits here until current is 5. The new
    // fade then begins in the same call at weight 1, and its first step comes with the next call.
    if (l->requested != l->next && l->current == l->next)
    {
        l->next = l->requested;
        l->settled = 0.0f;
    }
}

float LFOBeatSyncRead (Metronome* m, LFOBeatSync* l, float offset)
{
    const float value = readNote (m, *l, l->current, offset);

    if (l->current == l->next)
        return value;

    return value * l->fade + (1.0f - l->fade) * readNote (m, *l, l->next, offset);
}
