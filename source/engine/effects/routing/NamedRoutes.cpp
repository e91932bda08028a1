// Audio routed by name. "@NamedOut" keeps a copy of the piece that last passed it; "@NamedIn" takes that copy in place
// of its input, and "@NamedInMixer" the sum of several. A reader that runs before its source hears it a piece late.
#include "engine/effects/routing/Mixing.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Links.h"
#include "engine/plugins/VoiceTapPoints.h"

namespace Vto
{
namespace
{

class NamedOutputEffect : public VtoEffect
{
public:
    NamedOutputEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
    }

    struct Voice : VtoVoice, VoiceTapPoints
    {
        explicit Voice (NamedOutputEffect* e) : VtoVoice (e), VoiceTapPoints (e->getControlRate(), 1) {}

        void clearState() override { clear(); }

        void bypassChanged (bool bypassed) override
        {
            if (bypassed)
                clear();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            write (0, in[0] + offset, in[1] + offset, frames);
            ++numWrites;
            copyStereo (StereoAt (in, offset), StereoAt (out, offset), frames);
            return true;
        }

        uint32_t numWrites = 0;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    /** Where both ends run per voice, that of the reader's note; else the newest. Null for none; good for one piece. */
    Voice* findVoiceFor (VtoVoice& reader)
    {
        if (processingLevel == 0 && reader.getPlugin()->processingLevel == 0)
        {
            Ostrak::IVoice* note = &reader;

            while (note->parent != nullptr)
                note = note->parent;

            return static_cast<Voice*> (static_cast<VtoVoice*> (note)->findVoiceOfPlugin (serialNumber));
        }

        auto const manager = voices.read();
        return manager ? static_cast<Voice*> (manager->getLastActiveVoice()) : nullptr;
    }
};

/** What a reader listens to: a named output, and one of its tap points. */
struct Source
{
    explicit Source (VtoPlugin& reader) : output (reader)
    {
        output.onTargetLeft = [this] { tap = 0; };
    }

    void getState (picojson::value& out) const
    {
        Ostrak::makeObject (out)["sourcePlugin"] = picojson::value (output.getUid());
        Ostrak::makeObject (out)["sourceTap"] = picojson::value (tap.load());
    }

    void setState (picojson::value const& in)
    {
        tap = Ostrak::getMemberOr<int64_t> (in, "sourceTap", 0);
        output.connect (Ostrak::getMemberOr<std::string> (in, "sourcePlugin", {}));
    }

    PluginLink<NamedOutputEffect> output;
    std::atomic<int64_t> tap { 0 };
};

/** One voice's end of a route. It keeps no pointer from piece to piece, so the other end may go at any time. */
class Listener
{
public:
    /** The source's frames from where the call stands in the piece; null without a source. */
    StereoAt listen (Source const& source, VtoPlugin::VtoVoice& reader, int frames)
    {
        auto* output = source.output.get();
        auto* voice = output != nullptr ? output->findVoiceFor (reader) : nullptr;
        auto const index = (size_t) source.tap.load();

        if (voice == nullptr || index >= voice->taps.size())
            return { nullptr, 0 };

        auto& tap = voice->taps[index];
        int const length = (int) tap.left.size(), first = VtoPlugin::VtoVoice::pieceFrame;

        // A source that is no longer rendered, as in a muted layer, would buzz with its last piece for ever.
        framesWithoutNews =
            std::exchange (writesSeen, voice->numWrites) == voice->numWrites ? framesWithoutNews + frames : 0;

        if (framesWithoutNews > length)
        {
            voice->clear();
            framesWithoutNews = 0;
        }

        float* const channels[] { tap.left.data(), tap.right.data() };
        return { first + frames <= length ? channels : nullptr, first };
    }

private:
    uint32_t writesSeen = 0;
    int framesWithoutNews = 0;
};

/** Looks its sources up whenever one of them may have appeared. */
class NamedReader : public VtoEffect
{
public:
    NamedReader (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info, size_t numSources)
        : VtoEffect (instrument, name, info)
    {
        while (sources.size() < numSources)
            sources.emplace_back (*this);
    }

    void start() override
    {
        VtoEffect::start();
        add (hub()->effectVoicesRebuilt, [this] (VtoEffect*) { findSources(); });
    }

    void finishLoading (int pass) override
    {
        VtoEffect::finishLoading (pass);

        if (pass == 1)
            findSources();
    }

protected:
    std::deque<Source> sources;

private:
    void findSources()
    {
        for (auto& source : sources)
            source.output.resolve();
    }
};

class NamedInputEffect : public NamedReader
{
public:
    NamedInputEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : NamedReader (instrument, name, info, 1)
    {
    }

    void getState (picojson::value& out) override
    {
        NamedReader::getState (out);
        sources[0].getState (out);
        Ostrak::makeObject (out)["physOut"] = picojson::value (physOut.load());
    }

