#include "engine/framework/Singletons.h"

#include <vector>

namespace Ostrak
{
namespace
{
std::vector<IExecutionner*>& holders()
{
    static std::vector<IExecutionner*> list;
    return list;
}
} // namespace

std::recursive_mutex& IExecutionner::getMutex()
{
    static std::recursive_mutex mutex;
    return mutex;
}

void IExecutionner::registerExecutionner (IExecutionner* holder)
{
    std::lock_guard const guard (getMutex());
    holders().push_back (holder);
}

void IExecutionner::destroyExecutionners (int key)
{
    std::lock_guard const guard (getMutex());

    while (key == 0 && ! holders().empty())
    {
        auto* const newest = holders().back();
        holders().pop_back();
        delete newest;
    }
}

std::atomic<uint64_t> globalRandomState { 568731 };

uint32_t nextRandom()
{
    // Two threads may draw the same number, which is as good as any other.
    auto const state = globalRandomState.load (std::memory_order_relaxed) * 1664525 + 1013904223;
    globalRandomState.store (state, std::memory_order_relaxed);
    return (uint32_t) state;
}
} // namespace Ostrak
