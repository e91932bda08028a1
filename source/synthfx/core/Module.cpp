#include "synthfx/core/Module.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>

namespace Belvik::Qz4M
{
namespace
{
constexpr int32_t mostChannels = 6;
constexpr float lowestRate = 8000.0f, highestRate = 768000.0f;
constexpr int32_t largestBlock = 65536;
constexpr float glidesPerSecond = 32.0f;
constexpr float tailSeconds = 0.2f;
constexpr float silenceLevel = 1.0e-6f;
constexpr HostContext unboundContext;
} // namespace

void qvDSP::setParameterTable (const ParameterDescriptor* table, int64_t parameters, int64_t slots)
{
    descriptors.assign (table, table + slots);
    parameterCount = parameters;
    slotCount = slots;

    if (values.empty())
        values.resize (size_t (slots));

    for (int32_t slot = 0; slot < slots; ++slot)
    {
        auto& row = descriptors[size_t (slot)];

        if (row.index != slot && row.index != ParameterDescriptor::wherever)
            throw std::logic_error (std::string (row.id) + " does not stand at its place in the slot table");

        row.index = slot;

        if (const auto* descriptor = getDescriptor (slot))
            qvDSP::setParameter (slot, descriptor->defaultValue);
    }
}

bool qvDSP::prepare (HostContext* newContext)
{
    if (newContext != nullptr)
        context = newContext;

    return true;
}

bool qvDSP::process (float* const*, float* const* out, int64_t frames, uint64_t* flags, int64_t offset)
{
    if ((*flags & clearRequestFlag) != 0)
    {
        *flags -= clearRequestFlag;

        for (int32_t channel = 0;
             channel < std::min ((context != nullptr ? *context : unboundContext).numOutputs, mostChannels); ++channel)
            std::fill_n (out[channel] + offset, frames, 0.0f);
    }

    return true;
}

int64_t qvDSP::getCount (uint32_t which) { return which == 0 ? parameterCount : (which == 1 ? slotCount : 0); }

int64_t qvDSP::findParameter (const char* id, int64_t hint)
{
    const int64_t start = hint > 0 && hint < slotCount ? hint : 0;

    for (int64_t i = 0; i < slotCount && id != nullptr; ++i)
    {
        const int64_t slot = (start + i) % slotCount;

        if (const auto* descriptor = getDescriptor (slot);
            descriptor != nullptr && std::strcmp (descriptor->id, id) == 0)
            return slot;
    }

    return -1;
}

void qvDSP::setParameter (int64_t slot, float v)
{
    if (hasSlot (slot))
        values[size_t (slot)] = v > 0.0f ? std::min (v, 1.0f) : 0.0f;
}

int32_t qvDSP::getControlKind (int64_t slot)
{
    const auto* descriptor = getDescriptor (slot);
    return descriptor != nullptr ? descriptor->controlKind : 0;
}

float qvDSP::getParameter (int64_t slot) { return hasSlot (slot) ? values[size_t (slot)] : 0.0f; }

void qvDSP::resetToDefaults()
{
    for (const auto& descriptor : descriptors)
        qvDSP::setParameter (descriptor.index, descriptor.defaultValue);
}

ParameterDescriptor* qvDSP::getDescriptor (int64_t slot)
{
    return slot >= 0 && slot < int64_t (descriptors.size()) ? &descriptors[size_t (slot)] : nullptr;
}

//==============================================================================
Qz4Effect::Qz4Effect (qvDSP_Parent* parent, HostContext* hostContext) : qvDSP (parent, hostContext) { readRate(); }

bool Qz4Effect::prepare (HostContext* newContext)
{
    qvDSP::prepare (newContext);
    tailCounter = 0;

    if (newContext != nullptr)
        readRate();

    return true;
}

const HostContext& Qz4Effect::host() const { return context != nullptr ? *context : unboundContext; }

void Qz4Effect::readRate()
{
    sampleRate = host().sampleRate > lowestRate ? std::min (host().sampleRate, highestRate) : lowestRate;
    inverseSampleRate = 1.0f / sampleRate;
    blockSize = std::clamp (host().blockSize, 1, largestBlock);
    controlStep = std::min (glidesPerSecond / sampleRate, 1.0f / float (blockSize)); // no glide overshoots in a block
    tailLength = int64_t (tailSeconds * sampleRate);
}

bool Qz4Effect::isSilent (float* const* buffers, int64_t frames, int64_t offset, int32_t channels)
{
    for (int32_t channel = 0; channel < std::max (channels, 1); ++channel)
        for (int64_t frame = offset; frame < offset + frames; ++frame)
            if (std::abs (buffers[channel][frame]) > silenceLevel)
                return false;

    return true;
}

bool Qz4Effect::tailEnded (uint64_t* flags, int64_t frames)
{
    const bool inputIsSilent = (*flags & silentInputFlag) != 0;

    if (inputIsSilent && tailCounter <= 0)
    {
        *flags |= silentOutputFlag;
        return true;
    }

    tailCounter = inputIsSilent ? tailCounter - frames : tailLength;
    *flags &= ~silentOutputFlag;
    return false;
}

void Qz4Effect::finishBlock (bool inputWasSilent, float* const* out, int64_t frames, int64_t offset)
{
    if (inputWasSilent && ! isSilent (out, frames, offset, 2))
        tailCounter = tailLength;
}
} // namespace Belvik::Qz4M
