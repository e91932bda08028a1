/*
 * Decodes both ends of a FLAC stream with libFLAC and compares their channel counts with the
 * header's. connect gives the decoder callbacks that share one Check: some serve the stream, the
 * others note what was decoded. flacMatchesItsHeader then drives the decoder through the header,
 * the first frame and the last.
 */
#include "engine/sampler/FlacCheck.h"

#include <FLAC/stream_decoder.h>

namespace Vto
{
namespace
{
struct Check
{
    juce::InputStream& file;
    FLAC__StreamMetadata_StreamInfo header {};
    bool sawFrame = false, channelsAgree = true;
};

Check& checkOf (void* context) { return *static_cast<Check*> (context); }

void connect (FLAC__StreamDecoder* decoder, Check& check)
{
    // Lambdas that capture nothing turn into the plain function pointers that libFLAC takes, so
    // the Check has to travel as the context.
    auto const read = [] (auto*, FLAC__byte* buffer, size_t* size, void* context)
    {
        *size = (size_t) std::max (checkOf (context).file.read (buffer, (int) *size), 0);
        // A failed read, negative in JUCE, counts as 0 bytes and so as the end of the file.
        return *size > 0 ? FLAC__STREAM_DECODER_READ_STATUS_CONTINUE : FLAC__STREAM_DECODER_READ_STATUS_END_OF_STREAM;
    };
    auto const seek = [] (auto*, FLAC__uint64 position, void* context)
    {
        checkOf (context).file.setPosition ((juce::int64) position);
        return FLAC__STREAM_DECODER_SEEK_STATUS_OK;
    };
    auto const tell = [] (auto*, FLAC__uint64* position, void* context)
    {
        *position = (FLAC__uint64) checkOf (context).file.getPosition();
        return FLAC__STREAM_DECODER_TELL_STATUS_OK;
    };
    auto const measure = [] (auto*, FLAC__uint64* length, void* context)
    {
        *length = (FLAC__uint64) checkOf (context).file.getTotalLength();
        return FLAC__STREAM_DECODER_LENGTH_STATUS_OK;
    };
    auto const atEnd = [] (auto*, void* context) -> FLAC__bool { return checkOf (context).file.isExhausted(); };

    auto const takeFrame = [] (auto*, FLAC__Frame const* frame, auto*, void* context)
    {
        auto& seen = checkOf (context);
        seen.sawFrame = true;
        // One frame that disagrees settles it, since later ones cannot set the flag again.
        seen.channelsAgree &= frame->header.channels == seen.header.channels;
        return FLAC__STREAM_DECODER_WRITE_STATUS_CONTINUE;
    };
    // Unless told otherwise, libFLAC passes on only the STREAMINFO block, so this member of the
    // union is the valid one.
    auto const takeHeader = [] (auto*, FLAC__StreamMetadata const* block, void* context)
    { checkOf (context).header = block->data.stream_info; };
    auto const ignoreError = [] (auto*, auto, void*) {};

    FLAC__stream_decoder_init_stream (decoder, read, seek, tell, measure, atEnd, takeFrame, takeHeader, ignoreError,
                                      &check);
}
} // namespace

bool flacMatchesItsHeader (juce::InputStream& file)
{
    // Declared before the decoder, which keeps its address, so that it is destroyed after it.
    Check check { file };
    std::unique_ptr<FLAC__StreamDecoder, void (*) (FLAC__StreamDecoder*)> const decoder (FLAC__stream_decoder_new(),
                                                                                         FLAC__stream_decoder_delete);
    if (decoder == nullptr || ! file.setPosition (0))
        return false;

    connect (decoder.get(), check);

    if (! FLAC__stream_decoder_process_until_end_of_metadata (decoder.get())
        || ! FLAC__stream_decoder_process_single (decoder.get()))
        return false;

    // A file that was written into a pipe does not tell its length; JUCE counts its frames.
    auto const length = check.header.total_samples;
    // The seek decodes the frame that holds the last sample, 44099 of 44100, and passes it to
    // takeFrame, so channelsAgree has to be read after it. sawFrame is needed because reaching the
    // end without a frame is no error to libFLAC.
    return check.sawFrame && (length == 0 || FLAC__stream_decoder_seek_absolute (decoder.get(), length - 1))
           && check.channelsAgree;
}
} // namespace Vto
