/*
 * Sets the tabs of a page side by side in a scrolling view and answers the actions that their
 * controls ask for. The constructor builds the tabs with the page itself as their handler factory,
 * so requests reach `RequestCallback` first: menus and toggles are served here through the data
 * model, some requests get no callback, and the rest go to the parent. A resize of the view
 * decides which scroll bars show, and the horizontal one in turn changes the smallest size that
 * the page reports.
 */
#include "ui/pages/ScriptablePage.h"

#include "datamodel/DataModelToMenuItem.h"

namespace
{
/** The menu takes on the scale of the component that it names, which is the host's alone. The target would add the
   page's own, so it only gives the place on the screen. */
juce::PopupMenu::Options MakeScreenAreaMenuOptions (juce::Component* hostsScale, const juce::Component* target,
                                                    int visibleItemId)
{
    constexpr int widthWithoutTarget = 100, itemHeight = 25;

    // Without a target the menu opens at the mouse, from an area of no size.
    const auto area = target != nullptr ? target->getScreenBounds()
                                        : juce::Rectangle<int>().withPosition (juce::Desktop::getMousePosition());
    // The screen area already includes the scale that the menu will apply again to its width. A
    // target 200 wide on the screen, at a host scale of 2, asks for 100, which is drawn as 200.
    const auto unscaled = area / juce::Component::getApproximateScaleFactorForComponent (hostsScale);
    return juce::PopupMenu::Options()
        .withTargetComponent (hostsScale)
        .withTargetScreenArea (area)
        .withItemThatMustBeVisible (visibleItemId)
        .withMinimumWidth (target != nullptr ? unscaled.getWidth() : widthWithoutTarget)
        .withMaximumNumColumns (1)
        .withStandardItemHeight (itemHeight);
}

void ChooseMenuItem (const ElementHandle& element, int id)
{
    // Bound afresh, because the menu is answered long after `ShowMenu` returned, and the element
    // may have lost its menu by then. An id of 0 means that the menu was dismissed.
    DataModelToMenuItem choices (element);
    if (id <= 0 || choices.menu.Get() == nullptr)
        return;

    // The gesture must enclose the change, so that listeners see the choice as one complete
    // action.
    choices.gestureActive.Set (true);
    choices.selectedId.Set (id);
    choices.gestureActive.Set (false);
}

void ShowMenu (const ElementHandle& element, const juce::Component* target, juce::Component* hostsScale)
{
    const DataModelToMenuItem choices (element);
    if (choices.menu.Get() == nullptr)
        return;

    auto menu = choices.menu.Get()->CreatePopupMenu();
    if (hostsScale != nullptr)
        menu.setLookAndFeel (&hostsScale->getLookAndFeel());

    // Returns at once. The lambda holds its own copy of the element and touches nothing of the
    // page, which may be closed while the menu is open.
    menu.showMenuAsync (MakeScreenAreaMenuOptions (hostsScale, target, choices.selectedId.Get()),
                        [element] (int id) { ChooseMenuItem (element, id); });
}

void Toggle (const ElementHandle& element)
{
    // An element that nobody listens to may answer with an old value.
    Binding<> listening (element, [] (int) {});

    const auto range = listening->GetValueRange();
    const auto isOn = listening->GetValue() > (range.max - range.min) / 2;
    WriteInGesture (*listening, isOn ? range.min : range.max);
}
} // namespace

juce::PopupMenu::Options NonScaledComboBoxLookAndFeel::getOptionsForComboBoxPopupMenu (juce::ComboBox& box,
                                                                                       juce::Label&)
{
    // Gives combo boxes the same scale and placing as the menus of the page.
    return MakeScreenAreaMenuOptions (&hostsScale, &box, box.getSelectedId());
}

GuiScriptablePage::GuiScriptablePage (const PageDescription& description, NumericDataModel<juce::String>& model,
                                      unsigned count, ActionHandlerFactory* parentHandlers)
    : parent (parentHandlers)
{
    content.setLookAndFeel (&comboLook);
    content.enabled = description.UsesMacRepaintManager();
    // Passing `this` puts the page between its controls and the parent's handlers.
    description.ForEachTab (count, [&] (TabIndex, TabDescription tab) { AddTab (tab.CreateComponent (model, this)); });
    // Stays invisible. It lies directly in the content, outside the tabs, and so carries the
    // host's scale without that of the page.
    content.addChildComponent (comboLook.hostsScale);

    for (auto* bar : { &view.getHorizontalScrollBar(), &view.getVerticalScrollBar() })
    {
        bar->setLookAndFeel (&scrollBarLook);
        bar->setAutoHide (false);
    }

    view.setScrollBarsShown (false, false);
    view.setScrollBarThickness (scrollBarThickness);
    // `false` leaves the ownership of the content with the page; the view must not delete it.
    view.setViewedComponent (&content, false);
    view.setSize (content.getWidth(), content.getHeight());
    // Added after the first `setSize`, so the bars stay hidden until the view is resized from
    // outside.
    view.addComponentListener (this);
}

