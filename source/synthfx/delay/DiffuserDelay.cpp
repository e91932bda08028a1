#include "synthfx/delay/DiffuserDelay.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeNumberList notesPerBeat {
    "1/64|1/32|1/16T|1/32D|1/16|1/8T|1/16D|1/8|1/4T|1/8D|1/4|1/2T|1/4D|2/4|4/4T|3/4|4/4",
    { 16.0f, 8.0f, 6.0f, 5.333333f, 4.0f, 3.0f, 2.6666667f, 2.0f, 1.5f, 1.333333f, 1.0f, 0.75f, 0.666667f, 0.5f, 0.375f,
      0.333333f, 0.25f }
};
const qvParameterTypeSquared freeTime { "%.0f", "ms", 1.0f, 1000.0f };
} // namespace

DiffusingEcho::DiffusingEcho (qvDSP_Parent* parent, HostContext* hostContext, float secondsOfLine, Stereo fadeWeights)
    : StereoEffect (parent, hostContext), lineSeconds (secondsOfLine), weightsInFade (fadeWeights)
{
    addGlides (dry, wet, feedback);
}

float DiffusingEcho::getTime() const { return getSamplesPerBeat() / notesPerBeat.getNumber (valueOf (timeSlot)); }

void DiffusingEcho::reset()
{
    line.resize (int (lineSeconds * sampleRate));
    tailLength = line.size();
    clear (damping, fade, fadedOut, framesToRestart);
}

void DiffusingEcho::apply (int, float)
{
    const float damp = valueOf (dampSlot), diffusion = square (valueOf (diffusionSlot));
    const auto time = int (halvedToFit (getTime(), float (line.size() - 1) / 1.5f));
    const auto spread = int (sampleRate * 0.04f * diffusion);
    wantedLayout = { time + spread, time >= spread ? time - spread : time, diffusion };

    dry.target = dryLaw (valueOf (mixSlot));
    wet.target = wetLaw (valueOf (mixSlot));
    feedback.target = 0.995f * valueOf (feedbackSlot);
    damping.coefficient =
        damp >= 0.98f ? 1.0f : 1.0f - std::exp (-(95000.0f * damp * damp * damp + 5000.0f) / sampleRate);
}

void DiffusingEcho::settle() { adoptLayout(); }

void DiffusingEcho::adoptLayout()
{
    constexpr float lengths[] { 0.3747f, 0.2823f, 0.7309f, 1.0f };
    layout = wantedLayout;
    const float longest = float (layout.shortTap) * 0.4f * layout.diffusion;

    for (int i = 0, end = 0; i < 4; ++i)
        allpassEnds[i] = end += int (lengths[i] * longest) + 1;
}

inline void DiffusingEcho::diffuse (float x)
{
    int start = 0;

    for (const int end : allpassEnds)
    {
        const float y = line.at (end) - 0.5f * x;
        line.set (start, x + 0.5f * y);
        x = y;
        start = end;
    }

    line.set (start, x);
}

/** A change restarts the echo at once. The next one waits until it rests, or a tempo that moves would silence it. */
void DiffusingEcho::followLayout (int frames)
{
    constexpr float secondsAtRest = 0.25f;
    const int wait = int (secondsAtRest * sampleRate);

    framesToRestart =
        framesToRestart > 0 && wantedLayout != latestLayout ? wait : std::max (framesToRestart - frames, 0);
    latestLayout = wantedLayout;

    if (framesToRestart == 0 && layout != wantedLayout)
    {
        fade = Fade::out;
        framesToRestart = wait;
    }
}

void DiffusingEcho::advanceFade()
{
    fadedOut += fade == Fade::out ? controlStep : -controlStep;

    if (fade == Fade::out && fadedOut > 0.999f)
    {
        line.clear();
        adoptLayout();
        fade = Fade::in;
        fadedOut = 1.0f;
    }
    else if (fade == Fade::in && fadedOut < 0.001f)
    {
        clear (fade, fadedOut);
    }
}

