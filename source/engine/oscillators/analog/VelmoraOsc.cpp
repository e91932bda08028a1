// A small synthesizer voice: two oscillators of four mixed waves, the second of which can modulate the first, a ring
// modulator and noise, into a state-variable filter and a ladder.

#include "engine/dsp/FilterCircuits.h"
#include "engine/dsp/Quad.h"
#include "engine/dsp/ShapedSine.h"
#include "engine/dsp/Transitions.h"
#include "engine/oscillators/DrawnWaves.h"
#include "engine/oscillators/MonoVoice.h"
#include "engine/oscillators/OversampledRender.h"

namespace Vto
{
namespace
{
/** Square and saw are sines that bend their own phase, and lie an octave below the key; the triangle is the square
    through a leaky integrator. The plain sine lies another octave lower. */
class TripleOscillator
{
public:
    // The lane numbers fix the order of speeds, isSquare and isSaw in tick(), of weights(), and of
    // the level parameters and their names.
    static constexpr int square = 0, saw = 1, triangle = 2, sine = 3, numLanes = 4;

    /** A cycle is 2 long. The offset shifts this one sample; the push stays in the phase. */
    template <bool quintic>
    Quad tick (float increment, float brightness, float offset = 0, float push = 0)
    {
        constexpr float cubicScale = 2.598076f; // on the quintic as well, which is the quieter for it
        // The increment counts cycles of the key while a cycle here is 2 long, so speed 1 gives
        // half the key's frequency and 0.5 a quarter. The triangle needs no speed, as its lane is
        // overwritten below.
        constexpr Quad speeds { 1, 1, 0, 0.5f }, isSquare { 1, 0, 0, 0 }, isSaw { 0, 1, 0, 0 };

        Quad const increments = atMost (0.5f, speeds * increment);
        phases = wrapped (phases + push + increments);

        Quad const x = wrapped (offset + feedback + phases);
        Quad waves = quintic ? ShapedSine::quintic (x, cubicScale) : ShapedSine::cubic (x);

        // A one-pole low-pass of what bends the phase at the next tick: the saw feeds back its own
        // wave, the square the negative of its wave squared. The other two lanes are masked, so
        // their feedback stays 0. More brightness lets it follow faster.
        feedback = (1 - brightness) * feedback + brightness * waves * (isSaw - isSquare * waves);
        // The leak grows with the pitch, so the triangle keeps its level over the keyboard. At
        // increment 0.01 a cycle takes 200 ticks and the integrator's time constant is 100; a full
        // square then settles at peaks of about 0.46, which the weight of 2 brings to 0.92.
        waves[triangle] = integral = (1 - increments[square]) * integral + increments[square] * waves[square];
        return waves;
    }

    /** What each wave's level is multiplied by. */
    static Quad weights (float negSaw) { return Quad { 1, negSaw > 0.5f ? 1.0f : -1.0f, 2, 1 }; }

private:
    // Into -1 to 1. Floats of this size are even numbers, so the sum rounds to the nearest whole cycle.
    static Quad wrapped (Quad x)
    {
        // 1.3 rounds to 2 and comes back as -0.7. The brackets matter: if the two additions were
        // merged, large would cancel and nothing would be wrapped.
        constexpr float large = 3 << 23;
        return x - ((x + large) - large);
    }

    Quad phases { -1, -1, -1, -1 }, feedback {};
    float integral = 0;
};

/** A cutoff and a resonance, whose coefficients are computed only when they have moved. */
template <class Coefficients>
struct Tuned : Coefficients
{
    // The cutoff is a note number over 127, so equal moves of the knob are equal intervals: 0.5 is
    // note 63.5. It reaches set() as a fraction of the sample rate, with the resonance spread over
    // 1 to 10.
    void follow (float cutoffValue, float resonanceValue, float rate)
    {
        if (std::array const now { cutoffValue, resonanceValue, rate }; now != std::exchange (last, now))
            this->set (Ostrak::defaultTuningScale().noteToFrequency (127 * cutoffValue) / (double) rate,
                       1 + 9 * resonanceValue);
    }

