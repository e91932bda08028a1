// Four-operator FM: each operator has a wave, a tuning and an envelope of its own.

#include "engine/dsp/Quad.h"
#include "engine/dsp/Transitions.h"
#include "engine/dsp/WholeNumbers.h"
#include "engine/oscillators/MonoVoice.h"
#include "engine/oscillators/OversampledRender.h"
#include "engine/oscillators/fm/FmOperators.h"

#include <fmt/format.h>

#include <numeric>

namespace Vto
{
namespace
{
constexpr int numOperators = FmOperators::count;

struct FmOscExtraSettings : Settings
{
    float operatorsGain = 3.14f; // of all levels at full "Punch"
    bool squareGainCurve = false, highQuality = false;
    bool legacyFeedback = true; // positive only
    PowerLaw attackMs { 1, 15000, 3 }, decayMs { 1, 25000, 3 }, releaseMs { 1, 25000, 3 };
    int64_t coarseRange = 48;  // semitones either way
    int64_t coarseCenter = 48; // the note of a fixed operator
    float levelDezipperTimeMs = 25, fmAmountDezipperTimeMs = 25;

    FmOscExtraSettings()
    {
        add ("operatorsGain", operatorsGain);
        add ("squareGainCurve", squareGainCurve);
        add ("minAttackTime", attackMs.min);
        add ("maxAttackTime", attackMs.max);
        add ("minDecayTime", decayMs.min);
        add ("maxDecayTime", decayMs.max);
        add ("minReleaseTime", releaseMs.min);
        add ("maxReleaseTime", releaseMs.max);
        add ("highQuality", highQuality);
        add ("legacyFeedback", legacyFeedback);
        add ("coarseRange", coarseRange);
        add ("coarseCenter", coarseCenter);
        add ("levelDezipperTimeMs", levelDezipperTimeMs);
        add ("fmAmountDezipperTimeMs", fmAmountDezipperTimeMs);
    }

    static float semitones (int64_t stored) { return (float) std::clamp (stored, -widestInterval, widestInterval); }
    float coarseAt (float v) const { return (2 * v - 1) * semitones (coarseRange); }

    float punchAt (float v) const
    {
        return mix (1, std::clamp (operatorsGain, 1 / FmOperator::loudest, FmOperator::loudest), v);
    }
};

class VtoFmOsc : public VtoOsc, public Ostrak::ISampleDataProviderInterface
{
public:
    /** Within the block of one operator. */
    enum
    {
        operatorLevel,
        shape,
        coarse,
        fine,
        attack,
        decay,
        sustain,
        release,
        blockSize
    };

    enum
    {
        feedback = firstOwnParameter,
        algorithm,
        firstBlock,
        firstFilter = firstBlock + numOperators * blockSize,
        feedbackSource = firstFilter + numOperators,
        firstMode,
        firstSync = firstMode + numOperators,
        firstFixed = firstSync + numOperators,
        fmAmount = firstFixed + numOperators,
        punch,
        firstMute
    };

    enum EnvelopeMode
    {
        adsr,
        looped,
        oneShot,
        numModes
    };

    static constexpr int blockOf (int op) { return firstBlock + op * blockSize; }

    /** Shapes and algorithms: the last is reached at 1 only. */
    static int oneOfSixteen (float v) { return std::clamp (wholeNumber (15 * v), 0, 15); }

    VtoFmOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info)
    {
        useSettings (settings);
        useDivisionsWithOff();

        addParameter (feedback, "Feedback").bipolar = [this] { return ! settings.legacyFeedback; };
        addParameter (algorithm, "Algorithm", 0, [] (float v) { return fmt::format ("ALG{}", oneOfSixteen (v) + 1); });

        for (int op = 0; op < numOperators; ++op)
            addOperatorParameters (blockOf (op), std::to_string (op + 1));

        addForEachOperator (firstFilter, "FmFlt", "");
        addParameter (feedbackSource, "Feedback Source", 1,
                      [] (float v) { return std::to_string (nearest (3 * v) + 1); });
        addForEachOperator (firstMode, "Env", " Mode", choiceText ({ "ADSR", "Looped", "1-Shot" }));
        addForEachOperator (firstSync, "Env", " Sync", [this] (float v) { return getTempoDivisionText (v); });
        addForEachOperator (firstFixed, "Fixed", "", Ostrak::formatOnOff);
        addParameter (fmAmount, "FM Amount", 1);
        addParameter (punch, "Punch");
        addForEachOperator (firstMute, "Mute", "", [] (float v) { return v < 0.5f ? "ON" : "OFF"; }); // of the operator
    }

