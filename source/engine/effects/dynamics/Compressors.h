// The two RMS compressors: one applies its gain, the other only offers it to effects elsewhere in the instrument.
#pragma once

#include "engine/dsp/Dynamics.h"
#include "engine/plugins/Curve.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Links.h"
#include "engine/plugins/Tap.h"

namespace Vto
{

struct CompressorSettings : Settings
{
    float minAttack = 0, maxAttack = 150, minRelease = 10, maxRelease = 300, minWindow = 1, maxWindow = 10; // ms
    float minRatio = 1, maxRatio = 4;
    bool legacyRatio = false;                      // "Ratio" runs from steep to gentle
    float minMakeupGain = 0.5f, maxMakeupGain = 1; // the share of the threshold not made up for, steep and gentle
    float minThreshold = -36, gainScale = 0, minRange = -100, maxRange = -30, maxKneeDb = 30; // dB
    float autogainDezipper = 0, ratioDezipper = 0;                                            // ms
    float rmsQmodScale = 1;
    float uiLowRange = -90, uiHighRange = 1; // dB, both axes of the curve

    CompressorSettings();
    void afterReading (picojson::value const&) override;
};

/** Parameters, curve and published values of both. */
class CompressorBase : public VtoEffect, public VtoQmodSource, public DrawnCurve
{
public:
    enum
    {
        attack = firstOwnParameter,
        release,
        window,
        threshold,
        ratio,
        autogain,
        range,
        upwards,
        kneeWidth
    };

    CompressorBase (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info);

    void drawCurve (std::vector<float>& points, int numCycles) override;
    std::string getWaveformName (int) override { return getName(); }

protected:
    class DetectorVoice;

    /** Whether "Ratio" is shown and typed as the slope itself rather than as its inverse. */
    virtual bool showsSlope() { return false; }

    float kneeAt (float v) const;

private:
    PowerLaw lawOf (int index) const;
    float gentlenessAt (float v) const { return settings.legacyRatio ? v : 1 - v; }
    float slopeAt (float v) const { return lawOf (ratio).at (gentlenessAt (v)); }
    float valueOfRatio (float shown);

    /** Gives the detector the static curve of the values that valueOf (index) answers. */
    template <class F>
    void setCurve (CompressorDetector& detector, F valueOf) const;

    CompressorSettings settings;
    size_t const rmsOutput = addQmodValue ("RMS"), reductionOutput = addQmodValue ("Gain Reduction");
};

/** "@SidechainCompressor": leaves its sound alone, and keeps the gains that it would have applied. */
class SidechainCompressorEffect : public CompressorBase
{
public:
    SidechainCompressorEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info);

    Tap<float> gains; // make-up included; the rendering thread's

    /** Rendering thread. Lets the gains go on with their release while nothing else renders the compressor. */
    void hearSilence (int frames);

    Ostrak::IVoiceManager* createVoiceManager() override;

private:
    struct Voice;

    bool isUpwards() { return getParameter (upwards) > 0.5f; }
    bool showsSlope() override { return isUpwards(); }

    std::vector<float> silence; // a control period long
};

} // namespace Vto
