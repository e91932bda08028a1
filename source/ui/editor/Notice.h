#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** What the author of a page has to know, above all else in an editor. A text editor breaks a long path and lets it be
    copied. */
class EditorNotice : public juce::TextEditor
{
public:
    EditorNotice();

    /** An empty text takes the notice away. */
    void Show (juce::Component& editor, const juce::String&);

    /** 0 while there is none. A longer text scrolls. */
    int GetHeightFor (int width, int mostHeight);
};
