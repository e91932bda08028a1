// The base of filter effects, with the response that the editor draws, and the voice that most of them play.
//
// A filter's kernel is a small, copyable object with
//     void clear();                                 silences it, and leaves its tuning alone
//     void set (float cutoff, float resonance);     the cutoff in cycles per sample
//     Stereo tick (Stereo x);
// A kernel with several responses has `static constexpr int numModes`, an `int mode`, and tick<mode>() instead.
#pragma once

#include "engine/dsp/NoteCutoff.h"
#include "engine/dsp/Transitions.h"
#include "engine/dsp/WithConstant.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"

#include <utility>

namespace Vto
{

class VtoFilter : public VtoEffect, public DrawnCurve
{
public:
    enum
    {
        cutoff = VtoEffect::firstOwnParameter,
        resonance
    };

    VtoFilter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info);

    /** Of 1, 0, 0 ... through a kernel of its own, tuned by the plug-in's parameters. */
    virtual void computeImpulseResponse (std::vector<float>& samples) = 0;

    /** Decibels over the notes 0 to 128. */
    void drawCurve (std::vector<float>& points, int numCycles) override;

    /** What "Cutoff" means under the present settings. */
    virtual NoteCutoff cutoffLaw() const { return {}; }
    float cyclesAt (float v) { return cutoffLaw().at (v) * getInverseSampleRate(); }

protected:
    static constexpr int spectrumSize = 4096;

    /** A row that shapes the response, and so redraws it. */
    Parameter& addShape (int index, std::string const& name, float defaultValue = 0,
                         std::function<std::string (float)> text = {});

    /** "Cutoff", shown in hertz by cutoffLaw(). Only with a range can it also be typed in hertz. */
    void addCutoff (float defaultValue = 0.5f);
    void addCutoffWithRange (float defaultValue = 0.5f);

    /** The unmodulated values, in the form in which a voice has its own. */
    std::vector<float> parameterValues();

    /** The spectrum of up to spectrumSize samples, read at equal steps of notes from note 0 on. */
    void drawSpectrum (std::vector<float> samples, float notesPerPoint, std::vector<float>& points);
};

template <class Kernel, class = void>
constexpr bool hasModes = false;

template <class Kernel>
constexpr bool hasModes<Kernel, std::void_t<decltype (Kernel::numModes)>> = true;

/** Calls use (tick) once, with the tick of the kernel's present mode. */
template <class Kernel, class Use>
void withTick (Kernel const& kernel, Use use)
{
    if constexpr (hasModes<Kernel>)
        withConstant<Kernel::numModes> (
            kernel.mode, [&] (auto mode)
            { use ([] (Kernel& k, Stereo x) { return k.template tick<decltype (mode)::value> (x); }); });
    else
        use ([] (Kernel& k, Stereo x) { return k.tick (x); });
}

/** Sets a member of a kernel, which is left alone at rest: a copy waits for what was just written to a part of it, and
    in another effect's loop each frame makes one. */
template <class T>
void takeUp (T& member, T const& wanted)
{
    if (! (member == wanted))
        member = wanted;
}

/** Calls loop (kernel, tick) once. The loop gets a copy of the kernel, which no output buffer can alias, so its state
    stays in registers. */
template <class Kernel, class Loop>
[[gnu::flatten]] void runKernel (Kernel& kernel, Loop loop)
{
    withTick (kernel,
              [&] (auto tick)
              {
                  Kernel copy = kernel;
                  loop (copy, [&] (Stereo x) { return tick (copy, x); });
                  kernel = copy;
              });
}

/** Lets a kernel change at once without a click: as it was, it plays on for a moment and fades out. */
template <class Kernel>
class KernelSwitch
{
public:
    /** For the next piece, or for when the last change is over. A knob that moves within one choice changes nothing. */
    void request (int choice) { wanted = choice; }

    /** The next piece begins with a change that fades nothing out. */
    void settle (float rate)
    {
        // As long at any rate, and whole control ticks: what waits for its end then begins with one, too.
        length = Strides::length * std::max (1, (int) std::ceil (rate / 48000));
        remaining = 0;
        present = none;
    }

    /** Before each piece. True: now the kernel changes. */
    bool begin (Kernel const& kernel)
    {
        if (wanted == present || remaining > 0)
            return false;

        if (std::exchange (present, wanted) != none)
        {
            before = kernel;
            remaining = length;
        }
        return true;
    }

    /** runKernel, together with what fades out. */
    template <class Loop>
    void run (Kernel& kernel, Loop loop)
    {
        if (remaining == 0)
            runKernel (kernel, loop);
        else
            fade (kernel, loop);
    }

private:
    template <class Loop>
    [[gnu::noinline]] void fade (Kernel& kernel, Loop loop)
    {
        loop (kernel,
              [&] (Stereo x)
              {
                  remaining = std::max (remaining - 1, 0);
                  float const share = (float) remaining / (float) length;
                  Stereo const old = tick (before, x), now = tick (kernel, x);
                  return now + (old - now) * (share * share * (3 - 2 * share)); // without corners
              });
    }

    [[gnu::noinline]] static Stereo tick (Kernel& kernel, Stereo x)
    {
        Stereo y;
        withTick (kernel, [&] (auto present) { y = present (kernel, x); });
        return y;
    }

