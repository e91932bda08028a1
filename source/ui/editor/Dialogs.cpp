#include "ui/editor/Dialogs.h"

#include "wrapper/Paths.h"

#include <spawn.h>
#include <unistd.h>

namespace
{
/** Not the framework's ways: one hands the address, which may come from the update feed, to a shell; the other forks
    the whole host under its running audio, and reports success for a program that does not exist. */
bool StartBrowser (std::string address)
{
    std::string opener = "xdg-open";
    char* const arguments[] { opener.data(), address.data(), nullptr };
    return posix_spawnp (nullptr, arguments[0], nullptr, nullptr, arguments, environ) == 0;
}
} // namespace

void ShowMessage (juce::Component& toolbar, juce::MessageBoxIconType icon, const juce::String& title,
                  const juce::String& text)
{
    juce::AlertWindow::showMessageBoxAsync (icon, title, text, "OK", toolbar.getParentComponent());
}

void OpenWebAddress (juce::Component& toolbar, const juce::String& address)
{
    if (const auto clean = CleanWebAddress (address); clean.isEmpty() || ! StartBrowser (clean.toStdString()))
        ShowMessage (toolbar, juce::MessageBoxIconType::WarningIcon, "Browser",
                     "This address could not be opened:\n" + address);
}
