// The waves that oscillators show in the editor.
#pragma once

#include "engine/plugins/Curve.h"

#include <deque>

namespace Vto
{

/** The step from point to point of a phase whose cycle is 2 long. */
inline float phasePerPoint (std::vector<float> const& points, int numCycles)
{
    return 2 * (float) std::max (numCycles, 1) / (float) std::max<size_t> (points.size(), 1);
}

/** Fills the points with next(). Tracing twice lets feedback and filters settle. */
template <class F>
void trace (std::vector<float>& points, F next)
{
    for (float& point : points)
        point = next();
}

/** The second base of an oscillator that has several waves to show. An index outside shows the nearest. */
class DrawnWaves : public Ostrak::ISampleDataProviderInterface
{
public:
    DrawnWaves (VtoPlugin& owner, int count)
    {
        for (int index = 0; index < count; ++index)
            curves.emplace_back (owner, *this, index);
    }

    virtual void drawWave (int index, std::vector<float>& points, int numCycles) = 0;

    int getNumWaveforms() override { return (int) curves.size(); }
    std::string getWaveformName (int) override { return curves.front().getWaveformName (0); }

    Ostrak::SampleProvider* getWaveformProvider (int index, int numPoints, int numCycles) override
    {
        auto& curve = curves[(size_t) std::clamp (index, 0, (int) curves.size() - 1)];
        curve.changeCounter = changeCounter.load();
        return curve.getWaveformProvider (0, numPoints, numCycles);
    }

private:
    struct Curve : DrawnCurve
    {
        Curve (VtoPlugin& owner, DrawnWaves& waves, int index) : DrawnCurve (owner), waves (waves), index (index) {}
        void drawCurve (std::vector<float>& points, int numCycles) override
        {
            waves.drawWave (index, points, numCycles);
        }

        DrawnWaves& waves;
        int const index;
    };

    std::deque<Curve> curves;
};

} // namespace Vto