    // The rate of 0 in here matches no real one, so the first call computes the coefficients.
    std::array<float, 3> last {};
};

// The state-variable filter with a tanh curve handed to its circuit, run in double precision.
struct SaturatingSvf
{
    Tuned<Quorvel::SvfCoefficients<double>> tuning;
    Quorvel::SvfCircuit<double> circuit;

    auto process (double x)
    {
        return circuit.process (x, tuning, [] (double y) { return saturate (y); });
    }

    // tanh by Lambert's continued fraction, to 1e-5 at worst: two library calls would be most of the voice's cost.
    static double saturate (double y)
    {
        // The limit is needed, as the quotient does not level off like tanh: for large x it would
        // rise like x / 45. At 6.2, tanh is already within 1e-5 of 1.
        double const x = limitedTo (6.2f, y), s = x * x, s2 = s * s;
        return x * ((34459425 + 4729725 * s) + s2 * (135135 + 990 * s + s2))
               / ((34459425 + 16216200 * s) + s2 * (945945 + 13860 * s + 45 * s2));
    }
};

/** Four poles resonate; what is heard is their input through two analogue-matched poles. */
struct TwoPoleLadder
{
    Tuned<Quorvel::KeshCoefficients<double>> tuning;
    Quorvel::Ladder<double> loop;
    Quorvel::Stage<double> heard[2];

    // Assigning a fresh ladder runs this again, so the value outlasts setSampleRate().
    TwoPoleLadder() { tuning.bassComp = 0.5; }

    double process (double x)
    {
        double low = tuning.firstInput (x, loop), matched = low;

        // The output of the last stage is not used. The pass is there for the state it leaves in
        // loop, which firstInput() is given at the next sample.
        for (auto& stage : loop)
            low = stage.process (low, tuning.gain).low;

        for (auto& stage : heard)
            matched = stage.process (matched, tuning.gain).matched (tuning.gain);

        return matched;
    }
};

struct VelmoraSettings : OversamplingSettings
{
    float levelSmoothingTimeMs = 20;

    VelmoraSettings() { add ("levelSmoothingTimeMs", levelSmoothingTimeMs); }
};

class VelmoraOsc : public VtoOsc, public DrawnWaves
{
public:
    /** Within the block of one oscillator. */
    enum
    {
        semitones,
        cents,
        fine,
        fixed, // without effect
        firstLevel,
        blockSize = firstLevel + TripleOscillator::numLanes
    };

    // The run from osc1Out to noiseColour must stay unbroken: wantedMixer() copies it as one
    // piece, and Mixer finds a value by its distance from osc1Out.
    enum
    {
        firstBlock = firstOwnParameter,
        firstPulseWidth = firstBlock + 2 * blockSize, // without effect
        firstNegSaw = firstPulseWidth + 2,
        fmDepth = firstNegSaw + 2,
        pwmDepth, // without effect
        linearFm,
        osc1Out,
        osc2Out,
        ringOut,
        cutoff1,
        resonance1,
        cutoff2,
        resonance2,
        lowPass1Out,
        highPass1Out,
        bandPass1Out,
        bandPassInvert,
        lowPass2Out,
        sine1Direct,
        sine2Direct,
        ringDirect,
        preMixToLadder,
        bandPassToLadder,
        notchToLadder,
        noiseLevel,
        noiseColour
    };

    // With 2 it gives the index just past both blocks, which handleParameterChange() uses as its
    // upper bound.
    static constexpr int blockOf (int oscillator) { return firstBlock + oscillator * blockSize; }

    VelmoraOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
        : VtoOsc (instrument, name, info), DrawnWaves (*this, 2)
    {
        useSettings (settings);
        addOscillatorParameters (0, TripleOscillator::square);
        addOscillatorParameters (1, TripleOscillator::saw);

        addParameter (firstPulseWidth, "PW1").drawn = true;
        addParameter (firstPulseWidth + 1, "PW2").drawn = true;
        addParameter (firstNegSaw, "NegSaw1", 0, Ostrak::formatOnOff).drawn = true;
        addParameter (firstNegSaw + 1, "NegSaw2", 0, Ostrak::formatOnOff).drawn = true;
        addParameter (fmDepth, "OSC2->OSC1 FM");
        addParameter (pwmDepth, "OSC2->OSC1 PWM");
        addParameter (linearFm, "Linear FM", 1, Ostrak::formatOnOff);
        addMixerParameters();
    }

    int getNumWaveforms() override { return 1; } // the second is drawn for whoever asks for it

    void drawWave (int oscillator, std::vector<float>& points, int numCycles) override
    {
        float const increment = phasePerPoint (points, numCycles);
        float const brightness = convertOnePole (0.31408376f, getSampleRate()); // a little duller than it sounds
        // The same weights as in updateLevel(), so that the drawn saw turns over with NegSaw as
        // the heard one does.
        Quad levels = TripleOscillator::weights (getParameter (firstNegSaw + oscillator));

        for (int lane = 0; lane < TripleOscillator::numLanes; ++lane)
            levels[lane] *= getParameter (blockOf (oscillator) + firstLevel + lane);

        TripleOscillator waves;
        auto const tick = [&]
        { return settings.hiq ? waves.tick<true> (increment, brightness) : waves.tick<false> (increment, brightness); };

        // The feedback and the integral start from 0. They settle during the first pass, and the
        // second goes on from there to give the wave that is shown.
        for (int pass = 0; pass < 2; ++pass)
            trace (points, [&] { return sumOf (levels * tick()); });
    }

    // Only declared here, as its body needs the complete VelmoraOsc; createVoiceManager() is
    // therefore defined after it.
    class Voice;
    Ostrak::IVoiceManager* createVoiceManager() override;

    // Voices hold a reference to this, so it has to outlive them.
    VelmoraSettings settings;

private:
    void addOscillatorParameters (int oscillator, int soundingLane)
    {
        auto const number = std::to_string (oscillator + 1);
        // Makes a text from -most to most out of 0 to 1: with 60, a value of 0.75 gives 90 - 60 =
        // 30.
        auto const within = [] (int most)
        { return [most] (float v) { return std::to_string (nearest (2 * (float) most * v) - most); }; };

        int const block = blockOf (oscillator);
        addParameter (block + semitones, "Semitones" + number, 0.5f, within (60)).bipolar = true;
        addParameter (block + cents, "Cents" + number, 0.5f, within (100)).bipolar = true;
        addParameter (block + fine, "Fine" + number, 0.5f, within (100)).bipolar = true;
        addParameter (block + fixed, "Fixed" + number, 0, Ostrak::formatOnOff);

        constexpr char const* names[] { "SQR Level", "SAW Level", "TRI Level", "SIN Level" };

        for (int lane = 0; lane < TripleOscillator::numLanes; ++lane)
            addParameter (block + firstLevel + lane, names[lane] + number, lane == soundingLane ? 1.0f : 0.0f).drawn =
                true;
    }

