// "@MVERB": sixteen delay lines, tapped where the reflections of a room arrive and fed back through a rotation.
#include "engine/dsp/Biquad.h"
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Transitions.h"
#include "engine/effects/reverb/RoomModel.h"
#include "engine/effects/reverb/TappedDelayLine.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Links.h"

#include <fmt/format.h>

#include <cstring>

namespace Vto
{
namespace
{
constexpr size_t numLines = RoomData::numLines;

struct Preset
{
    char const* name;
    std::array<double, 16> values; // from "Pre-Delay" on
};

// clang-format off
constexpr Preset presets[] {
    { "Default",      { 0.28,       0.5, 0.5,        0,           0.53909999, 0.2723,     0.2579,      0.41889998, 0.63810003, 0.50279999,
                        0.47,       0.38,       0.37,        1, 0.68456024, 0.31543976 } },
    { "Small Room",   { 0.20999999, 0.5, 0.5,        0.48999998,  0.49999997, 0.61229998, 0.2879,      0.49889997, 0.49810001, 0.49279997,
                        0.29999995, 0.28000003, 0.13,        1, 0.62826192, 0.37173808 } },
    { "Small Stage",  { 0.18000001, 0.5, 0.5,        0,           0.5,        0.36229998, 0.30789998,  0.49889997, 0.49810001, 0.49279997,
                        0.24999997, 0.36000001, 0.32999998,  1, 0.35071683, 0.64928317 } },
    { "Bright Hall",  { 0.63999999, 0.5, 0.47999999, 0.64999998,  0.5,        0.17229997, 0.68789995,  0.49889997, 0.48809999, 0.48279995,
                        0.53999996, 0.81999999, 0.81999999,  1, 0.61070395, 0.38929605 } },
    { "Dark Hall",    { 0.63999999, 0.5, 0.47999999, 0.51999998,  0.5,        0.28229997, 0.74789995,  0.49889997, 0.48809999, 0.48279995,
                        0.53999996, 0.81999999, 0.81999999,  1, 0.61070395, 0.38929605 } },
    { "Medium Hall",  { 0.63999999, 0.5, 0.47999999, 0.25,        0.5,        0.28229997, 0.74789995,  0.49889997, 0.48809999, 0.48279995,
                        0.53999996, 0.64999998, 0.74000001,  1, 0.61070395, 0.38929605 } },
    { "Medium Plate", { 0.34,       0.5, 0.5,        0.75999999,  0.5,        0.31229997, 0.65789998,  0.49889997, 0.49810001, 0.49279997,
                        0.63,       0.47,       0.37,        1, 0.68456024, 0.31543976 } },
    { "Large Plate",  { 0.63999999, 0.5, 0.5,        0.75999999,  0.5,        0.13229999, 0.80789995,  0.49889997, 0.49810001, 0.49279997,
                        0.63,       0.47,       0.37,        1, 0.68456024, 0.31543976 } },
    { "Silo",         { 0.63999999, 0.5, 0.5,        0.20999998,  0.5,        0.79229999, 0.30789992,  0.49889997, 0.49810001, 0.49279997,
                        0.65999997, 0.67000002, 0.69999999,  1, 0.64908183, 0.35091817 } },
};
// clang-format on

Preset const* findPreset (int index) { return (size_t) index < std::size (presets) ? &presets[index] : nullptr; }

struct ReverbSettings : Settings
{
    float inputAttenuation = -6; // dB

    ReverbSettings()
    {
        addTransportClearing();
        add ("inputAttenuation", inputAttenuation);
    }

    void afterReading (picojson::value const&) override
    {
        inputAttenuation = std::min (inputAttenuation, loudestSettingDb);
    }
};

class VtoMirrelVerb : public VtoEffect
{
public:
    enum
    {
        roomSize = firstOwnParameter,
        decayTime,
        hfDamping,
        diffusion,
        preDelay,
        bass,
        treble,
        color,
        source,                       // three axes
        microphone = source + 3,      // likewise
        proportions = microphone + 3, // likewise
        spare = proportions + 3,
        dryLevel,
        wetLevel
    };

