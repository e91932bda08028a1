// Whole samples decoded into memory, shared by all who play them.
#pragma once

#include "engine/sampler/SampleFiles.h"

namespace Vto
{
class InMemorySampleData
{
public:
    static constexpr int guardFrames = 4; // behind the last frame, repeating it

    /** The channel's first frame; null for a channel that the sample lacks. */
    float* getChannel (int i);

    /** Lays two channels one behind the other (true), or in frames. Only for data that nobody else holds yet. */
    void setInterleaved (bool planar);

    /** The sample an octave higher, in half the frames. Shared while anyone holds it. */
    std::shared_ptr<InMemorySampleData> octaveShift();

    SampleMetaData* metadata = nullptr;
    std::vector<float> samples;
    bool planar = false;
    float speedFactor = 1; // doubled by each octave

private:
    friend class InMemorySampleDataRegistry;

    void allocate();
    void fillGuards();
    float& at (int64_t frame, int channel);
    std::shared_ptr<InMemorySampleData> halve();

    std::unique_ptr<SampleMetaData> ownMetadata; // of a shifted copy
    std::mutex octaveMutex;
    std::weak_ptr<InMemorySampleData> octaveAbove;
};

class InMemorySampleDataRegistry
{
public:
    /** Decodes the sample unless someone holds it. Null when it cannot be opened or does not fit into memory. */
    static std::shared_ptr<InMemorySampleData> get (SampleMetaData* metadata, FileSystem const* files);

private:
    std::mutex mutex;
    std::map<SampleMetaData const*, std::weak_ptr<InMemorySampleData>> entries;
};
} // namespace Vto
