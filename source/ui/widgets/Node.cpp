/*
 * Finds keys in a JSON object, checks the kind of each value before converting it, and reports
 * failures by their path. Read and ReadObject go through Visit, which passes the found value to a
 * visitor. Nested records become nodes of their own inside that visitor, so an exception gains one
 * key at each level it leaves.
 */
#include "ui/widgets/Node.h"

#include "ui/widgets/PageComplaint.h"

#include <nlohmann/json.hpp>

namespace
{
void Require (bool holds, const char* complaint)
{
    if (! holds)
        throw Node::Error (complaint);
}

// Not a Node::Error, so Try does not swallow it: an unreadable version gets past optional keys to
// the caller.
[[noreturn]] void RefuseVersion() { throw std::domain_error ("Unsupported version"); }
} // namespace

Node::Node (const Json& json) : object (json) { Require (json.is_object(), "no object"); }

unsigned Node::ReadVersion (unsigned atMost) const
{
    unsigned version = 0;
    Read ("version", version);
    if (version > atMost)
        RefuseVersion();
    return version;
}

void Node::RequireVersion (unsigned exactly) const
{
    // With 2 required, ReadVersion itself refuses 3, and this comparison refuses 0 and 1.
    if (ReadVersion (exactly) != exactly)
        RefuseVersion();
}

void Node::ReadObject (const char* key, const std::function<void (const Node&)>& read) const
{
    Visit (key, [&] (const Json& json) { read (Node (json)); });
}

void Node::ComplainOfWord (const char* key, const juce::String& word, const juce::StringArray& allowed)
{
    ComplainOfPage (PagePlace::Get() + ": " + juce::String (key).quoted() + ": " + word.quoted() + " is none of \""
                    + allowed.joinIntoString ("\", \"") + "\"");
}

juce::String Node::FindKeyOf (const juce::String& text) const
{
    // Goes by the sorted order of the keys, not by their order in the file. Values that are not
    // texts are passed over, as GetText would throw for them.
    for (const auto& [key, json] : object.items())
        if (json.is_string() && GetText (json) == text)
            return juce::String::fromUTF8 (key.c_str());
    return {};
}

void Node::Visit (const char* key, const Visitor& visit) const
{
    // Inside "data", a plain "missing" first becomes "numFrames": missing, and one level up
    // "data": "numFrames": missing.
    const auto inKey = [key] (const std::exception& error) { return '"' + std::string (key) + "\": " + error.what(); };
    try
    {
        const auto found = object.find (key);
        Require (found != object.end(), "missing");
        visit (*found);
    }
    catch (const Error& error)
    {
        // Thrown anew as the same type, so callers can still tell a bad value from a bad version.
        throw Error (inKey (error));
    }
    catch (const std::domain_error& error)
    {
        throw std::domain_error (inKey (error));
    }
}

void Node::VisitItems (const Json& json, const Visitor& visit)
{
    // Items add no position to a message; a bad one is reported under the key of its list.
    Require (json.is_array(), "no list");
    for (const auto& item : json)
        visit (item);
}

juce::int64 Node::GetWholeNumber (const Json& json, juce::int64 lowest, juce::int64 highest)
{
    Require (json.is_number_integer(), "no whole number");
    const auto size = json.get<double>(); // the one type that holds the largest signed and unsigned numbers alike
    Require (size >= double (lowest) && size <= double (highest), "out of range");
    return json.get<juce::int64>();
}

juce::String Node::GetText (const Json& json)
{
    Require (json.is_string(), "no text");
    return juce::String::fromUTF8 (json.get_ref<const std::string&>().c_str());
}

void Node::Convert (const Json& json, float& number)
{
    Require (json.is_number(), "no number");
    // Checked as a double before narrowing, because a number such as 1e39 does not fit a float.
    Require (std::abs (json.get<double>()) <= std::numeric_limits<float>::max(), "out of range");
    number = json.get<float>();
}

void Node::Convert (const Json& json, bool& flag)
{
    // The numbers 0 and 1 are refused as well.
    Require (json.is_boolean(), "neither true nor false");
    flag = json.get<bool>();
}
