// Settings with arrays among them. The elements stay as they were stored; their reader tests their kind.
#pragma once

#include "engine/plugins/Settings.h"

namespace Vto
{

class ListSettings : public Settings
{
public:
    void getState (picojson::value& out) override
    {
        Settings::getState (out);

        for (auto const& list : lists)
            Ostrak::makeObject (out)[list.key] = picojson::value (*list.member);
    }

    void reset() override
    {
        Settings::reset();
        afterReading ({});
    }

    std::function<void()> beforeReplacingLists; // for an owner that points at an element

protected:
    /** The member's present elements become its default. */
    void addList (std::string const& key, picojson::array& member) { lists.push_back ({ key, &member, member }); }

    void afterReading (picojson::value const& json) override
    {
        if (beforeReplacingLists)
            beforeReplacingLists();

        for (auto const& list : lists)
        {
            auto const& stored = Ostrak::getMember (json, list.key);
            *list.member = stored.is<picojson::array>() ? Ostrak::getElements (stored) : list.initial;
        }
    }

private:
    struct List
    {
        std::string key;
        picojson::array* member;
        picojson::array initial;
    };

    std::vector<List> lists;
};

/** Null when the list has no text at that place. */
inline std::string const* findText (picojson::array const& list, size_t index)
{
    return index < list.size() && list[index].is<std::string>() ? &list[index].get<std::string>() : nullptr;
}

} // namespace Vto
