/*
 * FakePlugin answers a wrapper's questions from plain fields that a test sets, counts most of
 * these questions and logs what is done to it. FakeHost puts it behind a wrapper with queues and,
 * as a listener of the plug-in, adds what the host is told to the same log, so the order of both
 * can be compared. Audio blocks do not run by themselves: a test calls Process for one block, or
 * Settle for a block followed by the queues of its own thread. TakeLog then returns the log and
 * empties it.
 */
#pragma once

// The hosted plug-in of the data model's and the editor's tests, behind the real wrapper and the real queues.

#include "wrapper/PluginWrapper.h"

#include <thread>

class FakePlugin : public juce::AudioPluginInstance,
                   public AudioPluginInstanceExtendedInformation,
                   public AudioPluginInstanceExtendedParameters,
                   public AudioPluginInstanceExtendedParameterText,
                   public AudioPluginInstanceExtendedParameterTextToValue,
                   public AudioPluginInstanceExtendedParameterHierarchicalText,
                   public AudioPluginInstanceExtendedParameterShouldBeHidden
{
public:
    // Shared by GetParameterSubMenuSeparator and GetParameterHierarchicalTextForValue, which must
    // agree on how a text is split.
    static constexpr char subMenuSeparator = '|';

    struct Parameter : HostedParameter
    {
        // The number has to be the parameter's index, as the constructor of FakePlugin passes it:
        // the log names parameters this way, P0 being the first.
        Parameter (FakePlugin& owner, int number) : plugin (owner), name ("P" + juce::String (number)) {}

        /** One step for each text; "A|1" is the item 1 in the sub-menu A. */
        void SetChoices (const juce::StringArray& texts)
        {
            steps = texts.size();
            // Maps 0 to 1 onto the texts: with four of them, 0.67 * 3 = 2.01 gives the third. The
            // list is captured by copy, so the caller's may go. A value outside gives an empty
            // text, as juce::StringArray returns one for a bad index.
            toText = [texts] (float v) { return texts[juce::roundToInt (v * float (texts.size() - 1))]; };
        }

        /** As the host's automation or the plug-in itself does it, on any thread. */
        void Automate (float newValue)
        {
            // Stored before the listeners are told, so that one who reads the parameter back gets
            // the new value. Unlike setValue, this adds no "set" entry to the log.
            value = newValue;
            sendValueChangedMessageToListeners (newValue);
        }

        void setValue (float newValue) override
        {
            // Tells no listener. JUCE's setValueNotifyingHost calls this first and the listeners
            // after it, which puts "set" before "host" in the log.
            value = newValue;
            plugin.log.add ("set " + name + " " + juce::String (newValue, 2));
        }

        // Loaded first, because Answer takes its argument by value and an atomic cannot be copied.
        float getValue() const override { return plugin.Answer (value.load()); }
        float getDefaultValue() const override { return plugin.Answer (defaultValue); }
        int getNumSteps() const override { return plugin.Answer (steps); }
        juce::String getName (int) const override { return plugin.Answer (name); }
        juce::String getText (float v, int) const override { return plugin.Answer (toText (v)); }
        float getValueForText (const juce::String& text) const override { return text.getFloatValue(); }
        juce::String getLabel() const override { return {}; }
        juce::String getParameterID() const override { return juce::String (getParameterIndex()); }

        FakePlugin& plugin;
        juce::String name, group;
        // Atomic, since a block on another thread may write it while the message thread reads.
        std::atomic<float> value { 0 };
        float defaultValue = 0;
        int steps = PluginWrapper::continuousSteps;
        bool hidden = false;
        std::function<juce::String (float)> toText = [] (float v) { return juce::String (v, 2); };
    };

    struct Item
    {
        juce::String name;
        int type = numericType;
        float value = 0;
        Range range;
        juce::String text;
        juce::StringArray list;
        // GetInformationPlotData hands out a pointer into this vector, so that data is good until
        // the plot or the list of items changes.
        std::vector<float> plot;
        // The change counter at the last ChangeItem. An item changed at 4 is new to a caller who
        // last saw 3, but not to one who saw 4.
        int changedAt = 0;
    };

    explicit FakePlugin (int numParameters)
    {
        // Parameters get their index in the order in which they are added, so number and index
        // match.
        for (int index = 0; index < numParameters; ++index)
            addHostedParameter (std::make_unique<Parameter> (*this, index));
    }

    // The index must exist, as the result is dereferenced unchecked. The cast holds because the
    // constructor adds nothing but objects of Parameter.
    Parameter& GetParameter (int index) { return static_cast<Parameter&> (*getParameters()[index]); }

    /** An information item, marked as changed; it is added when it is the next one. */
    Item& ChangeItem (int index)
    {
        // Growing the vector moves the items, so a reference from an earlier call must not be used
        // after a call with a new index. An index further on creates the items before it too, with
        // changedAt still 0.
        items.resize (std::max (items.size(), size_t (index + 1)));
        // Counted up first, so the first change gets 1 and is newer than a counter of 0.
        items[size_t (index)].changedAt = ++changeCounter;
        return items[size_t (index)];
    }

    /** What was done to the plug-in and told to the host, in order: "set P3 0.25", "host P3 0.25", "program 1". */
    juce::StringArray log;
    /** How often the plug-in was asked for something. */
    mutable std::atomic<int> numQueries { 0 };
    juce::StringArray programs { "First", "Second", "Third" };

    // An item that does not exist throws.
    int GetNumInformation() override { return Answer (int (items.size())); }
    juce::String GetInformationName (int index) override { return GetItem (index).name; }
    int GetInformationType (int index) override { return GetItem (index).type; }
    float GetInformationValue (int index) override { return GetItem (index).value; }
    Range GetInformationRange (int index) override { return GetItem (index).range; }
    juce::String GetInformationText (int index) override { return GetItem (index).text; }
    juce::StringArray GetInformationStringList (int index) override { return GetItem (index).list; }
    PlotData GetInformationPlotData (int i) override { return { GetItem (i).plot.data(), GetItem (i).plot.size() }; }
    int GetChangeCounter() override { return Answer (changeCounter); }
    bool HasInformationChangedSince (int index, int counter) override { return GetItem (index).changedAt > counter; }

    juce::String GetParameterGroupName (int index) override { return GetParameter (index).group; }
    int GetParameterSubMenuSeparator (int) override { return subMenuSeparator; }
    juce::String GetParameterTextForValue (int index, float v) override { return GetParameter (index).getText (v, 0); }
    float GetParameterValueForText (int, const juce::String& text) override { return text.getFloatValue(); }
    bool ShouldParameterBeHidden (int index) override { return GetParameter (index).hidden; }

    juce::StringArray GetParameterHierarchicalTextForValue (int index, float value) override
    {
        const auto separator = juce::String::charToString (subMenuSeparator);
        // No quote characters are given, so a quote in a text is kept as it is. "A|1" gives "A"
        // and "1"; a text without separator gives one entry.
        return juce::StringArray::fromTokens (GetParameterTextForValue (index, value), separator, {});
    }

    int getNumPrograms() override { return programs.size(); }
    int getCurrentProgram() override { return currentProgram; }
    const juce::String getProgramName (int index) override { return programs[index]; }
    void changeProgramName (int, const juce::String&) override {}

    void setCurrentProgram (int index) override
    {
        // Set before updateHostDisplay, whose listeners may ask for the current program right
        // away. The index is not checked.
        currentProgram = index;
        log.add ("program " + juce::String (index));
        updateHostDisplay();
    }

    const juce::String getName() const override { return "Fake"; }
    void fillInPluginDescription (juce::PluginDescription& description) const override { description.name = getName(); }
    void prepareToPlay (double, int) override {}
    void releaseResources() override {}
    void processBlock (juce::AudioBuffer<float>&, juce::MidiBuffer&) override {}
    double getTailLengthSeconds() const override { return 0; }
    bool acceptsMidi() const override { return false; }
    bool producesMidi() const override { return false; }
    bool hasEditor() const override { return false; }
    juce::AudioProcessorEditor* createEditor() override { return nullptr; }
    void getStateInformation (juce::MemoryBlock&) override {}
    void setStateInformation (const void*, int) override { log.add ("state"); }

private:
    template <class T>
    T Answer (T answer) const
    {
        // numQueries is mutable so that const getters can count as well.
        ++numQueries;
        return answer;
    }

    // at() throws for a missing item, also for a negative index, which turns into a huge size_t.
    // It runs before Answer, so a failed question is not counted. Passing the address avoids a
    // copy of the item.
    const Item& GetItem (int index) const { return *Answer (&items.at (size_t (index))); }

    std::vector<Item> items;
    int changeCounter = 0, currentProgram = 0;
};

