/*
 * Varies the range or the text of some library types and provides constant objects of these, of
 * option lists and of plain ranges. Where the wording changes along a range, `valueToText` and
 * `getUnitText` use the same test, so that number and unit agree. The objects are `inline`, so all
 * sources that include them share one of each. Inserting an entry into a list shifts the places
 * after it; the comments below count places from 0.
 */
#pragma once

// Parameter types that complete the library's family; none of its present modules shows them.

#include "synthfx/core/TimeTypes.h"
#include "synthfx/delay/MultiTapDelay.h"

namespace Belvik::Qz4M
{
struct ParameterInfo_SM_DelayTime : qvParameterTypeMilliseconds
{
    ParameterInfo_SM_DelayTime() : qvParameterTypeMilliseconds ("%.1f", 1.0f, 4000.0f) {}
};

/** Counts in mHz, and shows Hz from 1 Hz on. */
struct qvParameterTypeSMLFORate : qvParameterTypeExp
{
    // The range is 0.01 to 5 Hz. The unit comes before the format here, but after it in
    // `qvParameterTypeFloat`.
    qvParameterTypeSMLFORate() : qvParameterTypeExp ("mHz", "%.0f", 10.0f, 5000.0f) {}

    // A display value of 250 keeps the unit mHz, while 1500 is scaled by 0.001 and becomes "1.50"
    // with Hz.
    void valueToText (Text& out, float v) const override
    {
        showsHertz (v) ? printText (out, "%.2f", 0.001f * toDisplayValue (v))
                       : qvParameterTypeExp::valueToText (out, v);
    }

    void getUnitText (Text& out, float v) const override { writeText (out, showsHertz (v) ? "Hz" : unit); }

private:
    // Tests the shown value rather than the raw `v`, so the switch stays at 1 Hz if the range
    // changes.
    bool showsHertz (float v) const { return toDisplayValue (v) >= 1000.0f; }
};

/** A limiter's threshold, with "Off" at the top. */
struct qvParameterTypeLimThresh : qvParameterTypeFloat
{
    qvParameterTypeLimThresh() : qvParameterTypeFloat ("%.1f", "dB", -12.0f, 12.0f) {}

    // The range is squeezed into the part below `off`: a `v` of 0.495 reaches the base as 0.5.
    // From `off` upwards the answer is 100, far above the 12 dB where the range ends.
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
    // Undoes the division in `toDisplayValue`: where the base answers 0.5, this gives 0.495.
    // Without the factor, entered values would land too high.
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

/** The time of `MultiTapDelay`, without the blank before its unit. */
namespace MultiTapSurround
{
struct qvParameterTypeDelay : MultiTapDelay::qvParameterTypeDelay
{
    // The flag squares the unsynced time, which gives short times more of the travel: with a
    // longest time of 4 seconds, 0.5 means 4 * 0.25 = 1 second.
    qvParameterTypeDelay() : MultiTapDelay::qvParameterTypeDelay (true) {}

