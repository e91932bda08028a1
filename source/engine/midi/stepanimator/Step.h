// A step together with the plug-in through which it is edited, automated and modulated.
#pragma once

#include "engine/midi/stepanimator/StepEntry.h"
#include "engine/midi/stepanimator/StepperQmodList.h"

namespace Vto::StepAnimator
{

class Step
{
public:
    Step (VtoInstrument* instrument, std::string const& uid, StepEntry initial, StepperQmodList const& qmods);
    Step (Step const&) = delete;
    ~Step();

    /** With modulation. Rendering thread. */
    StepEntry const& playing() const { return entry; }

    /** Without modulation. */
    picojson::value getState() const;

    void changeUid (std::string const& uid);

    /** Most steps have no news at most ticks, and a whole pattern of them must cost next to nothing. */
    void processControlTick()
    {
        if (plugin != nullptr
            && (plugin->voicesWereLinked || plugin->changedParameters[0] != 0 || plugin->changedParameters[1] != 0))
            plugin->processControlTick();
    }

private:
    class StepEntryWrapper;

    StepEntry entry;
    VtoPlugin* plugin; // owned; null once somebody has deleted it by its uid
};

} // namespace Vto::StepAnimator
