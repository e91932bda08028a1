// The wavetable oscillator: one row of a file at a time, in four lanes, with a crossfade from row to row.

#include "engine/oscillators/wavetable/RowPlayer.h"
#include "engine/oscillators/wavetable/WavetableSet.h"
#include "engine/plugins/Links.h"
#include "engine/plugins/Oscillator.h"
#include "engine/sampler/ContentSamples.h"

#include <fmt/format.h>

namespace Vto
{
namespace
{
constexpr int numLanes = numWavetableLanes;
constexpr unsigned selectionDelayMs = 100; // so that a sweep does not build every file that it passes
constexpr float pitchGlideSeconds = 0.02f;
constexpr std::string_view folder = "wavetables/";

float crossfadeSecondsAt (float v) { return v * v * 100 * 0.001f; }

/** About 43 cents either way. */
float detuneAt (float v)
{
    float const x = 2 * v - 1;
    return (0.0003125f * x + 0.025f) * x + 1;
}

struct WavetableSettings : Settings
{
    int64_t oversampleAmount = 0, tablesPerOctave = 5, interpolation = RowPlayer::linear;
    int64_t numWavetablesIdx = 3, wavetableLengthIdx = 2;
    bool removeRipples = true, fixedTableSize = true;
    float levelsDezipTimeMillis = 20, phaseDezipTimeMillis = 20;

    WavetableSettings()
    {
        add ("oversampleAmount", oversampleAmount);
        add ("tablesPerOctave", tablesPerOctave);
        add ("numWavetablesIdx", numWavetablesIdx);
        add ("wavetableLengthIdx", wavetableLengthIdx);
        add ("interpolation", interpolation);
        add ("removeRipples", removeRipples);
        add ("fixedTableSize", fixedTableSize);
        add ("levelsDezipTimeMillis", levelsDezipTimeMillis);
        add ("phaseDezipTimeMillis", phaseDezipTimeMillis);
    }

    void afterReading (picojson::value const&) override
    {
        oversampleAmount = std::clamp<int64_t> (oversampleAmount, 0, 2);
        interpolation = std::clamp<int64_t> (interpolation, RowPlayer::linear, RowPlayer::parabolic);
        numWavetablesIdx = std::clamp<int64_t> (numWavetablesIdx, 0, 5);
        wavetableLengthIdx = std::clamp<int64_t> (wavetableLengthIdx, 0, 4);
    }

    int numRows() const { return 16 << numWavetablesIdx; }
    int rowLength() const { return 512 << wavetableLengthIdx; }

    WavetableFormat format() const
    {
        return { numRows(), rowLength(), WavetableDefinition::tablesPerOctaveAt (tablesPerOctave), fixedTableSize,
                 removeRipples };
    }
};

struct PublishedSet
{
    /** A set that is shared with other settings may have fewer rows than ours. */
    Wavetable const& tableFor (int row, size_t key) const
    {
        return *(*rows)[std::min ((size_t) row, rows->size() - 1)]->tableForKey (key);
    }

    WavetableSet rows;
    uint32_t serial; // from 1
};

class WavetableOsc : public VtoOsc, public Ostrak::ISampleDataProviderInterface, public PlaysFiles
{
public:
    enum
    {
        rowIndex = firstOwnParameter,
        firstDetune,
        firstPan = firstDetune + numLanes,
        firstVolume = firstPan + numLanes,
        crossfadeTime = firstVolume + numLanes,
        wavetableSelect,
        firstPhase
    };

    WavetableOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info)
    {
        useSettings (settings);

        auto const rowText = [this] (float v)
        { return std::to_string (nearest ((float) (settings.numRows() - 1) * v)); };
        addParameter (rowIndex, "Index", 0, rowText).drawn = true;
        addLaneParameters (firstDetune, "Detune", { 0.5f, 0.25f, 0.4f, 0.75f }, true);
        addLaneParameters (firstPan, "Pan", 0.5f, true);
        addLaneParameters (firstVolume, "Volume", { 1, 0, 0, 0 }, false);
        addParameter (crossfadeTime, "XFade", std::sqrt (0.1f),
                      [] (float v) { return Ostrak::formatTime (crossfadeSecondsAt (v)); });
        addParameter (wavetableSelect, "WavetableSelect", 0,
                      [this] (float v) { return contentDisplayName (files.empty() ? "---" : fileAt (v)); });
        addLaneParameters (firstPhase, "Phase", 0.0f, false);

        if (auto const* content = project().getMainExpansion(); content != nullptr && content->files != nullptr)
            files = content->files->collectFilesOfType (std::string (folder), "vtos", -1);
    }