    VtoMirrelVerb (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (roomSize, "Room Size", 0.9f);
        addParameter (decayTime, "Decay Time", 0.5f);
        addParameter (hfDamping, "HF Damping", 0.3f);
        addParameter (diffusion, "Diffusion", 1);
        addParameter (preDelay, "Pre-Delay", 0.5f);
        addParameter (bass, "Bass EQ", 0.5f);
        addParameter (treble, "Treble EQ", 0.5f);
        addParameter (color, "Color");
        addParameter (source, "Src L/R", 0.5391f).bipolar = true;
        addParameter (source + 1, "Src F/B", 0.1723f).bipolar = true;
        addParameter (source + 2, "Src D/U", 0.0779f).bipolar = true;
        addParameter (microphone, "Mic L/R", 0.4389f).bipolar = true;
        addParameter (microphone + 1, "Mic F/B", 0.4681f).bipolar = true;
        addParameter (microphone + 2, "Mic D/U", 0.0928f).bipolar = true;
        addParameter (proportions, "Room Length", 1);
        addParameter (proportions + 1, "Room Width", 0.47f);
        addParameter (proportions + 2, "Room Height", 0.37f);
        addParameter (spare, "Unused", 1);
        addParameter (dryLevel, "Dry Level", 0.7f);
        addParameter (wetLevel, "Wet Level", 0.3f);
    }

    // The levels have defaults of their own, but are loaded through "Dry/Wet": it must begin where they do.
    void start() override
    {
        VtoEffect::start();
        VtoEffect::setParameter (dryWet, getParameter (wetLevel));
    }

    void setParameter (int index, float value) override
    {
        constexpr unsigned roomDelayMs = 100;

        if (index == dryLevel || index == wetLevel || ! std::isfinite (value)) // the two only follow "Dry/Wet"
            return;

        if (index == dryWet)
        {
            VtoEffect::setParameter (dryLevel, 1 - value);
            VtoEffect::setParameter (wetLevel, value);
        }

        VtoEffect::setParameter (index, value);

        if (index == roomSize || (index >= source && index < spare))
            roomUpdater.trigger (roomDelayMs);
    }

    void programStateApplied() override
    {
        updateRoom();
        VtoEffect::programStateApplied();
    }

    int getNumFactoryPresets() override { return (int) std::size (presets); }
    std::string getFactoryPresetName (int index) override { return findPreset (index) ? presets[index].name : ""; }

    // An empty string leaves a parameter as it is.
    std::string getFactoryPresetState (int index) override
    {
        if (findPreset (index) == nullptr)
            return {};

        return fmt::format (R"({{"parameters":[{},{:.8f}]}})",
                            fmt::join (std::vector<std::string> (preDelay, R"("")"), ","),
                            fmt::join (presets[index].values, ","));
    }

    Ostrak::IVoiceManager* createVoiceManager() override;

private:
    class Voice;

    void updateRoom()
    {
        auto const axes = [this] (int first) {
            return std::array { getParameter (first), getParameter (first + 1), getParameter (first + 2) };
        };

        RoomShape const shape { getParameter (roomSize), axes (proportions), axes (source), axes (microphone) };
        room.publish (std::make_unique<RoomData> (computeRoom (shape)));
    }

    ReverbSettings settings;
    Guarded<RoomData> room; // there before any voice is
    ThrottledAction roomUpdater { *this, [this] { updateRoom(); } };
};

/** A one-pole with a coefficient of 1 would hold its last value for good. */
float belowOne (float coefficient) { return std::min (coefficient, 0.9999f); }

/** Damps and delays one side on its way into the room. */
class InputLine
{
public:
    void prepare() { line.resize (6000); }

    void clear()
    {
        line.clear();
        state = 0;
    }

    template <class Delayed>
    float tick (float x, Delayed& delayed)
    {
        constexpr float gain = 0.6f;

        state = mix (x, state, damping);
        line.write (state * gain);
        return delayed ([this] (int frames) { return line.at (frames); });
    }

    bool isFinite() const { return std::isfinite (state); }

    float damping = 0;

private:
    DelayLine line;
    float state = 0;
};

/** Four rounds of plane rotations by one angle, each over another bit of the line's number. */
struct FeedbackMatrix
{
    float tangent = 0;   // the cosines are left to the loop's gain
    float colorGain = 1; // below 1 the first round is no rotation: most signals lose, but a few gain

