/*
 * Runs audio through the functions stored in a filter record. Initialising picks them, zeroes the
 * state and marks the record dirty; a new cutoff or resonance is only stored and marked, and the
 * next non-static batch call works out the coefficients. The static calls skip that step, so the
 * coefficients must have been computed before.
 */
#include "insertfx/filters/Y47Filter.h"

#include "insertfx/filters/KernelSet.h"

void Y47FilterInitialize (Y47Filter* f, int type, int order, int stereo, float cutoff, float resonance, float shelfGain)
{
    f->stereo = uint8_t (stereo);

    const int stateCount =
        Y47FilterAutogenGetFunctionsFX (unsigned (type), order, f->stereo, &f->sampleFunction, &f->dualSampleFunction,
                                        &f->batchFunction, &f->dualBatchFunction, &f->coefficientFunction);

    // The lookup left null pointers, so functions that do nothing replace them; audio is processed
    // in place, hence it passes unchanged.
    if (stateCount == 0)
    {
        f->sampleFunction = f->batchFunction = DummyFilterAudioFunction;
        f->dualSampleFunction = f->dualBatchFunction = DummyFilterAudioDualFunction;
        f->coefficientFunction = DummyFilterCoefficientFunction;
    }

    // The old coefficients stay in front of the state. Zeroed stages keep the ladder from
    // rescaling by a stale gain.
    std::fill_n (f->values + InsertFx::firstStateEntry, stateCount, 0.0f);
    f->cutoff = cutoff;
    f->resonance = resonance;
    f->shelfGain = shelfGain;
    f->dirty = 1;
}

void Y47FilterChangeCutoff (Y47Filter* f, float cutoff)
{
    f->cutoff = cutoff;
    f->dirty = 1;
}

void Y47FilterChangeResonance (Y47Filter* f, float resonance)
{
    f->resonance = resonance;
    f->dirty = 1;
}

// Not marked dirty, because no coefficient depends on this gain.
void Y47FilterChangeShelfGain (Y47Filter* f, float gain) { f->shelfGain = gain; }

void Y47FilterAudioBatch (Y47Filter* f, float* block)
{
    if (f->dirty)
    {
        f->dirty = 0;
        f->coefficientFunction (f);
    }

    f->batchFunction (f, block);
}

void Y47FilterAudioDualBatch (Y47Filter* a, float* blockA, Y47Filter* b, float* blockB)
{
    // Both marks are read here, so neither pointer may be null, unlike in the static form.
    for (auto* filter : { a, b })
        if (filter->dirty)
            filter->coefficientFunction (filter);

    Y47FilterAudioDualBatchStatic (a, blockA, b, blockB);
}

void Y47FilterAudioBatchStatic (Y47Filter* f, float* block) { f->batchFunction (f, block); }

void Y47FilterAudioDualBatchStatic (Y47Filter* a, float* blockA, Y47Filter* b, float* blockB)
{
    // One dual function handles both records, so their kernels and channel counts must match.
    if (a != nullptr && b != nullptr && a->dualSampleFunction == b->dualSampleFunction)
    {
        a->dualBatchFunction (a, blockA, b, blockB);
        return;
    }

    if (a != nullptr)
        a->batchFunction (a, blockA);

    if (b != nullptr)
        b->batchFunction (b, blockB);
}

void DummyFilterAudioFunction (Y47Filter*, float*) {}
void DummyFilterAudioDualFunction (Y47Filter*, float*, Y47Filter*, float*) {}
void DummyFilterCoefficientFunction (Y47Filter*) {}

void Y47FiltersInitialize (void) {}
void Y47FiltersDone (void) {}
