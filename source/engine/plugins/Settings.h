// What a type saves beside its parameters: a table of keys and members that writes, reads and resets itself.
#pragma once

#include "engine/framework/Json.h"
#include "engine/framework/Serializable.h"

#include <optional>
#include <variant>
#include <vector>

namespace Vto
{

class Settings : public Ostrak::Serializable
{
public:
    using Serializable::getState;
    using Serializable::setState;

    void getState (picojson::value& out) override;

    /** Every member gets the value under its key, or its default when that is absent or of another kind. */
    bool setState (picojson::value const& in) override;

    /** What a program without any settings gives. */
    virtual void reset();

    Settings* extension = nullptr; // further settings in the same JSON object
    bool clearOnTransportStart = false, clearOnTransportStop = false;

protected:
    Settings() = default;
    Settings (Settings const&) = delete; // the rows point into the object

    struct Row
    {
        std::string key;
        std::variant<bool*, int64_t*, float*, std::string*> member;
        std::variant<bool, int64_t, float, std::string> initial;

        // Patches from before a setting existed must sound as they did, which need not be as its default sounds.
        std::optional<double> whenAbsent, afterReset;
    };

    /** The member's present value becomes its default. */
    template <class T>
    Row& add (std::string const& key, T& member)
    {
        rows.push_back ({ key, &member, member, {}, {} });
        return rows.back();
    }

    /** Adds the rows for the two flags above. */
    void addTransportClearing();

    /** The place for old keys, limits, and values that depend on absent keys. Always gets an object. */
    virtual void afterReading (picojson::value const&) {}

private:
    static void restore (Row const& row, std::optional<double> insteadOfInitial);

    std::vector<Row> rows;
};

} // namespace Vto
