#include "engine/plugins/Curve.h"

#include "engine/framework/Shell.h"

namespace Vto
{
namespace
{
class CurvePoints : public Ostrak::SampleProvider
{
public:
    CurvePoints (DrawnCurve& curve, int numPoints, int numCycles, int preferredPeakMode)
        : curve (curve), points ((size_t) std::max (numPoints, 0)), numCycles (numCycles),
          preferredPeakMode (preferredPeakMode)
    {
        lastChangeCount = curve.changeCounter;
        CurvePoints::refresh();
    }

    size_t getNumPoints() override { return points.size(); }
    float getValue (size_t index) override { return points.empty() ? 0 : points[std::min (index, points.size() - 1)]; }
    int getPreferredPeakMode() override { return preferredPeakMode; }

    // A filter draws its impulse response, which decays into denormal numbers.
    void refresh() override
    {
        Ostrak::runWithoutDenormals ([this] { curve.drawCurve (points, numCycles); });
    }

private:
    DrawnCurve& curve;
    std::vector<float> points;
    int const numCycles, preferredPeakMode;
};
} // namespace

DrawnCurve::DrawnCurve (VtoPlugin& owner, int peakMode, int fixedNumPoints)
    : owner (owner), peakMode (peakMode), fixedNumPoints (fixedNumPoints)
{
}

Ostrak::SampleProvider* DrawnCurve::getWaveformProvider (int, int numPoints, int numCycles)
{
    return new CurvePoints (*this, fixedNumPoints > 0 ? fixedNumPoints : numPoints, numCycles, peakMode);
}

std::string DrawnCurve::getWaveformName (int) { return owner.getProgramName(); }

} // namespace Vto
