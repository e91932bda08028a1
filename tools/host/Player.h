/*
 * Runs a plug-in the way a host does: the constructor settles channels, sample rate and block
 * size, Play feeds it sound in blocks, and the destructor releases it. Between calls of Play the
 * caller may set parameters through operator[] and put events into midi. The player refers to the
 * plug-in, which must outlive it.
 */
#pragma once

#include "tools/host/Transport.h"

#include <juce_audio_processors/juce_audio_processors.h>

/** Plays sound through a plug-in and moves its parameters, as a host's track does. */
class Player
{
public:
    Player (juce::AudioProcessor& plugin, double sampleRate, int maxBlockSize, int numChannels = 2)
        : plugin (plugin), maxBlockSize (maxBlockSize)
    {
        const auto channels = juce::AudioChannelSet::canonicalChannelSet (numChannels);
        // A bus layout can change only while the plug-in is not prepared, so this comes before it.
        plugin.releaseResources();
        if (! plugin.setBusesLayout ({ { channels }, { channels } }))
            throw std::runtime_error ("The plug-in does not take " + std::to_string (numChannels) + " channels");

        plugin.setRateAndBufferSizeDetails (sampleRate, maxBlockSize);
        plugin.prepareToPlay (sampleRate, maxBlockSize);
        midi.ensureSize (1024);
    }

    Player (const Player&) = delete;
    ~Player() { plugin.releaseResources(); }

    juce::AudioProcessorParameter& operator[] (const juce::String& name) const
    {
        for (auto* parameter : plugin.getParameters())
            if (parameter->getName (100) == name)
                return *parameter;
        throw std::runtime_error ("The plug-in has no parameter \"" + name.toStdString() + "\"");
    }

    /** Processes a stretch of the sound in place. */
    void Play (juce::AudioBuffer<float>& sound, int start, int end)
    {
        while (start < end)
        {
            // With varied sizes and a maximum of 512, nextInt gives 0 to 511 and so 1 to 512
            // samples, never an empty block. The rest of the stretch is the upper bound.
            const auto size =
                std::min (end - start, variesBlockSize ? 1 + random.nextInt (maxBlockSize) : maxBlockSize);
            juce::AudioBuffer<float> block (sound.getArrayOfWritePointers(), sound.getNumChannels(), start, size);

            if (isBypassed)
                plugin.processBlockBypassed (block, midi);
            else
                plugin.processBlock (block, midi);

            // Without this the same events would play again in the next block.
            midi.clear();
            start += size;
            transport.Advance (size, plugin.getSampleRate());
        }
    }

    juce::MidiBuffer midi; // goes with the next block
    bool variesBlockSize = false, isBypassed = false;
    Transport transport; // for a plug-in that is given it as its play head

private:
    juce::AudioProcessor& plugin;
    const int maxBlockSize;
    juce::Random random { 1 };
};
