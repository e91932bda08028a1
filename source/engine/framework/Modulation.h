// Modulation: the links that a modulator stores, and those that join its playing voices to their targets.

#pragma once

#include "engine/framework/Events.h"
#include "engine/framework/Json.h"
#include "engine/framework/Pools.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace Ostrak
{
class ModulationSource;
class ModulationTarget;
class ModulationLinksModel;

std::string getModulationModeName (int mode);
std::string getModulationShaperName (int shaper);
uint64_t nextModulationLinkSerial(); // increments and returns the global counter

/** A link as its modulator stores it. */
struct ModulationLinkModel
{
    bool enabled = true;
    bool x = true;                              // only saved and restored, as is o
    float amount = 1, minimum = 0, maximum = 1; // the source's 0 to 1 becomes minimum to maximum
    int mode = 0;                               // how it acts on the parameter; see getModulationModeName
    bool o = false;
    int shaper = 0;
    float shaperAmount = 1;
    std::string sourceUid, targetUid; // the first is not saved
    uint64_t runtimeValue = 0;        // not saved: serial number of the target plug-in
    int64_t parameter = 0, output = 0;
    uint64_t serial = nextModulationLinkSerial(); // not saved

    /** A copy, also while a host parameter writes the fields from another thread. */
    ModulationLinkModel snapshot() const;
};

/** A stored link at work: one source voice joined to one target. */
struct ModulationLink
{
    ModulationSource* source = nullptr;
    ModulationTarget* target = nullptr;
    std::shared_ptr<ModulationLinkModel> model;
    uint64_t serial = 0;
    ModulationLink *nextOfSource = nullptr, *nextOfTarget = nullptr;

    /** Takes a link from the pool of the source, and gives it back when the index is past the end. */
    static bool connect (ModulationLink* link, ModulationSource* source, ModulationTarget* target,
                         ModulationLinksModel const& links, size_t index);
    void unlink();

    /** Adds its share to the factor and the offset of the parameter. */
    void apply (float& scale, float& offset, float value) const;
};

using ModulationLinkPool = LockFreePtrVectorPool<ModulationLink, DummyMutex>;

/** The stored links of one modulator. One thread edits the list; any reads it. */
class ModulationLinksModel : public IAbstractDataSource
{
public:
    ModulationLinksModel() = default;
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
    Links links;
};

class ModulationSource
{
public:
    explicit ModulationSource (ModulationLinkPool* p) : pool (p) {}
    virtual bool isActive() { return true; }
    virtual ~ModulationSource() { unlinkAll(); }
    virtual float getModulationValue (int output) = 0;
    virtual float getModulationAmount() { return 1; }
    virtual uint32_t getBipolarMode() { return 0; }
    virtual void updateModulation() {} // one control tick
    ModulationLink* findLink (uint64_t serial);
    void unlinkAll();

    ModulationLinkPool* pool;
    bool sourceEnabled = true;
    ModulationLink* firstLink = nullptr;
};

/** The parameter values that a voice plays with, modulation included. */
class ModulationTarget
{
public:
    explicit ModulationTarget (size_t numParameters) : values (numParameters) {}
    virtual ~ModulationTarget(); // unlinks every incoming link
    virtual void addLink (ModulationLink* link);
    virtual void removeAllLinks();

    /** Most targets have no link, and pay no more than this test at every tick. */
    virtual void applyModulation()
    {
        if (hasIncoming || (modulated[0] | modulated[1]) != 0)
            applyLinks();
    }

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
    ModulationLink* firstIncoming = nullptr;
    std::atomic<bool> hasIncoming { false }; // may be read outside the gate

private:
    void applyLinks();
};

/** A scope in which link lists and link models stand still. Any number of rendering threads may be inside; any other
    thread is inside alone, and only for a few pointer steps. Its holder may enter again. */
class ModulationGate
{
public:
    ModulationGate();
    ~ModulationGate();
    ModulationGate (ModulationGate const&) = delete;
    ModulationGate& operator= (ModulationGate const&) = delete;
};

/** Marks the thread that renders, for the length of a block. */
class RenderingThread
{
public:
    RenderingThread();
    ~RenderingThread();
    static bool isCurrent();
};
} // namespace Ostrak
