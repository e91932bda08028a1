// Modulation: the links that a modulator stores, and those that join its playing voices to their targets.

#pragma once

#include "engine/framework/Events.h"
#include "engine/framework/Guarded.h"
#include "engine/framework/Json.h"
#include "engine/framework/Pools.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace Ostrak
{
class ModulationSource;
class ModulationTarget;
class ModulationLinksModel;

std::string getModulationModeName (int mode);
int getNumModulationShapers();
std::string getModulationShaperName (int shaper);
uint64_t nextModulationLinkSerial(); // increments and returns the global counter

/** A value that any thread writes while others read it. Copying it is reading it. */
template <class T>
class Shared
{
public:
    Shared (T initial) : value (initial) {}
    Shared (Shared const& other) : value (T (other)) {}
    Shared& operator= (Shared const& other) { return *this = T (other); }

    Shared& operator= (T fresh)
    {
        value.store (fresh, std::memory_order_relaxed);
        return *this;
    }

    operator T() const { return value.load (std::memory_order_relaxed); }

private:
    std::atomic<T> value;
};

/** A link as its modulator stores it. Host parameters write the shared fields while the link plays. */
struct ModulationLinkModel
{
    Shared<bool> enabled = true;
    bool x = true;                                      // only saved and restored, as is o
    Shared<float> amount = 1, minimum = 0, maximum = 1; // the source's 0 to 1 becomes minimum to maximum
    Shared<int> mode = 0;                               // how it acts on the parameter; see getModulationModeName
    bool o = false;
    Shared<int> shaper = 0;
    Shared<float> shaperAmount = 1;
    std::string sourceUid, targetUid; // the first is not saved
    uint64_t runtimeValue = 0;        // not saved: serial number of the target plug-in
    int64_t parameter = 0, output = 0;
    uint64_t serial = nextModulationLinkSerial(); // not saved
};

/** A stored link at work: one source voice joined to one target. These and their lists belong to the thread that
   renders the two; any other touches them only while it keeps that one out. */
struct ModulationLink
{
    enum Mode
    {
        scaled,
        bipolar,
        centerScaled,
        reverseScaled,
        unipolar,
        reverseUnipolar
    };

    ModulationSource* source = nullptr;
    ModulationTarget* target = nullptr;
    std::shared_ptr<ModulationLinkModel> model;
    uint64_t serial = 0;
    int64_t parameter = 0; // the model's, for which the target was chosen
    ModulationLink *nextOfSource = nullptr, *nextOfTarget = nullptr;

    /** Takes a link from the pool of the source, and gives it back when the index is past the end. */
    static bool connect (ModulationLink* link, ModulationSource* source, ModulationTarget* target,
                         ModulationLinksModel const& links, size_t index);
    void unlink();

    /** Adds its share to the factor and the offset of the parameter. */
    void apply (float& scale, float& offset, float value) const;

private:
    static constexpr int linearShaper = 0;

    float shape (float value) const;
};

using ModulationLinkPool = LockFreePtrVectorPool<ModulationLink, DummyMutex>;

/** The stored links of one modulator. One thread edits the list; any reads it. */
class ModulationLinksModel : public IAbstractDataSource
{
public:
    ModulationLinksModel() { replaceLinks ({}); }
    ModulationLinksModel (ModulationLinksModel const& other); // copies the links, not the subscribers

    int getNumItems() override { return (int) size(); }
    size_t size() const;
    size_t addLink(); // index of a new last link with the defaults above
    void removeLink (size_t index);
    size_t removeLinksTo (std::string const& uid);                     // number removed
    bool hasLinkTo (std::string const& uid) const;                     // exact bytes
    std::shared_ptr<ModulationLinkModel> getLink (size_t index) const; // null outside

    // Past the end they answer the defaults.
    bool isEnabled (size_t i) const;
    float getMin (size_t i) const;
    float getMax (size_t i) const;
    float getAmount (size_t i) const;
    float getShaperAmount (size_t i) const;
    int getMode (size_t i) const;
    int getShaper (size_t i) const;
    int getParameterIndex (size_t i) const;
    uint64_t getRuntimeValue (size_t i) const;

    void getState (picojson::value& out) const; // an array of link objects
    bool setState (picojson::value const& in);  // replaces the list; false unless an array
private:
    using Links = std::vector<std::shared_ptr<ModulationLinkModel>>;
    void replaceLinks (Links newLinks);
    template <class T>
    T getField (size_t index, T ModulationLinkModel::*field) const;
    Vto::Guarded<Links> links; // never null
};

class ModulationSource
{
public:
    explicit ModulationSource (ModulationLinkPool* p) : pool (p) {}
    virtual bool isActive() { return true; }
    virtual ~ModulationSource() { unlinkAll(); }
    virtual float getModulationValue (int output) = 0;

    // 1 and 0. Not inline: every real source overrides them, and the compiler would test for these first.
    virtual float getModulationAmount();
    virtual uint32_t getBipolarMode();

    virtual void updateModulation() {} // one control tick
    ModulationLink* findLink (uint64_t serial);
    void unlinkAll();

    ModulationLinkPool* pool;
    bool sourceEnabled = true;
    ModulationLink* firstLink = nullptr;
};

/** The parameter values that a voice plays with, modulation included.

    Modulation takes two steps. The links are gathered into one sum for each parameter; then the sums are applied to the
    base values, and the target hears of the results.
*/
class ModulationTarget
{
public:
    explicit ModulationTarget (size_t numParameters) { setNumValues (numParameters); }
    virtual ~ModulationTarget(); // unlinks every incoming link
    virtual void addLink (ModulationLink* link);
    virtual void removeAllLinks();
    virtual void applyModulation();

    /** The first step of the next applyModulation, ahead of it: for many targets that shall all see one moment. */
    void gatherLinks();

    virtual void setTargetValue (int index, float value); // stores it
    virtual float getTargetValue (int index) { return paramValue (index); }
    virtual float getTargetBaseValue (int index) = 0; // the unmodulated value
    float paramValue (int index) const
    {
        return index >= 0 && (size_t) index < values.size() ? values[(size_t) index] : 0.0f;
    }
    bool isModulated (int index) const; // parameters 0 to 127

    std::vector<float> values;
    uint64_t modulated[2] {};
    ModulationLink* firstIncoming = nullptr; // in the order of their parameters, then of their age

    /** Before the first link. */
    void setNumValues (size_t count);

protected:
    /** The work of applyModulation. It makes no virtual call for a Target whose two value functions are final. */
    template <class Target>
    static void modulate (Target& target);

private:
    /** What all links to one parameter make of its base value. */
    struct Sum
    {
        uint8_t index = 0;
        float scale = 1, offset = 0;
    };

    [[gnu::cold]] void followLinkedParameters();

    // It has links, or a parameter that has yet to return to its base. Most targets have no link, and pay no more than
    // this test at every tick.
    bool due = false;

    int64_t numLinkable = 0;
    std::unique_ptr<Sum[]> sums;
    Sum* endOfGathered = nullptr; // null once they are applied
    Sum* endOfLinked = nullptr;   // the sums up to here are those that modulated stands for; null: look again
};

// What follows runs for each link of each voice at every tick, and is compiled into the loops over the voices.

inline void ModulationLink::apply (float& scale, float& offset, float value) const
{
    if (model->shaper != linearShaper)
        value = shape (value);

    float amount = source->getModulationAmount();

    // A bipolar amount rests at its centre, and below it turns the source upside down.
    if (auto const bipolarMode = source->getBipolarMode(); bipolarMode != 0)
    {
        bool const upright = amount > 0.5f;
        amount = upright ? 2 * amount - 1 : 1 - 2 * amount;

        if (bipolarMode == 1)
            value = (upright ? 1 + value : 1 - value) / 2;
        else if (! upright)
            value = 1 - value;
    }

    amount *= model->amount;
    float const mapped = model->minimum + value * (model->maximum - model->minimum);
    auto const factor = [&] { return 1 - amount + amount * mapped; };

    switch (model->mode)
    {
        case scaled: scale *= factor(); break;
        case bipolar: offset += amount * (mapped - 0.5f); break;
        case centerScaled:
            scale *= factor();
            offset = offset * factor() + 0.5f * (1 - factor());
            break;
        case reverseScaled: scale *= 1 - amount * mapped; break;
        case unipolar: offset += amount * mapped; break;
        case reverseUnipolar: offset -= amount * mapped; break;
        default: break;
    }
}

inline void ModulationTarget::gatherLinks()
{
    if (! due)
        return;

    Sum* end = sums.get();
    int64_t previous = -1;

    for (auto* link = firstIncoming; link != nullptr; link = link->nextOfTarget)
    {
        auto const index = link->parameter;

        if (index < 0 || index >= numLinkable || ! link->model->enabled || ! link->source->sourceEnabled)
            continue;

        if (std::exchange (previous, index) != index)
        {
            if (end->index != index)
                endOfLinked = nullptr;

            *end++ = { (uint8_t) index };
        }

        link->apply (end[-1].scale, end[-1].offset, link->source->getModulationValue ((int) link->model->output));
    }

    endOfGathered = end;

    if (end != endOfLinked)
        followLinkedParameters();
}

template <class Target>
void ModulationTarget::modulate (Target& target)
{
    ModulationTarget& self = target;

    if (! self.due)
        return;

    if (self.endOfGathered == nullptr)
        self.gatherLinks();

    if (self.endOfGathered == nullptr) // nothing is left to apply
        return;

    for (Sum const *sum = self.sums.get(), *end = std::exchange (self.endOfGathered, nullptr); sum != end; ++sum)
    {
        float const base = target.getTargetBaseValue (sum->index);
        float value = base * sum->scale + sum->offset;

        if (__builtin_expect (! (value >= 0 && value <= 1), false))
            value = std::clamp (std::isfinite (value) ? value : base, 0.0f, 1.0f);

        target.setTargetValue (sum->index, value);
    }
}
} // namespace Ostrak
