// The sound of an effect group: its four arrangements, and the mix of their result with the input.

#include "engine/effects/routing/EffectGroup.h"
#include "engine/instrument/StereoBuffers.h"

namespace Vto
{
namespace
{
using ChildVoice = VtoPlugin::VtoVoice;

bool isFullyHeard (ChildVoice const* voice) { return voice->getPlugin()->bypassed.isOver(); }

bool staysOff (ChildVoice const* voice)
{
    auto const& bypass = voice->getPlugin()->bypassed;
    return bypass.isComplete() && bypass.isAsWanted();
}

/** Meters and their like run, but their output is not taken. */
bool isHeard (ChildVoice const* voice) { return ! voice->getPlugin()->getPluginInfo().has (TypeFlag::analysisOnly); }

Stereo processFrame (ChildVoice* voice, Stereo frame)
{
    float* channels[] { &frame[0], &frame[1] };
    return voice->play (channels, channels, 1, 0) ? frame : Stereo();
}

// Unlike std::clamp this does not let a NaN into the loop.
float limited (float x) { return x > -1 ? std::min (x, 1.0f) : -1; }
} // namespace

ParallelEffectChain::Voice::Voice (ParallelEffectChain* owner)
    : MacroVoice (owner, nullptr, &owner->effects, &owner->modulators), group (*owner)
{
    linksToOwner = true;
}

void ParallelEffectChain::Voice::handleParameterChange (int index, float value)
{
    if (index == dryWet)
        wet.setTarget (value);
    else if (index == mode)
        arrangement = choose (value, serial + 1);
    else if (index == silentOut)
        silence.start (value > 0.5f ? 1 : 0, group.getControlRate());
}

void ParallelEffectChain::Voice::clearState()
{
    MacroVoice::clearState();
    last[0] = last[1] = {};
    settle();
}

// What stands in it settles by itself.
void ParallelEffectChain::Voice::settle()
{
    wet.setTime (group.glideMs (group.groupSettings.dryWetDezipperTime), group.getSampleRate());
    wet.snap (paramValue (dryWet));
    silence.start (silence.target, 0);
}

void ParallelEffectChain::Voice::forgetSound()
{
    MacroVoice::forgetSound();
    last[0] = last[1] = {};
}

bool ParallelEffectChain::Voice::process (float** in, float** out, int offset, int frames)
{
    StereoAt dry (in, offset), output (out, offset);
    frames = std::min (frames, group.buffers.size);

    // Without an effect that runs, the input passes, or nothing when the group is to be silent.
    if (std::all_of (effectVoices.begin(), effectVoices.end(), staysOff))
    {
        renderBypassed (dry, 0, frames);
        copyStereo (dry, output, frames);

        if (isSilenced())
            mixFrames (output, output, 0, frames, silence, [] (Stereo) { return Stereo(); });

        return true;
    }

    float** processed = runEffects (dry, frames);

    if (std::any_of (effectVoices.begin(), effectVoices.end(), isFullyHeard))
        mixWithInput (dry, processed, output, frames, [] (int) { return 1.0f; });
    else
        mixWithInput (dry, processed, output, frames,
                      [this, now = group.getFrame()] (int i) { return heardAt (now + i); });

    return true;
}

float ParallelEffectChain::Voice::heardAt (int64_t frame) const
{
    float most = 0;

    for (auto* effect : effectVoices)
        most = std::max (most, effect->getPlugin()->bypassed.heardAt (frame));

    return most;
}

float** ParallelEffectChain::Voice::runEffects (float** in, int frames)
{
    float** result = group.buffers.channels.data() + 2;
    clearStereo (result, frames);

    if (arrangement == parallelFeedback || arrangement == serialFeedback)
        return effectVoices.size() == 2 ? runWithFeedback (in, result, frames) : result;

    return arrangement == parallel && effectVoices.size() > 1 ? runInParallel (in, result, frames)
                                                              : runInSeries (in, result, frames);
}

float** ParallelEffectChain::Voice::runInParallel (float** in, float** sum, int frames)
{
    float** branch = group.buffers.channels.data();
    float** heard = in;

    for (auto* effect : effectVoices)
    {
        clearStereo (branch, frames);

        if (effect->play (in, branch, frames, 0) && isHeard (effect))
        {
            addStereo (branch, sum, frames);
            heard = sum;
        }
    }

    return heard;
}

float** ParallelEffectChain::Voice::runInSeries (float** in, float** result, int frames)
{
    for (auto* effect : effectVoices)
        if (effect->play (in, result, frames) && isHeard (effect))
            in = result;

    return in;
}

float** ParallelEffectChain::Voice::runWithFeedback (float** in, float** result, int frames)
{
    float const intoFirst = 2 * paramValue (feedback1) - 1, secondsShare = paramValue (feedback1Mix);
    float const intoSecond = 2 * paramValue (feedback2) - 1, firstsShare = paramValue (feedback2Mix);
    float const balance = paramValue (fxMix);

    auto blend = [] (Stereo a, Stereo b, float share) { return a * (1 - share) + b * share; };
    ScopedValue const position (pieceFrame, pieceFrame); // sends inside the loop ask where the frame stands

    forEachFrame (in, result, 0, frames,
                  [&] (Stereo x)
                  {
                      const Stereo first =
                          processFrame (effectVoices[0], x + blend (last[0], last[1], secondsShare) * intoFirst);
                      const Stereo feed = arrangement == serialFeedback ? first : x;
                      const Stereo second =
                          processFrame (effectVoices[1], feed + blend (last[1], last[0], firstsShare) * intoSecond);

                      last[0] = each (first, limited);
                      last[1] = each (second, limited);
                      ++pieceFrame;
                      return blend (first, second, balance);
                  });

    return result;
}

// heard (frame) says how far the effects have taken the place of the input.
template <class Heard>
void ParallelEffectChain::Voice::mixWithInput (float** in, float** processed, float** out, int frames, Heard heard)
{
    Smoother::Block amount (wet);

    auto const mixFrame = [&] (int i, float share, float level)
    {
        for (int c = 0; c < 2; ++c)
            out[c][i] = mix (in[c][i], processed[c][i], share) * level;
    };

    if (! isSilenced())
    {
        for (int i = 0; i < frames; ++i)
            mixFrame (i, amount.next() * heard (i), 1);

        return;
    }

    float const passing = group.groupSettings.silentMutesOutput ? 0 : 1;

    silence.forEachFrame (frames,
                          [&] (int i, float silent)
                          {
                              float const present = heard (i);
                              mixFrame (i, amount.next() * present * (1 - silent),
                                        1 - silent * (1 - passing * present));
                          });
}
} // namespace Vto