    void getProgramState (picojson::value& out, bool full) override
    {
        VtoOsc::getProgramState (out, full);
        Ostrak::makeObject (out)["numWaveforms"] = picojson::value ((int64_t) Tx81Wavetables::count);
        Ostrak::makeObject (out)["numAlgorithms"] = picojson::value ((int64_t) FmOperators::numAlgorithms);
    }

    bool setProgramState (picojson::value const& in, bool full) override
    {
        useDivisionsWithOff();

        if (! VtoOsc::setProgramState (in, full))
            return false;

        // Programs without these keys had eight shapes and eight algorithms to choose from.
        constexpr int algorithmsOfEight[] { 0, 1, 2, 3, 11, 12, 14, 15 };
        float const shareOfShapes = (float) Ostrak::getMemberOr (in, "numWaveforms", 8) / Tx81Wavetables::count;

        for (int op = 0; op < numOperators; ++op)
            setParameter (blockOf (op) + shape, getParameter (blockOf (op) + shape) * shareOfShapes);

        if (Ostrak::getMemberOr (in, "numAlgorithms", 8) == 8)
            setParameter (algorithm, (float) algorithmsOfEight[wholeNumber (7 * getParameter (algorithm))] / 15);

        return true;
    }

    int getNumWaveforms() override { return Tx81Wavetables::count; }
    std::string getWaveformName (int index) override
    {
        return index == 0 ? "Sine" : fmt::format ("Shape{}", index + 1);
    }

    Ostrak::SampleProvider* getWaveformProvider (int index, int numPoints, int) override
    {
        return WavetableDefinition::getWavetableWaveformProvider (&tables[index], numPoints);
    }

    class Voice;
    Ostrak::IVoiceManager* createVoiceManager() override;

    FmOscExtraSettings settings;
    Tx81Wavetables const& tables = Tx81Wavetables::get();

private:
    void useDivisionsWithOff()
    {
        useOwnTempoDivisions ([] (auto& list) { list.addDivision (TempoSyncDivisionsManager::offMarker); });
    }

    void addOperatorParameters (int block, std::string const& number)
    {
        auto const timeText = [] (PowerLaw const& ms)
        { return [&ms] (float v) { return Ostrak::formatTime (ms.at (v) * 0.001f); }; };
        auto const shapeText = [this] (float v) { return getWaveformName (oneOfSixteen (v)); };
        auto const coarseText = [this] (float v)
        { return fmt::format ("{:02d}", std::lround (settings.coarseAt (v))); };
        auto const fineText = [] (float v) { return fmt::format ("{:.2f}", 100 * v - 50); };

        addParameter (block + operatorLevel, "Level" + number, 1);
        addParameter (block + shape, "Shape" + number, 0, shapeText).drawn = true;
        addParameter (block + coarse, "Coarse" + number, 0.5f, coarseText).bipolar = true;
        addParameter (block + fine, "Fine" + number, 0.5f, fineText).bipolar = true;
        addParameter (block + attack, "Attack" + number, 0.2f, timeText (settings.attackMs));
        addParameter (block + decay, "Decay" + number, 0.2f, timeText (settings.decayMs));
        addParameter (block + sustain, "Sustain" + number, 0.5f);
        addParameter (block + release, "Release" + number, 0.2f, timeText (settings.releaseMs));
    }

    void addForEachOperator (int first, std::string const& before, std::string const& after,
                             std::function<std::string (float)> const& text = {})
    {
        for (int op = 0; op < numOperators; ++op)
            addParameter (first + op, before + std::to_string (op + 1) + after, 0, text);
    }
};

/** Shapes, envelope modes and syncs are the plug-in's values, without modulation. Shapes, modes and the quality hold
    for a whole note. */
class VtoFmOsc::Voice : public MonoVoice
{
public:
    explicit Voice (VtoFmOsc* osc) : MonoVoice (osc), owner (*osc), settings (osc->settings) {}

