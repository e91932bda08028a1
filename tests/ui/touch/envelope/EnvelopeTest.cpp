// The envelope editor, and the numeric editors and radio buttons of its overlay.
#include "ui/Pixels.h"
#include "ui/RepaintLog.h"
#include "ui/touch/Stage.h"
#include "ui/touch/envelope/EnvelopeConnectors.h"
#include "ui/touch/envelope/EnvelopeOverlay.h"
#include "ui/touch/knobs/Faders.h"

#include <malloc.h>

namespace
{
using Member = EnvelopeMember;
using Type = EnvelopeType;

struct Numbers : Stage
{
    // The keyboard is a member of the editor but is shown beside it, directly in the window, so
    // that Tap finds its keys without a pop-up.
    void ShowEditor (TouchNumericEditorAdvancedOverlay<float>& editor)
    {
        Show (editor, { 51, 200, 698, 500 });
        Show (editor.keyboard, { 800, 0, 480, 800 });
        Hear (editor);
    }
};

struct Envelopes : Stage
{
    void SetAll (float share)
    {
        for (auto& value : values)
            value.Set (share);
    }

    // Replaces the envelope of an earlier call, so references and handles taken from that one are
    // no longer valid. The values outlive it and are connected anew.
    TouchEnvelope& Make (Type type, int width, int height)
    {
        envelope.emplace (type, TouchEnvelope::Style::WithoutHeader, "", 0.0f, 10.0f);
        envelope->SetHandleWidth (20);
        envelope->SetHandleHeight (10);
        envelope->ConnectValues (values);
        Show (*envelope, { width, height });
        return *envelope;
    }

    /** The ends of the line's segments. */
    std::string GetCorners()
    {
        juce::StringArray corners;
        for (juce::Path::Iterator segment (envelope->GetPath()); segment.next();)
        {
            // A quadratic segment keeps its control point in x1 and y1 and its end in x2 and y2.
            const auto curved = segment.elementType == juce::Path::Iterator::quadraticTo;
            corners.add (juce::Point (curved ? segment.x2 : segment.x1, curved ? segment.y2 : segment.y1)
                             .roundToInt()
                             .toString());
        }
        return corners.joinIntoString (" | ").toStdString();
    }

    void HearValues()
    {
        for (size_t member = 0; member < values.size(); ++member)
            values[member].Connect (*this, [this, member] (float v)
                                    { heard.add (envelopeMembers[member].element + (" " + juce::String (v, 3))); });
    }

    void DragHandle (const char* label, int x, int y)
    {
        // Hidden handles can bear the same label and are passed over. If no handle matches,
        // nothing is dragged.
        for (auto* handle : envelope->getChildren())
            if (handle->isVisible() && handle->getName() == label)
                DragBy (hand->Find (*handle), x, y);
    }

    EnvelopeValues values;
    std::optional<TouchEnvelope> envelope;
};
} // namespace

TEST_F (Numbers, AreTypedAsIntoACalculator)
{
    TouchNumericEditorAdvancedOverlay<float> editor (0, 100, "", NumericFormat::number);
    editor.suffix = " Hz";
    ShowEditor (editor);
    editor.onEntryDone.Connect (*this, [this] { heard.add ("done"); });

    // Digits enter from the right with two decimals fixed, so 1, 2, 5 reads 1.25, and BACK leaves
    // 0.12.
    Tap ({ "1", "2", "5" });
    EXPECT_EQ (editor.entryLabel.getText(), "1.25 Hz");
    // The second APPLY has no entry left and reports nothing. 500.00 is limited to 100, and / 2
    // then halves the value itself. While an entry is pending, * 2 and btnPlus work on the entry
    // instead: 0.70 becomes 1.40, then 2.40, and only APPLY reports it.
    Tap ({ "BACK", "APPLY", "APPLY", "5", "0", "0", "0", "0", "DO IT", "/ 2", "7", "0", "* 2", "btnPlus", "APPLY" });
    EXPECT_EQ (Take(), "0.120 100.000 done 50.000 2.400");
    EXPECT_EQ (editor.valueLabel.getText(), "2.40 Hz");

    editor.minimum = -60;
    editor.maximum = 0;
    // The limits are plain fields, so the editor has to be told of the change. That in itself
    // reports nothing.
    editor.OnRangeChanged();
    Tap ({ "6", "0", "0", "-/+", "APPLY" });
    EXPECT_EQ (Take(), "-6.000");

    editor.locked = true;
    Tap ({ "1", "btnMinus", "* 2", "DO IT" });
    EXPECT_EQ (Take(), "");
}

