// The product's names, codes and addresses.
#pragma once

#include <juce_audio_processors/juce_audio_processors.h>

// Four characters as a number, the first in the most significant byte.
constexpr int FourCharacterCode (const char (&code)[5])
{
    return code[0] << 24 | code[1] << 16 | code[2] << 8 | code[3];
}

namespace Product
{
inline constexpr auto name = "Spindra II";
inline constexpr auto manufacturer = "Vintrel Sound Design";
inline constexpr auto makerFolderName = "Corvane";
inline constexpr auto version = "1.0.0.27";
inline constexpr auto engineFormatName = "Vorto";
inline constexpr char pluginCodeText[] = "VNSP";
inline constexpr auto pluginCode = FourCharacterCode (pluginCodeText);
inline constexpr auto manufacturerCode = FourCharacterCode ("Vntl");
inline constexpr auto contentArchive = "data.vtoz";

// Set by the build, and empty unless it is told otherwise.
inline constexpr auto analyticsAddress = SPINDRA_ANALYTICS_URL;
inline constexpr auto analyticsKey = SPINDRA_ANALYTICS_KEY;
inline constexpr auto updateFeedAddress = SPINDRA_UPDATE_URL;
inline constexpr auto guidesAddress = SPINDRA_GUIDES_URL;
inline constexpr auto contentSku = SPINDRA_CONTENT_SKU;
} // namespace Product

inline juce::PluginDescription GetProductDescription()
{
    juce::PluginDescription description;
    description.name = description.descriptiveName = Product::name;
    description.pluginFormatName = Product::engineFormatName;
    description.category = "Effect";
    description.manufacturerName = Product::manufacturer;
    description.version = Product::version;
    description.uniqueId = description.deprecatedUid = Product::pluginCode;
    description.isInstrument = false;
    description.numInputChannels = description.numOutputChannels = 2;
    return description;
}

// Descriptions from older files carry only the deprecated id.
inline int GetUniqueId (const juce::PluginDescription& description)
{
    return description.uniqueId != 0 ? description.uniqueId : description.deprecatedUid;
}
