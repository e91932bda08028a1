// Objects and sample buffers that are made ahead, so that the rendering thread need not allocate.

#pragma once

#include "engine/framework/Registry.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

namespace Ostrak
{
/** The free voices of a manager, for one thread at a time. Whoever makes the objects fills items and sets top. */
template <class T, class Lock = DummyMutex>
class LockFreePtrPool
{
public:
    explicit LockFreePtrPool (size_t capacity) : items (capacity) {}

    /** The last free object, null when none is free. */
    T* pop() { return top == 0 ? nullptr : items[--top]; }

    /** An object that is free already stays as it is. */
    void push (T* object)
    {
        auto const taken = std::find (items.begin() + (std::ptrdiff_t) top, items.end(), object);
        if (taken != items.end())
            std::swap (*taken, items[top++]);
    }

    std::vector<T*> items; // every object; items[0 .. top) are free
    size_t top = 0;
};

/** Objects that any thread takes and returns without a lock. Only a pool that has run empty allocates. */
template <class T, class Lock = DummyMutex>
class LockFreePtrVectorPool
{
public:
    explicit LockFreePtrVectorPool (size_t growBy = 16) : growBy (growBy) {}
    virtual ~LockFreePtrVectorPool() = default; // deletes every object, returned or not

    /** Adds that many value-initialised objects. */
    void fill (size_t count)
    {
        std::lock_guard<std::mutex> const guard (growing);

        for (size_t i = 0; i < count; ++i)
        {
            auto const number = (uint32_t) total + 1;
            auto& shelf = shelves[shelfOf (number)];
            if (shelf.empty())
                shelf.resize (number);

            slot (number) = std::make_unique<Node>();
            slot (number)->poolNumber = number;
            ++total;
            pushFree (*slot (number));
        }
    }

    /** Null only when the pool is empty and may not grow. */
    T* acquire()
    {
        std::lock_guard<Lock> const guard (lock);
        Node* node = popFree();

        for (; node == nullptr && growBy > 0; node = popFree())
            fill (growBy);

        if (node != nullptr)
            ++inUse;
        return node;
    }

    void release (T* object)
    {
        if (object == nullptr)
            return;

        std::lock_guard<Lock> const guard (lock);
        --inUse;
        pushFree (*static_cast<Node*> (object));
    }

    size_t getTotal() const { return total; } // objects made so far
    size_t getInUse() const { return inUse; }

private:
    struct Node final : T
    {
        uint32_t poolNumber = 0; // from 1; 0 ends the free list
        std::atomic<uint32_t> nextFree { 0 };
    };

    // Shelf k holds the numbers from 2^k up, so that growing moves nothing that another thread reads.
    static size_t shelfOf (uint32_t number) { return (size_t) (31 - __builtin_clz (number)); }
    std::unique_ptr<Node>& slot (uint32_t number)
    {
        return shelves[shelfOf (number)][number - (1u << shelfOf (number))];
    }

    // The head counts its changes in the upper half: an object that left and came back meanwhile is noticed.
    static uint64_t nextHead (uint64_t old, uint32_t number) { return ((old >> 32) + 1) << 32 | number; }

    void pushFree (Node& node)
    {
        auto old = head.load();
        do
            node.nextFree = (uint32_t) old;
        while (! head.compare_exchange_weak (old, nextHead (old, node.poolNumber)));
    }

    Node* popFree()
    {
        for (auto old = head.load(); (uint32_t) old != 0;)
        {
            Node* const node = slot ((uint32_t) old).get();
            if (head.compare_exchange_weak (old, nextHead (old, node->nextFree)))
                return node;
        }
        return nullptr;
    }

    size_t const growBy;
    std::array<std::vector<std::unique_ptr<Node>>, 32> shelves;
    std::atomic<uint64_t> head { 0 };
    std::atomic<size_t> total { 0 }, inUse { 0 };
    std::mutex growing;
    Lock lock;
};

/** Zeroed rows of samples, each aligned to 32 bytes. Resized off the rendering thread. */
class IBlockSizeBuffers
{
public:
    IBlockSizeBuffers (int numChannels, int numFrames);
    void setBlockSize (int numFrames);
    std::vector<float*> channels;       // channels.data() is the float** that voices take
    std::vector<uint32_t> cleanLengths; // per channel: leading samples known to be zero; owners keep it
    int size = 0;

private:
    std::vector<float> storage;
};
} // namespace Ostrak
