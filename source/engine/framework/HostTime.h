// The host's transport and musical position, kept from the start of the newest block for all who ask.

#pragma once

#include "engine/framework/Vst2.h"

#include <array>
#include <atomic>
#include <cstring>
#include <optional>

namespace Ostrak
{
/** A sequence lock: the one writer never waits, and a reader that it disturbed reads again. */
class HostTime
{
public:
    /** Rendering thread. Null: the host tells no time. */
    void set (VstTimeInfo const* time)
    {
        if (time != nullptr)
        {
            Words copy;
            std::memcpy (copy.data(), time, sizeof (copy));
            auto const before = sequence.load (std::memory_order_relaxed);
            sequence.store (before + 1, std::memory_order_relaxed); // who reads a new word sees this, too

            for (size_t i = 0; i < copy.size(); ++i)
                words[i].store (copy[i], std::memory_order_release);

            sequence.store (before + 2, std::memory_order_release);
        }

        known.store (time != nullptr, std::memory_order_release);
    }

    /** Rendering thread: how often the host has told one. */
    uint32_t getNumTold() const { return sequence / 2; }

    /** Any thread. */
    std::optional<VstTimeInfo> get() const
    {
        if (! known)
            return {};

        Words copy;
        uint32_t before;

        do
        {
            before = sequence;

            for (size_t i = 0; i < copy.size(); ++i)
                copy[i] = words[i].load (std::memory_order_acquire);
        } while (before % 2 != 0 || before != sequence);

        VstTimeInfo time;
        std::memcpy (static_cast<void*> (&time), copy.data(), sizeof (copy));
        return time;
    }

private:
    using Words = std::array<uint64_t, sizeof (VstTimeInfo) / sizeof (uint64_t)>;
    static_assert (sizeof (Words) == sizeof (VstTimeInfo));

    std::array<std::atomic<uint64_t>, std::tuple_size_v<Words>> words {};
    std::atomic<uint32_t> sequence { 0 }; // odd during a write
    std::atomic<bool> known { false };
};
} // namespace Ostrak
