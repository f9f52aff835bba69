#pragma once

// Whoever deletes a row means what they have seen of it. So the deletion does not count for what
// others have changed in the row meanwhile, or in what belongs to it, or have added to it: it would
// be gone on all sides, without a word.

#include "core/geodatabase/sync/delta_catalog.h"
#include "core/geodatabase/sync/held_edits.h"
#include "core/geodatabase/tables/table.h"

#include <boost/uuid/uuid_hash.hpp>

#include <map>
#include <set>
#include <unordered_map>

namespace Vorl_runtimecore::Geodatabase {

// Unseen_work is what a delta of the service brings for rows that are deleted here, while the
// service has yet to accept that.
class Unseen_work {
public:
    explicit Unseen_work(const std::shared_ptr<Database>& local);

    // Whether there are such rows, not counting attachments.
    bool has_deletions() const { return has_deletions_; }

    // Leaves out the tables that this replica does not download.
    void read(Database& delta, const Catalog_delta_dataset& catalog,
              const Sync_replica_definition& replica);

    // Somebody has brought back these rows, which the service had deleted before they were deleted
    // here. That is work enough.
    void add_returned(const Rows_by_table& rows);

    bool any() const { return !deletions_.empty() || !moved_.empty() || !returned_.empty(); }

    // Takes back the deletions that it concerns, with all that has gone with them, and has people
    // told. To be called before the delta is applied. `may_be_sent` is false if no upload has had
    // the deletions.
    void return_rows(Sync_replica_definition& replica, bool may_be_sent = true);

private:
    using Row = std::pair<std::string, std::int64_t>; // with the table's name

    // Those of one table, of which some were once deleted along with what they are parts of.
    struct Deleted_rows {
        std::unordered_map<Guid, std::int64_t> rows;
        std::set<std::int64_t> gone_with_owners;
    };

    // How a table's rows name the deleted ones of another that they are parts of.
    struct Owners {
        std::string table;
        std::string field;
        std::map<std::string, std::int64_t, iless> rows;
    };

    void read_(Table& sent, const std::string& name);
    bool has_gone_with_owner_(const Row& row) const;
    bool is_moved_here_(const Table_definition& table, std::int64_t row,
                        const std::string& field) const;
    bool is_unseen_(const Cursor& theirs, Table& table, std::int64_t row) const;
    std::vector<Row> owners_of_(const Row& row) const;
    void send_again_if_in_doubt_(Sync_replica_definition& replica, const Table_definition& table,
                                 std::int64_t row) const;

    const std::shared_ptr<Database> local_;
    bool has_deletions_ = false;
    std::map<std::string, Deleted_rows, iless> deleted_;
    std::map<std::string, std::vector<Owners>, iless> owners_; // by the table of the parts
    std::map<Row, std::vector<Row>> owners_there_;             // of deleted parts in the delta
    std::set<Row> noted_;
    std::set<Row> deletions_; // that people have made
    std::set<Row> moved_;     // deleted with owners that the service has others for
    std::set<Row> returned_;  // there, and no upload has had their deletions
};

} // namespace Vorl_runtimecore::Geodatabase
