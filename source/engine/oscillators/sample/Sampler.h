// The sampler: an oscillator that plays mapped samples, from memory or streamed from the content.
#pragma once

#include "engine/oscillators/sample/MultiSample.h"
#include "engine/plugins/Oscillator.h"

namespace Vto::Sampler
{
class Engine : public VtoOsc, public Ostrak::ISampleDataProviderInterface, public PlaysFiles
{
public:
    Engine (VtoInstrument* instrument, std::string const& name, VtoPluginInfo const& info);
    ~Engine() override;

    /** A map or a single sample; notes that sound end on the old one. An empty path unloads. A file that cannot be
        read changes nothing but the path that is saved. */
    void loadSample (std::string const& path);

    /** The one in use, and the older ones that are not deleted yet. */
    size_t getNumMaps();
    bool providesSampleData() const { return settings.providesSampleData; }

    void getProgramState (picojson::value& out, bool full) override;
    bool setProgramState (picojson::value const& in, bool full) override;
    void finishLoading (int pass) override;
    std::string findFileProblem (std::string const& path) override { return MultiSample::findProblem (*this, path); }
    void runDeferredTask() override;
    Ostrak::IVoiceManager* createVoiceManager() override;
    Ostrak::SampleProvider* getWaveformProvider (int index, int numPoints, int numCycles) override;
    std::string getWaveformName (int) override { return getProgramName(); }

private:
    class Voice;

    struct SamplerSettings : Settings
    {
        bool providesSampleData = true, equalPowerLoops = false;

        SamplerSettings()
        {
            add ("providesSampleData", providesSampleData);
            add ("equalPowerLoops", equalPowerLoops);
        }
    };

    SamplerSettings settings;
    std::recursive_mutex loading; // for the next four: hosts restore states on threads of their choice
    std::string samplePath;
    std::unique_ptr<MultiSample> currentMap;
    std::vector<std::unique_ptr<MultiSample>> retiredMaps;
    size_t numStreams = 0;           // reserved since the first map with a streamed zone
    Guarded<MultiSample*> published; // a voice counts its use before it lets go of this
};
} // namespace Vto::Sampler
