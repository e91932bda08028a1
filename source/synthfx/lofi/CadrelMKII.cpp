/*
 * Passes the audio through six effect modules in a row, then through a gain, a high-pass, a
 * low-pass and a width control. Slots past the class's own are handed to the module that holds
 * them, so the whole chain looks like one list of parameters. Changes to its own controls set
 * targets, which the audio path reaches through glides and crossfades. settle() instead jumps to
 * the targets and prepares the modules. render() copies the input to the output first, and
 * everything after that works in place there.
 */
#include "synthfx/lofi/CadrelMKII.h"

namespace Belvik::Qz4M
{
namespace
{
// Each test serves twice: it makes the display read "Off", and in apply() it fades the filter out,
// so the two stay in step.
bool highPassIsOff (float v) { return v < 0.01f; }
bool lowPassIsOff (float v) { return v > 0.99f; }

const qvParameterTypeExpWithWord highPassFrequency { "Hz", "%.0f", 20.0f, 6000.0f, "Off", highPassIsOff };
const qvParameterTypeExpWithWord lowPassFrequency { "Hz", "%.0f", 200.0f, 20000.0f, "Off", lowPassIsOff };

constexpr float filterQ = 0.7f, switchSeconds = 0.02f, retuneSeconds = 0.01f;
} // namespace

CadrelMKII::CadrelMKII (qvDSP_Parent* parent, HostContext* hostContext)
    : StereoEffect (parent, hostContext), vibrato (parent, hostContext), distortion (parent, hostContext),
      digital (parent, hostContext), noise (parent, hostContext), volume (parent, hostContext),
      timbre (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { firstSwitchSlot, "VibOn", "Pitch Mods On", &types::onOff, 0.0f },
        { firstSwitchSlot + 1, "DistOn", "Distortion On", &types::onOff, 0.0f },
        { firstSwitchSlot + 2, "DigitalOn", "Digital Mods On", &types::onOff, 0.0f },
        { firstSwitchSlot + 3, "NoiseOn", "Vinyl Noise On", &types::onOff, 0.0f },
        { firstSwitchSlot + 4, "VolOn", "Volume Mods On", &types::onOff, 0.0f },
        { firstSwitchSlot + 5, "EQOn", "Timbre Mods On", &types::onOff, 0.0f },
        { intensitySlot, "GlobalDepth", "Intensity", &types::percent, 1.0f },
        { gainSlot, "GlobalGain", "Global Gain", &types::dB6, 0.707f },
        { highPassSlot, "GlobalHP", "Global High-Pass", &highPassFrequency, 0.0f },
        { lowPassSlot, "GloablLP", "Global Low-Pass", &lowPassFrequency, 1.0f },
        { widthSlot, "GlobalWidth", "Global Width", &types::width, 0.5f },
    };

    setParameterTable (table);
    addGlides (gain, width, highPassMix, lowPassMix);

    // locate() walks the chain with these same counts, so a module's count must not change later,
    // and reordering the chain would renumber the slots.
    for (auto& link : chain)
        slotCount = parameterCount += link.module.getCount (0);
}

std::pair<qvDSP*, int64_t> CadrelMKII::locate (int64_t slot)
{
    // Own slots turn negative here and stay so through the loop, which ends in the null result.
    // Slot 11 becomes 0, the first of the vibrato; slot 10, the width, becomes -1 and belongs to
    // no module.
    slot -= ownSlotCount;

    for (auto& link : chain)
    {
        if (slot >= 0 && slot < link.module.getCount (0))
            return { &link.module, slot };

        slot -= link.module.getCount (0);
    }

    return {};
}