    void addMixerParameters()
    {
        // By default the first oscillator is heard by two ways at once: through the low-pass of
        // the first filter, and through the ladder, which the unfiltered mix feeds.
        addParameter (osc1Out, "OSC1 Out", 1);
        addParameter (osc2Out, "OSC2 Out");
        addParameter (ringOut, "RingMod Out");
        addParameter (cutoff1, "Cutoff1", 1);
        addParameter (resonance1, "Res1");
        addParameter (cutoff2, "Cutoff2", 1);
        addParameter (resonance2, "Res2");
        addParameter (lowPass1Out, "Lowpass1Out", 1);
        addParameter (highPass1Out, "Hipass1Out");
        addParameter (bandPass1Out, "Bandpass1Out");
        addParameter (bandPassInvert, "BandpassInvert");
        addParameter (lowPass2Out, "Lowpass2Out", 1);
        addParameter (sine1Direct, "PreFilterSine1");
        addParameter (sine2Direct, "PreFilterSine2");
        addParameter (ringDirect, "PreFilterRingMod");
        addParameter (preMixToLadder, "Filter2 PreMix In", 1);
        addParameter (bandPassToLadder, "Filter2 BandPass In");
        addParameter (notchToLadder, "Filter2 Notch In");
        addParameter (noiseLevel, "PreFilterNoise");
        addParameter (noiseColour, "Noise Color", 0,
                      [] (float v) {
                          return std::array { "White", "Pink", "Red" }[(size_t) colourAt (v)];
                      });
    }

    // 0.5 gives 1, which is Pink. The clamp keeps the index within the three names, and the same
    // number goes to the noise generator, so both must agree on the order.
    static int colourAt (float v) { return std::clamp (nearest (2 * v), 0, 2); }
};

class VelmoraOsc::Voice : public MonoVoice
{
public:
    explicit Voice (VelmoraOsc* osc) : MonoVoice (osc), settings (osc->settings) {}

    // The one place where the filters are emptied. Their remembered tuning goes too, so the next
    // follow() computes it for the new rate.
    void setSampleRate (float rate) override
    {
        svf = {};
        ladder = {};
        OscVoice::setSampleRate (rate);
    }

    // Sorts each change to what glides it: level smoothers, fmGlide or mixer. The noise colour is
    // a choice rather than an amount and switches at once. Linear FM has no branch, as render()
    // reads it directly.
    void handleParameterChange (int index, float value) override
    {
        if (index >= firstBlock && index < blockOf (2))
            changeOscillator ((index - firstBlock) / blockSize, (index - firstBlock) % blockSize);
        else if (index == firstNegSaw || index == firstNegSaw + 1)
            updateLevel (index - firstNegSaw, TripleOscillator::saw);
        else if (index == fmDepth)
            fmGlide.set (pi * value);
        else if (index >= osc1Out && index <= noiseLevel)
            mixer.set (wantedMixer());
        else if (index == noiseColour)
            colour = colourAt (value);
        else
            OscVoice::handleParameterChange (index, value);
    }

    void start() override
    {
        // Read once per start, so a voice keeps its oversampling while it sounds. It comes before
        // OscVoice::start() because updateFrequency() depends on it.
        quality = settings.quality();
        decimator = {};
        modulator = 0;
        OscVoice::start();
    }

    // Ends every glide where it was heading, so that a note does not begin with leftovers of the
    // last one. The increments only get their time here; updateFrequency() snaps them.
    void clearState() override
    {
        float const rate = plugin->getSampleRate();
        brightness = convertOnePole (0.37427798f, rate);
        fmGlide.settle();
        mixer.settle();

        for (auto& source : sources)
        {
            source.increment.setTime (settings.frequencySmoothingTimeMs, rate);

            for (auto& level : source.levels)
            {
                level.setTime (settings.levelSmoothingTimeMs, rate);
                level.snap();
            }
        }
    }

    // The flag is set after OscVoice::noteOn(), so the next call of updateFrequency() is the one
    // that snaps the pitch.
    void noteOn (uint8_t newChannel, uint8_t newKey, uint8_t keyVelocity) override
    {
        OscVoice::noteOn (newChannel, newKey, keyVelocity);
        sources[0].oscillator = sources[1].oscillator = {};
        isNewNote = true;
    }

