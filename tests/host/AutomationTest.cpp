// The host's automation, each point at its frame in the block.

#include "host/BareHost.h"

#include <pluginterfaces/vst/ivstparameterchanges.h>
#include <pluginterfaces/vst/ivstprocesscontext.h>

namespace
{
enum
{
    active,
    stopTime,
    startTime,
    recordMode = 13,
    dryWet = 15,
    volume,
    bypass = -1 // the host's
};

Vst::ParamID GetId (int parameter)
{
    return parameter == bypass ? 0x62797073 : Vst::ParamID (juce::String (parameter).hashCode());
}

struct Point
{
    int parameter;
    int frame; // of the song
    double value;
};

template <class Interface>
struct OnTheStack : Interface
{
    tresult PLUGIN_API queryInterface (const TUID, void**) override { return kNoInterface; }
    uint32 PLUGIN_API addRef() override { return 1; }
    uint32 PLUGIN_API release() override { return 1; }
};

/** The points of one parameter in one block. */
struct Queue : OnTheStack<Vst::IParamValueQueue>
{
    Vst::ParamID PLUGIN_API getParameterId() override { return GetId (points[0].parameter); }
    int32 PLUGIN_API getPointCount() override { return int32 (points.size()); }
    tresult PLUGIN_API getPoint (int32 index, int32& offset, Vst::ParamValue& value) override
    {
        offset = points[size_t (index)].frame - blockStart;
        value = points[size_t (index)].value;
        return kResultOk;
    }
    tresult PLUGIN_API addPoint (int32, Vst::ParamValue, int32&) override { return kResultFalse; }

    int blockStart = 0;
    std::vector<Point> points;
};

struct Changes : OnTheStack<Vst::IParameterChanges>
{
    Changes (const std::vector<Point>& automation, int start, int end)
    {
        std::map<int, Queue> byParameter;

        for (const auto& point : automation)
            if (point.frame >= start && point.frame < end)
                byParameter[point.parameter].points.push_back (point);

        for (auto& [parameter, queue] : byParameter)
        {
            queue.blockStart = start;
            queues.push_back (queue);
        }
    }

    int32 PLUGIN_API getParameterCount() override { return int32 (queues.size()); }
    Vst::IParamValueQueue* PLUGIN_API getParameterData (int32 index) override { return &queues[size_t (index)]; }
    Vst::IParamValueQueue* PLUGIN_API addParameterData (const Vst::ParamID&, int32&) override { return nullptr; }

    std::vector<Queue> queues;
};

/** One instance, which plays a tone of 440 Hz. */
class AutomatedTrack
{
public:
    static constexpr int rate = 48000;

    explicit AutomatedTrack (Vst::ProcessModes modeToUse = Vst::kOffline) : mode (modeToUse)
    {
        const FUnknownPtr<Vst::IConnectionPoint> ends[] { controller.get(), &component };
        ends[0]->connect (ends[1]);
        ends[1]->connect (ends[0]);
        component.queryInterface (Vst::IAudioProcessor_iid, reinterpret_cast<void**> (&processor));
        Vst::ProcessSetup setup { mode, Vst::kSample32, 8192, rate };
        processor->setupProcessing (setup);
        for (const auto direction : { Vst::kInput, Vst::kOutput })
            component.activateBus (Vst::kAudio, direction, 0, true);
        component.setActive (true);
    }

    ~AutomatedTrack()
    {
        component.setActive (false);
        processor->release();
        controller->terminate();
        controller = nullptr;
        module.Destroy (component);
    }

    juce::AudioBuffer<float> Play (int frames, int blockSize, const std::vector<Point>& automation, bool rolls = true)
    {
        auto sound = MakeSine (2, rate, double (frames) / rate);

        for (int start = 0; start < frames; start += blockSize)
        {
            const auto end = std::min (start + blockSize, frames);
            float* channels[] { sound.getWritePointer (0, start), sound.getWritePointer (1, start) };
            Changes changes (automation, start, end);
            Vst::ProcessContext time {};
            time.state = Vst::ProcessContext::kTempoValid | (rolls ? Vst::ProcessContext::kPlaying : 0);
            time.tempo = 131;
            time.projectTimeSamples = start;

            Vst::AudioBusBuffers bus;
            bus.numChannels = 2;
            bus.channelBuffers32 = channels;
            Vst::ProcessData block;
            block.processMode = mode;
            block.numSamples = end - start;
            block.numInputs = block.numOutputs = 1;
            block.inputs = block.outputs = &bus;
            block.inputParameterChanges = &changes;
            block.processContext = &time;
            EXPECT_EQ (processor->process (block), kResultOk);
        }

        return sound;
    }

private:
    const Vst::ProcessModes mode;
    Module module;

public:
    Vst::IComponent& component = *module.Create();
    IPtr<Vst::IEditController> controller = owned (module.CreateController (component));
    Vst::IAudioProcessor* processor = nullptr;
};

int FindFirstDifference (const juce::AudioBuffer<float>& a, const juce::AudioBuffer<float>& b, int from = 0)
{
    while (from < a.getNumSamples() && std::abs (a.getSample (0, from) - b.getSample (0, from)) < 1e-6f)
        ++from;
    return from;
}
} // namespace

