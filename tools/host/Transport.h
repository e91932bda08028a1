#pragma once

#include <juce_audio_basics/juce_audio_basics.h>

/** A host's place in a song of one time signature. */
struct Transport : juce::AudioPlayHead
{
    void Advance (double seconds)
    {
        if (playing)
            quarters += seconds * tempo / 60;
    }

    juce::Optional<PositionInfo> getPosition() const override
    {
        const auto bar = 4.0 * signature.numerator / signature.denominator;

        PositionInfo position;
        position.setIsPlaying (playing);
        position.setTimeInSamples (0); // JUCE's host wants one, and nothing here reads it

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
    double tempo = 120, quarters = 0;
    TimeSignature signature;
};
