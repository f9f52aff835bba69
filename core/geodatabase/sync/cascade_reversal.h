#pragma once

#include "core/geodatabase/tables/table.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

// A Cascade_reversal brings back what was deleted since a moment along with rows that are about to
// return, with the edits that it had, attachments too, and ties what has only lost its reference to
// them. It goes by the rows that are still deleted, and so comes before those are brought back
// themselves.
class Cascade_reversal {
public:
    Cascade_reversal(Database& database, Difference_from from, const Table::Moment& moment = {})
        : database_(database), from_(from), moment_(moment) {}

    // All deleted rows of the table return, or only these.
    void run(const std::string& origin);
    void run(const std::string& origin, const std::set<std::int64_t>& rows);

private:
    using Keys = std::set<std::string, iless>;
    using Id_set = std::set<std::int64_t>;

    Id_set ids_in_(const std::string& table, const std::string& field, const Keys* keys);
    void follow_(const std::string& origin, const Id_set& returning);
    void tie_again_(const std::string& table, const std::string& field, const Keys& keys);

    Database& database_;
    const Difference_from from_;
    const Table::Moment moment_;
    std::map<std::string, Id_set, iless> visited_;
};

// Gives these deleted rows the service's values, and undoes the deletions of all that was deleted
// as a part of them. The service has the parts too, and tells of none that nobody has changed.
void restore_with_parts(Database& local, const std::string& table, const Table::Ids& ids);

} // namespace Vorl_runtimecore::Geodatabase
