// All plug-in types. A row is all that the engine knows of a type from outside; its file says the rest.
#include "engine/plugins/PluginFactory.h"

namespace Vto
{
namespace
{
using namespace TypeFlag;
// The first two constants share only inLayer. The third is the union of both and so covers all
// four places; taking perVoice away from it gives the second, which is how a row keeps its type
// out of single voices.
constexpr int32_t forNotes = inLayer | perVoice, once = inLayer | inInstrument | global, anywhere = once | perVoice;
} // namespace

// Declares the function of a type's file that makes a plug-in, and enters the row: id, display name, category, flags
// and, from the second on, the version. Patches name types by these ids, so their spelling is fixed.
#define TYPE(Kind, function, ...)                                                                                      \
    Creator<Kind> function;                                                                                            \
    types.push_back ({ __VA_ARGS__ });                                                                                 \
    types.back().creator = function

// Builds the whole table anew on each call. A row runs three statements: it declares the creator,
// appends the entry and sets the creator on the entry just appended. Never put a row under an if
// without braces, as only its first statement would depend on the condition. The declared function
// belongs to namespace Vto, so a row whose function is defined nowhere fails at link time. Nothing
// here looks for duplicate ids; whoever adds a row has to.
std::vector<VtoPluginInfo> PluginFactory::registerAllPlugins()
{
    std::vector<VtoPluginInfo> types;

    // Oscillators
    TYPE (VtoOsc, newSampler, "@Sampler", "Sampler", "", forNotes | deferredTask);
    // Every oscillator row has an empty category and forNotes, so oscillators are entered for
    // layers and voices but not for the instrument or global level.
    TYPE (VtoOsc, newAnalogOsc, "@Anlg", "Analog Osc", "", forNotes);
    // Versions count from 0, and the first is written by leaving the number out. The 1 at the end
    // therefore marks the second version of this type. Each type counts for itself.
    TYPE (VtoOsc, newSingleCycleOsc, "@SCycle", "Additive Osc", "", forNotes, 1);
    TYPE (VtoOsc, newWaveguideOsc, "@WGO", "Waveguide Osc", "", forNotes, 1);
    TYPE (VtoOsc, newWavetableOsc, "@WTOSC", "Wavetable Osc", "", forNotes);
    TYPE (VtoOsc, newSimpleAnalogOsc, "@SAnlg", "Analog Osc (Simple)", "", forNotes);
    TYPE (VtoOsc, newVelmoraOsc, "@Velmora", "Velmora Osc", "", forNotes);
    TYPE (VtoOsc, newTarselOsc, "@TarselOsc", "Tarsel Osc", "", forNotes);
    TYPE (VtoOsc, newModFmOsc, "@MODFM", "ModFM Osc", "", forNotes);
    TYPE (VtoOsc, newSawOsc, "@Saw", "Saw Osc", "", forNotes);
    TYPE (VtoOsc, newSquareOsc, "@Sqr", "Sqr Osc", "", forNotes);
    TYPE (VtoOsc, newTriangleOsc, "@Tri", "Tri Osc", "", forNotes);
    TYPE (VtoOsc, newFourSine, "@4SINE", "4Sine Osc", "", forNotes);
    // The 2 stands for the third version, as counting starts at 0.
    TYPE (VtoOsc, newFmOsc, "@FM4", "FM Osc", "", forNotes, 2);
    TYPE (VtoOsc, newSuperSawOsc, "@SSAW", "SuperSaw", "", forNotes);
    TYPE (VtoOsc, newNoiseOsc, "@Noise", "Noise", "", forNotes);
    // Shares deferredTask with @Sampler; no other row in the table sets it.
    TYPE (VtoOsc, newMemorySampler, "@MSAMP", "Memory Sampler", "", forNotes | deferredTask);
    TYPE (VtoOsc, newSilentOsc, "@Silent", "Silence", "", forNotes);

    // Effects
    TYPE (VtoEffect, newBusSend, "@BusSend", "Bus Send", "Routing", forNotes | global | inPlace);
    // The compiler accepts any mix of flags, so inPlace and the others have to agree with what the
    // type's own file does. Look there before changing a flag here.
    TYPE (VtoEffect, newGain, "@Gain", "Gain", "Utility", anywhere | inPlace);
    TYPE (VtoEffect, newGranularShifter, "@GranularShifter", "GranularShifter", "Utility", anywhere | inPlace);
    // This row and the two named inputs after it go without inPlace, unlike @BusSend in the same
    // category.
    TYPE (VtoEffect, newNamedOutput, "@NamedOut", "NamedOut", "Routing", anywhere);
    TYPE (VtoEffect, newNamedInput, "@NamedIn", "NamedIn", "Routing", anywhere);
    TYPE (VtoEffect, newNamedInputMixer, "@NamedInMixer", "NamedInMixer", "Routing", anywhere);
    // One of two effects that set both inPlace and midi; the other is @SampleAndHoldFX.
    TYPE (VtoEffect, newRingMod, "@RingMod", "RingMod", "Effects", anywhere | inPlace | midi);
    TYPE (VtoEffect, newSanitize, "@Sanitize", "Sanitize", "Utility", anywhere | inPlace);
    TYPE (VtoEffect, newMono, "@Mono", "Mono", "Utility", anywhere | inPlace);
    TYPE (VtoEffect, newClipper, "@Clipper", "Hard Clipper", "Distortion", anywhere | inPlace);
    TYPE (VtoEffect, newSoftClipper, "@SoftClipper", "Soft Clipper", "Distortion", anywhere | inPlace);
    TYPE (VtoEffect, newQuorvelDrive, "@QRDRV", "Quorvel Drive", "Distortion", anywhere | inPlace);
    TYPE (VtoEffect, newLimiter, "@Limiter", "Limiter", "Dynamics", anywhere | inPlace);
    TYPE (VtoEffect, newNonLinearLimiter, "@NLLimiter", "Non-Linear Limiter", "Dynamics", anywhere | inPlace);
    TYPE (VtoEffect, newQuorvelLimiter, "@QRLMT", "Quorvel Limiter", "Dynamics", anywhere | inPlace);
    // The only one of the four limiters under Dynamics without inPlace, so do not copy the flags
    // of its neighbours to it.
    TYPE (VtoEffect, newPeakLimiter, "@PeakLimiter", "Peak Limiter", "Dynamics", anywhere);
    // Id and display name need not agree. Patches hold the id, so a type is renamed for the user
    // by changing the second text only.
    TYPE (VtoEffect, newDiodeClipper, "@DiodeClipper", "Diode Drive", "Distortion", anywhere | inPlace);
    TYPE (VtoEffect, newPan, "@Pan", "Pan", "Utility", anywhere | inPlace);
    // The first of seven rows with hostsEffect: this chorus, four of the delay and grain effects
    // below, and the comb and allpass filters.
    TYPE (VtoEffect, newChorus, "@Chorus", "Vintage Chorus", "Effects", anywhere | hostsEffect);
    TYPE (VtoEffect, newEnsemble, "@Ensemble", "Ensemble Chorus", "Effects", anywhere);
    TYPE (VtoEffect, newRotarySpeaker, "@RotarySpeaker", "RotarySpeaker", "Effects", anywhere);
    TYPE (VtoEffect, newPhaser, "@Phaser", "Phaser", "Effects", anywhere);
    TYPE (VtoEffect, newStereoDelay, "@Delay", "Stereo Delay", "Effects", anywhere | hostsEffect | transport, 258);
    // Follows the transport like the other delays here, but does not set hostsEffect as the
    // stereo, modulated and fractal ones do.
    TYPE (VtoEffect, newDualDelay, "@DualDelay", "Dual Tap Delay", "Effects", anywhere | transport);
    // processesWhenBypassed is set here and for @ParallelChain only.
    TYPE (VtoEffect, newModulatedDelay, "@ModDelay", "Modulated Delay", "Effects",
          anywhere | hostsEffect | processesWhenBypassed | transport, 1);
    TYPE (VtoEffect, newGranulator, "@Granulator", "Granulator", "Effects", anywhere | hostsEffect | transport);
    TYPE (VtoEffect, newTapeStop, "@TapeStop", "Tape Stop", "Effects", anywhere | transport, 5);
    TYPE (VtoEffect, newFractalDelay, "@FracDelay", "Fractal Delay", "Effects", anywhere | hostsEffect | transport, 1);
    TYPE (VtoEffect, newWaveguide, "@Waveguide", "Waveguide", "Effects", anywhere);
    // The doubled backslash is C++ escaping: the category text itself reads Filters, one
    // backslash, Multi. Write it doubled in new rows as well, since a single one would start an
    // escape sequence.
    TYPE (VtoEffect, newSvf12, "@SVF", "2-pole SVF multi", "Filters\\Multi", anywhere);
    // The 2 in this id is not the number of poles: @SVF has two and @SVF2 has four.
    TYPE (VtoEffect, newSvf24, "@SVF2", "4-pole SVF multi", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newSh101Filter, "@SH101F", "SH101 Filter", "Filters\\LP", anywhere);
    TYPE (VtoEffect, newQuorvelVa1Filter, "@QRLFVA1", "Quorvel VA1 Filter", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newQuorvelSvfFilter, "@QRLFSVF", "Quorvel SVF Filter", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newQuorvelKorg35Filter, "@QRLFKorg35", "Quorvel Korg35 Filter", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newQuorvelKeshFilter, "@QRLFKesh", "Quorvel Kesh Filter", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newQuorvelDiodeFilter, "@QRLFDiode", "Quorvel Diode Filter", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newTransistorFilter, "@TRANSFLT", "Transistor", "Filters\\LP", anywhere);
    // Another pair that is easy to mix up: @TRF0 is the filter with 12 dB, and @TRF without a
    // digit is the one with 24 dB.
    TYPE (VtoEffect, newButterworth12, "@TRF0", "Butter -12dB", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newButterworth24, "@TRF", "Butter -24dB", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newDrivenLowPass, "@TEVF", "Driven Low Pass", "Filters\\LP", anywhere);
    TYPE (VtoEffect, newOtaFilter, "@OTAF", "Jupiter Filter", "Filters\\Multi", anywhere);
    // Listed under Multi although its id ends like that of @2PLP, which is listed under LP. The
    // category text decides the grouping, not the id.
    TYPE (VtoEffect, newOnePoleFilter, "@1PLP", "1-Pole multi", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newRcFilter, "@RCSMPL", "RC multi (fast)", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newTwoPolesLowpass, "@2PLP", "2-Poles LP", "Filters\\LP", anywhere);
    // The only row in the HP group; without it that category would no longer occur.
    TYPE (VtoEffect, newTwoZeroesHighpass, "@2ZHP", "2-Zeroes HP", "Filters\\HP", anywhere);
    TYPE (VtoEffect, newDiodeFilter, "@DIOD", "Diode Low Pass", "Filters\\LP", anywhere);
    TYPE (VtoEffect, newXPanderFilter, "@XPANDF", "XPander Filter", "Filters\\Multi", anywhere);
    TYPE (VtoEffect, newFormantFilter, "@Formant", "Formant filter", "Filters\\Others", anywhere);
    // Comb and allpass are the only two filter rows with hostsEffect.
    TYPE (VtoEffect, newCombFilter, "@COMB", "Comb", "Filters\\Others", anywhere | hostsEffect);
    TYPE (VtoEffect, newAllpassFilter, "@Allpass", "Allpass", "Filters\\Others", anywhere | hostsEffect);
    // Known by three names: patches say @ParallelChain, the user sees FX Group, and the code calls
    // newEffectGroup. Search for all three when tracing this type.
    TYPE (VtoEffect, newEffectGroup, "@ParallelChain", "FX Group", "Routing", anywhere | midi | processesWhenBypassed);
    // Names its two places one by one because no constant above covers just these: it is left out
    // of layers and voices. @BusSend is entered the other way, for every place except
    // inInstrument. No other row sets the bus flag.
    TYPE (VtoEffect, newEffectsBus, "@FxBus", "FX Bus", "Routing", inInstrument | global | midi | bus);
    TYPE (VtoEffect, newCrossover2, "@Crossover2", "Crossover (2 bands)", "Routing", anywhere | midi);
    // The id without a digit is the crossover with three bands, between @Crossover2 and
    // @Crossover4. A lookup must compare whole ids, as this one is the beginning of both others.
    TYPE (VtoEffect, newCrossover3, "@Crossover", "Crossover (3 bands)", "Routing", anywhere | midi);
    TYPE (VtoEffect, newCrossover4, "@Crossover4", "Crossover (4 bands)", "Routing", anywhere | midi);
    TYPE (VtoEffect, newMidSideProcessor, "@MSPR", "Mid-Side Processor", "Routing", anywhere | midi);
    TYPE (VtoEffect, newTube, "@Tube", "Tube", "Distortion", anywhere | inPlace);
    TYPE (VtoEffect, newCompressor, "@Compressor", "Compressor", "Dynamics", anywhere);
    // From here on some effects use once in place of anywhere, which differs by perVoice alone.
    // The plain compressor above may run in a voice, but the two sidechain types may not.
    TYPE (VtoEffect, newSidechainCompressor, "@SidechainCompressor", "Sidechain Compressor", "Dynamics", once);
    TYPE (VtoEffect, newSidechainGain, "@SidechainGain", "Sidechain Gain", "Dynamics", once);
    // Both algorithmic reverbs are kept out of voices and set transport; only the second of them
    // sets inPlace as well.
    TYPE (VtoEffect, newMatrixReverb, "@MVERB", "Matrix Reverb", "Reverb", once | transport);
    TYPE (VtoEffect, newWendleReverb, "@WDLVB", "WendleReverb", "Reverb", once | inPlace | transport);
    TYPE (VtoEffect, newWah, "@Wah", "Wah", "Filters\\Others", anywhere);
    TYPE (VtoEffect, newThreeBandEq, "@3BEQ", "3-band EQ", "EQ", anywhere);
    TYPE (VtoEffect, newMultiBandEq, "@MBEQ", "Multi-band EQ", "EQ", anywhere, 3);
    // Starts the rows with analysisOnly, nine in all. Each of them uses once, so none is entered
    // for single voices.
    TYPE (VtoEffect, newVuMeter, "@FXVU", "Vu-Meter", "Utility", once | inPlace | analysisOnly);
    // This row and @2dvs are the two with analysisOnly that do not set inPlace.
    TYPE (VtoEffect, newAudioCapture, "@FXCAPTURE", "Audio Capture", "Utility", once | analysisOnly);
    TYPE (VtoEffect, newEnvelopeFollower, "@ENVFL", "Envelope Follower", "Analysis", once | inPlace | analysisOnly);
    TYPE (VtoEffect, newRmsEstimation, "@RMSEST", "RMS Estimation", "Analysis", once | inPlace | analysisOnly);
    TYPE (VtoEffect, newZeroCrossingExtractor, "@ZCEXT", "Zero Crossing Extractor", "Analysis",
          once | inPlace | analysisOnly);
    TYPE (VtoEffect, newSignalVisualizer, "@SVIS", "Signal Visualizer", "Utility", once | inPlace | analysisOnly);
    TYPE (VtoEffect, newTwoDVisualizer, "@2dvs", "2D-Visualizer", "Utility", once | analysisOnly);
    TYPE (VtoEffect, newSpectrumVisualizer, "@SPVIS", "Spectrum Visualizer", "Utility", once | inPlace | analysisOnly);
    TYPE (VtoEffect, newPitchDetection, "@XTRHPS", "Pitch Detection", "Analysis", once | inPlace | analysisOnly);
    TYPE (VtoEffect, newBitCrush, "@Bitcrush", "Bit Crusher", "Effects", anywhere | inPlace);
    TYPE (VtoEffect, newDecimator, "@Decimator", "Decimator", "Effects", anywhere | inPlace);
    // Not to be confused with the modulator nS&H, whose display name is nearly the same: this one
    // is an effect, with a creator of another kind.
    TYPE (VtoEffect, newSampleAndHoldEffect, "@SampleAndHoldFX", "Sample And Hold", "Effects",
          anywhere | inPlace | midi);
    TYPE (VtoEffect, newSlowdown, "@Slowdown", "Slowdown", "Effects", anywhere | inPlace);
    // The five shapers from here to @CustomShaper carry the same category and flags.
    TYPE (VtoEffect, newSineShaper, "@SineShaper", "Sine Shaper", "Distortion", anywhere | inPlace);
    TYPE (VtoEffect, newWaveFolder, "@WaveFolder", "Wave Folder", "Distortion", anywhere | inPlace);
    TYPE (VtoEffect, newRectifier, "@Rectifier", "Rectifier", "Distortion", anywhere | inPlace);
    TYPE (VtoEffect, newDriveShaper, "@DriveShaper", "Drive Shaper", "Distortion", anywhere | inPlace);
    TYPE (VtoEffect, newCustomShaper, "@CustomShaper", "Custom Shaper", "Distortion", anywhere | inPlace);
    // The only row under Reverb that includes perVoice; the two reverbs further up use once.
    TYPE (VtoEffect, newConvolver, "@Convolver", "Convolver", "Reverb", anywhere | transport);

    // Effects that run a module of the synth-effect library
    TYPE (VtoEffect, newSynthEffect, "@Qz4AmpSimulator", "AmpSimulator", "Qz4", once | transport);
    // Every row in this block names the same creator. Declaring a function again with the same
    // type is legal C++, so the macro can repeat it. Category and flags are equal throughout and
    // no row gives a version, so only the id and the display name differ. The function alone thus
    // does not say which module is wanted; in the row, that is what the id is for.
    TYPE (VtoEffect, newSynthEffect, "@Qz4AnimatedReverb", "Animated Reverb", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4AutoTune", "AutoTune", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Chorus", "Chorus", "Qz4", once | transport);
    // Display names are not unique: Compressor, Decimator, Phaser and RotarySpeaker each occur in
    // this block and again among the effects above. Use the id wherever one certain type is meant.
    TYPE (VtoEffect, newSynthEffect, "@Qz4Compressor", "Compressor", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DattorroReverb", "Dattoro Reverb", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DattorroReverbSimplified", "Dattoro Reverb (no octaves)", "Qz4",
          once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Decimator", "Decimator", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DeEsser", "DeEsser", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Delay", "Delay", "Qz4", once | transport);
    // The id has Diffuser where the display name has Diffusor, while the next row uses the second
    // form in both. Copy ids letter by letter instead of deriving them from the display name.
    TYPE (VtoEffect, newSynthEffect, "@Qz4DiffuserDelay", "DiffusorDelay", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DiffusorDelayMKII", "DiffusorDelayMKII", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DigitalDistortion", "DigitalDistortion", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DimensionChorus", "DimensionChorus", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DiodeClip", "DiodeClip", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Distortion", "Distortion", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DJDelay", "DJDelay", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DoubleVibrato", "DoubleVibrato", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Dyn3Compressor", "Dyn3Compressor", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4DynamicDelay", "DynamicDelay", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4EconomyReverb", "EconomyReverb", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Enhancer", "Enhancer", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Ensemble", "Ensemble", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Expander", "Expander", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4FilterTapDelay", "FilterTapDelay", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4FinalDelay", "FinalDelay", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Flanger", "Flanger", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4CadrelMKII", "CadrelMKII", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4FrequencyShifter", "FrequencyShifter", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4FuzzWah", "FuzzWah", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Gate", "Gate", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4GrainCloud", "GrainCloud", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4GraphicEQ", "GraphicEQ", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4HalfSpeed", "HalfSpeed", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4HarmonicEQ", "HarmonicEQ", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Glorn", "Glorn", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4JunoChorus", "JunoChorus", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4KillEQ", "KillEQ", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Maximizer", "Maximizer", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4ModReverb", "ModReverb", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4MultiChorus", "MultiChorus", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4MultiTapDelay", "MultiTapDelay", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4NoiseGate", "NoiseGate", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4NonLinearReverb", "NonLinearReverb", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4ParametricEQ", "ParametricEQ", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Phaser", "Phaser", "Qz4", once | transport);
    // This type and the next are separate entries, and this id is the beginning of the next one,
    // so comparing only a prefix would confuse them.
    TYPE (VtoEffect, newSynthEffect, "@Qz4PitchShift", "PitchShift", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4PitchShifter", "PitchShifter", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4ProfiledDistortion", "ProfiledDistortion", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4ProfiledEQ", "ProfiledEQ", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Pumper", "Pumper", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4RotarySpeaker", "RotarySpeaker", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4SafetyLimiter", "SafetyLimiter", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Spectral", "Spectral", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4SpringReverb", "SpringReverb", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4StereoPanTrim", "StereoPanTrim", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4StereoReverb", "StereoReverb", "Qz4", once | transport);
    // Again an id that continues another, @Qz4StereoReverb, and again a type of its own.
    TYPE (VtoEffect, newSynthEffect, "@Qz4StereoReverbSimplified", "StereoReverbSimplified", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4StereoWidth", "StereoWidth", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Stutter", "Stutter", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4TalkBox", "TalkBox", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4TapeDelay", "TapeDelay", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4ThreeBandEQ", "ThreeBandEQ", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Transient", "Transient", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4TubeDrive", "TubeDrive", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4TessenDelay", "TessenDelay", "Qz4", once | transport);
    // A different type from @Chorus, which is shown to the user as Vintage Chorus with a space.
    TYPE (VtoEffect, newSynthEffect, "@Qz4VintageChorus", "VintageChorus", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4VintageFilter", "VintageFilter", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4VintageFlanger", "VintageFlanger", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4VintagePhaser", "VintagePhaser", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4VintageTremolo", "VintageTremolo", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Vinyl", "Vinyl", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4VinylNoise", "VinylNoise", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4VocalDoubler", "VocalDoubler", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4VocalHarmonizer", "VocalHarmonizer", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4Vocoder", "Vocoder", "Qz4", once | transport);
    TYPE (VtoEffect, newSynthEffect, "@Qz4VolumeMods", "VolumeMods", "Qz4", once | transport);

    // Modulators
    TYPE (VtoModulator, newRandom, "lRAND", "Random", "Math", anywhere);
    // Modulator ids do not all start with @ as those of oscillators and effects do. Whatever the
    // first letter is, it belongs to the id. No modulator sets transport, not even the LFOs.
    TYPE (VtoModulator, newLfo, "lLFO", "LFO", "LFOs", anywhere);
    // Sets midi in addition, which the plain LFO does not. It is the only row under LFOs that
    // does.
    TYPE (VtoModulator, newExtendedLfo, "lLFX", "LFO (extended)", "LFOs", anywhere | midi);
    TYPE (VtoModulator, newFastSineLfo, "lFSLFO", "Fast Sine LFO", "LFOs", anywhere);
    TYPE (VtoModulator, newRosslerLfo, "RosslerLfo", "Rossler LFO", "LFOs", anywhere);
    TYPE (VtoModulator, newLorenzLfo, "LorenzLfo", "Lorenz LFO", "LFOs", anywhere);
    TYPE (VtoModulator, newAdsr, "@ADSR", "Envelope", "Envelopes", anywhere | midi);
    TYPE (VtoModulator, newExtendedEnvelope, "@ADSRxt", "Envelope (extended)", "Envelopes", anywhere | midi);
    // Unlike the two envelopes above in the same category, the ramp goes without midi.
    TYPE (VtoModulator, newRamp, "@Ramp", "Ramp", "Envelopes", anywhere);
    TYPE (VtoModulator, newFlipFlop, "@FlipFlop", "FlipFlop", "LFOs", anywhere);
    // One of three modulators limited to forNotes, next to release velocity and poly pressure. All
    // three deal with values that MIDI sends for a single key.
    TYPE (VtoModulator, newVelocity, "nVel", "Velocity", "MIDI", forNotes | midi);
    TYPE (VtoModulator, newReleaseVelocity, "nOffVel", "Release Velocity", "MIDI", forNotes);
    // This counter and the next use once, so they are not entered for voices. Only the second sets
    // midi.
    TYPE (VtoModulator, newNoteCount, "nCnt", "Note Count", "MIDI", once);
    TYPE (VtoModulator, newIncrementalCounter, "nICnt", "Incremental Counter", "MIDI", once | midi);
    TYPE (VtoModulator, newMidiController, "nCC", "MIDI CC", "MIDI", anywhere | midi);
    TYPE (VtoModulator, newPitchBend, "nBend", "Pitch Bend", "MIDI", anywhere | midi);
    // MIDI sends this pressure for a whole channel, and the row allows every place. Poly pressure
    // below comes with a key number and is limited to layers and voices.
    TYPE (VtoModulator, newAftertouch, "nAft", "Aftertouch", "MIDI", anywhere | midi);
    TYPE (VtoModulator, newPolyPressure, "nPAft", "Poly Pressure", "MIDI", forNotes | midi);
    TYPE (VtoModulator, newNoteNumber, "nPos", "Note Number", "MIDI", anywhere | midi);
    TYPE (VtoModulator, newStepper, "lSTEP", "Stepper", "Other", anywhere);
    TYPE (VtoModulator, newInterpolator, "lInterp", "Interpolator", "Math", anywhere);
    // The only modulator row that gives a version.
    TYPE (VtoModulator, newFreedraw, "lFreeDrawStepper", "Freedraw", "LFOs", anywhere, 1);
    TYPE (VtoModulator, newMacro, "lMAC", "Macro", "Utility", anywhere);
    // Snapshots and the X/Y control leave out perVoice, unlike the modulators around them. Besides
    // these, only the two note counters and the clock do so.
    TYPE (VtoModulator, newSnapshots, "lSNAP", "Snapshots", "Utility", once);
    TYPE (VtoModulator, newXYControl, "lXY", "X/Y", "Other", once);
    TYPE (VtoModulator, newSmoother, "@SMO", "Smoother", "Utility", anywhere);
    TYPE (VtoModulator, newLag, "@LAG", "Lag", "Utility", anywhere);
    TYPE (VtoModulator, newScaler, "nShap", "Scaler", "Math", anywhere);
    TYPE (VtoModulator, newQuantizer, "nQuant", "Quantizer", "Math", anywhere);
    TYPE (VtoModulator, newOutputSelector, "nVSelector", "Output Selector", "Routing", anywhere);
    TYPE (VtoModulator, newValueMapper, "nValueMapper", "Value Mapper", "Routing", anywhere);
    TYPE (VtoModulator, newBitOperator, "nBitOperator", "Bitwise Operators", "Routing", anywhere);
    TYPE (VtoModulator, newComparator, "nComparator", "Comparator", "Math", anywhere);
    TYPE (VtoModulator, newInverter, "nInverter", "Inverter", "Math", anywhere);
    TYPE (VtoModulator, newValuePulse, "nVPulse", "Value Pulse", "Math", anywhere);
    TYPE (VtoModulator, newDifferentiator, "nDifferentiator", "Differentiator", "Math", anywhere);
    TYPE (VtoModulator, newValueSampler, "nS&H", "Sample & Hold", "Math", anywhere);
    TYPE (VtoModulator, newMultiplier, "nMultiplier", "Multiplier", "Math", anywhere);
    TYPE (VtoModulator, newQMod, "nQMod", "Q-Mod", "Utility", anywhere);
    // The category is only a text for grouping and implies no flag: this row is listed under MIDI
    // without setting midi, as are release velocity and note count.
    TYPE (VtoModulator, newBeatClock, "bClk", "Clock", "MIDI", once);
    TYPE (VtoModulator, newMerger, "nMerger", "Merger", "Math", anywhere);
    TYPE (VtoModulator, newAdder, "nAdder", "Adder", "Math", anywhere);

    // Utilities
    TYPE (VtoUtility, newPanelPresetControl, "lppres", "Panel Preset", "Utility", once);
    // Both utilities use once. Their kind has a creator type of its own, so a function written for
    // an effect or modulator has to match that type before it can be entered here.
    TYPE (VtoUtility, newModulationMatrixSlot, "@ModMatrixSlot", "Mod Matrix Slot", "Utility", once);

    // MIDI players
    TYPE (VtoMidiPlayer, newMidiLayerGroupFilter, "@MidiLayerGroupFilter", "Group Filtering", "Filtering",
          inLayer | global);
    // The MIDI players from here down all use once. Only the group filter above differs: it names
    // inLayer and global and so leaves out inInstrument. No player row includes perVoice or sets
    // midi.
    TYPE (VtoMidiPlayer, newMidiStringArticulation, "@MidiStringArticulation", "String Articulation", "Filtering",
          once);
    TYPE (VtoMidiPlayer, newMidiNoteFilter, "@MidiNoteFilter", "Midi Note Filtering", "Filtering", once);
    TYPE (VtoMidiPlayer, newMidiChannelFilter, "@MidiChannelFilter", "Midi Channel Filtering", "Filtering", once);
    // Players that do not filter have an empty category, like the oscillators; the text is left
    // empty rather than dropped, because the flags are the fourth value in a row and would
    // otherwise move up into its place.
    TYPE (VtoMidiPlayer, newMidiNoteDelay, "@MidiNoteDelay", "Midi Note Delay", "", once);
    TYPE (VtoMidiPlayer, newMidiChord, "@MidiChord", "Midi Chord", "", once);
    TYPE (VtoMidiPlayer, newMidiPadPlayer, "@MidiPadPlayer", "Midi Pad", "", once);
    TYPE (VtoMidiPlayer, newMidiArpeggiator, "@MidiArpeggiator", "Midi Arpeggiator", "", once);
    TYPE (VtoMidiPlayer, newMidiStepAnimator, "@MidiStepAnimator", "Midi Step Animator", "", once);
    TYPE (VtoMidiPlayer, newMidiSequencer, "@MidiSequencer", "Midi Sequencer", "", once);
    TYPE (VtoMidiPlayer, newMidiVelocityScaler, "@MidiVelocityScaler", "Midi Velocity Scaler", "", once);
    TYPE (VtoMidiPlayer, newMidiTransposer, "@MidiTransposer", "Midi Transposer", "", once);
    TYPE (VtoMidiPlayer, newMidiScaleTransposer, "@MidiScaleTransposer", "Midi Scale Transposer", "", once);
    // Belongs to Filtering with the filters further up, although it stands last; the category does
    // not depend on the order of the rows.
    TYPE (VtoMidiPlayer, newMidiCCFilter, "@MidiCCFilter", "Midi CC Filtering", "Filtering", once);

    // The entries keep the order of the rows above, and each already has its creator.
    return types;
}

} // namespace Vto
