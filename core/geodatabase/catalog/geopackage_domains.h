#pragma once

#include "core/geodatabase/definitions/domain.h"
#include "core/sqlite_rs/handles/connection.h"

namespace Vorl_runtimecore::Geodatabase {

// The domain that a constraint of the GeoPackage schema extension stands for, with the type of the
// first column that it is for. Null if it lists neither values nor a range of them.
std::unique_ptr<Domain> read_package_domain(Sqlite_rs::Connection& sql,
                                            std::string_view constraint);

} // namespace Vorl_runtimecore::Geodatabase
