// A name that one plug-in publishes, such as an articulation, and that group filters elsewhere compare with their own.
#pragma once

#include <atomic>
#include <string>
#include <string_view>

namespace Vto
{

/** The second base of a type that publishes a layer group. */
class MidiLayerGroupSource
{
public:
    virtual ~MidiLayerGroupSource() = default;

    /** Empty until one is published. */
    std::string_view currentGroup() const
    {
        auto const* text = group.load();
        return text != nullptr ? *text : std::string_view();
    }

protected:
    /** Only points at the text, so that the audio thread copies nothing. The publisher keeps it as it is while it is
        published, or changes it and publishes anew within one RenderHold. */
    void publishGroup (std::string const& text) { group = &text; }
    void publishGroup (std::string&&) = delete;

private:
    std::atomic<std::string const*> group { nullptr };
};

} // namespace Vto
