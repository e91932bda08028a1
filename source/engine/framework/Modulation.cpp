#include "engine/framework/Modulation.h"

#include <algorithm>
#include <cmath>
#include <thread>
#include <utility>

namespace Ostrak
{
namespace
{
constexpr int maxParameters = 128;

bool hasBit (uint64_t const (&words)[2], int index) { return (words[index / 64] >> (index % 64) & 1) != 0; }

enum Mode
{
    scaled,
    bipolar,
    centerScaled,
    reverseScaled,
    unipolar,
    reverseUnipolar
};
constexpr char const* modeNames[] = { "Scaled",         "Bipolar",  "Center Scaled",
                                      "Reverse Scaled", "Unipolar", "Reverse Unipolar" };

float halfCosine (float v) { return (1 - std::cos ((float) M_PI * v)) / 2; }

template <int fromPercent, int toPercent>
float window (float v)
{
    return v >= fromPercent / 100.0f && v <= toPercent / 100.0f ? 1.0f : 0.0f;
}

struct Shaper
{
    char const* name;
    float (*curve) (float);
};

constexpr int linearShaper = 0;

// clang-format off
constexpr Shaper shapers[] = {
    { "Linear",        [] (float v) { return v; } },
    { "Square",        [] (float v) { return v * v; } },
    { "Cubic",         [] (float v) { return v * v * v; } },
    { "InvSquare",     [] (float v) { return 1 - (1 - v) * (1 - v); } },
    { "InvCubic",      [] (float v) { return 1 - (1 - v) * (1 - v) * (1 - v); } },
    { "SquareRoot",    [] (float v) { return std::sqrt (std::max (v, 0.0f)); } },
    { "CubeRoot",      [] (float v) { return std::cbrt (v); } },
    { "Sine",          halfCosine },
    { "DoubleSine",    [] (float v) { return halfCosine (halfCosine (v)); } },
    { "Quantize0025",  window<0, 25> },
    { "Quantize0050",  window<0, 50> },
    { "Quantize0075",  window<0, 75> },
    { "Quantize2550",  window<25, 50> },
    { "Quantize5075",  window<50, 75> },
    { "Quantize75100", window<75, 100> },
};
// clang-format on

using NextLink = ModulationLink* ModulationLink::*;

// The pointer of the list that points to the link, or the list's end.
ModulationLink*& placeInList (ModulationLink*& first, NextLink next, ModulationLink const* link)
{
    auto** place = &first;
    while (*place != nullptr && *place != link)
        place = &((*place)->*next);
    return *place;
}

void append (ModulationLink*& first, NextLink next, ModulationLink* link)
{
    link->*next = nullptr;
    placeInList (first, next, nullptr) = link;
}

void takeOut (ModulationLink*& first, NextLink next, ModulationLink* link)
{
    if (auto& place = placeInList (first, next, link); place != nullptr)
        place = link->*next;
}

void unlinkList (ModulationLink* const& first)
{
    ModulationGate const gate;
    while (first != nullptr)
        first->unlink();
}

picojson::value writeLink (ModulationLinkModel const& link)
{
    using picojson::value;
    return value (picojson::object { { "e", value (link.enabled) },
                                     { "x", value (link.x) },
                                     { "k", value (link.amount) },
                                     { "m", value (link.minimum) },
                                     { "M", value (link.maximum) },
                                     { "t", value ((int64_t) link.mode) },
                                     { "o", value (link.o) },
                                     { "ls", value ((int64_t) link.shaper) },
                                     { "lsa", value (link.shaperAmount) },
                                     { "uid", value (link.targetUid) },
                                     { "p", value (link.parameter) },
                                     { "s", value (link.output) } });
}

ModulationLinkModel readLink (picojson::value const& in)
{
    ModulationLinkModel link;
    auto const read = [&] (char const* key, auto& field) { field = getMemberOr (in, key, field); };

    // The keys of older patches come first, so that the present ones win.
    link.mode = getMemberOr (in, "b", false) ? bipolar : scaled;
    read ("b", link.mode);
    read ("d", link.targetUid);

    read ("e", link.enabled);
    read ("x", link.x);
    read ("k", link.amount);
    read ("m", link.minimum);
    read ("M", link.maximum);
    read ("t", link.mode);
    read ("o", link.o);
    read ("ls", link.shaper);
    read ("lsa", link.shaperAmount);
    read ("uid", link.targetUid);
    read ("p", link.parameter);
    read ("s", link.output);
    return link;
}

constexpr int takenAlone = -1;
std::atomic<int> gateState { 0 }; // rendering threads inside, or takenAlone
thread_local int gateDepth = 0, renderingDepth = 0;

bool tryToEnterGate()
{
    bool const shared = RenderingThread::isCurrent();
    int inside = gateState;

    while (inside == 0 || (shared && inside != takenAlone))
        if (gateState.compare_exchange_weak (inside, shared ? inside + 1 : takenAlone))
            return true;

    return false;
}
} // namespace

ModulationGate::ModulationGate()
{
    if (gateDepth++ == 0)
        while (! tryToEnterGate())
            std::this_thread::yield();
}

ModulationGate::~ModulationGate()
{
    if (--gateDepth > 0)
        return;

    if (gateState == takenAlone)
        gateState = 0;
    else
        --gateState;
}

RenderingThread::RenderingThread() { ++renderingDepth; }

RenderingThread::~RenderingThread() { --renderingDepth; }

bool RenderingThread::isCurrent() { return renderingDepth > 0; }

std::string getModulationModeName (int mode) { return (size_t) mode < std::size (modeNames) ? modeNames[mode] : ""; }

std::string getModulationShaperName (int shaper)
{
    return (size_t) shaper < std::size (shapers) ? shapers[shaper].name : "";
}

uint64_t nextModulationLinkSerial()
{
    static std::atomic<uint64_t> last { 0 };
    return ++last;
}

ModulationLinkModel ModulationLinkModel::snapshot() const
{
    // The room for the names is made outside the gate.
    ModulationLinkModel copy;
    copy.sourceUid.reserve (sourceUid.size());
    copy.targetUid.reserve (targetUid.size());

    ModulationGate const gate;
    copy = *this;
    return copy;
}

bool ModulationLink::connect (ModulationLink* link, ModulationSource* source, ModulationTarget* target,
                              ModulationLinksModel const& links, size_t index)
{
    if (link == nullptr)
        return false;

    ModulationGate const gate;
    link->model = links.getLink (index);

    if (link->model == nullptr)
    {
        source->pool->release (link);
        return false;
    }

    link->source = source;
    link->target = target;
    link->serial = link->model->serial;
    append (source->firstLink, &ModulationLink::nextOfSource, link);
    target->addLink (link);
    return true;
}

void ModulationLink::unlink()
{
    ModulationGate const gate;
    if (source == nullptr)
        return;

    takeOut (source->firstLink, &ModulationLink::nextOfSource, this);
    takeOut (target->firstIncoming, &ModulationLink::nextOfTarget, this);
    target->hasIncoming = target->firstIncoming != nullptr;

    auto* const pool = source->pool;
    *this = {};
    pool->release (this);
}

void ModulationLink::apply (float& scale, float& offset, float value) const
{
    if (model->shaper != linearShaper && (size_t) model->shaper < std::size (shapers))
        value += (shapers[model->shaper].curve (value) - value) * model->shaperAmount;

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
    float const factor = 1 - amount + amount * mapped;

    switch (model->mode)
    {
        case scaled: scale *= factor; break;
        case bipolar: offset += amount * (mapped - 0.5f); break;
        case centerScaled:
            scale *= factor;
            offset = offset * factor + 0.5f * (1 - factor);
            break;
        case reverseScaled: scale *= 1 - amount * mapped; break;
        case unipolar: offset += amount * mapped; break;
        case reverseUnipolar: offset -= amount * mapped; break;
        default: break;
    }
}

ModulationLinksModel::ModulationLinksModel (ModulationLinksModel const& other) : IAbstractDataSource()
{
    for (auto const& link : other.links)
        links.push_back (std::make_shared<ModulationLinkModel> (link->snapshot()));
}

// One thread edits the list, and may read it without the gate. It prepares the new list outside and frees the old
// one outside, so that the rendering thread never waits for the allocator.
void ModulationLinksModel::replaceLinks (Links newLinks)
{
    {
        ModulationGate const gate;
        links.swap (newLinks);
    }

    if (links.size() != newLinks.size())
        itemCountChanged.fire ((int) links.size());
}

size_t ModulationLinksModel::size() const
{
    ModulationGate const gate;
    return links.size();
}

size_t ModulationLinksModel::addLink()
{
    auto const index = links.size();
    auto longer = links;
    longer.push_back (std::make_shared<ModulationLinkModel>());
    replaceLinks (std::move (longer));
    return index;
}

void ModulationLinksModel::removeLink (size_t index)
{
    if (index >= links.size())
        return;

    auto shorter = links;
    shorter.erase (shorter.begin() + (std::ptrdiff_t) index);
    replaceLinks (std::move (shorter));
}

size_t ModulationLinksModel::removeLinksTo (std::string const& uid)
{
    Links kept;
    std::copy_if (links.begin(), links.end(), std::back_inserter (kept),
                  [&] (auto& link) { return link->targetUid != uid; });

    auto const numRemoved = links.size() - kept.size();
    replaceLinks (std::move (kept));
    return numRemoved;
}

bool ModulationLinksModel::hasLinkTo (std::string const& uid) const
{
    ModulationGate const gate;
    return std::any_of (links.begin(), links.end(), [&] (auto& link) { return link->targetUid == uid; });
}

std::shared_ptr<ModulationLinkModel> ModulationLinksModel::getLink (size_t index) const
{
    ModulationGate const gate;
    return index < links.size() ? links[index] : nullptr;
}

template <class T>
T ModulationLinksModel::getField (size_t index, T ModulationLinkModel::*field) const
{
    ModulationGate const gate;
    return index < links.size() ? *links[index].*field : ModulationLinkModel().*field;
}

bool ModulationLinksModel::isEnabled (size_t i) const { return getField (i, &ModulationLinkModel::enabled); }
float ModulationLinksModel::getMin (size_t i) const { return getField (i, &ModulationLinkModel::minimum); }
float ModulationLinksModel::getMax (size_t i) const { return getField (i, &ModulationLinkModel::maximum); }
float ModulationLinksModel::getAmount (size_t i) const { return getField (i, &ModulationLinkModel::amount); }
float ModulationLinksModel::getShaperAmount (size_t i) const
{
    return getField (i, &ModulationLinkModel::shaperAmount);
}
int ModulationLinksModel::getMode (size_t i) const { return getField (i, &ModulationLinkModel::mode); }
int ModulationLinksModel::getShaper (size_t i) const { return getField (i, &ModulationLinkModel::shaper); }
int ModulationLinksModel::getParameterIndex (size_t i) const
{
    return (int) getField (i, &ModulationLinkModel::parameter);
}
uint64_t ModulationLinksModel::getRuntimeValue (size_t i) const
{
    return getField (i, &ModulationLinkModel::runtimeValue);
}

void ModulationLinksModel::getState (picojson::value& out) const
{
    picojson::array state;
    for (auto const& link : links)
        state.push_back (writeLink (link->snapshot()));
    out = picojson::value (std::move (state));
}

bool ModulationLinksModel::setState (picojson::value const& in)
{
    if (! in.is<picojson::array>())
        return false;

    Links read;
    for (auto const& link : getElements (in))
        read.push_back (std::make_shared<ModulationLinkModel> (readLink (link)));

    replaceLinks (std::move (read));
    return true;
}

ModulationLink* ModulationSource::findLink (uint64_t serial)
{
    ModulationGate const gate;
    auto* link = firstLink;
    while (link != nullptr && link->serial != serial)
        link = link->nextOfSource;
    return link;
}

void ModulationSource::unlinkAll() { unlinkList (firstLink); }

ModulationTarget::~ModulationTarget() { unlinkList (firstIncoming); }

void ModulationTarget::addLink (ModulationLink* link)
{
    ModulationGate const gate;
    append (firstIncoming, &ModulationLink::nextOfTarget, link);
    hasIncoming = true;
}

void ModulationTarget::removeAllLinks() { unlinkList (firstIncoming); }

void ModulationTarget::applyLinks()
{
    float scales[maxParameters], offsets[maxParameters]; // valid where linked has its bit
    uint64_t linked[2] {};

    {
        ModulationGate const gate;

        for (auto* link = firstIncoming; link != nullptr; link = link->nextOfTarget)
        {
            auto const index = (uint64_t) link->model->parameter;
            if (index >= maxParameters || ! link->model->enabled || ! link->source->sourceEnabled)
                continue;

            if (! hasBit (linked, (int) index))
            {
                linked[index / 64] |= uint64_t (1) << (index % 64);
                scales[index] = 1;
                offsets[index] = 0;
            }

            link->apply (scales[index], offsets[index], link->source->getModulationValue ((int) link->model->output));
        }
    }

    for (int word = 0; word < 2; ++word)
    {
        // A parameter that has lost its last link returns to its base, once.
        for (auto due = linked[word] | std::exchange (modulated[word], linked[word]); due != 0; due &= due - 1)
        {
            int const index = word * 64 + __builtin_ctzll (due);
            float const base = getTargetBaseValue (index);
            float const value = hasBit (linked, index) ? base * scales[index] + offsets[index] : base;
            setTargetValue (index, std::clamp (std::isfinite (value) ? value : base, 0.0f, 1.0f));
        }
    }
}

void ModulationTarget::setTargetValue (int index, float value)
{
    if ((size_t) index < values.size())
        values[(size_t) index] = value;
}

bool ModulationTarget::isModulated (int index) const
{
    return index >= 0 && index < maxParameters && hasBit (modulated, index);
}
} // namespace Ostrak
