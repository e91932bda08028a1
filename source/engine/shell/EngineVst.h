// The engine in its shell: project, instrument and host parameters, and the states and presets that fill them.

#pragma once

#include "engine/framework/Shell.h"
#include "engine/shell/ParameterRouter.h"

namespace Vto
{
/** Read first: the shell takes its counts from it. Whatever is wrong with it has been shown by then. */
struct EngineContent
{
    EngineContent (std::string const& folder, std::string const& archiveName);

    std::string archive;
    Ostrak::PluginDescription description;
    ParametersDefinition parameters;
};

class EngineVst : public Ostrak::VstPlugin
{
public:
    EngineVst (audioMasterCallback host, EngineContent& content);
    ~EngineVst() override;

    PluginEvents& hub() const { return *static_cast<PluginEvents*> (events); }
    void idle();

    /** The presets of the product's own content; a single one is no choice, and does not count as a program. */
    std::string getProgramName (int index) const;
    void setProgram (int index);

    void open() override;
    void close() override;
    void processReplacing (float** in, float** out, int32_t frames) override;
    void setInternalParameter (int index, float value) override { router.setValue (index, value); }
    float getParameter (int32_t index) override { return router.getValue (index); }
    bool canParameterBeAutomated (int32_t index) override { return content.parameters.isAutomatable (index); }
    bool beginEdit (int32_t index) override;
    bool endEdit (int32_t index) override;
    Ostrak::KeyboardStateManager* getKeyboardState() override { return instrument; }

    /** What is wrong with a state, as far as can be told without loading it; empty when nothing is. */
    std::string checkChunk (void const* data, int32_t size) const;

    /** A state that cannot be loaded leaves the sound as it is, and is not lost: while the engine has nothing of its
        own to save it is saved as it came, otherwise beside the sound, as base64 under "refusedState". */
    int applyChunk (std::string const& text) override;
    std::string readChunk() override;
    bool onEmptyChunk() override;

    EngineContent& content;
    ParameterRouter router { content.parameters, hub() };
    std::unique_ptr<VtoProject> project; // null before open, and for a description without "name"
    Ostrak::KeyboardStateMidiProcessor<Instrument>* instrument = nullptr; // the root; null as the project

private:
    void loadPreset (std::string const& name, VtoExpansion const* from); // null: an internal one
    void reloadAllParameterValues();
    picojson::value readSound();

    // These answer what is wrong. The checks come before a load, which begins by clearing the present sound.
    std::string applySound (std::string const& text);
    std::string parseSound (picojson::value& sound, std::string const& text) const;
    std::string checkPreset (std::string const& name, VtoExpansion const& from, bool mayRefer) const;
    std::string checkPatch (picojson::value const& patch, bool mayRefer) const;

    picojson::value initialSound { picojson::object() };
    std::string refusedState;
};
} // namespace Vto
