// Audio routed by name. "@NamedOut" keeps a copy of what passes it; "@NamedIn" takes that copy in place of its input,
// and "@NamedInMixer" the sum of several. A reader that runs before its source hears it a control period late.
#include "engine/framework/Finite.h"
#include "engine/instrument/StereoBuffers.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Links.h"
#include "engine/plugins/NoteGains.h"
#include "engine/plugins/Tap.h"

namespace Vto
{
namespace
{

class NamedOutputEffect : public VtoEffect
{
public:
    NamedOutputEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info), outside (getControlRate())
    {
    }

    struct Voice : VtoVoice
    {
        explicit Voice (NamedOutputEffect* e) : VtoVoice (e), effect (*e), inside (e->getControlRate()) {}

        void clearState() override
        {
            inside.clear();
            share.start (1, 0);
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            StereoAt passing (in, offset);
            int64_t const frame = effect.getFrame();

            // A reader that runs first closes a loop, so only sound is kept.
            auto const soundAt = [&] (int i)
            { return Stereo (Ostrak::soundOrZero (passing[0][i]), Ostrak::soundOrZero (passing[1][i])); };

            if (effect.processingLevel != 0)
            {
                effect.outside.write (frame, frames, soundAt);
            }
            else
            {
                inside.write (frame, frames, soundAt);
                addOutside (frame, frames, soundAt);
            }

            copyStereo (passing, StereoAt (out, offset), frames);
            return true;
        }

        template <class SoundAt>
        void addOutside (int64_t frame, int frames, SoundAt soundAt)
        {
            constexpr float fadeSeconds = 0.005f;

            if (float const heard = manager->getLastActiveVoice() == this ? 1 : 0; heard != share.target)
                share.start (heard, (int) (effect.getSampleRate() * fadeSeconds));

            if (share.value == 0 && share.target == 0)
                return;

            float const* const gains = NoteGains::from (pieceFrame);
            auto const gainAt = [=] (int i) { return gains != nullptr ? gains[i] : 1; };
            effect.outside.add (frame, frames, [&] (int i) { return soundAt (i) * (gainAt (i) * share.next()); });
        }

        NamedOutputEffect& effect;
        Tap<Stereo> inside; // for readers in the same note
        LinearRamp share;   // of what is heard outside
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    /** Where both ends run per voice, that of the reader's note, null for none; else what the newest note sounds like.
        Good for one piece. */
    Tap<Stereo> const* findTapFor (VtoVoice& reader)
    {
        if (processingLevel == 0 && reader.getPlugin()->processingLevel == 0)
        {
            Ostrak::IVoice* note = &reader;

            while (note->parent != nullptr)
                note = note->parent;

            auto* voice = static_cast<VtoVoice*> (note)->findVoiceOfPlugin (serialNumber);
            return voice != nullptr ? &static_cast<Voice*> (voice)->inside : nullptr;
        }

        return &outside;
    }

    bool hasActiveVoice() const
    {
        auto const manager = voices.read();
        return manager && manager->getLastActiveVoice() != nullptr;
    }

private:
    Tap<Stereo> outside;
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

/** The frames of one piece at a reader's end, one after the other. */
class RoutedPiece
{
public:
    RoutedPiece() = default;
    RoutedPiece (Tap<Stereo> const& tap, int64_t first) : tap (&tap), frame (first) {}

    explicit operator bool() const { return tap != nullptr; }
    Stereo next() { return tap->at (frame++); }

private:
    Tap<Stereo> const* tap = nullptr;
    int64_t frame = 0;
};

/** One voice's end of a route. It keeps no pointer from piece to piece, so the other end may go at any time. */
class Listener
{
public:
    /** False without a source. */
    RoutedPiece listen (Source const& source, VtoPlugin::VtoVoice& reader, int frames)
    {
        auto* output = source.output.get();
        auto* tap = output != nullptr && source.tap == 0 ? output->findTapFor (reader) : nullptr;

        if (tap == nullptr)
            return {};

        // The last piece of a note is still to be heard when its voice has ended.
        auto const first = position.locate (*tap, reader.getPlugin()->getFrame(), frames);
        return output->hasActiveVoice() || tap->reaches (first) ? RoutedPiece (*tap, first) : RoutedPiece();
    }

private:
    TapReader<Stereo> position;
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

    struct Voice : DryWetRampVoice
    {
        explicit Voice (NamedInputEffect* e) : DryWetRampVoice (e), effect (*e) {}

        bool process (float** in, float** out, int offset, int frames) override
        {
            StereoAt dry (in, offset), own (out, offset);
            auto routed = listener.listen (effect.sources[0], *this, frames);
            auto const destination = effect.physOut.load();
            LinearRamp& amount = wet();

            if (destination == ownOutput && routed)
            {
                mixFrames (dry, own, 0, frames, amount, [&] (Stereo) { return routed.next(); });
                return true;
            }

            // The instrument has one pair of outputs. A bypass fades only what an effect gives back, so this fades
            // here.
            if (StereoAt pair (effect.instrument->outputs, pieceFrame); destination == 0 && pair != nullptr)
                forEachFrame (pair, pair, 0, frames,
                              [&, i = 0, frame = effect.getFrame()] (Stereo present) mutable
                              {
                                  Stereo const x (dry[0][i], dry[1][i]);
                                  Stereo const y = routed ? x + (routed.next() - x) * amount.next() : Stereo();
                                  return present + (y - present) * effect.bypassed.heardAt (frame + i++);
                              });

            copyStereo (dry, own, frames);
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

    struct Voice : DryWetRampVoice
    {
        explicit Voice (NamedInputMixerEffect* e) : DryWetRampVoice (e), effect (*e) {}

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
                if (auto routed = listeners[slot].listen (effect.sources[slot], *this, frames))
                {
                    Smoother::Block gain (gains[slot]);
                    forEachFrame (sum, sum, 0, frames, [&] (Stereo x) { return x + routed.next() * gain.next(); });
                }
                else
                    gains[slot].snap();
            }

            mixStereo (StereoAt (in, offset), sum, StereoAt (out, offset), frames, wet());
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