    /** The most that any signal gains over a true rotation. The loop must lose as much, or it grows without end at a
        frequency where the lines' phases happen to favour that signal. No less is safe in every room. */
    float getExcessGain() const
    {
        float const largestSingularValue = (std::hypot (1 + colorGain, 2 * tangent) + (1 - colorGain)) / 2;
        return largestSingularValue / std::hypot (1.0f, tangent);
    }

    std::array<float, numLines> apply (std::array<float, numLines> const& x) const
    {
        // A quad holds the lines whose numbers differ in the two lowest bits.
        std::array<Quad, 4> q;

#pragma GCC unroll 4
        for (size_t i = 0; i < 4; ++i)
        {
            Quad v { x[4 * i], x[4 * i + 1], x[4 * i + 2], x[4 * i + 3] };
            v = v * Quad { 1, colorGain, 1, colorGain }
                + Quad { v[1], v[0], v[3], v[2] } * (Quad { -1, 1, -1, 1 } * tangent);
            q[i] = v + Quad { v[2], v[3], v[0], v[1] } * (Quad { -1, -1, 1, 1 } * tangent);
        }

        rotate (q[0], q[1]);
        rotate (q[2], q[3]);
        rotate (q[0], q[2]);
        rotate (q[1], q[3]);

        return { q[0][0], q[1][0], q[0][2], q[0][1], q[1][2], q[1][1], q[0][3], q[1][3],
                 q[2][0], q[3][0], q[2][2], q[2][1], q[3][2], q[3][1], q[2][3], q[3][3] };
    }

    void rotate (Quad& a, Quad& b) const { b += std::exchange (a, a - b * tangent) * tangent; }
};

/** The inputs and the lines, which feed each other. */
class Network
{
public:
    void prepare (size_t number)
    {
        for (auto& input : inputs)
            input.prepare();

        for (size_t n = 0; n < numLines; ++n)
            lines[n].prepare (number * numLines + n);
    }

    void clear()
    {
        for (auto& input : inputs)
            input.clear();

        for (auto& line : lines)
            line.clear();

        feedback = {};
    }

    template <class Delayed>
    Quad tick (Stereo x, FeedbackMatrix const& matrix, Delayed& delayed)
    {
        float const left = inputs[0].tick (x[0], delayed), right = inputs[1].tick (x[1], delayed);
        std::array<float, numLines> ends;
        Quad sums {};

#pragma GCC unroll 16
        for (size_t n = 0; n < numLines; ++n)
            ends[n] = lines[n].tick (feedback[n], left, right, sums);

        feedback = matrix.apply (ends);
        return sums;
    }

    bool isFinite() const { return inputs[0].isFinite() && inputs[1].isFinite(); }

    std::array<InputLine, 2> inputs;
    std::array<TappedDelayLine, numLines> lines;
    std::array<float, numLines> feedback {};
};

/** -48 to +18 dB. The frequency is that of half the gain, not the corner that designBiquad takes. */
BiquadCoefficients<double> designShelf (BiquadType type, double cycles, double v)
{
    constexpr double q = 0.2;
    double const decibels = (v - 0.5) * (v > 0.5 ? 36 : 96);
    double const toCorner = std::pow (10, std::abs (decibels) / (type == lowShelf ? -80 : 80));
    return designBiquad (type, std::atan (tangent (cycles, false) * toCorner) / piAs<double>, q, decibels);
}

class VtoMirrelVerb::Voice : public VtoVoice
{
public:
    explicit Voice (VtoMirrelVerb* e) : VtoVoice (e), effect (*e) {}

    void prepare() override
    {
        auto const count = (size_t) std::max (std::ceil (effect.getSampleRate() / 48000), 1.0f);

        if (count != networks.size())
            networks = std::vector<Network> (count);

        for (size_t i = 0; i < count; ++i)
            networks[i].prepare (i);
    }

    void handleParameterChange (int index, float) override { stale = stale || (index >= decayTime && index <= color); }

    void clearState() override
    {
        for (auto& network : networks)
            network.clear();

        bassShelf = trebleShelf = {};
        follow();
        glide (1);
        strides.end();
        fadingFrames = 0;
        preDelayFrames.settle (effect.getSampleRate());
        levels.start (levelsNow(), 0);
    }

