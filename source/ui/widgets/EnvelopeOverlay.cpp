/*
 * Fills the screen with an envelope editor and ties it to the elements named in the page record.
 * The constructor sets the look, hands over the values, connects the handle gestures and only then
 * lets the binding write.
 */
#include "ui/touch/envelope/EnvelopeOverlay.h"

#include "ui/widgets/EnvelopeBinding.h"
#include "ui/widgets/TouchWidget.h"

/** A whole screen for one envelope: its handles, and each of its elements as a number. */
class TouchConnectableEnvelopeOverlay : public TouchConnectableOverlay
{
public:
    using Data = EnvelopeData<TouchOverlayData>;

    TouchConnectableEnvelopeOverlay (const Data& data, const WidgetContext& context)
        : TouchConnectableOverlay (data.name, context), binding (data.envelope, context),
          overlay (context.overlays, data.envelope.envelopeName, data.envelope.envelopeType, 0)
    {
        overlay.setSize (screenWidth, screenHeight);
        data.envelope.ApplyTo (overlay.envelope);
        overlay.BindValues (binding.values);
        overlay.SetTypeSelectorVisible (false);

        // Shape handles open no gesture here, so each change of a curve shape is written as a
        // gesture by itself.
        for (size_t handle = 0; handle < EnvelopeHandleRole::count; ++handle)
            if (! EnvelopeHandleRole::IsShape (handle))
                binding.TakeGestures (overlay.envelope, EnvelopeHandleRole::Index (handle));
        binding.StartWriting();

        addAndMakeVisible (overlay);
        CloseOn (overlay.closeRequested);
        CloseOn (overlay.requestClose);
    }

private:
    // Declared before the overlay, which is bound to its values, and so destroyed after it.
    EnvelopeBinding binding;
    TouchEnvelopeOverlay overlay;
};

WidgetType EnvelopeOverlayType() { return DescribeWidget<TouchConnectableEnvelopeOverlay> ("EnvelopeOverlay"); }
