#pragma once

#include "engine/effects/routing/EffectContainer.h"

namespace Vto
{
/** An effect that holds effects and modulators of its own, and runs the effects side by side, in series or, when they
    are two, feeding back into each other. */
class ParallelEffectChain : public EffectContainer
{
public:
    class Voice;

    enum
    {
        mode = VtoEffect::firstOwnParameter,
        feedback1,
        feedback1Mix,
        feedback2,
        feedback2Mix,
        fxMix,
        silentOut
    };

    struct GroupSettings : Settings
    {
        std::string presetsFolder;
        bool preserveDryWetStatus = false; // a preset leaves "Dry/Wet" alone
        bool silentMutesOutput = false;    // "Silent Out" gives silence instead of the input
        float dryWetDezipperTime = 0;      // ms

        GroupSettings();
    };

    ParallelEffectChain (VtoInstrument* instrument, std::string const& uid,
                         VtoPluginInfo const& info = typeInfo ("@ParallelChain"));

    GroupSettings groupSettings;

    template <class Kind>
    Kind* addTo (Rack<Kind>& rack, std::string const& type, std::string const& uid = {})
    {
        RenderHold const hold (instrument);
        Kind* member = rack.addPlugin (type, uid);

        if (member != nullptr)
            memberAdded (*member);

        return member;
    }

    VtoPlugin* addEffect (std::string const& type, std::string const& uid) override
    {
        return addTo (effects, type, uid);
    }
    VtoPlugin* clonePlugin (VtoPlugin* member) override;

    /** When one of its effects does. */
    bool processesWhenBypassed() override;
    bool clearsOnTransportStart() override;
    bool clearsOnTransportStop() override;
    std::string getPresetsFolder() override { return groupSettings.presetsFolder; }
    void setPresetsFolder (std::string const& folder) override { groupSettings.presetsFolder = folder; }
    void suspend() override;
    void resume() override;
    void getProgramState (picojson::value& out, bool full) override;
    bool setProgramState (picojson::value const& in, bool full) override;
    Ostrak::IVoiceManager* createVoiceManager() override;
    void rebuildVoices (bool notify, bool startGlobal) override;

private:
    static constexpr int numBuffers = 4; // a pair for one branch, a pair for the wet signal

    bool readState (picojson::value const& in, bool full);
};

class ParallelEffectChain::Voice : public MacroVoice
{
public:
    explicit Voice (ParallelEffectChain* group);

    bool process (float** in, float** out, int offset, int frames) override;
    void handleParameterChange (int index, float value) override;
    void clearState() override;
    void forgetSound() override;
    void settle() override;

protected:
    enum Arrangement
    {
        parallel,
        parallelFeedback,
        serialFeedback,
        serial
    };

    ParallelEffectChain& group;
    Smoother wet;
    int arrangement = parallel;
    LinearRamp silence; // to 1 by "Silent Out"

private:
    // Each answers where the wet signal lies: in the group's buffers, or still in the input.
    float** runEffects (float** in, int frames);
    float** runInParallel (float** in, float** sum, int frames);
    float** runInSeries (float** in, float** result, int frames);
    float** runWithFeedback (float** in, float** result, int frames);

    template <class Heard>
    void mixWithInput (float** in, float** processed, float** out, int frames, Heard heard);

    float heardAt (int64_t frame) const;
    bool isSilenced() const { return silence.value > 0 || silence.remaining > 0; }

    Stereo last[2]; // outputs of the two effects that feed back
};

/** A group that is fed by sends, not by its rack, and adds its result to the signal that passes. */
class EffectsBus : public ParallelEffectChain
{
public:
    EffectsBus (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

    Ostrak::IBlockSizeBuffers inputs { 2, 0 }; // sends add at pieceFrame + i

    void start() override;
    void setProcessingLevel (uint8_t level) override;
    Ostrak::IVoiceManager* createVoiceManager() override;
    void prepareBus (int frames) override;
};
} // namespace Vto
