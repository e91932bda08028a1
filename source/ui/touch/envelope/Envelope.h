#pragma once

#include "ui/touch/envelope/EnvelopeCurves.h"
#include "ui/touch/envelope/EnvelopeHandles.h"

struct EnvelopeConnectors;

/** Shows an envelope, and lets a finger drag its breakpoints. Each stage begins where the one before it ends. */
class TouchEnvelope : public TouchHWFocusablesContainer, public TypedSignalListener<void>
{
public:
    using CurveType = EnvelopeDrawingUtils::CurveType;

    enum class Style
    {
        WithHeader,
        WithoutHeader
    };
    friend auto Names (Style) { return std::array { "WithHeader", "WithoutHeader" }; }

    enum class HandleShape
    {
        Circle,
        Square
    };
    friend auto Names (HandleShape) { return std::array { "Circle", "Square" }; }

    /** With a `valueStep` of 0 the handles move freely. */
    TouchEnvelope (EnvelopeType, Style, const juce::String& name, float valueStep, float labelFontHeight);

    /** Keeps all values; the curves become those of the new type. */
    void SetType (EnvelopeType);

    /** The handles take the values, then each side follows the other. `decayFromEnd` is left to the owner. */
    void ConnectValues (EnvelopeValues&);
    void DisconnectValues (EnvelopeValues&);

    /** Hands the user's edits to the connectors. From then on the hold and the shapes move in steps, and the shape
        handles are small dots in the colour of the line. */
    void ConnectConnectors (EnvelopeConnectors&);
    void DisconnectConnectors (EnvelopeConnectors&);

    // 0 sizes the handles by the size of the editor.
    void SetHandleWidth (int);
    void SetHandleHeight (int);

    // The look of the labelled handles. The shape handles keep their own.
    void SetHandleShape (HandleShape);
    void SetHandleLineWidth (int width) { SetLook (false, &Face::outlineThickness, float (width)); }
    void SetHandleLineColour (juce::Colour c) { SetLook (false, &Face::outlineColour, c); }
    void SetHandleFillColour (juce::Colour c) { SetLook (false, &Face::fillColour, c); }
    void SetHandleTextColour (juce::Colour c) { SetLook (false, &Face::labelColour, c); }
    void SetHandleLineWidthOnPressed (int width) { SetLook (true, &Face::outlineThickness, float (width)); }
    void SetHandleLineColourOnPressed (juce::Colour c) { SetLook (true, &Face::outlineColour, c); }
    void SetHandleFillColourOnPressed (juce::Colour c) { SetLook (true, &Face::fillColour, c); }
    void SetHandleTextColourOnPressed (juce::Colour c) { SetLook (true, &Face::labelColour, c); }
    void SetHandleArrowLineColourOnPressed (juce::Colour);
    void SetHandleArrowFillColourOnPressed (juce::Colour);

    /** While the shape handles are hidden, a forced shape from 0 to 1 stands in for their values. */
    void SetForceHideShapeHandles (bool);
    void SetForceCurveShape (float);

    /** Linked, the decay's shape handle edits the release's shape. Set it before connecting values. */
    void SetDecayAndReleaseCurvesLinked (bool linked) { curvesLinked = linked; }
    void SetCurveType (CurveType);

    /** The line of the envelope, in the editor's pixels. */
    const juce::Path& GetPath();

    void PaintBackground (juce::Graphics&) override;
    void resized() override;

    ConstProperty<EnvelopeType> type;
    ConstProperty<bool> decayFromEnd { true };  // of the type `AD`
    ConstProperty<float> currentPosition { 0 }; // of the type `Pumper`

    // By `EnvelopeHandleRole::Index`. A linked decay shape reports as the release shape.
    std::array<Signal<void>, EnvelopeHandleRole::count> handlePressed;
    std::array<ConstProperty<bool>, EnvelopeHandleRole::count> handleDragging;

    juce::Colour backgroundColour = TouchColours::EnvelopeColour3, scaleColour = TouchColours::EnvelopeColour2,
                 lineColour = TouchColours::FillAccent;
    juce::Colour fillColour, highlightColour; // below the line: all of it, and the stage under the finger
    int lineWidth = 3;
    bool fineScale = false;

private:
    using Role = EnvelopeHandleRole;
    using Member = EnvelopeMember;
    using Face = TouchEnvelopeHandleImageComponent;

    template <class Change>
    void ChangeLabelledHandles (Change change)
    {
        handles.ForEach (
            [&] (auto& handle, Role::Index index)
            {
                if (! Role::IsShape (index))
                    change (handle.image);
            });
        repaint();
    }

    template <class T>
    void SetLook (bool pressed, T Face::*member, T look)
    {
        ChangeLabelledHandles ([&] (HandleImage& image)
                               { (pressed ? image.GetHighlightImage() : image.GetImage())->*member = look; });
    }

    bool Is (EnvelopeType candidate) const { return type.Get() == candidate; }
    bool Has (Member::Index member) const { return ::Has (type.Get(), member); }
    Role::Index GetLinkedRole (Role::Index role) const
    {
        return curvesLinked && role == Role::decayShape ? Role::releaseShape : role;
    }
    bool ShowsHandle (Role::Index) const;
    bool IsAnyHandleDrawnAt (juce::Point<int> place);
    void Connect (EnvelopeHandles::OneAxis&, const Role&, EnvelopeValues&);
    void Connect (EnvelopeHandles::TwoAxes&, const Role&, EnvelopeValues&);
    void ConfigureHandles();
    void SetHandleImageSize();
    void ShowShapeHandlesAsDots();

    // EnvelopeLayout.cpp
    void Layout();
    void LayoutAD();
    void LayoutStages();
    void LayoutPitch();
    void LayoutPumper();
    void LayoutShapeHandles();
    void LayoutShapeHandle (EnvelopeHandles::OneAxis&, int start, int end, float centreY);
    int GetTop() const;
    int GetHeaderHeight() const { return style == Style::WithHeader ? getHeight() * 276 / 1000 : 0; }
    int GetStageWidth() const;
    float GetDecayHandleDrop() const;
    juce::Rectangle<int> GetDrawingArea() const;

    // EnvelopePainting.cpp
    void BuildADPath();
    void BuildStagesPath();
    void BuildPitchPath();
    void BuildPumperPath();
    void AddCurve (juce::Point<float> end, const EnvelopeHandles::OneAxis& shapeHandle);
    void Highlight (bool pressed, float from, float to);
    juce::Path MakeFillPath() const;
    float GetPumperMarkerX (float position) const;
    void RepaintPumperMarker (float position);
    void PaintPumperMarker (juce::Graphics&) const;
    void PaintScale (juce::Graphics&) const;
    void PaintHeader (juce::Graphics&) const;

    const Style style;
    int handleWidth = 0, handleHeight = 0, shapeHandleDivisor = 1;
    bool forceHideShapeHandles = false, curvesLinked;
    float forceCurveShape = 0.5f;
    CurveType curveType;

    juce::Path path;
    juce::Range<int> highlight;
    bool pathDirty = true;

    RecentreHandleValueMapper fadeMapper;
    PumperDepthHandleValueMapper depthMapper;
    SquareHandleValueMapper squareMapper;
    InvertingHandleValueMapper invertingMapper;
    EnvelopeHandles handles;
};
