#include "wrapper/VortoPlugin.h"

#include "wrapper/Complaint.h"
#include "wrapper/EngineAccess.h"

#include <climits>
#include <thread>

namespace
{
constexpr int defaultIdlePeriodMs = 50;
constexpr float defaultTempo = 120.0f;
constexpr int deepestNesting = 1000;

// Raises a count while it lives.
struct ScopedCount
{
    explicit ScopedCount (std::atomic<int>& toRaise) : count (toRaise) { ++count; }
    ~ScopedCount() { --count; }

    std::atomic<int>& count;
};

float FiniteOrZero (double value)
{
    return std::abs (value) <= std::numeric_limits<float>::max() ? static_cast<float> (value) : 0.0f;
}

// Follows the brackets of a JSON text to where the first one closes. All else is the engine's to judge.
juce::Result CheckBrackets (std::string_view json)
{
    int depth = 0;
    bool inString = false;

    for (size_t i = 0; i < json.size(); ++i)
    {
        const auto character = json[i];

        if (character == '"')
            inString = ! inString;
        else if (inString)
            i += character == '\\' ? 1 : 0;
        else if ((character == '{' || character == '[') && ++depth > deepestNesting)
            return juce::Result::fail ("its patch is nested without end");
        else if ((character == '}' || character == ']') && --depth == 0)
            return juce::Result::ok();
    }

    return juce::Result::fail ("its patch is cut short");
}
} // namespace

VortoPlugin::VortoPlugin (const juce::PluginDescription& product, const juce::String& acceptedSku)
    : AudioPluginInstanceWithPresets (product, BusesProperties()
                                                   .withInput ("Input", juce::AudioChannelSet::stereo())
                                                   .withOutput ("Output", juce::AudioChannelSet::stereo()))
{
    renderer.Prepare (preparedRate, preparedBlockSize);
    LoadContent (acceptedSku);

    if (engine == nullptr)
        return;

    ReadEngineTraits();
    const auto rate = engine->getUiRefreshRateHz();
    startTimer (rate > 0 ? std::max (1, 1000 / rate) : defaultIdlePeriodMs);
}

VortoPlugin::~VortoPlugin()
{
    stopTimer();
    engineParameters.clear();
    engine.reset();
}

void VortoPlugin::LoadContent (const juce::String& acceptedSku)
{
    const auto product = getPluginDescription();
    const auto folder = locations.GetContent (product);

    if (! folder.isDirectory())
    {
        const auto expected = Paths::System::Resources().getChildFile (product.descriptiveName + "/Content");
        return Complain ("Audio passes unchanged, since the content is missing: there is no "
                         + expected.getChildFile (Product::contentArchive).getFullPathName().quoted());
    }

    const auto archive = folder.getChildFile (Product::contentArchive);
    const auto sku = acceptedSku.isNotEmpty() && archive.existsAsFile() ? ReadContentSku (archive) : juce::String();
    const auto code = ReadContentProductCode (archive);
    silenced = sku.isNotEmpty() && sku != acceptedSku;
    foreignContent = silenced || (code.isNotEmpty() && code != Product::pluginCodeText);

    if (silenced)
        Complain (archive.getFullPathName().quoted() + " belongs to another product: its SKU is " + sku.quoted()
                  + ", not " + acceptedSku.quoted());
    else if (foreignContent)
        Complain ("Audio passes unchanged, since " + archive.getFullPathName().quoted()
                  + " belongs to another product: " + code.quoted());
    else
        engine = CreateEngine (*this, folder, Product::contentArchive);
}

// Hosts ask for these on any thread.
void VortoPlugin::ReadEngineTraits()
{
    tailSeconds = engine->getTailSeconds();
    receivesMidi = engine->receivesMidi();
    sendsMidi = engine->sendsMidi();
}

void VortoPlugin::CreateHostParameters()
{
    for (int index = engineParameters.size(); engine != nullptr && index < engine->getNumParameters(); ++index)
    {
        auto parameter = std::make_unique<EngineParameter> (*engine, stateMutex, index);
        engineParameters.add (parameter.get());
        addHostedParameter (std::move (parameter));
    }
}

bool VortoPlugin::isBusesLayoutSupported (const BusesLayout& layout) const
{
    const auto mono = juce::AudioChannelSet::mono(), stereo = juce::AudioChannelSet::stereo();
    const auto in = layout.getMainInputChannelSet(), out = layout.getMainOutputChannelSet();
    return (in == mono && out == mono) || ((in == mono || in == stereo) && out == stereo);
}

