#include "synthfx/Catalogue.h"

#include "synthfx/delay/DJDelay.h"
#include "synthfx/delay/Delay.h"
#include "synthfx/delay/DiffuserDelay.h"
#include "synthfx/delay/FilterTapDelay.h"
#include "synthfx/delay/FinalDelay.h"
#include "synthfx/delay/GrainCloud.h"
#include "synthfx/delay/HalfSpeed.h"
#include "synthfx/delay/MultiTapDelay.h"
#include "synthfx/delay/Stutter.h"
#include "synthfx/delay/TapeDelay.h"
#include "synthfx/delay/TessenDelay.h"
#include "synthfx/drive/DriveEffects.h"
#include "synthfx/dynamics/Compressor.h"
#include "synthfx/dynamics/DynamicsEffects.h"
#include "synthfx/eq/EqEffects.h"
#include "synthfx/lofi/CadrelMKII.h"
#include "synthfx/lofi/DigitalDistortion.h"
#include "synthfx/lofi/DoubleVibrato.h"
#include "synthfx/lofi/ProfiledDistortion.h"
#include "synthfx/lofi/ProfiledEQ.h"
#include "synthfx/lofi/VinylNoise.h"
#include "synthfx/lofi/VolumeMods.h"
#include "synthfx/modulation/Chorus.h"
#include "synthfx/modulation/DimensionChorus.h"
#include "synthfx/modulation/Ensemble.h"
#include "synthfx/modulation/Flanger.h"
#include "synthfx/modulation/JunoChorus.h"
#include "synthfx/modulation/MultiChorus.h"
#include "synthfx/modulation/Phaser.h"
#include "synthfx/modulation/RotarySpeaker.h"
#include "synthfx/modulation/VintageChorus.h"
#include "synthfx/modulation/VintageFlanger.h"
#include "synthfx/modulation/VintagePhaser.h"
#include "synthfx/modulation/VintageTremolo.h"
#include "synthfx/pitch/AutoTune.h"
#include "synthfx/pitch/PitchShifter.h"
#include "synthfx/pitch/VocalDoubler.h"
#include "synthfx/pitch/VocalHarmonizer.h"
#include "synthfx/reverb/AnimatedReverb.h"
#include "synthfx/reverb/EconomyReverb.h"
#include "synthfx/reverb/NonLinearReverb.h"
#include "synthfx/reverb/PlateReverbs.h"
#include "synthfx/reverb/SpringReverb.h"
#include "synthfx/reverb/StereoReverb.h"
#include "synthfx/spectral/FrequencyShifter.h"
#include "synthfx/spectral/PitchShift.h"
#include "synthfx/spectral/Spectral.h"
#include "synthfx/spectral/TalkBox.h"
#include "synthfx/spectral/Vocoder.h"
#include "synthfx/stereo/StereoEffects.h"

