// "@FXCAPTURE": records what passes through it into a WAV file named after its uid; every take replaces the last.
//
// Unlike any other type it works on a file while it renders, so a slow disk can be heard while "Record" is on.
#include "engine/effects/analysis/Listening.h"
#include "engine/framework/Shell.h"
#include "engine/plugins/Links.h"
#include "engine/sampler/WavWriter.h"

#include <filesystem>

namespace Vto
{
namespace
{
namespace fs = std::filesystem;

/** Uids and product names come out of patches and content, and must not lead into another folder. */
std::string legalFileName (std::string name)
{
    constexpr size_t longest = 240; // bytes; leaves room for an extension
    bool const onlyDots = name.find_first_not_of ('.') == std::string::npos;

    for (auto& c : name)
        if (onlyDots || c == '/' || c == '\\' || (unsigned char) c < ' ')
            c = '_';

    return name.substr (0, longest);
}

/** The product's folder among the user's data, since that of its content need not be writable. Empty when unknown. */
fs::path userFolderOf (Ostrak::PluginDescription const& product)
{
    auto const variable = [] (char const* name) { return fs::path (std::getenv (name) ? std::getenv (name) : ""); };
    auto const data =
        variable ("XDG_DATA_HOME").is_absolute() ? variable ("XDG_DATA_HOME") : variable ("HOME") / ".local/share";

    if (! data.is_absolute() || product.getName().empty())
        return {};

    return data / legalFileName (product.getVendorName()) / legalFileName (product.getName());
}

/** -1 and 1 are the ends of the range exactly. */
int16_t toSixteenBits (float x)
{
    return std::isnan (x) ? 0 : (int16_t) nearest (std::clamp (x, -1.0f, 1.0f) * 32767.5f - 0.5f);
}

class AudioCaptureEffect : public VtoEffect
{
public:
    enum
    {
        record = firstOwnParameter,
        save
    };

    AudioCaptureEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        addParameter (record, "Record", 0, Ostrak::formatOnOff);
        addParameter (save, "Save", 0, Ostrak::formatOnOff);
    }

    void start() override
    {
        VtoEffect::start();
        add (hub()->pluginUidChanged, [this] (Uid, Uid) { nameFile(); });
    }

    struct Voice : ListeningVoice
    {
        explicit Voice (AudioCaptureEffect* e) : ListeningVoice (e), effect (*e) {}

        void handleParameterChange (int index, float value) override
        {
            if (index == record)
                request = value > 0.5f ? Request::begin : Request::finish;
            else if (index == save && value > 0.5f)
                request = Request::finish;
        }

        void listen (float** in, int frames) override
        {
            if (auto const asked = std::exchange (request, Request::none); asked != Request::none)
                if (asked == Request::finish || ! begin())
                    finish();

            if (writer.file != nullptr && ! write (in, frames))
                finish();
        }

        bool begin()
        {
            writer.close();
            auto const path = effect.file.read();

            if (! path)
                return false;

            std::error_code showsWhenOpening;
            fs::create_directories (path->parent_path(), showsWhenOpening);
            writer.setSampleRate ((uint32_t) effect.getSampleRate());
            writer.open (*path);
            return writer.file != nullptr;
        }

        bool write (float** in, int frames)
        {
            constexpr int chunk = 128;
            int16_t samples[2 * chunk];

            for (int done = 0; done < frames; done += chunk)
            {
                int const count = std::min (chunk, frames - done);

                for (int i = 0; i < 2 * count; ++i)
                    samples[i] = toSixteenBits (in[i % 2][done + i / 2]);

                if (! writer.append (samples, (uint32_t) count))
                    return false;
            }
            return true;
        }

        void finish()
        {
            writer.close();

            // Otherwise it may have been switched on just now, and this voice has yet to hear of it.
            if (paramValue (record) > 0)
                moveOwnParameter<record> (effect, 0);
        }

        enum class Request
        {
            none,
            begin,
            finish
        };

        AudioCaptureEffect& effect;
        WavWriter writer { 0 };
        Request request = Request::none;
    };

    Ostrak::IVoiceManager* createVoiceManager() override
    {
        nameFile();
        return makeVoices<Voice> (this);
    }

private:
    // Not when a take begins: the rendering thread must not read a uid that another may be changing.
    void nameFile()
    {
        auto const* shell = hub()->shell;
        auto const folder = shell != nullptr ? userFolderOf (*shell->description) : fs::path();
        file.publish (folder.empty() ? nullptr
                                     : std::make_unique<fs::path> (folder / (legalFileName (getUid()) + ".wav")));
    }

    Guarded<fs::path> file; // none: nothing can be recorded
};

} // namespace

VtoEffect* newAudioCapture (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new AudioCaptureEffect (instrument, name, info);
}

} // namespace Vto
