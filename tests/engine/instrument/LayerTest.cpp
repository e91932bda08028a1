/*
 * Plays keys, pedals, bends and parameter changes into an instrument that is built from JSON, and
 * checks what it renders. Each test makes its own rig, sends it events and then renders or
 * listens, so one case can't leave state behind for the next. Events that are sent without a
 * render between them meet in the same frame, and many tests rest on that; a render added there
 * changes what is tested. Expected pitches are given in keys and fractions of keys, expected fades
 * in frames or parts of the sample rate. The later tests use two layers, a layer's settings or an
 * oscillator by itself.
 */
#include "Keys.h"
#include "Patches.h"

using namespace Vto;
using testing::ElementsAre;
using testing::IsEmpty;

namespace
{
VtoPluginInfo const doubleInfo;

// Loads one layer with one sine oscillator. The bend range of 3 keys is the same for each test
// that uses this rig, and the bend test counts on it.
struct OneLayer : InstrumentRig
{
    // Both strings are pasted into the JSON as they are. The members in settings come without a
    // comma in front, while those in more must begin with one, because they follow others.
    explicit OneLayer (std::string const& settings = {}, std::string const& more = {})
    {
        load (R"("pitchBendRange":3,"layers":[)" + sineLayer ("L", settings, more) + "]");
        layer = find<Layer> ("L");
        osc = find<VtoOsc> ("LOsc");
    }

    /** Presses the positive keys and releases the negative ones, each after the fades of the one before. */
    void play (std::vector<int> const& keys)
    {
        // The sign carries the direction, so key 0 can't be pressed through this list. The render
        // after each event lets its fades finish; tests that need several events in one frame call
        // press and release themselves.
        for (int const key : keys)
        {
            key > 0 ? press (key) : release (-key);
            render (4 * tick);
        }
    }

    /** Adds a member of a type that only the tests know. */
    template <class Type, class Kind>
    Type* plant (Rack<Kind>& rack, uint8_t level)
    {
        // The member is started, given its level and layer and has its voices built before the
        // rack gets it, so the rack is never handed one that is half set up.
        auto* member = new Type (&instrument, "", doubleInfo);
        member->start();
        member->setProcessingLevel (level);
        member->setLayer (layer);
        member->rebuildVoices (false, true);
        rack.addPlugin (member);
        return member;
    }

    // Both pointers name the parts that load made, "L" and "LOsc". They stay with the original
    // when a test clones the layer.
    Layer* layer;
    VtoOsc* osc;
};

/** Keeps each event and plays it again, a whole tone up, at a frame of its choice. */
struct Repeater : VtoMidiPlayer
{
    using VtoMidiPlayer::VtoMidiPlayer;

    struct Voice : MidiPlayerVoice
    {
        using MidiPlayerVoice::MidiPlayerVoice;

        // Raises the second byte by 2 and keeps the status and the third byte, so a c, 60, goes on
        // as a d, 62. Returning false keeps the event itself from sounding: behind two such
        // players a c is heard as e alone.
        bool handleMidiEvent (VstMidiEvent& event) override
        {
            auto& player = *static_cast<Repeater*> (getPlugin());
            // The frame is read when the event arrives. Changing it later moves the events that
            // follow, not those that already wait.
            player.scheduleEvent (event.midiData[0], event.midiData[1] + 2, event.midiData[2], 0, player.frame);
            return false;
        }
    };

    // Passing this is what makes the cast in handleMidiEvent valid, since each voice's plugin is
    // then a Repeater.
    Ostrak::IVoiceManager* createVoiceManager() override { return makeVoices<Voice> (this); }
    int frame = 0;
};
} // namespace

