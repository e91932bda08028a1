// "@TapeStop": a loop of tape that records all the time, and a play head that can fall behind the record head.
//
// Here are its settings and parameters. Then:
//
//     Motions.h       what the switches ask for, and what can follow at the end of a wind
//     StopAndStart.h  how it brakes and runs up again
//     Wind.h          how it winds
//     Heads.h         what is heard, and how it fades where the tape jumps
//     Tape.h          what is recorded
//     TapeStop.cpp    the voice, which puts them together
#pragma once

#include "engine/effects/tape/Motions.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/Links.h"

namespace Vto
{

struct TapeStopSettings : Settings
{
    float minDelayTime = 1, maxDelayTime = 60; // ms of a stop or start at 0 and 1; the tape is as long as the latter
    float maxRevSpeed = 10;                    // times normal speed
    float maxFFSpeed = 11;                     // on top of normal speed

    TapeStopSettings()
    {
        add ("minDelayTime", minDelayTime);
        add ("maxDelayTime", maxDelayTime);
        add ("maxRevSpeed", maxRevSpeed);
        add ("maxFFSpeed", maxFFSpeed);
        addTransportClearing();
    }

    PowerLaw milliseconds() const { return { minDelayTime, maxDelayTime }; }
    PowerLaw rewindSpeeds() const { return { 1, maxRevSpeed }; }
    PowerLaw forwardSpeeds() const { return { 1.25f, 1 + maxFFSpeed }; }

    void afterReading (picojson::value const&) override
    {
        constexpr float shortestMs = 0.1f, longestMs = 10 * 60 * 1000, fastest = 1e6f;

        minDelayTime = std::clamp (minDelayTime, shortestMs, longestMs);
        maxDelayTime = std::clamp (maxDelayTime, 0.0f, longestMs);
        maxRevSpeed = std::clamp (maxRevSpeed, 0.0f, fastest);
        maxFFSpeed = std::clamp (maxFFSpeed, 0.0f, fastest);
    }
};

class VtoTapeStop : public VtoEffect, public VtoQmodSource
{
public:
    class Voice;

    enum
    {
        active = firstOwnParameter,
        stopTime,
        startTime,
        linearMode,
        rewind,
        rewindAcceleration,
        maxRewindSpeed,
        fastForward,
        fastForwardAcceleration,
        maxFastForwardSpeed,
        hysteresis,
        onRewindEnd,
        onFastForwardEnd,
        recordMode,
        saturate
    };

    VtoTapeStop (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        useSettings (settings);

        addParameter (active, "Active", 0, Ostrak::formatOnOff);
        addTime (stopTime, "Stop Time");
        addTime (startTime, "Start Time");
        addParameter (linearMode, "Linear Mode", 1, Ostrak::formatOnOff);
        addParameter (rewind, "Rewind", 0, Ostrak::formatOnOff);
        addParameter (rewindAcceleration, "Rewind Acceleration", 1);
        addSpeed (maxRewindSpeed, "Max Rewind Speed", &TapeStopSettings::rewindSpeeds);
        addParameter (fastForward, "Fast Forward", 0, Ostrak::formatOnOff);
        addParameter (fastForwardAcceleration, "Fast Forward Acceleration", 1);
        addSpeed (maxFastForwardSpeed, "Max Fast Forward Speed", &TapeStopSettings::forwardSpeeds);
        addParameter (hysteresis, "Hysteresis");
        addParameter (onRewindEnd, "On Rewind End", 0, namesOf (rewindEndings));
        addParameter (onFastForwardEnd, "On Fast Forward End", 0, namesOf (fastForwardEndings));
        addParameter (recordMode, "Record Mode", 1, choiceText ({ "OFF", "Overdub", "Overwrite" }));
        addParameter (saturate, "Saturate", 0, Ostrak::formatOnOff);
    }

    void transportStarted() override;
    void transportStopped() override;

    float secondsAt (float v) const { return settings.milliseconds().at (v) * 0.001f; }
    static float accelerationAt (float v) { return mix (0.01f, 1, v); } // times normal speed, gained in each frame

    Ostrak::IVoiceManager* createVoiceManager() override;

    TapeStopSettings settings;
    size_t const speedValue = addQmodValue ("Speed", 1), positionValue = addQmodValue ("Position", 0);
    std::atomic<bool> windingIsInUse { false }; // one of its two switches was moved, and the tape still follows it
    std::atomic<bool> stopIsOver { false };     // "Active" is still on, but a wind has led back to the live signal
    ThrottledAction switchReleaser { *this, [this] { putOutSwitches(); } };

private:
    void letGoOfThePast (void (Voice::*letGo)());
    void putOutSwitches();

    void addTime (int index, std::string const& name)
    {
        auto& time = addParameter (index, name, 1, [this] (float v) { return Ostrak::formatTime (secondsAt (v)); });
        time.fromText = [this] (std::string const& text) { return timeFromText (settings.milliseconds(), text); };
    }

    void addSpeed (int index, std::string const& name, PowerLaw (TapeStopSettings::*speeds)() const)
    {
        auto const law = [this, speeds] { return (settings.*speeds)(); };
        auto& speed =
            addParameter (index, name, 0, [law] (float v) { return "x" + Ostrak::formatTwoDecimals (law().at (v)); });
        speed.fromText = [law] (std::string const& text) { return law().valueOf (firstNumberIn (text)); };
    }

    template <size_t count>
    static std::function<std::string (float)> namesOf (Ending const (&endings)[count])
    {
        std::vector<std::string> names;

        for (auto const& ending : endings)
            names.push_back (ending.name);

        return choiceText (names);
    }
};

} // namespace Vto
