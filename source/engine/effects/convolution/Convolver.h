// "@Convolver": a reverb from one or two of the content's impulse responses.
//
// The rendering thread sees only the banks. All else is behind a mutex, since hosts load states on any thread.
#pragma once

#include "engine/effects/convolution/ConvolverBank.h"
#include "engine/framework/Displays.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Links.h"
#include "engine/plugins/PlaysFiles.h"

namespace Vto
{

class ConvolverEffect : public VtoEffect, public Ostrak::ISampleDataProviderInterface, public PlaysFiles
{
public:
    enum
    {
        format = firstOwnParameter,
        gain,
        firstSpare, // of three
        curve1 = firstSpare + 3,
        curve2,
        reload,
        stretch,
        holdTime,
        attackTime,
        decayTime,
        sustainTime,
        sustainLevel,
        releaseTime,
        voicesReset,
        impulse1,
        impulse2
    };

    static constexpr size_t numSlots = 2;

    ConvolverEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info);

    void start() override;
    void setSampleRate (float rate) override;
    void setParameter (int index, float value) override;
    void beginEdit (int index) override;
    void endEdit (int index) override;
    void getProgramState (picojson::value& out, bool full) override;
    bool setProgramState (picojson::value const& in, bool full) override;
    void programStateApplied() override;
    Ostrak::IVoiceManager* createVoiceManager() override;
    std::string findFileProblem (std::string const& path) override;

    // The envelope, both impulses as stored, and both as prepared.
    int getNumWaveforms() override { return 1 + 2 * numSlots; }
    Ostrak::SampleProvider* getWaveformProvider (int index, int numPoints, int numCycles) override;
    std::string getWaveformName (int index) override;

    /** Never null; an empty slot has an impulse without a name. */
    std::shared_ptr<ImpulseSettings const> getImpulse (size_t slot);
    ImpulseShape getShape();
    ConvolverEffectSettings::StageTimes getEnvelopeSeconds();

private:
    class Voice;

    struct Slot
    {
        Slot (ConvolverEffect& effect, size_t number)
            : changer (effect, [&effect, number] { effect.followSelector (number); })
        {
        }

        std::shared_ptr<ImpulseSettings const> impulse = std::make_shared<ImpulseSettings>();
        Guarded<ConvolverBank> bank; // none without samples
        std::atomic<bool> filled { false }, selectorMoved { false };
        float chosenAt = 0; // where the selector stood when the impulse was chosen
        ThrottledAction changer;
    };

    bool isDual() { return getParameter (format) > 0.5f; }
    std::string const& entryAt (float v) const;
    std::string selectedName (size_t slot);
    void followSelector (size_t slot);
    void chooseImpulse (size_t slot, std::string const& name);
    void restoreImpulse (size_t slot, std::string const& name);
    void setImpulse (size_t slot, std::string const& name);
    void reloadImpulses();
    void reloadOnUiThread();
    void buildBank (Slot& slot);

    ConvolverEffectSettings settings;
    std::vector<std::string> systemImpulses; // sorted; relative to their folder
    std::recursive_mutex loading;
    size_t numVoices = 0;
    std::atomic<bool> impulseDirty { false }, readingProgram { false };
    Slot slots[numSlots] { { *this, 0 }, { *this, 1 } };
};

} // namespace Vto
