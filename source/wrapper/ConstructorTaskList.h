#pragma once

#include <functional>
#include <vector>

// Work that a constructor leaves until the whole object stands. One list for each construction, on its thread.
class ConstructorTaskList
{
public:
    ConstructorTaskList();
    ConstructorTaskList (const ConstructorTaskList&) = delete;

    // Runs the tasks in order, unless the construction has failed.
    ~ConstructorTaskList();

    // Without a living list the task runs at once.
    static void Add (std::function<void()> task);

private:
    ConstructorTaskList* const outer;
    const int exceptionsAtStart;
    std::vector<std::function<void()>> tasks;
};