namespace Belvik::Qz4M
{
namespace
{
template <typename Module, auto... options>
std::unique_ptr<qvDSP> create (qvDSP_Parent* owner, HostContext* context)
{
    return std::make_unique<Module> (owner, context, options...);
}
} // namespace

const std::vector<CatalogueEntry>& getCatalogue()
{
    static const std::vector<CatalogueEntry> catalogue {
        // Equalisers
        { "Glorn", create<Glorn> },
        { "GraphicEQ", create<GraphicEQ> },
        { "HarmonicEQ", create<HarmonicEQ> },
        { "KillEQ", create<KillEQ> },
        { "ParametricEQ", create<ParametricEQ> },
        { "ThreeBandEQ", create<ThreeBandEQ> },

        // Dynamics
        { "Compressor", create<Compressor> },
        { "DeEsser", create<DeEsser> },
        { "Dyn3Compressor", create<Dyn3Compressor> },
        { "Expander", create<Expander> },
        { "Gate", create<Gate> },
        { "Maximizer", create<Maximizer> },
        { "NoiseGate", create<NoiseGate> },
        { "Pumper", create<Pumper> },
        { "SafetyLimiter", create<SafetyLimiter> },
        { "Transient", create<Transient> },

        // Drive
        { "AmpSimulator", create<AmpSimulator> },
        { "Decimator", create<Decimator> },
        { "DiodeClip", create<DiodeClip> },
        { "Distortion", create<Distortion> },
        { "Enhancer", create<Enhancer> },
        { "FuzzWah", create<FuzzWah> },
        { "TubeDrive", create<TubeDrive> },
        { "VintageFilter", create<VintageFilter> },
        { "Vinyl", create<Vinyl> },

        // Stereo
        { "StereoPanTrim", create<StereoPanTrim> },
        { "StereoWidth", create<StereoWidth> },

        // Reverbs
        { "AnimatedReverb", create<AnimatedReverb> },
        { "DattorroReverb", create<DattorroReverb> },
        { "DattorroReverbSimplified", create<DattorroReverbSimplified> },
        { "EconomyReverb", create<EconomyReverb> },
        { "ModReverb", create<ModReverb> },
        { "NonLinearReverb", create<NonLinearReverb> },
        { "SpringReverb", create<SpringReverb> },
        { "StereoReverb", create<StereoReverb> },
        { "StereoReverbSimplified", create<StereoReverbSimplified> },

        // Pitch and voice
        { "AutoTune", create<AutoTune> },
        { "PitchShifter", create<PitchShifter> },
        { "VocalDoubler", create<VocalDoubler> },
        { "VocalHarmonizer", create<VocalHarmonizer> },

        // Delays
        { "DJDelay", create<DJDelay> },
        { "Delay", create<Delay> },
        { "DiffuserDelay", create<DiffuserDelay> },
        { "DiffusorDelayMKII", create<DiffusorDelayMKII> },
        { "DynamicDelay", create<DynamicDelay> },
        { "FilterTapDelay", create<FilterTapDelay> },
        { "FinalDelay", create<FinalDelay> },
        { "GrainCloud", create<GrainCloud> },
        { "HalfSpeed", create<HalfSpeed> },
        { "MultiTapDelay", create<MultiTapDelay, true> },
        { "Stutter", create<Stutter> },
        { "TapeDelay", create<TapeDelay, true> },
        { "TessenDelay", create<TessenDelay> },

        // Modulation
        { "Chorus", create<Chorus> },
        { "DimensionChorus", create<DimensionChorus> },
        { "Ensemble", create<Ensemble> },
        { "Flanger", create<Flanger> },
        { "JunoChorus", create<JunoChorus> },
        { "MultiChorus", create<MultiChorus> },
        { "Phaser", create<Phaser> },
        { "RotarySpeaker", create<RotarySpeaker> },
        { "VintageChorus", create<VintageChorus> },
        { "VintageFlanger", create<VintageFlanger, true> },
        { "VintagePhaser", create<VintagePhaser> },
        { "VintageTremolo", create<VintageTremolo> },

        // Spectral and vocal
        { "FrequencyShifter", create<FrequencyShifter> },
        { "PitchShift", create<PitchShift> },
        { "Spectral", create<Spectral> },
        { "TalkBox", create<TalkBox> },
        { "Vocoder", create<Vocoder> },

        // Lo-fi
        { "CadrelMKII", create<CadrelMKII> },
        { "DigitalDistortion", create<DigitalDistortion> },
        { "DoubleVibrato", create<DoubleVibrato> },
        { "ProfiledDistortion", create<ProfiledDistortion> },
        { "ProfiledEQ", create<ProfiledEQ> },
        { "VinylNoise", create<VinylNoise> },
        { "VolumeMods", create<VolumeMods> },
    };

    return catalogue;
}

std::unique_ptr<qvDSP> createModule (std::string_view name, qvDSP_Parent* owner, HostContext* context)
{
    for (const auto& entry : getCatalogue())
        if (name == entry.name)
            return entry.create (owner, context);

    return nullptr;
}
} // namespace Belvik::Qz4M
