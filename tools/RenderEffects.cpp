// Renders the synth effects over a drum pattern and a few notes, to listen to and to look at.
//
//     render_effects <folder> [<module> [<slot id>=<value 0..1>...]]

#include "synthfx/ModuleBench.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <iostream>

using namespace Belvik::Qz4M;
using namespace bench;

namespace
{
constexpr int beat = second / 2, length = 6 * second; // two bars of sound, then room for the tail

/** Adds one beat of a function of the time in seconds. */
template <typename Voice>
void play (Sound& sound, int start, float pan, Voice&& voice)
{
    for (int i = 0; i < beat; ++i)
    {
        const Stereo x = float (voice (i / double (rate))) * balanceLaw (pan);
        sound.left[size_t (start + i)] += x[0];
        sound.right[size_t (start + i)] += x[1];
    }
}

Sound makeDrums()
{
    Sound sound (silence (length));
    const auto white = noise (beat + 1);
    const auto noiseAt = [&] (double t, size_t ahead = 0) { return white[size_t (t * rate + 0.5) + ahead]; };
    const auto kick = [] (double t)
    { return 0.7 * std::exp (-14.0 * t) * std::sin (2.0 * pi * (50.0 * t + 3.0 * (1.0 - std::exp (-40.0 * t)))); };
    const auto snare = [&] (double t)
    { return 0.3 * std::exp (-25.0 * t) * (noiseAt (t) + std::sin (2.0 * pi * 190.0 * t)); };
    const auto hat = [&] (double t) { return 0.08 * std::exp (-90.0 * t) * (noiseAt (t) - noiseAt (t, 1)); };

    for (int i = 0; i < 8; ++i)
    {
        i % 2 == 0 ? play (sound, i * beat, 0.5f, kick) : play (sound, i * beat, 0.45f, snare);
        play (sound, i * beat + beat / 2, 0.75f, hat);
    }

    return sound;
}

/** Sawtooth notes with a rest in the middle; the last one is 30 cents sharp. */
Sound makeNotes()
{
    Sound sound (silence (length));
    const std::pair<int, double> notes[] { { 0, 220.0 }, { 1, 261.63 }, { 2, 329.63 }, { 5, 440.0 }, { 6, 224.0 } };

    for (const auto& [onBeat, hertz] : notes)
    {
        play (sound, onBeat * beat, 0.5f,
              [frequency = hertz] (double t)
              {
                  double saw = 0.0;

                  for (int harmonic = 1; harmonic * frequency < 6000.0; ++harmonic)
                      saw += std::sin (2.0 * pi * harmonic * frequency * t) / harmonic;

                  return 0.2 * saw * std::min ({ 1.0, 100.0 * t, 50.0 * (0.5 - t) });
              });
    }

    return sound;
}

/** 32-bit float, so that what exceeds full scale stays visible. */
void writeWave (const std::filesystem::path& path, const Sound& sound)
{
    std::ofstream file (path, std::ios::binary);
    const auto put = [&] (auto... fields)
    { (file.write (reinterpret_cast<const char*> (&fields), sizeof (fields)), ...); };
    const auto dataBytes = uint32_t (8 * sound.left.size());
    const uint16_t floatFormat = 3, channels = 2, frameBytes = 8, bits = 32;

    file << "RIFF";
    put (36 + dataBytes);
    file << "WAVEfmt ";
    put (uint32_t (16), floatFormat, channels, uint32_t (second), uint32_t (second * frameBytes), frameBytes, bits);
    file << "data";
    put (dataBytes);

    for (size_t i = 0; i < sound.left.size(); ++i)
        put (sound.left[i], sound.right[i]);

    if (! file.flush())
        throw std::runtime_error ("Cannot write " + path.string());
}

void render (const std::filesystem::path& folder, const std::vector<std::string>& names, const Rig::Settings& settings)
{
    std::filesystem::create_directories (folder);

    for (const auto& [suffix, sound] : { std::pair { "-drums.wav", makeDrums() }, { "-notes.wav", makeNotes() } })
    {
        writeWave (folder / (std::string ("Dry") + suffix), sound);

        for (const auto& name : names)
            writeWave (folder / (name + suffix), Rig (name, settings).run (sound));
    }
}
} // namespace

int main (int argc, char** argv)
try
{
    if (argc < 2)
        throw std::invalid_argument ("Usage: render_effects <folder> [<module> [<slot id>=<value 0..1>...]]");

    std::vector<std::string> names;
    Rig::Settings settings;

    if (argc > 2)
        names.push_back (argv[2]);
    else
        for (const auto& entry : getCatalogue())
            names.push_back (entry.name);

    for (int i = 3; i < argc; ++i)
    {
        char* const equals = std::strchr (argv[i], '=');

        if (equals == nullptr)
            throw std::invalid_argument (std::string ("No value in ") + argv[i]);

        *equals = 0;
        settings.emplace_back (argv[i], std::stof (equals + 1));
    }

    render (argv[1], names, settings);
}
catch (const std::exception& error)
{
    std::cerr << error.what() << '\n';
    return 1;
}
