#pragma once

#include <juce_graphics/juce_graphics.h>
#include <nlohmann/json_fwd.hpp>

#include <limits>
#include <stdexcept>

/** One JSON object of a page file, read key by key into typed members.

    A value may be a text, a whole number, a float, a bool, a colour or a rectangle; an enumeration with a function
    `Names (E)` that lists its names in order; a vector; a map, written as an array of {"key", "value"}; or a record
    with a `Load (const Node&)` of its own.

    A failure says which key in which key, as in `"data": "numFrames": no whole number`. It is a `std::domain_error`
    for a version that cannot be read, else a `Node::Error`.
*/
class Node
{
public:
    struct Error : std::runtime_error
    {
        using std::runtime_error::runtime_error;
    };

    /** Throws for anything but an object. The JSON must outlive the node. */
    explicit Node (const nlohmann::json& object);

    unsigned ReadVersion (unsigned atMost) const;
    void RequireVersion (unsigned exactly) const;

    /** Throws when the key is missing or holds something of another kind. */
    template <class T>
    void Read (const char* key, T& value) const
    {
        Visit (key,
               [&] (const Json& json)
               {
                   if constexpr (std::is_enum_v<T>)
                       value = FindByName<T> (key, GetText (json));
                   else
                       Convert (json, value);
               });
    }

    /** Keeps the value where `Read` would throw. */
    template <class T>
    void Try (const char* key, T& value) const
    {
        try
        {
            auto candidate = value;
            Read (key, candidate);
            value = std::move (candidate);
        }
        catch (const Error&)
        {
        }
    }

    /** Hands the object under a key to a function, for records that are not read by a `Load`. */
    void ReadObject (const char* key, const std::function<void (const Node&)>& read) const;

    /** For a word that is none of those which a key may hold. */
    static void ComplainOfWord (const char* key, const juce::String& word, const juce::StringArray& allowed);

    /** The first key that holds this text; empty when none does. */
    juce::String FindKeyOf (const juce::String& text) const;

private:
    using Json = nlohmann::json;
    using Visitor = std::function<void (const Json&)>;

    template <class T, class = void>
    struct IsMap : std::false_type
    {
    };

    template <class T>
    struct IsMap<T, std::void_t<typename T::mapped_type>> : std::true_type
    {
    };

    void Visit (const char* key, const Visitor&) const;
    static void VisitItems (const Json&, const Visitor&);
    static juce::int64 GetWholeNumber (const Json&, juce::int64 lowest, juce::int64 highest);
    static juce::String GetText (const Json&);

    static void Convert (const Json& json, juce::String& text) { text = GetText (json); }
    static void Convert (const Json& json, juce::Colour& colour) { colour = juce::Colour::fromString (GetText (json)); }
    static void Convert (const Json&, float&);
    static void Convert (const Json&, bool&);

    template <class T>
    static void Convert (const Json& json, juce::Rectangle<T>& rectangle)
    {
        rectangle = juce::Rectangle<T>::fromString (GetText (json));
    }

    template <class T>
    static void Convert (const Json& json, std::vector<T>& list)
    {
        list.clear();
        VisitItems (json, [&] (const Json& item) { Convert (item, list.emplace_back()); });
    }

    template <class T>
    static void Convert (const Json& json, T& value)
    {
        if constexpr (std::is_integral_v<T>)
            value = T (GetWholeNumber (json, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
        else if constexpr (IsMap<T>::value)
            VisitItems (json, [&] (const Json& item) { AddEntry (Node (item), value); });
        else
            value.Load (Node (json));
    }

    /** An unknown name reads as the first, and the page's author hears of it. */
    template <class Enum>
    static Enum FindByName (const char* key, const juce::String& name)
    {
        const auto names = Names (Enum {});
        for (size_t i = 0; i < names.size(); ++i)
            if (name == names[i])
                return Enum (i);
        ComplainOfWord (key, name, juce::StringArray (names.data(), int (names.size())));
        return {};
    }

    /** Of two entries with one key, the first wins. */
    template <class Map>
    static void AddEntry (const Node& entry, Map& map)
    {
        typename Map::key_type key {};
        typename Map::mapped_type value {};
        entry.Read ("key", key);
        entry.Read ("value", value);
        map.emplace (std::move (key), std::move (value));
    }

    const Json& object;
};
