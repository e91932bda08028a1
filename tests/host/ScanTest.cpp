// JUCE's hosting classes make every instance on one thread and take no locks, so this host speaks to the format
// directly.

#include "host/Hosted.h"

#include <pluginterfaces/vst/ivstaudioprocessor.h>
#include <pluginterfaces/vst/ivsteditcontroller.h>
#include <pluginterfaces/vst/ivstmessage.h>
#include <public.sdk/source/common/memorystream.h>

#include <thread>

using namespace Steinberg;

namespace
{
class Module
{
public:
    Module()
    {
        const auto files = bundle.findChildFiles (juce::File::findFiles, true, "*.so");
        if (! library.open (files[0].getFullPathName())
            || ! Find<bool (void*)> ("ModuleEntry") (library.getNativeHandle()))
            throw std::runtime_error ("Cannot open the plug-in's library");

        factory = Find<IPluginFactory*()> ("GetPluginFactory")();
    }

    ~Module()
    {
        factory->release();
        Find<bool()> ("ModuleExit")();
    }

    // The format lets a host use any thread for these two, but one at a time.
    Vst::IComponent* Create()
    {
        const std::lock_guard lock (oneAtATime);
        PClassInfo info;
        void* instance = nullptr;
        factory->getClassInfo (0, &info);
        if (factory->createInstance (info.cid, Vst::IComponent_iid, &instance) != kResultOk)
            return nullptr;

        auto* component = static_cast<Vst::IComponent*> (instance);
        EXPECT_EQ (component->initialize (nullptr), kResultOk);
        return component;
    }

    Vst::IEditController* CreateController (Vst::IComponent& component)
    {
        TUID id;
        void* instance = nullptr;
        component.getControllerClassId (id);
        factory->createInstance (id, Vst::IEditController_iid, &instance);
        return static_cast<Vst::IEditController*> (instance);
    }

    void Destroy (Vst::IComponent& component)
    {
        const std::lock_guard lock (oneAtATime);
        component.terminate();
        EXPECT_EQ (component.release(), 0u);
    }

private:
    template <class Function>
    Function* Find (const char* name)
    {
        return reinterpret_cast<Function*> (library.getFunction (name));
    }

    juce::DynamicLibrary library;
    IPluginFactory* factory = nullptr;
    std::mutex oneAtATime;
};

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

Vst::ParamID FindProgramParameter (Vst::IEditController& controller)
{
    Vst::ParameterInfo info {};
    for (int i = 0; controller.getParameterInfo (i, info) == kResultOk; ++i)
        if ((info.flags & Vst::ParameterInfo::kIsProgramChange) != 0)
            break;
    return info.id;
}

void ExpectSoundToPass (Vst::IComponent& component)
{
    void* queried = nullptr;
    ASSERT_EQ (component.queryInterface (Vst::IAudioProcessor_iid, &queried), kResultOk);
    auto& processor = *static_cast<Vst::IAudioProcessor*> (queried);

    const auto tone = MakeSine (2, 48000, 0.01);
    auto sound = tone;
    float* channels[] { sound.getWritePointer (0), sound.getWritePointer (1) };

    Vst::ProcessSetup setup { Vst::kRealtime, Vst::kSample32, sound.getNumSamples(), 48000 };
    Vst::AudioBusBuffers bus;
    bus.numChannels = 2;
    bus.channelBuffers32 = channels;
    Vst::ProcessData block;
    block.numSamples = sound.getNumSamples();
    block.numInputs = block.numOutputs = 1;
    block.inputs = block.outputs = &bus;

    processor.setupProcessing (setup);
    component.setActive (true);
    EXPECT_EQ (processor.process (block), kResultOk);
    component.setActive (false);
    processor.release();

    EXPECT_LT (MeasureDifference (tone, sound, 0, sound.getNumSamples()), 1e-6);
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

TEST (BareHost, LoadsProgramsAndStatesWithoutBeingAskedToRestartMeanwhile)
{
    Module module;
    LockingHost host;
    auto& component = *module.Create();
    auto controller = owned (module.CreateController (component));
    controller->setComponentHandler (&host);
    FUnknownPtr<Vst::IConnectionPoint> (controller)->connect (FUnknownPtr<Vst::IConnectionPoint> (&component));

    MemoryStream state;
    component.getState (&state);
    const auto program = FindProgramParameter (*controller);

    host.loading = true;
    controller->setParamNormalized (program, 1);
    EXPECT_FALSE (host.wouldFreeze.exchange (false)) << "in a program change";
    EXPECT_GT (host.numEdits, 0);

    component.setState (&state);
    controller->setComponentState (&state);
    EXPECT_FALSE (host.wouldFreeze) << "in a state";
    EXPECT_EQ (controller->getParamNormalized (program), 0);
    host.loading = false;
    EXPECT_TRUE (host.restarted.wait (5000)); // or it would go on showing the old values

    controller->terminate();
    controller = nullptr;
    module.Destroy (component);
}
