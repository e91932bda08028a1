/* A host in plain C that knows nothing but the public header. */
#include "insertfx/InsertFx.h"

/* What a constant 0.25 comes out as, through a low shelf of 6 dB. */
float RunLowShelfFromC (void* state)
{
    const FXBASE* effect = &LPShelvingFilter;
    float frames[128];

    Y47SetSampleRate (44100.0f);
    effect->init (state);
    effect->reset (state);
    effect->setParam (state, 2, 60);
    effect->sync (state);

    for (int block = 0; block < 20; ++block)
    {
        for (int i = 0; i < 128; ++i)
            frames[i] = 0.25f;

        effect->process (state, 0, frames, 0);
    }

    effect->destroy (state);
    return frames[127];
}
