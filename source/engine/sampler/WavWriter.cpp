#include "engine/sampler/WavWriter.h"

#include <algorithm>

namespace Vto
{
namespace
{
constexpr uint32_t bytesPerSample = 2, restOfHeader = 36; // what the RIFF size counts besides the frames

std::string littleEndian (uint32_t value, int numBytes)
{
    std::string bytes;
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
    if (file != nullptr && ! writeHeader())
        close();
}

void WavWriter::close()
{
    if (file == nullptr)
        return;

    writeHeader();
    std::fclose (file);
    file = nullptr;
}

void WavWriter::setSampleRate (uint32_t rate) { sampleRate = rate; }

bool WavWriter::writeHeader()
{
    constexpr uint32_t formatSize = 16, pcm = 1;
    uint32_t const frameSize = channels * bytesPerSample;
    uint32_t const dataSize = std::min (frames, (UINT32_MAX - restOfHeader) / frameSize) * frameSize;

    auto const header = "RIFF" + littleEndian (restOfHeader + dataSize, 4) + "WAVEfmt " + littleEndian (formatSize, 4)
                        + littleEndian (pcm, 2) + littleEndian (channels, 2) + littleEndian (sampleRate, 4)
                        + littleEndian (sampleRate * frameSize, 4) + littleEndian (frameSize, 2)
                        + littleEndian (8 * bytesPerSample, 2) + "data" + littleEndian (dataSize, 4);

    return std::fseek (file, 0, SEEK_SET) == 0 && std::fwrite (header.data(), header.size(), 1, file) == 1;
}
} // namespace Vto
