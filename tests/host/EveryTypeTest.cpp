#include "host/Hosted.h"
#include "tools/support/TypeRig.h"

namespace
{
/** The saved state of the plug-in with this uid, wherever in the patch it stands; empty when it is not there. */
juce::String FindState (const juce::var& json, const juce::String& uid)
{
    if (json["uid"] == uid && json.hasProperty ("path"))
        return juce::JSON::toString (json, true);

    juce::String found;
    if (auto* object = json.getDynamicObject())
        for (const auto& member : object->getProperties())
            found += FindState (member.value, uid);
    else if (const auto* elements = json.getArray())
        for (const auto& element : *elements)
            found += FindState (element, uid);
    return found;
}

bool IsHeard (const signals::Signal& sound) { return signals::peakOf (sound) > 1e-6; }
} // namespace

// The engine that is linked in here writes each patch, and says whether there is anything to hear.
TEST (EveryType, ArrivesInAStatePlaysAndIsSavedAgain)
{
    Track track;
    track.player.transport.playing = true;
    const auto product = SaveState (*track.plugin);

    for (const auto& type : Vto::allTypes())
    {
        SCOPED_TRACE (type.id);
        TypeRig rig (type.id);
        rig.reload(); // which rounds some defaults to their steps
        const auto written = juce::JSON::parse (rig.instrument.getState (false));
        const auto state = FindState (written, "It");
        ASSERT_TRUE (state.contains (type.id));

        RestoreState (*track.plugin, product);
        track.Render (signals::silence (1024)); // the type before fades out
        const auto patch = SavePatch (*track.plugin);
        for (const auto* list : { "layers", "fxs", "mods", "utilities" })
            GetList (patch, list).addArray (GetList (written, list));
        RestorePatch (*track.plugin, patch);

        const auto input = signals::sine (0.01, TypeRig::rate / 2, rig.playsNotes ? 0 : 0.25f);
        rig.startTransport();
        rig.press (60);
        track.player.midi.addEvent (juce::MidiMessage::noteOn (1, 60, juce::uint8 (100)), 0);

        const auto sound = track.Render (input);
        EXPECT_TRUE (signals::isFinite (sound));
        EXPECT_EQ (IsHeard (sound), IsHeard (rig.render (input)));
        EXPECT_EQ (FindState (SavePatch (*track.plugin), "It").toStdString(), state.toStdString());
    }
}