TEST (Layer, PlaysTheKeysThatItsVoiceModeSays)
{
    const std::string mono = R"("polyphony":1)", legato = mono + R"(,"trueLegato":true)", two = R"("polyphony":2)";

    // The keys are played one after the other, and heard lists what sounds at the end. For
    // example, with one voice c, d, e, -d, -e ends on c: letting go of d under the sounding e only
    // takes it from the held keys, so letting go of e finds c as the newest one left.
    const struct
    {
        std::string settings;
        std::vector<int> played, heard;
    } cases[] {
        { "", { c, d, e, -d }, { c, e } },
        { two, { c, d, e }, { d, e } },                                    // the oldest is stolen
        { two + R"(,"noEnvFadeoutTimeMs":0)", { c, d, -d, e }, { c, e } }, // a released one goes first
        { two, { c, d, d }, { c, d } },                                    // so does the repeated key
        { two + R"(,"fastVoiceStealing":true)", { c, d, e }, { d, e } },
        { mono, { c, d }, { d } },
        { mono, { c, d, e, -e }, { d } },
        { mono, { c, d, e, -d, -e }, { c } },
        { mono, { c, d, -d, -c }, {} },
        { mono + R"(,"monoBehavior":false)", { c, d, -d }, {} },
        { legato, { c, d, e, -d }, { e } },
        { legato, { c, d, e, -d, -e }, { c } },
        { legato, { c, d, e, -d, -e, -c }, {} },
        { legato, { c, -c, d }, { d } },
        { R"("alwaysPlaying":true,"autoTriggerNoteNum":65)", {}, { f } },
    };

    for (auto const& [settings, played, heard] : cases)
    {
        OneLayer rig (settings);
        rig.play (played);
        EXPECT_EQ (rig.heardKeys(), heard) << settings << testing::PrintToString (played);
    }
}

TEST (Layer, ARestoredNoteCrossFadesWithTheOneThatLeaves)
{
    OneLayer rig (R"("polyphony":1)");
    rig.play ({ c, d });
    rig.release (d);
    // This is 1.5 ms, half of a fade of 3 ms. Both voices then stand at a gain of 0.5, whose
    // square is the 0.25 expected below; a note that came back at full gain or a leaving one that
    // was cut would miss it.
    rig.render (InstrumentRig::rate * 3 / 2000);

    std::vector<float> gains;
    rig.layer->forEachActiveVoice ([&] (auto& voice) { gains.push_back (voice.fadeGain * voice.fadeGain); });
    EXPECT_THAT (gains, ElementsAre (testing::FloatNear (0.25f, 0.01f), testing::FloatNear (0.25f, 0.01f)));
}

TEST (Layer, ANoteFadesInAndWithFastStealingLeavesItsLastSampleToDecay)
{
    OneLayer plain, rig (R"("fastVoiceStealing":true)", R"(,"parameters":[1,0,1])");
    constexpr int fadeIn = InstrumentRig::rate / 10, fadeOut = InstrumentRig::rate * 3 / 1000;
    plain.press (c);
    rig.press (c);

    // After a quarter of the fade of 100 ms the gain is 1/4, so the sample is a quarter of the one
    // that the rig without a fade gives at the same frame.
    float const last = rig.render (fadeIn / 4).back();
    EXPECT_NEAR (last, plain.render (fadeIn / 4).back() / 4, 1e-5);
    // A last sample near zero would let the checks of the decay pass without showing anything.
    ASSERT_GT (std::abs (last), 0.01f);

    rig.release (c);
    auto const& tail = rig.render (4 * tick);
    EXPECT_FLOAT_EQ (tail[0], last);
    // The decay is cubic: with half of its frames left the sample is worth 0.5 * 0.5 * 0.5 = 1/8
    // of where it began.
    EXPECT_NEAR (tail[fadeOut / 2], last / 8, 2e-5);
    EXPECT_EQ (tail[fadeOut + 1], 0);
    EXPECT_FALSE (rig.layer->active);
}

TEST (Layer, ANoteCutFromAChordLeavesOnlyItsOwnLastSample)
{
    // The two single notes serve as the reference for the chord. All three rigs must render the
    // same number of frames, or their phases no longer match.
    OneLayer upper, lower, chord (R"("fastVoiceStealing":true)");
    upper.press (e);
    lower.press (c);
    chord.press (c);
    chord.press (e);

    float const last = upper.render (2 * tick).back();
    // This render also moves the lower rig on by the two ticks that the other rigs take, so it
    // can't be dropped along with the check.
    ASSERT_GT (std::abs (lower.render (2 * tick).back()), 0.01f);
    chord.render (2 * tick);

    chord.release (e);
    // The first frame after the cut holds the next sample of c plus the held last sample of e. Had
    // the cut taken the last sample of the whole mix, c would count twice.
    EXPECT_NEAR (chord.render (tick)[0], lower.render (tick)[0] + last, 1e-5);
}

TEST (Layer, ANoteCutWhileAnotherDecaysDoesNotRaiseIt)
{
    OneLayer rig (R"("fastVoiceStealing":true)");
    rig.press (c);
    rig.render (2 * tick);
    rig.release (c);
    float const decayed = rig.render (40).back();
    ASSERT_GT (std::abs (decayed), 0.01f);

    // The e is let go before a frame of it is rendered, so it has no last sample to leave. The
    // decay of c must simply go on, one frame further, which the 5 percent allow for.
    rig.press (e);
    rig.release (e); // before it sounds
    EXPECT_NEAR (rig.render (1)[0], decayed, std::abs (decayed) / 20);
}

