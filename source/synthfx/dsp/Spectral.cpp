/*
 * Fits all-pole lattices to a sound by linear prediction, runs them, and takes a mono signal
 * through overlapping Fourier frames. The lattice and the Fourier code share no state. `setSize`
 * makes the buffers, the window and the start positions, and until it has run `process` puts out
 * silence. `process` then hands each full frame to `transform`, which lets `processFrame` change
 * the spectrum before the way back.
 */
#include "synthfx/dsp/Spectral.h"

#include "synthfx/core/Laws.h"

#include <fftw3.h>

#include <array>
#include <map>
#include <mutex>

namespace Belvik::Qz4M
{
namespace
{
/** Eight partial sums, so that the compiler may use vector instructions without reordering anything. */
double dotProduct (const float* a, const float* b, int32_t count)
{
    constexpr int32_t lanes = 8;
    float partial[lanes] {};
    int32_t i = 0;

    for (; i + lanes <= count; i += lanes)
        for (int32_t lane = 0; lane < lanes; ++lane)
            partial[lane] += a[i + lane] * b[i + lane];

    double total = 0.0;

    for (; i < count; ++i)
        total += a[i] * b[i];

    for (const float part : partial)
        total += part;

    return total;
}

using AlignedArray = std::unique_ptr<float, void (*) (void*)>;

AlignedArray allocate (int32_t bins)
{
    // A complex bin takes two floats. FFTW's own allocator gives the alignment that a plan relies
    // on when it is executed on other arrays than those it was made with.
    float* const array = fftwf_alloc_real (2 * size_t (bins));
    return { array != nullptr ? array : throw std::bad_alloc(), fftwf_free };
}

fftwf_complex* asComplex (float* frame) { return reinterpret_cast<fftwf_complex*> (frame); }

/** The transforms of one size. They go from one array to another: in place, FFTW allocates while it executes. */
struct Plans
{
    Plans (int32_t n, float* frame, float* spectrum)
        : forward (fftwf_plan_dft_1d (n, asComplex (frame), asComplex (spectrum), FFTW_FORWARD, FFTW_ESTIMATE),
                   fftwf_destroy_plan),
          inverse (fftwf_plan_dft_1d (n, asComplex (spectrum), asComplex (frame), FFTW_BACKWARD, FFTW_ESTIMATE),
                   fftwf_destroy_plan)
    {
    }

    std::unique_ptr<fftwf_plan_s, void (*) (fftwf_plan)> forward, inverse;
};

const Plans& getPlans (int32_t n, float* frame, float* spectrum)
{
    static std::mutex mutex;
    static std::map<int32_t, Plans> plans;

    const std::lock_guard lock (mutex);
    fftwf_make_planner_thread_safe(); // the engine plans as well
    // Each size is planned once and its plans stay. A map never moves its nodes, so the reference
    // remains valid when other sizes are added.
    return plans.try_emplace (n, n, frame, spectrum).first->second;
}
} // namespace

template <typename Sample>
void BasicLatticeFilter<Sample>::configure (const float* reflection, int32_t newOrder, const float* inputGain,
                                            int64_t stateSets)
{
    coefficients = reflection;
    gain = inputGain;
    stateSets = std::max<int64_t> (stateSets, 1);

    // If only the pointers change, the state is kept and a sounding filter goes on without a
    // break. A set has order + 1 cells because `processSample` writes up to s[order].
    if (state.empty() || newOrder != order || stateSets != sets)
    {
        order = newOrder;
        sets = stateSets;
        state.resize (size_t (sets * (order + 1)));
        reset();
    }
}

template <typename Sample>
void BasicLatticeFilter<Sample>::reset()
{
    std::fill (state.begin(), state.end(), Sample {});
    currentSet = 0;
}

template <typename Sample>
void BasicLatticeFilter<Sample>::process (Sample* samples, int64_t count, int64_t stride)
{
    for (int64_t i = 0; i < count; ++i)
        samples[i * stride] = processSample (samples[i * stride]);
}

template class BasicLatticeFilter<float>;
template class BasicLatticeFilter<Stereo>;

float computeLpc (float* reflection, int32_t order, const float* samples, int32_t count)
{
    order = std::clamp (order, 0, highestLpcOrder);
    std::array<double, highestLpcOrder + 1> correlation {}, predictor {};

    for (int32_t lag = 0; lag <= order && lag < count; ++lag)
        correlation[size_t (lag)] = dotProduct (samples, samples + lag, count - lag);

    double error = correlation[0] * 1.001; // a little white noise keeps the recursion well conditioned
    std::fill_n (reflection, order, 0.0f);

    for (size_t i = 1; i <= size_t (order); ++i)
    {
        // Silence leaves here in the first round, with the coefficients still 0, before anything
        // is divided by the error.
        if (std::abs (error) < 1.0e-20)
            return 0.0f;

        double unexplained = correlation[i];

        for (size_t j = 1; j < i; ++j)
            unexplained += predictor[j] * correlation[i - j];

        const double k = -unexplained / error;

        // Cells are updated in pairs from both ends, as each needs the other's old value. For even
        // i the last pair is a single cell, which gets the same result twice.
        for (size_t j = 1; j <= i / 2; ++j)
        {
            const double front = predictor[j], back = predictor[i - j];
            predictor[j] = front + k * back;
            predictor[i - j] = back + k * front;
        }

        predictor[i] = k;
        reflection[i - 1] = float (k);
        // Correlations of 1 and 0.5 at order 1 give k = -0.5 / 1.001 = -0.4995 and an error of
        // 1.001 x (1 - 0.2495) = 0.751, so the answer is 0.867.
        error *= 1.0 - k * k;
    }

    return float (std::sqrt (std::max (error, 0.0)));
}

//==============================================================================
struct OverlapFFT::Frames
{
    explicit Frames (int32_t n)
        : frames { allocate (n), allocate (n), allocate (n), allocate (n) }, spectrum (allocate (n)),
          plans (getPlans (n, frames[0].get(), spectrum.get()))
    {
    }

