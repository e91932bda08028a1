#include "tools/support/ScratchHome.h"

#include <gtest/gtest.h>
#include <juce_events/juce_events.h>

// Tests run on the message thread; support/MessageLoop.h delivers its messages.
int main (int argc, char** argv)
{
    // Without a display JUCE tries the first one, which may be another test's and end at any moment.
    setenv ("DISPLAY", "none", false);

    const ScratchHome home;
    const juce::ScopedJuceInitialiser_GUI messageThread;

    testing::InitGoogleTest (&argc, argv);
    return RUN_ALL_TESTS();
}
