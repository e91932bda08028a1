#include "engine/framework/Alerts.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <mutex>

namespace Ostrak
{
namespace
{
std::mutex handlerMutex;
AlertHandler installedHandler;

bool showMessageBox (std::string const& title, std::string const& message, int level, bool)
{
    if (juce::MessageManager::getInstanceWithoutCreating() == nullptr)
        return true;

    juce::MessageManager::callAsync (
        [=]
        {
            auto const icon = level == 0 ? juce::MessageBoxIconType::NoIcon : juce::MessageBoxIconType::WarningIcon;

            if (! juce::Desktop::getInstance().isHeadless())
                juce::NativeMessageBox::showMessageBoxAsync (icon, juce::String (title), juce::String (message));
        });

    return true;
}

AlertHandler currentHandler()
{
    std::lock_guard const guard (handlerMutex);
    return installedHandler ? installedHandler : showMessageBox;
}
} // namespace

bool showAlert (std::string const& title, std::string const& message, int level, bool withCancel)
{
    return currentHandler() (title, message, level, withCancel);
}

bool showAlertText (char const* title, char const* message, int level, bool withCancel)
{
    return showAlert (title, message, level, withCancel);
}

void setAlertHandler (AlertHandler handler)
{
    std::lock_guard const guard (handlerMutex);
    installedHandler = std::move (handler);
}
} // namespace Ostrak
