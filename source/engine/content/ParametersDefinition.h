// The parameters that the host sees, and where each of them leads. Plain data, read once.

#pragma once

#include "engine/framework/Descriptions.h"

#include <string>
#include <vector>

namespace Vto
{
/** Host values from x1 to x2 become values from low to high of a plug-in's parameter, or of a field of its link. */
struct ParameterMapping
{
    std::string target;
    int parameter = 0, link = -1; // link: of the target, which is then a modulator
    float low = 0, high = 1, x1 = 0, x2 = 1;
    float forward (float v) const;
    float backward (float target) const;
};

/** What follows for another parameter, some control ticks after this one was set or its edit has ended. */
struct ParameterRelation
{
    // Actions towards the host
    enum
    {
        none,
        tellValue,
        tellValueAndUpdate,
        touch,
        update,
        kindMask = 0xff,
        refreshFirst = 0x100
    };

    int destination = 0, action = 0, delay = 0;
    bool endEdit = false;
};

struct DefinedParameter
{
    std::string name;
    bool automatable = false;
    int page = -1, steps = -1; // -1: no page; the steps of the target
    std::vector<ParameterMapping> mappings;
    std::vector<int> macroTargets, reapplied; // set to the same value; set again to their own
    std::vector<ParameterRelation> relations;
    bool hidden = false, onOff = false, trigger = false;
    char submenuDelimiter = 0;
    float defaultValue = -1; // below 0: the target's
    std::string displayPlugin, unit;
    int displayParameter = 0;
    std::vector<std::string> displayTexts; // for evenly spaced values
};

class ParametersDefinition : public Ostrak::ParametersDescription
{
public:
    bool load (std::string const& contentPath); // "parameters.json"; alerts what is wrong
    bool read (std::string const& json);
    DefinedParameter const& operator[] (int index) const; // a record of defaults outside the table
    std::string getPageName (int page) const;
    int getNumParameters() const override { return (int) parameters.size(); }
    std::string getParameterName (int index) const override { return (*this)[index].name; }
    bool isAutomatable (int index) const override { return (*this)[index].automatable; }

    picojson::array modulatorSources; // of the patch that these parameters drive; more stand in the description

private:
    std::vector<DefinedParameter> parameters;
    std::vector<std::string> pages;
    DefinedParameter outside;
};
} // namespace Vto
