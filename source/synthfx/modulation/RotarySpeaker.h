#pragma once

#include "synthfx/core/StereoEffect.h"
#include "synthfx/dsp/Followers.h"
#include "synthfx/dsp/Ring.h"
#include "synthfx/dsp/Spectral.h"
#include "synthfx/dsp/TwoPole.h"
#include "synthfx/modulation/Sweep.h"

namespace Belvik::Qz4M
{
/** A cabinet with a turning horn and a turning drum, heard through two microphones. */
class RotarySpeaker final : public StereoEffect
{
public:
    RotarySpeaker (qvDSP_Parent*, HostContext*);

private:
    enum Slot
    {
        speedSlot,
        slowSlot,
        fastSlot,
        crossoverSlot,
        balanceSlot,
        driveSlot,
        widthSlot,
        mixSlot,
        modelSlot,
        chorusSlot,
        crosstalkSlot,
        directSlot
    };

    /** Counts in turns and control ticks. */
    struct Rotor
    {
        float position = 0.0f, speed = 0.0f, wantedSpeed = 0.0f, acceleration = 0.0f;

        float turn()
        {
            speed += clip (wantedSpeed - speed, acceleration);
            return position = fraction (position + speed);
        }
    };

    void reset() override;
    void apply (int slot, float v) override;
    void render (Block) override;
    void settle() override { balance = valueOf (balanceSlot); }
    void rest (int frames) override;

    void updateSpeeds();
    void startAndPark (int frames);
    void turnRotors();
    float overdrive (float x);
    float voiceCabinet (float x);
    float voiceHorn (float x);
    Stereo pickUp (float hornSample, float drumSample);

    Rotor horn, drum;
    ControlClock clock;
    Ring<float> line;
    GlidingTap microphones[2];
    StereoRamp hornGain;
    OnePole<Stereo> drumGain;
    Stereo wantedDrumGain {};
    OnePole<float> driveFilter, bassLift, hornInput;
    TwoPole<float> cabinet, crossover, hornResonance;
    LatticeFilter lattice;
    Glide mix, driveGain, driveMix, narrowing;
    float cabinetTuning = 0.0f, crossoverTuning = 0.0f, hornDamping = 0.0f;
    float balance = 0.0f, crosstalk = 0.0f, direct = 0.0f;
    int startingBlocks = 0;
    bool isModelB = false;
};
} // namespace Belvik::Qz4M
