/*
 * Runs the registered benchmarks while a scratch home and JUCE's message thread exist around them.
 */
#include "tools/support/ScratchHome.h"

#include <benchmark/benchmark.h>
#include <juce_events/juce_events.h>

int main (int argc, char** argv)
{
    const ScratchHome home;
    const juce::ScopedJuceInitialiser_GUI messageThread;

    benchmark::Initialize (&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    benchmark::Shutdown();
}
