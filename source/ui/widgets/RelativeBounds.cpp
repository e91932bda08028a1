#include "ui/widgets/RelativeBounds.h"

#include "ui/widgets/PageComplaint.h"
#include "ui/widgets/Widget.h"

namespace
{
void ComplainOfBounds (const juce::String& origin, const juce::String& expressions, const juce::String& mistake)
{
    constexpr int longestQuote = 100;
    ComplainOfPage (origin + ": \"relativeBounds\": " + expressions.substring (0, longestQuote).quoted() + ": "
                    + mistake);
}

/** The framework's own positioner follows a component that depends on itself until the stack ends. */
class RelativePositioner : public juce::RelativeCoordinatePositionerBase
{
public:
    RelativePositioner (juce::Component& component, const juce::String& text, const juce::String& placeInFile)
        : RelativeCoordinatePositionerBase (component), rectangle (text), expressions (text), origin (placeInFile)
    {
    }

private:
    bool registerCoordinates() override
    {
        auto allFound = true;
        for (const auto* edge : { &rectangle.left, &rectangle.right, &rectangle.top, &rectangle.bottom })
            allFound = addCoordinate (*edge) && allFound;
        return allFound;
    }

    void applyToComponentBounds() override
    {
        if (! moving && ! circular)
            Settle();
    }

    /** An edge may depend on another, or on a sibling that follows this component, and come to rest after a few steps.
     */
    void Settle()
    {
        constexpr int mostSteps = 32;
        const juce::ScopedValueSetter<bool> untilItRests (moving, true);
        auto& component = getComponent();
        const auto before = component.getBounds();

        for (int step = 0; step < mostSteps; ++step)
        {
            const ComponentScope scope (component);
            const auto area = rectangle.resolve (&scope);
            if (LimitArea (area) != area) // it would not fit into whole numbers
                return;

            const auto bounds = area.getSmallestIntegerContainer();
            if (bounds == component.getBounds())
                return;
            component.setBounds (bounds);
        }

        circular = true;
        component.setBounds (before);
        ComplainOfBounds (origin, expressions, "the component follows itself");
    }

    void applyNewBounds (const juce::Rectangle<int>&) override {}

    const juce::RelativeRectangle rectangle;
    const juce::String expressions, origin;
    bool moving = false, circular = false;
};

/** Empty when all four can be read. */
juce::String FindMistake (const juce::String& expressions)
{
    // The parser descends once for each bracket, and makes up coordinates for a text that it cannot read.
    constexpr int longest = 1000;
    if (expressions.length() > longest)
        return "longer than " + juce::String (longest) + " characters";

    auto rest = expressions.getCharPointer();
    juce::String error;
    for (int edge = 0; edge < 4 && error.isEmpty(); ++edge)
        juce::Expression::parse (rest, error);
    return error;
}
} // namespace

void PlaceByExpressions (juce::Component& component, const juce::String& expressions, const juce::String& origin)
{
    if (dynamic_cast<RelativePositioner*> (component.getPositioner()) != nullptr)
        return;

    if (const auto mistake = FindMistake (expressions); mistake.isNotEmpty())
        return ComplainOfBounds (origin, expressions, mistake);

    const juce::RelativeRectangle rectangle (expressions);
    if (rectangle.isDynamic())
    {
        auto* positioner = new RelativePositioner (component, expressions, origin);
        component.setPositioner (positioner); // takes it over
        positioner->apply();
    }
    else if (const auto area = rectangle.resolve (nullptr); LimitArea (area) == area)
    {
        component.setBounds (area.getSmallestIntegerContainer());
    }
}
