#pragma once

#include "synthfx/core/Module.h"

#include <memory>

namespace Belvik::Qz4M
{
struct CatalogueEntry
{
    const char* name; ///< of the class
    std::unique_ptr<qvDSP> (*create) (qvDSP_Parent* owner, HostContext* context);
};

/** Every module of the library. */
const std::vector<CatalogueEntry>& getCatalogue();

/** Null for an unknown name. Owner and context may be null. */
std::unique_ptr<qvDSP> createModule (std::string_view name, qvDSP_Parent* owner, HostContext* context);
} // namespace Belvik::Qz4M
