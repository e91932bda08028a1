/*
 * Offers the texts of an element as a list and writes the user's pick back as an index. Changes of
 * the element arrive in `ShowElement`, picks in `WriteChoice`. Both rely on item ids that are one
 * above the index in `texts`.
 */
#include "datamodel/Choices.h"
#include "ui/controls/ComboBoxes.h"
#include "ui/widgets/Widget.h"

/** A drop-down list of the texts of a stepped element. */
class ConnectableComboBox : public ConnectableComponent
{
public:
    struct Data : OneHandleData<>
    {
        TextStyleData textStyle;
        ExtendedComboBox::Style style = ExtendedComboBox::Style::standard;
        juce::Colour backgroundColour;
        int gap = 0;

        void Load (const Node& node)
        {
            node.RequireVersion (1);
            node.Read ("textStyle", textStyle);
            node.Read ("style", style);
            node.Read ("backgroundColour", backgroundColour);
            node.Read ("gap", gap);
            node.Read ("handleName", handleName);
        }
    };

    ConnectableComboBox (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context),
          element (context.GetElement (data.handleName), [this] (int changes) { ShowElement (changes); }),
          box (element->GetName(), data.style, data.textStyle.colour, data.textStyle.font.GetFont())
    {
        box.textInset = ToPixels (data.gap);
        box.setColour (juce::ComboBox::backgroundColourId, data.backgroundColour);
        box.setJustificationType (data.textStyle.justification);
        box.onChange = [this] { WriteChoice(); };
        AddFullSize (box);
        ShowElement (anyChange);
    }

private:
    void ShowElement (int changes)
    {
        if ((changes & choicesChange) && UpdateChoices (texts, *element))
            FillList();
        // JUCE keeps id 0 for "nothing selected", so index 2 is selected as id 3.
        box.setSelectedId (texts.isEmpty() ? 0 : int (element->GetIndex() + 1), juce::dontSendNotification);
    }

    void FillList()
    {
        // A notification here would reach `WriteChoice` in the middle of the refill.
        box.clear (juce::dontSendNotification);
        // An empty text gets no item but keeps its number: "A", "", "C" become the ids 1 and 3,
        // and picking "C" still writes index 2.
        for (int i = 0; i < texts.size(); ++i)
            if (texts[i].isNotEmpty())
                box.addItem (texts[i], i + 1);
    }

    void WriteChoice()
    {
        // With nothing selected or an element that is not editable, the box goes back to the
        // element's own choice.
        if (const auto id = box.getSelectedId(); id > 0 && element->IsEditable())
            WriteInGesture (*element, unsigned (id - 1));
        else
            ShowElement (valueChange);
    }

    // Declared before `box`, which is constructed with the element's name.
    ChoiceBinding element;
    juce::StringArray texts;
    ExtendedComboBox box;
};

WidgetType ComboBoxType() { return DescribeWidget<ConnectableComboBox> ("GuiComboBox"); }