    // Members are initialised in this order, and the plans need the arrays to exist.
    const AlignedArray frames[mostOverlaps], spectrum;
    const Plans& plans;
};

OverlapFFT::OverlapFFT() = default;
OverlapFFT::~OverlapFFT() = default;

void OverlapFFT::setSize (int32_t n, int32_t overlaps)
{
    n = std::max (n, 1);

    if (n != size)
    {
        storage = std::make_unique<Frames> (n);
        window.resize (size_t (n));
        size = n;

        // The window is applied on the way in and again on the way out, so its two factors of 1 /
        // sqrt (n) cancel the gain of n from FFTW's unscaled transforms. Its square, times n,
        // averages 0.5 x 1.5 = 0.75, which 4 overlaps raise to 3.
        for (int32_t i = 0; i < n; ++i)
            window[size_t (i)] = float ((1.0 - std::cos (2.0 * pi * i / n)) * 0.70709997 / std::sqrt (n));
    }

    overlapCount = std::clamp (overlaps, 0, mostOverlaps);

    for (int32_t j = 0; j < overlapCount; ++j)
    {
        std::fill_n (storage->frames[j].get(), 2 * n, 0.0f);
        // With n = 1024 and 4 overlaps the positions are 0, 256, 512 and 768, so a transform falls
        // due every 256 samples.
        positions[j] = j * n / overlaps;
    }
}

void OverlapFFT::process (float* const* in, float* const* out, int64_t frames, int64_t offset)
{
    for (int64_t i = offset; i < offset + frames; ++i)
    {
        const float x = in[0][i];
        float total = 0.0f;

        for (int32_t j = 0; j < overlapCount; ++j)
        {
            float* const frame = storage->frames[j].get();
            float* const cell = frame + 2 * positions[j];
            const float weight = window[size_t (positions[j])];
            // The cell still holds the output of the last transform, which must be read before the
            // new input replaces it.
            total += cell[0] * weight;
            cell[0] = weight * x;
            cell[1] = 0.0f;

            if (++positions[j] == size)
            {
                transform (frame);
                positions[j] = 0;
            }
        }

        out[0][i] = out[1][i] = total;
    }
}

void OverlapFFT::transform (float* frame)
{
    float* const spectrum = storage->spectrum.get();
    fftwf_execute_dft (storage->plans.forward.get(), asComplex (frame), asComplex (spectrum));
    processFrame (spectrum, size);

    if (phaseTable != nullptr && scatterAmount > 0.0f)
        scatterPhases (spectrum);

    fftwf_execute_dft (storage->plans.inverse.get(), asComplex (spectrum), asComplex (frame));
}

/** Steps by single floats, not by bins: each turn mixes into the next, which smears the sound further. */
void OverlapFFT::scatterPhases (float* frame) const
{
    // A frame has 2 x size floats, so i + 1 stays inside it even in the last round.
    for (int32_t i = std::max (firstScatterIndex + 1, 0); i < size; ++i)
    {
        const float angle = scatterAmount * phaseTable[i], cos = std::cos (angle), sin = std::sin (angle);
        const float x = frame[i], y = frame[i + 1];
        frame[i] = x * cos - y * sin;
        frame[i + 1] = x * sin + y * cos;
    }
}
} // namespace Belvik::Qz4M
