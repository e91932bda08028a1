#pragma once

#include "synthfx/core/Laws.h"
#include "synthfx/core/Module.h"
#include "synthfx/core/Moves.h"
#include "synthfx/dsp/Followers.h"

#include <memory>
#include <optional>

namespace Belvik::Qz4M
{
/** The course that effects have in common. An effect brings a slot table, `reset`, `apply` and `render`.

    prepare:      reset, apply for every slot, glides snap, settle
    setParameter: store, apply
    process:      tail check, glides begin with each control period, render

    What is set in silence holds at once: before the next sound, glides snap and settle. Under a sound, no control may
    click. Each has its way to get where it is wanted:

    a level or a mix        `addGlides`, `addGains`: most of the way in 30 ms
    any other number        `glideTo`, or `tune` for a filter: within two control ticks, so that it follows an LFO
    a choice                `addSwitches`: the effect plays on as it was, in a copy that fades out
    a place in a long line  `Crossfade`, `CrossfadeDelay`: both places are heard for a while; where there are too many,
                            `SwitchFade`: a gap in the wet sound alone
*/
class StereoEffect : public Qz4Effect
{
public:
    using Qz4Effect::Qz4Effect;

    bool prepare (HostContext* newContext) override;
    void setParameter (int64_t slot, float v) override;
    float getParameter (int64_t slot) override;
    bool process (float* const* in, float* const* out, int64_t frames, uint64_t* flags, int64_t offset) override;

protected:
    /** Sizes buffers for the rate and clears all state. */
    virtual void reset() {}
    /** Turns a stored value into working values. Also runs before the first `prepare`, while there are no buffers. */
    virtual void apply (int slot, float v) = 0;
    /** Ends `prepare`, with all values applied. Also runs before a sound that comes after a change in silence. */
    virtual void settle() {}
    /** Gets 1 to `blockSize` frames, with denormals flushed. While a value goes its way by `glideTo` or `tune`, a block
       comes in several parts. A module within the effect would take each for a new control period. */
    virtual void render (Block block) = 0;
    /** True keeps the effect awake after its tail. */
    virtual bool isBusy() const { return false; }
    /** Runs in place of `render` while the effect sleeps. */
    virtual void rest (int /*frames*/) {}

    /** Call in the constructor: these glides begin with every block, and snap in `prepare` and in sleep. */
    template <typename... Glides>
    void addGlides (Glides&... added)
    {
        (glides.push_back (&added), ...);
    }

    /** The same for gains that balance each other. Going by decibels, neither is ahead of the others. */
    template <typename... Gains>
    void addGains (Gains&... added)
    {
        addGlides (added...);
        (gains.push_back (&added), ...);
    }

    /** Call in the constructor: these slots choose between ways that cannot glide into each other. After a new choice,
       a copy of the effect plays on as it was, and fades out. So no member may point at another one.

       An effect whose memory suits only the way that has filled it names the seconds that it takes to fill it anew. For
       so long, the copy is heard alone. */
    template <typename Effect>
    void addSwitches (Effect&, std::initializer_list<int> slots, float secondsToFill = 0.0f)
    {
        for (int slot : slots)
            switches.push_back ({ slot, {} });

        settlingSeconds = secondsToFill;
        copyTo = [] (const StereoEffect& from, std::unique_ptr<StereoEffect>& to)
        {
            if (to == nullptr)
                to = std::make_unique<Effect> (from.owner, from.context);

            static_cast<Effect&> (*to) = static_cast<const Effect&> (from);
        };
    }

    /** Takes over settings and sound. The lists stay, as they point into each effect itself. */
    StereoEffect& operator= (const StereoEffect& other)
    {
        Qz4Effect::operator= (other);
        playing = other.playing;
        return *this;
    }

    /** Gives each argument the state of a new one. */
    template <typename... States>
    static void clear (States&... states)
    {
        ((states = States {}), ...);
    }

    /** Not for one of `addGlides`. */
    void glideTo (Glide& glide, float target, Scale scale = Scale::linear)
    {
        glide.target = target;
        moves.start (glide.current, &glide.step, scale, target);
    }

    /** Goes in small steps. */
    void tune (float& value, float target, Scale scale = Scale::ratio) { moves.start (value, nullptr, scale, target); }

    bool isPreparing() const { return preparing; }
    bool isPlaying() const { return playing; }
    void reapply (int slot) { apply (slot, valueOf (slot)); }
    void showAs (int slot, const qvParameterType& type) { descriptors[size_t (slot)].type = &type; }

    float valueOf (int slot) const { return values[size_t (slot)]; }
    float displayOf (int slot) const { return descriptors[size_t (slot)].type->toDisplayValue (valueOf (slot)); }
    int indexOf (int slot) const { return descriptors[size_t (slot)].type->valueToIndex (valueOf (slot)); }
    bool isOn (int slot) const { return valueOf (slot) >= 0.5f; }

    /** Of a slot in dB. */
    float gainOf (int slot) const { return decibelsToGain (displayOf (slot)); }
    /** What a bell or a shelf takes for a slot in dB. */
    float amplitudeOf (int slot) const { return decibelsToGain (0.5f * displayOf (slot)); }
    float qOf (int slot) const { return qvParameterTypeQ::toQ (valueOf (slot)); }
    /** Of a slot in ms. */
    float framesOf (int slot) const { return displayOf (slot) * 0.001f * sampleRate; }
    /** Follower coefficient of a slot in seconds. */
    float timeCoefficientOf (int slot) const { return timeCoefficient (displayOf (slot), sampleRate); }
    /** One-pole coefficient of a slot in Hz. */
    float cutoffOf (int slot) const { return cutoffAt (displayOf (slot)); }
    /** The same for a high cut that opens fully at the top of its range. */
    float highCutOf (int slot) const { return valueOf (slot) > 0.99f ? 1.0f : cutoffOf (slot); }

    float cutoffAt (float hertz) const { return onePoleCoefficient (hertz * inverseSampleRate); }
    float getSamplesPerBeat() const { return float (host().samplesPerBeat); }

private:
    void takeChoices();
    void play (Block);
    void playWithCopy (Block);
    void snapGlides();

    std::vector<Glide*> glides, gains;
    Moves moves; ///< complete after the first `prepare`, as that applies every slot

    struct Switch
    {
        int slot;
        std::optional<float> wanted; ///< waits for the next control period, or until the copy has faded out
    };

    std::vector<Switch> switches;
    void (*copyTo) (const StereoEffect&, std::unique_ptr<StereoEffect>&) = nullptr;
    std::unique_ptr<StereoEffect> copy;
    std::vector<float> copyOutput;
    LinearRamp copyShare; ///< while it is above 1, the copy is heard alone
    float settlingSeconds = 0.0f;

    bool preparing = false;
    bool prepared = false;
    bool playing = false;     ///< not before the first block, nor asleep
    bool isUnsettled = false; ///< since a value came while it did not
};
} // namespace Belvik::Qz4M
