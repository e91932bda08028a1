// "bClk": the host's transport and its place in the music, as pulses and ramps.
#include "engine/framework/Finite.h"
#include "engine/modulators/ModulatorType.h"
#include "engine/modulators/SongGrid.h"

namespace Vto
{
namespace
{

class VtoBeatClock : public ModulatorType
{
public:
    enum
    {
        scale = firstOwnParameter
    };

    VtoBeatClock (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info, { "Playing", "Bar", "Beat", "BeatFraction", "BarFraction" })
    {
        addParameter (scale, "Scale", 0, [] (float v) { return std::to_string (numBarsAt (v)); });
        parameters[modAmount].bipolar = false;
    }

    /** That "BarFraction" takes to rise. */
    static int numBarsAt (float v) { return choose (v, 8) + 1; }

    struct Voice : VoiceOf<VtoBeatClock>
    {
        using VoiceOf::VoiceOf;

        enum Output
        {
            playing,
            newBar,
            newBeat,
            beatFraction,
            barFraction,
            numOutputs
        };

        void start() override
        {
            VoiceOf::start();
            outputs = {};
            updateModulation();
            outputs[newBar] = outputs[newBeat] = 0;
            barPulse = beatPulse = 0;
        }

        // An output keeps its value while the host does not tell what it needs.
        void updateModulation() override
        {
            auto time = modulator.getPresentHostTime();

            if (! time)
                return;

            countBeats (*time);
            auto const tells = [&] (int flag) { return (time->flags & flag) != 0; };
            double const bar = tells (kVstBarsValid) ? Ostrak::finiteOrZero (time->barStartPos) : 0;
            double const position = tells (kVstPpqPosValid) ? Ostrak::finiteOrZero (time->ppqPos) : 0;

            outputs[playing] = tells (kVstTransportPlaying);

            if (tells (kVstBarsValid))
                outputs[newBar] = pulse (std::exchange (lastBar, bar) != bar, barPulse);

            if (double const beat = std::floor (position); tells (kVstPpqPosValid))
            {
                outputs[newBeat] = pulse (std::exchange (lastBeat, beat) != beat, beatPulse);
                outputs[beatFraction] = (float) (position - beat);
            }

            if (tells (kVstTimeSigValid) && time->timeSigNumerator > 0 && time->timeSigDenominator > 0)
                outputs[barFraction] =
                    fractionOfBars (bar, position, 4.0 * time->timeSigNumerator / time->timeSigDenominator);
        }

        float getModulationValue (int output) override { return outputOf (outputs, output); }

        // A host may play without telling its place in the song, which then runs on by itself from 0.
        void countBeats (VstTimeInfo& time)
        {
            bool const tellsNone = (time.flags & (kVstTransportPlaying | kVstPpqPosValid)) == kVstTransportPlaying;
            ownPosition = tellsNone ? ownPosition + SongGrid::lengthOfTick (modulator) : 0;

            if (! tellsNone)
                return;

            double const bar = 4.0 * time.timeSigNumerator / time.timeSigDenominator;
            time.ppqPos = ownPosition;
            time.barStartPos = std::isnormal (bar) ? std::floor (ownPosition / bar) * bar : 0;
            time.flags |= kVstPpqPosValid | kVstBarsValid;
        }

        /** All three in quarter notes. */
        float fractionOfBars (double barStart, double position, double barLength) const
        {
            constexpr double hair = 1e-6; // a bar's start may be rounded to just below its place

            double const numBars = numBarsAt (paramValue (scale)), index = std::floor (barStart / barLength + hair);
            double const barsBefore = index - numBars * std::floor (index / numBars);
            return (float) std::clamp ((barsBefore + (position - barStart) / barLength) / numBars, 0.0, 1.0);
        }

        std::array<float, numOutputs> outputs {};
        double lastBar = 0, lastBeat = 0, ownPosition = 0;
        int barPulse = 0, beatPulse = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoModulator* newBeatClock (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoBeatClock (instrument, name, info);
}

} // namespace Vto
