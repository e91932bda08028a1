// The frequency of each note.

#pragma once

#include "engine/framework/Json.h"

#include <array>
#include <string>
#include <vector>

namespace Ostrak
{
/** A scale that repeats at its period. Looking up is for any thread; loading and setting are not. */
class TuningScale
{
public:
    TuningScale() { reset(); }
    void reset();                                                   // 12-tone equal temperament, note 69 at 440 Hz
    bool loadScalaFile (std::string const& path, int reserved = 0); // false changes nothing
    void setBaseNote (int note);
    void setBaseFrequency (float hz);

    // Any finite value has an answer: beyond the 128 keys the scale goes on by whole periods.
    float noteToFrequency (float note) const;
    float getNoteFrequency (int note) const;
    float frequencyToNote (float hz) const; // -512 for next to no frequency
    float getIntervalRatio (float interval) const;

    void getState (picojson::value& out) const;
    bool setState (picojson::value const& in);

private:
    void rebuild();
    float computeFrequency (int note) const;
    float interpolate (float note) const;

    std::string name, description;
    int baseNote;
    float baseFrequency;
    std::vector<double> tunings; // cents of degrees 1 to n above the base; the last is the period
    std::array<float, 128> frequencies;
    double periodRatio;
};

TuningScale const& defaultTuningScale(); // one per process, never changed
} // namespace Ostrak
