#pragma once

// What an owner sees of a module: slots with their descriptors, preparation and processing.
// One thread drives a module; `getCount` and `getDescriptor` may also come from the message thread meanwhile.

#include "synthfx/core/HostContext.h"
#include "synthfx/core/ParameterTypes.h"

#include <atomic>

namespace Belvik::Qz4M
{
constexpr uint32_t fourCC (const char (&code)[5])
{
    return uint32_t (uint8_t (code[0])) << 24 | uint32_t (uint8_t (code[1])) << 16 | uint32_t (uint8_t (code[2])) << 8
           | uint32_t (uint8_t (code[3]));
}

/** Bits of the flags word of `process`. */
inline constexpr uint64_t silentInputFlag = 1, silentOutputFlag = 2, clearRequestFlag = 4;

/** Bit of the flags of `contextChanged`. */
inline constexpr int32_t tempoChangedFlag = 0x20;

/** A pointer to a type that the audio thread may turn while the message thread reads it. */
class TypePointer
{
public:
    constexpr TypePointer (const qvParameterType* type) : pointer (type) {}
    TypePointer (const TypePointer& other) : pointer (other.get()) {}

    TypePointer& operator= (const TypePointer& other)
    {
        pointer.store (other.get(), std::memory_order_relaxed);
        return *this;
    }

    const qvParameterType* get() const { return pointer.load (std::memory_order_relaxed); }
    const qvParameterType* operator->() const { return get(); }
    operator const qvParameterType*() const { return get(); }

private:
    std::atomic<const qvParameterType*> pointer;
};

struct ParameterDescriptor
{
    /** A row of a slot table. It stands where the slot counts, or the module refuses the table. */
    constexpr ParameterDescriptor (int32_t slot, const char* slotId, const char* slotLabel,
                                   const qvParameterType* slotType, float initial, const char* helpText = nullptr,
                                   int32_t slotFlags = 0, uint32_t kind = 0)
        : id (slotId), label (slotLabel), type (slotType), help (helpText), index (slot), controlKind (int32_t (kind)),
          defaultValue (initial), flags (slotFlags)
    {
    }

    /** Of a slot that no code asks for by name. */
    constexpr ParameterDescriptor (const char* slotId, const char* slotLabel, const qvParameterType* slotType,
                                   float initial)
        : ParameterDescriptor (wherever, slotId, slotLabel, slotType, initial)
    {
    }

    static constexpr int32_t wherever = -1;

    const char* id;
    const char* label;
    TypePointer type;
    const char* help;
    int32_t index;       ///< of the slot
    int32_t controlKind; ///< a four-character code, or 0
    float defaultValue;
    int32_t flags;
};

/** The owner of a module. */
class qvDSP_Parent
{
public:
    virtual ~qvDSP_Parent() = default;

    virtual bool handleMessage (uint32_t /*code*/, void* /*data*/, int64_t /*size*/) { return false; }

    virtual const void* getData (uint32_t /*code*/, int64_t* size)
    {
        *size = 0;
        return nullptr;
    }
};

class qvDSP : public qvDSP_Parent
{
public:
    qvDSP (qvDSP_Parent* parent, HostContext* hostContext) : owner (parent), context (hostContext) {}
    qvDSP (const qvDSP&) = delete;

    /** Sizes and clears; null clears at the present rate. Allocates only when a size changed. */
    virtual bool prepare (HostContext* newContext);
    virtual void contextChanged (int32_t /*flags*/, double /*value*/ = 0.0) {}
    /** Frames [offset, offset + frames) of each channel; in and out may be the same. */
    virtual bool process (float* const* in, float* const* out, int64_t frames, uint64_t* flags, int64_t offset);
    virtual bool handleMidiEvent (const uint8_t* /*message*/) { return false; }
    /** 0 counts the parameters, 1 all slots, the internal ones included. */
    virtual int64_t getCount (uint32_t which);
    virtual int64_t findParameter (const char* id, int64_t hint);
    /** Keeps the value within 0..1 and ignores a slot that does not exist. */
    virtual void setParameter (int64_t slot, float v);
    virtual int32_t getControlKind (int64_t slot);
    virtual float getParameter (int64_t slot);
    virtual void resetToDefaults();
    /** True for the slots whose type can change. */
    virtual bool isTempoSynced (int64_t /*slot*/) { return false; }
    virtual ParameterDescriptor* getDescriptor (int64_t slot);
    virtual void refresh (bool /*flag*/) {}

protected:
    qvDSP& operator= (const qvDSP&) = default;

    /** Call in the constructor's body: the defaults are read through the module's own `getDescriptor`. */
    void setParameterTable (const ParameterDescriptor* table, int64_t parameters, int64_t slots);

    template <size_t slots>
    void setParameterTable (const ParameterDescriptor (&table)[slots], int64_t parameters = slots)
    {
        setParameterTable (table, parameters, slots);
    }

    bool hasSlot (int64_t slot) const { return slot >= 0 && slot < int64_t (values.size()); }

    qvDSP_Parent* owner;
    HostContext* context;
    std::vector<float> values;
    std::vector<ParameterDescriptor> descriptors;
    int64_t parameterCount = 0;
    int64_t slotCount = 0;
};

/** A module that knows its rate and falls asleep when its tail has ended. */
class Qz4Effect : public qvDSP
{
public:
    Qz4Effect (qvDSP_Parent* parent, HostContext* hostContext);

    bool prepare (HostContext* newContext) override;

    static bool isSilent (float* const* buffers, int64_t frames, int64_t offset, int32_t channels);

protected:
    /** Counts the tail down over silent input; true once there is nothing left to render. */
    bool tailEnded (uint64_t* flags, int64_t frames);
    /** Starts the tail again when silent input still gave sound. */
    void finishBlock (bool inputWasSilent, float* const* out, int64_t frames, int64_t offset);

    /** The bound context, or one of 44.1 kHz without a beat length. */
    const HostContext& host() const;

    int64_t tailCounter = 0;
    int64_t tailLength = 0;
    float controlStep = 0.0f; ///< share of its way that a glide covers per frame
    float sampleRate = 0.0f;
    float inverseSampleRate = 0.0f;
    int blockSize = 0;

private:
    void readRate();
};

/** A value that moves towards its target in one straight line per control period. */
struct Glide
{
    float target = 0.0f, current = 0.0f, step = 0.0f;

    /** For a period of so many frames. */
    void begin (float controlStep, int frames)
    {
        step = (target - current) * controlStep;

        if (std::abs (target - current) < 1.0e-4f) // what it leaps over is not heard
            snap();
        else
            keepMoving (frames);
    }

    /** For gains that are never 0, after `begin`. */
    void goByDecibels (float share, int frames)
    {
        if (step == 0.0f)
            return;

        step = current * (std::pow (target / current, share) - 1.0f) / float (frames);
        keepMoving (frames);
    }

    float next() { return current += step; }

    void snap()
    {
        current = target;
        step = 0.0f;
    }

private:
    /** Near the target of a slow glide, rounding swallows the steps. The smallest that a float can take lead on. */
    void keepMoving (int frames)
    {
        if (current + step != current)
            return;

        step = std::nextafter (current, target) - current;

        if (std::abs (target - current) <= std::abs (step) * float (frames))
            snap();
    }
};
} // namespace Belvik::Qz4M
