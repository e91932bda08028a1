/*
 * Shows a full-screen dialog whose text field and on-screen keyboard give one element a new name.
 * The constructor puts the present name, selected, into the field and hands the element's naming
 * rules, if it has them, to keyboard and field. A confirmed text passes through OnNameConfirmed,
 * which applies the rules again before it writes; a dismissed field or a titlebar press goes
 * straight to the closing actions.
 */
#include "ui/touch/Overlays.h"
#include "ui/touch/TextField.h"
#include "ui/widgets/TouchWidget.h"

/** A full-screen dialog that renames what an element stands for. */
class TouchConnectableTextEditorOverlay : public TouchConnectableOverlay
{
public:
    using Data = PlainOverlayData;

    TouchConnectableTextEditorOverlay (const Data& data, const WidgetContext& context)
        : TouchConnectableOverlay (data.name, context), element (context.GetElement (data.handleName), nullptr),
          titlebar ("Rename " + element.GetName())
    {
        for (auto* child : std::initializer_list<Component*> { &keyboard, &field, &titlebar })
            addAndMakeVisible (child);

        field.setText (element.GetName());
        field.selectAll();
        if (auto rules = element.GetNameSetterData())
        {
            // This must come before the filter is made, which takes the rules away; the editor
            // then owns and deletes the filter.
            keyboard.SetAllowedCharacters (rules->GetAllowedCharacters());
            field.setInputFilter (new NameSetterDataAdapter (std::move (rules)), true);
        }

        field.textEntered.Connect (&TouchConnectableTextEditorOverlay::OnNameConfirmed, this);
        CloseOn (field.dismissed);
        CloseOnPress (titlebar);
    }

    bool IsAvailable() override { return element.CanSetName(); }

    void resized() override
    {
        auto area = getLocalBounds();
        titlebar.setBounds (area.removeFromTop (TouchOverlay::titlebarHeight));

        // Rounds down, from the area under the titlebar: of 700, 167 thousandths are 116.
        const auto ofHeight = [&] (int thousandths) { return area.getHeight() * thousandths / 1000; };
        const auto fieldWidth = getWidth() * 852 / 1000;
        field.setBounds ((getWidth() - fieldWidth) / 2, area.getY() + ofHeight (167), fieldWidth, ofHeight (154));
        keyboard.setBounds (area.withTrimmedTop (ofHeight (423)));
    }

private:
    struct NameSetterDataAdapter : juce::TextEditor::InputFilter
    {
        explicit NameSetterDataAdapter (ElementInterface::NameSetterPointer data) : rules (std::move (data)) {}

        juce::String filterNewText (juce::TextEditor& editor, const juce::String& input) override
        {
            return rules->FilterNewText (editor, input);
        }

        ElementInterface::NameSetterPointer rules;
    };

    void OnNameConfirmed (juce::String text)
    {
        // Asked for anew, as the constructor's pointer went to the filter. Null means no rules,
        // and then the text is set as typed, even when empty.
        const auto rules = element.GetNameSetterData();
        if (rules && rules->TrimsName())
            text = text.trim();
        // Trimming came first, so where the rules trim and forbid an empty name, a text of blanks
        // leaves the old name; the dialog closes all the same.
        if (! rules || text.isNotEmpty() || rules->AllowsEmptyName())
            element.SetName (text);
        FireFocusLostActions();
    }

    DataModelElementAccessor element;
    TouchAlphaNumericKeyboard keyboard;
    TextEditField field { keyboard };
    TouchOverlayTitlebar titlebar;
};

WidgetType TextEditOverlayType() { return DescribeWidget<TouchConnectableTextEditorOverlay> ("TextEditOverlay"); }
