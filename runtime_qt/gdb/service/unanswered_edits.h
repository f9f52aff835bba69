#pragma once

#include "core/geodatabase/base/row_value.h"
#include "runtime_qt/core/job_run.h"
#include "runtime_qt/gdb/tables/core_source.h"
#include "runtime_qt/geometry/envelope.h"

#include <QByteArray>
#include <QList>
#include <QStringList>

// Edits of a service table whose upload had no answer, so that the service may or may not have
// them. They stay pending. To send them again unseen could undo what others have made of them
// since.
namespace VorlRuntimeQt {

// A row as it was sent. The service gives an added one an id of its own.
struct Sent_row {
    Core_gdb::Row_values values;
    bool was_added = false;
    std::string global_id; // empty if the table has none
    std::string creator;   // empty if the service doesn't tell who has made a row
    Vorl_runtimecore::Common::Date_time sent_at;
};
using Unanswered_edits = std::map<qint64, Sent_row>; // by the ids that the rows had then

// To be called before the upload of that generation is acknowledged.
Unanswered_edits read_unanswered_edits(Data_source_ptr source, std::int64_t generation,
                                       QList<qint64> ids, QList<qint64> added_ids);

// What remains of an upload once its outcome is in the cache.
struct Stored_outcome {
    std::optional<Unanswered_edits> unanswered; // unless those of the upload before still are
    std::optional<Job_failure> failure;         // to take the ids that the service gave new rows
};

// What to ask the service for. Rows that were added have their global ids, or are among those that
// this user has made in an area, if the service gives them others.
struct Unanswered_rows {
    QList<qint64> ids;
    QStringList global_ids;
    QString creator;
    Envelope::Box area; // of the shapes that were added
};
Unanswered_rows find_unanswered_rows(const Data_source_ptr& source, const Unanswered_edits& edits);

// Takes back from an import what the service has made of new rows that are on their way, and get
// its ids once it has answered. So it does with a deleted row that was added anew without an
// answer: somebody else may have done that too, and only `settle_unanswered_edits` can dispute it.
//
// The caller has a transaction.
void leave_out_sent_rows(const Data_source_ptr& source, const Unanswered_edits& edits);

// The values that fields had before they were edited, by the ids of their rows.
using Former_values = std::map<qint64, Core_gdb::Row_values>;

// What has come of edits.
struct Settled_edits {
    bool has_arrived = false;
    Former_values disputed;
};

// After an import, a new row may be there twice: as it waits here, and as the service has it. This
// makes one row of them, with the service's id and values, on which all that was entered since it
// was sent waits as an update, or its deletion. A row that had been deleted at the service may have
// been brought back there by somebody else, so what was entered counts as an update of his.
//
// Many services give a new row a global id of their own. It is known nevertheless if the same user
// has made it since, with the same shape and values.
//
// The caller has a transaction.
Settled_edits join_returned_rows(const Data_source_ptr& source, Unanswered_edits edits);

// Stores the service's answers about such rows. What it has already is no longer pending, and what
// it lacks still is. Where it has another value than was sent, and than was there before, somebody
// may have answered the edit with his own: those fields are disputed, unless their former values
// have been put back here. That leaves them to the others.
Settled_edits settle_unanswered_edits(Data_source_ptr source, QList<QByteArray> replies,
                                      Unanswered_edits edits);

// The global ids of those of these rows that the cache has.
QStringList read_global_ids(Data_source_ptr source, QList<qint64> ids);

// Stores the service's answer about rows that it does not have any more under these ids, but may
// have again under others. Their edits and attachments go on there. Returns whether there were any.
bool follow_returned_rows(Data_source_ptr source, QList<QByteArray> replies, QList<qint64> ids);

// Leaves disputed fields to the others whose former values have been put back since. Returns
// whether there were any.
bool leave_restored_fields(Data_source_ptr source, Former_values disputed);

} // namespace VorlRuntimeQt
