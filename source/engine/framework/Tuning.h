// The frequency of each note.

#pragma once

#include "engine/framework/Json.h"

#include <array>
#include <cmath>
#include <string>
#include <vector>

namespace Ostrak
{
/** A scale that repeats at its period. Looking up is for any thread; loading and setting are not. */
class TuningScale
{
public:
    TuningScale() { reset(); }
    void reset();                                 // 12-tone equal temperament, note 69 at 440 Hz
    bool loadScalaFile (std::string const& path); // false changes nothing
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
    static constexpr int highestNote = 127;

    void rebuild();
    float computeFrequency (int note) const;
    float interpolate (float note) const;
    [[gnu::cold]] float extrapolate (float note) const; // from the last key up, and below the first

    std::string name, description;
    int baseNote;
    float baseFrequency;
    std::vector<double> tunings; // cents of degrees 1 to n above the base; the last is the period
    std::array<float, highestNote + 1> frequencies;
    double periodRatio;
};

// These two are inline, since a voice under vibrato asks them at every control tick.

inline float TuningScale::noteToFrequency (float note) const
{
    if (! (note >= 0 && note < highestNote))
        return extrapolate (note);

    auto const below = (int) note;
    float const low = frequencies[(size_t) below], high = frequencies[(size_t) below + 1];
    return low + (note - (float) below) * (high - low);
}

inline float TuningScale::getIntervalRatio (float interval) const
{
    float const low = frequencies[0], high = noteToFrequency (std::abs (interval));
    return interval < 0 ? low / high : high / low;
}

inline TuningScale const equalTemperament; // made when the library is loaded, not by the first voice that asks

/** One per process, never changed. */
inline TuningScale const& defaultTuningScale() { return equalTemperament; }
} // namespace Ostrak