TEST (Layer, ALineIsAsLoudAsItsLastNoteWhenSeveralBeginAtOnce)
{
    for (std::string const settings : { R"("polyphony":1)", R"("polyphony":1,"fastVoiceStealing":true)" })
    {
        OneLayer single (settings), chord (settings);
        single.press (e);

        for (int const key : { c, d, e, e, e })
            chord.press (key);

        // The samples must match exactly, not nearly: any remainder of c, d or the repeated e
        // would add to the line.
        EXPECT_EQ (chord.render (4 * tick), single.render (4 * tick)) << settings;
        // One release ends all three presses of e, so the line goes back to d and not to an
        // earlier e.
        chord.release (e);
        EXPECT_THAT (chord.heardKeys(), ElementsAre (d)) << settings;

        for (int const key : { e, f }) // the one before them is still on its way out when the last is let go
            chord.press (key);

        chord.release (f);
        EXPECT_THAT (chord.heardKeys(), ElementsAre (e)) << settings;
    }
}

TEST (Layer, AHeldKeyThatIsGoneBackToOnlyBetweenTwoFramesIsNotHeard)
{
    // In each row the release of e would bring back d for no time at all, before another event of
    // the same frame decides. The rows end on a new key, on c, in silence and on e again.
    std::vector<std::vector<int>> const cases { { -e, f }, { -e, -d }, { -e, -d, -c }, { -e, f, -f, e } };

    for (std::string const settings : { "", R"(,"fastVoiceStealing":true)" })
    {
        for (auto const& inOneFrame : cases)
        {
            OneLayer rig (R"("polyphony":1)" + settings);
            rig.play ({ c, d, e });
            // A copy, so that the samples after the events can be joined to it and clickIn sees
            // the seam between the two, where a jump would be.
            auto sound = rig.left;

            for (int const key : inOneFrame)
                key > 0 ? rig.press (key) : rig.release (-key);

            auto const& after = rig.render (4 * tick);
            sound.insert (sound.end(), after.begin(), after.end());
            EXPECT_LT (signals::clickIn (sound), 0.03) << settings << testing::PrintToString (inOneFrame);
        }
    }
}

TEST (Layer, PansWhileItsNoteSounds)
{
    for (bool const ofTheLayer : { true, false })
    {
        OneLayer rig;
        rig.play ({ c });
        ofTheLayer ? rig.layer->setParameter (Layer::pan, 1) : rig.osc->setParameter (VtoOsc::pan, 1);

        // Nothing is heard although the right side still sounds, because heardKeys listens to the
        // left one. On the right, a peak of 0.5 * 0.7074, about 0.354, is left.
        EXPECT_THAT (rig.heardKeys(), IsEmpty());
        EXPECT_NEAR (*std::max_element (rig.right.begin(), rig.right.end()), 0.5 * 0.7074,
                     1e-3); // the other is centred
    }
}

TEST (Layer, TrueLegatoKeepsItsVoiceAlsoAcrossChannels)
{
    OneLayer rig (R"("polyphony":1,"trueLegato":true)");
    rig.play ({ c });
    // The stamp tells a voice that is carried on from one that was started anew; the pitch alone
    // could not show the difference.
    int const stamp = rig.layer->voices.read()->getLastActiveVoice()->startStamp;

    rig.press (e, 3);
    rig.release (c);
    EXPECT_THAT (rig.heardKeys(), ElementsAre (e));
    EXPECT_EQ (rig.layer->voices.read()->getLastActiveVoice()->startStamp, stamp);

    rig.release (e, 3);
    EXPECT_THAT (rig.heardKeys(), IsEmpty());
}

TEST (Layer, ParametersCanStandInForTheVoiceSettings)
{
    OneLayer rig (R"("useParametersForPolyAndTrueLegato":true,"polyphony":1)");
    rig.play ({ c, d });
    EXPECT_THAT (rig.heardKeys(), ElementsAre (d));

    rig.layer->setParameter (Layer::polyphony, 1);
    rig.play ({ -c, e });
    EXPECT_THAT (rig.heardKeys(), ElementsAre (d, e));
    // The saved state carries what the parameter asks for, 64 voices at its full value, and no
    // longer the 1 that was loaded.
    EXPECT_THAT (rig.layer->getState (false), testing::HasSubstr (R"("polyphony":64,"polyphonyLinux":16)"));
}

