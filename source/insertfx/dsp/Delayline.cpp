/*
 * Sets up a circular delay line and moves a tap to a new time by crossfading from the previous
 * one.
 */
#include "insertfx/dsp/Delayline.h"

#include "insertfx/dsp/FxParam.h"
#include "insertfx/dsp/Maths.h"

void DelaylineInitialize (Delayline* d, float* buffer, int size) { *d = { size - 1, size, buffer, size - 1 }; }

void DelayTapUpdate (DelayTap* t)
{
    constexpr float fadedOut = 1e-6f;

    t->fade = InsertFx::approach (t->fade, t->fadeTarget, gFxParamSmoothCoeff);

    // The fade only approaches 0, so this threshold ends it; a waiting target can then start in
    // the same call.
    if (t->fadeTarget < fadedOut && t->fade < fadedOut)
    {
        t->fade = t->fadeTarget = 1.0f;
        t->previousTime = t->time;
    }

    const bool atRest = t->fade == 1.0f && t->fadeTarget == 1.0f && t->previousTime == t->time;

    if (atRest && t->targetTime != t->time)
    {
        t->time = t->targetTime;
        t->fadeTarget = 0.0f;
    }
}
