#pragma once

#include <map>
#include <optional>
#include <string>

/** Whole numbers that belong to a page and not to the plug-in, such as the view that is open. */
class LocalStorageInterface
{
public:
    virtual ~LocalStorageInterface() = default;
    virtual void Set (const char* key, int value) = 0;
    virtual std::optional<int> Get (const char* key) = 0;
};

/** Keeps them in memory only. */
class SimpleLocalStorage : public LocalStorageInterface
{
public:
    void Set (const char* key, int value) override { values[key] = value; }

    std::optional<int> Get (const char* key) override
    {
        const auto entry = values.find (key);
        return entry == values.end() ? std::nullopt : std::optional (entry->second);
    }

private:
    std::map<std::string, int> values;
};
