/*
 * Reads the records of a custom widget, paints its background and runs its actions for mouse
 * presses and double clicks. Two painters are built up front, and each paint picks one by the
 * current focus, so a change of focus needs no more than a repaint.
 */
#include "ui/widgets/CustomComponent.h"

// Only the handle comes from the record; `type` and `mistake` are not touched here.
void CustomComponent::Data::Load (const Node& node)
{
    node.RequireVersion (1);
    node.Read ("handleName", handleName);
}

void CustomComponent::Background::Load (const Node& node)
{
    node.RequireVersion (1);
    node.Read ("colour", colour);
    node.Read ("image", image);
}

void CustomComponent::Backgrounds::Load (const Node& node)
{
    node.RequireVersion (1);
    node.Read ("focussed", focussed);
    node.Read ("unfocussed", unfocussed);
}

// `shownFrame` is constructed from `image`, so `image` has to stay declared ahead of it.
CustomComponent::BackgroundPainter::BackgroundPainter (const Background& background, const PageAssets& assets,
                                                       ConstProperty<bool>& isShown)
    : colour (background.colour), image (assets.GetFilmStrip (background.image)), shownFrame (image, &isShown)
{
}

CustomComponent::CustomComponent (const Data& data, const WidgetContext& context, const Backgrounds& backgrounds,
                                  bool ignoreMousePresses, bool hideMorrelBounds)
    : ConnectableComponent (data.name, context), focussedBackground (backgrounds.focussed, context.assets, shown),
      unfocussedBackground (backgrounds.unfocussed, context.assets, shown)
{
    // The second argument keeps the children clickable even where the widget itself lets the mouse
    // through.
    setInterceptsMouseClicks (! ignoreMousePresses, true);

    // The actions of a trigger are fetched once, during construction, and kept in the callback.
    const auto run = [&] (Data::Actions trigger)
    { return [this, actions = context.GetActions (int (trigger))] { RunActions (actions, this); }; };
    presses.down = run (Data::Actions::MouseDown);
    presses.doubleClick = run (Data::Actions::DoubleClick);

    // The focus follows the mouse across the page, and most backgrounds do not care.
    if (backgrounds.focussed.colour != backgrounds.unfocussed.colour
        || backgrounds.focussed.image != backgrounds.unfocussed.image)
        focussed.Connect (*this, [this] { repaint(); });

    if (hideMorrelBounds)
        Follow (hidesMorrelBounds, shown);
}

void CustomComponent::paint (juce::Graphics& g)
{
    const auto& background = focussed.Get() ? focussedBackground : unfocussedBackground;
    // The colour goes first, so it shows through and around the picture, which is drawn at its own
    // frame size.
    g.fillAll (background.colour);
    background.image.Paint (g, { background.image.GetWidth(), background.image.GetFrameHeight() }, 0);
}
