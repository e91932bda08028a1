/*
 * Stores a callable in a fixed buffer and reaches it through a table of functions made for its
 * type. The constructor builds the callable in place and picks the table; a move hands both over
 * and leaves the source empty. The table pointer alone tells whether the buffer holds anything.
 */
#pragma once

#include <cstddef>
#include <new>
#include <type_traits>
#include <utility>

// A call that is kept inside the item, so that posting it never allocates.
class QueueItem
{
public:
    // Where pointers take 8 bytes, eight captured pointers fill this and a ninth fails to compile.
    static constexpr std::size_t captureSize = 64;

    QueueItem() = default;

    // The invocable condition keeps this template from taking a QueueItem, which cannot be called,
    // in place of the move constructor.
    template <class F, class Call = std::decay_t<F>, class = std::enable_if_t<std::is_invocable_v<Call&>>>
    QueueItem (F&& function) : operations (&operationsOf<Call>)
    {
        static_assert (sizeof (Call) <= captureSize && alignof (Call) <= alignof (void*), "Capture less");
        new (storage) Call (std::forward<F> (function));
    }

    QueueItem (QueueItem&& other) noexcept { *this = std::move (other); }
    ~QueueItem() { Reset(); }

    QueueItem& operator= (QueueItem&& other) noexcept
    {
        Reset();

        if (other.operations != nullptr)
        {
            operations = other.operations;
            operations->move (other.storage, storage);
            other.Reset();
        }

        return *this;
    }

    void Reset()
    {
        if (const auto* old = std::exchange (operations, nullptr))
            old->destroy (storage);
    }

    bool IsEmpty() const { return operations == nullptr; }
    // Needs a filled item. The call stays in the buffer until Reset or a move.
    void Run() { operations->run (storage); }

private:
    struct Operations
    {
        void (*run) (void*);
        void (*move) (void* from, void* to);
        void (*destroy) (void*);
    };

    template <class Call>
    static constexpr Operations operationsOf { [] (void* call) { (*static_cast<Call*> (call))(); },
                                               [] (void* from, void* to)
                                               { new (to) Call (std::move (*static_cast<Call*> (from))); },
                                               [] (void* call) { static_cast<Call*> (call)->~Call(); } };

    const Operations* operations = nullptr;
    alignas (void*) std::byte storage[captureSize];
};
