/*
 * Gives a step's values the form of plug-in parameters, so that the step can be edited and
 * modulated like any plug-in. Two sets of values exist side by side: the plug-in's parameters hold
 * what was set, and the step's entry holds what last reached the voice, modulation included.
 * Playing reads the entry, saving reads the parameters. The plug-in refers back to its Step and
 * may go before it, so the Step checks its pointer before each use.
 */
#include "engine/midi/stepanimator/Step.h"

#include "engine/plugins/LoosePlugin.h"

namespace Vto::StepAnimator
{
namespace
{
// Value `kind` of the entry is parameter `firstKind + kind` throughout.
constexpr int firstKind = VtoPlugin::firstOwnParameter;

VtoPluginInfo const& stepEntryInfo()
{
    static VtoPluginInfo const info { "@StepAnimatorStepEntry", "StepAnimatorStepEntry", "", TypeFlag::global };
    return info;
}

/** A step may carry more Q-mods than a plug-in can have parameters. */
bool hasParameter (VtoPlugin const* plugin, size_t kind)
{
    return plugin != nullptr && firstKind + kind < plugin->parameterValues.size();
}
} // namespace

/** Its parameters are the step's values; what reaches its voice is what the step plays at its next start. */
class Step::StepEntryWrapper : public LoosePlugin
{
public:
    StepEntryWrapper (VtoInstrument* instrument, std::string const& uid, Step& step, StepperQmodList const& qmods)
        : LoosePlugin (instrument, uid, stepEntryInfo()), step (step), qmods (qmods)
    {
        for (size_t kind = 0; kind < StepEntry::firstQmod; ++kind)
            addParameter (firstKind + (int) kind, StepEntry::getName (kind), 0,
                          [kind] (float v) { return StepEntry::getDisplayText (kind, v); });

        // Reads the step's entry, which must therefore be complete before the wrapper is built.
        // Q-mods beyond the room for parameters get none and stay in the entry alone. The text
        // functions keep a reference to the table, so it has to outlive the steps.
        for (size_t kind = StepEntry::firstQmod; kind < step.entry.values.size() && hasParameter (this, kind); ++kind)
            addParameter (firstKind + (int) kind, qmods.getName (kind - StepEntry::firstQmod), 0,
                          [kind, &qmods] (float v) { return qmods.getDisplayText (kind - StepEntry::firstQmod, v); });
    }

    float getParameterDefault (int index) override
    {
        // Negative for the step's fixed values and the general parameters, which keep their usual
        // default. A Q-mod defaults to what the table publishes at that moment.
        int const qmod = index - firstKind - (int) StepEntry::firstQmod;
        return qmod >= 0 ? qmods.getPublished ((size_t) qmod) : LoosePlugin::getParameterDefault (index);
    }

    void dispose() override
    {
        // Keeps the Step, which may live on, from using or destroying a plug-in that is already
        // gone.
        step.plugin = nullptr;
        LoosePlugin::dispose();
    }

    struct Voice : VtoVoice
    {
        // Refers to the Step's own entry, not to a copy, so a change written here is what
        // playing() returns next.
        explicit Voice (StepEntryWrapper* w) : VtoVoice (w), entry (w->step.entry) {}

        void handleParameterChange (int index, float value) override
        {
            if (index >= firstKind)
                entry.values[(size_t) (index - firstKind)] = value;
        }

        bool process (float**, float**, int, int) override { return true; }

        StepEntry& entry;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    Step& step;
    StepperQmodList const& qmods;
};

Step::Step (VtoInstrument* instrument, std::string const& uid, StepEntry initial, StepperQmodList const& qmods)
    : entry (std::move (initial))
{
    auto* wrapper = new StepEntryWrapper (instrument, uid, *this, qmods);
    plugin = wrapper;
    // The pointer is set before the start, and the values are sent after it, one parameter at a
    // time.
    wrapper->start();

    for (size_t kind = 0; kind < entry.values.size(); ++kind)
        wrapper->setParameter (firstKind + (int) kind, entry.values[kind]);

    wrapper->join();
}

Step::~Step()
{
    if (plugin != nullptr)
        plugin->destroy();
}

picojson::value Step::getState() const
{
    // A fresh entry has only the fixed values, so it is resized to take in the Q-mods. Values
    // without a parameter, or all of them once the plug-in is gone, come from the entry.
    StepEntry saved;
    saved.values.resize (entry.values.size());

    for (size_t kind = 0; kind < saved.values.size(); ++kind)
        saved.values[kind] =
            hasParameter (plugin, kind) ? plugin->getParameter (firstKind + (int) kind) : entry.values[kind];

    return saved.getState();
}

void Step::changeUid (std::string const& uid)
{
    if (plugin != nullptr)
        plugin->changeUid (uid);
}

} // namespace Vto::StepAnimator
