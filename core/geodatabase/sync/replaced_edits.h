#pragma once

#include "core/geodatabase/tables/table.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

// Replaced_edits tells the log which values that were entered here a download
// replaces, and which ones the next upload will replace at the service. Neither is an error.
class Replaced_edits {
public:
    explicit Replaced_edits(Table& table);

    // Whether the row still has values that were entered here.
    bool may_concern(std::int64_t object_id) const { return own_rows_.contains(object_id); }

    // These fields of the row were entered here, and the service has had them without an answer.
    void add_own_values(std::int64_t object_id, const std::set<std::string, iless>& fields);

    // A row of the delta replaces this one, or these fields of it.
    void note(const Cursor& incoming, std::int64_t object_id,
              const std::set<std::string, iless>* fields = nullptr);

    // It is passed over for edits that began from this version, which it has yet to replace.
    void note_pending(const Cursor& incoming, std::int64_t object_id, std::int64_t version);

    // Somebody else's file has come, and this one that was replaced or deleted here stays.
    void note_file(std::int64_t object_id, bool was_replaced);

    void report() const;

private:
    using Fields_by_row = std::map<std::int64_t, std::string>;

    std::set<std::string> changed_fields_(const Cursor& incoming, std::int64_t object_id,
                                          const Cursor* former) const;

    Table& table_;
    std::set<std::int64_t> own_rows_;
    Fields_by_row replaced_, to_be_replaced_, kept_files_, returned_files_;
};

// The values of these fields that were entered here and that the service has accepted, by the
// global ids of their rows. Null ones are left out.
std::map<Guid, std::vector<Row_value>> own_values(Table& table,
                                                  const std::vector<std::string>& fields);

// Logs the object ids of these rows, each with some of its fields. Says nothing if there are none.
void report_rows(const char* what, const std::string& table,
                 const std::map<std::int64_t, std::string>& fields_by_row);

// Of the attachment in this row, which may be deleted; empty for the rows of other tables.
std::string attachment_name(Database& database, const Table_definition& table, std::int64_t row);

// Remembers which values of the table were entered here, until somebody else's replace them: those
// of the pending edits, but for the rows that stay pending. To be called before the upload is
// acknowledged.
void note_own_values(Database& database, const std::string& table, const Table::Ids& pending_rows);

// The same for these fields of one row, which the service has as they were entered here.
void note_own_values(Database& database, const Table_definition& table, std::int64_t row,
                     const std::set<std::string, iless>& fields);

} // namespace Vorl_runtimecore::Geodatabase