TEST_F (Numbers, AreDraggedAndStepped)
{
    TouchNumericEditorAdvancedOverlay<float> editor (0, 100, "", NumericFormat::number);
    ShowEditor (editor);
    // 500 pixels upwards are worth 50, half the range. The button takes off 1, and the three fine
    // steps of the wheel add 0.01 each.
    DragBy ({ 400, 510 }, 0, -500);
    Tap ({ "btnMinus" });
    editor.ProcessDataWheelRotation (3, true);
    EXPECT_EQ (Take(), "begin 50.000 end 49.000 49.030");

    editor.snapMode = NumericSnap::toStep;
    editor.SetValue (1.1f);
    // 1.1 is off the grid, and a step of 0.25 leads to 1.25, not 1.35. With a step of 0 the value
    // cannot move, and 1.25 is reported again.
    for (const auto step : { 0.25f, 0.0f })
    {
        editor.SetCoarseStep (step);
        editor.StepValue (1, false);
        EXPECT_EQ (Take(), "1.250");
    }

    editor.SetDecimals (0);
    editor.zeroText = "Off";
    // Without decimals 2.5 rounds up to 3. A number too small to show counts as zero and gets the
    // zero text.
    for (const auto& [number, text] : { std::pair (2.5f, "3"), { 1e-7f, "Off" } })
    {
        editor.SetValue (number);
        EXPECT_EQ (editor.valueLabel.getText(), text);
    }
}

TEST_F (Numbers, ARowOpensAPanelThatTheTitleBarCancels)
{
    TouchNumericEditorWithOverlay<int> row (*this, 0, 127, "ATTACK", 0, 0, 0);
    Show (row, { 110, 79 });
    Hear (row);

    hand->DoubleClick (row);
    // The double click has opened the panel, so these names are looked up on the pop-up. 128 is
    // limited to 127, and DO IT closes the panel.
    Tap ({ "btnPlus", "1", "2", "8", "DO IT" });
    EXPECT_EQ (popUp, nullptr);

    // A keypad key on the row goes straight into the panel's entry. The click on the title bar
    // drops the 7, so it is missing from the reports.
    row.ProcessKeypadKey (7);
    EXPECT_EQ (row.panelEditor.entryLabel.getText(), "7");
    hand->Click (400, 50);
    EXPECT_EQ (popUp, nullptr);
    EXPECT_FALSE (row.panelEditor.entryPending);
    EXPECT_EQ (Take(), "1 127");
}

TEST_F (Numbers, ARadioButtonLightsTheButtonOfItsValue)
{
    TouchRadioButton<int> radio (0, RadioHeaderStyle::Lines, "", {});
    const auto *low = radio.AddTextButton ("Low", 0, 0), *high = radio.AddTextButton ("High", 1, 1);
    // Two buttons cannot stand for the same value, so the second one for 1 is refused.
    EXPECT_EQ (radio.AddTextButton ("Again", 1, 2), nullptr);
    Show (radio, { 206, 56 });
    EXPECT_EQ (high->getBounds().toString(), "103 3 100 50");
    Hear (radio);

    const auto getLit = [&]
    {
        const auto picture = hand->GetPicture();
        return std::string (PixelAt (picture, 10, 28) == "ffc7cde1" ? "L" : "")
               + (PixelAt (picture, 110, 28) == "ffc7cde1" ? "H" : "");
    };
    // The value is 0 already, so Low reports nothing, and neither does the second tap on High.
    // Below, a finger that leaves the control changes nothing, while one that slides from High to
    // Low chooses Low on the way.
    Tap ({ "Low", "High", "High" });
    EXPECT_EQ (Take() + getLit(), "1H");
    DragBy (hand->Find (*low), 0, 300);
    EXPECT_EQ (Take() + getLit(), "H");
    DragBy (hand->Find (*high), -100, 0);
    EXPECT_EQ (Take() + getLit(), "0L");
    // No button has the value 5, so none is lit, and a value set from code is not reported.
    radio.SetValue (5);
    EXPECT_EQ (Take() + getLit(), "");
}

