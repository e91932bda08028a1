/*
 * Reads the table of host parameters from JSON and converts between host values and target values.
 * read() first indexes the ids of the whole list, so that macros may name parameters further down,
 * then fills each record in its place and at last hangs the relations on their source parameters.
 * An unknown id or a broken record raises an alert and the rest goes on; without a list, the
 * former table stays.
 */
#include "engine/content/ParametersDefinition.h"

#include "engine/content/ContentFiles.h"
#include "engine/framework/Alerts.h"

#include <algorithm>
#include <map>
#include <optional>

namespace Vto
{
namespace
{
using Ostrak::getElements;
using Ostrak::getIntegerLiteralOr;
using Ostrak::getMember;
using Ostrak::getMemberOr;

std::string const fileName = "parameters.json";

std::string textOf (picojson::value const& object, std::string const& key)
{
    return getMemberOr (object, key, std::string());
}

// Throws for a member that is there and is no number.
void readNumber (picojson::value const& object, std::string const& key, float& number)
{
    if (auto const& member = getMember (object, key); ! member.is<picojson::null>())
        number = Ostrak::toFloat (member);
}

// Empty unless they are all strings.
std::vector<std::string> textsOf (picojson::array const& elements)
{
    std::vector<std::string> texts;

    for (auto const& element : elements)
    {
        if (! element.is<std::string>())
            return {};
        texts.push_back (element.get<std::string>());
    }

    return texts;
}

// Lets the file write a single element without brackets. A missing member comes as null and makes
// a list of one null, from which textsOf gets no texts.
picojson::array oneOrMany (picojson::value const& v)
{
    return v.is<picojson::array>() ? getElements (v) : picojson::array (1, v);
}

// One object may stand for several mappings: with "t" as ["a", "b"], two are added that differ
// only in target. The numbers are read first, so a bad one throws before anything is added.
void readMappings (picojson::value const& json, std::vector<ParameterMapping>& mappings)
{
    ParameterMapping mapping;
    mapping.parameter = std::max (getIntegerLiteralOr (json, "p", mapping.parameter), -1);
    mapping.link = getIntegerLiteralOr (json, "ml", mapping.link);
    readNumber (json, "l", mapping.low);
    readNumber (json, "h", mapping.high);
    readNumber (json, "x1", mapping.x1);
    readNumber (json, "x2", mapping.x2);

    for (auto const& target : textsOf (oneOrMany (getMember (json, "t"))))
    {
        mapping.target = target;
        mappings.push_back (mapping);
    }
}

void readParameter (picojson::value const& json, DefinedParameter& parameter)
{
    // Read first, so that the alert for a broken parameter can name it. Fields after the one that
    // throws keep their defaults.
    parameter.name = textOf (json, "n");
    parameter.automatable = getMemberOr (json, "cba", true);

    for (auto const& mapping : oneOrMany (getMember (json, "m")))
        readMappings (mapping, parameter.mappings);

    parameter.hidden = getMemberOr (json, "hidden", false);
    // Only the first character counts. For an empty string, [0] is the null character, the same as
    // the field's default.
    parameter.submenuDelimiter = textOf (json, "submenuDelimiter")[0];
    // Either a bool or a number with its lowest bit set: 3 is on/off, 2 is not. trigger and steps
    // depend on it, so it comes before them.
    parameter.onOff = getMemberOr (json, "fl", false) || (getMemberOr (json, "fl", 0) & 1) != 0;
    parameter.trigger = parameter.onOff && getMemberOr (json, "tr", false);
    parameter.unit = textOf (json, "u");
    parameter.page = getIntegerLiteralOr (json, "pg", -1);
    readNumber (json, "d", parameter.defaultValue);
    parameter.displayPlugin = textOf (json, "du");
    parameter.displayParameter = getIntegerLiteralOr (json, "dp", 0);
    parameter.steps = std::max (getIntegerLiteralOr (json, "st", parameter.onOff ? 2 : -1), -1);

    for (auto const& index : getElements (getMember (json, "pa")))
        parameter.reapplied.push_back (Ostrak::toInt (index));

    // Without "cd", both "sd0" and "sd1" have to be strings, as a null among them empties the
    // list.
    auto const& texts = getMember (json, "cd");
    parameter.displayTexts =
        textsOf (texts.is<picojson::array>() ? getElements (texts)
                                             : picojson::array { getMember (json, "sd0"), getMember (json, "sd1") });
}

/** Macros and relations name parameters by "id"; of two with the same id the later one holds. */
class IndexById
{
public:
    explicit IndexById (picojson::array const& parameters)
    {
        for (size_t i = 0; i < parameters.size(); ++i)
            if (auto const id = textOf (parameters[i], "id"); ! id.empty())
                indices[id] = (int) i;
    }

