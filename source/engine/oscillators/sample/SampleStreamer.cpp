/*
 * Fills rings with stereo frames on a background thread, while voices claim and give back streams
 * without a lock. A stream passes from free through starting to reading in start(), to ended in
 * end(), and back to free in close(); the state decides who may claim, fill or close it. A
 * semaphore wakes the thread, which then goes round the list until no ring takes more.
 */
#include "engine/oscillators/sample/SampleStreamer.h"

#include "engine/framework/Singletons.h"
#include "engine/sampler/AudioReaders.h"

namespace Vto
{
namespace
{
constexpr int64_t framesPerTurn = 4096;

/** False when the ring is full or the sample at its end. What cannot be read goes on as silence. */
bool fill (SampleStream& stream)
{
    auto const& sample = *stream.zone->metadata;
    // A turn writes one unbroken piece, so it also ends where the ring wraps: with a ring of 32768
    // frames and 30000 written, at most 2768.
    int64_t const written = stream.written, room = stream.ringLength - (written - stream.consumed);
    int64_t const frames =
        std::min ({ framesPerTurn, room, sample.frames - written, stream.ringLength - written % stream.ringLength });

    if (frames <= 0)
        return false;

    // The flag is set even when no reader comes back, so a failed opening is not repeated at each
    // turn.
    if (! std::exchange (stream.opened, true))
        stream.reader = SampleFile::createReader (stream.zone->files, sample);

    if (stream.reader != nullptr)
        readInterleaved (*stream.reader, written, frames, 2, stream.frameAt (written));
    else
        std::fill_n (stream.frameAt (written), 2 * frames, 0.0f);

    stream.written = written + frames;
    return true;
}

void close (SampleStream& stream)
{
    stream.reader = nullptr;
    stream.opened = false;

    // Once the state is free, start() may store another map here, so the pointer is copied first.
    // The use is dropped last, since the map may be deleted after that.
    auto* const map = stream.map;
    stream.state = SampleStream::free;
    --map->uses;
}
} // namespace

SampleStream::SampleStream (int64_t length) : ringLength (length) { ring.resize ((size_t) (2 * length)); }
SampleStream::~SampleStream() = default;

SampleStreamerThread* SampleStreamerThread::get() { return Ostrak::Executionner<SampleStreamerThread>::pointer; }
SampleStreamerThread& SampleStreamerThread::require() { return *Ostrak::Executionner<SampleStreamerThread>::require(); }

SampleStreamerThread::SampleStreamerThread()
{
    sem_init (&alarm, 0, 0);
    thread = std::thread ([this] { run(); });
}

SampleStreamerThread::~SampleStreamerThread()
{
    stopping = true;
    sem_post (&alarm);
    thread.join();
    sem_destroy (&alarm);

    for (auto* stream = streams.load(); stream != nullptr;)
        delete std::exchange (stream, stream->next);
}

void SampleStreamerThread::reserve (size_t count, int bits)
{
    std::lock_guard const guard (reserving);

    // Streams are kept after a release: 40 reserved and released, then 48 reserved, makes only 8
    // new ones.
    for (numReserved += count; numStreams < numReserved; ++numStreams)
    {
        auto* const stream = new SampleStream (ringLengthFor (bits));
        stream->next = streams;
        streams = stream;
    }
}

void SampleStreamerThread::release (size_t count)
{
    std::lock_guard const guard (reserving);
    numReserved -= count;
}

SampleStream* SampleStreamerThread::start (MultiSample& map, Zone const& zone)
{
    for (auto* stream = streams.load(); stream != nullptr; stream = stream->next)
    {
        if (auto expected = SampleStream::free;
            ! stream->state.compare_exchange_strong (expected, SampleStream::starting))
            continue;

        ++map.uses;
        stream->map = &map;
        stream->zone = &zone;
        stream->written = stream->consumed = zone.headLength();
        // This comes last, since from here on the thread reads the fields set above.
        stream->state = SampleStream::reading;
        wake();
        return stream;
    }

    return nullptr;
}

void SampleStreamerThread::end (SampleStream* stream)
{
    stream->state = SampleStream::ended;
    wake();
}

void SampleStreamerThread::wake()
{
    if (! workPending.exchange (true))
        sem_post (&alarm);
}

void SampleStreamerThread::run()
{
    do
    {
        sem_wait (&alarm);
        // Cleared before the pass, so that a wake() during it posts again and is not lost.
        workPending = false;

        while (serveAll())
            continue;
    } while (! stopping);
}

// A little for each in turn, so that a new stream does not wait for another's whole ring.
bool SampleStreamerThread::serveAll()
{
    bool wroteAny = false;

    for (auto* stream = streams.load(); stream != nullptr; stream = stream->next)
    {
        if (auto const state = stream->state.load(); state == SampleStream::reading)
            wroteAny |= fill (*stream);
        else if (state == SampleStream::ended)
            close (*stream);
    }

    return wroteAny;
}
} // namespace Vto
