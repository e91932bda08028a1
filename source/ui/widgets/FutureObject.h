#pragma once

#include <functional>
#include <mutex>
#include <utility>

/** A value that is made once, by whichever thread asks first. Others wait for that thread, so nobody ever waits for
    work that has not begun. */
template <class T>
class FutureObject
{
public:
    explicit FutureObject (std::function<T()> loadValue) : load (std::move (loadValue)) {}

    /** The empty value when the loader has thrown. */
    const T& Get()
    {
        std::call_once (loaded, &FutureObject::Load, this);
        return value;
    }

private:
    void Load()
    {
        try
        {
            value = std::exchange (load, nullptr)();
        }
        catch (const std::exception&)
        {
            // On a worker it would end the host. A picture that does not fit into memory is a missing picture.
        }
    }

    std::function<T()> load;
    std::once_flag loaded;
    T value {};
};
