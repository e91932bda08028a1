#pragma once

#include "engine/TypeBench.h"
#include "support/RealtimeProbe.h"
#include "tools/support/SampleBytes.h"
#include "tools/support/TypeRig.h"

#include <thread>

/** An oscillator in a layer, with the product's content around it. */
struct ContentRig : TypeRig
{
    static constexpr int rate = 48000; // at which many periods are whole frames

    /** `members` are those of the oscillator's saved state. */
    ContentRig (std::string const& id, std::string const& members, Files const& content = {})
        : TypeRig (id, Setup { {}, true, 4, content }), id (id)
    {
        setSampleRate (rate);
        restore (members);
    }

    void restore (std::string const& members, std::string const& layerSettings = "{}")
    {
        load (fmt::format (
            R"("layers":[{{"path":"@VtoLayer","uid":"Layer","pluginSettings":{},"oscs":[{{"path":"{}","uid":"It",{}}}]}}])",
            layerSettings, id, members));
    }

    /** One voice, which moves from key to key while keys overlap. */
    void restoreAsLegatoLine (std::string const& members) { restore (members, R"({"polyphony":1,"trueLegato":true})"); }

    /** The left side, scaled so that 1 is the full swing of the oscillator's wave. */
    Signal hear (int frames)
    {
        static double const gain = []
        {
            TypeRig sine ("@4SINE");
            sine.setSampleRate (rate);
            sine.press (69);
            sine.render (rate / 10);
            sine.render (rate / 2);
            return levelAt (sine.left, 440.0 / rate);
        }();

        render (frames);
        return generate (frames, [this] (int i) { return left[(size_t) i] / gain; });
    }

    /** The beginning of a note that sounds alone. */
    Signal play (int key, int frames)
    {
        instrument.killAllVoices();
        render (16 * tick); // the cut is not heard as a click
        press (key);
        return hear (frames);
    }

    double hzOf (int key) { return frequencyOf (slice (play (key, rate / 4), rate / 10)) * rate; }
    std::string savedSample() { return stateOf (plugin()).get ("sample").to_str(); }
    int numSounding() { return (int) plugin().voices.read()->getNumActiveVoices(); }

    std::unique_ptr<Ostrak::SampleProvider> shownWave()
    {
        auto& waves = dynamic_cast<Ostrak::ISampleDataProviderInterface&> (plugin());
        return std::unique_ptr<Ostrak::SampleProvider> (waves.getWaveformProvider (0, 64, 1));
    }

    /** Another thread holds one note and plays others, as an audio thread must, while this one makes the changes. */
    template <class F>
    void playWhile (int numChanges, F change)
    {
        std::atomic<int> blocks { 0 };
        std::atomic<bool> done { false };
        std::array<long, 3> offences {};
        float peak = 0;

        std::thread player (
            [&]
            {
                RealtimeProbe const probe;

                for (press (50); ! done; ++blocks)
                {
                    release (60 + (blocks + 10) % 12);
                    press (60 + blocks % 12);
                    peak = std::max (peakOf (render (tick)), peak);
                }

                offences = { probe.GetAllocations(), probe.GetLocks(), probe.GetWaits() };
            });

        for (int i = 0; i < numChanges; ++i)
        {
            change (i);

            for (int const seen = blocks; blocks < seen + 3;)
                std::this_thread::yield();
        }

        done = true;
        player.join();
        EXPECT_THAT (offences, testing::Each (0));
        EXPECT_TRUE (peak > 0.01 && peak < 20) << peak;
    }

    std::string const id;
};

/** A ".vtos" and its audio. */
inline void addSample (ContentRig::Files& files, std::string const& name, std::string const& audio,
                       std::string const& metadata = "{}")
{
    files[name + ".vtos"] = metadata;
    files[name + ".vtor"] = audio;
}

inline auto isCloseTo (Signal const& expected, float tolerance = 1e-3f) { return isNear (expected, tolerance); }