TEST (Layer, ThePedalHoldsReleasedKeys)
{
    OneLayer rig;
    rig.send (0xb0, 64, 127);
    rig.play ({ c, d, -c });
    EXPECT_THAT (rig.heardKeys(), ElementsAre (c, d));

    // Controller 64 is the sustain pedal. Lifting it ends c, whose key is already up, while d
    // stays because its key is still down.
    rig.send (0xb0, 64, 0);
    EXPECT_THAT (rig.heardKeys(), ElementsAre (d));

    // Controller 123 means all notes off and ends d although its key was not released.
    rig.send (0xb0, 123, 0);
    EXPECT_THAT (rig.heardKeys(), IsEmpty());
    EXPECT_FALSE (rig.layer->active);
}

TEST (Layer, BendsInEvenStepsOnItsChannelOnly)
{
    OneLayer rig;
    rig.play ({ c });
    // The full bend down on the second channel comes first, so that a layer that mixed up its
    // channels would not reach the values below on the first.
    rig.send (0xe1, 0, 0);
    rig.send (0xe0, 127, 127);
    rig.render (tick);
    // A bend to the top of 3 keys is spread over 64 ticks: 3/64 after the first and, with the 63
    // that follow, exactly 3.
    EXPECT_FLOAT_EQ (rig.layer->channelBend[0].value, 3.0f / 64);

    rig.render (63 * tick);
    EXPECT_EQ (rig.layer->channelBend[0].value, 3);
    EXPECT_NEAR (rig.heardKey(), c + 3, 0.01);

    // Without steps the bend takes effect at once. The range downwards is set apart from the one
    // upwards, so the lowest bend gives -12 and not -3.
    rig.instrument.bendSteps = 0;
    rig.instrument.setBendDown (12);
    rig.send (0xe0, 0, 0);
    EXPECT_NEAR (rig.heardKey(), c - 12, 0.01);
}

TEST (Layer, GlidesFromKeyToKey)
{
    // At the longest portamento a glide takes 400 ms; the pitch is taken around its 200th.
    const struct
    {
        std::string settings;
        std::vector<int> before;
        float heard;
    } cases[] { { R"("polyphony":1)", {}, 84 },
                { R"("polyphony":1)", { 72, -72 }, 78 },
                { R"("polyphony":1,"trueLegato":true)", { 72 }, 78 },
                { R"("polyphony":1,"portamentoIsLegato":true)", { 72, -72 }, 84 },
                { R"("polyphony":1,"portamentoIsLegato":true)", { 72 }, 78 },
                { R"("polyphony":1,"portamentoIsLegato":true,"trueLegato":true)", { 60, 72, -60, -72, 72 }, 78 },
                { R"("polyphony":1,"portamentoIsLegato":true,"trueLegato":true)", { 72, 96, -96 }, 78 },
                { R"("polyphony":1)", { 60, 72 }, 72.16f } }; // goes on from where the line stands

    for (auto const& [settings, before, heard] : cases)
    {
        OneLayer rig (settings);
        rig.osc->setParameter (VtoOsc::portamento, 1);
        rig.play (before);
        rig.press (84);
        // The 195 ms and half of the 10 ms listened to afterwards make 200 ms, the middle of the
        // glide. From 72 to 84 that is 78; a note without a glide is already at 84. For the last
        // row, 72.16 * 2 - 84 = 60.32: the line had only just left 60 when the last key came.
        rig.render (rig.rate * 195 / 1000);
        EXPECT_NEAR (rig.heardKey (rig.rate / 100), heard, 0.1) << settings << testing::PrintToString (before);

        // Adds 250 ms to the 205 that have passed, which is beyond the 400 ms of the glide.
        rig.render (rig.rate / 4);
        EXPECT_NEAR (rig.heardKey(), 84, 0.01);
    }
}

TEST (Layer, ALineGlidesOnFromWhereItSoundsThoughAnotherKeyComesUpInBetween)
{
    OneLayer rig (R"("polyphony":1,"trueLegato":true)");
    rig.osc->setParameter (VtoOsc::portamento, 1);
    rig.play ({ 60, 72 });
    // Lets the glide to 72 arrive. If the next one began at the key that comes up in between, 60,
    // its middle would be 72 and not 78.
    rig.render (rig.rate);

    rig.release (72); // back to 60, but not for a single frame
    rig.press (84);
    rig.render (rig.rate * 195 / 1000);
    EXPECT_NEAR (rig.heardKey (rig.rate / 100), 78, 0.1);
}

