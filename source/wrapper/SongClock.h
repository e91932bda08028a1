#pragma once

#include <atomic>

// Some hosts send no audio while their song stands. Such a stop shows afterwards: the song plays on from another place
// than the one that it would have reached by now.
class SongClock
{
public:
    // In seconds.
    struct Block
    {
        double place, length; // in the song
        bool isOffline;
    };

    // Ahead of each block of a song that plays.
    void Follow (const Block&, double now);

    // The host has suspended the plug-in, and may go on at once. Any thread.
    void Suspend() { wasSuspended = true; }

    // Whether the song has stood since the last call.
    bool TakeStop() { return hasStood.exchange (false); }

private:
    std::atomic<bool> wasSuspended { false }, hasStood { false };
    double nextPlace = 0, nextTime = 0;
};
