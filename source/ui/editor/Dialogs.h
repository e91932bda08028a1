// What the toolbar opens outside the editor's window.
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** A box with "OK" over the toolbar's editor, and at its scale. Returns at once. */
void ShowMessage (juce::Component& toolbar, juce::MessageBoxIconType, const juce::String& title,
                  const juce::String& text);

/** Opens an HTTP(S) address in the browser, and nothing else. When it cannot, a box shows the address. */
void OpenWebAddress (juce::Component& toolbar, const juce::String&);
