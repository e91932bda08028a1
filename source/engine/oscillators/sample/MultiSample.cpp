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

std::string samplePathOf (picojson::value const& zone) { return getMemberOr<std::string> (zone, "sample", {}); }

/** The "zones" of a map; null when there is no such list. */
picojson::value readZones (FileInContent const& file)
{
    picojson::value json;
    Ostrak::parseJson (json, file.getFiles()->loadToString (file.path));
    auto const& zones = Ostrak::getMember (json, "zones");
    return zones.is<picojson::array>() ? zones : picojson::value();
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

    auto const zones = readZones (file);

    for (auto const& zone : Ostrak::getElements (zones))
        addZone (*map, findInContent (plugin, samplePathOf (zone)), zone, headLength);

    return zones.is<picojson::null>() ? nullptr : std::move (map);
}

std::string MultiSample::findProblem (VtoPlugin& plugin, std::string const& path)
{
    if (auto problem = findSampleProblem (plugin, path, R"(".wav", ".flac", ".vtos" and ".vtom")");
        ! problem.empty() || ! hasExtension (path, ".vtom"))
        return problem;

    auto const zones = readZones (findInContent (plugin, path));

    if (zones.is<picojson::null>())
        return "\"" + path + "\" has to be a JSON object with a list of \"zones\"";

    for (auto const& zone : Ostrak::getElements (zones))
        if (auto const problem = findSampleProblem (plugin, samplePathOf (zone), R"(".wav", ".flac" and ".vtos")");
            ! problem.empty())
            return "in \"" + path + "\", " + problem;

    return {};
}
} // namespace Vto
