#include "engine/dsp/Fft.h"

#include <fftw3.h>

#include <map>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <string>
#include <tuple>

namespace Vto
{
namespace
{
// FFTW takes every array as writable, also those that it has promised to leave alone.
float* asSamples (void const* p) { return static_cast<float*> (const_cast<void*> (p)); }
fftwf_complex* asBins (void const* p) { return static_cast<fftwf_complex*> (const_cast<void*> (p)); }
} // namespace

RealFft::RealFft (int n) : n (n)
{
    if (n < 2 || (n & (n - 1)) != 0)
        throw std::invalid_argument ("An FFT cannot have the size " + std::to_string (n));

    scratch.resize ((size_t) n / 2 + 1);

    // Plans are made once for each size, and kept for the life of the process.
    static std::mutex mutex;
    static auto& plans = *new std::map<int, std::pair<Plans, Plans>>;
    std::lock_guard const lock (mutex);

    if (plans.count (n) == 0)
        plans.emplace (n, std::pair (makePlans (n, 0), makePlans (n, FFTW_UNALIGNED)));

    std::tie (aligned, unaligned) = plans.at (n);
}

RealFft::Plans RealFft::makePlans (int n, unsigned flags)
{
    fftwf_make_planner_thread_safe(); // the effect library plans as well

    using Array = std::unique_ptr<float, decltype (&fftwf_free)>;
    Array const time (fftwf_alloc_real ((size_t) n), fftwf_free), bins (fftwf_alloc_real ((size_t) n + 2), fftwf_free);
    flags |= FFTW_ESTIMATE;

    Plans const made { fftwf_plan_dft_r2c_1d (n, time.get(), asBins (bins.get()), flags),
                       fftwf_plan_dft_c2r_1d (n, asBins (bins.get()), time.get(), flags) };

    if (made.forward == nullptr || made.inverse == nullptr)
        throw std::runtime_error ("FFTW has no plan for the size " + std::to_string (n));

    return made;
}

RealFft::Plans const& RealFft::plansFor (void const* from, void const* to) const
{
    return fftwf_alignment_of (asSamples (from)) == 0 && fftwf_alignment_of (asSamples (to)) == 0 ? aligned : unaligned;
}

void RealFft::forward (float const* time, std::complex<float>* bins) const
{
    fftwf_execute_dft_r2c (plansFor (time, bins).forward, asSamples (time), asBins (bins));
}

// FFTW's inverse destroys its input, or else allocates a copy at every call. So it gets a copy of ours.
void RealFft::inverse (std::complex<float> const* bins, float* time)
{
    float const scale = 1.0f / (float) n;

    for (size_t i = 0; i < scratch.size(); ++i)
        scratch[i] = bins[i] * scale;

    fftwf_execute_dft_c2r (plansFor (scratch.data(), time).inverse, asBins (scratch.data()), time);
}

} // namespace Vto