    void setParameter (int index, float value) override
    {
        VtoOsc::setParameter (index, value);

        if (index != wavetableSelect)
            return;

        selectionPending = true;

        if (! readingProgram && mayLoadAtOnce (*this))
            followSelection();
        else
            changer.trigger (selectionDelayMs);
    }

    void getProgramState (picojson::value& out, bool full) override
    {
        VtoOsc::getProgramState (out, full);
        std::lock_guard const guard (loading);
        Ostrak::makeObject (out)["sample"] = picojson::value (currentName);
    }

    // The name decides, not the saved position: the list of files may be another by now.
    bool setProgramState (picojson::value const& in, bool full) override
    {
        std::lock_guard const guard (loading);
        ScopedValue const reading (readingProgram, true);

        if (! VtoOsc::setProgramState (in, full))
            return false;

        auto const name = Ostrak::getMemberOr<std::string> (in, "sample", {});

        for (size_t i = 0; i < files.size(); ++i)
            if (std::string (folder) + files[i] == name)
                setParameter (wavetableSelect, i == 0 ? 0 : (float) i / (float) (files.size() - 1));

        selectionPending = false;
        selectWavetable (name);
        return true;
    }

    std::string findFileProblem (std::string const& path) override
    {
        if (auto const problem = findSampleProblem (*this, path, R"(".vtos")"); ! problem.empty())
            return problem;

        auto const& sample = *findInContent (*this, path).getMetaData();
        int const rows = settings.numRows(), length = settings.rowLength();

        if (sample.channels == 1 && sample.frames == rows * length)
            return {};

        return fmt::format ("\"{}\" has to hold {} waves of {} frames in one channel, not {} frames in {}", path, rows,
                            length, sample.frames, sample.channels);
    }

    Ostrak::SampleProvider* getWaveformProvider (int, int, int) override { return new RowDisplay (*this); }
    std::string getWaveformName (int) override { return getProgramName(); }

    class Voice;
    Ostrak::IVoiceManager* createVoiceManager() override;

private:
    struct RowDisplay : Ostrak::SampleProvider
    {
        explicit RowDisplay (WavetableOsc& o) : owner (o) {}

        size_t getNumPoints() override { return (size_t) owner.settings.rowLength(); }

        float getValue (size_t index) override
        {
            auto const set = owner.published.read();
            if (! set)
                return 0;

            auto const& table = set->tableFor (choose (owner.getParameter (rowIndex), owner.settings.numRows()), 0);
            return table.samples[std::min (index, table.mask)];
        }

        WavetableOsc& owner;
    };

    void addLaneParameters (int first, std::string const& name, WavetableLanes defaults, bool bipolar)
    {
        for (int lane = 0; lane < numLanes; ++lane)
            addParameter (first + lane, name + std::to_string (lane + 1), defaults[(size_t) lane]).bipolar = bipolar;
    }

    std::string const& fileAt (float v) const
    {
        return files[(size_t) nearest ((float) (files.size() - 1) * std::clamp (v, 0.0f, 1.0f))];
    }

    void followSelection()
    {
        std::lock_guard const guard (loading);

        if (selectionPending.exchange (false) && ! files.empty())
            selectWavetable (std::string (folder) + fileAt (getParameter (wavetableSelect)));
    }

    /** A name that loads nothing is still the one that is saved, while the old set plays on. */
    void selectWavetable (std::string const& name)
    {
        if (std::exchange (currentName, name) == name || ! hasExtension (name, ".vtos"))
            return;

        auto const file = findInContent (*this, name);

        if (auto rows = WavetableDataRegistry::get (file.getMetaData(), file.getFiles(), settings.format()))
        {
            published.publish (std::make_unique<PublishedSet> (PublishedSet { rows, published.generation() + 1 }));
            ++changeCounter;
        }
    }

