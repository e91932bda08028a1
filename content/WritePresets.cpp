// write_presets <bundle> <folder> [<Presets.json>]
//
// Loads the content, and fails the build with whatever the engine finds wrong in it. Dials each preset into the plug-in
// and saves it as a ".xpl" file. A preset names its parameters and their values as the plug-in shows them; the others
// stay as the patch has them.

#include "engine/framework/Alerts.h"
#include "tools/support/BundleContent.h"
#include "tools/support/ScratchHome.h"
#include "wrapper/VortoPlugin.h"

#include <nlohmann/json.hpp>

#include <iostream>
#include <regex>

namespace
{
juce::AudioProcessorParameter& FindParameter (VortoPlugin& plugin, const std::string& name)
{
    for (auto* parameter : plugin.getParameters())
        if (parameter->getName (100).toStdString() == name)
            return *parameter;
    throw std::runtime_error ("there is no parameter \"" + name + "\"");
}

/** The middle of the values that are shown as this text, or the end of the range if that is among them. */
float FindValue (juce::AudioProcessorParameter& parameter, const juce::String& text)
{
    const auto lastStep = parameter.isDiscrete() ? parameter.getNumSteps() - 1 : 20000;

    std::vector<float> values;
    juce::StringArray shown;
    for (int step = 0; step <= lastStep; ++step)
    {
        const auto value = float (step) / float (lastStep);
        if (const auto next = parameter.getText (value, 100); shown.isEmpty() || next != shown[shown.size() - 1])
            shown.add (next);
        if (shown[shown.size() - 1] == text)
            values.push_back (value);
    }

    if (values.empty())
    {
        constexpr auto mostChoices = 12;
        const auto nearest = parameter.getText (parameter.getValueForText (text), 100);
        throw std::runtime_error ((parameter.getName (100).quoted() + " never shows " + text.quoted() + ", but \""
                                   + (shown.size() > mostChoices ? nearest : shown.joinIntoString ("\", \"")) + "\"")
                                      .toStdString());
    }
    return values.front() == 0 ? 0 : values.back() == 1 ? 1 : values[values.size() / 2];
}

/** A parameter without text has no plug-in behind it. */
void CheckParameters()
{
    VortoPlugin plugin (GetProductDescription());
    plugin.CreateHostParameters();

    for (auto* parameter : plugin.getParameters())
        if (parameter->getText (0, 100).isEmpty() && parameter->getText (1, 100).isEmpty())
            throw std::runtime_error ("the patch has nothing for the parameter \""
                                      + parameter->getName (100).toStdString() + "\"");
}

void WritePreset (const juce::String& name, const nlohmann::json& settings, const juce::File& folder)
{
    VortoPlugin plugin (GetProductDescription());
    plugin.CreateHostParameters();

    for (const auto& [parameterName, text] : settings.items())
    {
        auto& parameter = FindParameter (plugin, parameterName);
        parameter.setValue (FindValue (parameter, text.is_string() ? text.get<std::string>() : text.dump()));
    }

    juce::MemoryBlock state;
    plugin.SetCurrentPresetName (name);
    plugin.getStateInformation (state);

    const auto result =
        PluginPresetFile::Write (folder.getChildFile (name + ".xpl"), state, GetProductDescription(), name);
    if (result.code != 0)
        throw std::runtime_error (result.error.toStdString());
}
} // namespace

int main (int argc, char** argv)
{
    if (argc != 3 && argc != 4)
    {
        std::cerr << "usage: write_presets <bundle> <folder> [<Presets.json>]\n";
        return 2;
    }

    const ScratchHome home;
    const BundleContent content (argv[1]);
    const juce::ScopedJuceInitialiser_GUI messageThread;

    // Whatever the engine would tell a user about the content fails the build. Where the archive lies for the moment is
    // of no interest.
    const std::regex archive (" in /[^:]*/data\\.vtoz");
    auto failed = false;
    Ostrak::setAlertHandler (
        [&] (const std::string& title, const std::string& message, int, bool)
        {
            std::cerr << title << ": " << std::regex_replace (message, archive, "") << "\n";
            return failed = true;
        });

    std::string place = "The content";
    try
    {
        CheckParameters();
        place = argc == 4 ? argv[3] : place;
        const auto presets =
            argc == 4 && ! failed ? nlohmann::json::parse (std::ifstream (argv[3])) : nlohmann::json::object();
        for (const auto& [name, settings] : presets.items())
        {
            place = std::string (argv[3]) + ", \"" + name + "\"";
            WritePreset (name, settings, juce::File (argv[2]));
        }
    }
    catch (const std::exception& error)
    {
        std::cerr << place << ": " << error.what() << "\n";
        failed = true;
    }

    Ostrak::setAlertHandler ({});
    return failed ? 1 : 0;
}
