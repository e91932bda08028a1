/*
 * Ties a touch combo box to an element with a list of choices. Changes of the element arrive in
 * ShowElement, which updates header, list and current item in that order and without notification;
 * a choice by the user goes back as an index, provided the element is editable. Element positions
 * count from 0 and box items from 1, so each crossing between the two shifts by one.
 */
#include "datamodel/Choices.h"
#include "ui/touch/ComboBox.h"
#include "ui/widgets/Widget.h"

/** Shows the current choice of a stepped element, and takes another by its number on the keypad. It has no menu of its
    own: pages open one with an action. */
class TouchConnectableComboBox : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        TextStyleData textStyle;

        void Load (const Node& node)
        {
            node.RequireVersion (1);
            node.Read ("textStyle", textStyle);
            node.Read ("handleName", handleName);
        }
    };

    TouchConnectableComboBox (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context),
          element (context.GetElement (data.handleName), [this] (int changes) { ShowElement (changes); }),
          box (nullptr, element->GetName().toUpperCase(), GetOptions())
    {
        box.SetStyle (TouchComboBoxBase::Style::ValueOnly);
        box.SetTextColour (data.textStyle.colour);
        box.valueLabel.setColour (juce::Label::textColourId, data.textStyle.colour); // also while there are no items
        ShowElement (anyChange);

        box.valueChangedByUser.Connect (*this,
                                        [this] (unsigned item)
                                        {
                                            // Item 3 becomes index 2. Item 0 is raised to 1 first
                                            // and gives index 0, since 0 - 1 would wrap round to a
                                            // huge unsigned number.
                                            if (element->IsEditable())
                                                element->SetIndex (std::max (item, 1u) - 1);
                                            else
                                                ShowElement (valueChange);
                                        });
        box.gestureActive.Connect (*this, [this] (bool begin) { element->SetGestureActive (begin); });
        AddFullSize (box);
        new FollowingTouchTarget (&box, this, {}); // deletes itself with this widget
    }

private:
    static TouchComboBoxBase::Options GetOptions()
    {
        TouchComboBoxBase::Options options;
        options.actsAsButton = true;
        return options;
    }

    static juce::String OrDash (const juce::String& text) { return text.isEmpty() ? "-" : text; }

    // Position p of the element is item p + 1.
    void ShowElement (int changes)
    {
        if (const auto header = element->GetName().toUpperCase(); header != box.headerLabel.getText())
            box.SetHeaderText (header);
        // The list is filled before the value is set below, so that the item to be selected exists
        // by then.
        if ((changes & choicesChange) && UpdateChoices (texts, *element))
            FillList();

        box.SetValue (element->GetIndex() + 1, Notification::None);
        // The current item takes the element's own display text, which replaces the text from the
        // list.
        box.ChangeCurrentItemText (OrDash (element->GetDisplayString()));
    }

    void FillList()
    {
        box.ClearItems();
        for (int position = 0; position < texts.size(); ++position)
            box.AddItem (position + 1, OrDash (texts[position]));
    }

    // Declared before the box, whose header is made from the element's name.
    ChoiceBinding element;
    juce::StringArray texts;
    TouchComboBox<unsigned> box;
};

WidgetType TouchComboBoxType() { return DescribeWidget<TouchConnectableComboBox> ("ComboBox"); }
