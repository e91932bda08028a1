// The choruses: swept taps on both channels, some of which listen to the other side.
#include "insertfx/effects/kit/DelayMemory.h"
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/effects/kit/Sweep.h"

using namespace InsertFx;

namespace
{
constexpr int memorySize = 16384;
using Memory = StereoDelayMemory<memorySize>;

// Three taps on the own channel and one on the other, at ever shorter shares of the delay. The
// last swings the opposite way, so its pitch falls while the others rise. Left and right factors
// differ slightly to keep the sides apart.
struct FourVoices
{
    static constexpr float lowestAmount = 0.1f, amountSpan = 0.35f, highestFeedback = 0.2f;

    Frame read (const Memory& memory, float delay, Frame swing)
    {
        // The swing must not eat up the delay: with 880 samples of delay and a swing of 520, the
        // left side of the fourth voice is still 0.35 * 880 - 0.52 * 520, about 38 samples back.
        return memory.readSample (delay + swing)
               + memory.readSample (Frame { 0.76f, 0.82f } * delay + Frame { 0.84f, 0.89f } * swing)
               + memory.readSample (Frame { 0.58f, 0.52f } * delay + Frame { 0.74f, 0.76f } * swing)
               + memory.readOpposite (Frame { 0.35f, 0.42f } * delay - Frame { 0.52f, 0.51f } * swing);
    }
};

struct TwoVoices
{
    // The two taps are weighted 0.7 and 0.3, a sum of 1, so the loop can take more feedback than
    // the four unweighted taps above.
    static constexpr float lowestAmount = 0.2f, amountSpan = 0.8f, highestFeedback = 0.5f;

    Frame read (const Memory& memory, float delay, Frame swing)
    {
        const Frame own = memory.readSample (delay + swing);
        const Frame opposite = memory.readOpposite (Frame { 0.75f, 0.73f } * delay - Frame { 0.36f, 0.3f } * swing);
        // A one-pole low-pass with weights that add up to 1. Its output is also what gets fed
        // back, so repeats grow darker.
        lowpassed = 0.6f * lowpassed + 0.4f * (0.7f * own + 0.3f * opposite);
        return lowpassed;
    }

    Frame lowpassed {}; ///< runs on through a reset
};

template <typename Voices>
struct Chorus : Effect
{
    enum
    {
        dryWet,
        delay,
        amount,
        width,
        feedback,
        rate,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case delay:
                // About 20 to 76.6 ms, which is 880 to 3380 samples at 44100 Hz. The limit keeps
                // the base delay within the memory at very high rates.
                value = std::min<float> (memorySize, Y47SampleRate / 1000.0f * (19.954649f + 56.689342f * value));
                break;
            case amount: value = value * Voices::amountSpan + Voices::lowestAmount; break;
            case width: value = value * 512.0f + 8.0f; break; // samples, at any rate
            case feedback: value *= Voices::highestFeedback; break;
            case rate: sweep.setRate (value); break;
        }
    }

    void reset()
    {
        memory.reset();
        sweep.reset (quadrature);
        swing.reset();
    }

    void process (StereoBlock& block)
    {
        const auto& now = params.smoothed;
        const Frame target = sweep.next() * now[width];
        StereoBlock wet;

        for (int n = 0; n < blockSize; ++n)
        {
            // The taps are read before this frame is written because the frame contains their
            // feedback.
            const Frame taps = voices.read (memory, now[delay], swing.next (target));
            memory.write (block[n] + now[feedback] * taps);
            // The wet signal already includes the input, so even a full mix keeps the dry sound.
            // Amount scales what is heard and leaves the feedback loop alone.
            wet[n] = block[n] + now[amount] * taps;
        }

        mix (block, wet, now[dryWet]);
    }

    FreeSweep<RateRange::slow> sweep;
    TapSwing swing;
    Memory memory;
    Voices voices;
    Parameters<numParams> params;
};

constexpr FXPARAM table[] = {
    Row::dryWet (100),
    Row::percent ("Delay", 20, 4),
    Row::percent ("Amount", 80, 5),
    Row::percent ("Width", 80, 5),
    Row::percent ("Feedback", 50, 5),
    Row::percent ("Rate", 10, 6),
};
} // namespace

constexpr FXBASE Chorus1 = describe<Chorus<FourVoices>, table, 131280> ("Chorus 4-voice");
constexpr FXBASE Chorus2 = describe<Chorus<TwoVoices>, table, 131288> ("Chorus 2-voice");
