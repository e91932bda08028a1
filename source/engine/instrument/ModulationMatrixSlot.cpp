// One row of a modulation matrix, made of plain parameters: two pick source and target from the lists of the product's
// content, the others shape the link between them. The link itself lives in its modulator.

#include "engine/plugins/MidiPlayer.h"
#include "engine/plugins/Modulator.h"

namespace Vto
{
namespace
{
/** An output of a modulator, or a parameter of any plug-in. */
struct Choice
{
    std::string uid;
    int index = 0;
};

struct FieldRow
{
    char const* name;
    float defaultValue;
    LinkField field;
};

constexpr FieldRow fieldRows[] { { "Mode", 0, linkMode },
                                 { "Min", 0, linkMin },
                                 { "Max", 1, linkMax },
                                 { "Amount", 1, linkAmount },
                                 { "Enabled", 1, linkEnabled },
                                 { "Shaper", 0, linkShaper },
                                 { "Shaper Amount", 1, linkShaperAmount } };

/** The first choice is none. */
std::vector<Choice> readChoices (picojson::value const& list, std::string const& indexKey)
{
    std::vector<Choice> choices (1);

    for (auto const& entry : Ostrak::getElements (list))
        choices.push_back (
            { Ostrak::getMemberOr<std::string> (entry, "uid", {}), Ostrak::getMemberOr (entry, indexKey, 0) });

    return choices;
}

Choice const& choiceAt (std::vector<Choice> const& choices, float v)
{
    return choices[(size_t) choose (v, (int) choices.size())];
}

class ModulationMatrixSlot : public VtoUtility
{
public:
    enum
    {
        source = firstOwnParameter,
        target,
        firstField
    };

    ModulationMatrixSlot (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoUtility (instrument, name, info)
    {
        Ostrak::JsonObject config;

        if (auto const* content = project().getMainExpansion(); content != nullptr && content->files != nullptr)
            config.parse (content->files->loadToString ("modulationMatrixConfig.json"));

        sources = readChoices (Ostrak::getMember (config.json, "sources"), "output");
        targets = readChoices (Ostrak::getMember (config.json, "targets"), "param");

        addParameter (source, "Source", 0, [this] (float v) { return sourceText (choiceAt (sources, v)); });
        addParameter (target, "Target", 0, [this] (float v) { return targetText (choiceAt (targets, v)); });

        for (auto const& row : fieldRows)
            addParameter (getNumParameters(), row.name, row.defaultValue,
                          [&row] (float v) { return getLinkFieldText (row.field, v); });
    }

    void getState (picojson::value& out) override
    {
        VtoUtility::getState (out);
        Ostrak::makeObject (out)["linkNumber"] = picojson::value (findLink().index);
    }

    bool setState (picojson::value const& in) override
    {
        if (! VtoUtility::setState (in))
            return false;

        savedLinkNumber = Ostrak::getMemberOr<int64_t> (in, "linkNumber", -1);
        return true;
    }

    // The modulator has restored the link from its own state; the slot only finds it again.
    void finishLoading (int pass) override
    {
        ScopedValue const scope (loading, true);
        VtoUtility::finishLoading (pass);

        if (auto* modulator = findModulator (chosenSource()); pass == 1 && modulator != nullptr)
            if (auto saved = modulator->links.getLink ((size_t) std::exchange (savedLinkNumber, -1)))
                if (joinsChosenEnds (*saved))
                    holdLink (saved);
    }

    struct Voice : UtilityVoice
    {
        explicit Voice (ModulationMatrixSlot* s) : UtilityVoice (s), slot (*s) {}

        void handleParameterChange (int index, float value) override
        {
            if (slot.loading)
                return;

            if (index == source || index == target)
                slot.callOnUiThread ([] (VtoPlugin& self) { static_cast<ModulationMatrixSlot&> (self).rebuildLink(); });
            else if (index >= firstField && index < firstField + (int) std::size (fieldRows))
                slot.writeField (fieldRows[index - firstField].field, value);
        }

        ModulationMatrixSlot& slot;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    struct Place
    {
        VtoModulator* modulator = nullptr;
        int64_t index = -1;
    };

    Choice const& chosenSource() { return choiceAt (sources, getParameter (source)); }
    Choice const& chosenTarget() { return choiceAt (targets, getParameter (target)); }

    VtoPlugin* findPlugin (Choice const& choice) const { return instrument->findPlugin (choice.uid); }

    VtoModulator* findModulator (Choice const& choice) const
    {
        return dynamic_cast<VtoModulator*> (findPlugin (choice));
    }

    std::string sourceText (Choice const& choice) const
    {
        auto* modulator = findModulator (choice);

        if (modulator == nullptr)
            return "None";

        return modulator->instanceName
               + (modulator->getNumModulationOutputs() > 1 ? ":" + modulator->getOutputName (choice.index) : "");
    }

    std::string targetText (Choice const& choice) const
    {
        auto* plugin = findPlugin (choice);
        return plugin != nullptr ? plugin->instanceName + ":" + plugin->getParameterName (choice.index) : "None";
    }

    /** Looked up each time: links come and go around this one, and it may go itself, with either of its ends. */
    Place findLink() const
    {
        if (link != nullptr)
            for (auto const& entry : instrument->plugins.items)
                if (auto* modulator = dynamic_cast<VtoModulator*> (entry.second))
                    for (size_t i = 0; i < modulator->links.size(); ++i)
                        if (modulator->links.getLink (i) == link)
                            return { modulator, (int64_t) i };

        return {};
    }

    bool joinsChosenEnds (Ostrak::ModulationLinkModel const& candidate)
    {
        return candidate.targetUid == chosenTarget().uid && candidate.parameter == chosenTarget().index
               && candidate.output == chosenSource().index;
    }

    void rebuildLink()
    {
        auto* modulator = findModulator (chosenSource());

        if (auto const old = findLink(); old.modulator != nullptr)
        {
            if (old.modulator == modulator && joinsChosenEnds (*link))
                return;

            old.modulator->removeModulationLink ((size_t) old.index);
        }

        holdLink (modulator != nullptr ? modulator->addModulationLink (describeLink()) : nullptr);
    }

    Ostrak::ModulationLinkModel describeLink()
    {
        Ostrak::ModulationLinkModel description;
        description.x = false;
        description.sourceUid = chosenSource().uid;
        description.output = chosenSource().index;
        description.targetUid = chosenTarget().uid;
        description.parameter = chosenTarget().index;

        for (size_t i = 0; i < std::size (fieldRows); ++i)
            setLinkField (description, fieldRows[i].field, getParameter (firstField + (int) i));

        return description;
    }

    void holdLink (VtoModulator::Link newLink)
    {
        RenderHold const hold (instrument); // the voice writes through it
        link = std::move (newLink);
    }

    void writeField (LinkField field, float value)
    {
        if (link != nullptr)
            setLinkField (*link, field, value);
    }

    std::vector<Choice> sources, targets;
    VtoModulator::Link link;
    int64_t savedLinkNumber = -1;
    std::atomic<bool> loading { false };
};
} // namespace

VtoUtility* newModulationMatrixSlot (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new ModulationMatrixSlot (instrument, name, info);
}
} // namespace Vto
