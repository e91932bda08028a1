#pragma once

// Runs a module of the effect library as its adapter would.

#include "synthfx/Catalogue.h"
#include "synthfx/core/Laws.h"
#include "tools/support/Signals.h"

#include <stdexcept>

namespace Belvik::Qz4M::bench
{
inline constexpr float rate = 48000.0f;
inline constexpr int blockSize = 128;
inline constexpr int second = int (rate);

using Channel = signals::Signal;
using signals::constant, signals::correlation, signals::difference, signals::dot, signals::impulse,
    signals::loudestFrame, signals::noise, signals::peakOf, signals::rmsOf, signals::silence, signals::slice,
    signals::toDecibels;

struct Sound
{
    Sound (Channel mono) : left (mono), right (std::move (mono)) {}
    Sound (Channel leftChannel, Channel rightChannel) : left (std::move (leftChannel)), right (std::move (rightChannel))
    {
    }

    Channel left, right;
};

inline Channel sine (double hertz, int frames, float level = 1.0f)
{
    return signals::sine (hertz / rate, frames, level);
}
inline double levelAt (const Channel& samples, double hertz) { return signals::levelAt (samples, hertz / rate); }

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
        context.advance (frames);
        return flags;
    }

    /** In blocks. */
    Sound run (Sound sound)
    {
        for (int offset = 0, end = int (sound.left.size()); offset < end; offset += blockSize)
            process (sound, offset, std::min (blockSize, end - offset));

        return sound;
    }

    /** The settled answer of the left channel to a sine, in dB. */
    double responseAt (double hertz, float level = 0.1f)
    {
        return toDecibels (levelAt (slice (run (sine (hertz, second, level)).left, second / 2), hertz) / level);
    }

    HostContext context;
    const std::unique_ptr<qvDSP> module;
};
} // namespace Belvik::Qz4M::bench
