#pragma once

#include <cstdint>

namespace Vto
{
/** The engine's parameters as the host sees them: all that the instrument needs of the shell above it. */
class HostParameters
{
public:
    virtual ~HostParameters() = default;

    virtual int getNumParameters() const = 0;
    virtual float getValue (int index) const = 0;
    virtual void setValue (int index, float value) = 0;
    virtual float getDefaultValue (int index) = 0;
    virtual void clearPendingActions() = 0;

    /** Ahead of the first block of a song. */
    virtual void transportStarted() {}

    /** Before each tick, with the frames since the start of the host's block: what was due by then. */
    virtual void deliverAutomation (int64_t) {}

    /** Delivers late values, carries out follow-up actions and notes fired triggers. */
    virtual void controlTick() = 0;
};
} // namespace Vto
