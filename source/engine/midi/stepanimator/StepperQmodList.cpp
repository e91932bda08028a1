#include "engine/midi/stepanimator/StepperQmodList.h"

#include "engine/dsp/WholeNumbers.h"

namespace Vto::StepAnimator
{

picojson::value StepperQmodList::getState() const
{
    picojson::array table;

    for (auto const& entry : entries)
        table.emplace_back (picojson::object { { "name", picojson::value (getName (table.size())) },
                                               { "value", picojson::value ((double) entry.value) },
                                               { "bipolar", picojson::value (entry.bipolar) },
                                               { "ccEnabled", picojson::value (entry.ccEnabled) },
                                               { "ccnum", picojson::value ((int64_t) entry.ccNumber) } });

    return picojson::value (std::move (table));
}

void StepperQmodList::setState (picojson::value const& table)
{
    using Ostrak::getMemberOr;

    entries.clear();
    published.values.clear();
    published.names.clear();

    for (auto const& stored : Ostrak::getElements (table))
    {
        auto& entry = entries.emplace_back();
        entry.value = std::clamp (getMemberOr (stored, "value", 0.0f), 0.0f, 1.0f);
        entry.bipolar = getMemberOr (stored, "bipolar", false);
        entry.ccEnabled = getMemberOr (stored, "ccEnabled", false);
        entry.ccNumber =
            (uint8_t) std::clamp (getMemberOr (stored, "ccnum", getMemberOr (stored, "ccNumber", 1)), 0, 127);

        published.addQmodValue (getMemberOr<std::string> (stored, "name", {}), entry.value);
    }
}

std::string StepperQmodList::getName (size_t qmod) const
{
    return qmod < entries.size() ? published.names[qmod] : "*** Invalid QMOD ***";
}

std::string StepperQmodList::getDisplayText (size_t qmod, float v) const
{
    return qmod < entries.size() ? std::to_string (wholeNumber ((entries[qmod].bipolar ? 2 * v - 1 : v) * 100)) : "";
}

void StepperQmodList::publishRestingValues()
{
    for (size_t qmod = 0; qmod < entries.size(); ++qmod)
        publish (qmod, entries[qmod].value);
}

} // namespace Vto::StepAnimator
