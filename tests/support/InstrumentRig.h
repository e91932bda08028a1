#pragma once

#include "engine/framework/Shell.h"
#include "engine/instrument/Instrument.h"
#include "tools/support/ScratchFolder.h"

#include <complex>
#include <map>

/** A primary instrument at 48 kHz with all that stands around it, to be played and listened to. */
class InstrumentRig
{
public:
    static constexpr int rate = 48000, tick = 128;

    using Samples = std::vector<float>;
    using Files = std::map<std::string, std::string>;

    /** Takes the text of the product's description and the files of its content. */
    explicit InstrumentRig (std::string const& descriptionText = "{}", Files const& content = {},
                            Vto::HostParameters* hostParameters = nullptr)
        : description (describe (descriptionText, content)), instrument (project, hostParameters)
    {
        if (! content.empty())
            project.open (folder.GetPath() + "/data.vtoz", [] (picojson::value const&) { return true; });

        shell.setSampleRate (rate);
        instrument.start();
        instrument.makePrimary (true);
    }

    static picojson::value json (std::string const& text)
    {
        picojson::value value;

        if (auto const error = Ostrak::parseJson (value, text); ! error.empty())
            throw std::runtime_error (error);

        return value;
    }

    /** Loads a patch with these members, at full level unless they say otherwise. */
    bool load (std::string const& members)
    {
        return instrument.setState (json (R"({"path":"@VtoInstrument","uid":"I","parameters":[1],)" + members + "}"));
    }

    template <class Kind = Vto::VtoPlugin>
    Kind* find (std::string const& uid)
    {
        return dynamic_cast<Kind*> (instrument.findPlugin (uid));
    }

    /** Messages arrive at the start of the next block. */
    void send (int status, int data1, int data2)
    {
        const uint8_t bytes[] { (uint8_t) status, (uint8_t) data1, (uint8_t) data2 };
        auto& record = records.at ((size_t) midi.numEvents);
        Ostrak::initVstMidiEvent (record, bytes);
        midi.events[midi.numEvents++] = &record;
    }

    void press (int key, int channel = 0) { send (0x90 | channel, key, 100); }
    void release (int key, int channel = 0) { send (0x80 | channel, key, 64); }

    /** One block with a constant input; allocates nothing up to a second. Answers the left channel. */
    Samples const& render (int frames, float input = 0)
    {
        Ostrak::RenderingThread const rendering;
        dry.assign ((size_t) frames, input);
        left.assign ((size_t) frames, 0);
        right.assign ((size_t) frames, 0);

        float *in[] { dry.data(), dry.data() }, *out[] { left.data(), right.data() };
        instrument.process (&midi, in, out, frames);
        midi.numEvents = 0;
        return left;
    }

    /** The last left sample after all glides have ended. */
    float settled (float input) { return render (rate / 10, input).back(); }

    static float hzOfKey (float key) { return 440 * std::exp2 ((key - 69) / 12); }

    /** Those of the candidates that sound once all fades have ended. */
    std::vector<int> heardKeys (std::vector<int> const& candidates = { 60, 62, 64, 65, 67 })
    {
        render (rate / 50);
        render (rate / 4);
        std::vector<int> heard;

        for (int const key : candidates)
            if (amplitudeAt (hzOfKey ((float) key)) > 0.05)
                heard.push_back (key);

        return heard;
    }

    /** The key of the single sine in the next frames, by its zero crossings. */
    float heardKey (int frames = rate / 20)
    {
        render (frames);
        double first = 0, last = 0;
        int periods = -1;

        for (size_t i = 1; i < left.size(); ++i)
        {
            if (left[i - 1] < 0 && left[i] >= 0)
            {
                last = (double) i - left[i] / (left[i] - left[i - 1]);
                first = ++periods == 0 ? last : first;
            }
        }

        return periods > 0 ? 69 + 12 * (float) std::log2 (periods * rate / (last - first) / 440) : 0;
    }

    /** In the last block. */
    double amplitudeAt (double hz) const
    {
        std::complex<double> sum;

        for (size_t i = 0; i < left.size(); ++i)
        {
            double const window = 1 - std::cos (2 * M_PI * (double) i / (double) left.size());
            sum += left[i] * window * std::polar (1.0, 2 * M_PI * hz * (double) i / rate);
        }

        return 2 * std::abs (sum) / (double) left.size();
    }

    ScratchFolder folder;
    Ostrak::PluginDescription description;
    Vto::PluginEvents& hub = *new Vto::PluginEvents; // the shell deletes it
    Ostrak::VstPlugin shell { [] (AEffect*, int32_t, int32_t, intptr_t, void*, float) { return intptr_t(); }, &hub,
                              &description, nullptr, nullptr };
    Vto::VtoProject project { description, &hub };
    Ostrak::KeyboardStateMidiProcessor<Vto::Instrument> instrument;
    Samples left = Samples (rate), right = left;

private:
    Ostrak::PluginDescription describe (std::string const& text, Files const& content)
    {
        for (auto const& [path, bytes] : content)
            folder.Write ("data.vtoz/" + path, bytes);

        Ostrak::PluginDescription result;
        result.json = json (text);
        result.folder = folder.GetPath();
        return result;
    }

    Samples dry = left;
    VstEvents midi;
    std::array<VstMidiEvent, 256> records;
};
