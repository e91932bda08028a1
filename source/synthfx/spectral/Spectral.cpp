/*
 * Gates and limits each bin of a spectrum by its own level, with a frequency band, a harmonic
 * filter and random dropouts on top. The knobs are turned into one group of settings in apply(),
 * which the gates of both channels read frame by frame. Left and right run through separate gates
 * into wet buffers, and render() then mixes these with a dry signal delayed by the same latency.
 * reset() has to come before apply(), as the synced rate depends on the latency and tempo it
 * stores.
 */
#include "synthfx/spectral/Spectral.h"

#include "synthfx/dsp/Generators.h"

namespace Belvik::Qz4M
{
namespace
{
const auto frequency = hertzRange (20.0f, 20000.0f);
const auto seconds = secondsRange (0.01f, 10.0f);
const qvParameterTypeFloat level { "%.1f", "dB", -100.0f, 0.0f };
const qvParameterTypeFloat outputLevel { "%.1f", "dB", -24.0f, 24.0f };
const qvParameterTypeNumberList divisions { "Bar|1/2|1/2T|1/4|1/4T|1/8|1/8T|1/16|1/16T|1/32|1/32T",
                                            { 4.0f, 2.0f, 4.0f / 3, 1.0f, 2.0f / 3, 0.5f, 1.0f / 3, 0.25f, 1.0f / 6,
                                              0.125f, 1.0f / 12 } };

// Follows the scale of the level display: 1 gives a power of 1, and 0.5 gives exp (-11.5), about
// -50 dB. The bottom of the knob is a true zero, so a minimum level there shuts nothing out.
float toPower (float v) { return v < 0.01f ? 0.0f : std::exp ((v - 1.0f) * 23.0f); }
} // namespace

void SpectralOverlapFFT::reset (int size)
{
    setSize (size, overlaps);
    bins.assign (size_t (size / 2), {});
    dissolvePhase = 0.0f;
    isFirstFrame = true;
}

void SpectralOverlapFFT::dissolve()
{
    // Bins keep their state until the phase passes 1, then all are drawn anew.
    if ((dissolvePhase += settings.dissolveIncrement) <= 1.0f)
        return;

    // Keeps the remainder for even timing, but at most one turn: after a step to 2.5 it holds 1,
    // not 1.5, so no backlog of draws builds up.
    dissolvePhase = std::min (dissolvePhase - 1.0f, 1.0f);

    for (auto& bin : bins)
        bin.isDissolved = settings.dissolveProbability > randomUnipolar();
}

inline bool SpectralOverlapFFT::isInBand (int place) const
{
    // With the limits crossed the band turns into a gap: lowest 400 and highest 100 pass places up
    // to 100 and from 400 on. Places count floats, two to a bin.
    const bool isAbove = place >= settings.lowest, isBelow = place <= settings.highest;
    return settings.lowest <= settings.highest ? isAbove && isBelow : isAbove || isBelow;
}

/** From the second harmonic on; the higher a bin, the closer it must be. */
inline bool SpectralOverlapFFT::isNearHarmonic (float place) const
{
    constexpr float farAway = 10000.0f;
    // Rounds to the nearest harmonic: with a fundamental of 20, place 47 belongs to 40. Its
    // distance of 7 times 47 gives 329, which is compared with the tolerance. At or below the
    // fundamental, farAway stands in for the distance, so those places pass only with a wide
    // tolerance.
    const float harmonic = float (std::max (2, int (place / settings.fundamental + 0.5f))) * settings.fundamental;
    return (place > settings.fundamental ? std::abs (harmonic - place) : farAway) * place <= settings.harmonicTolerance;
}

inline float SpectralOverlapFFT::followLevel (Bin& bin, float power) const
{
    // Power goes with the square of the amplitude, hence the root: four times the maximum gives a
    // gain of 0.5.
    const float wanted = bin.isDissolved || power < settings.minimumLevel
                             ? 0.0f
                             : (power > settings.maximumLevel ? std::sqrt (settings.maximumLevel / power) : 1.0f);
    // Attack and release are the share of the way covered per frame. The first frame jumps
    // straight to its gain, as there is no earlier one to move from.
    return bin.gain =
               lerp (bin.gain, wanted, isFirstFrame ? 1.0f : (wanted > bin.gain ? settings.attack : settings.release));
}

void SpectralOverlapFFT::processFrame (float* spectrum, int32_t n)
{
    const auto scale = [spectrum] (int place, float factor)
    {
        spectrum[place] *= factor;
        spectrum[place + 1] *= factor;
    };

    dissolve();
    float gain = 0.0f;

    for (int place = 0; place < n; place += 2)
    {
        // Also what is not heard is followed, or it would burst through an old gain when the band opens.
        gain = followLevel (bins[size_t (place / 2)], square (spectrum[place]) + square (spectrum[place + 1]));

        if (! isInBand (place) || (settings.harmonizes && ! isNearHarmonic (float (place))))
            gain = 0.0f;

        scale (place, gain);

        // The upper half mirrors the lower and needs equal gains for the output to stay real.
        // Place 0 has no mirror image; 2 * n would lie past the end.
        if (place > 0)
            scale (2 * n - place, gain);
    }

    // The bin at Nyquist has no entry of its own and takes the gain of the one just below.
    scale (n, gain);
    isFirstFrame = false;
}

//==============================================================================
Spectral::Spectral (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { minimumFrequencySlot, "MinFreq", "Min Freq", &frequency, 0.0f },
        { maximumFrequencySlot, "MaxFreq", "Max Freq", &frequency, 1.0f },
        { minimumLevelSlot, "MinLev", "Min Level", &level, 0.0f },
        { maximumLevelSlot, "MaxLev", "Max Level", &level, 1.0f },
        { attackSlot, "Attack", "Attack", &seconds, 0.0f },
        { releaseSlot, "Release", "Release", &seconds, 0.0f },
        { dissolveSlot, "Dissolve", "Dissolve", &types::percent, 0.0f },
        { syncSlot, "Sync", "Sync", &types::onOff, 0.0f },
        { rateSlot, "Rate", "Rate", &seconds, 0.0f },
        { scatterSlot, "Stereo", "Stereo Delink", &types::percent, 0.0f },
        { scatterFrequencySlot, "StereoLP", "Stereo Delink LP", &frequency, 0.0f },
        { mixSlot, "Mix", "Mix", &types::percent, 1.0f },
        { gainSlot, "Gain", "Gain", &outputLevel, 0.5f },
        { harmonizeSlot, "Harm", "Harmonize", &types::percent, 0.0f },
        { harmonizeOnSlot, "HarmOn", "HarmonizeOn", &types::onOff, 0.0f },
    };

