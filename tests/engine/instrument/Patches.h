#pragma once

#include "tools/support/InstrumentRig.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

// Texts of the plug-in states that the tests' patches are made of. `more` is further members, each after a comma.

inline std::string stateOf (std::string const& type, std::string const& uid, std::string const& more = {})
{
    return fmt::format (R"({{"path":"{}","uid":"{}"{}}})", type, uid, more);
}

/** Multiplies by a factor of at most 1. */
inline std::string gain (std::string const& uid, float factor, std::string const& more = {})
{
    return stateOf ("@Gain", uid, fmt::format (R"(,"parameters":[1,0,0,1,0,{}]{})", factor / 2, more));
}

constexpr int gainParameter = 5;

/** An LFO without a range: it scales what it is linked to by this value. */
inline std::string constant (std::string const& uid, float value, std::string const& links,
                             std::string const& more = {})
{
    return stateOf ("lLFO", uid,
                    fmt::format (R"(,"parameters":[1,0,0,1,0,0,0,0,{0},{0}],"links":[{1}]{2})", value, links, more));
}

inline std::string linkTo (std::string const& uid, int parameter)
{
    return fmt::format (R"({{"uid":"{}","p":{}}})", uid, parameter);
}

inline std::string const perVoice = R"(,"processingLevel":0)";

inline std::string group (std::string const& uid, std::string const& effects, std::string const& modulators = {},
                          std::string const& more = {})
{
    return stateOf ("@ParallelChain", uid, fmt::format (R"(,"fxs":[{}],"mods":[{}]{})", effects, modulators, more));
}

/** A layer with one sine, whose uid is the layer's with "Osc" appended. */
inline std::string sineLayer (std::string const& uid, std::string const& settings = {}, std::string const& more = {})
{
    return stateOf (
        "@VtoLayer", uid,
        fmt::format (R"(,"pluginSettings":{{{}}},"oscs":[{}]{})", settings, stateOf ("@4SINE", uid + "Osc"), more));
}

inline std::string const effectProduct = R"({"isSynth":false})";
