// The modulation values that every step carries and the animator publishes, some of them as MIDI controllers too.
#pragma once

#include "engine/plugins/Links.h"

namespace Vto::StepAnimator
{

struct StepperQmodEntry
{
    float value = 0;      // while the animator stands still
    bool bipolar = false; // for its text only
    bool ccEnabled = false;
    uint8_t ccNumber = 1;
};

/** Entry i describes published value i. */
class StepperQmodList
{
public:
    explicit StepperQmodList (VtoQmodSource& published) : published (published) {}

    picojson::value getState() const;

    /** Replaces the published values, so only under a RenderHold. */
    void setState (picojson::value const& table);

    std::string getName (size_t qmod) const;
    std::string getDisplayText (size_t qmod, float v) const;
    float getPublished (size_t qmod) const { return qmod < entries.size() ? (float) published.values[qmod] : 0; }

    void publish (size_t qmod, float v) { published.values[qmod] = std::clamp (v, 0.0f, 1.0f); }
    void publishRestingValues();

    std::vector<StepperQmodEntry> const& getEntries() const { return entries; }

private:
    VtoQmodSource& published;
    std::vector<StepperQmodEntry> entries;
};

} // namespace Vto::StepAnimator
