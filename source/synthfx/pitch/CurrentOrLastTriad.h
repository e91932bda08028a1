#pragma once

#include <array>
#include <bitset>
#include <cstdint>

namespace Belvik::Qz4M
{
/** The keys that are down. */
class HeldNotes
{
public:
    virtual ~HeldNotes() = default;

    virtual void noteOn (int note) { held[size_t (note & 0x7F)] = true; }
    virtual void noteOff (int note) { held[size_t (note & 0x7F)] = false; }
    virtual void allNotesOff() { held.reset(); }

protected:
    std::bitset<128> held;
};

/** Names the chord that is held, and keeps the name while the notes form none. Pitch classes count from A. */
class CurrentOrLastTriad final : public HeldNotes
{
public:
    enum class Type
    {
        none,
        single,
        fifth,
        majorThird,
        minorThird,
        majorTriad,
        minorTriad,
        suspendedFourth,
        minorSeventh,
        dominantSeventh,
        majorSeventh
    };

    using Name = char[16];

    void noteOn (int note) override;
    void noteOff (int note) override;
    void allNotesOff() override;

    /** Answers 3 times the root, plus 0 for major, 1 for minor and 2 for a suspended fourth. */
    int getName (Name* text) const;

private:
    using Classes = std::bitset<12>;

    struct Chord
    {
        Type type = Type::none;
        int root = 0;
    };

    static Chord classify (Classes);
    void analyse();
    void decide (Chord found, Classes present);
    int getKind (Chord) const;

    Chord chord;
    int nameIndex = 0;
    std::array<float, 12> recency {}; ///< 1 while a class sounds, fading with every event after
    Classes accepted;
};
} // namespace Belvik::Qz4M
