#include "synthfx/delay/HalfSpeed.h"

#include <limits>

namespace Belvik::Qz4M
{
namespace
{
constexpr double slowestTempo = 50.0;
constexpr float lineSeconds = 14.9f; // the lag after four bars at quarter speed and that tempo, and some to spare
constexpr int32_t transportJumpFlags = 0x4 | 0x8;

const qvParameterTypeNumberList loops {
    "1/16|1/8T|1/16D|1/8|1/4T|1/8D|1/4|1/2T|1/4D|1/2|3/4|1 Bar|1.5 Bars|2 Bars|4 Bars",
    { 0.25f, 1.0f / 3, 0.375f, 0.5f, 2.0f / 3, 0.75f, 1.0f, 4.0f / 3, 1.5f, 2.0f, 3.0f, 4.0f, 6.0f, 8.0f, 16.0f }
};
const qvParameterTypeNumberList lags { "*1.5|*2|*4", { 0.25f, 0.5f, 0.75f } };

/** The first two are seconds, the others beats. */
const qvParameterTypeNumberList fades { "Hard|Soft|1/16|1/8|1/4|1/2|1 Bar|2 Bars|4 Bars",
                                        { 0.005f, 0.02f, 0.25f, 0.5f, 1.0f, 2.0f, 4.0f, 8.0f, 16.0f } };
const qvParameterTypeExp loopFade { "ms", nullptr, 1.0f, 200.0f };
const HalfSpeed::qvParameterTypeFilterHP_withOff highPass { "Hz",     nullptr, 20.0f,
                                                            20000.0f, "Off",   [] (float v) { return v <= 0.0f; } };
const HalfSpeed::qvParameterTypeFilterLP_withOff lowPass { "Hz",     nullptr, 20.0f,
                                                           20000.0f, "Off",   [] (float v) { return v >= 1.0f; } };
} // namespace

HalfSpeed::HalfSpeed (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { onSlot, "On", "On", &types::onOff, 1.0f },
        { loopSlot, "LoopLength", "LoopLength", &loops, 0.77f },
        { modeSlot, "Mode", "Mode", &lags, 0.5f },
        { fadeInSlot, "FadeInTime", "Fade In", &fades, 0.0f },
        { fadeOutSlot, "FadeOutTime", "Fade Out", &fades, 0.0f },
        { loopFadeSlot, "Smooth", "Loop Fade", &loopFade, 0.3f },
        { highPassSlot, "HPF", "HPF", &highPass, 0.0f },
        { lowPassSlot, "LPF", "LPF", &lowPass, 1.0f },
        { bandSlot, "Band", "Band", &types::onOff, 0.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addGlides (dry, wet, belowGain, aboveGain);
}

void HalfSpeed::contextChanged (int32_t flags, double)
{
    updateTimes();
    transportJumped = transportJumped || (flags & transportJumpFlags) != 0;
}

void HalfSpeed::reset()
{
    line.resize (int (lineSeconds * sampleRate));
    tailLength = line.size();
    clear (lag, previousLag, hasJustRestarted, transportJumped);
    crossfade = 1.0f;
    framesToRestart = std::numeric_limits<int>::max();

    for (auto* filter : { &bandHighPass, &bandLowPass, &belowBand, &aboveBand })
        filter->prepare (sampleRate);
}

void HalfSpeed::apply (int slot, float v)
{
    if (slot == mixSlot)
    {
        dry.target = dryLaw (v);
        wet.target = 0.5f * wetLaw (v); // each head reads twice
    }
    else
    {
        slot < highPassSlot ? updateTimes() : updateBands();
    }
}

void HalfSpeed::updateTimes()
{
    double doubling = 1.0;

    while (host().tempo * doubling < slowestTempo && doubling < 1024.0)
        doubling *= 2.0;

    const double beatFrames = 60.0 * sampleRate / std::max (host().tempo * doubling, slowestTempo);
    loopBeats = loops.getNumber (valueOf (loopSlot)) / doubling;
    loopFrames = std::max (2.0, loops.getNumber (valueOf (loopSlot)) * beatFrames);
    lagPerFrame = lags.getNumber (valueOf (modeSlot));
    crossfadeStep = 1.0f / std::min (0.5f * float (loopFrames), framesOf (loopFadeSlot));

    const bool isActive = valueOf (onSlot) > 0.5f;
    const int fadeSlot = isActive ? fadeInSlot : fadeOutSlot;
    const float fadeFrames =
        fades.getNumber (valueOf (fadeSlot)) * (indexOf (fadeSlot) < 2 ? sampleRate : float (beatFrames));
    levelStep = (isActive ? 1.0f : -1.0f) / std::max (1.0f, fadeFrames);
}

void HalfSpeed::updateBands()
{
    const auto tune = [this] (BiquadUnit& filter, BiquadUnit::Type type, int slot)
    {
        filter.glide = isPlaying();
        filter.setParameters (type, 1, 2.0f * displayOf (slot) / sampleRate, 1.414f, 0.0f);
    };

    tune (bandHighPass, BiquadUnit::highPass, highPassSlot);
    tune (belowBand, BiquadUnit::lowPass, highPassSlot);
    tune (bandLowPass, BiquadUnit::lowPass, lowPassSlot);
    tune (aboveBand, BiquadUnit::highPass, lowPassSlot);
    belowGain.target = ! isOn (bandSlot) && valueOf (highPassSlot) > 0.0f ? 1.0f : 0.0f;
    aboveGain.target = ! isOn (bandSlot) && valueOf (lowPassSlot) < 1.0f ? 1.0f : 0.0f;
}

/** A boundary that is still close ahead after a restart is the one just served. */
int HalfSpeed::findFramesToRestart (int frame)
{
    const double place = host().getPlaceInCycle (loopBeats, frame), rest = 1.0 - place;

    if (host().hasBars && lag > 1.0f && place * loopFrames < 1.0) // the bar has cut the last one short
        return 0;

    hasJustRestarted = hasJustRestarted && rest < 0.25;
    return int ((hasJustRestarted ? rest + 1.0 : rest) * loopFrames + 0.5);
}

void HalfSpeed::planRestart (int frames)
{
    const bool startsWithTheBar = std::exchange (transportJumped, false) && host().getBeatsIntoBar() < 0.01;
    const int candidate = startsWithTheBar ? 0 : findFramesToRestart (0);

    // A restart that is due in this block stays due, wherever the host's position has gone.
    if (framesToRestart > frames || (candidate < frames && framesToRestart > 1))
        framesToRestart = candidate;
}

inline Stereo HalfSpeed::nextSlowed()
{
    if (lag >= float (line.size() - 1))
    {
        framesToRestart = 0;
        crossfade = 1.0f;
        return Stereo {};
    }

    const auto read = [this] (float delay) { return line.read (delay) + line.read (double (delay) + lagPerFrame); };
    Stereo y = read (lag);

    if (crossfade < 1.0f)
        y = lerp (read (previousLag), y, crossfade = std::min (1.0f, crossfade + crossfadeStep));

    lag += lagPerFrame;
    previousLag += lagPerFrame;
    return y;
}

inline void HalfSpeed::countDown (int frame)
{
    if (framesToRestart <= 1 && crossfade >= 1.0f)
    {
        previousLag = std::exchange (lag, 0.0f);
        crossfade = 0.0f;
        hasJustRestarted = true;
        framesToRestart = findFramesToRestart (frame);
    }

    framesToRestart = std::max (framesToRestart - 1, 0);
}

void HalfSpeed::render (Block block)
{
    if (block.controlPeriod > 0)
        planRestart (block.controlPeriod);

    for (int frame = 0; frame < block.frames; ++frame)
    {
        const Stereo x = block.read (frame);
        line.write (x);
        const Stereo slowed = bandLowPass.process (bandHighPass.process (nextSlowed()));
        const Stereo outside = belowBand.process (x) * belowGain.next() + aboveBand.process (x) * aboveGain.next();
        countDown (frame);
        level = std::clamp (level + levelStep, 0.0f, 1.0f);
        block.write (frame, lerp (x, (slowed + outside) * wet.next() + x * dry.next(), level));
    }
}
} // namespace Belvik::Qz4M