    std::optional<int> find (std::string const& id) const
    {
        if (auto const found = indices.find (id); found != indices.end())
            return found->second;

        Ostrak::showAlert ("Error looking up parameter", id);
        return {};
    }

private:
    std::map<std::string, int> indices;
};

/** A parameter with mappings of its own is no macro. */
void readMacroTargets (picojson::value const& json, IndexById const& ids, DefinedParameter& parameter)
{
    if (getMember (json, "m").is<picojson::null>())
        for (auto const& id : textsOf (getElements (getMember (json, "M"))))
            if (auto const target = ids.find (id))
                parameter.macroTargets.push_back (*target);
}

// A "mode" wins over "full". Without one, a missing "full" gives 0, true gives 1 and false gives
// 2. A mode of 257 is tellValue with refreshFirst added.
int actionOf (picojson::value const& relation)
{
    auto const& full = getMember (relation, "full");
    int const byFull = ! full.is<bool>()  ? ParameterRelation::none
                       : full.get<bool>() ? ParameterRelation::tellValue
                                          : ParameterRelation::tellValueAndUpdate;
    return getMemberOr (relation, "mode", byFull);
}

void readRelation (picojson::value const& json, IndexById const& ids, std::vector<DefinedParameter>& parameters)
{
    // Both are looked up before the test, so that each unknown id gets its alert.
    auto const source = ids.find (textOf (json, "src"));
    auto const destination = ids.find (textOf (json, "dst"));

    if (source && destination)
        parameters[(size_t) *source].relations.push_back (
            { *destination, actionOf (json), getMemberOr (json, "delay", 0), getMemberOr (json, "endEdit", false) });
}
} // namespace

// With x1 0.25, x2 0.75, low 0 and high 10, a v of 0.5 gives 5. If x1 equals x2, a v equal to them
// reaches the last line, where the factor 1 avoids a division by zero and the result is low.
float ParameterMapping::forward (float v) const
{
    if (v < x1)
        return low;
    if (v > x2)
        return high;
    return low + (v - x1) * (high - low) * (x1 == x2 ? 1 : 1 / (x2 - x1));
}

// With the same numbers, 5 gives 0.5 again. A value beyond low or high runs on along the line and
// is held to 0 to 1, not to x1 to x2, so 12 gives 0.85. Equal low and high would divide by zero,
// so they answer x1.
float ParameterMapping::backward (float value) const
{
    float const v = high == low ? x1 : x1 + (x2 - x1) * (value - low) / (high - low);
    return v > 0 ? std::min (v, 1.0f) : 0.0f;
}

bool ParametersDefinition::load (std::string const& contentPath)
{
    auto const files = openContent (contentPath, "File");
    if (files == nullptr)
        return false;

    ContentFile const file (files.get(), fileName);
    // Text that is there but is no JSON goes on to read(), which parses it again and raises the
    // alert.
    if (file.text.empty())
        showContentAlert (fileName, contentPath, file.problem);

    return ! file.text.empty() && read (file.text);
}

bool ParametersDefinition::read (std::string const& json)
{
    picojson::value root;
    auto const error = Ostrak::parseStateText (root, json);
    auto const& list = root.is<picojson::array>() ? root : getMember (root, "p");

    if (! list.is<picojson::array>())
    {
        Ostrak::showAlert ("Error loading " + fileName, error.empty() ? "no list of parameters" : error);
        return false;
    }

    auto const& objects = getElements (list);
    IndexById const ids (objects);
    parameters.assign (objects.size(), {});

    for (size_t i = 0; i < objects.size(); ++i)
    {
        // A broken parameter keeps its place: hosts store automation by index.
        try
        {
            readParameter (objects[i], parameters[i]);
        }
        catch (std::runtime_error const&)
        {
            Ostrak::showAlert ("Error", "Error parsing parameter:" + parameters[i].name);
        }

        // Outside the try block, so even a broken parameter gets its macro targets.
        readMacroTargets (objects[i], ids, parameters[i]);
    }

    for (auto const& relation : getElements (getMember (root, "pr")))
        readRelation (relation, ids, parameters);

    modulatorSources = getElements (getMember (root, "modulatorSources"));

    pages.clear();
    // A page that is no string becomes "", which keeps the later names at the indices that
    // parameters refer to.
    for (auto const& page : getElements (getMember (root, "pg")))
        pages.push_back (page.is<std::string>() ? page.get<std::string>() : "");

    return true;
}

DefinedParameter const& ParametersDefinition::operator[] (int index) const
{
    // A negative index turns into a huge size_t, so this one test catches it too.
    return (size_t) index < parameters.size() ? parameters[(size_t) index] : outside;
}

std::string ParametersDefinition::getPageName (int page) const
{
    return (size_t) page < pages.size() ? pages[(size_t) page] : std::string();
}
} // namespace Vto
