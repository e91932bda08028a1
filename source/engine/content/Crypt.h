// A permutation of the bytes, drawn from a key. It hides nothing from anyone, and the content is stored without it.

#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace Vto
{
class Crypt
{
public:
    explicit Crypt (std::string const& key); // its first four characters count
    virtual ~Crypt() = default;

    std::array<uint8_t, 256> permutation {}, inverse {};
};

/** The one of the process, with the engine's fixed texts. */
class GlobalCrypt : public Crypt
{
public:
    GlobalCrypt() : Crypt ("Vorto") {}
    std::string const& getString (int index) const { return strings.at ((size_t) index); }

private:
    std::array<std::string, 6> const strings { "/", ".json", "\")", "%d", "@VtInstrument", "TemplatePreset" };
};
} // namespace Vto
