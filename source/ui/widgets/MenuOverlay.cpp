/*
 * Lets the user pick one choice of an element. The constructor builds a menu from the element and
 * puts it on screen; later the binding's callback either rebuilds that menu or just moves its
 * selection. A picked entry is written back to the element before the focus-lost actions fire.
 */
#include "ui/touch/MenuOverlay.h"

#include "datamodel/Choices.h"
#include "datamodel/DataModelToMenuItem.h"
#include "ui/widgets/TouchWidget.h"

/** A full-height menu of the choices of an element. */
class TouchConnectableMenuOverlay : public TouchConnectableOverlay
{
public:
    struct Data : PlainOverlayData
    {
        bool withNumbers = false; // files must have it, but the menu looks the same either way

        void Load (const Node& node)
        {
            PlainOverlayData::Load (node);
            node.Read ("withNumbers", withNumbers);
        }
    };

    TouchConnectableMenuOverlay (const Data& data, const WidgetContext& context)
        : TouchConnectableOverlay (data.name, context),
          element (context.GetElement (data.handleName), [this] (int changes) { ShowElement (changes); })
    {
        // The result does not matter here, since the first menu is built in any case; ShowElement
        // rebuilds only when this call returns true.
        UpdateChoices (texts, *element);
        view.SetMenu (MakeMenu());
        view.itemChosen.Connect (&TouchConnectableMenuOverlay::OnEntryChosen, this);
        CloseOn (view.closeRequested);
        view.setSize (426, screenHeight);
        addAndMakeVisible (view);
    }

private:
    // Ids are the index plus one, so choice 0 has id 1 and OnEntryChosen can take 0 as no choice.
    int GetSelectedId() const { return int (element->GetIndex() + 1); }

    void ShowElement (int changes)
    {
        // Some elements get their texts only when the page stands.
        if ((changes & choicesChange) && UpdateChoices (texts, *element))
            view.SetMenu (MakeMenu());
        else
            view.SetSelectedItemId (GetSelectedId());
    }

    std::shared_ptr<Menu> MakeMenu() const
    {
        auto menu = std::make_shared<Menu> (element->GetName().toUpperCase());
        // Without choices the menu has just its title, and no id is selected.
        if (GetNumChoices (*element) > 0)
        {
            menu->root = DataModelToMenuItem (element->GetHandle()).menu.Get();
            menu->selectedId.Set (GetSelectedId());
        }
        return menu;
    }

    void OnEntryChosen (int id)
    {
        // Id 3 writes index 2. The test comes first because id 0 would wrap round to a huge
        // unsigned index.
        if (id > 0)
            WriteInGesture (*element, unsigned (id - 1));
        FireFocusLostActions();
    }

    TouchMenuOverlay view;
    juce::StringArray texts;
    // Declared last, so that the view and texts which its callback uses are built before it and
    // destroyed after it.
    ChoiceBinding element;
};

WidgetType MenuOverlayType() { return DescribeWidget<TouchConnectableMenuOverlay> ("MenuOverlay"); }