void CadrelMKII::setParameter (int64_t slot, float v)
{
    const auto [module, inner] = locate (slot);

    // A new depth or model of the distortion also sends the noise a gate message, before the value
    // itself is passed on. For an own slot the module is null and neither test matches.
    if (module == &distortion && inner == ProfiledDistortion::depthSlot)
        noise.handleMessage (VinylNoise::raiseGate, nullptr, 0);
    else if (module == &distortion && inner == ProfiledDistortion::modelSlot)
        noise.handleMessage (VinylNoise::raiseGateFurther, nullptr, 0);

    module != nullptr ? module->setParameter (inner, v) : StereoEffect::setParameter (slot, v);
}

float CadrelMKII::getParameter (int64_t slot)
{
    const auto [module, inner] = locate (slot);
    return module != nullptr ? module->getParameter (inner) : StereoEffect::getParameter (slot);
}

ParameterDescriptor* CadrelMKII::getDescriptor (int64_t slot)
{
    const auto [module, inner] = locate (slot);
    return module != nullptr ? module->getDescriptor (inner) : StereoEffect::getDescriptor (slot);
}

void CadrelMKII::resetToDefaults()
{
    for (auto& link : chain)
        link.module.resetToDefaults();
}

const void* CadrelMKII::getData (uint32_t code, int64_t* size)
{
    switch (code)
    {
        case fourCC ("imtl"): return inputMeters[0].read (size);
        case fourCC ("imtr"): return inputMeters[1].read (size);
        case fourCC ("omtl"): return outputMeters[0].read (size);
        case fourCC ("omtr"): return outputMeters[1].read (size);
        default: return StereoEffect::getData (code, size);
    }
}

void CadrelMKII::reset()
{
    for (const int channel : { 0, 1 })
    {
        scratch[channel].resize (size_t (blockSize));
        clear (inputMeters[channel], outputMeters[channel]);
    }

    lowPassClock = makeCutoffClock (sampleRate);
}

void CadrelMKII::apply (int slot, float v)
{
    switch (slot)
    {
        case intensitySlot:
            noise.handleMessage (VinylNoise::raiseGate, nullptr, 0);

            // The exponent lifts the middle of the travel: an intensity of 0.5 gives an offset of
            // about 0.66, while 0 and 1 stay as they are.
            for (auto& link : chain)
                link.module.setParameter (link.depthOffsetSlot, std::pow (v, 0.6f));

            break;
        // The default of 0.707 gives a factor of about 1, full travel gives 2.
        case gainSlot: gain.target = 2.0f * v * v; break;
        case highPassSlot:
            // The filter itself is left alone here. runHighPass() notices the new frequency
            // between two samples and starts the crossfade.
            wantedHighPassHertz = displayOf (slot);
            highPassMix.target = highPassIsOff (v) ? 0.0f : 1.0f;
            break;
        case lowPassSlot:
            wantedLowPassHertz = displayOf (slot);
            lowPassMix.target = lowPassIsOff (v) ? 0.0f : 1.0f;
            break;
        // 0.5 leaves the side signal as it is, 0 gives mono and 1 doubles it.
        case widthSlot: width.target = 2.0f * v; break;
        default: chain[slot - firstSwitchSlot].isOn = v > 0.5f;
    }
}

void CadrelMKII::settle()
{
    highPass.setHighPass (true, highPassHertz = wantedHighPassHertz, filterQ, 1.0f, sampleRate);
    lowPass.setLowPass (true, lowPassHertz = wantedLowPassHertz, filterQ, 1.0f, sampleRate);
    highPassCrossfade = 1.0f;

    for (auto& link : chain)
    {
        // The mix jumps to its end without a fade. isRunning is not set here; runLink() works it
        // out at the next control period.
        link.mix = link.isOn ? 1.0f : 0.0f;
        link.module.prepare (context);
    }
}

/** In place on the output. An effect that has faded out runs on until a control period begins, wherever blocks end, and
    is then cleared for its next use. */