template <typename Place>
void DiffusingEcho::renderEchoes (Block block, Place&& place)
{
    if (block.controlPeriod > 0)
        followLayout (block.controlPeriod);

    block.transform (
        [&] (Stereo x)
        {
            line.write (0.0f); // makes room; the allpasses fill the cell
            const Stereo heard { line.at (layout.longTap), line.at (layout.shortTap) };
            Stereo y = x * dry.next() + place (heard) * wet.next();
            diffuse (damping.lowPass (mid (x) + heard[0] * feedback.next()) * (1.0f - fadedOut));

            if (fade != Fade::none)
            {
                // The weights come in with the fade: at once they would click.
                y = lerp (y * lerp (both (1.0f), weightsInFade, fadedOut), x, fadedOut);
                advanceFade();
            }

            return y;
        });
}

//==============================================================================
DiffuserDelay::DiffuserDelay (qvDSP_Parent* parent, HostContext* hostContext)
    : DiffusingEcho (parent, hostContext, 6.01f, Stereo { 1.3f, 0.7f })
{
    static const ParameterDescriptor table[] {
        { mixSlot, "Mix", "Mix", &types::percent, 0.4f },
        { timeSlot, "Delay", "Time", &notesPerBeat, 0.4f },
        { feedbackSlot, "Fdbk", "Feedback", &types::percent, 0.5f },
        { dampSlot, "HiDamp", "High Damp", &types::percent, 0.35f },
        { diffusionSlot, "Diffusion", "Diffusion", &types::percent, 0.4f },
    };

    setParameterTable (table);
}

void DiffuserDelay::render (Block block)
{
    renderEchoes (block, [] (Stereo heard) { return heard; });
}

//==============================================================================
DiffusorDelayMKII::DiffusorDelayMKII (qvDSP_Parent* parent, HostContext* hostContext)
    : DiffusingEcho (parent, hostContext, 1.51f, both (1.0f))
{
    static const ParameterDescriptor table[] {
        { mixSlot, "Mix", "Mix", &types::percent, 0.4f },
        { timeSlot, "Delay", "Delay", &notesPerBeat, 0.4f },
        { feedbackSlot, "Fdbk", "Feedback", &types::percent, 0.5f },
        { dampSlot, "HiDamp", "High Damp", &types::percent, 0.35f },
        { diffusionSlot, "Diffusion", "Diffusion", &types::percent, 0.4f },
        { syncSlot, "Sync", "Sync", &types::onOff, 1.0f },
        { lowCutSlot, "LoCut", "Low Cut", &types::lowCut, 0.0f },
        { panSlot, "Pan", "Pan", &types::biPercent, 0.5f },
        { widthSlot, "Width", "Width", &types::percent, 1.0f },
    };

    setParameterTable (table);
    addGlides (leftGain, rightGain, width);
}

void DiffusorDelayMKII::reset()
{
    DiffusingEcho::reset();
    clear (lowCut);
}

void DiffusorDelayMKII::apply (int slot, float v)
{
    isOn (syncSlot) ? showAs (timeSlot, notesPerBeat) : showAs (timeSlot, freeTime);
    DiffusingEcho::apply (slot, v);
    tune (lowCut.coefficient, cutoffOf (lowCutSlot), Scale::lowCut);
    unpack (balanceLaw (valueOf (panSlot)), &leftGain.target, &rightGain.target);
    width.target = valueOf (widthSlot);
}

void DiffusorDelayMKII::render (Block block)
{
    renderEchoes (
        block,
        [this] (Stereo heard)
        {
            const Stereo y = lowCut.highPass (heard);
            return fromMidSide (mid (y), -side (y) * width.next()) * Stereo { leftGain.next(), rightGain.next() };
        });
}
} // namespace Belvik::Qz4M