GuiScriptablePage::~GuiScriptablePage() { view.removeComponentListener (this); }

void GuiScriptablePage::AddTab (ComponentHolder root)
{
    auto& tab = *containers.add (new GuiScriptableContainerComponent (std::move (root)));
    // The width so far is where the next tab begins. Tabs of 640 by 400 and 500 by 300 put the
    // second at 640 and make the content 1140 by 400.
    tab.setTopLeftPosition (content.getWidth(), 0);
    content.setSize (tab.getRight(), std::max (content.getHeight(), tab.getHeight()));
    content.addAndMakeVisible (tab);

    // Remembers the first tab that has a size; `UpdateScrollBars` compares the whole content with
    // it.
    if (pageBounds.isEmpty())
        pageBounds = tab.getLocalBounds();
}

// With the horizontal bar the view may shrink to 100 pixels, or to the content if that is narrower
// still. Without it the full width is needed.
int GuiScriptablePage::GetMinWidth() const
{
    constexpr int narrowestScrolling = 100;
    return view.isHorizontalScrollBarShown() ? std::min (narrowestScrolling, content.getWidth()) : content.getWidth();
}

int GuiScriptablePage::GetMinHeight() const
{
    // The bar takes its height from the view, so it is added to keep the content from being
    // covered.
    return content.getHeight() + (view.isHorizontalScrollBarShown() ? scrollBarThickness : 0);
}

void GuiScriptablePage::componentMovedOrResized (juce::Component&, bool, bool resized)
{
    if (resized)
        UpdateScrollBars();
}

void GuiScriptablePage::UpdateScrollBars()
{
    const auto spareWidth = view.getWidth() - content.getWidth(), spareHeight = view.getHeight() - content.getHeight();
    // Content that differs from the first tab, as with several tabs in a row, counts as too wide
    // even where it would fit, and so keeps its horizontal bar.
    const auto tooWide = spareWidth < 0 || content.getLocalBounds() != pageBounds, tooTall = spareHeight < 0;

    // What one bar covers must be within reach of the other.
    view.setScrollBarsShown (tooTall || (tooWide && spareHeight < scrollBarThickness),
                             tooWide || (tooTall && spareWidth < scrollBarThickness));
}

ActionHandlerFactory::Callback GuiScriptablePage::RequestCallback (juce::String handler, juce::String handleName,
                                                                   juce::String additionalData,
                                                                   NumericDataModel<juce::String>& model,
                                                                   ParameterRemapping remapping)
{
    // Names are translated while the callback is being made, not when it runs, so the callbacks
    // keep the element and need no remapping.
    const auto find = [&] (const juce::String& name) { return model.GetElement (RemapHandleName (remapping, name)); };

    // Must come before the general "Show Overlay" test below, which would turn it away. The menu
    // belongs to the element "Data", whatever handle name was given.
    if (handler == "Show Overlay" && additionalData == "menu overlay")
    {
        // The callback can outlive the page; the pointer then turns null, and `ShowMenu` allows
        // for that.
        const juce::Component::SafePointer<juce::Component> hostsScale (&comboLook.hostsScale);
        return [element = find ("Data"), hostsScale] (const juce::Component* target)
        { ShowMenu (element, target, hostsScale.getComponent()); };
    }

    if (handler == "Toggle Switch")
        return [element = find (handleName)] (const juce::Component*) { Toggle (element); };

    // These mean something only on a touch screen with hardware controls.
    if (handler == "Show Overlay" || handler == "Focus Lost" || handler == "Morrel" || parent == nullptr)
        return {};

    // The handle name goes on untranslated together with the remapping, so translating it is left
    // to the parent.
    return parent->RequestCallback (handler, handleName, additionalData, model, std::move (remapping));
}
