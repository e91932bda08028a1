// The plug-in base: life, parameters, bypass and laws. Its state, its identity and its voices have files of their own.
#include "engine/plugins/Plugin.h"

#include "engine/framework/Displays.h"
#include "engine/framework/TypedText.h"
#include "engine/plugins/Layer.h"

#include <mutex>
#include <unordered_map>

namespace Vto
{
namespace
{
/** Calls to the UI thread travel with a serial number instead of a pointer; this finds out who is still there. */
class LivingPlugins
{
public:
    static LivingPlugins& get()
    {
        static LivingPlugins all;
        return all;
    }

    void add (VtoPlugin& plugin)
    {
        std::lock_guard const guard (lock);
        bySerial[plugin.serialNumber] = &plugin;
    }

    void remove (VtoPlugin& plugin)
    {
        std::lock_guard const guard (lock);
        bySerial.erase (plugin.serialNumber);
    }

    VtoPlugin* find (uint64_t serial)
    {
        std::lock_guard const guard (lock);
        auto const found = bySerial.find (serial);
        return found != bySerial.end() ? found->second : nullptr;
    }

private:
    std::mutex lock; // hosts make instances on several threads
    std::unordered_map<uint64_t, VtoPlugin*> bySerial;
};
} // namespace

void ModulationProcessor::setTargetValue (int index, float value)
{
    ModulationTarget::setTargetValue (index, value);
    plugin.setDisplayedParameterValue (index, value);

    if (index == VtoPlugin::bypass)
        plugin.setBypassed (value <= 0.5f);
}

float ModulationProcessor::getTargetBaseValue (int index) { return plugin.getParameter (index); }

VtoPlugin::VtoPlugin (VtoInstrument* instrument, std::string const& uid, VtoPluginInfo const& info)
    : InternalSynth (instrument->events, &instrument->plugins, uid), instrument (instrument), info (info)
{
    // At 1 the plug-in runs, so the text is the opposite of a switch's.
    addParameter (bypass, "Bypass", 1, [] (float v) { return v < 0.5f ? "ON" : "OFF"; }).steps = 1;
    addParameter (tempoSync, "Tempo sync", 0, Ostrak::formatOnOff).steps = 1;
    addParameter (contextual, "Contextual");

    LivingPlugins::get().add (*this);
}

VtoPlugin::~VtoPlugin() { LivingPlugins::get().remove (*this); }

// What a type says of itself

Parameter& VtoPlugin::addParameter (int index, std::string const& name, float defaultValue,
                                    std::function<std::string (float)> text)
{
    if (index != (int) parameters.size())
        throw std::logic_error (info.id + " adds its parameter \"" + name + "\" out of turn");

    auto& row = parameters.emplace_back();
    row.name = name;
    row.defaultValue = defaultValue;
    row.text = std::move (text);
    return row;
}

void VtoPlugin::useSettings (Settings& own)
{
    auto** end = &settingsObject;

    while (*end != nullptr)
        end = &(*end)->extension;

    *end = &own;
}

bool VtoPlugin::canHostEffect() { return info.has (TypeFlag::hostsEffect); }
bool VtoPlugin::processesWhenBypassed() { return info.has (TypeFlag::processesWhenBypassed); }
bool VtoPlugin::clearsOnTransportStart() { return settingsObject != nullptr && settingsObject->clearOnTransportStart; }
bool VtoPlugin::clearsOnTransportStop() { return settingsObject != nullptr && settingsObject->clearOnTransportStop; }
uint8_t VtoPlugin::getDefaultProcessingLevel() { return info.has (TypeFlag::global) ? 1 : 0; }

// Life

void VtoPlugin::start()
{
    InternalSynth::start();
    wantsMidi = info.has (TypeFlag::midi);
    wantsTransport = info.has (TypeFlag::transport);

    if (info.has (TypeFlag::deferredTask))
        add (hub()->editorTick, [this] { runDeferredTask(); });
}

void VtoPlugin::stop()
{
    clearCallbacks();

    RenderHold const hold (instrument);
    voices.publish (nullptr);
    InternalSynth::stop();
}

void VtoPlugin::dispose()
{
    hub()->pluginDisposed.fire (this);

    if (feedbackPlugin != nullptr)
    {
        // Announced while it is still there, so that nobody is left pointing at it.
        hub()->pluginRemoved.fire (std::string (feedbackPlugin->getUid()));

        setFeedbackPlugin (nullptr);
    }

    InternalSynth::dispose();
}

void VtoPlugin::transportStarted()
{
    if (clearsOnTransportStart())
        clearAllVoices();
}

void VtoPlugin::transportStopped()
{
    if (clearsOnTransportStop())
        clearAllVoices();
}

// Owners repeat these two for plug-ins that already play, so an unchanged pointer is not written again.
void VtoPlugin::setLayer (VtoLayer* newLayer)
{
    if (layer != newLayer)
        layer = newLayer;

    if (feedbackPlugin != nullptr)
        feedbackPlugin->setLayer (newLayer);

    if (newLayer != nullptr)
        setInstrument (newLayer->instrument);
}

void VtoPlugin::setInstrument (VtoInstrument* newInstrument)
{
    if (instrument != newInstrument)
        instrument = newInstrument;

    if (feedbackPlugin != nullptr)
        feedbackPlugin->setInstrument (newInstrument);

    hub()->pluginAdded.fire (this);

    deriveUidFromOwner();
}

void VtoPlugin::setProcessingLevel (uint8_t level)
{
    processingLevel = level;

    if (feedbackPlugin != nullptr)
        feedbackPlugin->setProcessingLevel (level);
}

void VtoPlugin::setSealed (bool on)
{
    sealed = on;

    if (feedbackPlugin != nullptr)
        feedbackPlugin->setSealed (on);
}

void VtoPlugin::finishLoading (int pass)
{
    if (feedbackPlugin != nullptr)
        feedbackPlugin->finishLoading (pass);

    if (pass == 0)
        rebuildVoices (false, true);

    showUnmodulatedValues();
}

void VtoPlugin::callOnUiThread (void (*call) (VtoPlugin&))
{
    if (hub()->getUiThreadChecker()->isUiThread())
        return call (*this);

    auto const deliver = [] (void* serial, void* function)
    {
        if (auto* plugin = LivingPlugins::get().find (reinterpret_cast<uintptr_t> (serial)))
            reinterpret_cast<void (*) (VtoPlugin&)> (function) (*plugin);
    };
    hub()->callOnUiThread (deliver, reinterpret_cast<void*> ((uintptr_t) serialNumber), reinterpret_cast<void*> (call));
}

// Parameters

Parameter const* VtoPlugin::findRow (int index) const
{
    return index >= 0 && (size_t) index < parameters.size() ? &parameters[(size_t) index] : nullptr;
}

// Voices are sized by the rows, not by the values, so a longer list from a patch leaves them playing.
void VtoPlugin::setNumParameters (int count)
{
    InternalSynth::setNumParameters (count);
    showUnmodulatedValues();
}

std::string VtoPlugin::getParameterName (int index)
{
    auto* row = findRow (index);
    return row != nullptr ? row->name : InternalSynth::getParameterName (index);
}

float VtoPlugin::getParameterDefault (int index)
{
    auto* row = findRow (index);
    return row != nullptr ? row->defaultValue : InternalSynth::getParameterDefault (index);
}

int VtoPlugin::getParameterNumSteps (int index)
{
    auto* row = findRow (index);
    return row != nullptr ? row->steps() : InternalSynth::getParameterNumSteps (index);
}

int VtoPlugin::getParameterKind (int index)
{
    enum
    {
        continuous,
        stepped,
        onOff
    };

    int const steps = getParameterNumSteps (index);
    return steps == 0 ? continuous : steps == 1 ? onOff : stepped;
}

std::pair<float, float> VtoPlugin::getParameterRange (int index)
{
    auto* row = findRow (index);
    return row != nullptr ? row->range() : InternalSynth::getParameterRange (index);
}

bool VtoPlugin::isParameterBipolar (int index)
{
    auto* row = findRow (index);
    return row != nullptr && row->bipolar();
}

float VtoPlugin::getNormalizedParameterValue (int index, float displayValue)
{
    auto* row = findRow (index);
    return row != nullptr && row->fromDisplay ? row->fromDisplay (displayValue)
                                              : InternalSynth::getNormalizedParameterValue (index, displayValue);
}

float VtoPlugin::getParameterValueFromText (int index, std::string const& text)
{
    auto* row = findRow (index);
    if (row == nullptr || ! row->fromText)
        return InternalSynth::getParameterValueFromText (index, text);

    auto const show = [&] (float v) { return getParameterDisplay (index, v); };
    return Ostrak::valueFromTypedText (text, { show, row->fromText, getParameterNumSteps (index), true },
                                       getParameter (index));
}

std::string VtoPlugin::getParameterDisplay (int index, float value)
{
    auto* row = findRow (index);
    return row != nullptr && row->text ? row->text (value) : InternalSynth::getParameterDisplay (index, value);
}

void VtoPlugin::setParameter (int index, float value)
{
    if (! std::isfinite (value))
        return;

    InternalSynth::setParameter (index, value);
    setDisplayedParameterValue (index, std::clamp (value, 0.0f, 1.0f));

    if (index == bypass)
        setBypassed (value <= 0.5f);

    if (auto* row = findRow (index); row != nullptr && row->drawn)
        redrawCurve();
}

void VtoPlugin::quantizeParameter (int index, float& value)
{
    if (index == bypass)
        value = value > 0.5f ? 1.0f : 0.0f;
}

void VtoPlugin::parameterChanged (int index, float value)
{
    if (bool const on = value > 0.5f; index == tempoSync && on != tempoSyncOn)
    {
        tempoSyncOn = on;
        forEachActiveVoice ([on] (VtoVoice& voice) { voice.tempoSyncChanged (on); });
    }

    bool anyVoice = false;

    forEachActiveVoice (
        [&] (VtoVoice& voice)
        {
            anyVoice = true;

            if (! voice.isModulated (index))
                voice.setTargetValue (index, value);
        });

    if (! anyVoice)
        setDisplayedParameterValue (index, value);
}

float VtoPlugin::getDisplayedParameterValue (int index) const
{
    if (index == bypass)
        return bypassed ? 0.0f : 1.0f;

    return index > 0 && index < numParameterValues ? displayValues[(size_t) index].load (std::memory_order_relaxed) : 0;
}

void VtoPlugin::setDisplayedParameterValue (int index, float value)
{
    if (index >= 0 && (size_t) index < displayValues.size())
        displayValues[(size_t) index].store (value, std::memory_order_relaxed);
}

void VtoPlugin::showUnmodulatedValues()
{
    for (int i = 0; i < numParameterValues; ++i)
        setDisplayedParameterValue (i, getParameter (i));
}

Ostrak::ModulationTarget* VtoPlugin::getModulationProcessor (int index)
{
    return index >= 0 && (size_t) index < processor.values.size() ? &processor : nullptr;
}

void VtoPlugin::redrawCurve()
{
    if (auto* curves = dynamic_cast<Ostrak::ISampleDataProviderInterface*> (this))
        ++curves->changeCounter;
}

// Bypass

void VtoPlugin::followBypass (bool atOnce)
{
    if ((! bypassed.isAsWanted() || atOnce) && bypassed.follow (getFrame(), atOnce ? 0 : getBypassFade()))
        bypassChanged (bypassed.isComplete());
}

void VtoPlugin::bypassChanged (bool complete)
{
    forEachActiveVoice ([=] (VtoVoice& voice) { voice.bypassChanged (complete); });
}

// The control tick

void VtoPlugin::processControlTick()
{
    followBypass();

    if (tempoSyncOn && isTempoValid())
        forEachActiveVoice ([bpm = getTempo()] (VtoVoice& voice) { voice.tempoChanged (bpm); });

    dispatchParameterChanges();

    if (! bypassed.isComplete())
        tickVoices();

    processor.applyModulation();
    followBypass();

    if (feedbackPlugin != nullptr)
        feedbackPlugin->processControlTick();
}

void VtoPlugin::dispatchParameterChanges()
{
    int firstIndex = 0;
    bool isNews = false;

    for (auto& word : changedParameters)
    {
        for (uint64_t bits = word != 0 ? word.exchange (0) : 0; bits != 0; bits &= bits - 1)
        {
            int const index = firstIndex + __builtin_ctzll (bits);
            parameterChanged (index, getParameter (index));
            isNews = true;
        }
        firstIndex += 64;
    }

    if (isNews)
        parametersTaken();
}

int VtoPlugin::ticksIn (float seconds)
{
    constexpr float mostTicks = 1 << 30;

    float const ticks = seconds * getInverseControlRate() * getSampleRate();
    return ticks > 0 ? (int) std::min (ticks, mostTicks) : 0;
}

float VtoPlugin::cyclesPerTick (float hz) { return hz * (float) getControlRate() * getInverseSampleRate(); }

// Laws

NoteCounts const& VtoPlugin::getNoteCounts() const { return layer != nullptr ? layer->notes : instrument->notes; }

TempoSyncDivisionsManager const& VtoPlugin::getTempoDivisions() const
{
    return ownTempoDivisions != nullptr ? *ownTempoDivisions : project().tempoDivisions;
}

TempoSyncDivisionsManager*
VtoPlugin::useOwnTempoDivisions (std::function<void (TempoSyncDivisionsManager&)> const& edit)
{
    if (ownTempoDivisions == nullptr)
    {
        auto divisions = std::make_unique<TempoSyncDivisionsManager> (project().tempoDivisions);

        if (edit)
            edit (*divisions);

        RenderHold const hold (instrument);
        ownTempoDivisions = std::move (divisions);
    }
    return ownTempoDivisions.get();
}

float VtoPlugin::getTempoSyncedHz (float v) { return getTempoDivisions().getRateHz (project(), getTempo(), v); }

float VtoPlugin::getTempoSyncedSeconds (float v)
{
    return getTempoDivisions().getDurationSeconds (project(), getInverseTempo(), v);
}

float VtoPlugin::getTempoSyncedBeats (float v) { return getTempoDivisions().select (project(), v).beats; }
std::string VtoPlugin::getTempoDivisionText (float v) { return getTempoDivisions().getLabel (project(), v); }

float VtoPlugin::tempoDivisionTextToValue (std::string const& text)
{
    return getTempoDivisions().getValueForLabel (project(), text);
}

void VtoPlugin::computePanGains (float& left, float& right, float pan) const
{
    left = sineOfQuarters<1> (1 - pan) * project().panCenterGainCompensation;
    right = sineOfQuarters<1> (pan) * project().panCenterGainCompensation;
}

void VtoPlugin::computeLinearPanGains (float& left, float& right, float pan) const
{
    left = (1 - pan) * project().linearPanCenterGainCompensation;
    right = pan * project().linearPanCenterGainCompensation;
}

std::string VtoPlugin::getNoteName (uint8_t key) const
{
    static constexpr char const* names[] { "C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B" };
    return names[key % 12] + std::to_string (key / 12 + (int64_t) project().description.getMidiNoteDisplayOffset());
}

} // namespace Vto
