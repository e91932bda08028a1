#pragma once

/** Counts what an audio thread must not do, on the thread that creates the probe and for as long as it lives.
    The sanitizers replace the same library functions, so under them every count stays 0. */
class RealtimeProbe
{
public:
    RealtimeProbe();
    RealtimeProbe (const RealtimeProbe&) = delete;
    ~RealtimeProbe();

    long GetAllocations() const; // memory taken or given back
    long GetLocks() const;       // mutexes locked; a try does not count
    long GetWaits() const;       // sleeps, yields and waits for a condition
};
