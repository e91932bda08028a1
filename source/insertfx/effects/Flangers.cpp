// The flangers: the difference of two taps that swing apart around the delay time.
#include "insertfx/effects/kit/DelayMemory.h"
#include "insertfx/effects/kit/Shell.h"
#include "insertfx/effects/kit/Sweep.h"

using namespace InsertFx;

namespace
{
/** A triangle on the tempo clock. Unlike NoteSweep it takes a new note at once: the taps' swing hides the jump. */
class ClockTriangle
{
public:
    void reset (float newLead) { lead = newLead; }
    void setRate (float newNote) { note = int (newNote); }
    Metronome* clock() { return &metronome; }

    Frame next()
    {
        float phase = 0.0f;
        MetronomeGetPhase (&metronome, note, &phase);
        return Frame { LFOTriangleLookup (phase), LFOTriangleLookup (phase + lead) };
    }

private:
    Metronome metronome;
    int note = 0;
    float lead = 0.0f;
};

struct Voicing
{
    float highestFeedback;
    bool pureComb; ///< only the feedback is heard, and the delay does not glide
};

constexpr Voicing classic { 0.45f, false }, comb { 0.4f, true }, gentle { 0.4f * 0.7f, false };

template <const Voicing& voicing, typename Sweep>
struct Flanger : Effect
{
    static constexpr int memorySize = 4096;

    enum
    {
        dryWet,
        rate,
        feedback,
        delay,
        width,
        numParams
    };

    void convert (int index, float& value)
    {
        switch (index)
        {
            case rate: sweep.setRate (value); break;
            case feedback: value *= voicing.highestFeedback; break;
            case delay: value = std::min<float> (memorySize, Y47SampleRate / 1000.0f * 11.609978f * value); break;
            case width: widthFactor = value * 0.98f; break;
        }

        // The width is a share of the delay, so that the nearer tap never passes the input.
        params.converted[width] = widthFactor * params.converted[delay];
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
        const float centre = voicing.pureComb ? params.converted[delay] : now[delay];
        const Frame target = sweep.next() * now[width];
        StereoBlock wet;

        for (int n = 0; n < blockSize; ++n)
        {
            const Frame offset = swing.next (target);
            const Frame difference = memory.readSample (centre - offset) - memory.readSample (centre + offset);
            const Frame feed = block[n] + now[feedback] * difference;

            memory.write (feed);
            wet[n] = voicing.pureComb ? feed : block[n] + 0.707f * difference;
        }

        mix (block, wet, now[dryWet]);
    }

    Metronome* clock() { return sweep.clock(); }

    Sweep sweep;
    TapSwing swing;
    StereoDelayMemory<memorySize> memory;
    float widthFactor = 0.0f;
    Parameters<numParams> params;
};

constexpr std::array<FXPARAM, 5> tableWith (FXPARAM rate)
{
    return { Row::dryWet (100), rate, Row::ranged ("Feedbk", 0, -100, 100, 2), Row::percent ("Delay", 20, 4),
             Row::percent ("Width", 80, 5) };
}

constexpr auto freeTable = tableWith (Row::percent ("Rate", 10, 6));
constexpr auto syncedTable = tableWith (Row::note ("Rate", 1, 14, 4));

using Sines = FreeSweep<RateRange::medium>;
} // namespace

constexpr FXBASE Flanger1 = describe<Flanger<classic, Sines>, freeTable, 32960> ("Flanger");
constexpr FXBASE Flanger2 = describe<Flanger<comb, Sines>, freeTable, 32960> ("Flanger 2");
constexpr FXBASE FlangerBeatsync = describe<Flanger<gentle, ClockTriangle>, syncedTable, 33200> ("Flanger Sync");
