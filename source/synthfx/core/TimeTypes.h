#pragma once

// Parameter types for times and note lengths that several families of effects share.

#include "synthfx/core/ParameterTypes.h"

namespace Belvik::Qz4M
{
/** A squared range in ms that turns to seconds at 1000. */
class qvParameterTypeMilliseconds : public qvParameterTypeSquared
{
public:
    /** A ping-pong delay stores its round trip and shows the distance of two echoes: a share of 0.5. */
    qvParameterTypeMilliseconds (const char* printFormat, float minimum, float maximum, float share = 1.0f);

    void valueToText (Text& out, float v) const override;
    void getUnitText (Text& out, float v) const override;
    /** Reads a time as it is shown; a bare number is in ms. */
    float textToValue (const char* text, float current) const override;

private:
    float getShownTime (float v) const;

    float shownShare;
};

/** A reverb time of (0.45 + v) / (1 - v) seconds, endless at the top. */
class qvParameterTypeReverbDecay : public qvParameterTypeFloat
{
public:
    qvParameterTypeReverbDecay() : qvParameterTypeFloat ("%.1f", "s", 0.45f, 144.0f) {}

    void valueToText (Text& out, float v) const override;
    float textToValue (const char* text, float current) const override;
};

/** A part of the compressor's exponential attack or release range, in ms. */
class qvParameterTypeCompressorTime : public qvParameterTypeFloat
{
public:
    float toDisplayValue (float v) const override;
    float textToValue (const char* text, float current) const override;

protected:
    qvParameterTypeCompressorTime (const char* printFormat, float minimum, float maximum, float firstTime,
                                   float logOfRatio);

private:
    float shortest, logRatio;
};

/** 0.01 to 20 ms. */
struct qvParameterTypeCompAttackSM : qvParameterTypeCompressorTime
{
    qvParameterTypeCompAttackSM();
};

/** 100 to 2500 ms. */
struct qvParameterTypeCompReleaseSM : qvParameterTypeCompressorTime
{
    qvParameterTypeCompReleaseSM();
};

/** What the rate slot of an LFO shows: a note length while it is synced, else hertz. */
inline const qvParameterType& getLfoRateType (bool synced)
{
    return synced ? static_cast<const qvParameterType&> (types::divisions) : types::lfoRate;
}

inline float getLfoHertz (bool synced, float v, double tempo)
{
    return synced ? float (types::divisions.getNumber (v) * tempo / 60.0) : types::lfoRate.toDisplayValue (v);
}

/** Note lengths; `getNumber` answers beats. Presets store places in these lists, so each keeps its own spelling. */
namespace notes
{
inline const std::vector<float> delayBeats { 0.25f, 1.0f / 3, 0.375f, 0.5f, 2.0f / 3, 0.75f, 1.0f, 4.0f / 3, 1.5f,
                                             2.0f,  8.0f / 3, 3.0f,   4.0f, 5.0f,     6.0f,  7.0f, 8.0f };
inline const qvParameterTypeNumberList delay { "16|8T|16D|8|4T|8D|4|2T|4D|2|1T|3/4|4/4|5/4|6/4|7/4|8/4", delayBeats };

inline const std::vector<float> echoBeats { 0.125f,   1.0f / 6, 0.1875f, 0.25f,    1.0f / 3, 0.375f, 0.5f,
                                            2.0f / 3, 0.75f,    1.0f,    4.0f / 3, 1.5f,     2.0f,   2.5f,
                                            3.0f,     3.5f,     4.0f,    5.0f,     6.0f,     8.0f };
inline const qvParameterTypeNumberList echo { "32|16T|32D|16|8T|16D|8|4T|8D|1|2T|4D|2/4|5/8|3/4|7/8|4/4|5/4|6/4|8/4",
                                              echoBeats };
} // namespace notes
} // namespace Belvik::Qz4M
