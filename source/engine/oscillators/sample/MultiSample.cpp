#include "engine/oscillators/sample/MultiSample.h"

#include "engine/sampler/AudioReaders.h"

namespace Vto
{
namespace
{
using Ostrak::getMemberOr;

bool loadAudio (Zone& zone, int64_t headLength)
{
    if (zone.metadata->getPlayedLoop() != nullptr || zone.metadata->frames <= 4 * headLength)
        return (zone.data = InMemorySampleDataRegistry::get (zone.metadata, zone.files)) != nullptr;

    auto const reader = SampleFile::createReader (zone.files, *zone.metadata);
    if (reader == nullptr)
        return false;

    zone.head.resize ((size_t) (2 * headLength));
    readInterleaved (*reader, 0, headLength, 2, zone.head.data());
    return true;
}

void addZone (MultiSample& map, FileInContent const& file, picojson::value const& json, int64_t headLength)
{
    constexpr float loudestDecibels = 96;

    Zone zone;
    zone.metadata = file.getMetaData();
    zone.files = file.getFiles();

    if (zone.metadata == nullptr || ! loadAudio (zone, headLength))
        return;

    zone.lowKey = getMemberOr (json, "lowKey", zone.lowKey);
    zone.highKey = getMemberOr (json, "highKey", zone.highKey);
    zone.lowVelocity = getMemberOr (json, "lowVelocity", zone.lowVelocity);
    zone.highVelocity = getMemberOr (json, "highVelocity", zone.highVelocity);
    zone.rootNote = (float) getMemberOr (json, "rootKey", zone.metadata->rootKey.load())
                    + (float) getMemberOr (json, "fineTune", zone.metadata->fineTune.load()) / 100;
    zone.gain = decibelsToRatio (std::min (getMemberOr (json, "gain", 0.0f), loudestDecibels));
    map.zones.push_back (std::move (zone));
}
} // namespace

std::unique_ptr<MultiSample> MultiSample::load (VtoPlugin const& plugin, std::string const& path, int64_t headLength)
{
    auto const file = findInContent (plugin, path);
    auto map = std::make_unique<MultiSample>();

    if (! hasExtension (file.path, ".vtom"))
    {
        addZone (*map, file, {}, headLength);
        return map->zones.empty() ? nullptr : std::move (map);
    }

    picojson::value json;
    Ostrak::parseJson (json, file.getFiles()->loadToString (file.path));
    auto const& zones = Ostrak::getMember (json, "zones");

    for (auto const& zone : Ostrak::getElements (zones))
        addZone (*map, findInContent (plugin, getMemberOr<std::string> (zone, "sample", {})), zone, headLength);

    return zones.is<picojson::array>() ? std::move (map) : nullptr;
}
} // namespace Vto
