/*
 * Looks up the type named by one component entry of a page, reads the entry's record through that
 * type, and later turns the record's handle names into handles. The table in FindWidgetType
 * decides the path: a name with a row is read by that row's function, any other name becomes a
 * custom component. Load must have filled the record before ResolveHandles can ask it for names.
 */
#include "ui/widgets/WidgetTypes.h"

#include "ui/widgets/CustomComponent.h"
#include "ui/widgets/PageComplaint.h"

// Each stands at the end of its widget's file.
WidgetType ButtonType();
WidgetType ComboBoxType();
WidgetType DecoratorType();
WidgetType EditNumberSliderType();
WidgetType HaloDisplayType();
WidgetType ImageType();
WidgetType IndicatorType();
WidgetType KnobType();
WidgetType MeterType();
WidgetType PathType();
WidgetType PlotterType();
WidgetType XYPadType();
WidgetType TouchButtonType();
WidgetType TouchComboBoxType();
WidgetType TouchEnvelopeType();
WidgetType EnvelopeOverlayType();
WidgetType FocusFrameType();
WidgetType TouchKnobType();
WidgetType KnobOverlayType();
WidgetType LabelType();
WidgetType MenuOverlayType();
WidgetType NumericOverlayType();
WidgetType SeparatorType();
WidgetType TouchSliderType();
WidgetType TextEditOverlayType();

// The table is built on the first call and lives until the program ends, so a returned pointer can
// be kept. The name must match exactly.
const WidgetType* FindWidgetType (const juce::String& name)
{
    static const WidgetType types[] {
        ButtonType(),         ComboBoxType(),       DecoratorType(),     EditNumberSliderType(),
        HaloDisplayType(),    ImageType(),          IndicatorType(),     KnobType(),
        MeterType(),          PathType(),           PlotterType(),       XYPadType(),
        TouchButtonType(),    TouchComboBoxType(),  TouchEnvelopeType(), EnvelopeOverlayType(),
        FocusFrameType(),     TouchKnobType(),      KnobOverlayType(),   LabelType(),
        MenuOverlayType(),    NumericOverlayType(), SeparatorType(),     TouchSliderType(),
        TextEditOverlayType()
    };

    for (const auto& type : types)
        if (type.name == name)
            return &type;
    return nullptr;
}

namespace
{
// A failed load does not leave this function: its text goes into `mistake`, and the record is
// returned with whatever was read up to then. A bad custom component thus does not stop the
// loading of its page here.
std::shared_ptr<const ComponentDataBase> ReadCustomRecord (const juce::String& name, const juce::String& typeName,
                                                           const Node& data)
{
    auto record = std::make_shared<CustomComponent::Data>();
    record->name = name;
    record->type = typeName;
    try
    {
        record->Load (data);
    }
    catch (const std::exception& error)
    {
        record->mistake = juce::String::fromUTF8 (error.what());
    }
    return record;
}
} // namespace

void ComponentData::Load (const Node& node)
{
    juce::String name, typeName;
    node.RequireVersion (1);
    node.Read ("name", name);
    node.Read ("type", typeName);
    type = FindWidgetType (typeName);

    // Keys alone would not tell a designer which of a hundred knobs is meant.
    const auto withName = [&] (const std::exception& error)
    { return error.what() + (" (" + typeName + " \"" + name + "\")").toStdString(); };
    try
    {
        const PagePlace place (name);
        node.ReadObject ("data",
                         [&] (const Node& data)
                         {
                             // The names come from the record, so it must be read before the keys
                             // are gathered. When a handle name occurs twice, `emplace` keeps the
                             // key found first.
                             record = type ? type->read (name, data) : ReadCustomRecord (name, typeName, data);
                             for (const auto& handle : record->GetHandleNames())
                                 handleKeys.emplace (handle, data.FindKeyOf (handle));
                         });
    }
    catch (const Node::Error& error)
    {
        // Both kinds are thrown again as their own type, so a caller can still tell them apart;
        // the message then ends like (Knob "Cutoff"). Other exceptions pass without the name.
        throw Node::Error (withName (error));
    }
    catch (const std::domain_error& error)
    {
        throw std::domain_error (withName (error));
    }
}

// Each list keeps the order in which its names were given. A name that occurs in both lists is
// looked up twice and stands in both, while the map keeps the later result, the one for the
// bounds.
ComponentHandles ResolveHandles (const ComponentDataBase& record, const BoundsData& bounds,
                                 const std::function<ElementHandle (const juce::String& handleName)>& find)
{
    ComponentHandles resolved;
    for (const auto& name : record.GetHandleNames())
        resolved.handlesByName[name] = resolved.handles.emplace_back (find (name));
    for (const auto& name : bounds.additionalInvalidatingHandles)
        resolved.handlesByName[name] = resolved.invalidatingHandles.emplace_back (find (name));
    return resolved;
}
