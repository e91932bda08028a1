/*
 * Derives the low-pass coefficients that the oversampled distortions share, and runs a four-lane
 * block through two filter stages whose memory the caller keeps in four floats.
 */
#include "insertfx/dsp/DistortionUtil.h"

#include "insertfx/dsp/Block.h"
#include "insertfx/dsp/OversampleLowpass.h"

using namespace InsertFx;

float COEFUPSAMPLE_KW;
float COEFUPSAMPLE_hKW;
float COEFUPSAMPLE_KWKR;
float COEFUPSAMPLE_hKWKR;
float COEFUPSAMPLE_nKWKR;
float COEFUPSAMPLE_POLY;

void DistortionUtilInitEx (unsigned factor, float cutoff)
{
    constexpr float damping = 1.4142135f;

    // The cap keeps the angle at or below pi / (2 * factor), so for factors above 1 the tangent
    // stays clear of its pole. A cutoff of 16 kHz at factor 4 and 48 kHz gives pi / 12 and a gain
    // of about 0.536.
    const float angle = std::min (cutoff, 0.5f * Y47SampleRate) * float (pi) / (Y47SampleRate * float (factor));
    const float gain = float (2.0 * std::tan (double (angle)));
    const float normaliser = 1.0f / ((0.5f * gain + damping) * (0.5f * gain) + 1.0f);
    const float inputGain = normaliser * gain;

    publish (COEFUPSAMPLE_KW, gain);
    publish (COEFUPSAMPLE_hKW, 0.5f * gain);
    publish (COEFUPSAMPLE_KWKR, inputGain);
    publish (COEFUPSAMPLE_hKWKR, 0.5f * inputGain);
    publish (COEFUPSAMPLE_nKWKR, -inputGain);
    publish (COEFUPSAMPLE_POLY, 1.0f - (normaliser * damping + 0.5f * inputGain) * gain);
}

void DistortionUtilInit (void) { DistortionUtilInitEx (oversampling, 16000.0f); }

void OversampleFilterInit (float state[4]) { std::fill_n (state, 4, 0.0f); }

void OversampleFilterProcess (float state[4], float block[256])
{
    // Works on a local copy, stored back below so that the next block continues the stream.
    // Samples are taken from indices 0, 64, 128, 192, then 1, 65 and so on.
    OversampleLowpass<float> filter { { state[0], state[1] }, { state[2], state[3] } };

    for (int n = 0; n < blockSize; ++n)
        for (int lane = 0; lane < oversampling; ++lane)
            block[lane * blockSize + n] = filter.process (block[lane * blockSize + n]);

    state[0] = filter.first.band;
    state[1] = filter.first.low;
    state[2] = filter.second.band;
    state[3] = filter.second.low;
}
