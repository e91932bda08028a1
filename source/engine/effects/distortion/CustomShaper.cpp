// "@CustomShaper": a wave shaper whose curve, the model, is a list of values in a text file of the product's content.
#include "engine/dsp/HalfBand.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/PlaysFiles.h"
#include "engine/plugins/Plot.h"

#include <sstream>

namespace Vto
{
namespace
{

struct CustomShaperSettings : Settings
{
    float dryWetDezipperTime = 0, scaleDezipperTime = 0; // ms
    bool oversample = false;

    CustomShaperSettings()
    {
        add ("dryWetDezipperTime", dryWetDezipperTime);
        add ("scaleDezipperTime", scaleDezipperTime);
        add ("oversample", oversample);
    }
};

/** A header of three numbers, which say nothing that the list does not, then a value a line. None without a header. */
std::vector<float> readModel (std::string const& text)
{
    std::istringstream lines (text);
    std::string line, field;
    float number = 0;

    std::getline (lines, line);
    std::istringstream header (line);

    for (int i = 0; i < 3; ++i)
        if (! (header >> field && Ostrak::parseNumber (field, number)))
            return {};

    std::vector<float> values;

    while (std::getline (lines, line))
        if (Ostrak::parseNumber (line, number))
            values.push_back (number);

    return values;
}

/** Names come from patches: one may lead into a subfolder of the models, but not out of theirs. */
bool staysInFolder (std::string name)
{
    std::replace (name.begin(), name.end(), '\\', '/');
    return name.rfind ('/', 0) != 0 && ("/" + name + "/").find ("/../") == std::string::npos;
}

/** A model, stretched over the inputs -1 to 1 and scaled to a peak of 1. */
class ShaperTable
{
public:
    ShaperTable() = default;

    /** Of one value at least. */
    explicit ShaperTable (std::vector<float> const& values)
    {
        auto const [lowest, highest] = std::minmax_element (values.begin(), values.end());
        double const peak = std::max (-*lowest, *highest), scale = peak > 0 ? 1 / peak : 1;

        for (size_t i = 0; i <= last; ++i)
        {
            double const position = (double) (i * (values.size() - 1)) / last;
            auto const index = (size_t) position;
            double const from = values[index], to = values[std::min (index + 1, values.size() - 1)];
            entries[i] = (float) ((from + (to - from) * (position - (double) index)) * scale);
        }
    }

    /** Holds its ends beyond the range, and the lower one for what is no number. */
    float at (float x) const
    {
        float const position = (std::min (std::max (-1.0f, x), 1.0f) + 1) * (0.5f * last);
        auto const index = (int) position;
        return mix (entries[index], entries[index + 1], position - (float) index);
    }

    /** What brings the larger end of the swept part to 1. A curve that is odd, or flat up to there, keeps its level. */
    float gainFor (float span) const
    {
        constexpr float nothing = 1e-5f; // above the table's rounding

        float const upper = std::abs (at (span)), lower = std::abs (at (-span));
        float const swing = std::max (upper, lower) - at (0);
        return std::abs (upper - lower) < nothing || std::abs (swing) < nothing ? 1 : 1 / swing;
    }

private:
    static constexpr size_t last = 1023;

    float entries[last + 2] {}; // the one past the last is read with a weight of 0
};

class CustomShaperEffect : public VtoEffect, public DrawnCurve, public PlaysFiles
{
public:
    enum
    {
        drive = firstOwnParameter
    };

    CustomShaperEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info), DrawnCurve (*this, 2)
    {
        useSettings (settings);
        addParameter (drive, "Drive", 0.5f).drawn = true;
        table.publish (std::make_unique<ShaperTable>());
    }

    /** The share of the curve that a full-scale signal sweeps. */
    static float spanAt (float v) { return PowerLaw { 0.1f, 1, 2 }.at (v); }

    void getProgramState (picojson::value& out, bool full) override
    {
        VtoEffect::getProgramState (out, full);
        Ostrak::makeObject (out)["model"] = picojson::value (model);
    }

    /** The model's name is kept in any case; the curve stays as it is unless the file has a new one. */
    bool setProgramState (picojson::value const& in, bool full) override
    {
        if (! in.is<picojson::object>())
            return false;

        model = Ostrak::getMemberOr<std::string> (in, "model", {});
        auto fresh = loadModel();

        // No frame may meet the new curve with the gain of the old one, and the program brings the new gain.
        RenderHold const hold (instrument);

        if (fresh != nullptr)
            table.publish (std::move (fresh));

        return VtoEffect::setProgramState (in, full);
    }

    std::unique_ptr<ShaperTable> loadModel() const
    {
        auto const* content = project().getMainExpansion();

        if (content == nullptr || content->files == nullptr || model.empty() || ! staysInFolder (model))
            return nullptr;

        auto const values = readModel (content->files->loadToString (getModelPath()));
        return values.empty() ? nullptr : std::make_unique<ShaperTable> (values);
    }

    std::string getModelPath() const { return "panelPresets/" + info.id + "/" + model + ".dat"; }

    std::string findFileProblem (std::string const&) override
    {
        return loadModel() == nullptr ? "there is no list of values \"" + getModelPath() + "\"" : "";
    }

    std::string getWaveformName (int) override { return {}; }

    void drawCurve (std::vector<float>& points, int) override
    {
        float const span = spanAt (getParameter (drive));
        auto const curve = table.read();
        plot (points, -span, span, [&] (float x) { return curve->at (x); });
    }

    struct Voice : DryWetVoice
    {
        explicit Voice (CustomShaperEffect* e) : DryWetVoice (e, e->settings.dryWetDezipperTime), effect (*e) {}

        void handleParameterChange (int index, float) override
        {
            if (index == drive)
                span.setTarget (spanAt (paramValue (drive)));
        }

        void clearState() override
        {
            DryWetVoice::clearState();
            oversampler = {};
            span.setTime (effect.glideMs (effect.settings.scaleDezipperTime), effect.getSampleRate());
            span.snap (spanAt (paramValue (drive)));
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            auto const curve = effect.table.read();
            float const rest = curve->at (0), gain = curve->gainFor (span.target);
            bool const glides = ! span.settled;
            Smoother::Block spanNow (span);

            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           float const width = spanNow.next();
                           auto const shape = [&] (Stereo s)
                           { return each (s * width, [&] (float side) { return curve->at (side); }) - rest; };

                           return (effect.settings.oversample ? oversampler.process (x, shape) : shape (x))
                                  * (glides ? curve->gainFor (width) : gain);
                       });
            return true;
        }

        CustomShaperEffect& effect;
        Smoother span;
        Oversampler<Stereo, 3> oversampler;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    CustomShaperSettings settings;
    std::string model;
    Guarded<ShaperTable> table;
};

} // namespace

VtoEffect* newCustomShaper (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new CustomShaperEffect (instrument, name, info);
}

} // namespace Vto