TEST (Layer, ANoteWithoutAGlideLeavesNothingToGlideOnFrom)
{
    OneLayer rig (R"("polyphony":1)");
    rig.osc->setParameter (VtoOsc::portamento, 1);
    rig.play ({ 60, 84 }); // which breaks off on its way
    rig.osc->setParameter (VtoOsc::portamento, 0);
    rig.play ({ 72 });

    rig.osc->setParameter (VtoOsc::portamento, 1);
    rig.press (84);
    rig.render (rig.rate * 195 / 1000);
    // The middle between 72 and 84. A start from the position where the first glide broke off,
    // just above 60, would give about 72.
    EXPECT_NEAR (rig.heardKey (rig.rate / 100), 78, 0.1);
}

TEST (Layer, AllPitchControlsAddUp)
{
    OneLayer rig (R"("fineTuneRange50":true,"quantizeGlobalTranspose":true)");
    rig.instrument.setParameter (Instrument::transposition, 1);    // +12
    rig.osc->setParameter (VtoOsc::pitch, 0.25f);                  // -6
    rig.osc->setParameter (VtoOsc::tune, 0.75f);                   // +0.25
    rig.osc->setParameter (VtoOsc::firstOwnParameter, 0.75f);      // +12, the first sine's own
    // The pitch value spans 24 keys, so 0.55 is 0.05 * 24 = 1.2, which the quantizing setting
    // turns into 1.
    rig.layer->pitchControls->setParameter (VtoOsc::pitch, 0.55f); // +1
    rig.layer->pitchControls->setParameter (VtoOsc::tune, 0);      // -0.5
    rig.render (tick);
    rig.play ({ c });
    // 12 - 6 + 0.25 + 12 + 1 - 0.5 = 18.75.
    EXPECT_NEAR (rig.heardKey(), c + 18.75, 0.02);

    rig.layer->pitchControls->setParameter (VtoOsc::pitchShift, 0); // -12, also for the note that sounds
    rig.render (tick);
    EXPECT_NEAR (rig.heardKey(), c + 6.75, 0.02);

    rig.layer->settings.fineTuneRange50 = false; // -0.5 more, heard with the oscillator's next change
    rig.layer->applySettings();
    // Changing the tune is what makes the oscillator take up the wider range. The sum is then 6.75
    // - 0.5 - 0.25 = 6.
    rig.osc->setParameter (VtoOsc::tune, 0.5f); // -0.25
    rig.render (tick);
    EXPECT_NEAR (rig.heardKey(), c + 6, 0.02);

    rig.layer->changeUid ("M");
    EXPECT_EQ (rig.layer->pitchControls->getUid(), "M.oscGlobalParameters");
}

TEST (Layer, ModulatorsReachItsVoicesAndItsLevel)
{
    auto const onOsc = linkTo ("LOsc", VtoOsc::level), onLayer = linkTo ("L", Layer::level);
    auto members = [] (std::string const& key, std::string const& list) { return ",\"" + key + "\":[" + list + "]"; };

    // Six ways to halve the level: a modulator on the oscillator for each voice or for the whole
    // layer, one on the layer, a gain for each voice, a gain at level 2, and a gain inside a group
    // whose own parameter is modulated.
    const std::string halving[] {
        members ("mods", constant ("M", 0.5f, onOsc, perVoice)),
        members ("mods", constant ("M", 0.5f, onOsc)),
        members ("mods", constant ("M", 0.5f, onLayer)),
        members ("fxs", gain ("G", 0.5f, perVoice)),
        members ("fxs", gain ("G", 0.5f, R"(,"processingLevel":2)")),
        members ("fxs", group ("Group", gain ("G", 1), "", perVoice))
            + members ("mods", constant ("M", 0.5f, linkTo ("G", gainParameter))),
    };

    OneLayer plain;
    plain.play ({ c });
    plain.heardKeys();

    for (auto const& more : halving)
    {
        OneLayer rig ("", more);
        // The d that comes and goes first shows that the halving also holds for a note that
        // follows another.
        rig.play ({ d, -d, c });
        rig.heardKeys();
        EXPECT_NEAR (rig.amplitudeAt (rig.hzOfKey (c)), plain.amplitudeAt (rig.hzOfKey (c)) / 2, 1e-3) << more;

        rig.play ({ -c });
        // Links that were made for a voice must go back to the pool with its note; at most the one
        // that belongs to the whole layer may remain.
        EXPECT_LE (rig.instrument.linkPool.getInUse(), 1u) << more;
    }
}

