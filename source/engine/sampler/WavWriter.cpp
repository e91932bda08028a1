/*
 * Writes a header for zero frames, lets frames follow it, and returns to the start at close to put
 * in the real sizes. Between the two, the frame count is the only record of the length, so it must
 * match what went into the stream.
 */
#include "engine/sampler/WavWriter.h"

#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <tuple>

namespace Vto
{
namespace
{
constexpr uint32_t bytesPerSample = 2, restOfHeader = 36; // what the RIFF size counts besides the frames
constexpr off_t headerSize = 44;

std::string littleEndian (uint32_t value, int numBytes)
{
    std::string bytes;
    // Lowest byte first: 36 in four bytes is 36, 0, 0, 0.
    for (int i = 0; i < numBytes; ++i)
        bytes += (char) (value >> 8 * i);
    return bytes;
}
} // namespace

WavWriter::WavWriter (uint32_t sampleRate, int channels)
    : sampleRate (sampleRate), channels ((uint32_t) std::max (channels, 1))
{
}

void WavWriter::open (std::string const& path)
{
    close();
    if (path.empty())
        return;

    frames = 0;
    file = std::fopen (path.c_str(), "wb+");
    if (file == nullptr || writeHeader())
        return;

    close();
    // The file was already created, or emptied, by opening it.
    std::remove (path.c_str()); // without a header it is no sound file
}

bool WavWriter::append (int16_t const* samples, uint32_t numFrames)
{
    static_assert (__BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__);

    // The count is public and may have passed the maximum; the inner minimum keeps the subtraction
    // from wrapping round. Needs an open file.
    uint32_t const fitting = std::min (numFrames, getMaxFrames() - std::min (frames, getMaxFrames()));
    // With a frame as the unit, the answer counts whole frames.
    auto const written = (uint32_t) std::fwrite (samples, getFrameSize(), fitting, file);
    frames += written;
    return written == numFrames;
}

void WavWriter::close()
{
    if (file == nullptr)
        return;

    dropUnwrittenFrames();
    writeHeader();
    std::fclose (file);
    file = nullptr;
}

// Reaches an open file when close() rewrites the header.
void WavWriter::setSampleRate (uint32_t rate) { sampleRate = rate; }

uint32_t WavWriter::getFrameSize() const { return channels * bytesPerSample; }
// The RIFF size has 32 bits: in stereo that allows 1073741814 frames.
uint32_t WavWriter::getMaxFrames() const { return (UINT32_MAX - restOfHeader) / getFrameSize(); }

// The stream's buffer takes frames that a full disk refuses later, possibly in the middle of one.
void WavWriter::dropUnwrittenFrames()
{
    struct stat status;
    // Flushing comes first, since only then does a refusal of the buffered rest show.
    bool const failed = std::fflush (file) != 0 || std::ferror (file) != 0;

    if (! failed || fstat (fileno (file), &status) != 0 || status.st_size < headerSize)
        return;

    // Of 1050 bytes in stereo, 1006 follow the header: 251 whole frames, and the file is cut to
    // 1048 bytes.
    frames = (uint32_t) std::min<off_t> (frames, (status.st_size - headerSize) / getFrameSize());
    std::ignore = ftruncate (fileno (file), headerSize + (off_t) frames * getFrameSize());
}

bool WavWriter::writeHeader()
{
    constexpr uint32_t formatSize = 16, pcm = 1;
    uint32_t const frameSize = getFrameSize(), dataSize = std::min (frames, getMaxFrames()) * frameSize;

    auto const header = "RIFF" + littleEndian (restOfHeader + dataSize, 4) + "WAVEfmt " + littleEndian (formatSize, 4)
                        + littleEndian (pcm, 2) + littleEndian (channels, 2) + littleEndian (sampleRate, 4)
                        + littleEndian (sampleRate * frameSize, 4) + littleEndian (frameSize, 2)
                        + littleEndian (8 * bytesPerSample, 2) + "data" + littleEndian (dataSize, 4);

    return std::fseek (file, 0, SEEK_SET) == 0 && std::fwrite (header.data(), header.size(), 1, file) == 1
           && std::fflush (file) == 0;
}
} // namespace Vto
