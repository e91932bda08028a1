#include "wrapper/StateBlock.h"

namespace
{
constexpr std::string_view blockTag = "ULMS", nameTag = "PRESETNAME";
constexpr size_t integerSize = 4;
constexpr size_t headerSize = blockTag.size() + integerSize;
constexpr juce::uint32 editedBit = 0x80000000;

bool EndsWith (std::string_view bytes, std::string_view end)
{
    return bytes.size() >= end.size() && bytes.substr (bytes.size() - end.size()) == end;
}
} // namespace

juce::Result StateBlock::Read (std::string_view bytes)
{
    if (bytes.size() <= headerSize) // even a state without a patch has its name behind the header
        return juce::Result::fail ("it is cut short");

    if (bytes.substr (0, blockTag.size()) != blockTag)
        return juce::Result::fail ("it belongs to another product");

    const auto index = juce::ByteOrder::littleEndianInt (bytes.data() + blockTag.size());
    presetIndex = static_cast<int> (index & ~editedBit);
    isEdited = (index & editedBit) != 0;
    chunk = bytes.substr (headerSize);
    presetName = {};

    if (! EndsWith (chunk, nameTag))
        return juce::Result::ok();

    chunk.remove_suffix (nameTag.size());

    if (chunk.size() < integerSize)
        return juce::Result::fail ("its preset name has no length");

    chunk.remove_suffix (integerSize);
    const size_t nameLength = juce::ByteOrder::littleEndianInt (chunk.data() + chunk.size());

    if (nameLength > chunk.size())
        return juce::Result::fail ("its preset name is longer than the whole state");

    chunk.remove_suffix (nameLength);
    presetName = juce::String::createStringFromData (chunk.data() + chunk.size(), static_cast<int> (nameLength));
    return juce::Result::ok();
}

juce::MemoryBlock StateBlock::Write() const
{
    juce::MemoryOutputStream out;
    out.write (blockTag.data(), blockTag.size());
    out.writeInt (static_cast<int> (static_cast<juce::uint32> (presetIndex) | (isEdited ? editedBit : 0)));

    if (! chunk.empty())
        out.write (chunk.data(), chunk.size());

    out << presetName;
    out.writeInt (static_cast<int> (presetName.getNumBytesAsUTF8()));
    out.write (nameTag.data(), nameTag.size());
    return out.getMemoryBlock();
}
