/*
 * Opens samples and keeps what is known about them. SampleMetaDataRegistry::get has readMetaData
 * open a sample and stores the result; SampleFile pairs that entry with the files of its expansion
 * and makes new readers from it. A RawDataSource is opened, then loaded, then read from front to
 * back, and the SampleDataSource helpers reshape what readFrames delivers.
 */
#include "engine/sampler/SampleFiles.h"

#include "engine/content/ContentFiles.h"
#include "engine/framework/Singletons.h"
#include "engine/sampler/AudioReaders.h"
#include "engine/sampler/PlainWavStream.h"

namespace Vto
{
namespace
{
using Ostrak::getMember;
using Ostrak::getMemberOr;

constexpr char metadataExtension[] = ".vtos", audioExtension[] = ".vtor";

std::string swapExtension (std::string path, std::string const& from, std::string const& to)
{
    // Other paths come back as they are, so "a.wav" names both the sample and its sound.
    return hasExtension (path, from) ? path.replace (path.size() - from.size(), from.size(), to) : path;
}

// Each limit depends on the one before, so the order counts. In a sample of 1000 frames, start
// 900, length 500 and crossfade 80 become 900, 100 and 50. A loop of unknown type is stored as
// none, which getPlayedLoop does not return.
void addLoop (SampleMetaData& sample, int64_t start, int64_t length, int64_t crossfade, int type)
{
    start = std::clamp<int64_t> (start, 0, sample.frames);
    length = std::clamp<int64_t> (length, 0, sample.frames - start);
    crossfade = std::clamp<int64_t> (crossfade, 0, length / 2);
    bool const known = type == LoopDefinition::forward || type == LoopDefinition::pingPong;
    sample.loops.push_back (
        { (int32_t) start, (int32_t) length, (int32_t) crossfade, known ? type : (int32_t) LoopDefinition::none });
}

void readSamplerChunk (SampleMetaData& sample, juce::StringPairArray const& values)
{
    // The cast brings back a large unsigned value that was written as a negative one: -1 is
    // 4294967295.
    auto const number = [&] (juce::String const& key) { return (int64_t) (uint32_t) values[key].getLargeIntValue(); };

    // The fraction counts in parts of 2^32 to the semitone: 2147483648 is half of one, or 50
    // cents.
    if (values.containsKey ("MidiUnityNote"))
        sample.setRoot ((int32_t) number ("MidiUnityNote"),
                        (int32_t) std::lround (std::ldexp (100.0 * (double) number ("MidiPitchFraction"), -32)));

    // The count comes from the file and may be in the billions, so the first missing loop ends the
    // search.
    for (int i = 0; i < number ("NumSampleLoops"); ++i)
    {
        auto const loop = "Loop" + juce::String (i);
        if (! values.containsKey (loop + "Start"))
            break;

        // The end is the last frame of the loop, hence the 1: from 100 to 199 it is 100 frames
        // long.
        addLoop (sample, number (loop + "Start"), number (loop + "End") - number (loop + "Start") + 1, 0,
                 number (loop + "Type") == 1 ? LoopDefinition::pingPong : LoopDefinition::forward);
    }
}

void readDescription (SampleMetaData& sample, picojson::value const& json)
{
    // setRoot also overwrites the fine tuning, so "t" has to be read after it. Without either, the
    // sampler chunk's values stay.
    if (Ostrak::isNumber (getMember (json, "k")))
        sample.setRoot (getMemberOr (json, "k", 0), 0);

    sample.fineTune = getMemberOr (json, "t", sample.fineTune.load());

    // Even an empty array replaces the loops of the sampler chunk.
    if (getMember (json, "l").is<picojson::array>())
        sample.loops.clear();

    for (auto const& loop : Ostrak::getElements (getMember (json, "l")))
        addLoop (sample, getMemberOr (loop, "s", 0), getMemberOr (loop, "n", 0), getMemberOr (loop, "x", 0),
                 getMemberOr (loop, "m", 0));
}

std::unique_ptr<juce::InputStream> openAudio (FileSystem const* files, SampleMetaData const& sample)
{
    if (sample.onDisk)
        return openOnDisk (sample.filePath);
    return files != nullptr ? files->openFile (sample.filePath) : nullptr;
}

std::unique_ptr<SampleMetaData> readMetaData (VtoExpansion const* expansion, std::string const& path,
                                              std::string& unplayable)
{
    auto const* const files = expansion != nullptr ? expansion->files.get() : nullptr;
    auto sample = std::make_unique<SampleMetaData>();
    sample->path = path;
    sample->filePath = swapExtension (path, metadataExtension, audioExtension);
    sample->onDisk = files == nullptr;
    sample->expansionId = sample->onDisk ? "" : expansion->id;

    picojson::value description;

    if (sample->isRawSample() && files != nullptr)
        Ostrak::parseJson (description, files->loadToString (path));
    // A raw sample needs its JSON object, which is read only from an expansion; from disk, only
    // plain audio gets past this.
    if (! description.is<picojson::object>() && ! isPlainAudioPath (path))
        return nullptr;

    auto const reader = SampleFile::createReader (files, *sample);
    if (reader == nullptr)
    {
        // The first stream went into the failed attempt, so the file is opened again to name its
        // format.
        auto const audio = openAudio (files, *sample);
        unplayable = audio != nullptr ? PlainWavStream::findUnplayableFormat (*audio) : "";
        return nullptr;
    }

    sample->channels = std::min ((int32_t) reader->numChannels, 2);
    // The number fits, because createAudioReader refuses longer files.
    sample->frames = (int32_t) reader->lengthInSamples;
    sample->sampleRate = (uint32_t) reader->sampleRate;
    // addLoop clamps to the frames, so they have to be set by now. The description comes after the
    // chunk in order to override it.
    readSamplerChunk (*sample, reader->metadataValues);
    readDescription (*sample, description);
    return sample;
}
} // namespace

bool hasExtension (std::string const& path, std::string const& extension)
{
    // Compares from the back, and the size test keeps a short path from being read past its front.
    // Case counts.
    return path.size() >= extension.size() && std::equal (extension.rbegin(), extension.rend(), path.rbegin());
}

bool isPlainAudioPath (std::string const& path)
{
    return hasExtension (path, ".wav") || hasExtension (path, ".WAV") || hasExtension (path, ".flac")
           || hasExtension (path, ".FLAC");
}

LoopDefinition const* SampleMetaData::getPlayedLoop() const
{
    auto const* loop = getLoop (0);
    return loop != nullptr && loop->length > 0 && loop->type != LoopDefinition::none ? loop : nullptr;
}

bool SampleMetaData::isRawSample() const { return hasExtension (filePath, audioExtension); }

std::string SampleMetaData::getReferencePath (bool withExpansion) const
{
    // Expansion "Keys" and file "samples/a.vtor" give "<Keys>:samples/a.vtos".
    auto const prefix = withExpansion && ! expansionId.empty() ? "<" + expansionId + ">:" : "";
    return prefix + swapExtension (filePath, audioExtension, metadataExtension);
}

VtoExpansion const* SampleMetaData::findExpansion (VtoProject const& project) const
{
    return onDisk ? nullptr : project.findExpansion (expansionId);
}

void SampleMetaData::setRoot (int32_t key, int32_t cents)
{
    rootKey = std::clamp (key, -farthestRootKey, farthestRootKey);
    fineTune = cents;
    rootKeySet = true;
}

SampleMetaData* SampleMetaDataRegistry::get (VtoExpansion const* expansion, std::string const& askedPath)
{
    // Both files of a pair lead to the same entry.
    auto const path = swapExtension (askedPath, audioExtension, metadataExtension);
    // What the expansion does not hold is looked for on disk instead, under a key that names no
    // expansion.
    if (expansion != nullptr && (expansion->files == nullptr || ! expansion->files->isFile (path)))
        expansion = nullptr;

    auto const key = expansion != nullptr ? Key { expansion->path, expansion->id, path } : Key { "", "", path };
    auto& registry = *Ostrak::Executionner<SampleMetaDataRegistry>::require();
    // Held while the file is read, so that two threads cannot both load a new sample. Requests for
    // known ones wait too.
    std::lock_guard const guard (registry.mutex);

    if (auto const known = registry.entries.find (key); known != registry.entries.end())
        return known->second.get();

    std::string unplayable;
    auto sample = readMetaData (expansion, path, unplayable);

    // A sample that fails gets no entry and is read again at the next request, so this set limits
    // the alert to one per key.
    if (! unplayable.empty() && registry.named.insert (key).second)
        showEngineAlert ((expansion != nullptr ? expansion->path + "/" : "") + path + ": cannot play " + unplayable);

    // The entry owns the metadata; callers get a bare pointer to it.
    return sample != nullptr ? (registry.entries[key] = std::move (sample)).get() : nullptr;
}

SampleFile::SampleFile (VtoExpansion const* expansion, std::string const& path)
    : files (expansion != nullptr ? expansion->files.get() : nullptr),
      metadata (SampleMetaDataRegistry::get (expansion, path))
{
}

std::unique_ptr<juce::AudioFormatReader> SampleFile::createReader() const
{
    return metadata != nullptr ? createReader (files, *metadata) : nullptr;
}

std::unique_ptr<juce::AudioFormatReader> SampleFile::createReader (FileSystem const* files,
                                                                   SampleMetaData const& metadata)
{
    // readMetaData sets the frames only after a reader was made, so later readers can skip the
    // FLAC check.
    bool const seenBefore = metadata.frames > 0;

    return createAudioReader (openAudio (files, metadata), seenBefore);
}

int64_t SampleDataSource::readStereo (float* left, float* right, int64_t n)
{
    std::vector<float> interleaved ((size_t) (std::max<int64_t> (n, 0) * channels));
    auto const numRead = readFrames (interleaved.data(), n);

    for (int64_t i = 0; i < numRead; ++i)
    {
        left[i] = interleaved[(size_t) (i * channels)];
        // In mono this is the same value as the left one, in stereo the one after it.
        right[i] = interleaved[(size_t) (i * channels + channels - 1)];
    }
    return numRead;
}

int64_t SampleDataSource::readFramesPadded (float* buffer, int64_t n)
{
    auto const numRead = readFrames (buffer, n);
    // If 300 of 512 stereo frames were read, the 424 values from index 600 on are cleared.
    std::fill_n (buffer + numRead * channels, (n - numRead) * channels, 0.0f);
    return numRead;
}

RawDataSource::RawDataSource() = default;
RawDataSource::~RawDataSource() = default;

// Fetches the metadata only; frames come after load. The old reader is dropped, since it belongs
// to the previous file and its channels may differ.
bool RawDataSource::open (VtoExpansion const* expansion, std::string const& path)
{
    reader = nullptr;
    file = expansion != nullptr ? SampleFile (expansion, path) : SampleFile();
    channels = getMetaData() != nullptr ? getMetaData()->channels : 0;
    return getMetaData() != nullptr;
}

bool RawDataSource::load()
{
    reader = file.createReader();
    position = 0;
    return reader != nullptr;
}

int64_t RawDataSource::readFrames (float* interleaved, int64_t n)
{
    if (reader == nullptr)
        return 0;

    // With 1000 frames and position 900, a request for 256 gives 100 and the next one 0. The
    // position grows by the clamped count, so it does not pass the end.
    n = std::clamp<int64_t> (n, 0, getMetaData()->frames - position);
    readInterleaved (*reader, position, n, channels, interleaved);
    position += n;
    return n;
}
} // namespace Vto