TEST_F (Envelopes, TheLineRunsThroughTheBreakpoints)
{
    SetAll (0.5f);
    Make (Type::ADSR, 400, 200);
    // Half the handle width, 10, is kept free at both sides, which leaves 380 pixels: 90 at most
    // for each of attack, decay and release, and 110 for the sustain. Half an attack is 45, so the
    // peak stands at 55. The height runs from 190 up to 10, with the half at 100.
    EXPECT_EQ (GetCorners(), "10, 190 | 55, 10 | 100, 100 | 210, 100 | 255, 190");

    values[Member::decay].Set (0.25f);
    Make (Type::AD, 500, 300);
    // Of 480 pixels each stage gets up to 240. A decay of 0.25 takes 60: counted from the end it
    // starts at 430, otherwise it follows the peak and ends at 130 + 60 = 190.
    EXPECT_EQ (GetCorners(), "10, 290 | 130, 10 | 430, 10 | 490, 290");
    envelope->decayFromEnd.Set (false);
    EXPECT_EQ (GetCorners(), "10, 290 | 130, 10 | 190, 290");
}

TEST_F (Envelopes, EveryTypeKeepsItsLineAndHandlesInside)
{
    // Indexed by the number of the type, so the order must match the enumeration.
    const int numHandles[] { 4, 6, 8, 7, 5, 5, 6, 8, 9, 3 };
    for (int type = 0; type < 10; ++type)
        for (const auto share : { 0.0f, 0.5f, 1.0f })
        {
            SCOPED_TRACE (testing::Message() << Names (Type())[size_t (type)] << " at " << share);
            SetAll (share);
            Make (Type (type), 400, 200);
            EXPECT_TRUE (envelope->getLocalBounds().toFloat().contains (envelope->GetPath().getBounds()));

            auto shown = 0;
            for (auto* handle : envelope->getChildren())
                shown += handle->isVisible() && envelope->getLocalBounds().contains (handle->getBounds().getCentre());
            EXPECT_EQ (shown, numHandles[type]);

            // A single pixel is less than the margins for the handles take, so only finite
            // coordinates are asked for.
            envelope->setSize (1, 1);
            EXPECT_TRUE (envelope->GetPath().getBounds().isFinite());
        }
}

TEST_F (Envelopes, TheFingerGetsTheHandleThatItSees)
{
    // The handles with room for arrows are wider than they look.
    for (int type = 0; type < 10; ++type)
        for (const auto share : { 0.0f, 0.1f, 0.5f, 0.9f, 1.0f })
        {
            SetAll (share);
            values[Member::releaseShape].Set (0);
            auto& editor = Make (Type (type), 400, 200);

            for (auto* handle : editor.getChildren())
            {
                const auto middle = handle->getBounds().getCentre();
                // Of two visible handles whose centres are at most 6 pixels apart, one may cover
                // the other, so both are left out.
                const auto isHidden = [&] (auto* other) {
                    return other != handle && other->isVisible()
                           && other->getBounds().getCentre().getDistanceFrom (middle) <= 6;
                };
                if (! handle->isVisible()
                    || std::any_of (editor.getChildren().begin(), editor.getChildren().end(), isHidden))
                    continue;

                SCOPED_TRACE (testing::Message()
                              << Names (Type())[size_t (type)] << " at " << share << ": " << handle->getName());
                EXPECT_TRUE (editor.getLocalBounds().contains (handle->getBounds().withSizeKeepingCentre (10, 10)));
                EXPECT_EQ (editor.getComponentAt (middle), handle);
            }
        }
}

