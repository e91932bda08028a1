#include "host/BareHost.h"

#include <thread>

namespace
{
/** Like Ardour, it needs a lock for a restart that it also holds while it loads a preset. */
struct LockingHost : Vst::IComponentHandler
{
    tresult PLUGIN_API restartComponent (int32) override
    {
        for (int waitedMs = 0; loading && ! wouldFreeze; ++waitedMs)
        {
            juce::Thread::sleep (1);
            wouldFreeze = waitedMs > 1000;
        }
        restarted.signal();
        return kResultOk;
    }

    tresult PLUGIN_API performEdit (Vst::ParamID, Vst::ParamValue) override { return ++numEdits, kResultOk; }
    tresult PLUGIN_API beginEdit (Vst::ParamID) override { return kResultOk; }
    tresult PLUGIN_API endEdit (Vst::ParamID) override { return kResultOk; }
    tresult PLUGIN_API queryInterface (const TUID, void**) override { return kNoInterface; }
    uint32 PLUGIN_API addRef() override { return 1; }
    uint32 PLUGIN_API release() override { return 1; }

    std::atomic<bool> loading { false }, wouldFreeze { false };
    std::atomic<int> numEdits { 0 };
    juce::WaitableEvent restarted;
};

/** Takes its time when it is told of an edit. */
struct BusyHost : LockingHost
{
    tresult PLUGIN_API beginEdit (Vst::ParamID) override
    {
        edited.signal();
        mayGoOn.wait();
        return kResultOk;
    }

    juce::WaitableEvent edited, mayGoOn;
};

Vst::ParamID FindProgramParameter (Vst::IEditController& controller)
{
    Vst::ParameterInfo info {};
    for (int i = 0; controller.getParameterInfo (i, info) == kResultOk; ++i)
        if ((info.flags & Vst::ParameterInfo::kIsProgramChange) != 0)
            break;
    return info.id;
}
} // namespace

TEST (Scan, InstancesComeAndGoQuicklyOnManyThreads)
{
    for (int scan = 0; scan < 3; ++scan)
    {
        Module module;
        const auto useInstances = [&]
        {
            for (int round = 0; round < 10; ++round)
            {
                Vst::IComponent* component = nullptr;
                std::thread ([&] { component = module.Create(); }).join();
                ASSERT_NE (component, nullptr);

                if (round % 2 == 1)
                    ExpectSoundToPass (*component);
                module.Destroy (*component);
            }
        };

        std::thread others[] { std::thread (useInstances), std::thread (useInstances) };
        useInstances();
        for (auto& thread : others)
            thread.join();
    }
}

TEST (BareHost, PlaysMonoTracksThatComeWithTwoChannels)
{
    Module module;
    auto& component = *module.Create();
    ExpectSoundToPass (component, Vst::SpeakerArr::kMono);
    module.Destroy (component);
}

TEST (BareHost, LoadsProgramsAndStatesWithoutBeingAskedToRestartMeanwhile)
{
    Module module;
    LockingHost host;
    auto& component = *module.Create();
    auto controller = owned (module.CreateController (component));
    controller->setComponentHandler (&host);
    FUnknownPtr<Vst::IConnectionPoint> (controller)->connect (FUnknownPtr<Vst::IConnectionPoint> (&component));
    FUnknownPtr<Vst::IConnectionPoint> (&component)->connect (FUnknownPtr<Vst::IConnectionPoint> (controller));

    MemoryStream state, automated;
    component.getState (&state);
    const auto program = FindProgramParameter (*controller);

    host.loading = true;
    controller->setParamNormalized (program, 1);
    EXPECT_FALSE (host.wouldFreeze.exchange (false)) << "in a program change";
    component.getState (&automated);

    component.setState (&state);
    controller->setComponentState (&state);
    EXPECT_FALSE (host.wouldFreeze) << "in a state";
    EXPECT_EQ (controller->getParamNormalized (program), 0);
    host.loading = false;
    EXPECT_TRUE (host.restarted.wait (5000)); // or it would go on showing the old values
    EXPECT_EQ (host.numEdits, 0) << "It would put these over the state with its next block";

    component.setState (&state);
    controller->setComponentState (&state);
    EXPECT_FALSE (host.restarted.wait (300)) << "Qtractor answers by restoring the same state once more";

    component.setState (&automated); // what a host does without telling the controller
    component.setState (&state);
    controller->setComponentState (&state);
    EXPECT_TRUE (host.restarted.wait (5000));

    controller->setParamNormalized (program, 1);
    for (int waitedMs = 0; host.numEdits == 0 && waitedMs < 5000; ++waitedMs)
        juce::Thread::sleep (1);
    EXPECT_GT (host.numEdits, 0);

    controller->terminate();
    controller = nullptr;
    module.Destroy (component);
}

// Until a host has an event loop for the plug-in, that calls it on a thread of its own.
TEST (BareHost, ReleasesAControllerWhileItIsToldOfAnEdit)
{
    Module module;
    BusyHost host;
    auto& component = *module.Create();
    auto controller = owned (module.CreateController (component));
    controller->setComponentHandler (&host);
    FUnknownPtr<Vst::IConnectionPoint> (controller)->connect (FUnknownPtr<Vst::IConnectionPoint> (&component));

    MemoryStream state;
    controller->setParamNormalized (FindProgramParameter (*controller), 1);
    component.getState (&state);
    controller->setParamNormalized (FindProgramParameter (*controller), 0);

    component.setState (&state); // of which it does not tell the controller
    ASSERT_TRUE (host.edited.wait (5000));
    FUnknownPtr<Vst::IConnectionPoint> (controller)->disconnect (FUnknownPtr<Vst::IConnectionPoint> (&component));
    controller->terminate();
    controller = nullptr;
    host.mayGoOn.signal();
    module.Destroy (component);
}
