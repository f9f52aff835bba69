#pragma once

// Rows that are parts of others, by the composite relationship classes of their tables.

#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/tables/table.h"

#include <functional>
#include <map>
#include <set>

namespace Vorl_runtimecore::Geodatabase {

// Those that make the table's rows parts of others, and those that make others' rows parts of them.
std::vector<Relationship_class_definition> owning_classes_of(Database& database,
                                                             const std::string& table);
std::vector<Relationship_class_definition> classes_of_parts(Database& database,
                                                            const std::string& table);

// The global ids of the features that a row is a part of.
std::vector<Guid> owners_of(Database& database, const std::string& table, std::int64_t row);

// Whether the row names a feature that it is a part of, and which is not here.
bool lacks_owner(Database& database, const std::string& table, std::int64_t row);

// A row that is a part of another. Its present version began at the Julian date `since`.
struct Owned_row {
    Guid id;
    std::int64_t row;
    double since;
    Guid owner;
    std::int64_t owner_version; // the present one
};

// The table's rows that are parts of these, all of which have global ids. One with several owners
// comes with each of them, but never as a part of itself.
void for_each_part_of(const std::shared_ptr<Database>& database, const std::string& table,
                      const std::set<Guid>& owners,
                      const std::function<void(const Owned_row&)>& visit);

// Their global ids, each with the present version of its owner.
std::map<Guid, std::int64_t> parts_of_rows(const std::shared_ptr<Database>& database,
                                           const std::string& table, const std::set<Guid>& owners);

// Whether the version that a row had at the moment is a part of a row that exists now.
bool has_owner_at(Database& database, const Table_definition& table, std::int64_t row,
                  double moment);

} // namespace Vorl_runtimecore::Geodatabase
