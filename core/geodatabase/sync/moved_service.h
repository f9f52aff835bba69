#pragma once

#include "core/geodatabase/database/database.h"

namespace Vorl_runtimecore::Geodatabase {

// Whether two addresses name one service, however they are written. It may have moved to https.
bool is_same_address(std::string_view one, std::string_view other);

// How the service that has made a copy stands to that of a replica.
enum class Service_match {
    same,     // or it has taken the other's place at a new address: it has its name and some of its
              // rows, at least where there are edits to upload
    doubtful, // it has only the name, or only some rows
    other
};
Service_match match_services(Database& replica, Database& copy);

// How many rows of which table the copy lacks, of those that the replica has had from its service
// or has brought there.
std::map<std::string, std::size_t> count_missing_rows(Database& replica, Database& copy);

} // namespace Vorl_runtimecore::Geodatabase
