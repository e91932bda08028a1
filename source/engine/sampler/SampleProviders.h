// Samples as the editor draws them. A load that fails leaves the provider empty.
#pragma once

#include "engine/framework/Displays.h"
#include "engine/sampler/SampleMemory.h"

namespace Vto
{
/** The frames of one channel of a sample, which it shares with whoever plays it. */
class RawSampleProvider : public Ostrak::SampleProvider
{
public:
    bool load (FileSystem const* files, SampleMetaData const* metadata);
    void show (std::shared_ptr<InMemorySampleData> sample) { data = std::move (sample); }

    size_t getNumPoints() override { return data != nullptr ? (size_t) data->metadata->frames : 0; }
    float getValue (size_t index) override;
    int getNumChannels() override { return data != nullptr ? data->metadata->channels : 1; }
    void setChannel (int newChannel) override { channel = newChannel; }
    int getChannel() override { return channel; }

private:
    std::shared_ptr<InMemorySampleData> data;
    int channel = 0;
};

/** The same for a WAV or FLAC file on disk. */
class AutodetectSampleProvider : public RawSampleProvider
{
public:
    bool load (std::string const& path);
};

/** The caller's. The function fills it now, and again at every refresh. */
Ostrak::SampleProvider* newRefreshedProvider (std::function<void (RawSampleProvider&)> fill);
} // namespace Vto
