// The types that can be created, folder by folder: the id of a type's row in the type table, and the function that
// its file defines.
#include "engine/plugins/PluginFactory.h"
#include "synthfx/adapters/SynthEffects.h"

namespace Vto
{

// Declares the function and enters it.
#define TYPE(Kind, id, creator)                                                                                        \
    Creator<Kind> creator;                                                                                             \
    add (id, creator)

void PluginFactory::registerAllPlugins()
{
    // effects/analysis
    TYPE (VtoEffect, "@FXCAPTURE", newAudioCapture);
    TYPE (VtoEffect, "@ENVFL", newEnvelopeFollower);
    TYPE (VtoEffect, "@RMSEST", newRmsEstimation);
    TYPE (VtoEffect, "@FXVU", newVuMeter);
    TYPE (VtoEffect, "@XTRHPS", newPitchDetection);
    TYPE (VtoEffect, "@ZCEXT", newZeroCrossingExtractor);
    TYPE (VtoEffect, "@2dvs", newTwoDVisualizer);
    TYPE (VtoEffect, "@SVIS", newSignalVisualizer);
    TYPE (VtoEffect, "@SPVIS", newSpectrumVisualizer);

    // effects/convolution
    TYPE (VtoEffect, "@Convolver", newConvolver);

    // effects/delay
    TYPE (VtoEffect, "@TapeStop", newTapeStop);
    TYPE (VtoEffect, "@Slowdown", newSlowdown);
    TYPE (VtoEffect, "@Waveguide", newWaveguide);
    TYPE (VtoEffect, "@ModDelay", newModulatedDelay);
    TYPE (VtoEffect, "@FracDelay", newFractalDelay);
    TYPE (VtoEffect, "@GranularShifter", newGranularShifter);
    TYPE (VtoEffect, "@Granulator", newGranulator);
    TYPE (VtoEffect, "@Delay", newStereoDelay);
    TYPE (VtoEffect, "@DualDelay", newDualDelay);

    // effects/distortion
    TYPE (VtoEffect, "@Bitcrush", newBitCrush);
    TYPE (VtoEffect, "@Decimator", newDecimator);
    TYPE (VtoEffect, "@Rectifier", newRectifier);
    TYPE (VtoEffect, "@Clipper", newClipper);
    TYPE (VtoEffect, "@DiodeClipper", newDiodeClipper);
    TYPE (VtoEffect, "@CustomShaper", newCustomShaper);
    TYPE (VtoEffect, "@DriveShaper", newDriveShaper);
    TYPE (VtoEffect, "@QRDRV", newQuorvelDrive);
    TYPE (VtoEffect, "@SineShaper", newSineShaper);
    TYPE (VtoEffect, "@SoftClipper", newSoftClipper);
    TYPE (VtoEffect, "@WaveFolder", newWaveFolder);
    TYPE (VtoEffect, "@Tube", newTube);

    // effects/dynamics
    TYPE (VtoEffect, "@SidechainGain", newSidechainGain);
    TYPE (VtoEffect, "@QRLMT", newQuorvelLimiter);
    TYPE (VtoEffect, "@Compressor", newCompressor);
    TYPE (VtoEffect, "@SidechainCompressor", newSidechainCompressor);
    TYPE (VtoEffect, "@Limiter", newLimiter);
    TYPE (VtoEffect, "@NLLimiter", newNonLinearLimiter);
    TYPE (VtoEffect, "@PeakLimiter", newPeakLimiter);

    // effects/equalisers
    TYPE (VtoEffect, "@MBEQ", newMultiBandEq);
    TYPE (VtoEffect, "@3BEQ", newThreeBandEq);

    // effects/modulation
    TYPE (VtoEffect, "@Phaser", newPhaser);
    TYPE (VtoEffect, "@Chorus", newChorus);
    TYPE (VtoEffect, "@Ensemble", newEnsemble);
    TYPE (VtoEffect, "@RingMod", newRingMod);
    TYPE (VtoEffect, "@RotarySpeaker", newRotarySpeaker);
    TYPE (VtoEffect, "@SampleAndHoldFX", newSampleAndHoldEffect);

    // effects/reverb
    TYPE (VtoEffect, "@MVERB", newMatrixReverb);
    TYPE (VtoEffect, "@WDLVB", newWendleReverb);

    // effects/routing
    TYPE (VtoEffect, "@ParallelChain", newEffectGroup);
    TYPE (VtoEffect, "@FxBus", newEffectsBus);
    TYPE (VtoEffect, "@BusSend", newBusSend);
    TYPE (VtoEffect, "@NamedOut", newNamedOutput);
    TYPE (VtoEffect, "@NamedIn", newNamedInput);
    TYPE (VtoEffect, "@NamedInMixer", newNamedInputMixer);
    TYPE (VtoEffect, "@Crossover2", newCrossover2);
    TYPE (VtoEffect, "@Crossover", newCrossover3);
    TYPE (VtoEffect, "@Crossover4", newCrossover4);
    TYPE (VtoEffect, "@MSPR", newMidSideProcessor);

    // effects/utility
    TYPE (VtoEffect, "@Gain", newGain);
    TYPE (VtoEffect, "@Mono", newMono);
    TYPE (VtoEffect, "@Pan", newPan);
    TYPE (VtoEffect, "@Sanitize", newSanitize);

    // filters
    TYPE (VtoEffect, "@TEVF", newDrivenLowPass);
    TYPE (VtoEffect, "@TRF0", newButterworth12);
    TYPE (VtoEffect, "@TRF", newButterworth24);
    TYPE (VtoEffect, "@TRANSFLT", newTransistorFilter);
    TYPE (VtoEffect, "@OTAF", newOtaFilter);
    TYPE (VtoEffect, "@SH101F", newSh101Filter);
    TYPE (VtoEffect, "@SVF", newSvf12);
    TYPE (VtoEffect, "@SVF2", newSvf24);
    TYPE (VtoEffect, "@1PLP", newOnePoleFilter);
    TYPE (VtoEffect, "@RCSMPL", newRcFilter);
    TYPE (VtoEffect, "@2PLP", newTwoPolesLowpass);
    TYPE (VtoEffect, "@2ZHP", newTwoZeroesHighpass);
    TYPE (VtoEffect, "@DIOD", newDiodeFilter);
    TYPE (VtoEffect, "@Formant", newFormantFilter);
    TYPE (VtoEffect, "@COMB", newCombFilter);
    TYPE (VtoEffect, "@Allpass", newAllpassFilter);
    TYPE (VtoEffect, "@Wah", newWah);

    // filters/va
    TYPE (VtoEffect, "@QRLFVA1", newQuorvelVa1Filter);
    TYPE (VtoEffect, "@QRLFSVF", newQuorvelSvfFilter);
    TYPE (VtoEffect, "@QRLFKorg35", newQuorvelKorg35Filter);
    TYPE (VtoEffect, "@QRLFKesh", newQuorvelKeshFilter);
    TYPE (VtoEffect, "@QRLFDiode", newQuorvelDiodeFilter);

    // filters/xpander
    TYPE (VtoEffect, "@XPANDF", newXPanderFilter);

    // instrument
    TYPE (VtoUtility, "lppres", newPanelPresetControl);
    TYPE (VtoUtility, "@ModMatrixSlot", newModulationMatrixSlot);

    // midi
    TYPE (VtoMidiPlayer, "@MidiLayerGroupFilter", newMidiLayerGroupFilter);
    TYPE (VtoMidiPlayer, "@MidiStringArticulation", newMidiStringArticulation);
    TYPE (VtoMidiPlayer, "@MidiNoteFilter", newMidiNoteFilter);
    TYPE (VtoMidiPlayer, "@MidiChannelFilter", newMidiChannelFilter);
    TYPE (VtoMidiPlayer, "@MidiNoteDelay", newMidiNoteDelay);
    TYPE (VtoMidiPlayer, "@MidiChord", newMidiChord);
    TYPE (VtoMidiPlayer, "@MidiPadPlayer", newMidiPadPlayer);
    TYPE (VtoMidiPlayer, "@MidiArpeggiator", newMidiArpeggiator);
    TYPE (VtoMidiPlayer, "@MidiStepAnimator", newMidiStepAnimator);
    TYPE (VtoMidiPlayer, "@MidiSequencer", newMidiSequencer);
    TYPE (VtoMidiPlayer, "@MidiVelocityScaler", newMidiVelocityScaler);
    TYPE (VtoMidiPlayer, "@MidiTransposer", newMidiTransposer);
    TYPE (VtoMidiPlayer, "@MidiScaleTransposer", newMidiScaleTransposer);
    TYPE (VtoMidiPlayer, "@MidiCCFilter", newMidiCCFilter);

    // modulators
    TYPE (VtoModulator, "nQMod", newQMod);
    TYPE (VtoModulator, "@LAG", newLag);
    TYPE (VtoModulator, "@SMO", newSmoother);
    TYPE (VtoModulator, "lMAC", newMacro);

    // modulators/envelope
    TYPE (VtoModulator, "@ADSR", newAdsr);
    TYPE (VtoModulator, "@ADSRxt", newExtendedEnvelope);
    TYPE (VtoModulator, "@Ramp", newRamp);
    TYPE (VtoModulator, "@FlipFlop", newFlipFlop);

    // modulators/lfo
    TYPE (VtoModulator, "lLFO", newLfo);
    TYPE (VtoModulator, "lLFX", newExtendedLfo);
    TYPE (VtoModulator, "lFSLFO", newFastSineLfo);
    TYPE (VtoModulator, "LorenzLfo", newLorenzLfo);
    TYPE (VtoModulator, "RosslerLfo", newRosslerLfo);
    TYPE (VtoModulator, "lRAND", newRandom);

    // modulators/math
    TYPE (VtoModulator, "nAdder", newAdder);
    TYPE (VtoModulator, "nComparator", newComparator);
    TYPE (VtoModulator, "nDifferentiator", newDifferentiator);
    TYPE (VtoModulator, "nInverter", newInverter);
    TYPE (VtoModulator, "nMerger", newMerger);
    TYPE (VtoModulator, "nMultiplier", newMultiplier);
    TYPE (VtoModulator, "nVPulse", newValuePulse);
    TYPE (VtoModulator, "nQuant", newQuantizer);
    TYPE (VtoModulator, "nS&H", newValueSampler);
    TYPE (VtoModulator, "nVSelector", newOutputSelector);
    TYPE (VtoModulator, "nShap", newScaler);
    TYPE (VtoModulator, "nBitOperator", newBitOperator);
    TYPE (VtoModulator, "nValueMapper", newValueMapper);

    // modulators/midi
    TYPE (VtoModulator, "bClk", newBeatClock);
    TYPE (VtoModulator, "nAft", newAftertouch);
    TYPE (VtoModulator, "nPAft", newPolyPressure);
    TYPE (VtoModulator, "nBend", newPitchBend);
    TYPE (VtoModulator, "nCC", newMidiController);
    TYPE (VtoModulator, "nPos", newNoteNumber);
    TYPE (VtoModulator, "nVel", newVelocity);
    TYPE (VtoModulator, "nOffVel", newReleaseVelocity);
    TYPE (VtoModulator, "nCnt", newNoteCount);
    TYPE (VtoModulator, "nICnt", newIncrementalCounter);

    // modulators/steps
    TYPE (VtoModulator, "lSTEP", newStepper);
    TYPE (VtoModulator, "lFreeDrawStepper", newFreedraw);
    TYPE (VtoModulator, "lInterp", newInterpolator);
    TYPE (VtoModulator, "lSNAP", newSnapshots);
    TYPE (VtoModulator, "lXY", newXYControl);

    // oscillators
    TYPE (VtoOsc, "@4SINE", newFourSine);
    TYPE (VtoOsc, "@Noise", newNoiseOsc);
    TYPE (VtoOsc, "@Saw", newSawOsc);
    TYPE (VtoOsc, "@Silent", newSilentOsc);
    TYPE (VtoOsc, "@Sqr", newSquareOsc);
    TYPE (VtoOsc, "@SSAW", newSuperSawOsc);
    TYPE (VtoOsc, "@Tri", newTriangleOsc);

    // oscillators/analog
    TYPE (VtoOsc, "@Anlg", newAnalogOsc);
    TYPE (VtoOsc, "@SAnlg", newSimpleAnalogOsc);
    TYPE (VtoOsc, "@TarselOsc", newTarselOsc);
    TYPE (VtoOsc, "@Velmora", newVelmoraOsc);

    // oscillators/fm
    TYPE (VtoOsc, "@FM4", newFmOsc);
    TYPE (VtoOsc, "@MODFM", newModFmOsc);

    // oscillators/sample
    TYPE (VtoOsc, "@MSAMP", newMemorySampler);
    TYPE (VtoOsc, "@Sampler", newSampler);

    // oscillators/wavetable
    TYPE (VtoOsc, "@SCycle", newSingleCycleOsc);
    TYPE (VtoOsc, "@WGO", newWaveguideOsc);
    TYPE (VtoOsc, "@WTOSC", newWavetableOsc);

    // synthfx/adapters
    for (auto const& [id, creator] : listSynthEffects())
        add (id, creator);
}

} // namespace Vto
