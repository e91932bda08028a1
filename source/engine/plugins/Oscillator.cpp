#include "engine/plugins/Oscillator.h"

#include "engine/dsp/WholeNumbers.h"
#include "engine/plugins/Layer.h"

#include <fmt/format.h>

#include <utility>

namespace Vto
{

namespace
{
constexpr int64_t numCommonParameters = VtoOsc::firstOwnParameter - VtoOsc::level;
constexpr float longestGlideMs = 1e6f;

float snapToSteps (float v, int64_t steps)
{
    return steps > 0 ? std::floor (v * (float) steps + 0.5f) / (float) steps : v;
}

std::pair<float, float> rangeOf (int64_t low, int64_t high) { return { (float) low, (float) high }; }

std::string centsText (float v)
{
    int const cents = nearest (v * 100) - 50;
    return cents == 0 ? "0" : fmt::format ("{:+}", cents);
}

void readSymmetricRange (picojson::value const& json, std::string const& key, int64_t& low, int64_t& high)
{
    if (Ostrak::isNumber (Ostrak::getMember (json, key)))
    {
        high = Ostrak::getMemberOr (json, key, 0);
        low = -high;
    }

    low = std::clamp (low, -widestInterval, widestInterval);
    high = std::clamp (high, -widestInterval, widestInterval);
}
} // namespace

VtoOsc::OscSettings::OscSettings()
{
    add ("transposeMin", transposeMin);
    add ("transposeMax", transposeMax);
    add ("pitchMin", pitchMin);
    add ("pitchMax", pitchMax);
    add ("maxPortaTime", maxPortaTime);
    add ("fixedRatePortamento", fixedRatePortamento);
    add ("gainBoost", gainBoost);
    add ("skipRenderingIfZeroLevel", skipRenderingIfZeroLevel);
    add ("quantizeKeyTrack", quantizeKeyTrack).whenAbsent = 0;
    add ("quantizePitch", quantizePitch);
}

void VtoOsc::OscSettings::afterReading (picojson::value const& json)
{
    readSymmetricRange (json, "transposeRange", transposeMin, transposeMax);
    readSymmetricRange (json, "pitchRange", pitchMin, pitchMax);
    maxPortaTime = std::clamp (maxPortaTime, 0.0f, longestGlideMs);
    gainBoost = std::min (gainBoost, loudestSettingDb);
}

VtoOsc::VtoOsc (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : VtoPlugin (instrument, uid, info)
{
    useSettings (oscSettings);

    parameters[fadeIn].name = "Fadein";
    parameters[fadeIn].text = [] (float v) { return Ostrak::formatTime (fadeInSeconds (v)); };

    auto& levelRow = addParameter (
        level, "Level", 0.5f,
        [this] (float v) { return v == 0 ? "-oo" : Ostrak::formatDecibels (gainToDecibels (v * oscSettings.gain())); });
    levelRow.range = [this] { return std::pair (-100.0f, oscSettings.gain()); };
    levelRow.fromDisplay = [this] (float db) { return std::min (decibelsToRatio (db - oscSettings.gainBoost), 1.0f); };

    addParameter (pan, "Pan", 0.5f, Ostrak::formatBalance).range = rangeOf (-100, 100);
    addPitchParameters();

    for (int index : { pan, pitch, tune, pitchShift })
        parameters[(size_t) index].bipolar = true;
}

void VtoOsc::addPitchParameters()
{
    auto const portamentoText = [this] (float v)
    { return v == 0 ? "Off" : fmt::format ("{} ms", (int) portamentoMsAt (v)); };
    auto const noteText = [this] (float v) { return getNoteName ((uint8_t) choose (v, 128)); };

    addParameter (pitch, "Pitch", 0.5f, [this] (float v) { return std::to_string ((int) transposeAt (v)); }).range =
        [this] { return rangeOf (oscSettings.transposeMin, oscSettings.transposeMax); };
    addParameter (tune, "Tune", 0.5f, centsText).range = rangeOf (-50, 50);
    addParameter (pitchShift, "Pitch Shift", 0.5f,
                  [this] (float v) { return std::to_string (std::lround (shiftAt (v))); })
        .range = [this] { return rangeOf (oscSettings.pitchMin, oscSettings.pitchMax); };
    addParameter (portamento, "Portamento", 0, portamentoText).range = [this]
    { return rangeOf (0, (int64_t) oscSettings.maxPortaTime); };
    addParameter (keytrackLow, "Keytrack low", 0, noteText).range = rangeOf (0, 127);
    addParameter (keytrackHigh, "Keytrack hi", 1, noteText).range = rangeOf (0, 127);
}

float VtoOsc::transposeAt (float v) const
{
    auto const low = (float) oscSettings.transposeMin, high = (float) oscSettings.transposeMax;
    return low + std::trunc ((high - low) * v + 0.5f);
}

float VtoOsc::shiftAt (float v) const { return mix ((float) oscSettings.pitchMin, (float) oscSettings.pitchMax, v); }

float VtoOsc::portamentoMsAt (float v) const { return v == 0 ? 0 : (v * 0.99f + 0.01f) * oscSettings.maxPortaTime; }

void VtoOsc::start()
{
    VtoPlugin::start();
    lastNote = noNote;
    lastGlide = 0;
}

void VtoOsc::quantizeParameter (int index, float& value)
{
    VtoPlugin::quantizeParameter (index, value);

    if (index == pitch)
        value = snapToSteps (value, oscSettings.transposeMax - oscSettings.transposeMin);
    else if (index == pitchShift && oscSettings.quantizePitch)
        value = snapToSteps (value, oscSettings.pitchMax - oscSettings.pitchMin);
    else if ((index == keytrackLow || index == keytrackHigh) && oscSettings.quantizeKeyTrack)
        value = (float) wholeNumber (value * 127) / 127;
}

void VtoOsc::getProgramState (picojson::value& out, bool full)
{
    VtoPlugin::getProgramState (out, full);
    Ostrak::makeObject (out)["keyTrackValid"] = picojson::value (true);
    Ostrak::makeObject (out)["ncop"] = picojson::value (numCommonParameters);
}

bool VtoOsc::setProgramState (picojson::value const& in, bool full)
{
    if (! VtoPlugin::setProgramState (in, full))
        return false;

    if (! in.contains ("keyTrackValid")) // saved before there was key tracking
    {
        setParameter (keytrackLow, 0);
        setParameter (keytrackHigh, 1);
    }

    return true;
}

bool VtoOsc::needsParameterMigration (picojson::value const& state)
{
    return Ostrak::getMemberOr (state, "ncop", numCommonParameters) != numCommonParameters
           || VtoPlugin::needsParameterMigration (state);
}

void VtoOsc::migrateParameters (picojson::array& values, picojson::value const& state)
{
    VtoPlugin::migrateParameters (values, state);
    insertDefaults (values, level, Ostrak::getMemberOr (state, "ncop", numCommonParameters), numCommonParameters);
}

VtoOsc::OscVoice::OscVoice (VtoOsc* osc) : VtoVoice (osc), osc (*osc) {}

float VtoOsc::OscVoice::getChannelPitchBend()
{
    return osc.layer != nullptr ? osc.layer->channelBend[channel % 16].value : 0;
}

float VtoOsc::OscVoice::noteFrequency (float keyNote)
{
    if (float const note = keyNote + glide.value + getChannelPitchBend(); note != tuned.note)
        return followNote (note);

    return tuned.hz * totalRatio;
}

float VtoOsc::OscVoice::followNote (float note)
{
    tuned = { note, getTuningScale().noteToFrequency (note) };
    return tuned.hz * totalRatio;
}

void VtoOsc::OscVoice::followPan()
{
    panned.position = values[VtoOsc::pan];
    osc.computePanGains (panned.left, panned.right, panned.position);
}

VtoPlugin::VtoVoice::PitchOffsets VtoOsc::OscVoice::getParentOffsets()
{
    return parent != nullptr ? static_cast<VtoVoice*> (parent)->getPitchOffsets() : PitchOffsets {};
}

void VtoOsc::OscVoice::updatePitchRatio()
{
    pitchSemitones = osc.transposeAt (values[pitch]);
    followTune();
}

// Intervals are equal-tempered whatever the instrument's scale.
void VtoOsc::OscVoice::followTune()
{
    auto const offsets = getParentOffsets();
    float semitones = pitchSemitones + offsets.transpose;
    semitones += osc.instrument->transpose + osc.instrument->masterFineTune;

    pitchRatio = Ostrak::defaultTuningScale().getIntervalRatio (semitones + values[tune] - 0.5f + offsets.fineTune);
    totalRatio = pitchRatio * shiftRatio;
    pitchDirty = true;
}

void VtoOsc::OscVoice::updateShiftRatio()
{
    float const semitones = osc.shiftAt (paramValue (pitchShift)) + getParentOffsets().shift;
    shiftRatio = Ostrak::defaultTuningScale().getIntervalRatio (semitones);
    totalRatio = pitchRatio * shiftRatio;
    pitchDirty = true;
}

void VtoOsc::OscVoice::start()
{
    tuned = {}; // the scale may be another by now
    glide = {}; // the note before may have ended halfway
    VtoVoice::start();
}

// The first frame has the gains that the note's own modulators ask for.
void VtoOsc::OscVoice::finishStart()
{
    VtoVoice::finishStart();
    outputGains().start (gains.target, 0);

    if (restsFrom) // at once, as there is nothing to fade
        restsFrom = 0;
}

// Back from a bypass it has the level of now, not the one that it had then.
void VtoOsc::OscVoice::bypassChanged (bool complete)
{
    VtoVoice::bypassChanged (complete);

    if (! complete)
    {
        clearState();
        outputGains().start (gains.target, 0);
    }
}

void VtoOsc::OscVoice::programStateApplied()
{
    pitchSemitones = osc.transposeAt (values[pitch]); // its range may be another by now
    VtoVoice::programStateApplied();
}

void VtoOsc::OscVoice::handleParameterChange (int index, float value)
{
    if (index == tune)
    {
        followTune();
    }
    else if (index == pitch)
    {
        updatePitchRatio();
    }
    else if (index == pitchShift)
    {
        updateShiftRatio();
    }
    else if (index == level)
    {
        constexpr float longestFade = 0.1f; // of all models, in seconds; what it cut would be heard when they come back
        restsFrom.reset();

        if (value == 0 && osc.oscSettings.skipRenderingIfZeroLevel)
            restsFrom = osc.getFrame() + osc.ticksIn (longestFade) * osc.getControlRate();
    }
    else if (index == portamento && glide.remaining > 0 && glide.remaining == glideTicks)
    {
        // Modulation arrives just after the note-on, and still sets the time of a glide that has not moved yet.
        glideFrom (glide.value, glide.value);
        rememberGlide();
    }
}

void VtoOsc::OscVoice::noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity)
{
    beginNote (newKey, false);
    fadeInRamp = {};
    fadeInRamp.start (1, (int) (fadeInSeconds (paramValue (fadeIn)) * osc.getSampleRate()));
    VtoVoice::noteOn (newChannel, newKey, keyVelocity);
}

void VtoOsc::OscVoice::setNote (uint8_t newKey, uint8_t keyVelocity, bool restored)
{
    beginNote (newKey, ! restored || glidesWhenRestored());
    VtoVoice::setNote (newKey, keyVelocity, restored);
}

void VtoOsc::OscVoice::resetFade()
{
    VtoVoice::resetFade();
    pitchDirty = true; // a parked voice has not heard of bends

    if (glidesWhenRestored())
        startPortamento (key, true);
}

bool VtoOsc::OscVoice::glidesWhenRestored() const
{
    return osc.layer != nullptr && osc.layer->settings.portamentoRestoredVoices;
}

void VtoOsc::OscVoice::beginNote (uint8_t newKey, bool forceGlide)
{
    startPortamento (newKey, forceGlide);
    updatePitchRatio();
    updateShiftRatio();
}

void VtoOsc::OscVoice::startPortamento (uint8_t newKey, bool force)
{
    auto const* layer = osc.layer;
    uint8_t const from = std::exchange (osc.lastNote, newKey);
    float const leftOfGlide = std::exchange (osc.lastGlide, 0.0f);

    if (! force && layer != nullptr && layer->settings.portamentoIsLegato && layer->notes.held <= 1)
    {
        glide = {};
        return;
    }

    auto const interval = from == noNote ? 0.0f : (float) (from - newKey);
    bool const isMonophonic = layer != nullptr && layer->monophonic;
    glideFrom (interval + (isMonophonic ? leftOfGlide : glide.value), interval);

    if (isMonophonic)
        osc.lastGlide = glide.value; // the next note may come before the first tick
}

void VtoOsc::OscVoice::glideFrom (float semitones, float interval)
{
    float ms = osc.portamentoMsAt (paramValue (portamento));

    if (osc.oscSettings.fixedRatePortamento) // the time is that of an octave
        ms *= std::abs (interval) / 12;

    glideTicks = osc.ticksIn (std::trunc (ms) * 0.001f);
    glide.value = semitones;
    glide.start (0, glideTicks);
}

// The next note of a monophonic line glides on from where this one stands.
void VtoOsc::OscVoice::rememberGlide()
{
    pitchDirty = true;
    auto const* line = static_cast<VtoVoice*> (parent);

    if (osc.layer != nullptr && osc.layer->monophonic && line != nullptr && ! line->isFadingOut() && ! line->finished)
        osc.lastGlide = glide.value;
}

} // namespace Vto