    void updateFrequency (float keyNote) override
    {
        // The oscillators tick several times per output sample when oversampled, so each tick
        // moves by that much less.
        float const increment = cyclesPerSample (keyNote) * quality.inverseFactor();

        for (auto& source : sources)
            isNewNote ? source.increment.snap (source.ratio * increment)
                      : source.increment.setTarget (source.ratio * increment);

        isNewNote = false;
    }

    bool process (float**, float** out, int offset, int frames) override
    {
        // The block is cut up twice: by the FM glide here and by the mixer's glide within
        // render(). The smoothers run on through all the pieces and are closed once, after the
        // last.
        fmGlide.duringPiece (offset, frames, [&] (auto now, int from, int count) { render (out, from, count, now); });

        for (auto& source : sources)
        {
            source.increment.endBlock();

            for (auto& level : source.levels)
                level.endBlock();
        }
        return true;
    }

private:
    /** An oscillator with its tuning and the levels of its waves. */
    struct Source
    {
        TripleOscillator oscillator;
        Smoother increment, levels[TripleOscillator::numLanes];
        // The sine is kept before its level is applied, so PreFilterSine1 and 2 are heard even
        // with the SIN Level at 0.
        float ratio = 1, lastSine = 0;

        template <bool quintic>
        float next (float brightness, float offset = 0, float push = 0)
        {
            Quad const waves = oscillator.tick<quintic> (increment.next(), brightness, offset, push);
            lastSine = waves[TripleOscillator::sine];
            return sumOf (waves * Quad { levels[0].next(), levels[1].next(), levels[2].next(), levels[3].next() });
        }
    };

    /** No more than these glide: the gains, cutoffs and resonances, each under its parameter's index. */
    using MixerValues = VSimd<float, noiseColour + 1 - osc1Out>;

    // Takes parameter indices from osc1Out to noiseColour; others would fall outside the array.
    struct Mixer : MixerValues
    {
        Mixer (MixerValues const& values = {}) : MixerValues (values) {}
        float& operator[] (int parameter) { return lane[parameter - osc1Out]; }
        float operator[] (int parameter) const { return lane[parameter - osc1Out]; }
    };

    Mixer wantedMixer()
    {
        Mixer wanted;
        std::copy_n (&values[osc1Out], std::size (wanted.lane), wanted.lane);
        // With the sign folded into the gain, a flip of the switch glides through 0 instead of
        // clicking. The feed from the band-pass to the ladder has a gain of its own and is not
        // inverted.
        wanted[bandPass1Out] *= wanted[bandPassInvert] > 0.5f ? -1.0f : 1.0f;
        return wanted;
    }

    // The saw's weight is -1 until NegSaw goes above 0.5. At level 0.5, the switch thus sends the
    // smoother from -0.5 to 0.5.
    void updateLevel (int oscillator, int lane)
    {
        float const weight = TripleOscillator::weights (paramValue (firstNegSaw + oscillator))[lane];
        sources[oscillator].levels[lane].setTarget (weight * paramValue (blockOf (oscillator) + firstLevel + lane));
    }

    void changeOscillator (int oscillator, int row)
    {
        if (row >= firstLevel)
            return updateLevel (oscillator, row - firstLevel);

        auto const centred = [&] (int tuning) { return paramValue (blockOf (oscillator) + tuning) - 0.5f; };
        // In semitones: 60 each way, then 1 (a hundred cents), then 0.01. Semitones at 0.6, Cents
        // at 0.75 and Fine at 0.5 make 12 + 0.5 + 0 = 12.5.
        float const interval = centred (semitones) * 120 + centred (cents) * 2 + centred (fine) * 0.02f;

        sources[oscillator].ratio = Ostrak::defaultTuningScale().getIntervalRatio (interval);
        pitchDirty = true;
    }

