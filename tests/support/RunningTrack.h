#pragma once

#include "support/Tones.h"
#include "tools/host/Player.h"

#include <thread>

/** A host's audio thread: plays a tone over and over, and moves a parameter before each block if asked to. */
class RunningTrack
{
public:
    RunningTrack (Player& player, juce::Array<juce::AudioProcessorParameter*> automated = {})
        : thread (
            [this, &player, automated]
            {
                const auto tone = MakeSine (2, 48000, 0.01, 400);
                auto block = tone;
                juce::Random random (1);

                while (! stop)
                {
                    if (! automated.isEmpty())
                        automated[random.nextInt (automated.size())]->setValueNotifyingHost (random.nextFloat());

                    block = tone;
                    player.Play (block, 0, block.getNumSamples());
                    peak = block.getMagnitude (0, block.getNumSamples());
                    juce::Thread::sleep (1);
                }
            })
    {
    }

    ~RunningTrack()
    {
        stop = true;
        thread.join();
    }

    std::atomic<float> peak { -1 }; // of the last block

private:
    std::atomic<bool> stop { false };
    std::thread thread;
};