    bool process (float** in, float** out, int offset, int frames) override
    {
        bool const isNews = effect.room.generation() != roomGeneration;
        bool const isLeaving = isNews && isHeardInAnotherRoom();

        if ((isNews || stale) && ! isLeaving)
            follow();

        float const inputGain = decibelsToRatio (effect.settings.inputAttenuation);

        // The dry level waits, or a host that turns "Dry/Wet" with each short block would start the fade over and over.
        Stereo const now = isLeaving ? Stereo (0, levels.target[1]) : levelsNow();

        if (now[0] != levels.target[0] || now[1] != levels.target[1])
            levels.start (now, effect.getControlRate());

        strides.duringPiece (
            offset, frames, [this] (float share) { glide (share); },
            [&] (int from, int count)
            {
                preDelayFrames.duringPiece (
                    [&] (auto& delayed)
                    {
                        forEachFrame (in, out, from, count,
                                      [&] (Stereo x)
                                      {
                                          Stereo const level = levels.next();
                                          return tick (x * inputGain, delayed) * level[0] + x * level[1];
                                      });
                    });
            });

        bool const isFinite = std::all_of (networks.begin(), networks.end(), std::mem_fn (&Network::isFinite));

        if (! (isFinite && std::isfinite (trebleShelf.state.band[0] + trebleShelf.state.band[1])))
            clearState();

        return true;
    }

private:
    Stereo levelsNow() const { return { 4 * effect.getParameter (wetLevel), effect.getParameter (dryLevel) }; }

    /** Another room mutes the lines, so the old one fades out first. The same one again changes nothing. */
    bool isHeardInAnotherRoom() const
    {
        return levels.value[0] != 0 && std::memcmp (&room, &*effect.room.read(), sizeof room) != 0;
    }

    void follow()
    {
        stale = false;
        roomGeneration = effect.room.generation();
        room = *effect.room.read();
        placeTaps();
        setDamping();
        setInputsAndShelves();
        strides.start();
    }

    void glide (float share)
    {
        constexpr int frames = 8; // until the next share

        double const balanceBefore = balance;
        float const loopGain = glideLoop (share);
        auto const louder = (float) (balanceBefore / balance); // what the matrix gave before this is to stay as loud

        fadingFrames = frames;

        for (auto& network : networks)
        {
            for (auto& sample : network.feedback)
                sample *= louder;

            for (auto& input : network.inputs)
                approach (input.damping, inputDampingTarget, share);

            for (size_t n = 0; n < numLines; ++n)
            {
                auto& line = network.lines[n];
                line.inputGain = loopGain;
                line.followInput (louder);
                line.approachDamping (targets[n].damping, share, (float) frames / (float) networks.size());
                approach (line.tapGains, targets[n].taps, share);
            }
        }

        approach (bassShelf.c, bassTarget, share);
        approach (trebleShelf.c, trebleTarget, share);
    }

    /** Answers the gain for what the matrix gives. The two move as one: with either ahead, the loop would gain a little
        by every turn of a knob, and run away under an LFO. */
    float glideLoop (float share)
    {
        approach (kept, std::pow ((double) paramValue (decayTime), 0.25), share);
        approach (diffused, paramValue (diffusion), share);
        approach (coloured, paramValue (color), share);

        double const angle = diffused * piAs<double> / 4;
        matrix = { (float) std::tan (angle), 1 - coloured > 0.98f ? 1 : 1 - coloured };
        balance = std::pow (std::cos (angle), 4);
        return (float) (std::min (kept, 1.0 / matrix.getExcessGain()) * balance);
    }