    setParameterTable (table);
    addGlides (mix, gain);
    NoiseLcg16 noise;

    // Both channels draw in turn from one generator, so their angles differ and scattering pulls
    // the sides apart.
    for (size_t i = 0; i < SpectralOverlapFFT::longestFrame; ++i)
        for (auto& channel : channels)
            channel.scatterAngles[i] = noise.nextBipolar() * float (pi);

    // The gate keeps a pointer to this table, so the table must stay in place while the gate is in
    // use.
    for (auto& channel : channels)
        channel.gate.phaseTable = channel.scatterAngles.data();
}

const void* Spectral::getData (uint32_t code, int64_t* size)
{
    *size = code == fourCC ("ltcy") ? sizeof (latency) : 0;
    // Points at the member itself, so it is valid only as long as this effect lives.
    return *size != 0 ? &latency : nullptr;
}

bool Spectral::handleMidiEvent (const uint8_t* message)
{
    constexpr int noteOn = 0x90;

    // A note-on with velocity 0 is a note-off in MIDI. The channel bits are masked away, so notes
    // on any channel count, and the last pitch stays after its release.
    if ((message[0] & 0xF0) != noteOn || message[2] == 0)
        return false;

    fundamentalHertz = 27.5f * std::exp2 (float (message[1] - 9) / 12.0f);
    return true;
}

void Spectral::reset()
{
    // Must be known before the gates and the dry line are sized. The cap keeps a frame within the
    // table of scatter angles.
    latency =
        std::min (SpectralOverlapFFT::frameSize * ReducedRate (sampleRate).factor, SpectralOverlapFFT::longestFrame);

    for (auto& channel : channels)
    {
        channel.gate.reset (latency);
        channel.wet.resize (size_t (blockSize));
    }

    dryLine.resize (latency);
    beatsPerSample = float (host().beatsPerSample);
}

