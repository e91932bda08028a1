// "lSNAP": keeps settings of its eight inputs in the cells of a grid, and morphs between them by "X" and "Y".
#include "engine/modulators/BorrowedText.h"
#include "engine/modulators/ModulatorType.h"
#include "engine/modulators/steps/SharedTable.h"

namespace Vto
{
namespace
{

// Stores eight input values per grid cell and sets the inputs to a mix of the cells around "X" and
// "Y". A voice notes that a morph is due when the position, the settings or a cell changes, and
// carries it out at its next update by writing the modulator's input parameters, which are also
// what the outputs read. "Snapshot" goes the other way and copies the voice's inputs into the
// nearest cell. Loading a program needs care in its order, so that the stored inputs, position and
// cells don't overwrite one another.
constexpr int mostColumns = 16, mostRows = 4, numSlots = 8;

struct SnapshotSettings : Settings
{
    int64_t width = 2, height = 2;
    bool keepsLoadedInputs = false; // instead of morphing to the position that a program brings
    // Room for the largest grid, 4 * 16 * 8 = 512 values, whatever size is set. Cells outside a
    // smaller grid keep their values.
    SharedTable<mostRows * mostColumns * numSlots> grid;

    SnapshotSettings()
    {
        add ("gridWidth", width);
        add ("gridHeight", height);
        // A state without this entry reads as on, although the setting starts as off.
        add ("ignoreXYAfterSettingsState", keepsLoadedInputs).whenAbsent = 1;
    }

    void getState (picojson::value& out) override
    {
        Settings::getState (out);
        Ostrak::makeObject (out)["grid"] = grid.toJson();
    }

    void reset() override
    {
        // The grid isn't among the settings added above, so it has to be cleared on its own.
        Settings::reset();
        grid.fromJson ({});
    }

    void afterReading (picojson::value const& json) override { grid.fromJson (Ostrak::getMember (json, "grid")); }

    /** With a fraction, from 0. */
    float columnAt (float x) const { return x * (float) (std::clamp<int64_t> (width, 1, mostColumns) - 1); }
    // Four rows and a "Y" of 0.5 give 1.5, halfway between the second and third. The size is
    // limited here because the settings may hold any number.
    float rowAt (float y) const { return y * (float) (std::clamp<int64_t> (height, 1, mostRows) - 1); }

    // Points to the first of the cell's eight slots. Rows are always 16 cells apart, not the width
    // that is set, so changing the width moves no cell: column 1 of row 1 starts at (16 + 1) * 8 =
    // 136.
    std::atomic<float>* cell (int column, int row) { return &grid[(size_t) (row * mostColumns + column) * numSlots]; }

    /** Bilinear, between the four cells around the position. */
    float morph (float x, float y, int slot)
    {
        float const column = columnAt (x), row = rowAt (y);
        // Exactly on a column or row both neighbours are the same cell, so nothing beyond the last
        // one is read.
        int const left = (int) column, right = (int) std::ceil (column), top = (int) row,
                  bottom = (int) std::ceil (row);

        auto const along = [&] (int r)
        { return mix (cell (left, r)[slot], cell (right, r)[slot], column - (float) left); };
        return mix (along (top), along (bottom), row - (float) top);
    }
};

class VtoSnapshotModulator : public ModulatorType
{
public:
    enum
    {
        x = firstOwnParameter,
        y,
        snapshot,
        selectX,
        selectY,
        firstInput
    };

