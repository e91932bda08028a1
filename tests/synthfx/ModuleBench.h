/*
 * Builds one effect module by name, feeds it synthetic stereo sounds in place and measures what
 * comes back. The free functions make and compare mono channels at one fixed sample rate, while
 * Rig holds a module together with the host context it is prepared with. Settings given to the
 * constructor are applied before the module is prepared; later ones reach a module that is already
 * prepared. Nothing is reset between runs on the same rig, so a test that needs a fresh start
 * makes a new one.
 */
#pragma once

// Runs a module of the effect library as its adapter would; sounds to feed it and measures to take.

#include "synthfx/Catalogue.h"
#include "synthfx/core/Laws.h"

#include <complex>
#include <numeric>
#include <random>
#include <stdexcept>

namespace Belvik::Qz4M::bench
{
inline constexpr float rate = 48000.0f;
inline constexpr int blockSize = 128;
inline constexpr int second = int (rate);

using Channel = std::vector<float>;

struct Sound
{
    // Not explicit, so a test can hand a single channel to run() and have it on both sides. Left
    // is declared before right and therefore copies the samples before they are moved away.
    Sound (Channel mono) : left (mono), right (std::move (mono)) {}
    Sound (Channel leftChannel, Channel rightChannel) : left (std::move (leftChannel)), right (std::move (rightChannel))
    {
    }

    Channel left, right;
};

inline Channel silence (int frames) { return Channel (size_t (frames)); }
inline Channel constant (float level, int frames) { return Channel (size_t (frames), level); }

inline Channel impulse (int frames, int at = 0, float level = 1.0f)
{
    auto samples = silence (frames);
    samples.at (size_t (at)) = level;
    return samples;
}

inline Channel sine (double hertz, int frames, float level = 1.0f)
{
    auto samples = silence (frames);

    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = level * float (std::sin (2.0 * pi * hertz * double (i) / rate));

    return samples;
}

inline Channel noise (int frames, float level = 1.0f, unsigned seed = 1)
{
    // A new generator for each call makes equal arguments give equal noise, which lets tests
    // compare two runs sample by sample.
    std::mt19937 random (seed);
    auto samples = silence (frames);
    std::generate (samples.begin(), samples.end(),
                   [&] { return std::uniform_real_distribution (-level, level) (random); });
    return samples;
}

/** Frames [from, to). */
inline Channel slice (const Channel& samples, int from, int to = -1)
{
    return { samples.begin() + from, to < 0 ? samples.end() : samples.begin() + to };
}

inline int loudestFrame (const Channel& samples)
{
    const auto isQuieter = [] (float a, float b) { return std::abs (a) < std::abs (b); };
    return int (std::max_element (samples.begin(), samples.end(), isQuieter) - samples.begin());
}

inline float peakOf (const Channel& samples) { return std::abs (samples[size_t (loudestFrame (samples))]); }

inline Channel difference (Channel a, const Channel& b)
{
    // Runs over the length of a, so b must be at least as long.
    std::transform (a.begin(), a.end(), b.begin(), a.begin(), std::minus {});
    return a;
}

inline double dot (const Channel& a, const Channel& b)
{
    return std::inner_product (a.begin(), a.end(), b.begin(), 0.0);
}
inline double rmsOf (const Channel& samples) { return std::sqrt (dot (samples, samples) / double (samples.size())); }
inline double correlation (const Channel& a, const Channel& b)
{
    return dot (a, b) / std::sqrt (dot (a, a) * dot (b, b));
}
inline double toDecibels (double gain) { return 20.0 * std::log10 (gain); }

/** Amplitude of one frequency, through a Hann window. */
inline double levelAt (const Channel& samples, double hertz)
{
    std::complex<double> total;
    const auto count = double (samples.size());

    for (size_t i = 0; i < samples.size(); ++i)
        total += samples[i] * (1.0 - std::cos (2.0 * pi * double (i) / count))
                 * std::polar (1.0, 2.0 * pi * hertz * double (i) / rate);

    // One minus the cosine is twice the Hann window and averages one. A sine of amplitude 0.5 thus
    // sums to about 0.25 per frame, and the doubling here gives 0.5 back.
    return 2.0 * std::abs (total) / count;
}

/** A module at 120 BPM, prepared after its settings are made. Slots are named by their ids. */
class Rig
{
public:
    using Settings = std::vector<std::pair<const char*, float>>;

    explicit Rig (std::string_view name, const Settings& settings = {}, double tempo = 120.0)
        : module (createModule (name, nullptr, nullptr))
    {
        if (module == nullptr)
            throw std::invalid_argument ("No module " + std::string (name));

        context.blockSize = blockSize;
        context.setSampleRate (rate);
        context.setTempo (tempo);

        for (const auto& [id, value] : settings)
            set (id, value);

        module->prepare (&context);
    }

    Rig (const Rig&) = delete;

    // A misspelt id throws and fails the test, where a negative slot would be passed on to the
    // module.
    int64_t slot (const char* id) const
    {
        const auto found = module->findParameter (id, 0);
        return found >= 0 ? found : throw std::invalid_argument ("No slot " + std::string (id));
    }

    void set (const char* id, float value) { module->setParameter (slot (id), value); }

    /** Sets a slot as a user who types would: "1/4", "250", "Cross". */
    void type (const char* id, const char* text)
    {
        set (id, module->getDescriptor (slot (id))->type->textToValue (text, 0.0f));
    }

    std::string text (const char* id) const
    {
        Text out;
        module->getDescriptor (slot (id))->type->valueToDisplayText (out, module->getParameter (slot (id)));
        return out;
    }

    void setTempo (double bpm)
    {
        if (context.setTempo (bpm))
            module->contextChanged (tempoChangedFlag);
    }

    /** One call, in place; answers the flags. */
    uint64_t process (Sound& sound, int offset, int frames, uint64_t flags = 0)
    {
        float* const channels[] { sound.left.data(), sound.right.data() };
        module->process (channels, channels, frames, &flags, offset);
        // Moves on only after the call, so the module sees the position of the first frame it is
        // given.
        context.advance (frames);
        return flags;
    }

    /** In blocks, each followed by `idle`. */
    Sound run (Sound sound)
    {
        // The last block may be shorter: 300 frames go as 128, 128 and 44.
        for (int offset = 0, end = int (sound.left.size()); offset < end; offset += blockSize)
        {
            process (sound, offset, std::min (blockSize, end - offset));
            module->idle();
        }

        return sound;
    }

    /** The settled answer of the left channel to a sine, in dB. */
    double responseAt (double hertz, float level = 0.1f)
    {
        // The first half second is left out as settling time, and dividing by the input level
        // makes 0 dB mean unchanged.
        return toDecibels (levelAt (slice (run (sine (hertz, second, level)).left, second / 2), hertz) / level);
    }

    // Declared before the module, and so destroyed after it, because prepare() was handed its
    // address.
    HostContext context;
    const std::unique_ptr<qvDSP> module;
};
} // namespace Belvik::Qz4M::bench
