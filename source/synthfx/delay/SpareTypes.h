#pragma once

// Parameter types that complete the library's family; none of its present modules shows them.

#include "synthfx/core/TimeTypes.h"

namespace Belvik::Qz4M
{
struct ParameterInfo_SM_DelayTime : qvParameterTypeMilliseconds
{
    ParameterInfo_SM_DelayTime() : qvParameterTypeMilliseconds ("%.1f", 1.0f, 4000.0f) {}
};

/** Counts in mHz, and shows Hz from 1 Hz on. */
struct qvParameterTypeSMLFORate : qvParameterTypeExp
{
    qvParameterTypeSMLFORate() : qvParameterTypeExp ("mHz", "%.0f", 10.0f, 5000.0f) {}

    void valueToText (Text& out, float v) const override
    {
        showsHertz (v) ? printText (out, "%.2f", 0.001f * toDisplayValue (v))
                       : qvParameterTypeExp::valueToText (out, v);
    }

    void getUnitText (Text& out, float v) const override { writeText (out, showsHertz (v) ? "Hz" : unit); }

private:
    bool showsHertz (float v) const { return toDisplayValue (v) >= 1000.0f; }
};

/** A limiter's threshold, with "Off" at the top. */
struct qvParameterTypeLimThresh : qvParameterTypeFloat
{
    qvParameterTypeLimThresh() : qvParameterTypeFloat ("%.1f", "dB", -12.0f, 12.0f) {}

    float toDisplayValue (float v) const override
    {
        return v < off ? qvParameterTypeFloat::toDisplayValue (v / off) : 100.0f;
    }
    void valueToText (Text& out, float v) const override
    {
        v < off ? qvParameterTypeFloat::valueToText (out, v) : writeText (out, "Off");
    }
    void getUnitText (Text& out, float v) const override { writeText (out, v < off ? unit : ""); }

private:
    float fromDisplayValue (float x) const override { return off * qvParameterTypeFloat::fromDisplayValue (x); }

    static constexpr float off = 0.99f;
};

using qvParameterTypeSMQ = qvParameterTypeQ;

namespace SurroundReverb
{
using qvParameterTypeDecayTime = qvParameterTypeReverbDecay;
}

namespace ProDelay
{
using ParameterInfo_PD_DelayTime = ParameterInfo_SM_DelayTime;
using qvParameterTypeLFORate = qvParameterTypeSMLFORate;
} // namespace ProDelay
} // namespace Belvik::Qz4M
