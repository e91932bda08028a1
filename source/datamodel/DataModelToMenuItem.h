#pragma once

#include "datamodel/Bindings.h"
#include "datamodel/Menu.h"

/** Keeps a menu in step with an element: one entry for each step, with the id step + 1.
    To write a choice, set gestureActive, then selectedId, then clear gestureActive. */
class DataModelToMenuItem : public TypedSignalListener<void>
{
public:
    explicit DataModelToMenuItem (const ElementHandle&);

    /** Null, and the selected id 0, while the element is missing or disabled. */
    ConstProperty<std::shared_ptr<MenuItem>> menu;
    ConstProperty<int> selectedId { 0 };
    ConstProperty<bool> editable { false }, enabled { false }, gestureActive { false };

private:
    void ShowElement (int changes);
    void OnSelectedIdChanged (int id);
    void OnGestureChanged (bool begin);

    Binding<DataModelElementIndexAccessor> element;
    bool showingElement = false;
};
