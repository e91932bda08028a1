/*
 * Turns a patch into its ".wow" text and back. Reading goes through ReadLines, which takes the
 * text line by line, to ReadLine, which picks the reader by the number at the line's head. Writing
 * goes from Save through AddTo to ToText, which builds its lines with MakeLine. The order of lines
 * carries meaning: the version stands first because it changes how later parameters are read, and
 * the notes stand last because they take all the remaining text.
 */
#include "legacy/BrasmoorPatch.h"

#include "legacy/LegacyText.h"

#include <algorithm>

// A lookup that finds nothing gives an empty code and the number 0, so an old record read while
// these maps are empty loses its parameter.
std::map<uint32_t, juce::String> BrasmoorLegacyCodeByIndex;
std::map<juce::String, int32_t> BrasmoorCodeNumberByCode;

namespace
{
using Legacy::Scan;
using Parameter = BrasmoorPatchParameter;

// Kinds 0 to 3 are parameters. The kinds that stand here as plain numbers fill the fields named after them.
enum LineKind
{
    nameLine = 4,
    authorLine = 5,
    dateLine = 6,
    notesLine = 7,
    shortOldRecordLine = 8,
    oldRecordLine = 9,
    laterOldRecordLine = 14,
    programLine = 15,
    recordLine = 18,
    versionLine = 19
};

constexpr size_t codeLength = 4;
// Keeps bits 1 to 3: flags of 7 are stored as 6.
constexpr int32_t storedRecordFlags = 0xE;
constexpr float cutoffShiftSinceVersion1 = 0.05f;

// The bytes stay as they are, so that a file in another character set is written back unchanged.
juce::String FromBytes (const std::string& bytes)
{
    return { juce::CharPointer_UTF8 (bytes.data()), juce::CharPointer_UTF8 (bytes.data() + bytes.size()) };
}

// A space or an equals sign inside a code would blur where the code ends in "code = value".
bool CanBeStored (const std::string& code) { return code.find_first_of (" =") == std::string::npos; }

std::string ToField (int32_t value) { return std::to_string (value); }
std::string ToField (float value) { return Legacy::FormatReal (value); }
std::string ToField (const std::string& text) { return text; }

// Joins the fields with commas: kind 10 with 0, 24, 0, 24 gives "10 : 0, 24, 0, 24" and a line
// feed. The type of each field picks its ToField.
template <class First, class... Rest>
std::string MakeLine (int kind, const First& first, const Rest&... rest)
{
    return ((std::to_string (kind) + " : " + ToField (first)) + ... + (", " + ToField (rest))) + "\n";
}

std::string MakeParameterLine (const Parameter& parameter)
{
    auto code = parameter.code.toStdString();
    if (! CanBeStored (code))
        return {};

    // Codes of reals are filled up to four characters from the left, so "abc" becomes " abc"; the
    // min keeps the subtraction from wrapping round for a longer code. Codes of the other kinds
    // are cut to four bytes instead.
    if (parameter.kind == Parameter::real)
        code.insert (0, codeLength - std::min (code.size(), codeLength), ' ');
    else
        code = code.substr (0, codeLength);

    const auto value = [&]() -> std::string
    {
        switch (parameter.kind)
        {
            case Parameter::integer: return std::to_string (parameter.intValue);
            case Parameter::real: return Legacy::FormatReal (parameter.realValue, 15);
            case Parameter::text:
                return Legacy::ToSingleLine (parameter.textValue.toStdString().substr (0, codeLength));
            // An emptyText parameter writes 0 as a filler, which ReadParameter scans as a word and
            // does not keep.
            default: return "0";
        }
    };
    return MakeLine (parameter.kind, code + " = " + value());
}

// The kind decides which field the value is scanned into. Scan's answer is not looked at: only a
// missing code, or one that could not be written back, drops the line.
std::optional<Parameter> ReadParameter (int kind, std::string_view line, int version)
{
    constexpr auto format = "% : % = %";
    Legacy::Word code { codeLength }, word;
    Parameter parameter;

    switch (kind)
    {
        case Parameter::integer: Scan (line, format, parameter.kind, code, parameter.intValue); break;
        case Parameter::real: Scan (line, format, parameter.kind, code, parameter.realValue); break;
        default: Scan (line, format, parameter.kind, code, word); break;
    }
    if (code.text.empty() || ! CanBeStored (code.text))
        return {};

    parameter.code = FromBytes (code.text);
    if (kind == Parameter::text)
        parameter.textValue = FromBytes (word.text);
    // Applies once: ToText writes the shifted value under version 2, so 0.40 in a version 1 file
    // becomes 0.45 and stays there.
    if (version == 1 && code.text == "vffc")
        parameter.realValue += cutoffShiftSinceVersion1;
    return parameter;
}

/** Calls the function with the numbers of a record's line, in their order. */
template <class Function>
auto WithStoredNumbers (BrasmoorPatchRecord& record, Function&& function)
{
    // Reading and writing share this order: four whole numbers, three ranges, then three pairs of
    // a and b, sixteen numbers in all. A change here must be matched in the format of ReadRecord.
    auto& [number1, controller, codeNumber, flags, ranges, a, b, code] = record;
    return function (number1, controller, codeNumber, flags, ranges[1].first, ranges[1].second, ranges[2].first,
                     ranges[2].second, ranges[3].first, ranges[3].second, a[1], b[1], a[2], b[2], a[3], b[3]);
}

std::string MakeRecordLine (BrasmoorPatchRecord record)
{
    record.flags &= storedRecordFlags;
    return WithStoredNumbers (record, [&] (auto... numbers)
                              { return MakeLine (recordLine, numbers..., record.code.toStdString()); });
}

template <class Map>
typename Map::mapped_type LookUp (const Map& map, const typename Map::key_type& key)
{
    const auto found = map.find (key);
    return found != map.end() ? found->second : typename Map::mapped_type();
}

BrasmoorPatchRecord ReadRecord (int kind, std::string_view line)
{
    constexpr auto format = "% : %, %, %, %, %, %, %, %, %, %, %, %, %, %, %, %, %";
    BrasmoorPatchRecord record;
    Legacy::Word code { codeLength };
    WithStoredNumbers (record, [&] (auto&... numbers) { Scan (line, format, kind, numbers..., code); });

    if (kind == recordLine)
    {
        record.code = FromBytes (code.text);
        return record;
    }

    if (kind == shortOldRecordLine)
        record.valuesA = record.valuesB = {};
    // In old lines codeNumber holds an index. The first map turns it into a code and the second
    // turns that code into the current number, so the index must be used before the next line
    // overwrites it.
    record.code = LookUp (BrasmoorLegacyCodeByIndex, uint32_t (record.codeNumber));
    record.codeNumber = LookUp (BrasmoorCodeNumberByCode, record.code);
    return record;
}

// Without an equals sign find gives npos, and adding 1 wraps to 0, so the whole text comes back.
std::string_view GetTextAfterEquals (std::string_view text) { return text.substr (text.find ('=') + 1); }

void ReadTextValue (std::string_view line, std::string& value)
{
    if (line.find ('=') != std::string_view::npos)
        value = TrimWhitespace (GetTextAfterEquals (line));
}
} // namespace

