// The base of oscillators: pitch, glide, key tracking, level, pan and fade-in for all models.
#pragma once

#include "engine/dsp/Smoother.h"
#include "engine/plugins/Plugin.h"

#include <optional>

namespace Vto
{

constexpr int64_t widestInterval = 1200; // semitones; the limit of every pitch range, so that ratios fit a float

/** The law of "Fadein", an oscillator's and a layer's: up to a tenth of a second. */
inline float fadeInSeconds (float v) { return v * v * v * 0.1f; }

class VtoOsc : public VtoPlugin
{
public:
    class OscVoice;

    enum
    {
        fadeIn = contextual,
        level,
        pan,
        pitch,
        tune,
        pitchShift,
        portamento,
        keytrackLow,
        keytrackHigh,
        firstOwnParameter
    };

    struct OscSettings : Settings
    {
        int64_t transposeMin = -12, transposeMax = 12, pitchMin = -48, pitchMax = 48; // semitones
        float maxPortaTime = 400;                                                     // ms
        float gainBoost = 0;                                                          // dB
        bool fixedRatePortamento = false, skipRenderingIfZeroLevel = false, quantizeKeyTrack = true,
             quantizePitch = false;

        OscSettings();
        float gain() const { return gainBoost == 0 ? 1 : decibelsToRatio (gainBoost); }

    protected:
        void afterReading (picojson::value const& json) override;
    };

    VtoOsc (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info);

    int getNumOutputs() override { return 2; }
    void start() override;

    /** Oscillators add to what the buffers hold. */
    bool processReplacingRange (float** in, float** out, int offset, int frames) override
    {
        return processRange (in, out, offset, frames);
    }

    bool canHostEffect() override { return true; }
    uint8_t getDefaultProcessingLevel() override { return 0; }
    int getBypassFade() override { return 2 * getControlRate(); } // half of it is heard, as long as a level glides
    void quantizeParameter (int index, float& value) override;
    void getProgramState (picojson::value& out, bool full) override;
    bool setProgramState (picojson::value const& in, bool full) override;
    bool needsParameterMigration (picojson::value const& state) override;
    void migrateParameters (picojson::array& values, picojson::value const& state) override;

    OscSettings oscSettings;
    uint8_t lastNote = noNote; // where the next glide starts
    float lastGlide = 0;       // how far a monophonic line still is from that note, in semitones

private:
    static constexpr uint8_t noNote = 255;

    void addPitchParameters();
    float transposeAt (float v) const;
    float shiftAt (float v) const;
    float portamentoMsAt (float v) const;
};

/** Before it renders a voice with pitchDirty, the layer's voice clears the mark and calls
    updateFrequency (computeKeytrack (key)). */
class VtoOsc::OscVoice : public VtoVoice
{
public:
    explicit OscVoice (VtoOsc* osc);

    virtual void updateFrequency (float keyNote) = 0;

    /** In Hz: the voice's scale at key + glide + channel bend, times totalRatio. */
    float noteFrequency (float keyNote);

    float computeKeytrack (uint8_t key);
    float getChannelPitchBend();
    void computeOutputGains (float& left, float& right);

    /** The same for the frames of a piece: they glide there from where they last stood. */
    LinearRampOf<Stereo>& outputGains();

    /** Its level has been at 0 for so long that nothing is left of it, where that ends the rendering. */
    bool isResting() const { return restsFrom && osc.getFrame() >= *restsFrom; }

    void updatePitchRatio();
    void updateShiftRatio();

    void start() override;
    void finishStart() override;
    void bypassChanged (bool complete) override;
    void programStateApplied() override;
    void controlTick() override;
    void handleParameterChange (int index, float value) override;
    void noteOn (uint8_t channel, uint8_t key, uint8_t velocity) override;
    void setNote (uint8_t key, uint8_t velocity, bool restored) override;
    void resetFade() override;
    void pitchBendChanged (float) override { pitchDirty = true; }

    LinearRamp glide;      // semitones, one step for each tick
    LinearRamp fadeInRamp; // one step for each sample
    float pitchRatio = 1, shiftRatio = 1, totalRatio = 1;
    bool pitchDirty = true;

private:
    void beginNote (uint8_t key, bool forceGlide);
    void startPortamento (uint8_t key, bool force);
    void glideFrom (float semitones, float interval);
    void rememberGlide();
    void followPan();
    void followTune();
    [[gnu::noinline]] float followNote (float note);
    bool glidesWhenRestored() const;
    PitchOffsets getParentOffsets();

    VtoOsc& osc;
    LinearRampOf<Stereo> gains;
    float pitchSemitones = 0;         // "Pitch", kept since a vibrato moves "Tune" at every tick
    int glideTicks = 0;               // the whole length of the present glide
    std::optional<int64_t> restsFrom; // a frame, unless it has a level

    // Gains and, under vibrato, the frequency are asked for at every tick. Pan law and scale are consulted only when
    // the position or the note has moved.
    struct
    {
        float position = -1, left = 0, right = 0;
    } panned;

    struct
    {
        float note = NAN, hz = 0;
    } tuned;
};

inline float VtoOsc::OscVoice::computeKeytrack (uint8_t note)
{
    return (float) note * (values[keytrackHigh] - values[keytrackLow]) + values[keytrackLow] * 127;
}

inline void VtoOsc::OscVoice::computeOutputGains (float& left, float& right)
{
    if (values[VtoOsc::pan] != panned.position)
        followPan();

    float const gain = osc.oscSettings.gain() * values[level];
    left = panned.left * gain;
    right = panned.right * gain;
}

inline LinearRampOf<Stereo>& VtoOsc::OscVoice::outputGains()
{
    Stereo now;
    computeOutputGains (now[0], now[1]);

    if (now[0] != gains.target[0] || now[1] != gains.target[1])
        gains.start (now, osc.getControlRate());

    return gains;
}

inline void VtoOsc::OscVoice::controlTick()
{
    VtoVoice::controlTick();

    if (glide.remaining > 0)
    {
        glide.next();
        rememberGlide();
    }
}

} // namespace Vto
