#include "engine/framework/Serializable.h"

#include "engine/framework/Files.h"

#include <zlib.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <new>
#include <utility>

namespace Ostrak
{
namespace
{
std::string deflateText (std::string const& text)
{
    auto size = compressBound (text.size());
    std::string stream (size, '\0');

    if (compress ((Bytef*) stream.data(), &size, (Bytef const*) text.data(), text.size()) != Z_OK)
        throw std::bad_alloc();

    stream.resize (size);
    return stream;
}

std::optional<std::string> inflateText (std::string const& stream)
{
    constexpr size_t longestText = 64 << 20; // a megabyte of damaged data can inflate to gigabytes

    z_stream inflater {};
    inflater.next_in = (Bytef*) stream.data();
    inflater.avail_in = (uInt) stream.size();

    std::string text;
    int status = inflateInit (&inflater);

    while (status == Z_OK && text.size() <= longestText)
    {
        char chunk[16384];
        inflater.next_out = (Bytef*) chunk;
        inflater.avail_out = sizeof (chunk);
        status = inflate (&inflater, Z_NO_FLUSH);
        text.append (chunk, sizeof (chunk) - inflater.avail_out);
    }

    inflateEnd (&inflater);
    if (status != Z_STREAM_END)
        return {};
    return text;
}
} // namespace

bool isCompressedState (std::string const& text) { return text[0] == 'x'; }

std::string toStateText (picojson::value const& state, bool compressed)
{
    return compressed ? deflateText (toJsonText (state)) : toJsonText (state);
}

std::string parseStateText (picojson::value& out, std::string const& text)
{
    if (! isCompressedState (text))
        return parseJson (out, text);

    auto const inflated = inflateText (text);
    return inflated ? parseJson (out, *inflated) : "the compressed data is damaged or cut short";
}

bool Serializable::saveToFile (std::string const& path, bool compressed)
{
    return replaceFile (path, getState (compressed));
}

bool Serializable::loadFromFile (std::string const& path)
{
    auto const text = readWholeFile (path);
    return text && setState (*text);
}

std::string Serializable::getState (bool compressed)
{
    picojson::value state { picojson::object() };
    getState (state);
    return toStateText (state, compressed);
}

bool Serializable::setState (std::string const& text)
{
    return setStateWithModifier (text, [] (picojson::value&) {});
}

bool Serializable::setStateWithModifier (std::string const& text,
                                         std::function<void (picojson::value&)> const& modifier)
{
    picojson::value state;

    if (auto const error = parseStateText (state, text); ! error.empty())
    {
        jonParseError (error);
        return false;
    }

    modifier (state);
    return setState (state);
}

void Serializable::updateValueForKeys (picojson::value& value, std::vector<std::string> const& keys,
                                       std::function<void (std::string&)> const& change)
{
    if (value.is<picojson::array>())
        for (auto& element : value.get<picojson::array>())
            updateValueForKeys (element, keys, change);

    if (! value.is<picojson::object>())
        return;

    for (auto& [key, member] : value.get<picojson::object>())
    {
        if (! member.is<std::string>())
            updateValueForKeys (member, keys, change);
        else if (std::find (keys.begin(), keys.end(), key) != keys.end())
            change (member.get<std::string>());
    }
}

bool JsonObject::parse (std::string const& text)
{
    json = picojson::value();
    bool const parsed = parseJson (json, text).empty() && json.is<picojson::object>();
    makeObject (json);
    return parsed || text.empty();
}

int JsonObject::getInt (std::string const& key, int defaultValue) const
{
    return getMemberOr (json, key, defaultValue);
}

float JsonObject::getFloat (std::string const& key, float defaultValue) const
{
    return getMemberOr (json, key, defaultValue);
}

bool JsonObject::getBool (std::string const& key, bool defaultValue) const
{
    return getMemberOr (json, key, defaultValue);
}

std::string JsonObject::getString (std::string const& key) const { return getMemberOr (json, key, std::string()); }

void JsonObject::setValue (std::string const& key, picojson::value const& value)
{
    auto& member = makeObject (json)[key];
    if (toJsonText (member) == toJsonText (value))
        return;

    member = value;
    changed (key);
}

Configuration::Configuration (std::string const& path) : path (path) { takeUpFile(); }

/** Replaces all but the unsaved members by those of the file. False when there is one that cannot be read. */
bool Configuration::takeUpFile()
{
    std::error_code ignored;
    if (! std::filesystem::exists (path, ignored))
        return true;

    JsonObject stored;
    auto const text = readWholeFile (path);
    if (! text || ! stored.parse (*text))
        return false;

    for (auto const& key : unsavedKeys)
        makeObject (stored.json)[key] = getMember (json, key);

    json = stored.json;
    return true;
}

bool Configuration::save()
{
    FileTurn const turn (path);

    // What cannot be read may still hold the user's presets.
    if (! takeUpFile() && std::rename (path.c_str(), (path + ".bad").c_str()) != 0 && errno != ENOENT)
        return false;

    if (! replaceFile (path, toJsonText (json)))
        return false;

    unsavedKeys.clear();
    return true;
}

void Configuration::saveIfChanged()
{
    if (std::exchange (dirty, false))
        save();
}
} // namespace Ostrak
