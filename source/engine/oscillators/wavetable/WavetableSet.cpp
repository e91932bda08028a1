#include "engine/oscillators/wavetable/WavetableSet.h"

#include "engine/framework/Singletons.h"
#include "engine/sampler/SampleMemory.h"

namespace Vto
{
namespace
{
constexpr size_t numHarmonics = 1024;
constexpr int rootKeyOfWavetables = 24;

WavetableSet buildWavetableSet (float const* samples, WavetableFormat const& format)
{
    auto rows = std::make_shared<WavetableRows>();

    for (int i = 0; i < format.numRows; ++i)
    {
        auto row = std::make_unique<WavetableDefinition> ((size_t) format.rowLength, numHarmonics, nullptr);
        row->setTableOptions (format.tablesPerOctave, format.fixedTableSize, format.removeRipples, true);
        row->analyseWaveform (samples + i * format.rowLength, format.rowLength);
        row->setBandLimited (true, true);
        rows->push_back (std::move (row));
    }

    return rows;
}
} // namespace

WavetableSet WavetableDataRegistry::get (SampleMetaData* file, FileSystem const* files, WavetableFormat const& format)
{
    if (file == nullptr)
        return nullptr;

    auto& registry = *Ostrak::Executionner<WavetableDataRegistry>::require();
    std::lock_guard const guard (registry.mutex);

    if (auto live = registry.entries[file].lock())
        return live;
    if (file->channels != 1 || file->frames != format.numRows * format.rowLength)
        return nullptr;

    auto const data = InMemorySampleDataRegistry::get (file, files);
    if (data == nullptr)
        return nullptr;

    file->rootKey = rootKeyOfWavetables;
    file->modified = true;

    auto set = buildWavetableSet (data->getChannel (0), format);
    registry.entries[file] = set;
    return set;
}
} // namespace Vto
