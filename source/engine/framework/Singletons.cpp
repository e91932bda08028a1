#include "engine/framework/Singletons.h"

#include <memory>

namespace Ostrak
{
namespace
{
// A list without a destructor: what is made while no engine lives, as in tools and tests, stays until the process ends.
struct Registration
{
    IExecutionner* holder;
    Registration* older;
};

Registration* newest = nullptr;
} // namespace

std::recursive_mutex& IExecutionner::getMutex()
{
    static std::recursive_mutex mutex;
    return mutex;
}

void IExecutionner::registerExecutionner (IExecutionner* holder)
{
    std::lock_guard const guard (getMutex());
    newest = new Registration { holder, newest };
}

void IExecutionner::destroyExecutionners (int key)
{
    std::lock_guard const guard (getMutex());

    while (key == 0 && newest != nullptr)
    {
        std::unique_ptr<Registration> const ended (newest);
        newest = ended->older;
        delete ended->holder;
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
