/*
 * Alerts with rows of captioned text editors, which close along with the window they belong to. A
 * row is a component of its own inside the alert; it lays out its editors, and these hand Return
 * and Escape up through it to the alert. The alert owns its rows, so the editor pointers it gives
 * out last until it is deleted. While an alert is modal, input still reaches components that carry
 * a marker class or lie in a window that does.
 */
#include "ui/controls/Alerts.h"

namespace
{
/** Captioned editors side by side. One that stands alone has a button that copies its text. */
class EditorRow : public juce::Component
{
public:
    // The two lists run in parallel: caption i stands above editor i.
    EditorRow (const juce::StringArray& names, const juce::StringArray& editorCaptions) : captions (editorCaptions)
    {
        for (const auto& name : names)
        {
            auto* editor = editors.add (new ZunAlertWindowTextEditor (name));
            editor->setColour (juce::TextEditor::outlineColourId, findColour (juce::ComboBox::outlineColourId));
            editor->setFont (getLookAndFeel().getAlertWindowMessageFont());
            // Takes back what the editor's own constructor has switched on.
            editor->setSelectAllWhenFocused (false);
            addAndMakeVisible (editor);
        }

        if (editors.size() == 1)
        {
            copyButton.setButtonText ("Copy");
            copyButton.onClick = [this] { CopyAll (*editors[0]); };
            addAndMakeVisible (copyButton);
        }
        // Comes last, as it sets off `resized`, which needs the editors and the button in place.
        // Of the 36 pixels, 14 go to the captions and 22 to the editors.
        setSize (400, 36);
    }

    juce::OwnedArray<juce::TextEditor> editors;

private:
    static constexpr int captionHeight = 14, gap = 6, buttonWidth = 40;

    static void CopyAll (juce::TextEditor& editor)
    {
        // Copying works on the selection, so the whole text is selected for a moment. The empty
        // region afterwards also puts the caret at the start.
        editor.selectAll();
        editor.copy();
        editor.setHighlightedRegion ({});
    }

    void resized() override
    {
        auto row = getLocalBounds().withTrimmedTop (captionHeight);
        // The button is visible only in a row with a single editor; a component starts out hidden.
        if (copyButton.isVisible())
        {
            copyButton.setBounds (row.removeFromRight (buttonWidth));
            row.removeFromRight (gap);
        }

        const auto gaps = editors.size() - 1;
        const auto width = (row.getWidth() - gaps * gap) / editors.size();
        for (int i = 0; i <= gaps; ++i)
        {
            // Spreads the pixels lost in the division over the gaps, so that the last editor ends
            // flush right. Three editors in 400 pixels are 129 wide and start at 0, 136 and 271. A
            // single one has no gaps to divide by.
            const auto x = gaps == 0 ? 0 : ((row.getWidth() - width) * i + gaps / 2) / gaps;
            editors[i]->setBounds (row.withX (x).withWidth (width));
        }
    }

    void paint (juce::Graphics& g) override
    {
        g.setColour (findColour (juce::AlertWindow::textColourId));
        g.setFont (getLookAndFeel().getAlertWindowFont());
        for (int i = 0; i < editors.size(); ++i)
            g.drawFittedText (captions[i], editors[i]->getBounds().withY (0).withHeight (captionHeight),
                              juce::Justification::centredLeft, 1);
    }

    juce::StringArray captions;
    juce::TextButton copyButton { "dlg" };
};
} // namespace

void RepaintBelow (const juce::Component& popUp)
{
    const auto& desktop = juce::Desktop::getInstance();
    for (int i = 0; i < desktop.getNumComponents(); ++i)
    {
        auto& window = *desktop.getComponent (i);
        // The area is converted to each window's own coordinates; where a window doesn't lie
        // below, it falls outside and nothing is painted.
        window.repaint (window.getLocalArea (&popUp, popUp.getLocalBounds()));
    }
}

bool CannotBeBlockedByModalComponent::Covers (const juce::Component* component)
{
    using Marked = const CannotBeBlockedByModalComponent*;
    // The marker isn't a component, so this casts across to it. Null counts as not marked.
    return component != nullptr
           && (dynamic_cast<Marked> (component) != nullptr
               || dynamic_cast<Marked> (component->getTopLevelComponent()) != nullptr);
}

