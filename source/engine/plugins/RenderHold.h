// Keeps the rendering thread out of an instrument while plug-ins, links or settings change.
#pragma once

#include <atomic>
#include <cstdint>

namespace Vto
{

class VtoInstrument;

/** One for each instrument. */
class RenderGate
{
public:
    /** Closes the gate, then waits for the blocks in progress on other threads. */
    void hold();
    void release();

    /** So far. */
    uint32_t getNumHolds() const { return numHolds; }

    /** The rendering thread's side, around one block. It never waits. */
    class Block
    {
    public:
        explicit Block (RenderGate& gate);
        Block (Block const&) = delete;
        ~Block();

        /** False while the gate is held: render silence. */
        explicit operator bool() const { return open; }

    private:
        friend class RenderGate;

        RenderGate& gate;
        bool open;
        Block const* const outer; // of the same thread
    };

private:
    std::atomic<int> holds { 0 }, rendering { 0 };
    std::atomic<uint32_t> numHolds { 0 };
};

/** A scope in which the instrument does not render; may be nested. Inside: no file, no alert, no waiting. */
class RenderHold
{
public:
    /** Without an instrument there is nothing to hold. */
    explicit RenderHold (VtoInstrument* instrument);
    RenderHold (RenderHold const&) = delete;
    ~RenderHold();

private:
    VtoInstrument* instrument;
};

} // namespace Vto
