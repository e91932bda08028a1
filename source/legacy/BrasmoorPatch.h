#pragma once

// One patch of the legacy synth and its ".wow" text: lines of the form "<kind> : <content>".

#include "legacy/LegacyFiles.h"

#include <juce_core/juce_core.h>

#include <array>
#include <map>
#include <string_view>

struct BrasmoorPatchParameter
{
    enum Kind : int32_t
    {
        integer,
        real,
        text,
        emptyText
    }; // also the kinds of their lines

    juce::String code; // up to four characters, such as "vffc"
    double realValue = 0;
    int64_t intValue = 0;
    juce::String textValue;
    int32_t kind = integer;
};

/** Routes a controller to the parameter of that code. Entry 0 of the three arrays is never stored. */
struct BrasmoorPatchRecord
{
    int32_t number1 = 0, controller = 0, codeNumber = 0, flags = 0;
    std::array<std::pair<float, float>, 4> ranges { { { 0.0f, 127.0f } } };
    std::array<int32_t, 4> valuesA {}, valuesB {};
    juce::String code;
};

// Old record lines name their parameter by an index. Whoever hosts the synth fills these before any patch is read.
extern std::map<uint32_t, juce::String> BrasmoorLegacyCodeByIndex;
extern std::map<juce::String, int32_t> BrasmoorCodeNumberByCode;

class BrasmoorPatch
{
public:
    static constexpr int32_t noProgram = -1;

    /** Loads the patch's file when there is one. */
    BrasmoorPatch (const std::string& fileName, const std::string& name, const std::string& folder, char separator);

    /** From its lines in a dump. The given name wins over the one in the text. */
    BrasmoorPatch (const std::string& fileName, const std::string& name, const std::string& folder, char separator,
                   std::string_view dumpText);

    std::string GetPath() const;
    void Load();

    /** Writes the file if the patch is modified. False when that failed; the old file then stays. */
    bool Save();
    void AddTo (Legacy::FileBatch&);

    /** Answers the length of the text. Carriage returns in the notes become line feeds, in the patch too. */
    int32_t ToText (std::string& text);

    /** The length counts a terminator: the last byte is not read. Lines that make no sense are passed over. */
    void FromText (const char* text, int32_t length);

    std::string fileName, folder;
    char separator;
    int32_t modified = 0;
    std::array<int32_t, 4> settings10 { 0, 24, 0, 24 };
    std::array<float, 2> values16 {};
    float value17 = 0;
    int32_t value11 = 0, value12 = 0;
    int32_t programNumber = noProgram;
    std::string name, notes, author, date;
    std::vector<BrasmoorPatchRecord> records;
    std::vector<BrasmoorPatchParameter> parameters;

private:
    void ReadLines (std::string_view text);
    void ReadLine (int kind, std::string_view line, int& version);
};
