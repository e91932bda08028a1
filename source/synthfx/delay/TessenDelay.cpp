#include "synthfx/delay/TessenDelay.h"

namespace Belvik::Qz4M
{
namespace
{
constexpr float longestSeconds = 12.0f;

const TessenDelay::ParameterInfoDelayTime freeTime { "%.0f", 1.0f, 1000.0f * longestSeconds, 0.5f };
} // namespace

TessenDelay::TessenDelay (qvDSP_Parent* parent, HostContext* hostContext)
    : StereoEcho (parent, hostContext, longestSeconds)
{
    static const ParameterDescriptor table[] {
        { modeSlot, "Mode", "Ping-Pong", &types::onOff, 1.0f },
        { syncSlot, "Sync", "Sync", &types::onOff, 1.0f },
        { timeSlot, "Time", "Delay", &notes::echo, 0.44f },
        { feedbackSlot, "Feedback", "Feedback", &types::percent, 0.4f },
        { lowCutSlot, "LowCut", "Low Cut", &types::percent, 0.1f },
        { highCutSlot, "HighCut", "High Cut", &types::percent, 0.7f },
        { mixSlot, "Mix", "Mix", &types::percent, 0.0f },
    };

    setParameterTable (table);
    addFadeGlides ({ &dry, &wet, &feedback, &narrowing });
}

bool TessenDelay::handleMessage (uint32_t code, void*, int64_t)
{
    if (code == clearMessage)
        requestClear();

    return code == clearMessage;
}

bool TessenDelay::handleMidiEvent (const uint8_t* message)
{
    if (isAllSoundOff (message))
        clear (filter.lowCut.state, filter.highCut.state, tailCounter);

    return true;
}

void TessenDelay::contextChanged (int32_t, double)
{
    if (isOn (syncSlot))
        reapply (timeSlot);
}

void TessenDelay::reset()
{
    StereoEcho::reset();
    clear (filter);
}

void TessenDelay::apply (int, float)
{
    const bool isPingPong = valueOf (modeSlot) > 0.5f;
    isOn (syncSlot) ? showAs (timeSlot, notes::echo) : showAs (timeSlot, freeTime);
    const float roundTrip =
        isOn (syncSlot) ? getSyncedTime (2.0f * notes::echo.getNumber (valueOf (timeSlot))) : framesOf (timeSlot);
    setTaps (isPingPong ? Taps { int (roundTrip), int (0.5f * roundTrip), false, pingPong }
                        : Taps::crossing (int (0.5f * roundTrip)));

    narrowing.target = isPingPong ? 0.0f : 0.5f; // heard only while ping-pong fades in
    feedback.target = 0.98f * (1.0f - square (1.0f - valueOf (feedbackSlot)));
    tune (filter.lowCut.coefficient, cutoffAt (types::lowCut.toDisplayValue (valueOf (lowCutSlot))), Scale::lowCut);
    tune (filter.highCut.coefficient,
          valueOf (highCutSlot) > 0.99f ? 1.0f : cutoffAt (types::highCut.toDisplayValue (valueOf (highCutSlot))));
    wet.target = square (valueOf (mixSlot));
    dry.target = 1.0f - wet.target;
}

void TessenDelay::render (Block block)
{
    renderEchoes (block,
                  [this] (Stereo x, Stereo heard, auto byMode)
                  {
                      const Stereo y = filter.process (heard), blended = narrowed (y, narrowing.next());
                      const float fedBack = feedback.next();
                      record (byMode (
                          [&] (int mode)
                          { return mode == pingPong ? both (mid (x) + pickLonger (y) * fedBack) : x + y * fedBack; }));
                      return x * dry.next()
                             + byMode ([&] (int mode) { return mode == pingPong ? blended : y; }) * wet.next();
                  });
}
} // namespace Belvik::Qz4M
