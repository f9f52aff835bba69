#pragma once

// Edits that were taken back before the service has answered them.

#include "core/geodatabase/tables/table.h"

#include <set>

namespace Vorl_runtimecore::Geodatabase {

// An expression for one text of all that people enter in a version, and of rasters, which are in
// the stored ones. A file is known by some bytes.
std::string content_of(const Table_definition& table, const std::string& version);

// Puts the table, or one row of it, back to its state at a moment, which is a Julian day. What has
// gone with an upload that has had no answer may be at the service, so undoing that is an edit. If
// the upload turns out not to have been sent, `end_undone_edits` ends it.
void undo_edits(Database& database, const Table_definition& table, double moment,
                std::optional<std::int64_t> row = {});

// In a local replica, an upload that deletes features stamps their attachments too, as these go
// with them. It carries no other edit of an attachment, and those are undone here.
void undo_unsent_edits_of_files(Database& database, Table& features);

// Downloads keep the version from which a row's pending edits started as the service has it. Before
// one replaces it, this remembers what it was: whoever puts a row's old values back means those.
void remember_former_values(Database& database, const Table_definition& table,
                            std::int64_t version);

// The same for single fields of the version that both sides have changed. Whoever puts one back
// leaves that field to the others.
void remember_disputed_values(Database& database, const Table_definition& table,
                              std::int64_t version, const std::set<std::string, iless>& fields);

// The service has these fields of the version as an upload without an answer has brought them.
// Whoever puts the values before that back takes these back there.
void note_sent_values(Database& database, const Table_definition& table, std::int64_t version,
                      const std::set<std::string, iless>& fields);

// These fields of the row, whose edits start from the version, have somebody else's values again.
// That is an edit, but nobody here has entered it: what others change there since counts.
void note_restored_values(Database& database, const Table_definition& table, std::int64_t version,
                          std::int64_t row, const std::set<std::string, iless>& fields);

// Whether the present version has the field's value from before that, or a restored one. Where
// others have changed it since, there is nothing to take back.
bool takes_back_sent_value(Database& database, const Table_definition& table, std::int64_t version,
                           std::int64_t present, const std::string& field);

// Whether it differs from the version, but only in such fields. If others have deleted the row
// since, nothing here speaks against that.
bool takes_back_all_values(Database& database, const Table_definition& table, std::int64_t version,
                           std::int64_t present);

// The service has refused what the row was at the latest upload, and so never had that. To be
// called before the upload is acknowledged.
void forget_refused_values(Database& database, const Table_definition& table, std::int64_t row);

// Ends the edits that have left their rows as they were before. These are then as the service has
// them, as far as that is known. Returns whether there were any. In a table with an upload that had
// no answer, such an edit may undo what that has brought to the service, so this is only for one
// that cannot have arrived; or else for the other tables.
bool end_undone_edits(Database& database, bool with_unanswered_tables = true);

// The service certainly has these rows, which were deleted here since an upload has added them.
void keep_deletions(Database& database, const std::string& table,
                    const std::set<std::int64_t>& rows);

// The upload of this generation had no answer, so the service may have what it added. The deletion
// of such a row is an edit from now on.
void keep_deletions_since_upload(Database& database, std::int64_t generation);

} // namespace Vorl_runtimecore::Geodatabase
