#pragma once

// Page files for tests, put together from their smallest valid parts.

#include "tools/support/ScratchFolder.h"
#include "ui/pages/PageLoader.h"

#include <nlohmann/json.hpp>

namespace PageJson
{
using Json = nlohmann::json;
using Entries = std::vector<std::pair<std::string, Json>>;

inline Json Map (const Entries& entries)
{
    auto list = Json::array();
    for (const auto& [key, value] : entries)
        list.push_back ({ { "key", key }, { "value", value } });
    return list;
}

inline Json Remapping (const Entries& entries) { return { { "version", 1 }, { "map", Map (entries) } }; }

/** A custom component, unless the type is a built-in one and the data is that type's. */
inline Json Child (const std::string& name, const std::string& type, const char* bounds, const Entries& remapping = {},
                   const Json& data = { { "version", 1 }, { "handleName", "Data" } })
{
    return { { "version", 2 },
             { "componentData", { { "version", 1 }, { "name", name }, { "type", type }, { "data", data } } },
             { "handle remapping", Remapping (remapping) },
             { "bounds",
               { { "version", 1 },
                 { "acceptsHWFocus", "Yes" },
                 { "showWhenDataModelInvalid", "Show" },
                 { "whenVisible", "Always" },
                 { "boundsType", "Absolute" },
                 { "bounds", bounds } } } };
}

/** White while it is focussed. */
inline Json Definition (const std::vector<Json>& children = {}, const char* colour = "ff000000", Json repeats = 1)
{
    const auto background = [] (const char* c) -> Json {
        return { { "version", 1 }, { "colour", c }, { "image", "" } };
    };
    return { { "version", 4 },
             { "actions", Json::array() },
             { "backgroundData",
               { { "version", 1 }, { "focussed", background ("ffffffff") }, { "unfocussed", background (colour) } } },
             { "ignoreMousePresses", false },
             { "disableCoarseDataWheel", false },
             { "repeats", repeats },
             { "componentsData", children } };
}

/** A red custom component that runs a handler on its element "Data" when it is pressed. */
inline Json Pressable (const char* handler = "Toggle Switch", const char* additionalData = "")
{
    auto definition = Definition ({}, "ffff0000");
    definition["actions"].push_back ({ { "version", 1 },
                                       { "onAction", "Mouse Down" },
                                       { "handler", handler },
                                       { "handleName", "Data" },
                                       { "additionalData", additionalData } });
    return definition;
}

inline Json Block (const Entries& definitions, const std::vector<std::string>& imports = {})
{
    return { { "version", 2 }, { "importFiles", imports }, { "localComponentDefinitions", Map (definitions) } };
}

inline Json Tab (const char* size = "0 0 400 200", int index = 0)
{
    return { { "version", 3 },
             { "tabName", "Tab" },
             { "fnKeyIndex", index },
             { "fnKeySubIndex", 0 },
             { "scale", 1 },
             { "morrelBoundsData", Json::array() },
             { "componentName", "Main" },
             { "initialSize", size } };
}

/** Its tabs show the definition "Main". */
inline Json Page (const Json& block, const std::vector<Json>& tabs = std::vector<Json> (1, Tab()))
{
    return { { "pageData",
               { { "version", 1 },
                 { "componentDefinitions", block },
                 { "info", { { "version", 1 }, { "type", "CompleteDescription" } } },
                 { "tabs", tabs } } } };
}
} // namespace PageJson

/** A product's content, with what the loader had to say about it. */
struct TestContent : private juce::Logger
{
    TestContent() { setCurrentLogger (this); }
    ~TestContent() override { setCurrentLogger (nullptr); }

    juce::File Write (const std::string& path, const std::string& text) const
    {
        return juce::String (folder.Write ("Content/Skins/" + path, text));
    }

    PageDescription LoadText (const std::string& text, const std::string& name = "page.json") const
    {
        return PageDataHolder::LoadPageDescription (Write (name, text), 1);
    }

    PageDescription Load (const nlohmann::json& page) const { return LoadText (page.dump()); }

    ScratchFolder folder;
    juce::StringArray complaints;

private:
    void logMessage (const juce::String& message) override { complaints.add (message); }
};