BrasmoorPatch::BrasmoorPatch (const std::string& fileName, const std::string& name, const std::string& folder,
                              char separator)
    : fileName (fileName), folder (folder), separator (separator), name (name)
{
    Load();
}

BrasmoorPatch::BrasmoorPatch (const std::string& fileName, const std::string& itemName, const std::string& folder,
                              char separator, std::string_view dumpText)
    : fileName (fileName), folder (folder), separator (separator)
{
    ReadLines (dumpText);
    name = itemName;
}

std::string BrasmoorPatch::GetPath() const { return folder + separator + fileName + ".wow"; }

void BrasmoorPatch::Load()
{
    if (const auto text = Legacy::ReadText (GetPath()))
    {
        // FromText leaves these three alone, so without this a reload could keep the old texts.
        // The name stays as a fallback for a file without a name line.
        author = date = notes = {};
        // The 1 counts the terminator that c_str supplies: ten bytes are passed as 11. An empty
        // file is passed as 0, which leaves the parameters empty, without even "mvol".
        FromText (text->c_str(), text->empty() ? 0 : int32_t (text->size() + 1));
    }
}

bool BrasmoorPatch::Save()
{
    Legacy::FileBatch batch;
    AddTo (batch);
    return batch.Commit();
}

void BrasmoorPatch::AddTo (Legacy::FileBatch& batch)
{
    // An unmarked patch adds nothing, so a patch that moves to another number must be marked for
    // its file to be written there.
    if (modified == 0)
        return;

    std::string text;
    ToText (text);
    batch.Add (GetPath(), text);
}

