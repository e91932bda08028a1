#include "ui/editor/Notice.h"

#include "ui/editor/ParameterListLook.h"

EditorNotice::EditorNotice() : juce::TextEditor ("notice")
{
    setMultiLine (true);
    setReadOnly (true);
    setIndents (ParameterListLook::margin, ParameterListLook::margin);
    setFont (ParameterListLook::GetTextFont());
    setColour (backgroundColourId, juce::Colour (0xff4a3513));
    setColour (textColourId, juce::Colour (0xffffdfa8));
    setColour (outlineColourId, {});
}

void EditorNotice::Show (juce::Component& editor, const juce::String& notice)
{
    setText (notice);

    if (notice.isNotEmpty())
        editor.addAndMakeVisible (*this);
    else
        editor.removeChildComponent (this);
}

int EditorNotice::GetHeightFor (int width, int mostHeight)
{
    if (getParentComponent() == nullptr)
        return 0;

    setSize (width, 0); // its text is never measured lower than the editor is
    return std::min (getTextHeight() + ParameterListLook::margin, mostHeight);
}