/** The fake plug-in in a host that processes only when the test says so. */
class FakeHost : private juce::AudioProcessorListener
{
public:
    /** The real wrapper, with the fake's programs where it would look for preset files. */
    struct Wrapper : SimplePluginWrapper
    {
        using SimplePluginWrapper::SimplePluginWrapper;

        int GetPluginNumPrograms() override { return GetPlugin()->getNumPrograms(); }
        int GetPluginCurrentProgram() override { return GetPlugin()->getCurrentProgram(); }
        juce::String GetPluginProgramName (int index) override { return GetPlugin()->getProgramName (index); }

        void SetPluginCurrentPreset (int index) override
        {
            GetPlugin()->setCurrentProgram (index);
            // Comes last, so that a flag set while the program changes is cleared too.
            pluginStateChanged.Set (false);
        }
    };

    // The plug-in keeps a plain pointer to this listener, which is why the destructor takes it out
    // again.
    explicit FakeHost (int numParameters = 100) : plugin (numParameters) { plugin.addListener (this); }
    ~FakeHost() override { plugin.removeListener (this); }

    /** One audio block on the calling thread, which is not the message thread. */
    template <class Work>
    void ProcessHere (Work&& work)
    {
        // Holds for the whole block, so work runs as the audio thread too. The queues run before
        // work, which therefore finds what was sent earlier already applied.
        const PerThreadQueues::ScopedThread audioThread (queues, outbound);
        queues.RunAudioQueues();
        work();
    }

