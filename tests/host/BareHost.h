#pragma once

// JUCE's hosting classes make every instance on one thread, take no locks and never unload a library, so this host
// speaks to the format directly.

#include "host/Hosted.h"

#include <pluginterfaces/vst/ivstaudioprocessor.h>
#include <pluginterfaces/vst/ivsteditcontroller.h>
#include <pluginterfaces/vst/ivstmessage.h>
#include <public.sdk/source/common/memorystream.h>

using namespace Steinberg;

inline juce::String FindLibrary (const juce::File& in)
{
    return in.findChildFiles (juce::File::findFiles, true, "*.so")[0].getFullPathName();
}

class Module
{
public:
    explicit Module (const juce::File& from = bundle)
    {
        if (! library.open (FindLibrary (from)) || ! Find<bool (void*)> ("ModuleEntry") (library.getNativeHandle()))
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

/** The block holds two channels, whatever the arrangement. */
inline void ExpectSoundToPass (Vst::IComponent& component, Vst::SpeakerArrangement speakers = Vst::SpeakerArr::kStereo)
{
    void* queried = nullptr;
    ASSERT_EQ (component.queryInterface (Vst::IAudioProcessor_iid, &queried), kResultOk);
    auto& processor = *static_cast<Vst::IAudioProcessor*> (queried);

    auto tone = MakeSine (2, 48000, 0.01);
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

    EXPECT_EQ (processor.setBusArrangements (&speakers, 1, &speakers, 1), kResultOk);
    processor.setupProcessing (setup);
    for (const auto direction : { Vst::kInput, Vst::kOutput })
        component.activateBus (Vst::kAudio, direction, 0, true);
    component.setActive (true);
    EXPECT_EQ (processor.process (block), kResultOk);
    component.setActive (false);
    processor.release();

    if (speakers == Vst::SpeakerArr::kMono)
        tone.clear (1, 0, tone.getNumSamples());
    EXPECT_LT (MeasureDifference (tone, sound, 0, sound.getNumSamples()), 1e-6);
}
