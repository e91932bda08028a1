#pragma once

#include "ui/controls/LookAndFeel.h"
#include "ui/pages/PageDescription.h"
#include "ui/widgets/RepaintManager.h"

/** Opens the lists of combo boxes at the host's scale, whatever that of the page. */
class NonScaledComboBoxLookAndFeel : public ZunLookAndFeel
{
public:
    juce::PopupMenu::Options getOptionsForComboBoxPopupMenu (juce::ComboBox&, juce::Label&) override;

    /** Menus name it to take on its scale. It lies beside the tabs, which have the page's own, and has no size: on the
        component that a menu names, the click that closes the menu would do nothing else. */
    juce::Component hostsScale;
};

/** A live page: its tabs side by side, in a view that scrolls when it is too small for them. */
class GuiScriptablePage : public ActionHandlerFactory, private juce::ComponentListener
{
public:
    static constexpr int scrollBarThickness = 14;

    /** The parent, which may be null, is asked for the handlers that the page does not know. */
    GuiScriptablePage (const PageDescription&, NumericDataModel<juce::String>&, unsigned count,
                       ActionHandlerFactory* parent);
    ~GuiScriptablePage() override;

    juce::Viewport& GetComponent() { return view; }

    /** Those of the first tab. */
    juce::Rectangle<int> GetPageBounds() const { return pageBounds; }

    int GetMinWidth() const;
    int GetMaxWidth() const { return content.getWidth(); }
    int GetMinHeight() const;
    int GetMaxHeight() const { return GetMinHeight(); }

    Callback RequestCallback (juce::String handler, juce::String handleName, juce::String additionalData,
                              NumericDataModel<juce::String>&, ParameterRemapping) override;

private:
    void AddTab (ComponentHolder);
    void UpdateScrollBars();
    void componentMovedOrResized (juce::Component&, bool moved, bool resized) override;

    ActionHandlerFactory* const parent;
    NonScaledComboBoxLookAndFeel comboLook;
    RepaintManager content;
    SquaredScrollbarLookAndFeel scrollBarLook;
    juce::Viewport view;
    juce::OwnedArray<GuiScriptableContainerComponent> containers;
    juce::Rectangle<int> pageBounds;
};
