// What plug-ins show of their sound: levels and curves.

#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace Ostrak
{
/** Peak levels that decay. */
class VuMeterProcessor
{
public:
    explicit VuMeterProcessor (int numChannels);
    std::vector<float> const& process (float** in, int offset, int frames, float rate);
    void reset (bool clearLevels);

protected:
    std::vector<std::atomic<float>> shownLevels; // what other threads read
    std::vector<std::atomic<bool>> resetPending;
    std::atomic<bool> enabled { false };

private:
    std::vector<float> levels;
    float decayFrames = 0; // that the decay is for
    float decay = 1;
};

/** A meter as the UI thread reads it. It measures only while it has users. */
class VuMeterProvider : public VuMeterProcessor
{
public:
    using VuMeterProcessor::VuMeterProcessor;
    void addUser();
    void removeUser();
    void setRange (float minDb, float maxDb); // -96, 0 at first
    void setLogarithmic (bool on);            // off at first
    std::pair<float, float> getRange() const;
    float getLevel (int channel) const;

private:
    int numUsers = 0;
    float minDb = -96, maxDb = 0;
    bool logarithmic = false;
};

class VuMeterProviderInterface
{
public:
    virtual ~VuMeterProviderInterface() = default;
    virtual VuMeterProvider* getVuMeterProvider() = 0;
};

/** The points of a curve. Its reader polls update with the change counter of the plug-in, and deletes it before
    the plug-in goes. */
class SampleProvider
{
public:
    std::function<void (SampleProvider*)> refreshCallback;
    int peakMode = 2, lastChangeCount = 0;

    virtual ~SampleProvider() = default;
    virtual size_t getNumPoints() = 0;
    virtual float getValue (size_t index) = 0;
    virtual float getInterpolatedValue (float position);
    virtual void beginRead() {}
    virtual void endRead() {}
    virtual int getNumChannels() { return 1; }
    virtual void setChannel (int) {}
    virtual int getChannel() { return 0; }

    /** The extreme of span points: the highest in peak mode 0, the lowest in 1, the largest of either sign in 2. */
    virtual float getPeakValue (size_t index, float span);
    virtual void setPeakMode (int mode) { peakMode = mode; }
    virtual int getPreferredPeakMode() { return 2; }

    /** Refreshes, and answers true, when the count is new. */
    virtual bool update (int changeCount);
    virtual void refresh()
    {
        if (refreshCallback)
            refreshCallback (this);
    }
};

/** Shows another provider at a chosen number of points: its peaks when it is longer, else interpolated. */
class SampleDisplayAdapter : public SampleProvider
{
public:
    SampleDisplayAdapter (SampleProvider* source, int64_t numPoints) { setSource (source, numPoints); }
    SampleDisplayAdapter() = default; // for a derived class that holds its source as a member
    void setSource (SampleProvider* newSource, int64_t newNumPoints); // again when the source's length has changed

    size_t getNumPoints() override { return (size_t) numPoints; }
    float getValue (size_t index) override;
    void beginRead() override;
    void endRead() override;
    int getNumChannels() override;
    void setChannel (int channel) override;
    int getChannel() override;
    void setPeakMode (int mode) override;

    SampleProvider* source = nullptr; // not owned
    int64_t numPoints = 0;
    float scale = 1; // points of the source for each point shown
};

/** The second base of a plug-in that has curves to show. */
class ISampleDataProviderInterface
{
public:
    std::atomic<int> changeCounter { 1 }; // counted up by any thread

    virtual ~ISampleDataProviderInterface() = default;
    virtual int getNumWaveforms() { return 1; }
    virtual SampleProvider* getWaveformProvider (int index, int numPoints, int numCycles) = 0; // the caller's, or null
    virtual std::string getWaveformName (int index) { return {}; }
    virtual int getNumModes() { return 0; }
    virtual std::string getModeName (int index) { return {}; }
    virtual void selectMode (int index) {}
    virtual int getSelectedMode() { return 0; }
    virtual int releaseModeData() { return 0; }
    virtual bool hasModeData() { return false; }
    virtual bool hasPlayPosition() { return false; }
    virtual float getPlayPosition() { return 0; }
};
} // namespace Ostrak
