// The second base of a type that shows one curve in the editor.
#pragma once

#include "engine/framework/Displays.h"
#include "engine/plugins/Plugin.h"

namespace Vto
{

/** The curve is drawn anew after a `drawn` parameter was set, and after a program. */
class DrawnCurve : public Ostrak::ISampleDataProviderInterface
{
public:
    /** Peak mode 0 suits curves that stay above zero, 2 waves. Without a fixed number of points the viewer chooses. */
    explicit DrawnCurve (VtoPlugin& owner, int peakMode = 2, int fixedNumPoints = 0);

    /** Fills all points from the plug-in's parameters, never from a voice. */
    virtual void drawCurve (std::vector<float>& points, int numCycles) = 0;

    Ostrak::SampleProvider* getWaveformProvider (int index, int numPoints, int numCycles) override;
    std::string getWaveformName (int index) override; // the program's name

protected:
    VtoPlugin& owner;
    int peakMode, fixedNumPoints;
};

} // namespace Vto
