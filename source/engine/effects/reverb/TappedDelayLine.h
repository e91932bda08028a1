// A line of the matrix reverb's network: both inputs enter it on its way, and both outputs are taken further on.
#pragma once

#include "engine/dsp/Quad.h"
#include "engine/dsp/Transitions.h"
#include "engine/dsp/ZeroedArray.h"

#include <array>
#include <cmath>
#include <cstdint>

namespace Vto
{

class TappedDelayLine
{
public:
    /** The lanes of the four taps. Each has a one-pole low-pass and a gain. */
    enum
    {
        leftIn,
        rightIn,
        leftOut,
        rightOut
    };

    /** In prepare() only. Lines that write in step would all want the same corner of the cache: number them. */
    void prepare (size_t number)
    {
        if (ring.size() == 0)
            ring.resize (capacity);

        position = (uint32_t) number * 80;
    }

    /** In samples from the line's start; the outputs lie behind the inputs. A change mutes the line for one pass. If it
        has sounded, it then opens softly. */
    void setDistances (float newLength, std::array<float, 4> const& taps)
    {
        uint32_t const lengthBefore = std::exchange (length, toSamples (newLength));

        if (length != lengthBefore)
            muteCount = (int) std::max (length, lengthBefore) + 1;

        for (size_t i = 0; i < taps.size(); ++i)
            if (std::exchange (distances[i], toSamples (taps[i])) != toSamples (taps[i]))
                muteCount = (int) length + 1;

        // Only as much of the ring is used as the length needs. The muted pass wipes what was there.
        for (mask = 1; mask < length;)
            mask = 2 * mask + 1;
    }

    void clear()
    {
        if (std::exchange (written, false))
            ring.clear (mask + 1);

        inputState = 0;
        tapStates = Quad {};
    }

    /** Answers what leaves the line's end. The outputs are added to their lanes of the sums. */
    float tick (float input, float left, float right, Quad& sums)
    {
        ++position;

        if (muteCount != 0)
        {
            float const open = openFurther();

            if (open == 0)
                return at (0) = 0;

            input *= open;
            left *= open;
            right *= open;
        }

        Quad const x { left, right, at (distances[leftOut]), at (distances[rightOut]) };
        tapStates = x + (tapStates - x) * tapDamping;
        inputState = input + (inputState - input) * inputDamping;

        Quad const y = tapStates * tapGains;
        sums += y;
        at (0) = inputState * inputGain;
        at (distances[leftIn]) += y[leftIn];
        at (distances[rightIn]) += y[rightIn];
        written = true;
        return at (length);
    }

    uint32_t getLength() const { return length; }

    /** Brings the damping of the input on by a share of its way. The next frames each take one fadeInput(). */
    void approachDamping (float target, float share, float frames)
    {
        constexpr float brief = 0.35f; // of a low-pass that holds a sound for 8 samples

        // A low-pass gives back the more energy the longer it holds a sound. So that sound fades while it closes, or an
        // LFO on the damping would add to the loop each time.
        float const before = std::min (std::sqrt (1 - inputDamping), brief);
        float now = before;
        approach (now, std::sqrt (1 - target), share);

        if (now < before)
        {
            fade = std::pow (now / before, 1 / frames);
            inputDamping = share < 1 ? 1 - now * now : target;
        }
        else
        {
            fade = 1;
            approach (inputDamping, target, share);
        }
    }

    void fadeInput() { inputState *= fade; }

    /** From now on the input is as many times louder as it was before. */
    void followInput (float louder) { inputState *= louder; }

    Quad tapGains {}, tapDamping {};
    float inputGain = 0;

private:
    static constexpr uint32_t capacity = 1 << 17; // twice the way from the farthest image in the largest room
    static constexpr int fadeLength = 128;

    /** Apart, so that it costs the open line no registers. */
    [[gnu::noinline]] float openFurther()
    {
        if (muteCount < 0)
            return 1 + (float) ++muteCount / fadeLength;

        tapStates = Quad {};
        inputState = 0;

        if (--muteCount == 0 && written)
            muteCount = -fadeLength;

        return 0;
    }

    static uint32_t toSamples (float distance) { return (uint32_t) std::clamp (distance, 0.0f, capacity - 1.0f); }
    float& at (uint32_t distance) { return ring[(position - distance) & mask]; }

    Quad tapStates {};
    float inputState = 0, inputDamping = 0, fade = 1;
    ZeroedArray<float> ring;
    std::array<uint32_t, 4> distances {};
    uint32_t position = 0, mask = 0, length = 0;
    int muteCount = 0; // below 0 while it opens
    bool written = false;
};

} // namespace Vto
