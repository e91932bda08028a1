/*
 * Checks the text form of a single patch and the constant tables. Read fills a patch from a string
 * without a file, Write turns it back into text, and the line cases send such round trips through
 * a locale with a decimal comma. Loading and saving are tried in a scratch folder. The table tests
 * look at sizes and a few points whose values are known.
 */
#include "legacy/BrasmoorTables.h"
#include "legacy/MinBlepTable.h"
#include "support/CommaLocale.h"

#include <gmock/gmock.h>

using testing::HasSubstr;
using testing::Not;

namespace
{
// The folder does not exist, so the constructor has no file to load. The size given to FromText
// counts the closing zero byte, hence the + 1.
BrasmoorPatch Read (const std::string& text)
{
    BrasmoorPatch patch ("0", "", "/nowhere", '/');
    patch.FromText (text.c_str(), int32_t (text.size() + 1));
    return patch;
}

std::string Write (BrasmoorPatch patch)
{
    std::string text;
    const auto length = patch.ToText (text);
    EXPECT_EQ (size_t (length), text.size());
    return text;
}
} // namespace

TEST (Patch, AnEmptyOneIsWrittenWithPointsWhateverTheLocale)
{
    const CommaLocale comma;
    EXPECT_EQ (
        Write ({ "0", "", "/nowhere", '/' }),
        "19 : PatchVersion = 2\n10 : 0, 24, 0, 24\n11 : 0\n12 : 0\n15 : -1\n16 : 0.000000, 0.000000\n17 : 0.000000\n"
        "4 : PatchName = \n5 : PatchAuthor = \n6 : PatchDate = \n7 : PatchNotes = \n\n");
}

TEST (Patch, LinesAreReadAndWrittenBack)
{
    const std::pair<std::string, std::string> cases[] = {
        { "19 : PatchVersion = 2\n1 : vffc = 0.5", "1 : vffc = 0.500000000000000\n" },
        { "1 : vffc = 0.5", "1 : vffc = 0.550000000745058\n" },
        { "1:ab  =  +2", "1 :   ab = 2.000000000000000\n1 : mvol = 1.000000000000000\n10 :" },
        { "0 : mvol = -9000000000", "0 : mvol = -9000000000\n10 :" },
        { "1 : abcdef = 0.5", "1 : abcd = 0.000000000000000\n" },
        { "2 : wave = sawtooth\n3 : none = x", "2 : wave = sawt\n3 : none = 0\n" },
        { "2 : wave = \n11 : 7", "2 : wave = \n" },
        { "1 : huge = 1e120\n11 : 7", ".000000000000000\n1 : mvol" },
        { "18 : 1, 2, 3, 15, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, envattack",
          "18 : 1, 2, 3, 14, 1.000000, 2.000000, 3.000000, 4.000000, 5.000000, 6.000000, 7, 8, 9, 10, 11, 12, enva\n" },
        { "8 : 1, 2, 3, 4, 1, 2, 3, 4, 5, 6, 7\n10 : 1, 2",
          "18 : 1, 2, 0, 4, 1.000000, 2.000000, 3.000000, 4.000000, 5.000000, 6.000000, 0, 0, 0, 0, 0, 0, \n10 : 1, 2, "
          "0, 24\n" },
        { "13 : 1\n20 : 1\nnoise\n11 : 5\r\n12 : 6\r15 : 7\n16 : 0.25, -1\n17 : 3",
          "11 : 5\n12 : 6\n15 : 7\n16 : 0.250000, -1.000000\n17 : 3.000000\n" },
        { "4 : PatchName =   Velvet  \n5 : A =Me\n6 : D = a=b",
          "4 : PatchName = Velvet\n5 : PatchAuthor = Me\n6 : PatchDate = a=b\n" },
        { "11 : 1\n12 : 2\n7 : PatchNotes = one\rtwo\n11 : 9\n", "11 : 1\n12 : 2\n" },
        { "7 : PatchNotes = one\rtwo\n11 : 9\n", "7 : PatchNotes = one\ntwo\n11 : 9\n\n" },
    };

    const CommaLocale comma;
    for (const auto& [text, expected] : cases)
    {
        const auto written = Write (Read (text));
        EXPECT_THAT (written, HasSubstr (expected)) << text;
        // What is written carries the version line, so reading it again must not convert the
        // values a second time.
        EXPECT_EQ (Write (Read (written)), written) << text;
    }
    EXPECT_TRUE (BrasmoorLegacyCodeByIndex.empty() && BrasmoorCodeNumberByCode.empty());
}