TEST (Layer, ALinkThatPointsBackInTheOrderOfTicksStillActsInTheSameTick)
{
    for (auto const& [uid, parameter] : { std::pair<std::string, int> ("Early", VtoModulator::modAmount),
                                          { "L.oscGlobalParameters", VtoOsc::pitchShift } })
    {
        OneLayer rig ("", R"(,"mods":[)" + constant ("Early", 1, "", perVoice) + ","
                              + constant ("Late", 1, linkTo (uid, parameter), perVoice) + "]");
        rig.play ({ c });

        // With both ends of its range at 0.5, "Late" gives 0.5 whatever its input is, so its
        // target must show half of its own value. A single tick follows, and a link that acted a
        // tick late would still show the old value.
        for (int const end : { VtoModulator::firstOwnParameter + 1, VtoModulator::firstOwnParameter + 2 })
            rig.find ("Late")->setParameter (end, 0.5f); // "Min" and "Max"

        rig.render (tick);
        auto* target = rig.find (uid);
        EXPECT_EQ (target->getDisplayedParameterValue (parameter), target->getParameter (parameter) / 2) << uid;
    }
}

TEST (Layer, TheSameKeySoundsInTheScaleOfItsTime)
{
    OneLayer rig;
    rig.play ({ c, -c });
    rig.instrument.tuning.setBaseFrequency (880);
    rig.play ({ c });
    EXPECT_NEAR (rig.heardKey(), c + 12, 0.02);
}

TEST (Layer, ASoundingNoteTakesANewTransposeRangeWhenItIsNextTuned)
{
    OneLayer rig;
    rig.osc->setParameter (VtoOsc::pitch, 1);
    rig.play ({ c });

    // The settings are changed by way of a saved program: it is read out, its plugin settings are
    // replaced, and it is loaded again while the note sounds.
    picojson::value program (picojson::object {});
    rig.osc->getProgramState (program, false);
    Ostrak::makeObject (program)["pluginSettings"] = rig.json (R"({"transposeRange":5})");
    ASSERT_TRUE (rig.osc->setProgramState (program, false));

    // The note keeps its pitch until something tunes it anew. This does, and the new range of 5
    // and half a key of fine tune add up to 5.5.
    rig.osc->setParameter (VtoOsc::tune, 1);
    rig.render (4 * tick);
    EXPECT_NEAR (rig.heardKey(), c + 5.5, 0.02);
}

TEST (Layer, NotesDoNotPileUpLinksToABypassSwitch)
{
    OneLayer rig ("", R"(,"mods":[)" + constant ("M", 1, linkTo ("LOsc", VtoPlugin::bypass)) + "]");
    rig.play ({ c, d, e, -c, -d, -e });
    // Three notes have come and gone, yet the pool holds just the one link that the modulator
    // itself needs.
    EXPECT_EQ (rig.instrument.linkPool.getInUse(), 1u);
}

TEST (Layer, EventsOfMidiPlayersCutTheBlockAtTheirFrame)
{
    OneLayer rig;
    rig.plant<Repeater> (rig.layer->midiPlayers, 1)->frame = tick + 40;
    rig.plant<Repeater> (rig.layer->midiPlayers, 1)->frame = 50;
    rig.press (c);

    auto const& samples = rig.render (4 * tick);
    // The second player gets the event in the second tick and counts its 50 frames from the start
    // of that tick. The sound therefore begins at tick + 50, and not at tick + 90, as it would if
    // the frames were added up.
    EXPECT_EQ (std::find_if (samples.begin(), samples.end(), [] (float x) { return x != 0; }) - samples.begin(),
               tick + 50);
    EXPECT_THAT (rig.heardKeys(), ElementsAre (e));
}

