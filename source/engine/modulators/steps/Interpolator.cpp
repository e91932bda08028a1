// "lInterp": a shaper for control values, whose curve runs through up to sixteen levels.
#include "engine/modulators/BorrowedText.h"
#include "engine/modulators/ModulatorType.h"

namespace Vto
{
namespace
{

// Maps "Input" through a curve whose points are the level parameters, spaced evenly from 0 to 1.
// Voices do this at each update with their own values and keep the result, and the text of "Input"
// can run the same interpolation on the parameters to show what the target would get. The settings
// choose how many of the levels count and whether they are joined by straight lines or by a cubic.
constexpr int mostPoints = 16;

struct InterpolatorSettings : Settings
{
    /** Any other number is a cubic that goes on straight beyond its ends. */
    enum
    {
        linear,
        cubicWithLevelEnds
    };

    int64_t mode = linear, numPoints = mostPoints;
    bool displayFromTarget = false;

    InterpolatorSettings()
    {
        add ("interpolationMode", mode);
        add ("npts", numPoints);
        add ("dt", displayFromTarget);
    }
};

// The cubic between p1 and p2: f = 0 gives p1 and f = 1 gives p2. The outer two only shape the
// slopes, which at p1 is half of p2 - p0, so neighbouring pieces meet without a kink.
float catmullRom (float p0, float p1, float p2, float p3, float f)
{
    return p1 + 0.5f * f * (p2 - p0 + f * (2 * p0 - 5 * p1 + 4 * p2 - p3 + f * (3 * (p1 - p2) + p3 - p0)));
}

class VtoCurveInterpolator : public ModulatorType
{
public:
    enum
    {
        input = firstOwnParameter,
        firstLevel
    };

    VtoCurveInterpolator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : ModulatorType (instrument, name, info)
    {
        useSettings (settings);
        addParameter (input, "Input", 0, [this] (float v) { return inputText (v); });

        // The default levels rise in a straight line from 0 to 1, so with sixteen linear points
        // the output equals the input.
        for (int point = 0; point < mostPoints; ++point)
            addParameter (firstLevel + point, "Level" + std::to_string (point + 1), (float) point / (mostPoints - 1));
    }

    float interpolate (float x, float const* levels) const
    {
        // The number comes from the settings and may be anything: fewer than 2 points leave no
        // piece to interpolate, more than 16 would read past the levels.
        int const last = (int) std::clamp<int64_t> (settings.numPoints, 2, mostPoints) - 1;
        // With 16 points an input of 0.5 is at 7.5, halfway between levels[7] and levels[8].
        // Inputs outside 0 to 1 take the nearer end.
        float const position = x > 0 ? std::min (x, 1.0f) * (float) last : 0;
        int const i = (int) position;

        // At the very end there is no next level to read.
        if (i == last)
            return levels[last];

        float const from = levels[i], to = levels[i + 1], fraction = position - (float) i;

        if (settings.mode == InterpolatorSettings::linear)
            return mix (from, to, fraction);

        // The first and last pieces lack a neighbour, so one is made up. From 0.2 to 0.5 at the
        // start it is 0.2 with level ends, or else 0.2 - 0.3 = -0.1, in line with the piece.
        float const endSlope = settings.mode == InterpolatorSettings::cubicWithLevelEnds ? 0 : to - from;
        float const before = i > 0 ? levels[i - 1] : from - endSlope,
                    after = i + 1 < last ? levels[i + 2] : to + endSlope;
        // The cubic can overshoot its levels: halfway between the middle two of 0, 1, 1, 0 it
        // reaches 1.125.
        return std::clamp (catmullRom (before, from, to, after, fraction), 0.0f, 1.0f);
    }

    std::string inputText (float v)
    {
        if (! settings.displayFromTarget)
            return percentText (*this, input, v);

        // Text is made outside a voice, so the levels are gathered from the parameters.
        float levels[mostPoints];

        for (int point = 0; point < mostPoints; ++point)
            levels[point] = getParameter (firstLevel + point);

        return textOfTarget (*this, 0, interpolate (v, levels));
    }

    struct Voice : VoiceOf<VtoCurveInterpolator>
    {
        using VoiceOf::VoiceOf;

        // Without this a note would begin on the result of the voice's last one.
        void clearState() override { updateModulation(); }

        // Passes the levels as one array, which needs their parameters to follow one another from
        // firstLevel on.
        void updateModulation() override { result = modulator.interpolate (values[input], &values[firstLevel]); }
        float getModulationValue (int) override { return result; }

        float result = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    InterpolatorSettings settings;
};

} // namespace

VtoModulator* newInterpolator (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VtoCurveInterpolator (instrument, name, info);
}

} // namespace Vto