    void handleParameterChange (int index, float value) override
    {
        auto const isAmong = [index] (int first) { return index >= first && index < first + numOperators; };

        if (index < feedback)
            OscVoice::handleParameterChange (index, value);
        else if (index == feedback)
            feedbackGlide.set (settings.legacyFeedback ? value * value : std::pow (2 * value - 1, 3.0f));
        else if (index == algorithm)
            routing.set (oneOfSixteen (value));
        else if (index >= firstBlock && index < firstFilter)
            changeOperator ((index - firstBlock) / blockSize, (index - firstBlock) % blockSize, value);
        else if (isAmong (firstFilter))
            stack.operators[index - firstFilter].smoothing =
                1 - convertOnePole (1 - 0.9f * value, owner.getSampleRate());
        else if (index == feedbackSource)
            stack.feedbackSource = std::clamp ((int) (3 * value + 0.4999f), 0, numOperators - 1);
        else if (isAmong (firstMode) || isAmong (firstSync))
            fitLoopToTempo ((index - firstMode) % numOperators);
        else if (isAmong (firstFixed))
            pitchDirty = true;
        else if (index == fmAmount)
            stack.amount.setTarget (value);
        else if (isAmong (firstMute))
            updateLevel (index - firstMute);
        else if (index == punch)
        {
            loudness.setTarget (settings.punchAt (value));

            for (int op = 0; op < numOperators; ++op)
                updateLevel (op);
        }
    }

    void start() override
    {
        for (auto& op : stack.operators)
        {
            op = {};
            op.envelope.levels[FmOperator::attack] = 1;
            op.envelope.lengths[FmOperator::sustain] = 1;
            op.envelope.curves = { 1, 1, 0, 1 };
        }
        OscVoice::start();
    }

    void clearState() override
    {
        stack.amount.setTime (settings.fmAmountDezipperTimeMs, owner.getSampleRate());
        stack.amount.snap();

        for (auto& op : stack.operators)
        {
            op.level.setTime (settings.levelDezipperTimeMs, owner.getSampleRate());
            op.level.snap();
        }

        loudness.setTime (settings.levelDezipperTimeMs, owner.getSampleRate());
        loudness.snap();
        feedbackGlide.settle();
        routing.settle (owner.getSampleRate());
        sustains.start (sustains.target, 0);
        holdSustains();
    }

    void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
    {
        OscVoice::noteOn (newChannel, newKey, keyVelocity);
        highQuality = settings.highQuality;

        for (int i = 0; i < numOperators; ++i)
        {
            auto& op = stack.operators[i];
            op.table = &owner.tables[oneOfSixteen (owner.getParameter (blockOf (i) + shape))];
            op.phase = op.output = op.smoothedInput = 0;

            noteModes[i] = modeOf (i);
            op.envelope.sustainSegment = noteModes[i] == adsr ? (int) FmOperator::sustain : op.envelope.none;
            op.envelope.loopEnd = noteModes[i] == looped ? (int) FmOperator::numSegments : op.envelope.none;
        }
    }

    // Only now have the links to its times and levels been applied.
    void finishStart() override
    {
        MonoVoice::finishStart();

        for (auto& op : stack.operators)
            op.envelope.trigger();
    }

    void noteOff (uint8_t oldChannel, uint8_t oldKey, uint8_t keyVelocity) override
    {
        OscVoice::noteOff (oldChannel, oldKey, keyVelocity);

        for (int i = 0; i < numOperators; ++i)
            if (noteModes[i] != oneShot)
                stack.operators[i].envelope.release();
    }

    // The instrument's scale moves all operators together, so that their intervals stay equal-tempered.
    void updateFrequency (float keyNote) override
    {
        auto const& equal = Ostrak::defaultTuningScale();
        float const ratio = totalRatio * (getTuningScale().getNoteFrequency (key) / equal.getNoteFrequency (key));
        float const note = keyNote + glide.value + getChannelPitchBend();

        for (int op = 0; op < numOperators; ++op)
        {
            float const steps = settings.coarseAt (paramValue (blockOf (op) + coarse));
            float const detune = paramValue (blockOf (op) + fine) - 0.5f;
            float const hz =
                paramValue (firstFixed + op) > 0.5f
                    ? equal.noteToFrequency (std::round (steps + settings.semitones (settings.coarseCenter)) + detune)
                    : equal.noteToFrequency (note + std::round (steps) + detune) * ratio;

            stack.operators[op].increment = std::min (0.5f, hz * owner.getInverseSampleRate()) * Tx81Wavetables::length;
        }
    }

