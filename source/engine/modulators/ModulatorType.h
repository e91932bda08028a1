// What the modulator types have in common above their base: named outputs, and voices that know their type.
#pragma once

#include "engine/modulators/SongGrid.h"
#include "engine/plugins/Layer.h"
#include "engine/plugins/Tempo.h"

namespace Vto
{

class ModulatorType : public VtoModulator
{
public:
    using Names = std::vector<std::string>;

    ModulatorType (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info,
                   Names outputs = { "" })
        : VtoModulator (instrument, name, info), outputNames (std::move (outputs))
    {
    }

    int getNumModulationOutputs() override { return (int) outputNames.size(); }

    std::string getOutputName (int output) override
    {
        return (size_t) output < outputNames.size() ? outputNames[(size_t) output] : "";
    }

    /** The notes of its layer then last until its voices have finished. */
    bool isMainEnvelope() const { return layer != nullptr && layer->mainEnvelope == this; }

    float ticksPerSecond() { return getSampleRate() * getInverseControlRate(); }

    /** Two at 96 kHz, where a tick takes half as long as at 48. Whatever counts ticks counts such long ones, or it
       would sound otherwise at every rate. */
    int ticksPerLongTick() { return std::max (nearest (getSampleRate() / 48000), 1); }

    /** Whole long ticks, truncated. */
    int ticksIn (float seconds)
    {
        int const perLongTick = ticksPerLongTick();
        return perLongTick * VtoPlugin::ticksIn (seconds / (float) perLongTick);
    }

    /** At the rate of hzAt. A synced one is not rounded, or what adds it up would leave the beat within hours. */
    double cyclesPerTickAt (float v, PowerLaw hz, float factor = 1)
    {
        if (! tempoSyncOn)
            return cyclesPerTick (factor * hz.at (v));

        return factor * SongGrid::lengthOfTick (*this) * getTempoDivisions().select (project(), v).ratio;
    }

    /** As secondsAt, but by "Tempo sync" itself, which the voices follow only from the next tick. Any thread. */
    float secondsBySwitchAt (float v, PowerLaw milliseconds)
    {
        return showsTempoDivisions (*this) ? getTempoSyncedSeconds (v) : milliseconds.at (v) * 0.001f;
    }

    /** "V1", "V2" and so on, after those given. */
    static Names numbered (std::string const& prefix, int first, int last, Names names = {})
    {
        for (int number = first; number <= last; ++number)
            names.push_back (prefix + std::to_string (number));

        return names;
    }

private:
    Names const outputNames;
};

template <class Type>
struct VoiceOf : VtoModulator::ModulatorVoice
{
    explicit VoiceOf (Type* owner) : ModulatorVoice (owner), modulator (*owner) {}

    /** It shapes a note that is no longer held, which would never end if it began anew. */
    bool isEndingNote() const
    {
        return ! this->isDown() && modulator.processingLevel == 0 && modulator.isMainEnvelope();
    }

    /** "Retrigger" acts when it is switched. */
    template <class Envelope, class Begin>
    void setGate (Envelope& envelope, bool on, Begin beginAnew)
    {
        if (on == envelope.isGateOn())
            return;

        if (! on)
            envelope.release();
        else if (! isEndingNote())
            beginAnew();
    }

    /** 1 for a long tick from when it begins. Once in each tick. */
    float pulse (bool begins, int& ticksLeft)
    {
        ticksLeft = begins ? modulator.ticksPerLongTick() : std::max (ticksLeft - 1, 0);
        return ticksLeft > 0;
    }

    Type& modulator;
};

/** A voice whose speed can follow the host. It is told the tempo at every tick, and acts only on a new one. */
template <class Type>
struct TempoVoiceOf : VoiceOf<Type>
{
    using VoiceOf<Type>::VoiceOf;

    virtual void followTempo() = 0;

    void start() override
    {
        tempo = this->modulator.getTempo();
        VoiceOf<Type>::start();
    }

    void tempoSyncChanged (bool) override
    {
        tempo = this->modulator.getTempo();
        followTempo();
    }

    void tempoChanged (float bpm) override
    {
        if (std::exchange (tempo, bpm) != bpm)
            followTempo();
    }

private:
    float tempo = 0;
};

/** The entry for the output that a link names, which may be any number; 0 beyond the list. */
template <size_t size>
float outputOf (std::array<float, size> const& outputs, int output)
{
    return (size_t) output < size ? outputs[(size_t) output] : 0;
}

/** The choice of whether a note that takes over a sounding voice starts a modulator anew. */
namespace LegatoRetrigger
{
inline auto text() { return choiceText ({ "OFF", "Note On", "Note On/Restore" }); }

/** A restored note is one that was still held when a later one ended. */
inline bool applies (float v, bool restored) { return choose (v, 3) > (restored ? 1 : 0); }
} // namespace LegatoRetrigger

} // namespace Vto