    void placeTaps()
    {
        float const wallGain = std::pow (effect.getParameter (decayTime), 0.25f);
        auto const wallDamping = [] (int order) { return std::max (0.01f, 0.02f * (float) order); };

        for (size_t n = 0; n < numLines; ++n)
        {
            auto const& [length, injectDelay, tapOffset, gain, order, arrival] = room.lines[n];
            float const near = std::pow (wallGain, (float) order) * gain * 0.5f, heardAt = injectDelay + tapOffset;

            // The input on the far side enters sooner, as a weak reflection from one more wall.
            std::array distances { injectDelay, injectDelay / 2 }, gains { near, near * wallGain * -0.1f },
                damping { wallDamping (order), wallDamping (order + 1) };
            size_t const left = arrival.isFromTheRight() ? 1 : 0, right = 1 - left;

            targets[n].taps = Quad { gains[left], gains[right], arrival.gains[0], arrival.gains[1] };

            for (auto& network : networks)
            {
                auto& line = network.lines[n];
                line.setDistances (length, { distances[left], distances[right], heardAt + arrival.delays[0],
                                             heardAt + arrival.delays[1] });
                line.tapDamping = Quad { damping[left], damping[right], arrival.damping[0], arrival.damping[1] };
            }
        }
    }

    void setDamping()
    {
        float const colour = paramValue (color), damping = paramValue (hfDamping);
        auto const& lines = networks[0].lines;
        uint32_t shortest = lines[0].getLength();

        for (auto const& line : lines)
            shortest = std::min (shortest, line.getLength());

        // A line is damped as often as the shortest fits into it, unless "Color" evens that out.
        for (size_t n = 0; n < numLines; ++n)
        {
            float const ratio = (float) lines[n].getLength() / (float) shortest, whole = std::trunc (ratio);
            float const passed = std::pow (1 - damping, std::min (whole, 98.0f) + 1);
            float const byLength = 1 - mix (passed, passed * (1 - damping), ratio - whole);

            targets[n].damping = belowOne (mix (byLength, damping, colour));
        }
    }

    void setInputsAndShelves()
    {
        float const amount = effect.getParameter (preDelay);
        double const rate = effect.getSampleRate();

        preDelayFrames.set ((int) (room.preDelayUnit * 4 * amount * amount * effect.getParameter (roomSize)));

        inputDampingTarget = belowOne (paramValue (hfDamping));
        bassTarget = designShelf (lowShelf, 50 / rate, effect.getParameter (bass));
        trebleTarget = designShelf (highShelf, rate >= 22050 ? 8000 / rate : 0.25, effect.getParameter (treble));
    }

    template <class Delayed>
    Stereo tick (Stereo x, Delayed& delayed)
    {
        delayed.nextFrame();
        turn = turn + 1 < networks.size() ? turn + 1 : 0;

        if (fadingFrames > 0)
        {
            --fadingFrames;

            for (auto& line : networks[turn].lines)
                line.fadeInput();
        }

        return equalise (networks[turn].tick (x, matrix, delayed));
    }

    Stereo equalise (Quad sums)
    {
        auto const y = trebleShelf.process (
            bassShelf.process ({ sums[TappedDelayLine::leftOut], sums[TappedDelayLine::rightOut] }));
        return { (float) y[0], (float) y[1] };
    }

    VtoMirrelVerb& effect;
    RoomData room {};
    uint32_t roomGeneration = 0;
    bool stale = true;
    Crossfade<int> preDelayFrames;
    LinearRampOf<Stereo> levels; // wet, dry

    // The room counts in frames of 44.1 or 48 kHz. Beyond these several networks take turns, each with one frame of
    // two or more, and sound as one does there.
    std::vector<Network> networks;
    size_t turn = 0;
    int fadingFrames = 0; // for which the lines' inputs fade
    FeedbackMatrix matrix;
    double balance = 1;               // the gain that makes the matrix a rotation
    double kept = 0;                  // of the sound, by each turn through the lines
    float diffused = 0, coloured = 0; // "Diffusion" and "Color" on their way
    Biquad<double, VSimd<double, 2>> bassShelf, trebleShelf;

    // Towards which lines and shelves are on their way.
    struct LineTargets
    {
        Quad taps {};
        float damping = 0;
    };

    std::array<LineTargets, numLines> targets;
    float inputDampingTarget = 0;
    BiquadCoefficients<double> bassTarget, trebleTarget;
    Strides strides;
};

Ostrak::IVoiceManager* VtoMirrelVerb::createVoiceManager()
{
    updateRoom();
    return makeVoices<Voice> (this);
}

} // namespace

VtoEffect* newMatrixReverb (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoMirrelVerb (instrument, name, info);
}

} // namespace Vto
