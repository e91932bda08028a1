// "lXY": turns a position on a pad into the weights of four sources. Two MIDI controllers can learn to move it.
#include "engine/modulators/MidiDriven.h"
#include "engine/plugins/Links.h"

namespace Vto
{
namespace
{

using Weights = std::array<float, 4>;

// The order is that of the names given to "Mode". Programs store the mode as a fraction of
// numModes, and loading rescales it by the count alone, so a new mode belongs at the end, just
// before numModes.
enum Mode
{
    fadeAlongX,
    fadeAlongY,
    fadeAlongBoth,
    distance,
    clippedDistance,
    numModes
};

/** From a line at strength 0 to a cubic S applied twice. */
float fade (float position, float strength)
{
    // Maps -1, 0 and 1 to themselves, so the ends and the middle of the pad stay put at any
    // strength. At full strength a position of 0.75 becomes about 0.93.
    auto const s = [] (float u) { return u * (1.5f - 0.5f * u * u); };
    return mix (position, 0.5f + 0.5f * s (s (2 * position - 1)), strength);
}

/** A bell curve, lowered so that it is 0 at the opposite corner. */
float nearness (float squaredDistance, float strength)
{
    // The opposite corner lies at a squared distance of 1 + 1 = 2, hence the -2. Dividing by 1 -
    // opposite brings the near corner back to exactly 1. At strength 0 the centre of the pad, at
    // 0.5, gets about 0.65.
    float const steepness = mix (0.5f, 5, strength), opposite = std::exp (-2 * steepness);
    return (std::exp (-squaredDistance * steepness) - opposite) / (1 - opposite);
}

Weights weightsAt (int mode, float x, float y, float strength)
{
    float const right = fade (x, strength), up = fade (y, strength);

    auto const corner = [&] (float dx, float dy)
    {
        float const squared = dx * dx + dy * dy;
        // The clipped form ignores strength and reaches 0 at a distance of 1, which is the
        // neighbouring corner. In the centre it gives each source 0.5.
        return mode == distance ? nearness (squared, strength) : std::max (1 - squared, 0.0f);
    };

    switch (mode)
    {
        case fadeAlongX: return { 1 - right, right, 1 - right, right };
        case fadeAlongY: return { 1 - up, 1 - up, up, up };
        // Two separate crossfades: the first pair follows x, the second y, and each pair sums to
        // 1.
        case fadeAlongBoth: return { 1 - right, right, 1 - up, up };
        // Serves both distance modes. The sources sit at (0, 0), (1, 0), (0, 1) and (1, 1), in
        // this order.
        default: return { corner (x, y), corner (1 - x, y), corner (x, 1 - y), corner (1 - x, 1 - y) };
    }
}

struct XYSettings : Settings
{
    bool flipY = false;

    XYSettings() { add ("flipY", flipY); }
};

// The position has two ways in: a voice copies its "X mod" and "Y mod" into the stored "X" and
// "Y", and controlChange() sets these from learned controllers. Each voice then works out its four
// weights from its own values, and only when an output is read after a change. While a voice's
// announcing flag is set, the copying is off, so that starting a note or loading a program leaves
// the stored position alone.
class VtoXYControl : public ModulatorType
{
public:
    // Each Y entry must directly follow its X entry, because the MIDI code adds the axis, 0 or 1,
    // to the X index. The eight unused places keep the numbers of the parameters behind them.
    enum
    {
        xMod = firstOwnParameter,
        yMod,
        mode,
        strength,
        firstUnused,
        controllerX = firstUnused + 8,
        controllerY,
        learnX,
        learnY,
        midiUsed,
        x,
        y
    };

    VtoXYControl (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info, numbered ("V", 1, 4))
    {
        auto const assignmentText = [] (float v)
        { return controllerAt (v) == noController ? "OFF" : controllerText (controllerAt (v)); };

        useSettings (settings);

        addParameter (xMod, "X mod", 1).acts = true;
        addParameter (yMod, "Y mod", 1).acts = true;
        addParameter (mode, "Mode", 1, choiceText ({ "XFade-X", "XFade-Y", "XFade-XY", "Distance", "Clip Distance" }));
        addParameter (strength, "Strength");

        for (int index = firstUnused; index < controllerX; ++index)
            addParameter (index, "Unused", index < firstUnused + 4 ? 1 : 0);

        addParameter (controllerX, "CC-X", 1, assignmentText);
        addParameter (controllerY, "CC-Y", 1, assignmentText);
        addParameter (learnX, "LearnX");
        addParameter (learnY, "LearnY");
        addParameter (midiUsed, "MidiUsed", 0, Ostrak::formatOnOff);
        addParameter (x, "X", 0.5f);
        addParameter (y, "Y", 0.5f);
    }

