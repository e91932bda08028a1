// The Fourier transform of real samples, over FFTW.
#pragma once

#include <complex>
#include <vector>

struct fftwf_plan_s;

namespace Vto
{

/** Made off the rendering thread. Transforming neither allocates nor locks; an object serves one thread at a time.
    Input and output never overlap, and the input is left as it was. */
class RealFft
{
public:
    /** n is a power of two from 2 up. */
    explicit RealFft (int n);

    int size() const { return n; }

    /** n / 2 + 1 bins, unscaled, by the kernel e^(-2 pi i k m / n). */
    void forward (float const* time, std::complex<float>* bins) const;

    /** Gives the samples of forward() back. */
    void inverse (std::complex<float> const* bins, float* time);

private:
    struct Plans
    {
        fftwf_plan_s *forward, *inverse;
    };

    static Plans makePlans (int n, unsigned flags);
    Plans const& plansFor (void const* from, void const* to) const;

    int n;
    Plans aligned, unaligned; // only the first use the processor's vector units
    std::vector<std::complex<float>> scratch;
};

} // namespace Vto
