// A 16-bit stereo WAV file whose frames the caller appends.
#pragma once

#include <cstdint>
#include <cstdio>
#include <string>

namespace Vto
{
class WavWriter
{
public:
    explicit WavWriter (uint32_t sampleRate, int channels = 2);
    WavWriter (WavWriter const&) = delete;
    ~WavWriter() { close(); }

    /** Closes, then begins the file anew. An empty path, or one that cannot be written, leaves none open. */
    void open (std::string const& path);

    /** Interleaved frames. False when the disk or the format has no room for them all: the caller closes then. */
    bool append (int16_t const* samples, uint32_t numFrames);

    /** Puts the sizes into the header: of the whole frames that have reached the disk. */
    void close();
    void setSampleRate (uint32_t rate);

    std::FILE* file = nullptr; // takes little-endian frames: left, right
    uint32_t frames = 0;       // counted up by whoever writes one

private:
    uint32_t getFrameSize() const;
    uint32_t getMaxFrames() const;
    void dropUnwrittenFrames();
    bool writeHeader();

    uint32_t sampleRate, channels;
};
} // namespace Vto
