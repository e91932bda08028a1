// Plug-ins of one kind, in the user's order: the rendering thread walks them while the UI thread edits the list.
#pragma once

#include "engine/plugins/Copies.h"
#include "engine/plugins/Effect.h"
#include "engine/plugins/PluginFactory.h"

#include <optional>

namespace Vto
{

/** Calls back with the state of each member that a rack's saved array stands for: an element with "numClone" is
    followed by that many copies, whose names end in "[2]", "[3]" and so on. */
void forEachMemberState (picojson::array const& elements, std::function<void (picojson::value const&)> const& call);

/** Never edit a rack inside a walk of the same rack: the edit would wait for itself. */
template <class Kind>
class Rack
{
public:
    using List = std::vector<Kind*>;

    explicit Rack (VtoInstrument* instrument) : instrument (instrument) { list.publish (std::make_unique<List>()); }
    virtual ~Rack() = default;

    /** One walk; the list stays as it is meanwhile. */
    class Members
    {
    public:
        // Most racks are empty, and are walked several times a tick. Those need not count their readers.
        explicit Members (Rack const& rack)
        {
            if (rack.hasMembers)
                list.emplace (rack.list);
        }

        Kind* const* begin() const { return list ? (*list)->data() : nullptr; }
        Kind* const* end() const { return begin() + size(); }
        size_t size() const { return list ? (*list)->size() : 0; }

    private:
        std::optional<typename Guarded<List>::Reader> list;
    };

    /** Any thread: for (auto* effect : rack.members()) */
    Members members() const { return Members (*this); }

    /** Started and at its default level, but not in the rack; null for an unknown type. */
    Kind* createPlugin (std::string const& type, std::string const& uid);

    /** Takes the place of a member with that uid, which is destroyed; else comes last. */
    Kind* addPlugin (std::string const& type, std::string const& uid);
    Kind* addPluginToFront (std::string const& type, std::string const& uid);
    void addPlugin (Kind* plugin);

    /** Hands the member to the caller, alive; null when there is none. */
    Kind* detachPlugin (std::string const& uid);

    void modifyPlugins (std::function<void (List&)> const& edit);

    /** Destroys the members, which the destructor doesn't. */
    void clear();

    void getState (picojson::value& out) const;

    /** False, changing nothing, for what is no list. Members that can't be made or refuse their state are left out. */
    bool setState (picojson::value const& in);

protected:
    /** One member is about to go while the others play on. */
    virtual void memberLeaves (Kind& /*member*/) {}

    VtoInstrument* const instrument;

private:
    // Effects are saved as { "a": [...] }, the other kinds as the bare array.
    static constexpr bool savesAsObject = std::is_same_v<Kind, VtoEffect>;

    Kind* findMember (std::string const& uid) const;
    Kind* createNamedPlugin (std::string const& type, std::string const& uid);
    void addFromState (picojson::value const& state);

    Guarded<List> list;
    std::atomic<bool> hasMembers { false };
};

template <class Kind>
Kind* Rack<Kind>::createPlugin (std::string const& type, std::string const& uid)
{
    auto* plugin = PluginFactory::create<Kind> (type, instrument, uid);

    if (plugin != nullptr)
    {
        plugin->start();
        plugin->setProcessingLevel (plugin->getDefaultProcessingLevel());
    }
    return plugin;
}

template <class Kind>
Kind* Rack<Kind>::addPlugin (std::string const& type, std::string const& uid)
{
    std::string const wantedUid = uid; // which may be the old member's own string
    auto* old = findMember (wantedUid);

    if (old == nullptr)
    {
        auto* plugin = createNamedPlugin (type, wantedUid);
        if (plugin != nullptr)
            addPlugin (plugin);
        return plugin;
    }

    old->setUid (Ostrak::generateUniqueName());
    auto* plugin = createNamedPlugin (type, wantedUid);

    if (plugin == nullptr)
    {
        old->setUid (wantedUid);
        return nullptr;
    }

    RenderHold const hold (instrument);
    memberLeaves (*old);
    modifyPlugins ([&] (List& plugins) { std::replace (plugins.begin(), plugins.end(), old, plugin); });
    old->destroy();
    return plugin;
}

template <class Kind>
Kind* Rack<Kind>::addPluginToFront (std::string const& type, std::string const& uid)
{
    auto* plugin = createNamedPlugin (type, uid);

    if (plugin != nullptr)
        modifyPlugins ([&] (List& plugins) { plugins.insert (plugins.begin(), plugin); });

    return plugin;
}

template <class Kind>
void Rack<Kind>::addPlugin (Kind* plugin)
{
    modifyPlugins ([&] (List& plugins) { plugins.push_back (plugin); });
}

template <class Kind>
Kind* Rack<Kind>::detachPlugin (std::string const& uid)
{
    auto* plugin = findMember (uid);

    if (plugin == nullptr)
        return nullptr;

    memberLeaves (*plugin);
    modifyPlugins ([&] (List& plugins) { plugins.erase (std::find (plugins.begin(), plugins.end(), plugin)); });
    return plugin;
}

template <class Kind>
void Rack<Kind>::modifyPlugins (std::function<void (List&)> const& edit)
{
    auto edited = std::make_unique<List> (*list.read());
    edit (*edited);
    hasMembers = ! edited->empty();
    list.publish (std::move (edited));
}

template <class Kind>
void Rack<Kind>::clear()
{
    RenderHold const hold (instrument);
    List old;
    modifyPlugins ([&] (List& plugins) { old.swap (plugins); });

    for (auto* member : old)
        member->destroy();
}

template <class Kind>
void Rack<Kind>::getState (picojson::value& out) const
{
    picojson::array states;

    for (auto* member : members())
        static_cast<VtoPlugin*> (member)->getState (states.emplace_back (picojson::object()));

    out = picojson::value (std::move (states));

    if (savesAsObject)
        out = picojson::value (picojson::object { { "a", std::move (out) } });
}

template <class Kind>
bool Rack<Kind>::setState (picojson::value const& in)
{
    picojson::value const& elements = savesAsObject && in.is<picojson::object>() ? Ostrak::getMember (in, "a") : in;

    if (! elements.is<picojson::array>())
        return false;

    // The old members go first, so that new ones of the same name get that name.
    RenderHold const hold (instrument);
    clear();
    forEachMemberState (elements.get<picojson::array>(),
                        [this] (picojson::value const& state)
                        {
                            if (! state.contains ("clonedFrom_"))
                                return addFromState (state);

                            auto clone = state;
                            followTakenNames (clone, instrument->plugins);
                            addFromState (clone);
                        });
    return true;
}

template <class Kind>
Kind* Rack<Kind>::findMember (std::string const& uid) const
{
    for (auto* member : members())
        if (member->getUid() == uid)
            return member;

    return nullptr;
}

template <class Kind>
Kind* Rack<Kind>::createNamedPlugin (std::string const& type, std::string const& uid)
{
    auto* plugin = createPlugin (type, uid);

    if (plugin != nullptr)
        plugin->instanceName = plugin->getName();

    return plugin;
}

template <class Kind>
void Rack<Kind>::addFromState (picojson::value const& state)
{
    auto const type = Ostrak::getMemberOr<std::string> (state, "path", {}),
               uid = Ostrak::getMemberOr<std::string> (state, "uid", {});

    if (type.empty() && uid.empty())
        return;

    OwnedPlugin<Kind> plugin (createPlugin (type, uid));

    if (plugin != nullptr && static_cast<VtoPlugin&> (*plugin).setState (state))
        addPlugin (plugin.release());
}

} // namespace Vto
