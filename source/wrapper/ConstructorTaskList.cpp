/*
 * Holds back tasks added during a construction and runs them when the innermost list of the thread
 * is destroyed. The lists form a stack through `outer`.
 */
#include "wrapper/ConstructorTaskList.h"

#include <exception>
#include <iostream>
#include <utility>

namespace
{
thread_local ConstructorTaskList* currentList = nullptr;

// The process is the host's, and must not end over a task.
void RunGuarded (const std::function<void()>& task)
{
    constexpr auto report = "Uncaught exception in ~ConstructorTaskList: ";

    try
    {
        task();
    }
    catch (const std::exception& error)
    {
        std::cerr << report << error.what() << '\n';
    }
    catch (...)
    {
        std::cerr << report << "unknown exception\n";
    }
}
} // namespace

ConstructorTaskList::ConstructorTaskList()
    : outer (std::exchange (currentList, this)), exceptionsAtStart (std::uncaught_exceptions())
{
}

ConstructorTaskList::~ConstructorTaskList()
{
    // Comes first, so that a task which adds another does not grow the vector being walked.
    currentList = outer;

    // A count, since a construction may itself run during unwinding: 1 before and 1 after is
    // success, 2 is failure.
    if (std::uncaught_exceptions() == exceptionsAtStart)
        for (const auto& task : tasks)
            RunGuarded (task);
}

void ConstructorTaskList::Add (std::function<void()> task)
{
    if (currentList != nullptr)
        currentList->tasks.push_back (std::move (task));
    else
        task();
}