void VortoPlugin::prepareToPlay (double sampleRate, int maximumBlockSize)
{
    const std::lock_guard lock (stateMutex);

    // A host that does not know them yet says 0.
    const auto rate = sampleRate >= 1.0 && sampleRate <= INT_MAX ? sampleRate : preparedRate.load();
    preparedRate = static_cast<int> (rate);
    preparedBlockSize = maximumBlockSize > 0 ? maximumBlockSize : preparedBlockSize.load();
    renderer.Prepare (preparedRate, preparedBlockSize);

    if (engine == nullptr)
        return;

    engine->idle(); // the engine takes this thread for its UI thread, and leaves nothing for later
    engine->prepare (rate, preparedBlockSize);
    ReadEngineTraits();
}

void VortoPlugin::Process (juce::AudioBuffer<float>& audio, juce::MidiBuffer& midi, bool bypassed)
{
    if (audio.getNumSamples() == 0 || audio.getNumChannels() == 0)
        return;

    const auto monoInput = getTotalNumInputChannels() == 1;

    if (engine != nullptr)
    {
        const auto* hostPlayHead = getPlayHead();
        const auto told = hostPlayHead != nullptr ? hostPlayHead->getPosition() : juce::nullopt;
        const auto position = told.orFallback (juce::AudioPlayHead::PositionInfo());
        transport.Take (position);

        if (transport.playing && transport.hasPosition)
        {
            const double rate = preparedRate;
            const auto frame = static_cast<double> (position.getTimeInSamples().orFallback (0));
            songClock.Follow ({ frame / rate, audio.getNumSamples() / rate, isNonRealtime() },
                              juce::Time::getMillisecondCounterHiRes() / 1000);
        }

        engine->setOffline (isNonRealtime());
        renderer.Render (*engine, audio, midi, monoInput, bypassed);

        for (auto* parameter : engineParameters)
            parameter->EndAutomation();
    }
    else if (silenced && ! bypassed)
    {
        audio.clear();
        midi.clear();
    }
    else if (monoInput && audio.getNumChannels() > 1)
    {
        audio.copyFrom (1, 0, audio, 0, 0, audio.getNumSamples());
    }
}

void VortoPlugin::Transport::Take (const juce::AudioPlayHead::PositionInfo& host)
{
    const juce::AudioPlayHead::TimeSignature commonTime;
    auto signature = host.getTimeSignature().orFallback (commonTime);

    if (signature.numerator <= 0 || signature.denominator <= 0)
        signature = commonTime;

    const auto hostTempo = FiniteOrZero (host.getBpm().orFallback (0.0));

    // Each is read for itself, so none has to wait until the ones before it are seen.
    const auto set = [] (auto& value, auto now) { value.store (now, std::memory_order_relaxed); };
    set (numerator, signature.numerator);
    set (denominator, signature.denominator);
    set (playing, host.getIsPlaying());
    set (tempo, hostTempo > 0.0f ? hostTempo : defaultTempo);
    set (timeInSamples, static_cast<float> (host.getTimeInSamples().orFallback (0)));
    set (hasPosition, host.getPpqPosition().hasValue());
    set (position, FiniteOrZero (host.getPpqPosition().orFallback (0.0)));
    set (barStart, FiniteOrZero (host.getPpqPositionOfLastBarStart().orFallback (0.0)));
}

void VortoPlugin::getTimeSignature (int& numerator, int& denominator) const
{
    numerator = transport.numerator;
    denominator = transport.denominator;
}

void VortoPlugin::parameterAutomated (int index, float value)
{
    if (auto* parameter = engineParameters[index])
        parameter->AnnounceFromEngine (value);
}

void VortoPlugin::timerCallback()
{
    {
        const std::lock_guard lock (stateMutex);
        engine->idle();
    }

    for (auto* parameter : engineParameters)
        parameter->AnnounceWaiting();

    // What a program of the host's has changed is announced by the late update, not before.
    if (! WillUpdateHostDisplay() && displayIsStale.exchange (false))
    {
        AnnounceParameterValues();
        const auto details = ChangeDetails().withParameterInfoChanged (true).withProgramChanged (true);
        updateHostDisplay (details);
    }
}

void VortoPlugin::AnnounceParameterValues()
{
    const ScopedCount notAnEdit (announcing);

    for (auto* parameter : engineParameters)
        parameter->Refresh();
}

void VortoPlugin::TakeParameterValuesAsAnnounced()
{
    for (auto* parameter : engineParameters)
        parameter->TakeAsAnnounced();
}

juce::MemoryBlock VortoPlugin::SaveChunk()
{
    if (engine == nullptr)
        return chunkWithoutEngine;

    void* data = nullptr;
    const auto size = engine->getChunk (&data);
    return data != nullptr && size > 0 ? juce::MemoryBlock (data, static_cast<size_t> (size)) : juce::MemoryBlock();
}

