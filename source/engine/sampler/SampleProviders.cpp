/*
 * Hands the editor single points of a sample that the registry has decoded, and builds providers
 * that fill themselves through a callback.
 */
#include "engine/sampler/SampleProviders.h"

#include <algorithm>

namespace Vto
{
bool RawSampleProvider::load (FileSystem const* files, SampleMetaData const* metadata)
{
    data = InMemorySampleDataRegistry::get (const_cast<SampleMetaData*> (metadata), files); // which only reads it
    return data != nullptr;
}

float RawSampleProvider::getValue (size_t index)
{
    if (index >= getNumPoints())
        return 0;

    // In frames, a channel's next point lies as many samples on as there are channels; planar, it
    // is the neighbour.
    auto const stride = (size_t) (data->planar ? 1 : getNumChannels());
    return data->getChannel (std::clamp (channel, 0, getNumChannels() - 1))[index * stride];
}

bool AutodetectSampleProvider::load (std::string const& path)
{
    return RawSampleProvider::load (nullptr, SampleFile (nullptr, path).getMetaData());
}

Ostrak::SampleProvider* newRefreshedProvider (std::function<void (RawSampleProvider&)> fill)
{
    auto provider = std::make_unique<RawSampleProvider>();
    // The callback keeps its own copy of the function, for refreshes after this call has returned.
    provider->refreshCallback = [fill] (Ostrak::SampleProvider* self)
    { fill (static_cast<RawSampleProvider&> (*self)); };
    provider->refresh();
    return provider.release();
}
} // namespace Vto