void CadrelMKII::runLink (ModuleSlot& link, Block block)
{
    // exchange() returns the old state while it stores the new one, so the clearing happens once,
    // at the change from running to idle. A module just switched on also waits for this point, and
    // its mix stands still until then.
    if (block.controlPeriod > 0 && std::exchange (link.isRunning, link.isOn || link.mix > 0.0f) && ! link.isRunning)
        link.module.prepare (nullptr);

    if (! link.isRunning)
        return;

    // When fully on, the module may overwrite its input. During a fade the dry signal is still
    // needed, so the result goes to the scratch buffers, which hold blockSize frames; a block must
    // not be longer.
    const bool isSettled = link.isOn && link.mix == 1.0f;
    float* const channels[] { block.outLeft, block.outRight };
    float* const wet[] { scratch[0].data(), scratch[1].data() };
    uint64_t flags = 0;
    link.module.process (channels, isSettled ? channels : wet, block.frames, &flags, 0);

    if (isSettled)
        return;

    // A full fade takes 20 ms, or 1000 frames at 50 kHz. A switch flipped halfway turns back from
    // the current mix. The clamp makes the ends exactly 0 and 1, which the comparisons above rely
    // on.
    const float step = (link.isOn ? 1.0f : -1.0f) / (switchSeconds * sampleRate);

    for (int frame = 0; frame < block.frames; ++frame)
    {
        link.mix = std::clamp (link.mix + step, 0.0f, 1.0f);
        block.write (frame, lerp (Stereo { channels[0][frame], channels[1][frame] },
                                  Stereo { wet[0][frame], wet[1][frame] }, link.mix));
    }
}

/** A new frequency comes in through a crossfade to a fresh filter. A steady one keeps its filter, or it would buzz. */
inline Stereo CadrelMKII::runHighPass (Stereo x)
{
    // A further change waits for the running crossfade, as there is just one old filter to fade
    // from. The latest frequency is then taken and those in between are skipped.
    if (highPassCrossfade >= 1.0f && highPassHertz != wantedHighPassHertz)
    {
        oldHighPass = highPass;
        highPass.setHighPass (true, highPassHertz = wantedHighPassHertz, filterQ, 1.0f, sampleRate);
        highPassCrossfade = 0.0f;
    }

    const float share = highPassMix.next();

    // Once faded out, the filter drops its memory and any crossfade. The retuning above still
    // runs, so it comes back at the wanted frequency.
    if (share == 0.0f)
    {
        highPass.clear();
        highPassCrossfade = 1.0f;
        return x;
    }

    Stereo y = highPass.processFixed (x);

    if (highPassCrossfade < 1.0f)
    {
        y = lerp (oldHighPass.processFixed (x), y, highPassCrossfade);
        highPassCrossfade += inverseSampleRate / retuneSeconds;
    }

    return lerp (x, y, share);
}

inline Stereo CadrelMKII::runLowPass (Stereo x)
{
    // This filter glides to a new frequency instead of crossfading. The glide goes on while the
    // filter is faded out.
    if (lowPassClock.tick() && approach (lowPassHertz, wantedLowPassHertz, onePoleCoefficient (0.0035f), 0.01f))
        lowPass.setLowPass (false, lowPassHertz, filterQ, 1.0f, sampleRate);

    const float share = lowPassMix.next();

    if (share > 0.0f)
        return lerp (x, lowPass.process (x), share);

    lowPass.clear();
    return x;
}

void CadrelMKII::render (Block block)
{
    block.transform (
        [this] (Stereo x)
        {
            inputMeters[0].feed (x[0]);
            inputMeters[1].feed (x[1]);
            return x;
        });

    // Points the block's input at its output, so that the last transform reads the chain's result
    // and not the dry input.
    block.inLeft = block.outLeft;
    block.inRight = block.outRight;

    for (auto& link : chain)
        runLink (link, block);

    block.transform (
        [this] (Stereo x)
        {
            x = runLowPass (runHighPass (x * gain.next()));
            x = fromMidSide (mid (x), side (x) * width.next());
            outputMeters[0].feed (std::abs (x[0]));
            outputMeters[1].feed (std::abs (x[1]));
            return x;
        });
}
} // namespace Belvik::Qz4M
