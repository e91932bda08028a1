// Samples as files: what is known of them, and reading them from start to end. Never on the audio thread.
//
// A ".vtos" is a JSON object with root key and loops, whose audio lies beside it as ".vtor". A ".wav" or ".flac" stands
// alone, in an expansion or, by an absolute path, on disk.
#pragma once

#include "engine/content/Project.h"

#include <atomic>
#include <map>
#include <mutex>
#include <set>
#include <tuple>

namespace juce
{
class AudioFormatReader;
}

namespace Vto
{
/** Lies within its sample's frames, with a crossfade of at most half its length. */
struct LoopDefinition
{
    enum Type : int32_t
    {
        forward,
        pingPong,
        none
    };

    int32_t start = 0, length = 0, crossfade = 0, type = forward;
};

constexpr int32_t farthestRootKey = 1000; // beyond any pitch, and sums of keys cannot overflow

struct SampleMetaData
{
    int getNumLoops() const { return (int) loops.size(); }
    LoopDefinition const* getLoop (int i) const { return i >= 0 && i < getNumLoops() ? &loops[(size_t) i] : nullptr; }
    LoopDefinition const* getPlayedLoop() const; // the first, unless it is empty or switched off
    bool isRawSample() const;                    // the audio is a ".vtor"

    /** What a patch calls the sample: "<id>:path" with the expansion. */
    std::string getReferencePath (bool withExpansion) const;
    VtoExpansion const* findExpansion (VtoProject const& project) const;

    float getRootNote() const { return (float) rootKey + (float) fineTune / 100; }
    void setRoot (int32_t key, int32_t cents);

    int32_t channels = 1, frames = 0; // of more than two channels the first two are read
    uint32_t sampleRate = 0;
    std::string filePath, path; // of the audio; as registered
    std::string expansionId;
    bool onDisk = false; // in no expansion; an empty id does not tell, since content need not have one
    std::vector<LoopDefinition> loops;

    // Loaders of any engine may retune a sample, so voices keep copies. Nothing is written back to the file.
    std::atomic<int32_t> rootKey { 60 }, fineTune { 0 }; // MIDI note; cents
    std::atomic<bool> rootKeySet { false }, modified { false };
};

/** Owns all metadata of the process, until the last engine goes. */
class SampleMetaDataRegistry
{
public:
    /** Reads it on first use. Null for a path without readable audio. */
    static SampleMetaData* get (VtoExpansion const* expansion, std::string const& path);

private:
    using Key = std::tuple<std::string, std::string, std::string>; // the expansion's place and id, the path

    std::mutex mutex;
    std::map<Key, std::unique_ptr<SampleMetaData>> entries;
    std::set<Key> named; // to the user, as samples in a format that cannot be played
};

/** A reference to one sample. */
class SampleFile
{
public:
    SampleFile() = default;
    SampleFile (VtoExpansion const* expansion, std::string const& path);

    SampleMetaData* getMetaData() const { return metadata; }

    // Null when the audio cannot be opened. AudioReaders.h has the class.
    std::unique_ptr<juce::AudioFormatReader> createReader() const;
    static std::unique_ptr<juce::AudioFormatReader> createReader (FileSystem const* files,
                                                                  SampleMetaData const& metadata);

private:
    FileSystem const* files = nullptr;
    SampleMetaData* metadata = nullptr;
};

/** Reads frames one after the other. Each call answers how many there were. */
class SampleDataSource
{
public:
    virtual ~SampleDataSource() = default;
    virtual int64_t readFrames (float* interleaved, int64_t n) = 0;

    int64_t readStereo (float* left, float* right, int64_t n); // one channel fills both
    int64_t readFramesPadded (float* buffer, int64_t n);       // zeroes the rest

    int channels = 0;
};

class RawDataSource : public SampleDataSource
{
public:
    RawDataSource();
    ~RawDataSource() override;

    bool open (VtoExpansion const* expansion, std::string const& path); // binds the metadata
    bool load();                                                        // opens the audio at its start
    SampleMetaData* getMetaData() const { return file.getMetaData(); }
    int64_t readFrames (float* interleaved, int64_t n) override;

private:
    SampleFile file;
    std::unique_ptr<juce::AudioFormatReader> reader;
    int64_t position = 0;
};

bool hasExtension (std::string const& path, std::string const& extension); // with its dot; case counts
bool isPlainAudioPath (std::string const& path);                           // WAV or FLAC, by its name
} // namespace Vto
