/* The descriptor through which a host knows an effect, and the descriptors of all effects. */
#pragma once

#include "insertfx/dsp/FxParam.h"
#include "insertfx/dsp/Metronome.h"

Y47_BEGIN_C

typedef struct FXBASE
{
    const char* name;
    const FXPARAM* params;
    int32_t numParams;
    int32_t numPages;
    const char* const* pageNames; /* ends with "." */
    int32_t stateSize;

    /* The raw value as it was set, also outside its range; 0 for a foreign index. */
    int (*getParam) (void* state, int index);

    /* 0, or -1 for a foreign index. Effects without parameters always answer 0. */
    int (*setParam) (void* state, int index, int value);

    /* Sets the defaults and resets. The only callback that may allocate. */
    int (*init) (void* state);

    /* Silences the effect and keeps its parameters. */
    int (*reset) (void* state);

    /* Makes the next block start at the parameters' values instead of gliding there. */
    void (*sync) (void* state);

    /* Processes 64 interleaved stereo frames in place, with denormals flushed. The two ints are ignored. */
    void (*process) (void* state, int, float* frames, int);

    /* Like setParam. A modulation of 1 moves the value up by half of its range. */
    int (*setParamModulation) (void* state, int index, float modulation);

    void (*destroy) (void* state);

    /* The clock that the host has to drive, or null if the effect does not follow the tempo. */
    Metronome* (*getMetronome) (void* state);
} FXBASE;

/* Delays */
extern const FXBASE SingleMonoDelay, SingleStereoDelay, PingPongDelay, MultiTapDelay;
extern const FXBASE SingleMonoDelayBeatSync, SingleStereoDelayBeatSync;
extern const FXBASE HPStereoDelay, LPStereoDelay, AnalogDelay, AnalogDelayBeatSync, TapeDelayBeatSync;

/* Modulation */
extern const FXBASE Chorus1, Chorus2, Flanger1, Flanger2, FlangerBeatsync;
extern const FXBASE Phaser1, Phaser2, PhaserBeatSync1, FrequencyShifter;
extern const FXBASE Autopan, AutopanBeatSync, Tremolo, TremoloBeatSync;

/* Dynamics */
extern const FXBASE Compressor1, Compressor2, Compressor3, CompressorMstr, Dynamics;

/* Distortion and lo-fi */
extern const FXBASE DistortionSoft, DistortionSoft2, DistortionSoft3, DistortionSoft4, DistortionSoft5;
extern const FXBASE Decimator, SP120045Emulator, Resampler, SP1200Emulator, TovaskEmulator, FerlinEmulator;

/* Filters and equalisers */
extern const FXBASE HPFilter, LPFilter, HPShelvingFilter, LPShelvingFilter;
extern const FXBASE HPFilterSweep, LPFilterSweep, HPFilterSweepBeatSync, LPFilterSweepBeatSync, AutoWah;
extern const FXBASE ParametricEq4Bands, ParametricEqWithShelves;

/* Reverbs */
extern const FXBASE ReverbLarge, ReverbMedium, ReverbSmall, ReverbLarge2;
extern const FXBASE ReverbLargeInGated, ReverbLargeOutGated, ReverbEnvMod;

Y47_END_C
