#pragma once

// Test tones, and what a listener would say about them afterwards.

#include <juce_audio_basics/juce_audio_basics.h>

/** A sine of amplitude 0.5 whose pitch is given as a function of the time in seconds. */
template <class Pitch>
juce::AudioBuffer<float> MakeGlide (int numChannels, double sampleRate, double seconds, Pitch hertzAt)
{
    juce::AudioBuffer<float> sound (numChannels, int (sampleRate * seconds));
    double phase = 0;
    for (int i = 0; i < sound.getNumSamples(); ++i)
    {
        for (int channel = 0; channel < numChannels; ++channel)
            sound.setSample (channel, i, float (0.5 * std::sin (phase)));
        phase += juce::MathConstants<double>::twoPi * hertzAt (i / sampleRate) / sampleRate;
    }
    return sound;
}

inline juce::AudioBuffer<float> MakeSine (int numChannels, double sampleRate, double seconds, double hertz = 440)
{
    return MakeGlide (numChannels, sampleRate, seconds, [hertz] (double) { return hertz; });
}

/** The mean pitch of the last channel within 25 ms of that time, from its rising zero crossings; 0 without any. */
inline double MeasurePitch (const juce::AudioBuffer<float>& sound, double sampleRate, double seconds)
{
    const auto* samples = sound.getReadPointer (sound.getNumChannels() - 1);
    std::vector<double> crossings;
    for (auto i = int ((seconds - 0.025) * sampleRate); i < int ((seconds + 0.025) * sampleRate); ++i)
        if (samples[i] < 0 && samples[i + 1] >= 0)
            crossings.push_back (i + double (samples[i] / (samples[i] - samples[i + 1])));

    return crossings.size() < 2 ? 0
                                : sampleRate * double (crossings.size() - 1) / (crossings.back() - crossings.front());
}

inline float MeasurePeak (const juce::AudioBuffer<float>& sound, double sampleRate, double from, double to)
{
    return sound.getMagnitude (int (from * sampleRate), int (to * sampleRate) - int (from * sampleRate));
}

inline float MeasureDifference (const juce::AudioBuffer<float>& a, const juce::AudioBuffer<float>& b, int start,
                                int end)
{
    float largest = 0;
    for (int channel = 0; channel < a.getNumChannels(); ++channel)
        for (int i = start; i < end; ++i)
            if (const auto difference = std::abs (a.getSample (channel, i) - b.getSample (channel, i));
                ! (difference <= largest))
                largest = difference;
    return largest;
}
