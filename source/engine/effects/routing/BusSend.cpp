// "@BusSend": lets the signal pass and adds a share of it to the input of a bus.
#include "engine/effects/routing/EffectGroup.h"
#include "engine/instrument/StereoBuffers.h"
#include "engine/plugins/Links.h"
#include "engine/plugins/NoteGains.h"

namespace Vto
{
namespace
{

struct BusSendSettings : Settings
{
    float gainScale = 6; // dB with "Amount" at 1
    float dezipper = 0;  // ms

    BusSendSettings()
    {
        add ("gainScale", gainScale);
        add ("dezipper", dezipper);
    }

    // Only the top is capped; a negative scale passes.
    void afterReading (picojson::value const&) override { gainScale = std::min (gainScale, loudestSettingDb); }
};

class BusSendEffect : public VtoEffect
{
public:
    enum
    {
        amount = firstOwnParameter
    };

    BusSendEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);
        addParameter (amount, "Amount");

        for (auto& row : parameters) // even the switches read in percent
            row.text = {};
    }

    void getState (picojson::value& out) override
    {
        VtoEffect::getState (out);
        Ostrak::makeObject (out)["bus"] = picojson::value (bus.get() != nullptr ? bus.getUid() : std::string());
    }

    // A busNumber wins over a bus uid and is one lower than the name: 0 connects to "Bus1", 2 to
    // "Bus3". The bus itself is looked up in finishLoading.
    bool setState (picojson::value const& in) override
    {
        if (! VtoEffect::setState (in))
            return false;

        // Older states number the buses from 0.
        if (auto const& number = Ostrak::getMember (in, "busNumber"); number.is<int64_t>())
            bus.connect ("Bus" + std::to_string ((int64_t) Ostrak::toInt (number) + 1));
        else
            bus.connect (Ostrak::getMemberOr<std::string> (in, "bus", {}));

        return true;
    }

    // A bus stands behind its sends, so it is mostly loaded after them.
    void finishLoading (int pass) override
    {
        VtoEffect::finishLoading (pass);

        // EffectContainer::rebuildMembers takes all its members through pass 0 before pass 1
        // begins.
        if (pass == 1)
            bus.resolve();
    }

    // Hands its input on unchanged and adds a scaled copy to the bus's input buffers. The gain
    // glides when "Amount" moves, but jumps when the voice is cleared or settings are applied.
    struct Voice : VtoVoice
    {
        explicit Voice (BusSendEffect* e) : VtoVoice (e), effect (*e) {}

        // The scale is in dB, while "Amount" is a plain factor on the ratio: 6 dB is about 2.0, so
        // an "Amount" of 0.5 sends at about 1.0.
        float wantedGain() { return paramValue (amount) * decibelsToRatio (effect.settings.gainScale); }

        void handleParameterChange (int index, float) override
        {
            if (index == amount)
                gain.setTarget (wantedGain());
        }

        void settingsApplied() override { clearState(); }

        void clearState() override
        {
            gain.setTime (effect.settings.dezipper, effect.getSampleRate());
            gain.snap (wantedGain());
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            StereoAt dry (in, offset);
            copyStereo (dry, StereoAt (out, offset), frames);

            // The bus is written at pieceFrame, not at offset, and no further than its buffers
            // reach: with 64 frames there and pieceFrame at 48, at most 16 are added.
            if (auto* bus = effect.bus.get())
                send (dry, StereoAt (bus->inputs.channels.data(), pieceFrame),
                      std::min (frames, bus->inputs.size - pieceFrame));

            return true;
        }

        void send (float** from, float** sum, int frames)
        {
            // A gain still gliding down to 0 must go on, or the send would break off before its
            // fade ends.
            if (gain.settled && gain.target == 0)
                return;

            float const* const gains = NoteGains::from (pieceFrame);

            if (gain.settled && gains != nullptr)
                return addStereo (from, sum, frames, gains, gain.target);
            if (gain.settled)
                return addStereo (from, sum, frames, gain.target, 0);

            Smoother::Block gliding (gain);

            for (int i = 0; i < frames; ++i)
            {
                // One step of the glide serves both channels, which keeps their balance. A glide
                // at 0.5 and a note gain of 0.8 add 0.4 of the input; without note gains the
                // factor is 1.
                float const now = gliding.next() * (gains != nullptr ? gains[i] : 1);
                sum[0][i] += from[0][i] * now;
                sum[1][i] += from[1][i] * now;
            }
        }

        BusSendEffect& effect;
        Smoother gain;
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }

    BusSendSettings settings;
    // Named in setState and looked up in finishLoading. It can be null, so each use of get() tests
    // it.
    PluginLink<EffectsBus> bus { *this };
};

} // namespace

VtoEffect* newBusSend (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new BusSendEffect (instrument, name, info);
}

} // namespace Vto
