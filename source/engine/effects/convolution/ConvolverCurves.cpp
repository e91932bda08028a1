// What the convolver shows in the editor.
#include "engine/dsp/Waves.h"
#include "engine/effects/convolution/Convolver.h"
#include "engine/plugins/EnvelopeCurve.h"
#include "engine/sampler/SampleProviders.h"

namespace Vto
{
namespace
{
// With two slots the indexes are 0 for the envelope, 1 and 2 for the stored impulses, and 3 and 4
// for the prepared ones. getNumWaveforms has to agree with this.
enum Waveform
{
    envelope,
    firstStored,
    firstPrepared = firstStored + ConvolverEffect::numSlots
};

// Maps 1 and 3 to the first slot, 2 and 4 to the second. The envelope's index must not come here,
// since it would turn negative before the cast.
size_t slotOf (int waveform) { return (size_t) (waveform - firstStored) % ConvolverEffect::numSlots; }

class ImpulseEnvelopeProvider : public Ostrak::EnvelopeSampleProvider
{
public:
    ImpulseEnvelopeProvider (ConvolverEffect& effect, int numPoints)
        : EnvelopeSampleProvider (numPoints, effect.changeCounter), effect (effect)
    {
        // Done here because a base constructor cannot reach the overrides below, which also need
        // the effect reference to be set.
        updateStageFractions();
    }

    float shape (int stage, float x) override
    {
        return segmentShape (x, effect.getParameter (stage == attackStage ? effect.curve1 : effect.curve2));
    }

    StageTimes getStageTimes() override
    {
        // The effect keeps hold before attack, while the display takes attack first, after a stage
        // of no length.
        auto const [hold, attack, decay, sustain, release] = effect.getEnvelopeSeconds();
        return { 0, attack, hold, decay, sustain, release };
    }

    float getSustainLevel() override { return effect.getParameter (effect.sustainLevel); }

private:
    ConvolverEffect& effect;
};

/** Left and right in turn. It holds on to an impulse from one count of its points to the next. */
class ProcessedImpulseProvider : public Ostrak::SampleProvider
{
public:
    ProcessedImpulseProvider (ConvolverEffect& effect, size_t slot) : effect (effect), slot (slot) {}

    void refresh() override { impulse = effect.getImpulse (slot); }
    void beginRead() override { refresh(); }

    size_t getNumPoints() override
    {
        // Takes a fresh impulse before counting, so the indexes that getValue is then asked for
        // belong to the impulse that was counted.
        refresh();
        return impulse->getLength() * impulse->channels.size();
    }

    int getNumChannels() override { return std::max ((int) effect.getImpulse (slot)->channels.size(), 1); }

    float getValue (size_t index) override
    {
        // With two channels, index 5 is sample 2 of the right one. Without channels the limit is
        // 0, so the test fails before anything is divided by the count.
        size_t const count = impulse->channels.size();
        return index < impulse->getLength() * count ? impulse->channels[index % count][index / count] : 0;
    }

private:
    ConvolverEffect& effect;
    size_t const slot;
    std::shared_ptr<ImpulseSettings const> impulse = effect.getImpulse (slot);
};

Ostrak::SampleProvider* newStoredImpulseProvider (ConvolverEffect& effect, size_t slot)
{
    // Looks the name up anew at each call, so a refresh follows the slot to its present impulse.
    // The provider keeps a copy of this function, and the effect must outlive it.
    auto const find = [&effect, slot] { return findInContent (effect, effect.getImpulse (slot)->name); };

    if (find().getMetaData() == nullptr)
        return nullptr;

    return newRefreshedProvider (
        [find] (RawSampleProvider& provider)
        {
            auto const file = find();
            provider.load (file.getFiles(), file.getMetaData());
        });
}
} // namespace

Ostrak::SampleProvider* ConvolverEffect::getWaveformProvider (int index, int numPoints, int)
{
    if (index < 0 || index >= getNumWaveforms())
        return nullptr;

    if (index == envelope)
        return new ImpulseEnvelopeProvider (*this, numPoints);

    return index < firstPrepared ? newStoredImpulseProvider (*this, slotOf (index))
                                 : new ProcessedImpulseProvider (*this, slotOf (index));
}

std::string ConvolverEffect::getWaveformName (int index)
{
    // Sorts out the envelope and indexes out of range first, as slotOf is meant for impulses only.
    if (index < firstStored || index >= getNumWaveforms())
        return index == envelope ? "Envelope" : "";

    auto const name = getImpulse (slotOf (index))->name;
    // The suffix marks the prepared version; an empty slot keeps its empty name.
    return index < firstPrepared || name.empty() ? name : name + " (+env)";
}

} // namespace Vto