TEST_F (Envelopes, AHandleWritesItsOwnValuesAlone)
{
    SetAll (0.5f);
    HearValues();
    Make (Type::ADSR, 400, 200);
    envelope->handleDragging[EnvelopeHandleRole::sustain].Connect (*this, [this] (bool on)
                                                                   { heard.add (on ? "begin" : "end"); });
    auto& repaints = RepaintLog::AttachTo (window);

    // Only the height counts for S: 45 of 180 pixels add 0.25, and the 30 to the side are ignored.
    // A is limited to 1, and its way down is ignored. Its gesture is not heard, because the
    // listener above belongs to the sustain handle.
    DragHandle ("S", 30, -45);
    DragHandle ("A", 500, 30);
    EXPECT_EQ (Take(), "begin Sustain 0.750 end Attack 1.000");
    EXPECT_EQ (GetCorners(), "10, 190 | 100, 10 | 145, 55 | 255, 55 | 300, 190");
    EXPECT_EQ (repaints.Take().getBounds(), envelope->getBounds());

    envelope->SetType (Type::Pumper);
    EXPECT_NEAR (hand->Find (*FindByName (*envelope, "A")).y, 145, 1); // at the depth that it had all along
    // In this type the same handle does write a height: down means deeper, limited to 1.
    DragHandle ("A", 0, 500);
    EXPECT_EQ (Take(), "Depth 1.000");

    envelope->DisconnectValues (values);
    DragHandle ("A", -20, -50);
    EXPECT_EQ (Take(), "");
}

TEST_F (Envelopes, ConnectorsGetTheUsersEditsAlone)
{
    SetAll (0.5f);
    Make (Type::AHDSR, 420, 200);

    using Connector = EnvelopeConnectors::Connector;
    EnvelopeConnectors::Destination attack, hold, others;
    const Connector other (others);
    // One connector per value, in the order of the members. Those not under test share one
    // destination, which has to stay at 0 even though the decay is set from code below.
    EnvelopeConnectors connectors {
        {}, Connector (attack), other, Connector (hold), other, other, other, other, other
    };
    envelope->ConnectConnectors (connectors);
    EXPECT_EQ (envelope->getChildComponent (0)->getLocalBounds().toString(), "0 0 10 5"); // a shape handle

    values[Member::decay].Set (0.25f);
    DragHandle ("A", 20, 0);
    DragHandle ("H", 3, 0); // to 0.5375
    envelope->DisconnectConnectors (connectors);
    DragHandle ("A", 20, 0);

    EXPECT_FLOAT_EQ (attack.Get(), 0.75f);
    // 3 of 80 pixels are 0.0375. Of the resulting 0.5375 the connector receives 0.53, cut to
    // hundredths and not rounded up.
    EXPECT_FLOAT_EQ (hold.Get(), 0.53f);
    EXPECT_EQ (others.Get(), 0);
}

TEST_F (Envelopes, LinkedCurvesShareTheReleaseShape)
{
    SetAll (0.5f);
    Make (Type::DADSR, 800, 200);
    HearValues();

    std::vector<juce::Component*> shapes;
    for (auto* handle : envelope->getChildren())
        if (handle->getName().isEmpty())
            shapes.push_back (handle);
    // The shape handles have no names, so they are told apart by their place from left to right.
    std::sort (shapes.begin(), shapes.end(), [] (auto* a, auto* b) { return a->getX() < b->getX(); });

    const auto releaseX = shapes[2]->getX();
    // The middle curve's handle writes the release shape, and the last one must move along with
    // it.
    DragBy (hand->Find (*shapes[1]), -100, 0);
    EXPECT_EQ (Take(), "ReleaseShape 1.000");
    EXPECT_LT (shapes[2]->getX(), releaseX);
}

TEST_F (Envelopes, TheOverlayWritesOnlyWhatTheUserChanges)
{
    SetAll (0.3f);
    HearValues();
    TouchEnvelopeOverlay overlay (*this, "Amp", Type::AD, 0);
    overlay.BindValues (values);
    Show (overlay, touchPageBounds);
    overlay.typeChosenSignal.Connect (*this, [this] (Type type) { heard.add (Names (type)[size_t (type)]); });

    auto& attack = *overlay.GetRowEditor (Member::attack);
    EXPECT_EQ (attack.getBounds().toString(), "235 536 110 79");
    EXPECT_EQ (overlay.GetRowEditor (Member::decayShape)->GetTouchTarget()->getBounds().toString(), "719 517 171 173");

    values[Member::attack].Set (0.4f);
    Tap ({ "A" });
    EXPECT_TRUE (attack.HasHWFocus());
    EXPECT_EQ (attack.valueLabel.getText(), "51");

    hand->DoubleClick (attack);
    EXPECT_TRUE (overlay.IsHoldingOpen());
    // 64 of 127 is 0.504, just as 0.4 was shown above as 51. DO IT closes the panel, so Start and
    // AHDS are then found in the window.
    Tap ({ "6", "4", "DO IT", "Start", "AHDS" });
    EXPECT_FALSE (overlay.envelope.decayFromEnd);
    hand->Click (1250, 780); // beside "End"
    EXPECT_EQ (Take(), "Attack 0.400 Attack 0.504 DecayFromEnd 0.000 AHDS DecayFromEnd 1.000");
}

