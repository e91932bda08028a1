// Which kernel stands behind each filter type and order.
#include "insertfx/filters/BandpassBank.h"
#include "insertfx/filters/FirstOrder.h"
#include "insertfx/filters/KernelSet.h"
#include "insertfx/filters/Ladder.h"
#include "insertfx/filters/StateVariable.h"

namespace InsertFx
{
namespace
{
/** Makes a shelf or a peak of a kernel: its output, times the shelf gain, is added to the input. */
template <typename Kernel>
struct Added : Kernel
{
    // The record's gain is copied afresh at the start of each call, so a changed shelf gain needs
    // no coefficient update.
    explicit Added (const Y47Filter& filter) : Kernel (filter), shelfGain (filter.shelfGain) {}

    template <typename Sample>
    Sample step (Sample* state, Sample input) const
    {
        // The shelf gain is the linear gain minus one. With 1.0, a signal that the kernel passes
        // unchanged comes out doubled, about 6 dB up; with 0.0 the input comes out as it went in.
        return Kernel::step (state, input) * shelfGain + input;
    }

    float shelfGain;
};

template <typename Kernel>
using Alone = Kernel;

struct MonoAndStereo
{
    KernelSet mono, stereo;
};

constexpr int numOrders = 5;
using Orders = std::array<MonoAndStereo, numOrders>;

template <typename Kernel>
constexpr MonoAndStereo setsOf { KernelForms<Kernel, float>::set(), KernelForms<Kernel, Frame>::set() };

// Column 0 holds the single pole and columns 1 to 4 that many two-pole stages, so the order serves
// directly as the index. Types that hand in no single pole get null functions and a state count of
// 0 there.
template <template <typename> typename Output, Tap tap>
constexpr Orders cascades (MonoAndStereo singlePole = {})
{
    return { singlePole, setsOf<Output<StateVariable<tap, 1>>>, setsOf<Output<StateVariable<tap, 2>>>,
             setsOf<Output<StateVariable<tap, 3>>>, setsOf<Output<StateVariable<tap, 4>>> };
}

// Rows must follow the order of the filter type enum, since the type is the row index. Where a row
// lists one entry, its other columns are empty sets: an all-pass of order 1 finds no kernel.
constexpr Orders kernels[Y47_FILTER_TYPE_COUNT] = {
    { setsOf<Allpass> },
    cascades<Alone, Tap::low> (setsOf<OnePoleLowpass>),
    cascades<Added, Tap::low> (setsOf<Added<OnePoleLowpass>>),
    cascades<Alone, Tap::high> (setsOf<OnePoleHighpass>),
    cascades<Added, Tap::high> (setsOf<Added<OnePoleHighpass>>),
    cascades<Alone, Tap::band>(),
    cascades<Added, Tap::band>(),
    cascades<Alone, Tap::notch>(),
    cascades<Alone, Tap::bandBoost>(),
    { setsOf<Ladder<4>> },
    { setsOf<StateVariable<Tap::shapedLow, 2>> },
    { setsOf<Ladder<3>> },
    { setsOf<BandpassBank<bank3A>> },
    { setsOf<BandpassBank<bank3B>> },
    { setsOf<BandpassBank<bank4>> },
};

KernelSet select (unsigned type, int order, bool stereo)
{
    // Where the order counts, a negative one wraps to a huge column, which the range check turns
    // away before the table is read.
    const unsigned column = type >= Y47_LADDER_4_POLE ? 0 : unsigned (order);

    if (type >= Y47_FILTER_TYPE_COUNT || column >= numOrders)
        return {};

    return stereo ? kernels[type][column].stereo : kernels[type][column].mono;
}
} // namespace
} // namespace InsertFx

int Y47FilterAutogenGetFunctionsFX (unsigned type, int order, uint8_t stereo, Y47FilterAudioFunction* sampleFunction,
                                    Y47FilterAudioDualFunction* dualSampleFunction,
                                    Y47FilterAudioFunction* batchFunction,
                                    Y47FilterAudioDualFunction* dualBatchFunction,
                                    Y47FilterCoefficientFunction* coefficientFunction)
{
    const auto set = InsertFx::select (type, order, stereo != 0);

    *sampleFunction = set.sample;
    *dualSampleFunction = set.dualSample;
    *batchFunction = set.batch;
    *dualBatchFunction = set.dualBatch;
    *coefficientFunction = set.coefficients;
    // Covers all channels: 3 for a mono one-pole low-pass, 6 for a stereo one.
    return set.stateCount;
}
