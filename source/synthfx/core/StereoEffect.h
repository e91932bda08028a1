#pragma once

#include "synthfx/core/Dip.h"
#include "synthfx/core/Laws.h"
#include "synthfx/core/Module.h"
#include "synthfx/core/Moves.h"

namespace Belvik::Qz4M
{
/** The course that effects have in common. An effect brings a slot table, `reset`, `apply` and `render`.

    prepare:      reset, apply for every slot, glides snap, settle
    setParameter: store, apply
    process:      tail check, glides begin with each control period, render
*/
class StereoEffect : public Qz4Effect
{
public:
    using Qz4Effect::Qz4Effect;

    bool prepare (HostContext* newContext) override;
    void setParameter (int64_t slot, float v) override;
    bool process (float* const* in, float* const* out, int64_t frames, uint64_t* flags, int64_t offset) override;

protected:
    /** Sizes buffers for the rate and clears all state. */
    virtual void reset() {}
    /** Turns a stored value into working values. Also runs before the first `prepare`, while there are no buffers. */
    virtual void apply (int slot, float v) = 0;
    /** Ends `prepare`, with all values applied. */
    virtual void settle() {}
    /** Gets 1 to `blockSize` frames, with denormals flushed. While a knob moves, a block comes in several parts. */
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

    /** Call in the constructor: these slots choose between ways that cannot be heard side by side. While the effect
       plays, `apply` gets a new choice in a short dip of the sound. */
    void addSwitches (std::initializer_list<int> slots) { switches.insert (switches.end(), slots); }

    /** Gives each argument the state of a new one. */
    template <typename... States>
    static void clear (States&... states)
    {
        ((states = States {}), ...);
    }

    /** For a value that would click if it leapt, but has to follow an LFO: it gets there within two control ticks.
       While nothing plays, it is there at once. */
    void glideTo (Glide& glide, float target, Scale scale = Scale::linear)
    {
        glide.target = target;
        move (glide.current, &glide.step, scale, target);
    }

    /** The same for what a filter is tuned with, which may go in small steps. */
    void tune (float& value, float target, Scale scale = Scale::ratio) { move (value, nullptr, scale, target); }

    /** `block.transform` with a choice that fades. Calls `function (input, choose)`: `choose (off, on)` answers one of
       both, or their mix while the share of the second moves between 0 and 1. */
    template <typename Function>
    static void transformChoosing (Block block, Glide& share, Function&& function)
    {
        const auto run = [&] (auto choose) { block.transform ([&] (Stereo x) { return function (x, choose); }); };

        if (share.step != 0.0f)
            block.transform (
                [&] (Stereo x)
                {
                    const float part = share.next();
                    return function (x, [part] (Stereo off, Stereo on) { return part * on + (1.0f - part) * off; });
                });
        else if (share.current == 0.0f)
            run ([] (Stereo off, Stereo) { return off; });
        else
            run ([] (Stereo, Stereo on) { return on; });
    }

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
    void move (float& value, float* slope, Scale, float target);
    void play (Block);
    void snapGlides();
    void applySwitches();

    std::vector<Glide*> glides, gains;
    Moves moves; ///< complete after the first `prepare`, as that applies every slot
    std::vector<int> switches;
    Dip dip;
    bool preparing = false;
    bool prepared = false;
    bool playing = false; ///< not before the first block, nor asleep
};
} // namespace Belvik::Qz4M