TEST_F (Envelopes, EveryValueOfATypeHasARowOfItsOwn)
{
    TouchEnvelopeOverlay overlay (GetNullOverlaySupport(), "Amp", Type::DADDSR, 0);
    Show (overlay, touchPageBounds);
    EXPECT_EQ (overlay.GetRowEditor (Member::decay)->titleLabel.getText(), "DECAY 2");

    for (int type = 0; type < 10; ++type)
    {
        overlay.envelope.SetType (Type (type));
        for (size_t member = 0; member < values.size(); ++member)
        {
            auto* row = overlay.GetRowEditor (Member::Index (member));
            if (row != nullptr && Has (Type (type), envelopeMembers[member]))
            {
                // The topmost component at the row's place must be the row itself, so no other row
                // or panel covers it in this type.
                EXPECT_EQ (window.getComponentAt (hand->Find (*row)), row) << type << envelopeMembers[member].key;
            }
        }
    }

    overlay.GetRowEditor (Member::attack)->OpenOverlay();
    EXPECT_FALSE (overlay.IsHoldingOpen()); // nobody can see that panel, or close it
}

TEST_F (Envelopes, OpeningAndClosingAHundredTimesLeavesNothingBehind)
{
    // Each round ends at the worst moment: with a panel open, gestures under way and timers running.
    const auto openAndClose = [this]
    {
        for (int round = 0; round < 100; ++round)
        {
            TouchEnvelopeOverlay overlay (*this, "Amp", Type::AD, 0);
            TouchKnobWithoutHeader knob (*this, "MIX", {});
            TouchFaderCapVolumeOverlay fader ({});
            overlay.BindValues (values);
            Show (overlay, touchPageBounds);
            Show (knob, { 100, 100 });
            Show (fader, { 0, 100, 100, 496 });

            hand->Click (knob);
            fader.ProcessDataWheelIncrement (false);
            overlay.GetRowEditor (Member::attack)->ProcessKeypadKey (1);
            hand->GetPicture (0.125f);
            RunPendingMessages();
        }
        // Gives timers and messages still under way the time to finish before the heap is
        // measured. Setting the values afterwards calls any listener that was left connected.
        Hand::Wait (500);
        SetAll (0.5f);
    };

    const auto cap = GetPicture ("fader-cap");
    const auto capUsers = cap.getReferenceCount();

    // Every listener, timer and image lives on the heap. JUCE's caches grow at first and then rest; a leak never does.
    constexpr int smallestLeak = 100 * 32;
    double growth = smallestLeak;
    // Growth starts at the limit so that the first attempt runs. One lost block of 32 bytes per
    // round adds up to 3200 and shows in each attempt, whereas filling caches stops, and the first
    // attempt below the limit ends the loop.
    for (int attempt = 0; attempt < 5 && growth >= smallestLeak; ++attempt)
    {
        // Taken as a double, because the heap can also shrink and the difference of unsigned
        // numbers would wrap round.
        const auto before = double (mallinfo2().uordblks);
        openAndClose();
        growth = double (mallinfo2().uordblks) - before;
    }

    EXPECT_LT (growth, smallestLeak);
    // This test holds a reference to the picture itself, so the count must return to what it was
    // before the first fader.
    EXPECT_EQ (cap.getReferenceCount(), capUsers);
    EXPECT_EQ (window.getNumChildComponents(), 0);
    EXPECT_EQ (HWFocusable::GetHWFocused(), nullptr);
}