    // Its row in the type table does not ask for MIDI, without which no controller would ever arrive.
    void start() override
    {
        ModulatorType::start();
        wantsMidi = true;
    }

    void getProgramState (picojson::value& out, bool full) override
    {
        ModulatorType::getProgramState (out, full);
        // Tells setProgramState() by which count the stored mode was divided.
        Ostrak::makeObject (out)["numModes"] = picojson::value ((int64_t) numModes);
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        constexpr int numModesOfOld = 4;

        RenderHold const hold (instrument);

        if (! ModulatorType::setProgramState (in, full))
            return false;

        // A program saved while learning would otherwise claim the next controller that arrives.
        setParameter (learnX, 0);
        setParameter (learnY, 0);
        // A program without the entry counts as having four modes. Its 0.5, which is 2 of 4, is
        // scaled by 4/5 to 0.4, which is 2 of 5.
        setParameter (mode,
                      getParameter (mode) * (Ostrak::getMemberOr<float> (in, "numModes", numModesOfOld) / numModes));

        // The position is the program's own, so a playing voice must not follow its "X mod" and "Y mod".
        forEachVoice (
            [this] (VtoVoice& playing)
            {
                auto& voice = static_cast<Voice&> (playing);
                ScopedValue const quiet (voice.announcing, true);

                // Modulated inputs are left out, as their targets come from the modulation and not
                // from the program.
                for (int const index : { xMod, yMod })
                    if (! voice.isModulated (index))
                        voice.setTargetValue (index, getParameter (index));
            });
        return true;
    }

    void controlChange (uint8_t, uint8_t controller, uint8_t value) override
    {
        // Learning comes first, so the message that assigns a controller also moves the position.
        // If both axes are learning, both take the same controller.
        learnFrom<0> (controller);
        learnFrom<1> (controller);

        for (int axis : { 0, 1 })
            if (getParameter (midiUsed) != 0 && controller == controllerAt (getParameter (controllerX + axis)))
                setParameter (x + axis, value / highestMidiValue);
    }

    struct Voice : VoiceOf<VtoXYControl>
    {
        using VoiceOf::VoiceOf;

        void start() override
        {
            ScopedValue const quiet (announcing, true);
            VoiceOf::start();
        }

        void handleParameterChange (int index, float value) override
        {
            // Straight into the stored position: modulation is no edit that anyone need hear of.
            if ((index == xMod || index == yMod) && ! announcing)
            {
                int const position = index == xMod ? x : y;
                // The stored position belongs to all voices together, so the last voice to move
                // decides it. The next line brings it to this voice, whose own values feed the
                // weights.
                modulator.parameterValues[(size_t) position] = value;
                setTargetValue (position, value);
            }
            stale = true;
        }

        void settingsApplied() override { stale = true; }

        float getModulationValue (int output) override
        {
            // The first output read after a change computes all four weights, and the others reuse
            // them.
            if (std::exchange (stale, false))
            {
                weights = weightsAt (choose (values[mode], numModes), values[x], values[y], values[strength]);

                // In fadeAlongY the last two weights are equal, so the swap changes nothing there.
                if (modulator.settings.flipY)
                    std::swap (weights[2], weights[3]);
            }
            return outputOf (weights, output);
        }

        Weights weights {};
        bool stale = true;
        bool announcing = false; // all parameters, of which none has moved
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    // One above the highest MIDI controller number, 127, so no message can match it.
    static constexpr int noController = 128;
    static int controllerAt (float v) { return choose (v, noController + 1); }

    // Takes one controller and switches learning off again. Controller 64 is stored as 64 / 128 =
    // 0.5, which controllerAt() reads back as 64.
    template <int axis>
    void learnFrom (uint8_t controller)
    {
        if (getParameter (learnX + axis) == 0)
            return;

        moveOwnParameter<controllerX + axis> (*this, (float) controller / noController);
        moveOwnParameter<learnX + axis> (*this, 0);
        moveOwnParameter<midiUsed> (*this, 1);
    }

    XYSettings settings;
};

} // namespace

VtoModulator* newXYControl (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoXYControl (instrument, name, info);
}

} // namespace Vto
