#pragma once

namespace Belvik::Qz4M
{
/** The internal slots of `ProfiledDistortion` that a model sets: a row for each slot, a column for each model. */
// clang-format off
inline constexpr float distortionModels[53][9] {
    { 1,       0,       1,       0,       0,       0,       0,       0,       0       }, // Tube1On
    { 0.1f,    0,       0.115f,  0.74f,   0.1f,    0,       0.1f,    0,       0.74f   }, // Tube1Drive
    { 0.245f,  0,       1,       0.245f,  0.245f,  0,       0.245f,  0,       0.245f  }, // Tube1Soft
    { 0.7485f, 0.5f,    0.5f,    0.7485f, 0.7485f, 0.5f,    0.7485f, 0.5f,    0.7485f }, // Tube1Bias
    { 0,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube1VolComp
    { 1,       1,       1,       1,       1,       1,       1,       1,       1       }, // Tube1OutLPFreq
    { 1,       1,       1,       1,       1,       1,       1,       1,       1       }, // Tube1OutVol
    { 1,       1,       1,       1,       1,       1,       1,       1,       1       }, // Tube1VolCompThresh
    { 0,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube1Unused
    { 1,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube2On
    { 0.05f,   0,       0,       0,       0,       0,       0,       0,       0       }, // Tube2Drive
    { 0.225f,  0,       1,       0.6f,    1,       0,       1,       0,       0.6f    }, // Tube2Soft
    { 0.25f,   0.5f,    0.5f,    0.5f,    0.5f,    0.5f,    0.5f,    0.5f,    0.5f    }, // Tube2Bias
    { 0,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube2VolComp
    { 1,       1,       1,       0.42f,   1,       1,       1,       1,       0.42f   }, // Tube2OutLPFreq
    { 1,       1,       1,       1,       1,       1,       1,       1,       1       }, // Tube2OutVol
    { 1,       1,       1,       1,       1,       1,       1,       1,       1       }, // Tube2VolCompThresh
    { 0,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube2Unused
    { 1,       1,       1,       1,       1,       1,       1,       1,       1       }, // Tube3On
    { 0.4f,    1,       1,       0.97f,   0.7005f, 0.795f,  1,       0.3f,    0.405f  }, // Tube3Drive
    { 0.245f,  0.02f,   0.71f,   0.5f,    0.6f,    0,       0.63f,   0,       0       }, // Tube3Soft
    { 0.5f,    0.5f,    0.5f,    0.5f,    0,       0.5f,    0,       0.5f,    0.5f    }, // Tube3Bias
    { 0.765f,  0.7f,    0,       0,       0,       0,       0,       0.1975f, 0.3f    }, // Tube3VolComp
    { 0.94f,   0.941f,  0.865f,  0.885f,  1,       1,       0.9261f, 1,       0.9584f }, // Tube3OutLPFreq
    { 0.885f,  1,       0.612f,  0.7965f, 1,       1,       0.7065f, 0.5005f, 0.817f  }, // Tube3OutVol
    { 0.1355f, 0.525f,  0.4905f, 0.4195f, 0,       0,       0.367f,  0.525f,  0.232f  }, // Tube3PreLoShelfFreq
    { 0.312f,  0.246f,  0.5f,    0.437f,  0.3745f, 0.5f,    0,       0.5f,    0.4575f }, // Tube3PreLoShelfGain
    { 0.3035f, 0.5f,    0.3035f, 0.195f,  0.3035f, 0.37f,   0.8f,    0.5f,    0.195f  }, // Tube3PreLoShelfQ
    { 0.468f,  0.695f,  0.5245f, 0.4f,    0.355f,  0,       0.555f,  0.695f,  0.4628f }, // Tube3PreHiShelfFreq
    { 0.374f,  0.3125f, 0.542f,  0.6255f, 0.4365f, 0.5f,    0.5f,    0.5f,    0.5415f }, // Tube3PreHiShelfGain
    { 0.502f,  0.5985f, 0.5015f, 0.502f,  0.502f,  0.5f,    0.502f,  0.5f,    0.502f  }, // Tube3PreHiShelfQ
    { 0.135f,  0.232f,  0.311f,  0.4215f, 0,       0.2315f, 0.7686f, 0.232f,  0.2315f }, // Tube3PostLoShelfFreq
    { 0.687f,  0.7075f, 0.5f,    0.584f,  0.624f,  0.5f,    0.5f,    0.5835f, 0.5425f }, // Tube3PostLoShelfGain
    { 0.2955f, 0.4045f, 0.2955f, 0.195f,  0.2955f, 0.355f,  0.2955f, 0.2495f, 0.195f  }, // Tube3PostLoShelfQ
    { 0.4705f, 0.6445f, 0.565f,  0.37f,   0.3555f, 0.2325f, 0.3555f, 0.6445f, 0.4628f }, // Tube3PostHiShelfFreq
    { 0.6255f, 0.668f,  0.459f,  0.3545f, 0.5625f, 0.5833f, 0.5f,    0.5f,    0.4585f }, // Tube3PostHiShelfGain
    { 0.505f,  0.602f,  0.505f,  0.505f,  0.505f,  0.327f,  0.505f,  0.602f,  0.505f  }, // Tube3PostHiShelfQ
    { 0.5f,    0.25f,   1,       0.5f,    0.5f,    0,       0.5f,    0.5f,    0.5f    }, // Tube3VolCompThresh
    { 0,       0,       0.7143f, 0.4286f, 0.2857f, 0.5714f, 1,       0.2f,    0.8571f }, // Tube3Mode
    { 0,       0,       0,       0,       0,       1,       0,       1,       1       }, // Tube3SineStereo
    { 0.205f,  0.2f,    0.19f,   0.2f,    0.205f,  0.204f,  0.205f,  0.2f,    0.2f    }, // LowShelfMasterLink
    { 0,       0,       1,       0,       0,       1,       0,       0,       0       }, // Tube3DiffHPFreq
    { 0,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube3Dummy6
    { 0,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube3Dummy7
    { 0,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube3Dummy8
    { 0,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube3Dummy9
    { 0,       0,       0,       0,       0,       0,       0,       0,       0       }, // Tube3Dummy10
    { 0.708f,  0.708f,  0.708f,  0.708f,  0.708f,  0.708f,  0.708f,  0.708f,  0.708f  }, // OutGain
    { 0.245f,  0,       0.69f,   0.245f,  0.245f,  0,       0.245f,  0,       0.245f  }, // DCFreq
    { 0.7f,    0.7f,    0.7f,    0.7f,    0.7f,    0.7f,    0.7f,    0.7f,    0.7f    }, // OutLPQ
    { 0,       0,       0,       0.0345f, 0,       0,       0,       0,       0.0345f }, // AddLPFreq
    { 0,       0,       0,       0.5f,    0,       0,       0,       0,       0.5015f }, // AddLPGain
    { 0.1f,    0.1f,    0.1f,    0.1f,    0.1f,    0.0405f, 0.1f,    0.1f,    0       }, // IntegratorLeak
};
// clang-format on
} // namespace Belvik::Qz4M
