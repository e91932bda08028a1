#pragma once

#include "wrapper/threading/Signals.h"
#include "wrapper/threading/ThreadQueues.h"

/** The way from an envelope editor to values that the audio thread may own. Links to it end when it goes. */
struct EnvelopeConnectors : Trackable
{
    using Destination = Property<float, LockingPolicies::RecursiveMutexLocking>;
    using Connector = AudioThreadForwardingPropertyValueConnector<float, Destination>;

    Connector attack, attackShape, hold, decay, decayShape, sustain, release, releaseShape;
};
