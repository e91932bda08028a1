#include "synthfx/lofi/ProfiledEQ.h"

namespace Belvik::Qz4M
{
namespace
{
const qvParameterTypeString profileNames { "Neutral|Amp Bass 1|Amp Bass 2|Amp Guitar 1|"
                                           "Amp Guitar 2|Dance Mix|Earbuds New|Earbuds Old|"
                                           "Boom Box 1|Boom Box 2|Gramophone 1|Gramophone 2|"
                                           "Headphones 1|Headphones 2|Into The Pale|Low & Soft|"
                                           "Megaphone 1|Megaphone 2|Phone Handset|Phone Mobile|"
                                           "Radio Transistor 1|Radio Transistor 2|Radio Tube 1|Radio Tube 2|"
                                           "Speaker Old 1|Speaker Old 2|Speaker Old 3|Studio Large|"
                                           "Studio Medium|Studio Old|Studio Small|Studio Tiny" };

/** A filter at 0 Hz is off. */
struct Profile
{
    struct Band
    {
        float hertz = 0.0f, decibels = 0.0f, q = 1.0f;
        bool isHighShelf = false;
    };

    float highPasses[2], lowPasses[2], outputDecibels;
    Band bands[4];
};

// clang-format off
constexpr Profile profiles[] {
    // Neutral
    { { 0, 0 }, { 20000, 20000 }, 0,
      { {}, {}, {}, {} } },
    // Amp Bass 1
    { { 20, 20 }, { 16300, 16300 }, -10.4f,
      { { 383, -2.2f, 1.94f }, { 141, 16.6f, 1 }, { 2400, 9.2f, 0.7f }, { 4830, -4.5f, 8.1f } } },
    // Amp Bass 2
    { { 49, 49 }, { 4650, 4650 }, 1,
      { { 315, -2.7f, 0.94f }, { 331, 6.3f, 4.5f }, { 1000, -7, 7.1f }, { 1900, -5.9f, 7.6f } } },
    // Amp Guitar 1
    { { 80, 80 }, { 4500, 20000 }, 4.4f,
      { {}, { 368, -3.1f, 2.9f }, { 460, -8.1f, 0.6f }, { 4000, 3.1f, 3.5f } } },
    // Amp Guitar 2
    { { 87, 87 }, { 5860, 5860 }, 1.2f,
      { { 169, -3.8f, 0.4f }, { 609, 1.3f, 2.6f }, { 1200, -5.9f, 8.5f }, { 3500, 1.6f, 1.6f } } },
    // Dance Mix
    { { 90, 200 }, { 14000, 14000 }, -2,
      { {}, {}, { 8500, 6, 1 }, { 8500, 7, 0.9f, true } } },
    // Earbuds New
    { { 153, 0 }, { 7380, 20000 }, 0,
      { {}, { 1600, 6.5f, 9.5f }, { 2550, -10.8f, 10 }, { 8500, -8.6f, 8.6f } } },
    // Earbuds Old
    { { 1000, 1000 }, { 1550, 1550 }, 2.2f,
      { {}, {}, { 1550, 6.3f, 4.2f }, { 2800, 16, 4.3f } } },
    // Boom Box 1
    { { 160, 160 }, { 7380, 20000 }, 9.6f,
      { { 431, 0.9f, 3.14f }, { 955, -6.8f, 3.7f }, { 8900, 3.6f, 2 }, { 1200, -7.6f, 0.4f } } },
    // Boom Box 2
    { { 140, 140 }, { 10600, 10600 }, -4.4f,
      { { 391, 12.6f, 3.14f }, { 955, 9.2f, 3.7f }, { 2100, -7.7f, 1.2f }, { 5000, 12, 6.8f } } },
    // Gramophone 1
    { { 370, 370 }, { 4100, 4100 }, 6.8f,
      { { 415, 6.7f, 6.91f }, { 860, -11, 1.2f }, { 5200, -12.1f, 7.4f }, { 6500, 7.6f, 7.7f } } },
    // Gramophone 2
    { { 200, 200 }, { 2800, 2800 }, 2.5f,
      { {}, { 2000, 6, 2 }, {}, {} } },
    // Headphones 1
    { { 144, 0 }, { 9770, 20000 }, 11.2f,
      { { 507, -18, 2.49f }, { 5600, -10.3f, 0.4f }, { 7140, 5.6f, 6.5f }, { 9600, -8.1f, 4.9f } } },
    // Headphones 2
    { { 380, 0 }, { 7760, 20000 }, 14,
      { { 507, -7.7f, 0.55f }, { 5600, -12.4f, 0.4f }, { 7140, 7.4f, 10 }, { 11500, 9, 10 } } },
    // Into The Pale
    { { 77, 0 }, { 3420, 20000 }, -0.2f,
      { { 317, 7.4f, 0.94f }, { 400, -11.3f, 5.3f }, { 734, 9.9f, 8.5f }, { 1500, -9, 4.3f } } },
    // Low & Soft
    { { 100, 200 }, { 800, 800 }, 0,
      { {}, {}, {}, {} } },
    // Megaphone 1
    { { 248, 0 }, { 3700, 20000 }, -4.2f,
      { {}, { 430, 7.9f, 3.2f }, { 1320, 11.3f, 8 }, { 3000, 14.2f, 7.6f } } },
    // Megaphone 2
    { { 490, 490 }, { 2860, 20000 }, 4.4f,
      { {}, { 595, -3.6f, 0.9f }, { 4940, -12.4f, 5.5f }, { 7900, -18, 8.5f } } },
    // Phone Handset
    { { 1500, 0 }, { 2270, 2270 }, 8.4f,
      { {}, { 800, 5, 7.9f }, {}, {} } },
    // Phone Mobile
    { { 700, 0 }, { 2720, 2720 }, 3.6f,
      { { 811, 2.8f, 1.82f }, { 770, -4, 5.3f }, { 1950, -1.6f, 10 }, { 4630, -11, 8.8f } } },
    // Radio Transistor 1
    { { 600, 600 }, { 2580, 20000 }, 7.6f,
      { { 535, -15.8f, 6.17f }, { 1500, -7, 2.1f }, { 2260, 2.9f, 6.5f }, {} } },
    // Radio Transistor 2
    { { 980, 980 }, { 6170, 6170 }, 7,
      { {}, {}, { 2260, -4.9f, 1.1f }, { 6000, -6.3f, 1.2f } } },
    // Radio Tube 1
    { { 80, 80 }, { 3010, 20000 }, 9.2f,
      { { 124, -9.4f, 0.4f }, { 610, -9.9f, 4.1f }, { 1460, 10.1f, 6.5f }, { 1800, -13.7f, 2.3f } } },
    // Radio Tube 2
    { { 50, 50 }, { 7010, 20000 }, -1.6f,
      { { 205, -8.5f, 3.14f }, { 200, 7.4f, 1.5f }, { 600, 8.1f, 6.8f }, { 2200, 3.1f, 2.9f } } },
    // Speaker Old 1
    { { 90, 90 }, { 3890, 20000 }, -3.2f,
      { { 193, -2.7f, 3.14f }, { 300, 15.5f, 7.7f }, { 682, 9, 4.3f }, { 3800, -16.6f, 6.7f } } },
    // Speaker Old 2
    { { 100, 100 }, { 6010, 20000 }, -2.8f,
      { { 249, 12.2f, 3.14f }, {}, { 1200, 9.2f, 10 }, { 1800, -5, 5.7f } } },
    // Speaker Old 3
    { { 100, 100 }, { 5860, 20000 }, -3,
      { { 153, 4.1f, 1 }, { 240, -18, 7.7f }, { 700, 7.9f, 5.6f }, { 1650, 7.2f, 3.1f } } },
    // Studio Large
    { { 65, 65 }, { 16700, 20000 }, 0,
      { { 139, -9.2f, 3.93f }, { 560, -7.6f, 9.2f }, { 4000, 4, 10 }, { 6900, 4.7f, 5.6f } } },
    // Studio Medium
    { { 90, 90 }, { 15100, 20000 }, 0.2f,
      { { 341, 1.3f, 3.9f }, { 490, -6.5f, 8.1f }, { 3340, 7.7f, 9.4f }, { 4900, 4.5f, 7.9f } } },
    // Studio Old
    { { 50, 0 }, { 7570, 20000 }, -0.4f,
      { { 362, 3.6f, 7.9f }, { 610, 7.6f, 7.9f }, { 890, -6.1f, 9.5f }, {} } },
    // Studio Small
    { { 140, 140 }, { 13300, 13300 }, 7.4f,
      { { 431, -10.6f, 7.1f }, { 625, -13, 7.9f }, { 2500, -6.3f, 0.5f }, { 2800, -5.2f, 4.7f } } },
    // Studio Tiny
    { { 480, 0 }, { 14700, 20000 }, 9,
      { { 535, -6.5f, 2.59f }, { 880, 6.5f, 7.9f }, { 940, -8.6f, 0.4f }, { 8840, 4, 7.7f } } },
};
// clang-format on

constexpr float crossfadeStep = 0.001f;
} // namespace

ProfiledEQ::ProfiledEQ (qvDSP_Parent* parent, HostContext* hostContext) : StereoEffect (parent, hostContext)
{
    static const ParameterDescriptor table[] {
        { depthSlot, "EQDepth", "Timbre Depth", &types::percent, 0.0f },
        { varySlot, "EQVary", "Timbre Vary", &types::percent, 0.0f },
        { profileSlot, "EQProfile", "Timbre Profile", &profileNames, 0.0f },
        { depthOffsetSlot, "EQDepthOffset", "Timbre Depth Offset", &types::percent, 1.0f },
    };

    setParameterTable (table, depthOffsetSlot);
}

void ProfiledEQ::reset()
{
    clock = makeControlClock (sampleRate);
    wanderClock = { int (0.3f * sampleRate) };
}

void ProfiledEQ::apply (int slot, float)
{
    if (slot == depthSlot || slot == depthOffsetSlot)
        wantedDepth = setDepth = valueOf (depthSlot) * valueOf (depthOffsetSlot);
}

void ProfiledEQ::settle()
{
    depth = wantedDepth = setDepth;
    profile = indexOf (profileSlot);
    dryShare = dryStep = 0.0f;
    design (true);
}

void ProfiledEQ::rest (int)
{
    if (depth != setDepth || profile != indexOf (profileSlot) || dryStep != 0.0f)
        settle();
}

void ProfiledEQ::design (bool reset)
{
    constexpr float openLowCut = 10.0f, lowestLowCut = 40.0f, openHighCut = 20000.0f;
    const Profile& source = profiles[profile];
    const float strength = wetLaw (depth);

    for (const int i : { 0, 1 })
    {
        // Rather than being tuned lower still, a high-pass is blended out.
        const float hertz = lerp (openLowCut, source.highPasses[i], strength);
        highPassShares[i] = std::clamp ((hertz - openLowCut) / (lowestLowCut - openLowCut), 0.0f, 1.0f);
        highPasses[i].setHighPass (reset, std::max (hertz, lowestLowCut), 1.0f, 1.0f, sampleRate);
        lowPasses[i].setLowPass (reset, lerp (openHighCut, source.lowPasses[i], strength), 1.0f, 1.0f, sampleRate);
    }

    for (size_t i = 0; i < std::size (bands); ++i)
    {
        const auto& band = source.bands[i];
        const float amplitude = decibelsToGain (0.5f * strength * band.decibels);

        if (band.isHighShelf)
            bands[i].setHighShelf (reset, band.hertz, amplitude, band.q, 1.0f, sampleRate);
        else if (band.hertz > 0.0f)
            bands[i].setPeaking (reset, band.hertz, amplitude, band.q, 1.0f, sampleRate);
    }

    gain = decibelsToGain (strength * source.outputDecibels);
}

inline void ProfiledEQ::followDepth()
{
    if (clock.tick() && dryStep == 0.0f
        && approach (depth, wantedDepth, cutoffAt (0.5f * float (clock.period)), 1.0e-4f))
        design (false);

    if (wanderClock.tick())
        wantedDepth = std::min (1.0f, dice.vary (setDepth, 0.6f * valueOf (varySlot)));
}

inline float ProfiledEQ::nextDryShare()
{
    dryShare += dryStep;

    if (dryShare >= 1.0f)
    {
        profile = indexOf (profileSlot);
        design (true);
        dryStep = -crossfadeStep;
        dryShare = 1.0f - crossfadeStep;
    }
    else if (dryShare <= 0.0f)
    {
        dryShare = dryStep = 0.0f;
    }

    return dryShare;
}

inline Stereo ProfiledEQ::filter (Stereo x)
{
    const Profile& source = profiles[profile];

    for (const int i : { 0, 1 })
        if (source.highPasses[i] > 0.0f)
            x = highPassShares[i] < 1.0f ? lerp (x, highPasses[i].processFixed (x), highPassShares[i])
                                         : highPasses[i].processFixed (x);

    for (size_t i = 0; i < std::size (bands); ++i)
        if (source.bands[i].hertz > 0.0f)
            x = bands[i].processFixed (x);

    return lowPasses[1].processFixed (lowPasses[0].processFixed (x)) * gain;
}

void ProfiledEQ::render (Block block)
{
    if (block.controlPeriod > 0 && dryStep == 0.0f && profile != indexOf (profileSlot))
        dryShare = dryStep = crossfadeStep;

    block.transform (
        [this] (Stereo x)
        {
            followDepth();
            const float dry = nextDryShare();
            return lerp (filter (x), x, dry);
        });
}
} // namespace Belvik::Qz4M