TEST (Automation, EveryPointActsAtItsFrameWhateverTheBlockSize)
{
    constexpr int frames = 60000, tick = 128;
    constexpr int stop = 20000, start = 20700, fade = 45000; // all in one block of 8192, or nearly
    const std::vector<Point> song { { stopTime, 0, 0 },    { startTime, 0, 0 },   { active, stop, 1 },
                                    { active, start, 0 },  { volume, fade, 0.2 }, { volume, fade + 500, 0.8 },
                                    { bypass, 47000, 1 },  { bypass, 48500, 0 },  { active, 52000, 1 },
                                    { volume, 52000, 0.9 } };
    const auto input = MakeSine (2, AutomatedTrack::rate, double (frames) / AutomatedTrack::rate);
    juce::AudioBuffer<float> first;

    for (const auto blockSize : { 64, 441, 8192 })
    {
        SCOPED_TRACE (blockSize);
        const auto sound = AutomatedTrack().Play (frames, blockSize, song);
        const auto change = FindFirstDifference (sound, input);
        EXPECT_GT (change, stop);
        EXPECT_LE (change, stop + tick + 2);

        if (first.getNumSamples() == 0)
            first = sound;
        EXPECT_EQ (FindFirstDifference (sound, first), frames);
    }

    EXPECT_LT (MeasureDifference (first, input, 40000, fade), 1e-6); // off again, in one block too
}

TEST (Automation, TheSameSongGivesTheSameSoundWhateverWasPlayedBefore)
{
    AutomatedTrack track;
    const std::vector<Point> song { { active, 0, 0 },   { stopTime, 0, 0.1 }, { recordMode, 0, 1 }, { dryWet, 0, 0.9 },
                                    { volume, 0, 0.4 }, { active, 100, 1 },   { active, 30000, 0 } };
    const auto first = track.Play (50000, 441, song);

    for (const auto framesBefore : { 16, 1000, 4567 })
    {
        track.Play (framesBefore, 512, { { active, 0, 1 }, { recordMode, 0, 0 }, { dryWet, 0, 0 }, { volume, 0, 0 } },
                    false);
        EXPECT_EQ (FindFirstDifference (track.Play (50000, 441, song), first), 50000) << framesBefore;
    }
}

TEST (Automation, AValueFromTheHostsOwnControlsCountsWhereNoBlockBringsIt)
{
    const struct
    {
        const char* host;
        Vst::ProcessModes mode;
        bool suspends, deactivates;
        int pauses, pauseMs;
        bool counts;
    } cases[] {
        { "plays on", Vst::kRealtime, false, false, 1, 0, false },
        { "plays far ahead and pauses", Vst::kRealtime, false, false, 2, 300, false },
        { "takes its time over an export", Vst::kOffline, false, false, 1, 300, false },
        { "sends no blocks anymore", Vst::kRealtime, false, false, 1, 300, true },
        { "has suspended the plug-in after an export", Vst::kOffline, true, false, 1, 0, true },
        { "has switched the plug-in off", Vst::kRealtime, false, true, 1, 0, true },
    };

    for (const auto& [host, mode, suspends, deactivates, pauses, pauseMs, counts] : cases)
    {
        AutomatedTrack track (mode);
        const auto before = juce::Time::getMillisecondCounterHiRes();
        for (auto pause = 0; pause < pauses; ++pause)
        {
            track.Play (1000, 100, {});
            juce::Thread::sleep (pauseMs);
        }
        if (suspends)
            track.processor->setProcessing (false);
        if (deactivates)
            track.component.setActive (false);
        track.controller->setParamNormalized (GetId (volume), 0);
        if (! counts && mode == Vst::kRealtime
            && juce::Time::getMillisecondCounterHiRes() - before > pauses * pauseMs + 200)
            continue; // a busy machine has paused like a host that sends nothing

        track.component.setActive (true);
        const auto peak = MeasurePeak (track.Play (4800, 480, {}), track.rate, 0.05, 0.1);
        EXPECT_EQ (peak < 0.001f, counts) << "in a host that " << host;
    }
}