    bool process (float**, float** out, int offset, int frames) override
    {
        if (stack.operators[0].table == nullptr) // started in its release, with nothing to release
            return false;

        feedbackGlide.duringPiece (offset, frames,
                                   [&] (float now, int from, int count)
                                   {
                                       stack.feedback = now;
                                       highQuality ? render<true> (out, from, count) : render<false> (out, from, count);
                                   });
        stack.endBlock();
        loudness.endBlock();
        return stack.isSounding (routing.isSettled() ? routing.present() : FmOperators::allSideBySide);
    }

private:
    template <bool sixPoints>
    void render (float** out, int offset, int frames)
    {
        if (routing.isSettled() && sustains.remaining == 0 && loudness.settled)
            return withConstant<FmOperators::numAlgorithms> (
                routing.present(),
                [&] (auto n) {
                    addSamples (out, offset, frames,
                                [&, gain = 1 / loudness.target] { return gain * stack.next<n, sixPoints>(); });
                });

        routing.duringPiece (
            [&] (auto& blend)
            {
                addSamples (out, offset, frames,
                            [&]
                            {
                                blend.nextFrame();
                                sustains.next();
                                holdSustains();
                                return 1 / loudness.next() * stack.next<sixPoints> (blend);
                            });
            });
    }

    void holdSustains()
    {
        for (int op = 0; op < numOperators; ++op)
            for (int const segment : { FmOperator::decay, FmOperator::sustain })
                stack.operators[op].envelope.setSegmentLevel (segment, sustains.value[op]);
    }

    int modeOf (int op) { return choose (owner.getParameter (firstMode + op), numModes); }

    void changeOperator (int op, int row, float value)
    {
        switch (row)
        {
            case operatorLevel: return updateLevel (op);
            case coarse:
            case fine: pitchDirty = true; return;
            case attack: return setTime (op, FmOperator::attack, settings.attackMs.at (value));
            case decay: return setTime (op, FmOperator::decay, settings.decayMs.at (value));
            case release: return setTime (op, FmOperator::release, settings.releaseMs.at (value));
            case sustain:
                Quad target = sustains.target;
                target[op] = value;
                sustains.start (target, owner.getControlRate());
        }
    }

    void updateLevel (int op)
    {
        float const v = paramValue (blockOf (op) + operatorLevel), shaped = settings.squareGainCurve ? v * v : v;
        stack.operators[op].level.setTarget (
            paramValue (firstMute + op) > 0.5f ? 0 : settings.punchAt (paramValue (punch)) * shaped);
    }

    void setTime (int op, int segment, float ms)
    {
        constexpr float mostSamples = 1 << 29; // the four lengths still add up to an int

        float const samples = owner.getSampleRate() * ms * 0.001f;
        stack.operators[op].envelope.setSegmentLength (segment,
                                                       samples > 0 ? (int) std::min (samples, mostSamples) : 0);
        fitLoopToTempo (op);
    }

    /** A synced loop lasts its division, in the proportions of its stages. */
    void fitLoopToTempo (int op)
    {
        auto& envelope = stack.operators[op].envelope;
        float const seconds =
            modeOf (op) == looped ? owner.getTempoSyncedSeconds (owner.getParameter (firstSync + op)) : 0;
        auto const natural = (float) std::accumulate (envelope.lengths.begin(), envelope.lengths.end(), 0);

        envelope.timeScale = seconds > 0 ? seconds * owner.getSampleRate() / natural : 1;
    }

    VtoFmOsc& owner;
    FmOscExtraSettings const& settings;
    FmOperators stack;
    Gliding<float> feedbackGlide;
    Crossfade<int> routing;
    LinearRampOf<Quad> sustains;
    Smoother loudness; // that "Punch" gives the operators: it deepens the modulation, not the level
    int noteModes[numOperators] {};
    bool highQuality = false;
};

Ostrak::IVoiceManager* VtoFmOsc::createVoiceManager() { return makeVoices<Voice> (this); }
} // namespace

VtoOsc* newFmOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoFmOsc (instrument, name, info);
}
} // namespace Vto
