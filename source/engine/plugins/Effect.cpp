#include "engine/plugins/Effect.h"

namespace Vto
{

VtoEffect::VtoEffect (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : VtoPlugin (instrument, uid, info)
{
    addParameter (dryWet, "Dry/Wet", 1);
    addParameter (unused, "unused");
}

void VtoEffect::voicesRebuilt() { hub()->effectVoicesRebuilt.fire (this); }

float VtoEffect::glideMs (float setting)
{
    return std::max (setting, 1000 * (float) getControlRate() * getInverseSampleRate());
}

int VtoEffect::getBypassFade()
{
    constexpr float seconds = 0.02f;
    return (int) (getSampleRate() * seconds);
}

// The next control tick may come after the first sound.
void VtoEffect::programStateApplied()
{
    dispatchParameterChanges();
    VtoPlugin::programStateApplied();
}

void VtoEffect::parametersTaken()
{
    forEachActiveVoice (
        [] (VtoVoice& voice)
        {
            if (! voice.hasSounded())
                voice.takeNews();
        });
}

void VtoEffect::forgetSound()
{
    dispatchParameterChanges();
    forEachActiveVoice ([] (VtoVoice& voice) { voice.forgetSound(); });
    takeNews(); // which a group hands on to its members
}

void VtoEffect::takeNews()
{
    dispatchParameterChanges(); // what was set in this moment

    if (! processesWhenBypassed())
        forEachActiveVoice ([] (VtoVoice& voice) { voice.takeNews(); });
}

void VtoEffect::bypassChanged (bool complete)
{
    if (complete)
        forgetSound();
    else
        takeNews();
}

// The voice with a smoothed "Dry/Wet"

void VtoEffect::DryWetVoice::clearState()
{
    glide.setTime (static_cast<VtoEffect*> (plugin)->glideMs (smoothingMs), plugin->getSampleRate());
    glide.snap (paramValue (dryWet));
}

Smoother& VtoEffect::DryWetVoice::wet()
{
    if (glide.target != paramValue (dryWet))
        glide.setTarget (paramValue (dryWet));

    return glide;
}

// The voice that works on whole blocks

void VtoEffect::BlockVoice::setBlockLength (int frames)
{
    int length = 1;

    while (length <= frames / 2)
        length *= 2;

    if (length == blockLength)
        return;

    storage.assign (6 * (size_t) length, 0.0f);
    blockLength = length;
    fillPosition = 0;

    float* next = storage.data();

    for (auto* pair : { gathered, gatheredBefore, processed })
        for (int side = 0; side < 2; ++side, next += length)
            pair[side] = next;
}

void VtoEffect::BlockVoice::clearState()
{
    std::fill (storage.begin(), storage.end(), 0.0f);
    fillPosition = 0;
}

bool VtoEffect::BlockVoice::process (float** in, float** out, int offset, int frames)
{
    bool goesOn = true;

    for (int const end = offset + frames; offset < end && blockLength > 0;)
    {
        int const count = std::min (blockLength - fillPosition, end - offset);

        for (int side = 0; side < 2; ++side)
            std::copy_n (in[side] + offset, count, gathered[side] + fillPosition);

        writeOutput (in, out, offset, count);
        offset += count;
        fillPosition += count;

        if (fillPosition == blockLength)
        {
            goesOn = processBlock (gathered, processed, blockLength);
            std::swap (gathered, gatheredBefore);
            fillPosition = 0;
        }
    }
    return goesOn;
}

void VtoEffect::BlockVoice::writeOutput (float** in, float** out, int offset, int frames)
{
    float const* dry[] { in[0] + offset, in[1] + offset };
    float const* finished[] { processed[0] + fillPosition, processed[1] + fillPosition };
    float* mixed[] { out[0] + offset, out[1] + offset };

    for (int side = 0; side < 2 && delayDrySignal; ++side)
        dry[side] = gatheredBefore[side] + fillPosition;

    mixStereo (dry, finished, mixed, frames, wet());
}

} // namespace Vto