// Asked ahead, since only the caller knows which file a chunk came from. One that is not plain JSON may be compressed.
juce::Result VortoPlugin::CheckChunk (std::string_view chunk) const
{
    const auto isJson = ! chunk.empty() && (chunk.front() == '{' || chunk.front() == '[');
    const auto brackets = isJson ? CheckBrackets (chunk) : juce::Result::ok();

    if (brackets.failed() || engine == nullptr)
        return brackets;

    const auto problem = engine->checkChunk (chunk.data(), static_cast<int> (chunk.size()));
    return problem.empty() ? juce::Result::ok() : juce::Result::fail (FromEngineText (problem));
}

void VortoPlugin::RestoreChunk (const void* data, size_t size)
{
    if (engine == nullptr)
        return chunkWithoutEngine.replaceAll (data, size);

    const ScopedCount notAnEdit (announcing);

    // The engine believes its UI thread to know when plug-ins come and go. From here on that is this thread, so the one
    // before must not be caught in the middle of a write.
    engine->idle();

    while (EngineParameter::numWritesUnderWay > 0)
        std::this_thread::yield();

    // It parks a state that comes before it knows the thread, but the host reads the values next.
    engine->setChunk (data, static_cast<int> (size));
    engine->idle();
}

bool VortoPlugin::IsDisplayValue (int index) const
{
    return engine != nullptr && juce::isPositiveAndBelow (index, engine->getNumDisplayValues());
}

std::optional<int> VortoPlugin::FindCurve (int index) const
{
    if (engine == nullptr || index < 0)
        return {};

    const auto curve = index - engine->getNumDisplayValues();
    return juce::isPositiveAndBelow (curve, engine->getNumCurves()) ? std::optional (curve) : std::nullopt;
}

int VortoPlugin::GetNumInformation()
{
    const std::lock_guard lock (stateMutex);
    return engine != nullptr ? engine->getNumDisplayValues() + engine->getNumCurves() : 0;
}

juce::String VortoPlugin::GetInformationName (int index)
{
    const std::lock_guard lock (stateMutex);

    if (const auto curve = FindCurve (index))
        return FromEngineText (engine->getCurveName (*curve));

    return IsDisplayValue (index) ? FromEngineText (engine->getDisplayValueName (index)) : juce::String();
}

float VortoPlugin::GetInformationValue (int index)
{
    const std::lock_guard lock (stateMutex);
    return IsDisplayValue (index) ? engine->getDisplayValue (index) : 0.0f;
}

juce::String VortoPlugin::GetInformationText (int index)
{
    const std::lock_guard lock (stateMutex);
    return IsDisplayValue (index) ? FromEngineText (engine->getDisplayValueText (index)) : juce::String();
}

VortoPlugin::PlotData VortoPlugin::GetInformationPlotData (int index)
{
    const std::lock_guard lock (stateMutex);
    const auto curve = FindCurve (index);

    if (! curve)
        return {};

    const auto& points = engine->getCurveData (*curve);
    return { points.data(), points.size() };
}

int VortoPlugin::GetChangeCounter()
{
    const std::lock_guard lock (stateMutex);
    return engine != nullptr ? engine->getDisplayUpdateStamp() : 0;
}

bool VortoPlugin::HasInformationChangedSince (int index, int counter)
{
    const std::lock_guard lock (stateMutex);
    return juce::isPositiveAndBelow (index, GetNumInformation()) && engine->getDisplayValueStamp (index) > counter;
}

juce::String VortoPlugin::GetParameterGroupName (int index)
{
    return engine != nullptr ? FromEngineText (engine->getPageName (engine->getParameterPage (index))) : juce::String();
}

int VortoPlugin::GetParameterSubMenuSeparator (int index)
{
    return engine != nullptr ? static_cast<unsigned char> (engine->getSubmenuDelimiter (index)) : 0;
}

juce::String VortoPlugin::GetParameterTextForValue (int index, float value)
{
    const auto* parameter = engineParameters[index];
    return parameter != nullptr ? parameter->getText (value, INT_MAX) : juce::String();
}

float VortoPlugin::GetParameterValueForText (int index, const juce::String& text)
{
    const auto* parameter = engineParameters[index];
    return parameter != nullptr ? parameter->getValueForText (text) : 0.0f;
}

juce::StringArray VortoPlugin::GetParameterHierarchicalTextForValue (int index, float value)
{
    if (engineParameters[index] == nullptr)
        return {};

    const auto text = GetParameterTextForValue (index, value);
    const auto separator = static_cast<juce::juce_wchar> (GetParameterSubMenuSeparator (index));
    const auto split = separator != 0 ? text.indexOfChar (separator) : -1;
    return split < 0 ? juce::StringArray (text)
                     : juce::StringArray (text.substring (0, split), text.substring (split + 1));
}

bool VortoPlugin::ShouldParameterBeHidden (int index) { return engine != nullptr && engine->isParameterHidden (index); }