TEST (Layer, APlayerThatStopsEndsItsNotesThroughThePlayersAfterIt)
{
    for (bool const offIsWaiting : { false, true })
    {
        for (std::string const how : { "bypassed", "off and on", "removed" })
        {
            OneLayer rig;
            auto* player = rig.plant<Repeater> (rig.layer->midiPlayers, 1);
            rig.plant<Repeater> (rig.layer->midiPlayers, 1);
            rig.play ({ c });
            ASSERT_THAT (rig.heardKeys(), ElementsAre (e));

            // Only the first player now holds its events back, for 100 ms; what it passed on
            // before, the d that the second one turned into e, goes on sounding.
            player->frame = rig.rate / 10;
            rig.play ({ f }); // its note-on waits, and is dropped

            if (offIsWaiting)
                rig.play ({ -c });

            if (how == "removed")
                rig.instrument.deletePlugin (player->getUid());
            else
                player->setBypassed (true);

            if (how == "off and on")
                player->setBypassed (false);

            // Twice the 100 ms, so that a waiting note-on that was not dropped would have begun by
            // now and be found.
            rig.render (rig.rate / 5);
            EXPECT_FALSE (rig.layer->hasActiveVoices()) << how << ", " << offIsWaiting;
        }
    }
}

TEST (Layer, WhatEndsNotesOutlastsAHeldBlock)
{
    struct
    {
        bool pedal;
        // Four ways to end the c on the third channel: a note-off, a note-on with velocity 0, all
        // notes off, and lifting the pedal after the key is already up.
        int status, data1, data2;
    } const cases[] { { false, 0x82, c, 64 }, { false, 0x92, c, 0 }, { false, 0xb2, 123, 0 }, { true, 0xb2, 64, 0 } };

    for (auto const& [pedal, status, data1, data2] : cases)
    {
        OneLayer rig;
        rig.send (0xb2, 64, pedal ? 127 : 0);
        rig.press (c, 2);

        if (pedal)
            rig.release (c, 2);

        ASSERT_THAT (rig.heardKeys(), ElementsAre (c));

        {
            // While the block is held, the event that ends c must be kept, but the d pressed after
            // it is lost. The braces release the hold before the rig listens.
            RenderHold const hold (&rig.instrument);
            rig.send (status, data1, data2);
            rig.press (d);
            rig.render (tick);
        }

        EXPECT_THAT (rig.heardKeys(), IsEmpty()) << status << " " << data1;
    }
}

TEST (Oscillator, StaysFiniteAtAnyBoost)
{
    InstrumentRig rig;
    rig.load (R"("layers":[{"path":"@VtoLayer","uid":"L","oscs":[)"
              + stateOf ("@4SINE", "O", R"(,"pluginSettings":{"gainBoost":800})") + "]}]");
    rig.press (c);
    // isnormal turns down zero as well as infinity and NaN, so silence would not pass either.
    EXPECT_TRUE (std::isnormal (rig.render (tick).back()));
}

TEST (Layers, OfOneExclusiveZoneChokeEachOther)
{
    for (int const otherZone : { 3, 4 })
    {
        InstrumentRig rig;
        rig.load (R"("layers":[)" + sineLayer ("A", R"("exclusiveZone":3)") + ","
                  + sineLayer ("B", fmt::format (R"("exclusiveZone":{})", otherZone)) + "]");
        // 14/24 is 2/24 above the middle of a span of 24 keys, so the second layer sounds two keys
        // higher and one c shows both layers apart, as c and d.
        rig.find ("BOsc")->setParameter (VtoOsc::pitch, 14.0f / 24);
        rig.press (c);
        // In a shared zone the second layer silences the first, although the same key starts both.
        EXPECT_EQ (rig.heardKeys(), otherZone == 3 ? std::vector<int> { d } : (std::vector<int> { c, d }));
    }
}

TEST (Layers, AClonePlaysOnItsOwnAndASoloLeavesNoNoteHanging)
{
    OneLayer rig ("", R"(,"mods":[)" + constant ("M", 0.5f, linkTo ("LOsc", VtoOsc::level), perVoice) + "]");
    auto* clone = dynamic_cast<Layer*> (rig.layer->clone());
    ASSERT_NE (clone, nullptr);
    (*clone->oscs.members().begin())->setParameter (VtoOsc::pitch, 14.0f / 24);

    rig.play ({ c });
    EXPECT_THAT (rig.heardKeys(), ElementsAre (c, d));
    // Equal levels show that the clone has a modulator link to its own oscillator; with both links
    // on the first one, the two would differ.
    EXPECT_NEAR (rig.amplitudeAt (rig.hzOfKey (c)), rig.amplitudeAt (rig.hzOfKey (d)), 1e-3);

    rig.layer->setParameter (Layer::solo, 1);
    clone->setParameter (Layer::solo, 1);
    // A solo takes the place of the one before it, so only the clone, two keys higher, is left to
    // hear.
    EXPECT_FALSE (rig.layer->isSolo());
    EXPECT_THAT (rig.heardKeys(), ElementsAre (d));

    // The key is let go while the first layer is silenced by the clone's solo. It must get the
    // release all the same, or its c would come back once the clone is deleted.
    rig.play ({ -c });
    rig.instrument.deletePlugin (clone->getUid());
    EXPECT_THAT (rig.heardKeys(), IsEmpty());

    rig.play ({ e });
    EXPECT_THAT (rig.heardKeys(), ElementsAre (e));
}

