// Things that keep their state as JSON.

#pragma once

#include "engine/framework/Json.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

namespace Ostrak
{
// A state text is JSON, or JSON as one zlib stream.
bool isCompressedState (std::string const& text);
std::string toStateText (picojson::value const& state, bool compressed);
std::string parseStateText (picojson::value& out, std::string const& text); // the error, empty on success

/** A class that overrides only the JSON pair adds `using` for getState and setState, to keep the text forms. */
class Serializable
{
public:
    virtual ~Serializable() = default;
    virtual bool saveToFile (std::string const& path, bool compressed);
    virtual bool loadFromFile (std::string const& path);
    virtual std::string getState (bool compressed);
    virtual bool setState (std::string const& text);
    virtual bool setStateWithModifier (std::string const& text, std::function<void (picojson::value&)> const& modifier);
    virtual void getState (picojson::value& out) = 0;
    virtual bool setState (picojson::value const& in) = 0;
    virtual void jonParseError (std::string const& message) {} // for classes that tell the user

    /** Calls change on the string of every member with one of the keys, at any depth. */
    static void updateValueForKeys (picojson::value& value, std::vector<std::string> const& keys,
                                    std::function<void (std::string&)> const& change);
};

/** A JSON object whose getters answer the default for a key that is absent or holds another kind. */
class JsonObject
{
public:
    picojson::value json { picojson::object() };
    virtual ~JsonObject() = default;
    bool parse (std::string const& text);
    int getInt (std::string const& key, int defaultValue) const;
    float getFloat (std::string const& key, float defaultValue) const;
    bool getBool (std::string const& key, bool defaultValue) const;
    std::string getString (std::string const& key) const; // empty when absent
    void setInt (std::string const& key, int64_t value) { setValue (key, picojson::value (value)); }
    void setBool (std::string const& key, bool value) { setValue (key, picojson::value (value)); }
    void setString (std::string const& key, std::string const& value) { setValue (key, picojson::value (value)); }
    void setValue (std::string const& key, picojson::value const& value);

protected:
    virtual void changed (std::string const& key) {}
};

/** A JSON object in a file that several instances share: a save adds what was set here to what the file holds then.
    A file that cannot be read is moved aside to "<name>.bad" first. */
class Configuration : public JsonObject
{
public:
    explicit Configuration (std::string const& path);
    bool save();
    void saveIfChanged();

protected:
    void changed (std::string const& key) override
    {
        unsavedKeys.insert (key);
        dirty = true;
    }

private:
    bool takeUpFile();

    std::string path;
    std::set<std::string> unsavedKeys;
    bool dirty = false;
};
} // namespace Ostrak