YieldingAlertWindow::YieldingAlertWindow (const juce::String& title, const juce::String& message,
                                          juce::MessageBoxIconType icon, juce::Component* associated)
    : AlertWindow (title, message, icon, associated), owner (associated)
{
    if (owner != nullptr)
        owner->addComponentListener (this);
}

YieldingAlertWindow::~YieldingAlertWindow()
{
    // The owner may outlive the alert and would otherwise go on calling a deleted listener.
    if (owner != nullptr)
        owner->removeComponentListener (this);

    // Has to happen here, while the window still has its place on the screen; the base classes
    // take it down afterwards.
    RepaintBelow (*this);
}

void YieldingAlertWindow::componentBeingDeleted (juce::Component&)
{
    // Cleared first, so that the destructor leaves the dying owner alone. Ending the modal state
    // with 0 reports a cancelled alert, and hiding it takes it off the screen without waiting for
    // its deletion.
    owner = nullptr;
    exitModalState (0);
    setVisible (false);
}

ZunAlertWindowTextEditor::ZunAlertWindowTextEditor (const juce::String& name) : juce::TextEditor (name)
{
    setSelectAllWhenFocused (true);
}

void ZunAlertWindowTextEditor::returnPressed() { PassToAlert ({ juce::KeyPress::returnKey, {}, '\n' }); }

void ZunAlertWindowTextEditor::escapePressed() { PassToAlert (juce::KeyPress (juce::KeyPress::escapeKey)); }

void ZunAlertWindowTextEditor::PassToAlert (const juce::KeyPress& key)
{
    // Relies on the nesting: the parent is the row, and the row's parent is the alert. An editor
    // placed directly in an alert would send its keys one level too high.
    if (auto* row = getParentComponent())
        if (auto* alert = row->getParentComponent())
            alert->keyPressed (key);
}

juce::Button* AlertWindowWhoseStuffYouCanGetAt::GetButton (int returnValue) const
{
    // Looks at direct children only. The alert stores the return value of each of its buttons as
    // the command ID.
    for (auto* child : getChildren())
        if (auto* button = dynamic_cast<juce::Button*> (child);
            button != nullptr && button->getCommandID() == returnValue)
            return button;
    return nullptr;
}

const juce::OwnedArray<juce::TextEditor>& AlertWindowWhoseStuffYouCanGetAt::AddRow (const juce::StringArray& names,
                                                                                    const juce::StringArray& captions)
{
    auto* row = new EditorRow (names, captions);
    // The alert shows a custom component but doesn't own it, so the row is kept in
    // `ownedComponents` as well.
    addCustomComponent (ownedComponents.add (row));
    return row->editors;
}

std::array<juce::TextEditor*, 2> AlertWindowWhoseStuffYouCanGetAt::AddTwoTextEditors (const juce::String& editorName1,
                                                                                      const juce::String& editorName2,
                                                                                      const juce::String& caption1,
                                                                                      const juce::String& caption2)
{
    const auto& editors = AddRow ({ editorName1, editorName2 }, { caption1, caption2 });
    return { editors[0], editors[1] };
}

std::array<juce::TextEditor*, 3>
AlertWindowWhoseStuffYouCanGetAt::AddThreeTextEditors (const juce::String& editorName1, const juce::String& editorName2,
                                                       const juce::String& editorName3, const juce::String& caption1,
                                                       const juce::String& caption2, const juce::String& caption3)
{
    const auto& editors = AddRow ({ editorName1, editorName2, editorName3 }, { caption1, caption2, caption3 });
    return { editors[0], editors[1], editors[2] };
}

juce::TextEditor* AlertWindowWhoseStuffYouCanGetAt::AddTextEditorWithCopyButton (const juce::String& editorName,
                                                                                 const juce::String& caption)
{
    // A row with just one name is what brings up the copy button.
    return AddRow (juce::StringArray (editorName), juce::StringArray (caption))[0];
}
