// What the open editor costs the host's interface thread. Needs a display: run it through scripts/with-display.

#include "product/Linked.h"
#include "support/CoreShare.h"

namespace
{
// Measures what it takes to open the editor and to keep it on screen in several scenes. The struct
// puts a processor's editor on the desktop, paints it at once and deletes it at the end of its
// scope. The second benchmark plays 20 ms of sound per iteration and then handles messages until
// the next 20 ms are due, so it runs at the pace of a real track.
struct OpenEditor
{
    explicit OpenEditor (Processor& processor) : editor (processor.createEditorIfNeeded())
    {
        editor->addToDesktop (0);
        editor->setVisible (true);
        // The peer exists only once the editor is on the desktop. Painting here makes the first
        // paint part of the opening.
        editor->getPeer()->performAnyPendingRepaintsNow();
    }

    const std::unique_ptr<juce::AudioProcessorEditor> editor;
};

bool HasDisplay (benchmark::State& state)
{
    // SkipWithError marks the run but does not leave the function, so callers must return on
    // false.
    if (juce::Desktop::getInstance().getDisplays().getPrimaryDisplay() == nullptr)
        state.SkipWithError ("no display");
    return ! state.error_occurred();
}

// Sleeps between messages as a host does; polling for them would be measured too.
void RunMessagesQuietlyUntil (double milliseconds)
{
    while (juce::Time::getMillisecondCounterHiRes() < milliseconds)
        juce::dispatchNextMessageOnSystemQueue (false);
}

void OpeningTheEditor (benchmark::State& state)
{
    if (! HasDisplay (state))
        return;

    const BundleContent content (TAPE_BUNDLE);
    const auto processor = CreateProcessor();
    // Opened and closed once untimed, to keep first-time work out of the result.
    OpenEditor { *processor };

    for (auto _ : state)
    {
        // Lives until the iteration ends, so closing is timed too.
        const OpenEditor open (*processor);
        RunPendingMessages();
    }
}

BENCHMARK (OpeningTheEditor)->Iterations (20)->Unit (benchmark::kMillisecond);

// The order matters: scenes up to idle play silence, the later ones a tone.
enum class Scene
{
    closed, // what the track costs this thread by itself
    idle,
    movingMeters,
    movingTape
};

// An iteration is 20 ms of a track in real time.
void ShowingTheEditor (benchmark::State& state, Scene scene)
{
    if (! HasDisplay (state))
        return;

    constexpr int blockSize = 960;
    const BundleContent content (TAPE_BUNDLE);
    const auto processor = CreateProcessor();
    Player player (*processor, 48000, blockSize);
    std::optional<OpenEditor> open;
    if (scene != Scene::closed)
        open.emplace (*processor);

    auto clock = juce::Time::getMillisecondCounterHiRes() + 500;
    RunMessagesQuietlyUntil (clock);

    const auto tone = MakeSine (2, 48000, 0.02, 400);
    auto block = tone;
    int count = 0;

    const CoreShare share (state, 0.02);
    for (auto _ : state)
    {
        // On for 35 iterations and off for 15, which is 700 ms and 300 ms.
        if (scene == Scene::movingTape)
            player["Active"].setValueNotifyingHost (count % 50 < 35);

        block = tone;
        // The level falls from 1 to 0.85^24, about 0.02, within half a second and then jumps back,
        // which keeps the meters moving.
        block.applyGain (scene <= Scene::idle ? 0.0f : std::pow (0.85f, float (count++ % 25)));
        player.Play (block, 0, blockSize);
        // The deadline advances by a fixed step, so a late iteration shortens the next wait and
        // does not delay the track.
        RunMessagesQuietlyUntil (clock += 20);
    }
}

BENCHMARK_CAPTURE (ShowingTheEditor, closed, Scene::closed)->Iterations (200)->Unit (benchmark::kMillisecond);
BENCHMARK_CAPTURE (ShowingTheEditor, idle, Scene::idle)->Iterations (200)->Unit (benchmark::kMillisecond);
BENCHMARK_CAPTURE (ShowingTheEditor, moving_meters, Scene::movingMeters)
    ->Iterations (200)
    ->Unit (benchmark::kMillisecond);
BENCHMARK_CAPTURE (ShowingTheEditor, moving_tape, Scene::movingTape)->Iterations (200)->Unit (benchmark::kMillisecond);
} // namespace
