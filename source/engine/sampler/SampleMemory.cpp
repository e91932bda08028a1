/*
 * Decodes a sample once for its players to share, and makes copies that sound an octave higher.
 * The registry holds weak pointers, so the memory goes with the last holder and a later request
 * decodes again. A shifted copy hangs on the sample it was made from in the same way, but has
 * metadata of its own.
 */
#include "engine/sampler/SampleMemory.h"

#include "engine/dsp/Values.h"
#include "engine/framework/Singletons.h"
#include "engine/framework/Tuning.h"
#include "engine/sampler/AudioReaders.h"

#include <numeric>

namespace Vto
{
namespace
{
// The window below falls to zero 16 taps from the centre, so 15 is the last that counts.
constexpr int halvingReach = 15;

// A sinc at half the band under a Blackman window. Loading has the time for a longer filter than voices use.
std::array<float, 2 * halvingReach + 1> halvingTaps()
{
    std::array<float, 2 * halvingReach + 1> taps;

    for (int k = -halvingReach; k <= halvingReach; ++k)
    {
        // The centre would divide 0 by 0. At the other even k the sine vanishes but for rounding.
        float const angle = pi * (float) k, sinc = k == 0 ? 1 : std::sin (angle / 2) / (angle / 2);
        taps[k + halvingReach] = sinc * (0.42f + 0.5f * std::cos (angle / 16) + 0.08f * std::cos (angle / 8));
    }

    // With a sum of 1, a constant signal keeps its level.
    float const sum = std::accumulate (taps.begin(), taps.end(), 0.0f);
    for (auto& tap : taps)
        tap /= sum;
    return taps;
}

void tuneOctaveAbove (SampleMetaData& higher, SampleMetaData const& lower)
{
    auto const& scale = Ostrak::defaultTuningScale();
    int const cents = nearest (scale.frequencyToNote (2 * scale.noteToFrequency (lower.getRootNote())) * 100);
    // Rounding down keeps the cents from 0 to 99 below key 0 too: -150 becomes key -2 and 50
    // cents.
    auto const key = (int) std::floor (cents / 100.0);
    higher.setRoot (key, (int) (cents - 100.0 * key));
}
} // namespace

float& InMemorySampleData::at (int64_t frame, int channel)
{
    // With 100 stereo frames, frame 2 of channel 1 lies at 104 + 2 = 106 if planar, else at 2 * 2
    // + 1 = 5.
    return samples[(size_t) (planar ? channel * ((int64_t) metadata->frames + guardFrames) + frame
                                    : frame * metadata->channels + channel)];
}

void InMemorySampleData::allocate()
{
    // New elements are zero, which halve() needs, since it adds onto them.
    samples.resize (((size_t) metadata->frames + guardFrames) * (size_t) metadata->channels);
}

void InMemorySampleData::fillGuards()
{
    int64_t const last = metadata->frames - 1;

    for (int channel = 0; channel < metadata->channels; ++channel)
        for (int i = 1; i <= guardFrames; ++i)
            at (last + i, channel) = at (last, channel);
}

float* InMemorySampleData::getChannel (int i) { return i >= 0 && i < metadata->channels ? &at (0, i) : nullptr; }

void InMemorySampleData::setInterleaved (bool toPlanar)
{
    if (metadata->channels == 1 || planar == toPlanar)
        return;

    // Moving in place would overwrite samples still to be read. The copy keeps the old layout, so
    // at() finds each frame on both sides.
    InMemorySampleData before;
    before.metadata = metadata;
    before.samples = samples;
    before.planar = std::exchange (planar, toPlanar);

    for (int channel = 0; channel < metadata->channels; ++channel)
        for (int frame = 0; frame < metadata->frames; ++frame)
            at (frame, channel) = before.at (frame, channel);
    // The guards lie elsewhere in the new layout, where old samples still stand.
    fillGuards();
}

std::shared_ptr<InMemorySampleData> InMemorySampleData::octaveShift()
{
    // Held while halving, so that two callers get one copy.
    std::lock_guard const guard (octaveMutex);
    auto higher = octaveAbove.lock();

    if (higher == nullptr)
        octaveAbove = higher = halve();

    tuneOctaveAbove (*higher->metadata, *metadata); // also a shared one: this sample may have been retuned since
    return higher;
}

std::shared_ptr<InMemorySampleData> InMemorySampleData::halve()
{
    auto higher = std::make_shared<InMemorySampleData>();
    higher->ownMetadata = std::make_unique<SampleMetaData>();
    higher->metadata = higher->ownMetadata.get();
    higher->planar = planar;
    higher->speedFactor = 2 * speedFactor;

    auto& half = *higher->metadata;
    half.channels = metadata->channels;
    // A single frame would otherwise leave none.
    half.frames = std::max (metadata->frames / 2, 1);
    half.sampleRate = metadata->sampleRate;
    half.filePath = metadata->filePath;
    half.path = metadata->path;
    half.expansionId = metadata->expansionId;
    half.onDisk = metadata->onDisk;

    for (auto const& loop : metadata->loops)
        half.loops.push_back ({ loop.start / 2, loop.length / 2, loop.crossfade / 2, loop.type });

    higher->allocate();
    auto const taps = halvingTaps();

    // Frame 10 weighs source frames 5 to 35. Beyond either end the outermost frame is repeated.
    for (int channel = 0; channel < half.channels; ++channel)
        for (int64_t frame = 0; frame < half.frames; ++frame)
            for (int k = -halvingReach; k <= halvingReach; ++k)
                higher->at (frame, channel) +=
                    taps[k + halvingReach] * at (std::clamp<int64_t> (2 * frame + k, 0, metadata->frames - 1), channel);

    higher->fillGuards();
    return higher;
}

std::shared_ptr<InMemorySampleData> InMemorySampleDataRegistry::get (SampleMetaData* metadata, FileSystem const* files)
{
    if (metadata == nullptr)
        return nullptr;

    auto& registry = *Ostrak::Executionner<InMemorySampleDataRegistry>::require();
    // Held while decoding too: a second caller waits and then finds the sample live.
    std::lock_guard const guard (registry.mutex);

    if (auto live = registry.entries[metadata].lock())
        return live;

    auto const reader = SampleFile::createReader (files, *metadata);
    if (reader == nullptr)
        return nullptr;

    auto data = std::make_shared<InMemorySampleData>();
    data->metadata = metadata;

    try
    {
        data->allocate();
    }
    catch (std::bad_alloc const&)
    {
        // Nothing was registered, so the next request tries again.
        return nullptr;
    }

    readInterleaved (*reader, 0, metadata->frames, metadata->channels, data->samples.data());
    data->fillGuards();
    registry.entries[metadata] = data;
    return data;
}
} // namespace Vto
