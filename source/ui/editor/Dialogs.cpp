#include "ui/editor/Dialogs.h"

#include "wrapper/Paths.h"

void ShowMessage (juce::Component& component, juce::MessageBoxIconType icon, const juce::String& title,
                  const juce::String& text)
{
    juce::AlertWindow::showMessageBoxAsync (icon, title, text, "OK", component.getTopLevelComponent());
}

void OpenWebAddress (const juce::String& address)
{
    // The address may come from the update feed, and the framework's own way would hand it to a shell.
    if (const auto clean = CleanWebAddress (address); clean.isNotEmpty())
        juce::ChildProcess().start (juce::StringArray { "xdg-open", clean }, 0);
}
