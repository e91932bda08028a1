#pragma once

namespace Vto
{

/** What a note's envelope and fades make of each frame of the piece. The note itself applies them behind the last of
   its effects, so whatever taps its sound before that asks for them. */
class NoteGains
{
public:
    /** Those of the note being rendered, from a frame of the piece on; null outside notes. */
    static float const* from (int frame) { return present != nullptr ? present->getForTap() + frame : nullptr; }

protected:
    virtual float const* getForTap() = 0;

    inline static thread_local NoteGains* present = nullptr;
};

} // namespace Vto
