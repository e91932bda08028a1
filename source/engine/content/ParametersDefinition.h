// The parameters that the host sees, and where each of them leads. Plain data, read once from "parameters.json", whose
// short words stand beside their fields.

#pragma once

#include "engine/framework/Descriptions.h"

#include <string>
#include <vector>

namespace Vto
{
/** Host values from x1 to x2 become values from low to high of a plug-in's parameter, or of a field of its link. */
struct ParameterMapping
{
    std::string target; // "t": a uid, or a list of them
    int parameter = 0;  // "p"
    int link = -1;      // "ml": of the target, which is then a modulator
    float low = 0;      // "l"
    float high = 1;     // "h"
    float x1 = 0, x2 = 1;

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
    std::string name;                         // "n"
    bool automatable = false;                 // "cba"; true unless the file says otherwise
    int page = -1;                            // "pg": in the file's own "pg", which lists their names
    int steps = -1;                           // "st"; -1: as its target has
    std::vector<ParameterMapping> mappings;   // "m"
    std::vector<int> macroTargets;            // "M": set to the same value; the file names their "id"
    std::vector<int> reapplied;               // "pa": set again to their own values
    std::vector<ParameterRelation> relations; // "pr", beside the list
    bool onOff = false;                       // "fl": 1
    bool trigger = false;                     // "tr": on/off that falls back
    bool hidden = false;
    char submenuDelimiter = 0;
    float defaultValue = -1;               // "d"; below 0: its target's
    std::string unit;                      // "u"
    std::string displayPlugin;             // "du": whose texts and steps it shows in place of its target's
    int displayParameter = 0;              // "dp": of that plug-in
    std::vector<std::string> displayTexts; // "cd", or "sd0" and "sd1": for evenly spaced values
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
