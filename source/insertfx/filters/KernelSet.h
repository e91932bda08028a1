// Turns a kernel's step for one frame into the functions of a filter record: frame and block, single and dual.
//
// A kernel is constructed from the record at the start of each call, and offers
//   stateCount                   how many values one channel takes
//   updateCoefficients (filter)  static
//   step (state, input)          for a float or a stereo frame
#pragma once

#include "insertfx/dsp/Block.h"
#include "insertfx/filters/Y47Filter.h"

#include <cstring>
#include <type_traits>

namespace InsertFx
{
constexpr int firstStateEntry = 3;

struct KernelSet
{
    Y47FilterAudioFunction sample = nullptr;
    Y47FilterAudioDualFunction dualSample = nullptr;
    Y47FilterAudioFunction batch = nullptr;
    Y47FilterAudioDualFunction dualBatch = nullptr;
    Y47FilterCoefficientFunction coefficients = nullptr;
    int stateCount = 0;
};

template <typename Kernel, typename Sample>
class KernelForms
{
public:
    static constexpr KernelSet set()
    {
        return {
            single<1>, dual<1>, single<blockSize>, dual<blockSize>, Kernel::updateCoefficients, numChannels * count
        };
    }

private:
    static constexpr int numChannels = std::is_same_v<Sample, Frame> ? 2 : 1;
    static constexpr int count = Kernel::stateCount;
    static_assert (firstStateEntry + numChannels * count <= int (std::extent_v<decltype (Y47Filter::values)>));

    // In the record the right channel's state follows the left's; for the length of a call they share registers.
    static void load (float& value, const float* entry) { value = *entry; }
    static void load (Frame& value, const float* entry) { value = Frame { entry[0], entry[count] }; }
    static void store (float value, float* entry) { *entry = value; }

    static void store (Frame value, float* entry)
    {
        entry[0] = value[0];
        entry[count] = value[1];
    }

    template <int numFrames>
    static void single (Y47Filter* filter, float* samples)
    {
        const Kernel kernel (*filter);
        Sample state[count];

        for (int i = 0; i < count; ++i)
            load (state[i], filter->values + firstStateEntry + i);

        for (int n = 0; n < numFrames; ++n, samples += numChannels)
        {
            Sample sample;
            std::memcpy (&sample, samples, sizeof (sample));
            sample = kernel.step (state, sample);
            std::memcpy (samples, &sample, sizeof (sample));
        }

        for (int i = 0; i < count; ++i)
            store (state[i], filter->values + firstStateEntry + i);
    }

    template <int numFrames>
    static void dual (Y47Filter* a, float* samplesA, Y47Filter* b, float* samplesB)
    {
        single<numFrames> (a, samplesA);
        single<numFrames> (b, samplesB);
    }
};
} // namespace InsertFx
