// Messages for the user. They never block.

#pragma once

#include <functional>
#include <string>

namespace Ostrak
{
/** From any thread; level 1 is a warning. Without a message loop or a display nothing is shown. */
bool showAlert (std::string const& title, std::string const& message, int level = 0, bool withCancel = false);
bool showAlertText (char const* title, char const* message, int level = 0, bool withCancel = false);

using AlertHandler =
    std::function<bool (std::string const& title, std::string const& message, int level, bool withCancel)>;
void setAlertHandler (AlertHandler handler); // empty restores the default
} // namespace Ostrak
