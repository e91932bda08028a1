/*
 * Measures decaying peak levels for meters, and reduces or stretches curves to the number of
 * points a display wants. The thread that calls process keeps its own levels and publishes copies
 * through atomics; other threads read those and ask for a reset by setting marks, which the next
 * enabled process call takes up. Counting users switches the measuring on and off. Curves are
 * pulled instead: a display reads an adapter, which maps its index to a span of the source and
 * asks the source for the peak there.
 */
#include "engine/framework/Displays.h"

#include "engine/framework/Eights.h"

#include <algorithm>
#include <cmath>

namespace Ostrak
{
namespace
{
// At 48 kHz there are 375 such steps a second, so a level falls by about 33 dB a second.
constexpr float meterDecay = 0.99f; // in 128 frames at 44.1 or 48 kHz, however the host cuts its blocks
// Lower levels become 0, so a decay ends instead of creeping through ever smaller numbers.
constexpr float meterFloor = 1e-7f;

// The order matters: the values 0, 1 and 2 are the peak modes that SampleProvider stores as plain
// ints.
enum PeakMode
{
    positivePeak,
    negativePeak,
    absolutePeak
};

// Turns each mode into one question, which value ranks higher. In negativePeak -0.5 ranks 0.5 and
// 0.3 ranks 0.
float rankOf (float value, int peakMode)
{
    switch (peakMode)
    {
        case positivePeak: return std::max (value, 0.0f);
        case negativePeak: return std::max (-value, 0.0f);
        case absolutePeak: return std::abs (value);
        default: return 0;
    }
}

/** The highest peak, or the level if that is higher. */
float findPeak (float const* samples, int frames, float level)
{
    // Eight independent maxima, so no sample in a group of eight has to wait for the result of its
    // neighbour.
    float peaks[8];
    std::fill (std::begin (peaks), std::end (peaks), level);

    forEachEight (frames,
                  [&] (int first, auto count)
                  {
                      // The running peak must stay the first argument: a comparison with NaN is
                      // false, and std::max then returns the first, so a NaN sample is passed
                      // over.
                      for (int i = 0; i < count; ++i)
                          peaks[i] = std::max (peaks[i], std::abs (samples[first + i]));
                  });

    return *std::max_element (std::begin (peaks), std::end (peaks));
}
} // namespace

// Atomics can't be moved, so these vectors can't grow and the number of channels is fixed here.
VuMeterProcessor::VuMeterProcessor (int numChannels)
    : shownLevels ((size_t) numChannels), resetPending ((size_t) numChannels), levels ((size_t) numChannels)
{
    reset (true);
}

std::vector<float> const& VuMeterProcessor::process (float** in, int offset, int frames, float rate)
{
    if (! enabled)
    {
        std::fill (levels.begin(), levels.end(), 0.0f); // not the last ones that a user saw
        return levels;
    }

    // Above 48 kHz frames count for less: 256 frames at 96 kHz count as 128. At 44.1 kHz the
    // factor is capped at 1.
    float const slowFrames = (float) frames * std::min (48000 / rate, 1.0f);

    // The power is worked out only when the block length or rate changes. For 512 frames it is
    // 0.99 to the 4th, about 0.961.
    if (std::exchange (decayFrames, slowFrames) != slowFrames)
        decay = std::pow (meterDecay, slowFrames / 128);

    for (size_t channel = 0; channel < levels.size(); ++channel)
    {
        // The plain read comes first, so the costlier exchange runs only when a mark is set.
        // Taking the mark drops the old level once.
        bool const isReset = resetPending[channel] && resetPending[channel].exchange (false);
        float const level = findPeak (in[channel] + offset, frames, isReset ? 0.0f : levels[channel] * decay);

        // An infinite level would never decay.
        levels[channel] = level > meterFloor && std::isfinite (level) ? level : 0.0f;
        shownLevels[channel].store (levels[channel], std::memory_order_relaxed);
    }

    return levels;
}

// Only marks the channels, since levels belongs to the thread in process. With clearLevels false,
// readers keep the old values until the next measured block.
void VuMeterProcessor::reset (bool clearLevels)
{
    std::fill (resetPending.begin(), resetPending.end(), true);
    if (clearLevels)
        std::fill (shownLevels.begin(), shownLevels.end(), 0.0f);
}

void VuMeterProvider::addUser() { enabled = ++numUsers > 0; }

void VuMeterProvider::removeUser()
{
    // A removal without a user is ignored, and the count can't fall below 0.
    if (numUsers == 0 || --numUsers > 0)
        return;

    // A disabled process returns before it looks at the marks, so those set here wait for the next
    // user, whose meter then starts from nothing.
    enabled = false;
    reset (true);
}

void VuMeterProvider::setRange (float newMinDb, float newMaxDb)
{
    minDb = newMinDb;
    maxDb = newMaxDb;
}

void VuMeterProvider::setLogarithmic (bool on) { logarithmic = on; }

std::pair<float, float> VuMeterProvider::getRange() const { return { minDb, maxDb }; }

float VuMeterProvider::getLevel (int channel) const
{
    // The cast turns a negative channel into a huge number, so it fails the same test as one past
    // the end and gives 0.
    float const level = (size_t) channel < shownLevels.size() ? shownLevels[(size_t) channel].load() : 0.0f;

    if (! logarithmic)
        return level;
    // Silence has no logarithm, and an empty or reversed range would spoil the division below.
    if (level <= 0 || maxDb <= minDb)
        return 0;
    // In the range -96 to 0, a level of 0.1 is -20 dB and gives 76 / 96, about 0.79.
    return std::clamp ((20 * std::log10 (level) - minDb) / (maxDb - minDb), 0.0f, 1.0f);
}

float SampleProvider::getInterpolatedValue (float position)
{
    auto const numPoints = getNumPoints();
    // Must come before numPoints - 1, which would wrap round for an empty curve.
    if (numPoints == 0)
        return 0;

    // Position 2.25 gives point 2 and a quarter of the way to point 3. From the last point on,
    // both neighbours are the same and the value holds.
    auto const index = std::min ((size_t) std::max (0.0f, position), numPoints - 1);
    float const here = getValue (index), next = getValue (std::min (index + 1, numPoints - 1));
    return here + (position - (float) index) * (next - here);
}

float SampleProvider::getPeakValue (size_t index, float span)
{
    auto const numPoints = getNumPoints();
    if (index >= numPoints)
        return 0;

    if (span < 1)
    {
        float const here = getValue (index), further = getInterpolatedValue ((float) index + span);
        return rankOf (further, peakMode) < rankOf (here, peakMode) ? here : further;
    }

    // The value keeps its sign and only its rank is compared: in mode 2, 0.2 and -0.5 give -0.5.
    float peak = 0;

    for (auto const end = std::min (index + (size_t) span, numPoints); index < end; ++index)
        if (float const value = getValue (index); rankOf (value, peakMode) > rankOf (peak, peakMode))
            peak = value;

    return peak;
}

bool SampleProvider::update (int changeCount)
{
    // Any difference counts, also a lower number. The stored count starts at 0 and a plug-in's
    // counter at 1, so the first poll refreshes.
    if (std::exchange (lastChangeCount, changeCount) == changeCount)
        return false;

    refresh();
    return true;
}

void SampleDisplayAdapter::setSource (SampleProvider* newSource, int64_t newNumPoints)
{
    source = newSource;
    numPoints = newNumPoints;

    auto const sourceLength = source != nullptr ? source->getNumPoints() : 0;
    // A source of 1000 points shown as 200 gives 5. The length is read only here, hence the need
    // to call again when it changes.
    scale = sourceLength > 0 && numPoints > 0 ? (float) sourceLength / (float) numPoints : 1.0f;
}

float SampleDisplayAdapter::getValue (size_t index)
{
    // With scale 5, index 3 asks for the five source points 15 to 19.
    return source != nullptr ? source->getPeakValue ((size_t) ((float) index * scale), scale) : 0.0f;
}

void SampleDisplayAdapter::beginRead()
{
    if (source != nullptr)
        source->beginRead();
}

void SampleDisplayAdapter::endRead()
{
    if (source != nullptr)
        source->endRead();
}

int SampleDisplayAdapter::getNumChannels() { return source != nullptr ? source->getNumChannels() : 1; }

void SampleDisplayAdapter::setChannel (int channel)
{
    if (source != nullptr)
        source->setChannel (channel);
}

int SampleDisplayAdapter::getChannel() { return source != nullptr ? source->getChannel() : 0; }

void SampleDisplayAdapter::setPeakMode (int mode)
{
    peakMode = mode;
    // The source needs the mode too, since its own getPeakValue does the ranking for getValue.
    if (source != nullptr)
        source->setPeakMode (mode);
}
} // namespace Ostrak