    // Tunes the filters once per stride, then goes over to the variant compiled for the quality,
    // so that the loop over the samples has no choice to make. The depth is passed by reference
    // and so moves on from stride to stride.
    template <class Depth>
    void render (float** out, int offset, int frames, Depth& fullDepth)
    {
        mixer.duringPiece (offset, frames,
                           [&] (Mixer const& now, int from, int count)
                           {
                               float const rate = plugin->getSampleRate();
                               svf.tuning.follow (now[cutoff1], now[resonance1], rate);
                               ladder.tuning.follow (now[cutoff2], now[resonance2], rate);
                               quality.select ([&] (auto doublings, auto quintic)
                                               { render<doublings, quintic> (out, from, count, fullDepth, now); });
                           });
    }

    template <int doublings, bool quintic, class Depth>
    void render (float** out, int offset, int frames, Depth& fullDepth, Mixer const& gain)
    {
        bool const isLinear = paramValue (linearFm) > 0.5f;

        addSamples (out, offset, frames,
                    [&]
                    {
                        // All of the depth goes one way and the other gets 0. As an offset it
                        // shifts the phase for one tick; as a push it adds up in the phase and so
                        // bends the frequency.
                        float const depth = fullDepth(), offsetDepth = isLinear ? depth : 0,
                                    pushDepth = depth - offsetDepth;
                        auto const both = [&]
                        {
                            // The first oscillator runs before the second, and so is modulated by
                            // the second's previous tick. That is the sum after its wave levels
                            // but before OSC2 Out, which leaves the FM alone.
                            float const first =
                                sources[0].next<quintic> (brightness, offsetDepth * modulator, pushDepth * modulator);
                            modulator = sources[1].next<quintic> (brightness);
                            return Stereo (first, modulator);
                        };
                        return mixAndFilter (decimator.pull<doublings> (both), gain);
                    });
    }

    // Runs once per output sample, after decimation, so ring modulation, noise and filters work at
    // the plain rate.
    float mixAndFilter (Stereo oscillators, Mixer const& gain)
    {
        float const ring = oscillators[0] * oscillators[1];
        float const preMix =
            gain[noiseLevel] * noise.tick (colour)
            + (gain[ringOut] * ring + (gain[osc2Out] * oscillators[1] + gain[osc1Out] * oscillators[0]));

        // The first filter gets the mix at half level, whereas the ladder gets it in full below.
        auto const first = svf.process (0.5f * preMix);
        float const band = (float) first.band;
        // A notch only when both gains are up; with one at 0 it is a plain high-pass or low-pass.
        // The ladder is fed from this sum, so both gains act on that path too.
        float const notch = (float) first.high * gain[highPass1Out] + (float) first.matched * gain[lowPass1Out];

        auto const second = (float) ladder.process (band * gain[bandPassToLadder]
                                                    + (notch * gain[notchToLadder] + preMix * gain[preMixToLadder]));
        float const filtered = second * gain[lowPass2Out] + (band * gain[bandPass1Out] + notch);

        // The ring and the two sines pass by both filters.
        return ring * gain[ringDirect]
               + (sources[1].lastSine * gain[sine2Direct] + (sources[0].lastSine * gain[sine1Direct] + filtered));
    }

    VelmoraSettings const& settings;
    RenderQuality quality;
    Source sources[2];
    Decimator<Stereo> decimator; // the two oscillators side by side
    Gliding<float> fmGlide;
    Gliding<Mixer> mixer; // moved in strides, as the filters are costly to tune
    // The modulator is the second oscillator's last output, kept from one tick and one block to
    // the next.
    float brightness = 0, modulator = 0;
    bool isNewNote = true; // it starts at its pitch, and does not glide there

    // These run on from note to note.
    NoiseGenerator noise;
    int colour = NoiseGenerator::white;
    SaturatingSvf svf;
    TwoPoleLadder ladder;
};

Ostrak::IVoiceManager* VelmoraOsc::createVoiceManager() { return makeVoices<Voice> (this); }
} // namespace

VtoOsc* newVelmoraOsc (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info)
{
    return new VelmoraOsc (instrument, name, info);
}
} // namespace Vto
