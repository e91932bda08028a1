#pragma once

#include "engine/content/Project.h"
#include "engine/framework/Shell.h"
#include "tools/support/ScratchFolder.h"

#include <map>

/** What stands around an instrument when no host does: description, content, hub, project, and the host's time. */
class PlayedEngine
{
public:
    using Files = std::map<std::string, std::string>; // bytes by path

    /** Takes the text of the product's description and the files of its content. */
    PlayedEngine (float rate, std::string const& descriptionText, Files const& content)
        : description (describe (descriptionText, content))
    {
        if (! content.empty())
            project.open (folder.GetPath() + "/data.vtoz", [] (picojson::value const&) { return true; });

        shell.getAeffect()->user = this;
        shell.setSampleRate (rate);
    }

    static picojson::value json (std::string const& text)
    {
        picojson::value value;

        if (auto const error = Ostrak::parseJson (value, text); ! error.empty())
            throw std::runtime_error (error + " in " + text);

        return value;
    }

    /** From now on there is a host with a time. */
    void setTempo (double bpm)
    {
        time.tempo = bpm;
        time.flags |= kVstTempoValid | kVstPpqPosValid | kVstBarsValid | kVstTimeSigValid;
        beginBlock();
    }

    /** What the UI thread does between blocks: posted calls, timers, deferred tasks. */
    void idle()
    {
        hub.runPendingCalls();
        hub.getMainTimer()->tick();
        hub.editorTick.fire();
    }

    /** The host's, for the next block: write the position or the signature. Moves on while the transport plays. */
    VstTimeInfo time = withoutHost();

    ScratchFolder folder;
    Ostrak::PluginDescription description;
    Vto::PluginEvents& hub = *new Vto::PluginEvents; // the shell deletes it
    Ostrak::VstPlugin shell { answerShell, &hub, &description, nullptr, nullptr };
    Vto::VtoProject project { description, &hub };

protected:
    void setPlaying (bool playing)
    {
        time.flags = playing ? time.flags | kVstTransportPlaying : time.flags & ~kVstTransportPlaying;
        setTempo (time.tempo);
    }

    /** An empty block, in which the shell asks for the time. */
    void beginBlock()
    {
        time.sampleRate = shell.processingRate;
        shell.processReplacing (nullptr, nullptr, 0);
    }

    void endBlock (int frames)
    {
        if ((time.flags & kVstTransportPlaying) == 0)
            return;

        time.samplePosition += frames;
        time.ppqPos += frames / time.sampleRate * time.tempo / 60;

        if (double const bar = 4.0 * time.timeSigNumerator / time.timeSigDenominator; std::isnormal (bar))
            time.barStartPos = std::floor (time.ppqPos / bar) * bar;
    }

private:
    static VstTimeInfo withoutHost()
    {
        VstTimeInfo none;
        none.flags = 0;
        none.tempo = 131;
        return none;
    }

    static intptr_t answerShell (AEffect* effect, int32_t opcode, int32_t, intptr_t, void*, float)
    {
        auto* engine = static_cast<PlayedEngine*> (effect->user);

        if (opcode == audioMasterGetTime && engine != nullptr && engine->time.flags != 0)
            return reinterpret_cast<intptr_t> (&engine->time);

        return opcode == audioMasterCanDo;
    }

    Ostrak::PluginDescription describe (std::string const& text, Files const& content)
    {
        for (auto const& [path, bytes] : content)
            folder.Write ("data.vtoz/" + path, bytes);

        Ostrak::PluginDescription result;
        result.json = json (text);
        result.folder = folder.GetPath();
        return result;
    }
};
