// "bClk": the host's transport and its place in the music, as pulses and ramps.
#include "engine/framework/Finite.h"
#include "engine/modulators/ModulatorType.h"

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
        }

        // An output keeps its value while the host does not tell what it needs.
        void updateModulation() override
        {
            auto const time = modulator.getPresentHostTime();

            if (! time)
                return;

            auto const tells = [&] (int flag) { return (time->flags & flag) != 0; };
            double const bar = tells (kVstBarsValid) ? Ostrak::finiteOrZero (time->barStartPos) : 0;
            double const position = tells (kVstPpqPosValid) ? Ostrak::finiteOrZero (time->ppqPos) : 0;

            outputs[playing] = tells (kVstTransportPlaying);

            if (tells (kVstBarsValid))
                outputs[newBar] = std::exchange (lastBar, bar) != bar;

            if (double const beat = std::floor (position); tells (kVstPpqPosValid))
            {
                outputs[newBeat] = std::exchange (lastBeat, beat) != beat;
                outputs[beatFraction] = (float) (position - beat);
            }

            if (tells (kVstTimeSigValid) && time->timeSigNumerator > 0 && time->timeSigDenominator > 0)
                outputs[barFraction] =
                    fractionOfBars (bar, position, 4.0 * time->timeSigNumerator / time->timeSigDenominator);
        }

        float getModulationValue (int output) override { return outputOf (outputs, output); }

        /** All three in quarter notes. */
        float fractionOfBars (double barStart, double position, double barLength) const
        {
            constexpr double hair = 1e-6; // a bar's start may be rounded to just below its place

            double const numBars = numBarsAt (paramValue (scale)), index = std::floor (barStart / barLength + hair);
            double const barsBefore = index - numBars * std::floor (index / numBars);
            return (float) std::clamp ((barsBefore + (position - barStart) / barLength) / numBars, 0.0, 1.0);
        }

        std::array<float, numOutputs> outputs {};
        double lastBar = 0, lastBeat = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoModulator* newBeatClock (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoBeatClock (instrument, name, info);
}

} // namespace Vto