    /** One audio block on a thread of its own. */
    void Process (std::function<void()> work = [] {})
    {
        // Waiting for the thread keeps the captured references alive and lets the test read the
        // log, which has no lock, without a race.
        std::thread ([&] { ProcessHere (work); }).join();
    }

    /** Lets everything that is under way arrive, echoes included. */
    void Settle()
    {
        // The block comes first, to carry out what waits for the audio thread and to send its
        // answers. The first RunQueues receives those, the second what the first one set off.
        Process();
        queues.RunQueues();
        queues.RunQueues();
    }

    juce::String TakeLog() { return std::exchange (plugin.log, {}).joinIntoString (", "); }

    // The order matters: the wrapper refers to the plug-in and the queues, so it is built after
    // them and destroyed before them.
    FakePlugin plugin;
    ThreadQueues queues;
    OutboundQueue outbound { "Audio Processing", 10240 };
    Wrapper wrapper { plugin, queues };

private:
    void audioProcessorParameterChanged (juce::AudioProcessor*, int index, float value) override
    {
        // Automation inside a block arrives here on the block's thread and is left out, so the log
        // shows what the message thread told the host. Gestures are logged from any thread.
        if (juce::MessageManager::existsAndIsCurrentThread())
            Log (index, juce::String (value, 2));
    }

    void audioProcessorParameterChangeGestureBegin (juce::AudioProcessor*, int index) override { Log (index, "begin"); }
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int index) override { Log (index, "end"); }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails&) override {}

    void Log (int index, const juce::String& event)
    {
        plugin.log.add ("host " + plugin.GetParameter (index).name + " " + event);
    }
};
