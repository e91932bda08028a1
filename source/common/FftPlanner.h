// FFTW's planner is one for all who transform here, on whatever thread they are.
#pragma once

#include <fftw3.h>

/** Before a plan is made. */
inline void shareFftPlanner() { fftwf_make_planner_thread_safe(); }
