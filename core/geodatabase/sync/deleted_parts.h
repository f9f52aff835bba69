#pragma once

// Photos and other parts of features that somebody has deleted here by themselves. If others delete
// such a feature later, and a colleague who knew of neither brings it back, then with all that he
// has of it. The service cannot tell what of that is to return, but whoever has deleted it can.

#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/geodatabase/tables/table.h"

#include <map>
#include <set>

namespace Vorl_runtimecore::Geodatabase {

// Remembers those whose deletion the service has yet to accept, while their features are here. To
// be called before that is acknowledged, or the service's own deletions are applied.
void note_deleted_parts(Database& database);

// The same for the parts of these rows, which are about to be deleted here.
void note_deleted_parts_of(Database& database, const Relationship_class_definition& relationship,
                           const Table::Ids& owners);

// Returning_parts are those that come back along with their features.
class Returning_parts {
public:
    // To be made while the features are gone, or before a delta is applied that has them again.
    explicit Returning_parts(Database& database, Database* delta = nullptr);

    // Deletes them again, unless somebody has changed them. The next upload tells the service.
    void remove();

private:
    Database& database_;
    std::map<std::string, std::set<Guid>, iless> awaited_;
};

} // namespace Vorl_runtimecore::Geodatabase
