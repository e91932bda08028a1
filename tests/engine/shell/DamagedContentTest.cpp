// The content of a whole product, packed as in the bundle, with one file after the other damaged.

#include "Product.h"
#include "engine/framework/Files.h"

#include <juce_core/juce_core.h>

#include <map>

using namespace testing;

namespace
{
struct DamagedContent : Product
{
    using Files = std::map<std::string, std::string>;

    DamagedContent()
    {
        // Takes away the archive that may be there from the base, since each test installs its
        // own.
        std::filesystem::remove_all (folder.GetPath() + "/data.vtoz");

        for (std::string const name : { "pluginDescription.json", "parameters.json", "presets/Init.vtop" })
            whole[name] = Ostrak::readWholeFile (SPINDRA_SOURCE_DIR "/tests/tape/archive/" + name).value();
    }

    /** Without compression, so that a test finds a file's bytes in it. */
    static std::string pack (Files const& files)
    {
        juce::ZipFile::Builder builder;
        for (auto const& [name, text] : files)
            builder.addEntry (new juce::MemoryInputStream (text.data(), text.size(), true), 0, name,
                              juce::Time::getCurrentTime());

        juce::MemoryOutputStream zip;
        builder.writeToStream (zip, nullptr);
        return { static_cast<char const*> (zip.getData()), zip.getDataSize() };
    }

    void install (std::string const& archive)
    {
        // What is shown after this call comes from this archive alone. The archive has to be in
        // place before create, which loads it.
        alerts.shown.clear();
        folder.Write ("data.vtoz", archive);
        create();
    }

    // The archive is packed anew around the changed text, so its checksum is right and the
    // complaint must come from reading the content.
    std::string packWith (std::string const& name, std::string const& text) const
    {
        auto files = whole;
        files[name] = text;
        return pack (files);
    }

    /** Archives, each with the words that its message must have. */
    std::vector<std::pair<std::string, std::string>> damage (std::string const& name) const
    {
        auto const& text = whole.at (name);

        auto without = whole;
        without.erase (name);

        // Still good JSON: only the checksum tells.
        auto flipped = pack (whole);
        // Changing the lowest bit of a digit gives its neighbour, 0 for 1 or 9 for 8, so the text
        // stays readable. The search finds the text because it is packed without compression, and
        // the stored checksum still belongs to the old digit.
        flipped[flipped.find (text) + text.find_first_of ("0123456789")] ^= 1;

        return { { pack (without), "empty or missing" },
                 { flipped, "damaged" },
                 { packWith (name, text.substr (0, text.size() / 2)), "ends too early" },
                 { packWith (name, "<html>"), "syntax error" },
                 { packWith (name, std::string (9999, '[')), "nested" },
                 { packWith (name, R"({"somebody":"else"})"), " no" } }; // "no product", "no list", "not a patch"
    }

    Files whole;
};
} // namespace

TEST_F (DamagedContent, TheFileIsNamedTheSoundGoesOnAndTheStateIsKept)
{
    // The order matters: the first pass replaces the text by itself, and the second can still find
    // it and turn it to true. The other way round, the change would not be found again.
    for (auto const* form : { R"("savePresetsAsParameters": false)", R"("savePresetsAsParameters": true)" })
    {
        auto& description = whole["pluginDescription.json"];
        description = juce::String (description).replace (R"("savePresetsAsParameters": false)", form).toStdString();

        // The whole archive goes first. It must load without an alert, and it provides the state
        // that the damaged ones are measured against.
        install (pack (whole));
        ASSERT_THAT (alerts.shown, IsEmpty());
        plugin->setParameter (stopTime, 0.75f);
        auto const state = save();

        for (auto const& file : whole)
        {
            for (auto const& [archive, problem] : damage (file.first))
            {
                SCOPED_TRACE (file.first + ", " + problem + ", " + form);
                install (archive);
                // Exactly one alert, with both the file and the problem in it. One fault must not
                // cause a row of messages.
                EXPECT_THAT (alerts.shown, ElementsAre (AllOf (HasSubstr (file.first), HasSubstr (problem))));
                EXPECT_NEAR (levelAfter (4800), 0.5f, 1e-3);

                // The state comes from the undamaged product. With damaged content the plug-in
                // cannot make full use of it, but must give it back unchanged when it is saved, or
                // a project would lose its settings.
                restore (state);
                plugin->idle();
                EXPECT_NEAR (levelAfter (4800), 0.5f, 1e-3);
                EXPECT_EQ (save(), state);
            }
        }
    }
}