    bool setState (picojson::value const& in) override
    {
        if (! NamedReader::setState (in))
            return false;

        sources[0].setState (in);
        physOut = Ostrak::getMemberOr (in, "physOut", ownOutput);
        return true;
    }

    struct Voice : VtoVoice
    {
        explicit Voice (NamedInputEffect* e) : VtoVoice (e), effect (*e) {}

        bool process (float** in, float** out, int offset, int frames) override
        {
            StereoAt dry (in, offset), own (out, offset), tapped = listener.listen (effect.sources[0], *this, frames);
            auto const destination = effect.physOut.load();

            if (destination == ownOutput && tapped != nullptr)
            {
                mixStereo (dry, tapped, own, frames, paramValue (dryWet));
                return true;
            }

            copyStereo (dry, own, frames);

            // The instrument has one pair of outputs.
            if (destination != 0 || effect.instrument->outputs == nullptr)
                return true;

            if (StereoAt pair (effect.instrument->outputs, pieceFrame); tapped != nullptr)
                mixStereo (dry, tapped, pair, frames, paramValue (dryWet));
            else
                clearStereo (pair, frames);

            return true;
        }

        NamedInputEffect& effect;
        Listener listener;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

private:
    static constexpr int64_t ownOutput = -1;
    std::atomic<int64_t> physOut { ownOutput }; // else the first of two channels of the instrument that get the result
};

constexpr size_t maxSlots = 8;

struct MixerSettings : Settings
{
    int64_t numSlots = 2; // the sources from here on are saved, but not heard
    float dezipperTimeMs = 10;

    MixerSettings()
    {
        add ("numSlots", numSlots);
        add ("dezipperTimeMs", dezipperTimeMs);
    }

    void afterReading (picojson::value const&) override { numSlots = std::clamp<int64_t> (numSlots, 0, maxSlots); }
};

class NamedInputMixerEffect : public NamedReader
{
public:
    enum
    {
        firstMix = firstOwnParameter
    };

    NamedInputMixerEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : NamedReader (instrument, name, info, maxSlots)
    {
        useSettings (settings);

        for (auto& row : parameters) // unlike in any other effect
            row.defaultValue = 1;

        for (int slot = 0; slot < (int) maxSlots; ++slot)
            addParameter (firstMix + slot, "Mix " + std::to_string (slot + 1), 0.5f);
    }

    void start() override
    {
        NamedReader::start();
        sum.setBlockSize (getControlRate());
    }

    void getState (picojson::value& out) override
    {
        NamedReader::getState (out);
        picojson::array records;

        for (auto const& source : sources)
            source.getState (records.emplace_back());

        Ostrak::makeObject (out)["sources"] = picojson::value (std::move (records));
    }

    bool setState (picojson::value const& in) override
    {
        if (! NamedReader::setState (in))
            return false;

        auto records = Ostrak::getElements (Ostrak::getMember (in, "sources"));
        records.resize (maxSlots);

        for (size_t slot = 0; slot < maxSlots; ++slot)
            sources[slot].setState (records[slot]);

        return true;
    }

    struct Voice : VtoVoice
    {
        explicit Voice (NamedInputMixerEffect* e) : VtoVoice (e), effect (*e) {}

        void handleParameterChange (int index, float value) override
        {
            if (index >= firstMix)
                gains[index - firstMix].setTarget (value);
        }

        void settingsApplied() override { clearState(); }

        void clearState() override
        {
            for (auto& gain : gains)
            {
                gain.setTime (effect.settings.dezipperTimeMs, effect.getSampleRate());
                gain.snap();
            }
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            float** sum = effect.sum.channels.data();
            frames = std::min (frames, effect.sum.size);
            clearStereo (sum, frames);

            for (size_t slot = 0; slot < (size_t) effect.settings.numSlots; ++slot)
            {
                if (auto tapped = listeners[slot].listen (effect.sources[slot], *this, frames); tapped != nullptr)
                    addScaled (tapped, sum, frames, gains[slot]);
                else
                    gains[slot].snap();
            }

            mixStereo (StereoAt (in, offset), sum, StereoAt (out, offset), frames, paramValue (dryWet));
            return true;
        }

        NamedInputMixerEffect& effect;
        Listener listeners[maxSlots];
        Smoother gains[maxSlots];
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    MixerSettings settings;
    Ostrak::IBlockSizeBuffers sum { 2, 0 };
};

} // namespace

VtoEffect* newNamedOutput (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new NamedOutputEffect (instrument, name, info);
}

VtoEffect* newNamedInput (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new NamedInputEffect (instrument, name, info);
}

VtoEffect* newNamedInputMixer (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new NamedInputMixerEffect (instrument, name, info);
}

} // namespace Vto
