// A program of its own: nothing else in it may hold on to the plug-in's library, or to those that it brings along.

#include "host/BareHost.h"
#include "tools/support/SampleBytes.h"

#include <dlfcn.h>
#include <fftw3.h>
#include <sys/resource.h>

namespace
{
int CountThreads() { return juce::File ("/proc/self/task").getNumberOfChildFiles (juce::File::findDirectories); }

/** A thread that was joined stays listed for a moment. */
bool ThreadsComeTo (int count)
{
    return RunMessagesUntil ([=] { return CountThreads() == count; }, 5000);
}
} // namespace

TEST (Library, ExportsOnlyItsEntryPoints)
{
    juce::ChildProcess nm;
    ASSERT_TRUE (nm.start (juce::StringArray { "nm", "--dynamic", "--defined-only", "-j", FindLibrary (bundle) }));
    EXPECT_EQ (nm.readAllProcessOutput().toStdString(), "GetPluginFactory\nModuleEntry\nModuleExit\n");
}

// Each distribution has the others under a name of its own, and a host would say that there is no such plug-in.
TEST (Library, NeedsOnlyWhatIsCalledTheSameEverywhere)
{
    const juce::StringArray everywhere { "libfreetype.so.6", "libpng16.so.16", "libz.so.1", "libstdc++.so.6",
                                         "libgcc_s.so.1",    "libm.so.6",      "libc.so.6", "ld-linux-x86-64.so.2" };
    juce::ChildProcess objdump;
    ASSERT_TRUE (objdump.start (juce::StringArray { "objdump", "--private-headers", FindLibrary (bundle) }));
    auto words = juce::StringArray::fromTokens (objdump.readAllProcessOutput(), false);
    words.removeEmptyStrings();

    ASSERT_TRUE (words.contains ("NEEDED"));
    for (int i = 0; i + 1 < words.size(); ++i)
        EXPECT_TRUE (words[i] != "NEEDED" || everywhere.contains (words[i + 1])) << words[i + 1];
}

// Scanners do this, and hosts that are closed in a hurry. The plug-in's threads run on meanwhile, as does this one.
TEST (Library, IsWholeToTheEndOfAProcessThatReleasesNothing)
{
    static Vst::IComponent* component = nullptr;
    const auto saveAtTheVeryEnd = []
    {
        MemoryStream state;
        component->getState (&state);
        _exit (state.getSize() > 0 ? 0 : 1);
    };
    const auto run = [&]
    {
        std::atexit (saveAtTheVeryEnd); // ahead of all that the library leaves to be done then, and so behind it
        component = (new Module)->Create();
        std::exit (1);
    };

    testing::FLAGS_gtest_death_test_style = "threadsafe";
    EXPECT_EXIT (run(), testing::ExitedWithCode (0), "");
}

TEST (Library, SleepsWhileNothingHappens)
{
    const auto countWakeUps = []
    {
        rusage usage;
        getrusage (RUSAGE_SELF, &usage);
        return usage.ru_nvcsw;
    };

    Module module;
    auto& component = *module.Create();
    const auto before = countWakeUps();
    juce::Thread::sleep (1000);
    EXPECT_LT (countWakeUps() - before, 600);
    module.Destroy (component);
}

TEST (Library, StartsThreadsOnlyForTypesInUseAndLeavesNothingBehind)
{
    // Too long to be kept in memory as a sample, or to be convolved without a worker.
    const BundleCopy copy;
    const auto sound = wavOf ({ signals::noise (200000, 0.01f) });
    copy.content.getChildFile ("Long.wav").replaceWithData (sound.data(), sound.size());

    auto state = MakeState (R"({ "path": "@VtoInstrument", "uid": "Instrument", "layers": [
        { "path": "@VtoLayer", "uid": "Keys", "oscs": [ { "path": "@Sampler", "uid": "Samples", "sample": "Long.wav" } ],
          "fxs": [ { "path": "@Convolver", "uid": "Room", "impulse1": "Long.wav" },
                   { "path": "@Qz4PitchShift", "uid": "Shift" } ] } ] })");

    RunPendingMessages();
    const auto hostThreads = CountThreads();
    {
        Module module (copy.root);
        auto& component = *module.Create();
        ExpectSoundToPass (component);
        const auto productThreads = CountThreads();

        MemoryStream stream (state.data(), TSize (state.size()));
        component.setState (&stream);
        ExpectSoundToPass (component);
        EXPECT_EQ (CountThreads(), productThreads + 2);
        module.Destroy (component);
    }
    EXPECT_EQ (dlopen (FindLibrary (copy.root).toRawUTF8(), RTLD_NOW | RTLD_NOLOAD), nullptr);
    EXPECT_TRUE (ThreadsComeTo (hostThreads));

    // The host's own transforms go on.
    float samples[64];
    fftwf_destroy_plan (fftwf_plan_r2r_1d (64, samples, samples, FFTW_R2HC, FFTW_ESTIMATE));
}
