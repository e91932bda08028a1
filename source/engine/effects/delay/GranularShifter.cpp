// "@GranularShifter": one octave up. Taps, evenly spread over a loop, run at twice the speed of the write position, and
// each fades out and in again where it overtakes it.
#include "engine/dsp/DelayLine.h"
#include "engine/dsp/Transitions.h"
#include "engine/plugins/Effect.h"

namespace Vto
{
namespace
{

// Each voice keeps one line and a Loop that says where the taps read in it. A change of size or
// tap count crossfades from the old Loop to a new one, and both read the same line, while the
// share of the fades glides and is handed to the loops piece by piece.
class GranularShifterEffect : public VtoEffect
{
public:
    enum
    {
        fadeRange = firstOwnParameter,
        delaySize,
        fourTaps
    };

    GranularShifterEffect (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoEffect (instrument, name, info)
    {
        addParameter (fadeRange, "Fade Range", 0.5f);
        addParameter (delaySize, "Delay Size", 0.5f, [] (float v) { return Ostrak::formatTime (secondsAt (v)); });
        addParameter (fourTaps, "4 Taps", 1, Ostrak::formatOnOff);
    }

    static float secondsAt (float v) { return 0.99f * v + 0.01f; }

    struct Voice : DryWetRampVoice
    {
        explicit Voice (GranularShifterEffect* e) : DryWetRampVoice (e) {}

        void prepare() override { line.resize ((int) plugin->getSampleRate()); }

        void handleParameterChange (int index, float value) override
        {
            // A move of "4 Taps" that stays on its side of 0.5 is ignored, as a new loop would
            // send the taps back to their starting places for nothing.
            if (index == delaySize || (index == fourTaps && tapsAt (value) != numTaps))
                loop.set (wantedLoop());
            else if (index == fadeRange)
                fade.set (0.499f * value + 0.01f);
        }

        void clearState() override
        {
            line.clear();
            loop.set (wantedLoop());
            loop.settle (plugin->getSampleRate());
            fade.settle();
        }

        bool process (float** in, float** out, int offset, int frames) override
        {
            fade.duringPiece (offset, frames,
                              [&] (float share, int from, int count)
                              {
                                  // Only a settled crossfade has a single tap count to compile
                                  // for; during one, the old and the new loop may differ, and
                                  // render<0> asks each.
                                  bool const isSettled = loop.isSettled();
                                  loop.duringPiece (
                                      [&] (auto& looped)
                                      {
                                          looped ([=] (Loop& l) { return l.setFades (share); });
                                          ! isSettled    ? render<0> (in, out, from, count, looped)
                                          : numTaps == 4 ? render<4> (in, out, from, count, looped)
                                                         : render<2> (in, out, from, count, looped);
                                      });
                              });
            return true;
        }

        /** With as many taps in each loop, or with 0 as each of them has. */
        template <int taps, class Looped>
        void render (float** in, float** out, int offset, int frames, Looped& looped)
        {
            mixFrames (in, out, offset, frames, wet(),
                       [&] (Stereo x)
                       {
                           line.write (x);
                           looped.nextFrame();
                           return looped (
                               [this] (Loop& l)
                               { return (taps > 0 ? taps : l.numTaps) == 4 ? sumOfTaps<4> (l) : sumOfTaps<2> (l); });
                       });
        }

        /** Each tap nears the newest frame by one a frame, and starts again at the oldest. */
        struct Loop
        {
            int numTaps = 4;
            int size = 1, age = 0; // in frames; the age is the first tap's
            int fadeLength = 0;
            float fadeSlope = 1;

            float setFades (float share)
            {
                // The share runs from 0.01 to 0.509. At the top, a loop of 1000 frames has fades
                // of 509, and since no tap gets further than 500 from the seam, its gain peaks at
                // about 0.98.
                fadeLength = (int) ((float) size * share);
                return fadeSlope = 1.0f / (float) std::max (fadeLength, 1);
            }
        };

        static int tapsAt (float v) { return v > 0.5f ? 4 : 2; }

        Loop wantedLoop()
        {
            numTaps = tapsAt (paramValue (fourTaps));
            float const seconds = secondsAt (paramValue (delaySize));
            // At least one frame, and shorter than the line even at a full second.
            int const size = std::clamp ((int) (seconds * plugin->getSampleRate()), 1, line.size() - 1);
            return { numTaps, size, size - 1 };
        }

        // Reads two neighbouring frames per tap, since a tap passes two frames of sound for each
        // one it puts out. It also moves the loop on, so it must run exactly once a frame for each
        // loop.
        template <int numTaps>
        Stereo sumOfTaps (Loop& l) const
        {
            int const size = l.size;
            auto const wrap = [size] (int age) { return age < 0 ? age + size : age; };
            Stereo sum;

            for (int tap = 0; tap < numTaps; ++tap)
            {
                // With 1000 frames, 4 taps and an age of 100, the taps lie at 100, 850, 600 and
                // 350. None falls below minus one loop, so adding the size once is enough.
                int const first = wrap (l.age - tap * size / numTaps), second = wrap (first - 1);
                // The gain is 0 where the pair has the ages 1 and 0, and rises to both sides: in a
                // loop of 1000 with fades of 100, age 51 gives 0.5 and age 950 gives 0.51.
                int const apart = std::abs (first - 1), distance = std::min (apart, size - apart);
                float const gain = distance < l.fadeLength ? (float) distance * l.fadeSlope : 1;
                sum += (line.within (first) + line.within (second)) * gain;
            }

            l.age = wrap (l.age - 1);
            return sum * (1.0f / numTaps);
        }

        DelayLineOf<Stereo> line;
        Crossfade<Loop> loop;
        int numTaps = 4;     // of the loop that was set last
        Gliding<float> fade; // the share of the loop that each of a tap's fades takes
    };

    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
};

} // namespace

VtoEffect* newGranularShifter (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new GranularShifterEffect (instrument, name, info);
}

} // namespace Vto
