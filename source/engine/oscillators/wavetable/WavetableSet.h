// The rows of a wavetable file as band-limited tables, built once and shared by all oscillators of the process.
#pragma once

#include "engine/oscillators/wavetable/WavetableDefinition.h"
#include "engine/sampler/SampleFiles.h"

namespace Vto
{
using WavetableRows = std::vector<std::unique_ptr<WavetableDefinition>>;
using WavetableSet = std::shared_ptr<WavetableRows const>; // at least one row, all built

/** A file says nothing of its rows: it is one channel of exactly numRows times rowLength frames. */
struct WavetableFormat
{
    int numRows, rowLength, tablesPerOctave;
    bool fixedTableSize, removeRipples;
};

class WavetableDataRegistry
{
public:
    /** The set that someone already plays, in whatever format it was built; else a new one, which takes a good part
        of a second. Null when the file does not fit the format. */
    static WavetableSet get (SampleMetaData* file, FileSystem const* files, WavetableFormat const& format);

private:
    std::mutex mutex;
    std::map<SampleMetaData const*, std::weak_ptr<WavetableRows const>> entries;
};
} // namespace Vto