    WavetableSettings settings;
    std::vector<std::string> files; // of the product's own content, relative to the folder
    Guarded<PublishedSet> published;
    std::recursive_mutex loading; // hosts restore states on threads of their choice
    std::string currentName;
    std::atomic<bool> selectionPending { false }, readingProgram { false };
    ThrottledAction changer { *this, [this] { followSelection(); } };
};

/** Holds no pointer into the set between calls: it may have been replaced while the voice was skipped. */
class WavetableOsc::Voice : public OscVoice
{
public:
    explicit Voice (WavetableOsc* o) : OscVoice (o), owner (*o) {}

    void start() override
    {
        adoptedSerial = 0;
        sounding.row = noRow;
        crossfadeRemaining = 0;
        kernel = RowPlayer::kernelFor (owner.settings.interpolation, owner.settings.oversampleAmount);
        inverseOversampling = 1.0f / (float) (1 << owner.settings.oversampleAmount);
        OscVoice::start();
    }

    void clearState() override
    {
        float const rate = owner.getSampleRate();
        controls.leftLevels.setTime (owner.settings.levelsDezipTimeMillis, rate);
        controls.rightLevels.setTime (owner.settings.levelsDezipTimeMillis, rate);
        controls.phaseOffsets.setTime (owner.settings.phaseDezipTimeMillis, rate);

        levelsChanged = phasesChanged = true; // the gain boost may be another
        setTargets();

        for (auto* dezipper : { &controls.leftLevels, &controls.rightLevels, &controls.phaseOffsets })
            dezipper->snap();

        if (std::exchange (crossfadeRemaining, 0) > 0)
            std::swap (sounding, incoming);

        for (auto* binding : { &sounding, &incoming })
            binding->player.glideCoefficient = std::exp (-2 * pi / (pitchGlideSeconds * rate));
    }

    void handleParameterChange (int index, float value) override
    {
        if (index < rowIndex)
        {
            levelsChanged |= index == level || index == VtoOsc::pan;
            OscVoice::handleParameterChange (index, value);
        }
        else if (index == rowIndex)
        {
            requestRow (choose (value, owner.settings.numRows()));
        }
        else if (index < firstPan)
        {
            controls.detune[(size_t) (index - firstDetune)] = detuneAt (value);
        }
        else if (index < firstVolume)
        {
            auto const lane = (size_t) (index - firstPan);
            owner.computePanGains (leftPans[lane], rightPans[lane], value);
            levelsChanged = true;
        }
        else if (index < crossfadeTime)
        {
            levelsChanged = true;
        }
        else if (index >= firstPhase)
        {
            phasesChanged = true;
        }
    }

    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override
    {
        OscVoice::noteOn (channel, key, velocity);

        if (auto const set = owner.published.read())
            adopt (*set);
    }

    void setNote (uint8_t newKey, uint8_t keyVelocity, bool restored) override
    {
        OscVoice::setNote (newKey, keyVelocity, restored);

        if (auto const set = owner.published.read())
        {
            adopt (*set);
            headForRequestedRow (*set);
        }
    }

    void updateFrequency (float keyNote) override
    {
        constexpr float highest = 1000; // far beyond all sense, but its cycles can still be counted
        cycles = std::fmin (noteFrequency (keyNote) * owner.getInverseSampleRate() * inverseOversampling, highest);

        for (auto* binding : { &sounding, &incoming })
            if (binding->tableLength > 0)
                binding->player.targetIncrement = cycles * binding->tableLength;
    }

    bool process (float**, float** out, int offset, int frames) override
    {
        if (levelsChanged || phasesChanged)
            setTargets();

        auto const set = owner.published.read();

        if (! set)
            return true;

        adopt (*set);
        int done = 0;

        while (crossfadeRemaining > 0 && done < frames)
            done += crossfade (*set, out[0] + offset + done, out[1] + offset + done, frames - done);

        play (sounding, *set, controls, out[0] + offset + done, out[1] + offset + done, frames - done);
        return true;
    }

private:
    static constexpr int noRow = -1;

    /** The key chooses the band-limited table when the row is bound, and bends do not change it. After a legato leap,
        the row fades over into the new key's. */
    struct Binding
    {
        RowPlayer player;
        int row = 0;
        uint8_t key = 0;
        float tableLength = 0; // 0: not bound
    };

    WavetableLanes lanesFrom (int first) const
    {
        auto const* lanes = &values[(size_t) first];
        return { lanes[0], lanes[1], lanes[2], lanes[3] };
    }