    void getUnitText (Text& out, float v) const override
    {
        // The base writes into a separate buffer, since dropping the blank within `out` would copy
        // between overlapping places. An empty unit, or one without the blank, passes unchanged.
        Text padded;
        MultiTapDelay::qvParameterTypeDelay::getUnitText (padded, v);
        writeText (out, padded[0] == ' ' ? padded + 1 : padded);
    }
};
} // namespace MultiTapSurround

/** One object of each, by the family that it suits. What `types`, `notes` or a module already has is not repeated. */
namespace spare
{
using List = qvParameterTypeString;

// Surround reverb and surround delay
inline const SurroundReverb::qvParameterTypeDecayTime decayTime;
// The "|" that ends the first piece matters: adjacent literals join, and without it "Large Studio"
// and "Scoring Stage" would become one entry.
inline const List rooms { "Off|Booth|Club|Room|Small Chamber|Medium Chamber|Large Chamber|Small Studio|Large Studio|"
                          "Scoring Stage|Philharmonic|Concert Hall|Large Church|Opera|Stage|Small Church" };
inline const auto roomLowCut = hertzRange (20.0f, 2000.0f);
// Being constant, it can't take a new range through `setRange`, so it stays at 4 seconds and
// unsynced.
inline const MultiTapSurround::qvParameterTypeDelay surroundTime;
inline const List surroundPresets { "Init|One Tap|Ping-Pong|Shuffle|L-C-R|Four Taps" };

// Channel strip
inline const qvParameterTypeCompAttackSM compressorAttack;
inline const qvParameterTypeCompReleaseSM compressorRelease;
inline const qvParameterTypeLimThresh limiterThreshold;
inline const ParameterInfo_SM_DelayTime delayTime;
inline const qvParameterTypeSMLFORate lfoRate;
inline const qvParameterTypeStyleMix styleMix { "F", "S" };
inline const List dash { "-" };
inline const List delayRoutings { "Single|Dual|Cross" };
inline const List spaces { "Dense|Gritty|Loose|Roomy|Boxy|Cramped|Tiny|Nano" };
// Four groups of five bands follow "Flat", so "EQ Mid" is at 1 + 5 * 1 + 2 = 8. The last group has
// only three entries.
inline const List colours { "Flat|Tape Low|Tape Low Mid|Tape Mid|Tape High Mid|Tape High|"
                            "EQ Low|EQ Low Mid|EQ Mid|EQ High Mid|EQ High|"
                            "Reso Low|Reso Low Mid|Reso Mid|Reso High Mid|Reso High|"
                            "Dist Low|Dist Low Mid|Dist Mid|Dist High Mid|Dist High|"
                            "Highpass Low|Highpass Mid|Highpass High" };
inline const List duckingTargets { "Mix|Sidechain|Del+Rev" };
inline const List intervals { "Oct High|Oct Low|Minor|Minor Low|Major|Major Low|Fifth|Fifth Low" };
inline const List sends { "Reverb|Del & Rev" };
inline const List materials { "Notes|Bass|Perc|Chords|Textures" };
inline const List drives { "Amp Classic|Amp Heavy|Tubes|Transformer|Vinyl|Speaker|Diodes|Synth|Digital" };
inline const List motions { "Flutter|Wow|Tremolo|Auto-Pan" };
inline const List modulations { "Chorus|Multi-Chorus|Phaser|Flanger" };
inline const auto lowBand = hertzRange (20.0f, 6000.0f);
inline const auto midBand = hertzRange (100.0f, 10000.0f);
inline const auto longTime = secondsRange (0.1f, 20.0f);
inline const qvParameterTypeExp wholeHertz { "Hz", "%.0f", 5.0f, 20000.0f };
inline const qvParameterTypeExp trebleHertz { "Hz", "%.0f", 1000.0f, 20000.0f };
inline const qvParameterTypeExp modulationRate { "Hz", "%.2f", 0.25f, 13.0f };

// ProDelay
inline const List noteLengths {
    "1/32|1/16T|1/32D|1/16|1/8T|1/16D|1/8|1/4T|1/8D|1/4|1/2T|1/4D|2/4|5/8|3/4|7/8|4/4|5/4|6/4|8/4"
};
inline const List delayModels { "Digital|Analog" };
inline const List delayMotions { "Wobble|Chorus|Stereo" };
inline const qvParameterTypeExp midHertz { "Hz", "%.0f", 100.0f, 10000.0f };
inline const qvParameterTypeExp amount { "", "%.1f", 0.3f, 10.0f };

// DJ delay, final delay and stutter
inline const List chokes { "Choke Off|Choke 1|Choke 2|Choke 3|Choke 4|Choke 5|Choke 6|Choke 7|Choke 8" };
inline const List echoHighPasses { "HPF 1|HPF 2|HPF 3|HPF 4|HPF 5|HPF 6|HPF 7|HPF 8|HPF 9" };
// For the first eight, the place modulo 4 gives the slope: "HP 18dB" is at 6, and (6 % 4 + 1) * 6
// = 18. The band-passes don't follow this.
inline const List loopFilters { "LP 6dB|LP 12dB|LP 18dB|LP 24dB|HP 6dB|HP 12dB|HP 18dB|HP 24dB|BP 12dB|BP 24dB" };
inline const List sides { "Off|Left|Right" };
inline const List sideOrders { "LR|RL" };

// DJ brake
inline const List brakes { "Backspin|Stop" };
inline const List brakeLengths { "Beats 1/4|Beats 1/2|Beats 1|Beats 2|Beats 4|Beats 8" };
inline const List brakeSpeeds { "Slow|Mid|Fast" };

// DJ reverb
inline const List reverbModes { "Classic 1|Classic 2|Chopped|Pumping|LFO|Reverse|Ducking|Drop|Rise|TR Drop" };
inline const List highPasses { "HP 1|HP 2|HP 3|HP 4|HP 5|HP 6|HP 7|HP 8|HP 9" };
// The bounds run from high to low, unlike those of the other ranges here.
inline const qvParameterTypeExp fallingAmount { "", nullptr, 10.0f, 0.1f };
inline const qvParameterTypeExp brightness { "", nullptr, 300.0f, 20000.0f };
inline const auto wobbleRate = hertzRange (1.0f, 30.0f);
inline const List chops { "Chop Off|Chop 1/32|Chop 1/16|Chop 1/8|Chop 1/4|Chop 1/3|Chop 1/2|Chop 3/4|Chop 1" };
inline const List times { "Time 1/8|Time 1/4|Time 1/2|Time 1|Time 2|Time 4|Time 8|Time 16" };
inline const List rates { "Rate 1/4|Rate 1/3|Rate 1/2|Rate 3/4|Rate 1|Rate 2|Rate 4" };
// These are `rates` with 1/8 put in front, so "Rate 1" is at 5 here but at 4 there, and a place
// from one list doesn't fit the other.
inline const List fineRates { "Rate 1/8|Rate 1/4|Rate 1/3|Rate 1/2|Rate 3/4|Rate 1|Rate 2|Rate 4" };
inline const List decays { "Dec 10%|Dec 20%|Dec 30%|Dec 40%|Dec 50%|Dec 60%|Dec 70%|Dec 80%|Dec 90%|Dec 100%" };
inline const List pumpDepths { "Pump 0|Pump 1|Pump 2|Pump 3|Pump 4|Pump 5|Pump 6|Pump 7|Pump 8|Pump 9|Pump 10" };
inline const List pumpRates { "Pump Off|Pump 1/8|Pump 1/4|Pump 1/3|Pump 1/2|Pump 3/4|Pump 1|Pump 2|Pump 4" };
inline const List factors { "0.5|1.0|1.5|2.0|2.0|3.0|4.0|5.0|6.0" };
// Mirrored around "Offs 0" at place 5: places 5 - k and 5 + k differ only in sign.
inline const List offsets {
    "Offs -1/2|Offs -1/3|Offs -1/4|Offs -1/8|Offs -1/16|Offs 0|Offs 1/16|Offs 1/8|Offs 1/4|Offs 1/3|Offs 1/2"
};
inline const List preDelays {
    "Del 0ms|Del 10ms|Del 20ms|Del 30ms|Del 40ms|Del 50ms|Del 60ms|Del 70ms|Del 80ms|Del 90ms|Del 100ms"
};
} // namespace spare
} // namespace Belvik::Qz4M
