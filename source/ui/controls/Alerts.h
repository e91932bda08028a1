#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>

/** Marks a window that stays usable while one of the editor's alerts is modal. */
class CannotBeBlockedByModalComponent
{
public:
    virtual ~CannotBeBlockedByModalComponent() = default;

    /** Whether a component is marked, or lies in a window that is. */
    static bool Covers (const juce::Component*);
};

/** Repaints what a menu or a message box covers, for the moment when it is deleted.

    Where no compositor keeps the pictures of windows, the X server asks for this. But the framework picks the request
   up while it waits for the closing window, and only looks at it with the next movement of the mouse.
*/
void RepaintBelow (const juce::Component& popUp);

/** An alert that lets the input of marked windows through, and is cancelled when the window goes that it belongs to.
   The desktop look makes all its alerts of this kind. */
class YieldingAlertWindow : public juce::AlertWindow, private juce::ComponentListener
{
public:
    YieldingAlertWindow (const juce::String& title, const juce::String& message, juce::MessageBoxIconType,
                         juce::Component* associated = nullptr);
    ~YieldingAlertWindow() override;

    bool canModalEventBeSentToComponent (const juce::Component* target) override
    {
        return CannotBeBlockedByModalComponent::Covers (target);
    }

private:
    void componentBeingDeleted (juce::Component&) override;

    SafePointer<juce::Component> owner;
};

/** An editor in a row of an alert. It passes Return and Escape on to the alert, whose buttons are bound to them. */
class ZunAlertWindowTextEditor : public juce::TextEditor
{
public:
    explicit ZunAlertWindowTextEditor (const juce::String& componentName);

private:
    void returnPressed() override;
    void escapePressed() override;
    void PassToAlert (const juce::KeyPress&);
};

/** An alert that hands out its buttons, and takes rows of text editors with a small caption above each. */
class AlertWindowWhoseStuffYouCanGetAt : public YieldingAlertWindow, public CannotBeBlockedByModalComponent
{
public:
    using YieldingAlertWindow::YieldingAlertWindow;

    /** Null when no button has that return value. */
    juce::Button* GetButton (int returnValue) const;

    // The editors live as long as the window.
    std::array<juce::TextEditor*, 2> AddTwoTextEditors (const juce::String& editorName1,
                                                        const juce::String& editorName2, const juce::String& caption1,
                                                        const juce::String& caption2);
    std::array<juce::TextEditor*, 3> AddThreeTextEditors (const juce::String& editorName1,
                                                          const juce::String& editorName2,
                                                          const juce::String& editorName3, const juce::String& caption1,
                                                          const juce::String& caption2, const juce::String& caption3);
    juce::TextEditor* AddTextEditorWithCopyButton (const juce::String& editorName, const juce::String& caption);

private:
    const juce::OwnedArray<juce::TextEditor>& AddRow (const juce::StringArray& names,
                                                      const juce::StringArray& captions);

    juce::OwnedArray<juce::Component> ownedComponents;
};