void Spectral::apply (int slot, float v)
{
    switch (slot)
    {
        case minimumFrequencySlot: settings.lowest = placeOf (slot); break;
        case maximumFrequencySlot: settings.highest = placeOf (slot); break;
        case minimumLevelSlot: settings.minimumLevel = toPower (v) * powerScale(); break;
        case maximumLevelSlot: settings.maximumLevel = toPower (v) * powerScale(); break;
        case attackSlot: settings.attack = std::exp (-4.6f * v); break;
        case releaseSlot: settings.release = std::exp (-4.6f * v); break;
        case dissolveSlot: settings.dissolveProbability = v < 0.01f ? 0.0f : 1.0f - std::exp (-6.9f * v); break;
        case syncSlot:
        case rateSlot:
            // Both slots come here because the switch changes the meaning of the rate knob, from
            // seconds to note lengths.
            isOn (syncSlot) ? showAs (rateSlot, divisions) : showAs (rateSlot, seconds);
            // Synced, this is beats per hop over beats per division: at 120 bpm, 48 kHz and a hop
            // of 512, a quarter note gives 0.0213, a draw about every 47 frames. Free running, it
            // falls from 1 to about 0.0012 per frame.
            settings.dissolveIncrement = isOn (syncSlot)
                                             ? beatsPerSample * float (latency / SpectralOverlapFFT::overlaps)
                                                   / divisions.getNumber (valueOf (rateSlot))
                                             : std::exp (-6.76f * valueOf (rateSlot));
            break;
        case scatterSlot: channels[0].gate.scatterAmount = channels[1].gate.scatterAmount = v; break;
        case scatterFrequencySlot:
            channels[0].gate.firstScatterIndex = channels[1].gate.firstScatterIndex = placeOf (slot);
            break;
        case mixSlot: mix.target = v * v; break;
        // Matches the display at its ends and middle: 0 gives 1/16, 0.5 gives 1 and 1 gives 16, or
        // -24, 0 and 24 dB.
        case gainSlot: gain.target = v >= 0.5f ? 60.0f * square (v - 0.5f) + 1.0f : 3.9375f * v * v + 0.0625f; break;
        case harmonizeSlot:
            // The cubic part gives 1250 at v = 0.5 and 0 at v = 1, where only exact hits pass. The
            // second part acts below 0.1 alone and lifts the tolerance to about a million at 0.
            settings.harmonicTolerance =
                1.0e4f * square (1.0f - v) * (1.0f - v) + 1.0e8f * square (std::max (0.0f, 0.1f - v));
            break;
        case harmonizeOnSlot: settings.harmonizes = v > 0.5f; break;
    }
}

void Spectral::render (Block block)
{
    // Renewed per block, because a MIDI note changes the pitch without a call of apply().
    settings.fundamental = toPlace (fundamentalHertz);

    for (const auto& [channel, input] : { std::pair { &channels[0], block.inLeft }, { &channels[1], block.inRight } })
    {
        // Takes the phase from the host's position, so that small errors of the increment cannot
        // add up and pull the draws off the beat.
        if (isOn (syncSlot) && block.controlPeriod > 0)
            channel->gate.dissolvePhase = float (host().getPlaceInCycle (divisions.getNumber (valueOf (rateSlot))));

        float* const in[] { const_cast<float*> (input) };
        // The gate is fed one channel, so both of its outputs may share a buffer. It does not
        // write to the block, whose input is still needed for the dry signal below.
        float* const out[] { channel->wet.data(), channel->wet.data() };
        channel->gate.process (in, out, block.frames, 0);
    }

    for (int frame = 0; frame < block.frames; ++frame)
    {
        dryLine.write (block.read (frame));
        const Stereo wet { channels[0].wet[size_t (frame)], channels[1].wet[size_t (frame)] };
        block.write (frame, lerp (dryLine.at (latency - 1), wet * (0.5f * gain.next()), mix.next()));
    }
}
} // namespace Belvik::Qz4M
