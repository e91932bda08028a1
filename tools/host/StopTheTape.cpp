// stop_the_tape <bundle> <output.wav> [input]
//
// Loads the plug-in as a host does and plays a sound file through it, or a tone. After a third the tape stops,
// after two thirds it starts again. A plug-in with another patch gets a note for that time.

#include "tools/host/Player.h"
#include "tools/host/Vst3Host.h"

#include <juce_audio_formats/juce_audio_formats.h>

#include <iostream>

namespace
{
struct Sound
{
    juce::AudioBuffer<float> samples;
    double sampleRate;
};

[[noreturn]] void Fail (const juce::File& file, const char* what)
{
    throw std::runtime_error (file.getFullPathName().toStdString() + ": " + what);
}

Sound MakeTone()
{
    constexpr int rate = 48000, seconds = 4, fadeLength = 480;
    Sound tone { { 2, seconds * rate }, rate };
    const auto length = tone.samples.getNumSamples();

    for (int channel = 0; channel < 2; ++channel)
        for (int i = 0; i < length; ++i)
            tone.samples.setSample (channel, i,
                                    float (0.25 * std::sin (juce::MathConstants<double>::twoPi * 440 * i / rate)));

    // At 48000 Hz the fade of 480 samples lasts 10 ms, so the tone does not end in a click.
    tone.samples.applyGainRamp (length - fadeLength, fadeLength, 1, 0);
    return tone;
}

/** Why no format reads the file. */
const char* GetComplaint (const juce::File& file)
{
    // Zeroed, so that a file of fewer than four bytes matches none of the marks below.
    char start[4] {};
    juce::FileInputStream (file).read (start, sizeof start);

    // Read asks for a complaint after no format took the file, so a known mark means a damaged
    // file or an unsupported variant.
    for (const auto* known : { "RIFF", "FORM", "fLaC" })
        if (std::equal (start, start + sizeof start, known))
            return "broken, or of a kind that is not read here: save it with 16, 24 or 32 bits, uncompressed";

    return file.existsAsFile() ? "not a WAV, AIFF or FLAC file" : "no such file";
}

Sound Read (const juce::File& file)
{
    juce::AudioFormatManager formats;
    formats.registerBasicFormats();

    const std::unique_ptr<juce::AudioFormatReader> reader (formats.createReaderFor (file));
    if (reader == nullptr)
        Fail (file, GetComplaint (file));
    // Fail does not return, so reader is not null from here on.
    if (reader->numChannels > 2)
        Fail (file, "more than two channels");
    if (reader->sampleRate < 44100)
        Fail (file, "the plug-in needs a sample rate of 44100 Hz or more");
    // The buffer counts samples in int. This check is what lets the cast below keep the length
    // whole.
    if (reader->lengthInSamples < 1 || reader->lengthInSamples > std::numeric_limits<int>::max())
        Fail (file, reader->lengthInSamples < 1 ? "holds no sound" : "too long");

    Sound sound { { int (reader->numChannels), int (reader->lengthInSamples) }, reader->sampleRate };
    reader->read (&sound.samples, 0, sound.samples.getNumSamples(), 0, true, true);
    return sound;
}

void Write (const Sound& sound, const juce::File& file)
{
    // The sound goes to a temporary file first, so a failed write leaves an existing target as it
    // was.
    const juce::TemporaryFile beside (file);
    auto stream = beside.getFile().createOutputStream();
    if (stream == nullptr)
        Fail (file, "cannot be written");

    std::unique_ptr<juce::AudioFormatWriter> writer (juce::WavAudioFormat().createWriterFor (
        stream.release(), sound.sampleRate, unsigned (sound.samples.getNumChannels()), 24, {}, 0));
    const auto written =
        writer != nullptr && writer->writeFromAudioSampleBuffer (sound.samples, 0, sound.samples.getNumSamples());
    // Destroying the writer completes the WAV header and closes the file, which has to happen
    // before the file is moved into place.
    writer.reset();

    if (! written || ! beside.overwriteTargetFileWithTemporary())
        Fail (file, "cannot be written");
}

void StopTheTape (const juce::File& bundle, Sound& sound)
{
    // Declared before the player, which refers to it and releases its resources in the destructor.
    const auto plugin = LoadVst3 (bundle);
    plugin->setNonRealtime (true);
    Player player (*plugin, sound.sampleRate, 512, sound.samples.getNumChannels());

    // The division rounds down and the last stretch takes the rest. For the tone, 192000 / 3 =
    // 64000, so the tape stops at 1.33 s and starts again at 2.67 s.
    const auto length = sound.samples.getNumSamples(), third = length / 3;
    const auto& parameters = plugin->getParameters();
    // Decides how press works: a plug-in with this parameter must also have "Active", or
    // operator[] throws.
    const auto isTape = std::any_of (parameters.begin(), parameters.end(),
                                     [] (const auto* parameter) { return parameter->getName (100) == "Stop Time"; });
    // Takes effect with the first sample of the next stretch, as the note is put at 0 in the block
    // that Play processes next.
    const auto press = [&] (bool down)
    {
        if (isTape)
            player["Active"].setValue (down ? 1 : 0);
        else
            player.midi.addEvent (
                down ? juce::MidiMessage::noteOn (1, 57, juce::uint8 (100)) : juce::MidiMessage::noteOff (1, 57), 0);
    };

    player.Play (sound.samples, 0, third);
    press (true);
    player.Play (sound.samples, third, 2 * third);
    press (false);
    player.Play (sound.samples, 2 * third, length);

    if (isTape)
        std::cout << plugin->getName() << ": the tape stops at " << juce::String (third / sound.sampleRate, 2)
                  << " s within " << player["Stop Time"].getCurrentValueAsText() << " and starts again at "
                  << juce::String (2 * third / sound.sampleRate, 2) << " s.\n";
}
} // namespace

int main (int argc, char** argv)
{
    if (argc != 3 && argc != 4)
    {
        std::cerr << "usage: stop_the_tape <bundle> <output.wav> [input]\n";
        return 2;
    }

    // JUCE's message thread has to exist before a plug-in is loaded and until it is gone, hence
    // outside the try block.
    const juce::ScopedJuceInitialiser_GUI messageThread;
    const auto argument = [argv] (int index)
    { return juce::File::getCurrentWorkingDirectory().getChildFile (juce::String::fromUTF8 (argv[index])); };

    try
    {
        // Checked before any work. Both paths are resolved first, so a relative and an absolute
        // name of one file compare equal.
        if (argc == 4 && argument (2) == argument (3))
            Fail (argument (2), "the output would replace the input");

        auto sound = argc == 4 ? Read (argument (3)) : MakeTone();
        StopTheTape (argument (1), sound);
        Write (sound, argument (2));
    }
    catch (const std::exception& error)
    {
        std::cerr << error.what() << "\n";
        // 1 tells a failed run from a wrong call, which returns 2.
        return 1;
    }
}
