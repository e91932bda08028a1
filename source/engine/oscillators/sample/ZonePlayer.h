// Plays the sample of one zone: from memory, or from its head in memory and then from a stream.
#pragma once

#include "engine/oscillators/sample/SampleLoopReader.h"
#include "engine/oscillators/sample/SampleStreamer.h"

namespace Vto
{
/** It plays for as long as its voice holds the zone's map. */
class ZonePlayer
{
public:
    ~ZonePlayer() { stop(); }

    /** Only a host that renders offline can be kept waiting, here and in render(), for what has not been read yet. */
    void start (MultiSample& map, Zone const& toPlay, float hzOfRootNote, bool mayWait)
    {
        stop();
        zone = &toPlay;
        reader = {};
        isStuck = false;
        framesPerRootCycle = (double) zone->metadata->sampleRate / hzOfRootNote;

        if (zone->isStreamed())
        {
            auto& streamer = *SampleStreamerThread::get();
            auto const isStarted = [&] { return (stream = streamer.start (map, *zone)) != nullptr; };

            if (! isStarted() && mayWait)
                streamer.waitUntil (isStarted);

            return;
        }

        framesPerRootCycle *= zone->data->speedFactor;
        reader.setSample (*zone->data);

        if (auto const* loop = zone->metadata->getPlayedLoop())
            reader.setLoop (loop->start, loop->start + loop->length - 1, loop->crossfade);
    }

    void stop()
    {
        zone = nullptr;

        if (stream != nullptr)
            SampleStreamerThread::get()->end (std::exchange (stream, nullptr));
    }

    Zone const* getZone() const { return zone; } // null when it is stopped

    void setPitch (float hz, float rate) { reader.setIncrement (hz * framesPerRootCycle / rate); }

    /** Calls output (i, frame) for those of the frames that there are. False, and stopped, once the sample has ended.
     */
    template <class Output>
    bool render (int frames, SampleLoopReader::Fade loopFade, bool mayWait, Output const& output)
    {
        bool const goesOn =
            zone->isStreamed() ? playStreamed (frames, mayWait, output) : playFromMemory (frames, loopFade, output);

        if (! goesOn)
            stop();

        return goesOn;
    }

private:
    template <class Output>
    bool playFromMemory (int frames, SampleLoopReader::Fade loopFade, Output const& output)
    {
        auto const& sample = *zone->metadata;

        if (auto const* loop = sample.getPlayedLoop())
            return reader.render (loop->type, loopFade, frames, output);

        float const* data = zone->data->samples.data();
        int64_t const channels = sample.channels;
        auto const frameAt = [=] (int64_t i) { return Stereo (data[i * channels], data[(i + 1) * channels - 1]); };

        playUpTo (sample.frames, 0, frames, frameAt, output);
        return reader.position < sample.frames - 1;
    }

    /** In real time the note is silent until its frames arrive, and loses none of them. Without a stream there is only
       the head. */
    template <class Output>
    bool playStreamed (int frames, bool mayWait, Output const& output)
    {
        int64_t const headLength = zone->headLength();
        int64_t const length = stream != nullptr ? zone->metadata->frames : headLength;

        float const *head = zone->head.data(), *ring = stream != nullptr ? stream->frameAt (0) : head;
        int64_t const ringMask = stream != nullptr ? stream->ringLength - 1 : 0;

        auto const frameAt = [=] (int64_t i)
        {
            float const* frame = i < headLength ? head + 2 * i : ring + 2 * (i & ringMask);
            return Stereo (frame[0], frame[1]);
        };

        for (int done = 0;;)
        {
            int64_t const arrived = stream != nullptr ? stream->written.load() : headLength;
            done = playUpTo (arrived, done, frames, frameAt, output);
            noteConsumed (arrived, headLength, length);

            if (done == frames || arrived >= length || ! mayWait || isStuck)
                return reader.position < (double) (length - 1);

            isStuck = ! SampleStreamerThread::get()->waitUntil ([&] { return stream->written > arrived; });
        }
    }

    void noteConsumed (int64_t arrived, int64_t headLength, int64_t length)
    {
        auto const played = (int64_t) reader.position;

        if (stream == nullptr || played < headLength)
            return;

        stream->consumed = played;

        if (arrived < length && arrived - played < stream->ringLength / 2)
            SampleStreamerThread::get()->wake();
    }

    /** Straight ahead, for as long as both frames around the position are among the available ones. Answers where it
        stopped. */
    template <class FrameAt, class Output>
    int playUpTo (int64_t available, int from, int frames, FrameAt const& frameAt, Output const& output)
    {
        double const last = (double) (available - 1), increment = reader.increment;
        double position = reader.position;
        int i = from;

        for (; i < frames && position < last; ++i, position += increment)
        {
            auto const whole = (int64_t) position;
            Stereo const here = frameAt (whole);
            output (i, here + (frameAt (whole + 1) - here) * (float) (position - (double) whole));
        }

        reader.position = position;
        return i;
    }

    Zone const* zone = nullptr;
    SampleStream* stream = nullptr;
    SampleLoopReader reader; // its position and increment also serve samples without a loop
    double framesPerRootCycle = 0;
    bool isStuck = false; // a wait was in vain, and is not tried again
};
} // namespace Vto
