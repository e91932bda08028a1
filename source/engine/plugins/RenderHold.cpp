#include "engine/plugins/RenderHold.h"

#include "engine/plugins/Instrument.h"

#include <thread>

namespace Vto
{
namespace
{
thread_local RenderGate::Block const* innermostBlock = nullptr;
}

// Each side raises its own count before it looks at the other's, so at least one of them sees the other.
void RenderGate::hold()
{
    ++holds;

    int ownBlocks = 0;
    for (auto* block = innermostBlock; block != nullptr; block = block->outer)
        if (block->open && &block->gate == this)
            ++ownBlocks;

    while (rendering > ownBlocks)
        std::this_thread::yield();

    ++numHolds; // not before: a block in progress would take it for an edit that is done, and the next one would click
}

void RenderGate::release() { --holds; }

RenderGate::Block::Block (RenderGate& gate) : gate (gate), outer (innermostBlock)
{
    ++gate.rendering;
    open = gate.holds == 0;

    if (! open)
        --gate.rendering;

    innermostBlock = this;
}

RenderGate::Block::~Block()
{
    innermostBlock = outer;

    if (open)
        --gate.rendering;
}

RenderHold::RenderHold (VtoInstrument* instrument) : instrument (instrument) { instrument->gate.hold(); }

RenderHold::~RenderHold() { instrument->gate.release(); }

} // namespace Vto