int32_t BrasmoorPatch::ToText (std::string& text)
{
    std::replace (notes.begin(), notes.end(), '\r', '\n');

    // This must come first: ReadLines assumes version 1 until it meets this line, and would shift
    // a cutoff that it read before it.
    text = MakeLine (versionLine, "PatchVersion = 2");
    for (const auto& parameter : parameters)
        text += MakeParameterLine (parameter);
    for (const auto& record : records)
        text += MakeRecordLine (record);

    text += MakeLine (10, settings10[0], settings10[1], settings10[2], settings10[3]);
    text += MakeLine (11, value11);
    text += MakeLine (12, value12);
    text += MakeLine (programLine, programNumber);
    text += MakeLine (16, values16[0], values16[1]);
    text += MakeLine (17, value17);
    text += MakeLine (nameLine, "PatchName = " + Legacy::ToSingleLine (name));
    text += MakeLine (authorLine, "PatchAuthor = " + Legacy::ToSingleLine (author));
    text += MakeLine (dateLine, "PatchDate = " + Legacy::ToSingleLine (date));
    // The notes keep their line breaks, so no other line can follow: the reader would take it for
    // a part of them.
    text += MakeLine (notesLine, "PatchNotes = " + notes + "\n");
    return int32_t (text.size());
}

void BrasmoorPatch::FromText (const char* text, int32_t length)
{
    parameters.clear();
    records.clear();
    settings10 = { 0, 24, 0, 24 };
    programNumber = noProgram;
    values16 = {};
    value17 = 0;

    if (text != nullptr && length > 0)
        ReadLines ({ text, strnlen (text, size_t (length - 1)) });
}

void BrasmoorPatch::ReadLines (std::string_view text)
{
    int version = 1;

    while (! text.empty())
    {
        // The notes begin on the line that TakeLine is about to remove, so the text is remembered
        // from before it.
        const auto textFromHere = text;
        const auto line = Legacy::TakeLine (text);

        int kind = 0;
        if (! Scan (line, "%", kind))
            continue;

        if (kind != notesLine)
        {
            ReadLine (kind, line, version);
            continue;
        }

        // The notes have any number of lines, so they come last and take all the rest.
        if (const auto rest = GetTextAfterEquals (textFromHere); ! rest.empty())
            notes = TrimWhitespace (rest);
        std::replace (notes.begin(), notes.end(), '\r', '\n');
        break;
    }

    // The first patches knew no master volume.
    if (std::none_of (parameters.begin(), parameters.end(),
                      [] (const auto& parameter) { return parameter.code == "mvol"; }))
        parameters.push_back ({ "mvol", 1.0, 0, {}, Parameter::real });
}

// A version line acts on the lines after it, which is why the version is passed by reference.
// Kinds without a case, such as 13, are dropped.
void BrasmoorPatch::ReadLine (int kind, std::string_view line, int& version)
{
    switch (kind)
    {
        case Parameter::integer:
        case Parameter::real:
        case Parameter::text:
        case Parameter::emptyText:
            if (const auto parameter = ReadParameter (kind, line, version))
                parameters.push_back (*parameter);
            break;

        case shortOldRecordLine:
        case oldRecordLine:
        case laterOldRecordLine:
        case recordLine: records.push_back (ReadRecord (kind, line)); break;

        case nameLine: ReadTextValue (line, name); break;
        case authorLine: ReadTextValue (line, author); break;
        case dateLine: ReadTextValue (line, date); break;
        case programLine: Scan (line, "% : %", kind, programNumber); break;
        case versionLine: Scan (line, "% : PatchVersion = %", kind, version); break;

        case 10: Scan (line, "% : %, %, %, %", kind, settings10[0], settings10[1], settings10[2], settings10[3]); break;
        case 11: Scan (line, "% : %", kind, value11); break;
        case 12: Scan (line, "% : %", kind, value12); break;
        case 16: Scan (line, "% : %, %", kind, values16[0], values16[1]); break;
        case 17: Scan (line, "% : %", kind, value17); break;
        default: break;
    }
}
