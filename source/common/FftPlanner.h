// FFTW's planner is one for the whole process: the host and other plug-ins may be in it just now.
#pragma once

#include <dlfcn.h>
#include <fftw3.h>

/** Before a plan is made. */
inline void shareFftPlanner()
{
    fftwf_make_planner_thread_safe();

    // From now on the planner calls a lock in FFTW's threads library, for everybody and for good. That library must
    // stay when the plug-in is unloaded, or the host's next plan would call into nothing.
    if (Dl_info lock; dladdr (reinterpret_cast<void*> (fftwf_make_planner_thread_safe), &lock) != 0)
        dlopen (lock.dli_fname, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
}
