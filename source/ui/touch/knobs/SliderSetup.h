#pragma once

#include "ui/touch/knobs/FaderLaws.h"

/** What every touch slider, knob and fader is built with. */
struct SliderSetup
{
    TouchSliderTypes::ScaleTypes scale = TouchSliderTypes::ScaleTypes::Linear;
    TouchSliderTypes::PolarityTypes polarity = TouchSliderTypes::PolarityTypes::Unipolar;
    bool showMinusSign = true;
    double minimum = 0, maximum = 1;
    double displayMinimum = 0, displayMaximum = 1; // the numbers that a linear scale shows at the two ends
};
