/*
 * Two stereo low-pass chains, each created, set up for a sample rate, then run in place block by
 * block. Setup replaces the coefficients but keeps the filter memories.
 */
#include "insertfx/vintage/VintageFilters.h"

#include "insertfx/vintage/Biquad.h"

using namespace InsertFx;

struct TovaskFilter
{
    BiquadCascade<4> brickWall;
};

struct FerlinFilter
{
    BiquadCascade<1> bassLift, resonantTop;
    BiquadCascade<3> brickWall;
};

namespace
{
/** As a fraction of the rate, and kept clear of its half. */
double corner (double hz, double sampleRate) { return std::min (0.47, hz / sampleRate); }
} // namespace

TovaskFilter* TovaskFilterCreate (void) { return new TovaskFilter; }

void TovaskFilterSetup (TovaskFilter* f, float sampleRate)
{
    // At 44.1 kHz the corner is 0.469, just under the cap of 0.47; at 32 kHz it would be 0.647 and
    // is capped.
    f->brickWall.designInverseChebyshev (corner (20700.0, sampleRate), 60.0);
}

void TovaskFilterProcess (TovaskFilter* f, float* block) { f->brickWall.process (block); }

void TovaskFilterDestroy (TovaskFilter* f) { delete f; }

FerlinFilter* FerlinFilterCreate (void) { return new FerlinFilter; }

void FerlinFilterSetup (FerlinFilter* f, float sampleRate)
{
    f->bassLift.sections = { Biquad::peak (corner (98.0, sampleRate), 3.0, 1.4142) };
    // The gain at the corner equals q, so this lifts the top by about 3 dB before it falls.
    f->resonantTop.sections = { Biquad::lowpass (corner (17000.0, sampleRate), std::sqrt (2.0)) };
    f->brickWall.designInverseChebyshev (corner (20000.0, sampleRate), 20.0);
}

void FerlinFilterProcess (FerlinFilter* f, float* block)
{
    f->bassLift.process (block);
    f->resonantTop.process (block);
    f->brickWall.process (block);
}

void FerlinFilterDestroy (FerlinFilter* f) { delete f; }
