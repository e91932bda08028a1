/*
 * Puts an envelope on a page and ties its values and handles to elements. The constructor applies
 * the record's settings, connects the values, hooks up the gestures of each handle and only then
 * starts the writing.
 */
#include "ui/widgets/EnvelopeBinding.h"

/** An envelope on a page, with a handle for each of its elements. */
class TouchConnectableEnvelope : public ConnectableComponent
{
public:
    using Data = EnvelopeData<ComponentDataBase>;

    TouchConnectableEnvelope (const Data& data, const WidgetContext& context)
        : ConnectableComponent (data.name, context), binding (data.envelope, context),
          envelope (data.envelope.envelopeType, data.envelope.envelopeStyle, data.envelope.envelopeName, 0, 20)
    {
        data.envelope.ApplyTo (envelope);
        envelope.ConnectValues (binding.values);
        binding.values[EnvelopeMember::decayFromEnd].Connect (&TouchConnectableEnvelope::ShowDecayDirection, this);
        // The connection above reports later changes; this call takes over the present value.
        ShowDecayDirection();

        for (size_t handle = 0; handle < EnvelopeHandleRole::count; ++handle)
            binding.TakeGestures (envelope, EnvelopeHandleRole::Index (handle));
        binding.StartWriting();
        AddFullSize (envelope);
    }

private:
    void ShowDecayDirection()
    {
        // Without an enabled element the envelope keeps the direction it already has. Otherwise 0
        // means false and any other value true.
        if (binding.IsEnabled (EnvelopeMember::decayFromEnd))
            envelope.decayFromEnd.Set (binding.values[EnvelopeMember::decayFromEnd].Get() != 0);
    }

    // Declared before the envelope, so the connected values outlive it.
    EnvelopeBinding binding;
    TouchEnvelope envelope;
};

WidgetType TouchEnvelopeType() { return DescribeWidget<TouchConnectableEnvelope> ("Envelope"); }
