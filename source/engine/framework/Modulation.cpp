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

void takeOut (ModulationLink*& first, NextLink next, ModulationLink* link)
{
    if (auto& place = placeInList (first, next, link); place != nullptr)
        place = link->*next;
}

void unlinkList (ModulationLink* const& first)
{
    while (first != nullptr)
        first->unlink();
}

template <class T>
T plain (T const& field)
{
    return field;
}

template <class T>
T plain (Shared<T> const& field)
{
    return field;
}

picojson::value writeLink (ModulationLinkModel const& link)
{
    using picojson::value;
    return value (picojson::object { { "e", value (plain (link.enabled)) },
                                     { "x", value (link.x) },
                                     { "k", value (plain (link.amount)) },
                                     { "m", value (plain (link.minimum)) },
                                     { "M", value (plain (link.maximum)) },
                                     { "t", value ((int64_t) link.mode) },
                                     { "o", value (link.o) },
                                     { "ls", value ((int64_t) link.shaper) },
                                     { "lsa", value (plain (link.shaperAmount)) },
                                     { "uid", value (link.targetUid) },
                                     { "p", value (link.parameter) },
                                     { "s", value (link.output) } });
}

ModulationLinkModel readLink (picojson::value const& in)
{
    ModulationLinkModel link;
    auto const read = [&] (char const* key, auto& field) { field = getMemberOr (in, key, plain (field)); };

    // The keys of older patches come first, so that the present ones win.
    link.mode = getMemberOr (in, "b", false) ? ModulationLink::bipolar : ModulationLink::scaled;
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
} // namespace

std::string getModulationModeName (int mode) { return (size_t) mode < std::size (modeNames) ? modeNames[mode] : ""; }

int getNumModulationShapers() { return (int) std::size (shapers); }

std::string getModulationShaperName (int shaper)
{
    return (size_t) shaper < std::size (shapers) ? shapers[shaper].name : "";
}

uint64_t nextModulationLinkSerial()
{
    static std::atomic<uint64_t> last { 0 };
    return ++last;
}

bool ModulationLink::connect (ModulationLink* link, ModulationSource* source, ModulationTarget* target,
                              ModulationLinksModel const& links, size_t index)
{
    if (link == nullptr)
        return false;

    link->model = links.getLink (index);

    if (link->model == nullptr)
    {
        source->pool->release (link);
        return false;
    }

    link->source = source;
    link->target = target;
    link->serial = link->model->serial;
    link->parameter = link->model->parameter;
    link->nextOfSource = nullptr;
    placeInList (source->firstLink, &ModulationLink::nextOfSource, nullptr) = link;
    target->addLink (link);
    return true;
}

void ModulationLink::unlink()
{
    if (source == nullptr)
        return;

    takeOut (source->firstLink, &ModulationLink::nextOfSource, this);
    takeOut (target->firstIncoming, &ModulationLink::nextOfTarget, this);

    auto* const pool = source->pool;
    *this = {};
    pool->release (this);
}

float ModulationLink::shape (float value) const
{
    if ((size_t) model->shaper >= std::size (shapers))
        return value;

    return value + (shapers[model->shaper].curve (value) - value) * model->shaperAmount;
}

ModulationLinksModel::ModulationLinksModel (ModulationLinksModel const& other) : IAbstractDataSource()
{
    auto const all = other.links.read();
    Links copies;

    for (auto const& link : *all)
        copies.push_back (std::make_shared<ModulationLinkModel> (*link));

    replaceLinks (std::move (copies));
}

void ModulationLinksModel::replaceLinks (Links newLinks)
{
    auto const count = newLinks.size(), before = links.read() ? size() : 0;
    links.publish (std::make_unique<Links> (std::move (newLinks)));

    if (count != before)
        itemCountChanged.fire ((int) count);
}

size_t ModulationLinksModel::size() const { return links.read()->size(); }

size_t ModulationLinksModel::addLink()
{
    Links longer = *links.read();
    longer.push_back (std::make_shared<ModulationLinkModel>());
    replaceLinks (std::move (longer));
    return size() - 1;
}

void ModulationLinksModel::removeLink (size_t index)
{
    Links shorter = *links.read();

    if (index >= shorter.size())
        return;

    shorter.erase (shorter.begin() + (std::ptrdiff_t) index);
    replaceLinks (std::move (shorter));
}

size_t ModulationLinksModel::removeLinksTo (std::string const& uid)
{
    Links kept = *links.read();
    auto const before = kept.size();
    kept.erase (std::remove_if (kept.begin(), kept.end(), [&] (auto& link) { return link->targetUid == uid; }),
                kept.end());

    auto const numRemoved = before - kept.size();
    replaceLinks (std::move (kept));
    return numRemoved;
}

bool ModulationLinksModel::hasLinkTo (std::string const& uid) const
{
    auto const all = links.read();
    return std::any_of (all->begin(), all->end(), [&] (auto& link) { return link->targetUid == uid; });
}

std::shared_ptr<ModulationLinkModel> ModulationLinksModel::getLink (size_t index) const
{
    auto const all = links.read();
    return index < all->size() ? (*all)[index] : nullptr;
}

template <class T>
T ModulationLinksModel::getField (size_t index, T ModulationLinkModel::*field) const
{
    auto const link = getLink (index);
    return link != nullptr ? (*link).*field : ModulationLinkModel().*field;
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
    auto const all = links.read();
    picojson::array state;

    for (auto const& link : *all)
        state.push_back (writeLink (*link));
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

float ModulationSource::getModulationAmount() { return 1; }

uint32_t ModulationSource::getBipolarMode() { return 0; }

ModulationLink* ModulationSource::findLink (uint64_t serial)
{
    auto* link = firstLink;
    while (link != nullptr && link->serial != serial)
        link = link->nextOfSource;
    return link;
}

void ModulationSource::unlinkAll() { unlinkList (firstLink); }

ModulationTarget::~ModulationTarget() { unlinkList (firstIncoming); }

void ModulationTarget::setNumValues (size_t count)
{
    values.resize (count);
    numLinkable = (int64_t) std::min<size_t> (count, maxParameters);
    sums = std::make_unique<Sum[]> ((size_t) numLinkable);
}

void ModulationTarget::addLink (ModulationLink* link)
{
    auto** place = &firstIncoming;

    while (*place != nullptr && (*place)->parameter <= link->parameter)
        place = &(*place)->nextOfTarget;

    link->nextOfTarget = std::exchange (*place, link);
    due = true;
}

void ModulationTarget::removeAllLinks()
{
    unlinkList (firstIncoming);
    endOfGathered = nullptr; // a voice that ends in the middle of a tick must not leave its sums to the next note
}

void ModulationTarget::applyModulation() { modulate (*this); }

void ModulationTarget::followLinkedParameters()
{
    uint64_t linked[2] {};

    for (auto* sum = sums.get(); sum != endOfGathered; ++sum)
        linked[sum->index / 64] |= uint64_t (1) << (sum->index % 64);

    endOfLinked = endOfGathered != sums.get() ? endOfGathered : nullptr;

    // A parameter that has lost its last link gets one more sum, an empty one, and so returns to its base.
    for (int word = 0; word < 2; ++word)
        for (auto lost = std::exchange (modulated[word], linked[word]) & ~linked[word]; lost != 0; lost &= lost - 1)
            *endOfGathered++ = { (uint8_t) (word * 64 + __builtin_ctzll (lost)) };

    if (firstIncoming == nullptr && endOfGathered == sums.get())
    {
        due = false;
        endOfGathered = nullptr;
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
