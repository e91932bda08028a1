/* The insert-effect library: 58 stereo effects and the DSP they are made of. This header is plain C; a C
   program links the library together with the C++ runtime.

   A host calls Y47SetSampleRate first. For each instance it allocates stateSize bytes, which it need not clear and
   must not move, and calls init and reset. To prepare, it initialises the tempo clock if getMetronome returns one,
   calls reset, sets every parameter again and calls sync. For each block of 64 interleaved frames it then advances the
   clock and calls process. At the end it calls destroy and frees the state. */
#pragma once

#include "insertfx/FxBase.h"
#include "insertfx/dsp/CompressorUtil.h"
#include "insertfx/dsp/Delayline.h"
#include "insertfx/dsp/DistortionUtil.h"
#include "insertfx/dsp/FxParam.h"
#include "insertfx/dsp/Lfo.h"
#include "insertfx/dsp/Metronome.h"
#include "insertfx/dsp/Tables.h"
#include "insertfx/filters/Y47Filter.h"
#include "insertfx/vintage/VintageFilters.h"
