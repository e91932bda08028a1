#include "engine/modulators/envelope/EnvelopeType.h"

namespace Vto
{

EnvelopeSettings::EnvelopeSettings()
{
    add ("globalTriggeringMode", globalTriggeringMode);
    add ("forceZeroDisplay", forceZeroDisplay);
    add ("realtimeTimeChanges", realtimeTimeChanges);
    add ("maxDelayTime", delay.max);
    addTimes ("Attack", attack);
    addTimes ("Release", release);
}

void EnvelopeSettings::addTimes (std::string const& stage, PowerLaw& milliseconds)
{
    add ("min" + stage + "Time", milliseconds.min);
    add ("max" + stage + "Time", milliseconds.max);
}

EnvelopeType::EnvelopeType (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info,
                            EnvelopeSettings const& settings, int gateParameter)
    : ModulatorType (instrument, name, info, { "Env", "Stage", "Inverted" }), common (settings),
      gateParameter (gateParameter)
{
}

void EnvelopeType::addTime (int index, std::string const& name, float defaultValue, PowerLaw const& milliseconds)
{
    auto& row = addParameter (index, name, defaultValue);
    row.text = [this, &milliseconds] (float v)
    { return Ostrak::formatTime (v == 0 && common.forceZeroDisplay ? 0 : milliseconds.at (v) * 0.001f); };
    row.range = [&milliseconds] { return std::pair (milliseconds.min, milliseconds.max); };
    row.fromDisplay = [&milliseconds] (float shown) { return milliseconds.valueOf (shown); };
    row.drawn = true;
}

float EnvelopeType::drawnSeconds (int index, PowerLaw const& milliseconds)
{
    constexpr float narrowest = 0.0002f;

    float const v = getParameter (index);
    return v != 0 || &milliseconds == &common.delay ? milliseconds.at (v) * 0.001f : narrowest;
}

void EnvelopeType::processMidiEvent (uint8_t* bytes)
{
    constexpr int noteOffStatus = 0x80, noteOnStatus = 0x90;

    if (processingLevel == 0)
        return ModulatorType::processMidiEvent (bytes);

    auto const mode = common.globalTriggeringMode;
    int const status = bytes[0] & 0xf0;

    if (mode == EnvelopeSettings::noNotes || (status != noteOnStatus && status != noteOffStatus))
        return;

    if (status == noteOffStatus || (bytes[2] & 0x7f) == 0)
        return setGate (0);

    auto const numHeld = getNoteCounts().held; // this one included

    if (mode == EnvelopeSettings::allNotes || (mode == EnvelopeSettings::firstNote && numHeld == 1)
        || (mode == EnvelopeSettings::overlappingNotes && numHeld > 1))
    {
        setGate (0);
        setGate (1);
    }
}

void EnvelopeType::setGate (float value)
{
    forEachActiveVoice ([&] (VtoVoice& voice) { voice.handleParameterChange (gateParameter, value); });
}

} // namespace Vto
