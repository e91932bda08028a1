// What all engines of a process share: objects made on first use, and one random generator.

#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

namespace Ostrak
{
class IExecutionner
{
public:
    virtual ~IExecutionner() = default;
    static void registerExecutionner (IExecutionner* holder);
    static void destroyExecutionners (int key); // key 0 deletes them all, newest first; any other does nothing
    static std::recursive_mutex& getMutex();    // hosts create and delete instances on several threads
};

/** Owns the one T of the process, from its first use until the last engine goes. */
template <class T>
class Executionner : public IExecutionner
{
public:
    ~Executionner() override { delete pointer.exchange (nullptr); }
    virtual T* getInstance() { return require(); }

    /** Takes no lock once the object is there. */
    static T* require()
    {
        if (pointer == nullptr)
        {
            std::lock_guard const guard (getMutex());

            if (pointer == nullptr)
            {
                pointer = new T;
                registerExecutionner (new Executionner<T>);
            }
        }

        return pointer;
    }

    inline static std::atomic<T*> pointer { nullptr };
};

extern std::atomic<uint64_t> globalRandomState; // 568731 at load
uint32_t nextRandom();                          // one step; the low 32 bits of the new state
} // namespace Ostrak