TEST (Patch, WhatWouldBreakALineIsNotWritten)
{
    auto patch = Read ("");
    patch.parameters.push_back ({ "a b", 0, 1, {}, 0 });
    patch.name = "two\n11 : 5";
    EXPECT_THAT (Write (patch), Not (HasSubstr ("a b")));
    EXPECT_EQ (Read (Write (patch)).value11, 0);
}

TEST (Patch, AFileKeepsItsLastCharacterAndAnEmptyOneAddsNothing)
{
    const ScratchFolder folder;
    folder.Write ("0.wow", "11 : 123");
    folder.Write ("1.wow", "");
    BrasmoorPatch patch ("0", "listed", folder.GetPath(), '/');
    EXPECT_EQ (patch.value11, 123);
    EXPECT_EQ (patch.name, "listed");
    EXPECT_TRUE (BrasmoorPatch ("1", "", folder.GetPath(), '/').parameters.empty());

    // The size of 8 makes the last character count as the closing zero, so 456 is read as 45. The
    // file still holds 123 after the first Save, which writes nothing while the patch is not
    // marked as modified.
    patch.FromText ("11 : 456", 8);
    EXPECT_EQ (patch.value11, 45);
    EXPECT_TRUE (patch.Save());
    EXPECT_EQ (Legacy::ReadText (patch.GetPath()), "11 : 123");
    patch.modified = 1;
    EXPECT_TRUE (patch.Save());
    EXPECT_EQ (Legacy::ReadText (patch.GetPath()), Write (patch));
}

TEST (Tables, HoldTheirLandmarks)
{
    // In Q24 1.0 is 2 to the 24th, or 16777216, and in Q25 it is 33554432. A sine that peaks at
    // 2048 has a period of 8192 entries.
    EXPECT_EQ (BrasmoorSineTableQ24[2048], 16777216);
    EXPECT_EQ (BrasmoorCosineTableQ24[8192], 16777216);
    EXPECT_EQ (BrasmoorUnipolarSineTable[0], 83886080);
    EXPECT_EQ (BrasmoorPowerCurveTableQ25[16384], 33554432);
    ASSERT_EQ (BrasmoorPowerCurveTable.size(), 16386u);
    EXPECT_NEAR (BrasmoorPowerCurveTable[16384], -0.08, 1e-4);
    ASSERT_EQ (BrasmoorSineTableB.size(), 8194u);
    EXPECT_FLOAT_EQ (BrasmoorSineTableB[2048], 1.0f);

    auto patch = Read ("");
    patch.records = { BrasmoorDefaultControllerRecords[5] };
    EXPECT_THAT (Write (patch), HasSubstr ("18 : 0, 74, 22, 0, 0.000000, 127.000000, 0.000000, 127.000000, 0.000000, "
                                           "127.000000, 0, 0, 0, 0, 0, 0, vffc\n"));
}

TEST (Tables, TheStepRisesOvershootsAndSettles)
{
    EXPECT_EQ (MinBlepStepText.size(), 57105u);
    for (const auto* value :
         { "size\n 0.00110875161904247\n", "0.500693205021581\n", "1.19760449631778\n", "1.00000063536231\n " })
        EXPECT_NE (MinBlepStepText.find (value), std::string::npos) << value;

    ASSERT_EQ (BrasmoorMinBlepTable.table.size(), 3091u);
    // The first value in the text times 2 to the 25th is 37203.53, which is cut to 37203. The
    // number below is 22 times 2 to the 30th, and the float table holds twice that 22.
    EXPECT_EQ (BrasmoorMinBlepTable.table[0], 37203);
    EXPECT_EQ (BrasmoorMinBlepTable.nzcFixed, 23622320128);

    const auto& step = BrasmoorMinBlepFloatTable.table;
    EXPECT_EQ (std::find_if (step.begin(), step.end(), [] (float value) { return value >= 0.5f; }) - step.begin(), 105);
    EXPECT_EQ (std::max_element (step.begin(), step.end()) - step.begin(), 189);
    EXPECT_EQ (BrasmoorMinBlepFloatTable.nzcTwice, 44.0f);
}
