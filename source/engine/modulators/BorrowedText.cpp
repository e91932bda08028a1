#include "engine/modulators/BorrowedText.h"

namespace Vto
{
namespace
{
template <class F>
std::string borrow (VtoModulator& borrower, float v, F askOther)
{
    constexpr int deepest = 6;
    static thread_local int depth = 0;

    if (depth >= deepest)
        return percentText (borrower, VtoModulator::unused1, v);

    ScopedValue const deeper (depth, depth + 1);
    return askOther();
}
} // namespace

std::string percentText (VtoPlugin& plugin, int index, float v)
{
    return plugin.Ostrak::InternalPlugin::getParameterDisplay (index, v);
}

std::string textOfTarget (VtoModulator& modulator, int output, float value)
{
    return borrow (modulator, value, [&] { return modulator.getTargetValueText (output, value); });
}

void KnobDisplay::addDisplayRows (int number)
{
    auto const n = std::to_string (number);
    add ("d" + n, listText);
    add ("dt" + n, fromTarget);
    add ("dtu" + n, pluginUid);
    add ("dtp" + n, pluginParameter);
}

void KnobDisplay::reset()
{
    Settings::reset();
    list.clear();
}

void KnobDisplay::afterReading (picojson::value const&)
{
    picojson::value parsed;
    Ostrak::parseJson (parsed, listText);
    list = Ostrak::getElements (parsed);
}

std::string KnobDisplay::text (VtoModulator& modulator, int index, int output, float v) const
{
    if (fromTarget)
    {
        if (auto shown = textOfTarget (modulator, output, v); ! shown.empty())
            return shown;
    }
    else if (pluginParameter != -1)
    {
        if (auto* other = modulator.instrument->findPlugin (pluginUid))
            return borrow (modulator, v, [&] { return other->getParameterDisplay ((int) pluginParameter, v); });
    }

    if (int const last = (int) list.size() - 1; last >= 0)
    {
        auto const& entry = list[(size_t) std::clamp (nearest ((float) last * v), 0, last)];

        if (entry.is<std::string>() || entry.is<int64_t>())
            return entry.to_str();
    }
    return percentText (modulator, index, v);
}

} // namespace Vto
