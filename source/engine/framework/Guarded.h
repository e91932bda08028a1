// One object that readers use while a writer replaces it. Readers never wait.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <thread>

namespace Vto
{

template <class T>
class Guarded
{
public:
    /** Keeps the object that it found alive for as long as it lives itself. */
    class Reader
    {
    public:
        explicit Reader (Guarded const& g) : guarded (g)
        {
            guarded.enter();
            object = guarded.current.load();
        }

        Reader (Reader const&) = delete;
        ~Reader() { guarded.leave(); }

        explicit operator bool() const { return object != nullptr; }
        T* operator->() const { return object; }
        T& operator*() const { return *object; }

    private:
        Guarded const& guarded;
        T* object;
    };

    ~Guarded() { delete current.exchange (nullptr); }

    Reader read() const { return Reader (*this); }

    /** Waits for the readers of the old object and deletes it: never call it while reading the same one. */
    void publish (std::unique_ptr<T> fresh)
    {
        std::unique_ptr<T> const old (current.exchange (fresh.release()));
        ++count;

        while (readers != 0)
            std::this_thread::yield();
    }

    /** Tells a new object at an old address apart. */
    uint32_t generation() const { return count; }

    void enter() const { ++readers; }
    void leave() const { --readers; }

private:
    std::atomic<T*> current { nullptr };
    mutable std::atomic<int64_t> readers { 0 };
    std::atomic<uint32_t> count { 0 };
};

} // namespace Vto
