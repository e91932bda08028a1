// What the engine shows besides its parameters: meters, modulated values, modulator outputs and curves.

#pragma once

#include "engine/shell/EngineVst.h"

#include <set>

namespace Vto
{
/** UI thread only. An entry keeps its place for good: it is emptied when its plug-in goes, and filled again by the
    next state that brings one of that name. A change is marked with a stamp, so readers need not compare values. */
class DisplayValues : public picoevents::ScopedCallbacksHolder
{
public:
    enum class Kind
    {
        meter,
        modulatedValue,
        modulatorOutput,
        curve
    };

    struct Entry
    {
        Kind kind {};
        std::string name;
        int channel = 0; // or the parameter, or the output
        VtoPlugin* plugin = nullptr;
        int stamp = 0;
        bool changed = false;
    };

    struct Value : Entry
    {
        std::function<float()> read;             // empty while its plug-in is gone
        std::function<std::string (float)> text; // meters only
        float value = 0;
    };

    struct Curve : Entry
    {
        Ostrak::ISampleDataProviderInterface* source = nullptr;
        std::unique_ptr<Ostrak::SampleProvider> points;
    };

    static constexpr int numCurvePoints = 512;

    explicit DisplayValues (EngineVst& engine);

    void update();
    std::vector<float> const& sample (Curve const& curve); // until the next call; flat while its plug-in is gone

    std::vector<Value> values;
    std::vector<Curve> curves;
    int stamp = 0;

private:
    void build();
    void forget (VtoPlugin const* plugin);
    void addMeter (Ostrak::VuMeterDescription const& description);
    void addModulatedValue (picojson::value const& description);
    void addModulatorOutput (picojson::value const& description);
    void addCurve (picojson::value const& description);
    template <class T>
    T* findPanel (picojson::value const& description);
    void reportMissing();

    EngineVst& engine;
    std::vector<float> points;
    std::set<std::pair<std::string, std::string>> missing, reported; // title and uid; each is told once
};
} // namespace Vto