    VtoSnapshotModulator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info, numbered ("V", 1, numSlots))
    {
        useSettings (settings);

        // Shows the cell that a snapshot would go to, counted from 1.
        addParameter (x, "X", 0, [this] (float v) { return std::to_string (nearest (settings.columnAt (v)) + 1); });
        addParameter (y, "Y", 0, [this] (float v) { return std::to_string (nearest (settings.rowAt (v)) + 1); });
        addParameter (snapshot, "Snapshot", 0, Ostrak::formatOnOff);

        for (int const index : { x, y, snapshot })
            parameters[(size_t) index].acts = true;

        addParameter (selectX, "Select X");
        addParameter (selectY, "Select Y");

        for (int slot = 0; slot < numSlots; ++slot)
        {
            displays[slot].addDisplayRows (slot + 1);
            useSettings (displays[slot]);
            addParameter (firstInput + slot, "Input" + std::to_string (slot + 1), 0,
                          [this, slot] (float v) { return displays[slot].text (*this, firstInput + slot, slot, v); });
        }
    }

    void setParameter (int index, float value) override
    {
        ModulatorType::setParameter (index, value);

        // Goes one way: "Select X" moves "X", but moving "X" leaves "Select X" as it is.
        if ((index == selectX || index == selectY) && ! loading)
            ModulatorType::setParameter (index == selectX ? x : y, value);
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        // Held over the whole change, including the reset of "Snapshot" below.
        RenderHold const hold (instrument);

        loading = true;
        bool const accepted = ModulatorType::setProgramState (in, full);
        loading = false;

        // Stored as on, it would overwrite a cell with the inputs of the program before.
        if (accepted)
            setParameter (snapshot, 0);

        return accepted;
    }

    // The voice that heard of a patch's program has been replaced since.
    void finishLoading (int pass) override
    {
        ModulatorType::finishLoading (pass);

        if (RenderHold const hold (instrument); pass == 1)
            programStateApplied();
    }

    struct Voice : VoiceOf<VtoSnapshotModulator>
    {
        using VoiceOf::VoiceOf;

        // The grid or its size may be new, so the inputs have to be worked out again.
        void settingsApplied() override { morphPending = true; }

        void programStateApplied() override
        {
            constexpr int ticksToSettle = 16; // until the program's own X and Y have arrived

            if (modulator.settings.keepsLoadedInputs)
            {
                // Drops the morph that the settings have just asked for, and for a while ignores
                // "X" and "Y". Otherwise the mix of the cells would replace the inputs that came
                // with the program.
                morphPending = false;
                deafTicks = ticksToSettle;
            }
        }

        void handleParameterChange (int index, float value) override
        {
            // A snapshot is taken even while the position is being ignored. Changes of the inputs
            // themselves ask for no morph, so they last until the next one.
            if (index == snapshot && value == 1)
                takeSnapshot();
            else if ((index == x || index == y) && deafTicks == 0)
                morphPending = true;
        }

        void updateModulation() override
        {
            deafTicks = std::max (deafTicks - 1, 0);

            // However many changes came since the last update, they lead to one morph, at the
            // latest position.
            if (std::exchange (morphPending, false))
                for (int slot = 0; slot < numSlots; ++slot)
                    modulator.setParameter (firstInput + slot, modulator.settings.morph (values[x], values[y], slot));
        }

        float getModulationValue (int output) override
        {
            // Reads the parameters rather than the voice's values, so a morph shows in the outputs
            // as soon as it has written them.
            return output >= 0 && output < numSlots ? modulator.getParameter (firstInput + output) : 0;
        }

        void takeSnapshot()
        {
            auto& grid = modulator.settings;
            // With four columns an "X" of 0.4 is at 1.2, so column 1 is overwritten.
            auto* cell = grid.cell (nearest (grid.columnAt (values[x])), nearest (grid.rowAt (values[y])));
            std::copy_n (&values[firstInput], numSlots, cell);
            // Between cells the mix differs from what was just stored, so the inputs move to it.
            // Exactly on the cell they stay as they are.
            morphPending = true;
        }

        bool morphPending = false;
        int deafTicks = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    SnapshotSettings settings;
    std::array<KnobDisplay, numSlots> displays;
    std::atomic<bool> loading { false }; // a stored "Select X" must not replace the "X" stored with it
};

} // namespace

VtoModulator* newSnapshots (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoSnapshotModulator (instrument, name, info);
}

} // namespace Vto
