// Samples mapped to keys and velocities. A ".vtom" file lists them as "zones".
#pragma once

#include "engine/sampler/ContentSamples.h"
#include "engine/sampler/SampleMemory.h"

namespace Vto
{
struct Zone
{
    bool holds (int key, int velocity) const
    {
        return key >= lowKey && key <= highKey && velocity >= lowVelocity && velocity <= highVelocity;
    }

    bool isStreamed() const { return data == nullptr; }
    int64_t headLength() const { return (int64_t) head.size() / 2; }

    SampleMetaData* metadata = nullptr;
    FileSystem const* files = nullptr;
    int lowKey = 0, highKey = 127, lowVelocity = 1, highVelocity = 127;
    float rootNote = 60, gain = 1;

    std::shared_ptr<InMemorySampleData> data; // the whole sample, or else
    std::vector<float> head;                  // its first frames in stereo, played while the stream gets going
};

/** Immutable once voices can see it. */
struct MultiSample
{
    /** Reads a map, or takes a single sample for all keys. Null when the file cannot be read; a zone whose sample
        cannot be is left out. Samples of more than four heads that have no loop are streamed. */
    static std::unique_ptr<MultiSample> load (VtoPlugin const& plugin, std::string const& path, int64_t headLength);

    /** As PlaysFiles has it; that of a map's first zone that stays silent counts, too. */
    static std::string findProblem (VtoPlugin& plugin, std::string const& path);

    std::vector<Zone> zones;
    std::atomic<int32_t> uses { 0 }; // by voices and streams
};
} // namespace Vto
