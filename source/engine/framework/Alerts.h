// Messages for the user. They never block.

#pragma once

#include <functional>
#include <string>

namespace Ostrak
{
bool showAlert (std::string const& title, std::string const& message, int level = 0, bool withCancel = false);
bool showAlertText (char const* title, char const* message, int level = 0, bool withCancel = false);
using AlertHandler =
    std::function<bool (std::string const& title, std::string const& message, int level, bool withCancel)>;
void setAlertHandler (AlertHandler handler); // empty restores the default
} // namespace Ostrak
