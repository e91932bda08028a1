// What an open editor with 500 live elements costs while 50 parameters change in every block.

#include "datamodel/Bindings.h"
#include "datamodel/FakePlugin.h"
#include "datamodel/ZunPluginDataModel.h"
#include "support/CoreShare.h"
#include "support/RealtimeProbe.h"

#include <list>

namespace
{
// Measures the data model of an open editor in two ways: the audio thread's time, allocations and
// locks per block while parameters change, and the cost of reading the bound values again when
// nothing has changed. AudioThreadCost runs in turns: a message-thread step, then a short-lived
// thread that plays five blocks, then the queues and the log are emptied before the next turn.
// Whichever of its two callbacks isn't null decides which side makes the changes.
constexpr int numElements = 500, changesPerBlock = 50;
constexpr double blockSeconds = 512 / 48000.0;
constexpr int blocksPerTurn = 5; // the message thread reads the queues every 50 ms

struct OpenEditor : FakeHost
{
    OpenEditor() : FakeHost (numElements)
    {
        for (int index = 0; index < numElements; ++index)
            widgets.emplace_back (model.GetElement ("Parameter " + juce::String (index)), [] (int) {});

        Settle();
    }

    // Declared before the widgets, so that they are destroyed first, while the model that gave
    // them their elements still exists.
    ZunPluginDataModel model { queues, &wrapper };
    std::list<Binding<>> widgets;
};

using Change = void (*) (OpenEditor&, int index, float value);

/** The audio thread's share. `before` runs on the message thread, `inBlock` on the audio thread. */
void AudioThreadCost (benchmark::State& state, Change before, Change inBlock)
{
    OpenEditor editor;
    double seconds = 0, allocations = 0, locks = 0;
    int count = 0;

    const auto changeMany = [&] (Change change)
    {
        // The count runs on over blocks and turns: one block changes elements 0 to 49, the next 50
        // to 99, and the eleventh starts at 0 again. As 500 is no multiple of 997, an element gets
        // a new value at its next visit: element 0 gets 0, then 500/997, then 3/997. A null change
        // leaves the count alone.
        for (int n = 0; change != nullptr && n < changesPerBlock; ++n, ++count)
            change (editor, count % numElements, float (count % 997) / 997);
    };

    const auto process = [&]
    {
        const RealtimeProbe probe;
        const auto start = GetThreadSeconds();

        for (int block = 0; block < blocksPerTurn; ++block)
            editor.ProcessHere ([&] { changeMany (inBlock); });

        seconds += GetThreadSeconds() - start;
        allocations += double (probe.GetAllocations());
        locks += double (probe.GetLocks());
    };

    for (auto _ : state)
    {
        for (int block = 0; block < blocksPerTurn; ++block)
            changeMany (before);

        // Joining before anything else happens lets the lambda add to plain local totals without a
        // lock, and starting the thread falls outside the measured seconds.
        std::thread (process).join();
        editor.queues.RunQueues();
        editor.TakeLog();
    }

    const auto blocks = double (state.iterations()) * blocksPerTurn;
    // A turn stands for 5 * 512 / 48000 = 53 ms of sound, so 0.53 ms of thread time in each turn
    // gives 1 %.
    state.counters["audio core%"] = 100 * seconds / (blocks * blockSeconds);
    state.counters["allocations/block"] = allocations / blocks;
    state.counters["locks/block"] = locks / blocks;
}

void Report (OpenEditor& editor, int index, float value)
{
    editor.wrapper.Notify (&PluginWrapperListener::OnPluginParameterChanged, &editor.wrapper, index, value, value);
}

void Write (OpenEditor& editor, int index, float value)
{
    // The name is built and looked up at each call. As `before`, this stays outside the audio
    // thread's clock.
    editor.model.GetElement ("Parameter " + juce::String (index))->SetValue (value);
}

/** Includes what lies below the data model: the framework's listener locks and the wrapper's relay. */
void Automate (OpenEditor& editor, int index, float value) { editor.plugin.GetParameter (index).Automate (value); }

void CachedReads (benchmark::State& state)
{
    OpenEditor editor;

    const auto readAll = [&]
    {
        for (const auto& widget : editor.widgets)
            benchmark::DoNotOptimize (widget->GetValue() + widget->GetValueRange().max
                                      + widget->GetDisplayString().length());
    };

    // The untimed pass comes before the reset, so the counter holds the queries of the timed loop
    // alone.
    readAll();
    editor.plugin.numQueries = 0;

    for (auto _ : state)
        readAll();

    state.counters["plug-in queries"] = editor.plugin.numQueries.load();
}
} // namespace

BENCHMARK_CAPTURE (AudioThreadCost, ReportedChanges, nullptr, Report);
BENCHMARK_CAPTURE (AudioThreadCost, EditorWrites, Write, nullptr);
BENCHMARK_CAPTURE (AudioThreadCost, AutomationWithWrapper, nullptr, Automate);
BENCHMARK (CachedReads);