    static constexpr int none = -1;

    Kernel before;
    int length = Strides::length, remaining = 0; // frames
    int wanted = 0, present = none;              // choices
};

/** A kernel that saturates may be struck with another height than 1; the response is scaled back. */
template <class Kernel>
void strikeKernel (Kernel kernel, std::vector<float>& samples, float height = 1)
{
    runKernel (kernel,
               [&] (Kernel&, auto tick)
               {
                   for (size_t i = 0; i < samples.size(); ++i)
                       samples[i] = tick (Stereo (i == 0 ? height : 0))[0] / height;
               });
}

/** One sample that is not a number would stay in a filter's loop for ever. */
template <class Kernel>
void clearIfPoisoned (Kernel& kernel, float** out, int offset, int frames)
{
    if (frames > 0 && ! std::isfinite (out[0][offset + frames - 1] + out[1][offset + frames - 1]))
        kernel.clear();
}

/** A piece through a kernel whose tuning stands still. */
template <class Kernel>
void filterFrames (Kernel& kernel, KernelSwitch<Kernel>& change, float** in, float** out, int offset, int frames,
                   LinearRamp& wet)
{
    change.run (kernel, [&] (Kernel&, auto tick) { mixFrames (in, out, offset, frames, wet, tick); });
    clearIfPoisoned (kernel, out, offset, frames);
}

/** Glides cutoff and resonance, and tunes the kernel for as long as one of them moves. */
template <class Kernel>
class FilterVoice : public VtoEffect::DryWetRampVoice
{
public:
    /** The references are to settings. With a mono input, the left side feeds both outputs. */
    FilterVoice (VtoFilter* filter, float const& cutoffMs, float const& resonanceMs, bool const& monoInput = never)
        : VtoEffect::DryWetRampVoice (filter), cutoffMs (cutoffMs), resonanceMs (resonanceMs), monoInput (monoInput)
    {
    }

    void noteOff (uint8_t, uint8_t, uint8_t) override {} // a filter ends with its note's other voices

    /** The cutoff glides by the filter's law, and the resonance as it is. */
    void handleParameterChange (int index, float value) override
    {
        if (index == VtoFilter::cutoff)
            cutoffGlide.setTarget (static_cast<VtoFilter*> (plugin)->cyclesAt (value));
        else if (index == VtoFilter::resonance)
            resonanceGlide.setTarget (value);
    }

    /** Sets the kernel to what was requested. It may leap: the kernel as it was fades out. */
    virtual void select() {}

    void clearState() override
    {
        cutoffGlide.setTime (cutoffMs, plugin->getSampleRate());
        resonanceGlide.setTime (resonanceMs, plugin->getSampleRate());

        // New settings may give the same knobs another meaning.
        for (int i = VtoFilter::cutoff; i < (int) values.size(); ++i)
            handleParameterChange (i, paramValue (i));

        change.settle (plugin->getSampleRate());
        cutoffGlide.snap();
        resonanceGlide.snap();
        framesToTuning = 0;
        kernel.clear();
        stale = true;
    }

    void controlTick() override
    {
        VtoEffect::DryWetRampVoice::controlTick();
        framesToTuning = 0; // a tick may come early, as where a host starts to play
    }

    bool process (float** in, float** out, int offset, int frames) override
    {
        float* left[] { in[0], in[0] };

        if (change.begin (kernel))
            select();

        // A way that ends between two tunings is taken up by the next one, wherever blocks end.
        if (cutoffGlide.settled && resonanceGlide.settled && framesToTuning == 0)
            processSettled (monoInput ? left : in, out, offset, frames);
        else
            processGliding (monoInput ? left : in, out, offset, frames);

        return true;
    }

    Smoother cutoffGlide, resonanceGlide; // the cutoff in cycles per sample
    Kernel kernel;
    KernelSwitch<Kernel> change;
    bool stale = true;       // something that the coefficients depend on has changed without a glide
    int framesPerTuning = 1; // of a glide; divides a control tick, so that each glide begins with a tuning

private:
    static constexpr bool never = false;

    void processSettled (float** in, float** out, int offset, int frames)
    {
        if (std::exchange (stale, false))
            kernel.set (cutoffGlide.target, resonanceGlide.target);

        filterFrames (kernel, change, in, out, offset, frames, wet());
    }

    void processGliding (float** in, float** out, int offset, int frames)
    {
        change.run (kernel,
                    [&] (Kernel& tuned, auto tick)
                    {
                        Smoother::Block cutoff (cutoffGlide), resonance (resonanceGlide);

                        mixFrames (in, out, offset, frames, wet(),
                                   [&] (Stereo x)
                                   {
                                       float const cutoffNow = cutoff.next(), resonanceNow = resonance.next();

                                       if (framesToTuning == 0)
                                       {
                                           tuned.set (cutoffNow, resonanceNow);
                                           framesToTuning = framesPerTuning;
                                       }

                                       --framesToTuning;
                                       return tick (x);
                                   });
                    });

        clearIfPoisoned (kernel, out, offset, frames);
        stale = true; // the first piece after a glide takes the targets
    }

    int framesToTuning = 0;
    float const &cutoffMs, &resonanceMs;
    bool const& monoInput;
};

} // namespace Vto
