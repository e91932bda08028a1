// What a type that plays files says of those that a patch names.
#pragma once

#include <string>

namespace Vto
{

class PlaysFiles
{
public:
    virtual ~PlaysFiles() = default;

    /** Why the file would not be heard, for whoever wrote the patch; empty when it would. UI thread. */
    virtual std::string findFileProblem (std::string const& path) = 0;
};

} // namespace Vto
