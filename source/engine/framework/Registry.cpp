#include "engine/framework/Registry.h"

#include <fmt/chrono.h>

#include <algorithm>
#include <ctime>

namespace Ostrak
{
std::string generateUniqueName()
{
    static std::mutex mutex;
    static std::time_t last = 0;

    std::lock_guard const guard (mutex);
    last = std::max (std::time (nullptr), last + 1);
    return fmt::format ("{:%Y%m%d%H%M%S}", fmt::localtime (last));
}
} // namespace Ostrak