    void setTargets()
    {
        if (std::exchange (levelsChanged, false))
        {
            float left, right;
            computeOutputGains (left, right);
            auto const volumes = lanesFrom (firstVolume) * (1.0f / numLanes);
            controls.leftLevels.setTarget (left * leftPans * volumes, levelRamp);
            controls.rightLevels.setTarget (right * rightPans * volumes, levelRamp);
            levelRamp = owner.getControlRate();
        }

        if (std::exchange (phasesChanged, false))
            controls.phaseOffsets.setTarget (lanesFrom (firstPhase));
    }

    void bind (Binding& binding, PublishedSet const& set, int row, WavetableLanes startCycles)
    {
        binding.row = row;
        binding.key = key;
        binding.tableLength = (float) set.tableFor (row, key).length();
        binding.player.restart (startCycles * binding.tableLength);
        binding.player.targetIncrement = cycles * binding.tableLength;
    }

    /** A new set begins at once, on the row that the voice was heading for. */
    void adopt (PublishedSet const& set)
    {
        if (std::exchange (adoptedSerial, set.serial) == set.serial)
            return;

        bind (sounding, set, std::exchange (crossfadeRemaining, 0) > 0 ? incoming.row : sounding.row, 0.0f);
        incoming.tableLength = 0;
    }

    void requestRow (int row)
    {
        requestedRow = row;

        if (sounding.row == noRow)
            sounding.row = row;
        else if (auto const set = owner.published.read())
            headForRequestedRow (*set);
    }

    bool hasTableOfKey (PublishedSet const& set) const
    {
        return key == sounding.key || &set.tableFor (sounding.row, key) == &set.tableFor (sounding.row, sounding.key);
    }

    // The new row goes on from the same point of the cycle. A row or key that comes meanwhile waits for its turn.
    void headForRequestedRow (PublishedSet const& set)
    {
        bool const isSameRow = requestedRow == sounding.row;

        if (crossfadeRemaining > 0 || (isSameRow && hasTableOfKey (set)))
            return;

        adopt (set);
        bind (incoming, set, requestedRow, sounding.player.phases / sounding.tableLength);

        if (isSameRow)
            incoming.player.followOn (sounding.player, incoming.tableLength / sounding.tableLength);

        float const seconds = std::max (0.001f, crossfadeSecondsAt (paramValue (crossfadeTime)));
        crossfadeRemaining = std::max ((int) (seconds * owner.getSampleRate()), 1);
        crossfadeStep = 1 / (float) crossfadeRemaining;
    }

    void play (Binding& binding, PublishedSet const& set, LaneControls& lanes, float* left, float* right, int frames)
    {
        (binding.player.*kernel) (set.tableFor (binding.row, binding.key), lanes, left, right, frames);
    }

    /** Answers how many of the frames it has rendered. */
    int crossfade (PublishedSet const& set, float* left, float* right, int frames)
    {
        constexpr int longestPiece = 64;
        float from[2][longestPiece] {}, to[2][longestPiece] {};
        frames = std::min ({ frames, crossfadeRemaining, longestPiece });

        auto sameControls = controls;
        play (sounding, set, sameControls, from[0], from[1], frames);
        play (incoming, set, controls, to[0], to[1], frames);

        for (int i = 0; i < frames; ++i)
        {
            float const old = crossfadeStep * (float) --crossfadeRemaining;
            left[i] += mix (to[0][i], from[0][i], old);
            right[i] += mix (to[1][i], from[1][i], old);
        }

        if (crossfadeRemaining == 0)
        {
            std::swap (sounding, incoming);
            headForRequestedRow (set);
        }

        return frames;
    }

    WavetableOsc& owner;
    Binding sounding, incoming;
    LaneControls controls;
    WavetableLanes leftPans = 1, rightPans = 1;
    RowPlayer::Kernel kernel = nullptr;
    float cycles = 1, inverseOversampling = 1; // cycles for each step of the oversampled rate
    float crossfadeStep = 0;
    int requestedRow = 0, crossfadeRemaining = 0;
    int levelRamp = 0; // frames; a note's first level has none
    uint32_t adoptedSerial = 0;
    bool levelsChanged = true, phasesChanged = true;
};

Ostrak::IVoiceManager* WavetableOsc::createVoiceManager() { return makeVoices<Voice> (this); }
} // namespace

VtoOsc* newWavetableOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new WavetableOsc (instrument, name, info);
}
} // namespace Vto
