#pragma once

// What a page description hands to the modifiers.

#include "datamodel/LocalStorage.h"

#include <juce_core/juce_core.h>

#include <memory>
#include <vector>

/** Collects the edits of a gesture under one number and name. */
class CommandGroupInterface
{
public:
    virtual ~CommandGroupInterface() = default;
    virtual void BeginCommandGroup (unsigned id, const std::string& name) = 0;
    virtual bool IsCommandGroupOpen (unsigned id) = 0;
    virtual void EndCommandGroup (unsigned id) = 0;
};

/** The value texts to show for an element, by its path. */
using ValueStringReplacements = std::map<juce::String, std::vector<juce::String>>;

/** Every answer may be null. */
class StandardModifiersDataModelInitialisationInterface
{
public:
    virtual ~StandardModifiersDataModelInitialisationInterface() = default;
    virtual std::shared_ptr<ValueStringReplacements> GetValueStringReplacements() = 0;
    virtual std::shared_ptr<LocalStorageInterface> GetLocalStorage() = 0;
    virtual std::shared_ptr<CommandGroupInterface> GetCommandGroupInterface() = 0;
};
