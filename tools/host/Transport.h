#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

/** A host's place in a song of one time signature. */
struct Transport : juce::AudioPlayHead
{
    void Advance (int numFrames, double sampleRate)
    {
        if (! playing)
            return;

        frame += numFrames;
        quarters += numFrames / sampleRate * tempo / 60;
    }

    void ReturnToStart() { frame = 0, quarters = 0; }

    juce::Optional<PositionInfo> getPosition() const override
    {
        const auto bar = 4.0 * signature.numerator / signature.denominator;

        PositionInfo position;
        position.setIsPlaying (playing);
        position.setTimeInSamples (frame);

        if (! knowsSong)
            return position;

        position.setBpm (tempo);
        position.setTimeSignature (signature);
        position.setPpqPosition (quarters);
        position.setPpqPositionOfLastBarStart (bar * std::floor (quarters / bar));
        return position;
    }

    bool playing = false;
    bool knowsSong = true; // a wave editor does not
    juce::int64 frame = 0;
    double tempo = 120, quarters = 0;
    TimeSignature signature;
};
