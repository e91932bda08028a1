#include "engine/framework/Hub.h"

namespace Ostrak
{
LocalEvents::LocalEvents()
{
    // A host may create the engine on any thread; the one that ticks the timer is the UI thread from then on.
    auto const serveUiCalls = [this] (void*&)
    {
        checker.recordCurrentThread();
        runPendingCalls();
        return true;
    };

    checker.recordCurrentThread();
    uiCallsCall = timer.scheduleCall (serveUiCalls, 0, {});
    uiQueue.startTimer();
}

void LocalEvents::callOnUiThread (CallRing::Function function, void* first, void* second)
{
    if (checker.isUiThread())
        function (first, second);
    else
        uiCalls.post (function, first, second);
}

void LocalEvents::runPendingCalls()
{
    if (! checker.directCalls)
        uiCalls.run();
}
} // namespace Ostrak
