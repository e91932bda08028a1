#include "datamodel/plugin/PluginWrapperDataModel.h"

#include "datamodel/plugin/PluginWrapperElement.h"

PluginWrapperDataModel::PluginWrapperDataModel (ThreadQueues& threadQueues, ConstProperty<PluginWrapper*>& wrapper)
    : queues (threadQueues), pluginWrapper (wrapper)
{
    Reload();
}

void PluginWrapperDataModel::FinishEdits()
{
    if (link)
        link->FinishWrites();

    for (const auto& [index, element] : GetLiveElements<PluginWrapperElement>())
        element->EndOpenGesture();
}

ElementPointer PluginWrapperDataModel::CreateElement (const int& index)
{
    return std::make_shared<PluginWrapperElement> (link.get(), index);
}

void PluginWrapperDataModel::Reload()
{
    auto* const wrapper = pluginWrapper.Get();

    // The end of the link takes the old wrapper from all elements at once, before any listener can ask one of them.
    if (link && &link->wrapper != wrapper)
        link.reset();

    if (! link && wrapper != nullptr)
        link = std::make_unique<ParameterLink> (queues, *wrapper, static_cast<Receiver&> (*this));

    for (const auto& [index, element] : GetLiveElements<PluginWrapperElement>())
        element->Reload (link.get());
}

void PluginWrapperDataModel::OnChanged (int index, float value)
{
    if (const auto element = FindLiveElement<PluginWrapperElement> (index))
        element->OnChanged (value);
}

void PluginWrapperDataModel::OnWritten (int index, float value)
{
    if (const auto element = FindLiveElement<PluginWrapperElement> (index))
        element->OnWritten (value);
}

void PluginWrapperDataModel::OnWriteDone (int index, bool overtaken)
{
    if (const auto element = FindLiveElement<PluginWrapperElement> (index))
        element->OnWriteDone (overtaken);
}