TEST (Layers, ThatAreBypassedOrIdleRestAsTheProductSays)
{
    // A layer that is rendered takes the place of the input; one that is ticked moves its bend on.
    const struct
    {
        std::string option;
        bool bypassed, rendered, ticked;
    } cases[] { { R"("dontRenderIdleLayers":true)", false, false, true },
                { R"("dontRenderIdleLayers":false)", false, true, true },
                { R"("dontRenderIdleLayers":false)", true, false, true },
                { R"("dontRenderIdleLayers":false,"dontRenderBypassedLayers":false)", true, true, true },
                { R"("dontProcessModsOnIdleLayers":true)", false, false, false },
                { R"("dontProcessModsOnBypassedLayers":true)", false, false, true },
                { R"("dontProcessModsOnBypassedLayers":true)", true, false, false } };

    for (auto const& [option, bypassed, rendered, ticked] : cases)
    {
        InstrumentRig rig (R"({"isSynth":false,)" + option + "}");
        rig.load (R"("layers":[)" + sineLayer ("L") + "]");
        auto* layer = rig.find<Layer> ("L");
        // The parameter works the other way round from its name: 0 bypasses the layer and 1 lets
        // it play.
        layer->setParameter (VtoPlugin::bypass, bypassed ? 0 : 1);
        rig.render (tick);
        layer->pitchBend (0, 1);

        // The input is 1 and no note is played, so a rendered layer leaves 0 and one that rests
        // lets the 1 through. This call also runs the ticks that the check of the bend needs, so
        // it has to come first.
        EXPECT_EQ (rig.settled (1), rendered ? 0 : 1) << option << bypassed;
        EXPECT_EQ (layer->channelBend[0].value > 0, ticked) << option << bypassed;
    }
}

TEST (LayerSettings, AnOlderStateHasTheWideFineTune)
{
    LayerSettings settings;
    picojson::value written { picojson::object() };
    settings.getState (written);
    EXPECT_EQ (written.get<picojson::object>().size(), 32u);

    // A state without the member must switch the narrow range off, whatever the object held
    // before.
    settings.setState (std::string ("{}"));
    EXPECT_FALSE (settings.fineTuneRange50);
}

TEST (Oscillator, ShowsItsParameters)
{
    OneLayer rig;

    // The last two rows fit a span of 48 keys around 0: 0.51 * 48 - 24 = 0.48 shows as 0, and
    // 0.02083333 * 48 - 24 gives -23.
    const std::tuple<int, float, char const*> cases[] {
        { VtoOsc::fadeIn, 1, "100 ms" },  { VtoOsc::level, 0.5f, "-6.0 dB" },  { VtoOsc::level, 0, "-oo" },
        { VtoOsc::pitch, 0.75f, "6" },    { VtoOsc::tune, 0.75f, "+25" },      { VtoOsc::pitchShift, 0.51f, "1" },
        { VtoOsc::portamento, 0, "Off" }, { VtoOsc::portamento, 1, "400 ms" }, { 11, 0.51f, "0" },
        { 11, 0.02083333f, "-23" },
    };

    for (auto [index, value, text] : cases)
        EXPECT_EQ (rig.osc->getParameterDisplay (index, value), text);
}

TEST (Oscillator, ReadsOlderStates)
{
    OneLayer rig;
    ASSERT_TRUE (rig.osc->setState (stateOf ("@4SINE", "LOsc", R"(,"ncop":6,"pluginSettings":{"transposeRange":0},
                                                                 "parameters":[1,0,0,0.5,0.5,0.3,0.5,0.5,0,0.75])")));
    EXPECT_EQ (rig.osc->getParameter (VtoOsc::keytrackHigh), 1);
    EXPECT_EQ (rig.osc->getParameter (VtoOsc::firstOwnParameter), 0.75f);

    rig.play ({ c });
    // The last value of the old list, 0.75, is 0.25 * 48 = 12 keys above the middle. That is the
    // whole offset, so nothing else in the old state may move the pitch.
    EXPECT_NEAR (rig.heardKey(), c + 12, 0.01);
}
