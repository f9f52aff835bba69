#pragma once

#include "core/geodatabase/base/cursor.h"

namespace Vorl_runtimecore::Geodatabase {

// A Difference_cursor walks through the rows of a change-tracked table that were inserted, updated
// or deleted since a moment. It gives a deleted row's last values. An updated row also has, under
// the field names with "old$" before them, its values at the moment.
class Difference_cursor : public Cursor {
public:
    enum class Difference_type : std::int32_t {
        inserted = 0, // did not exist at the moment, and does now
        updated = 1,  // existed then, and has a later version now
        deleted = 2,  // existed then, and does not now
    };

    // `moment` is a Julian day.
    Difference_cursor(std::string table_name, std::unique_ptr<Database_command> command,
                      double moment, Difference_type type)
        : Cursor(std::move(command)), table_name_(std::move(table_name)), moment_(moment),
          difference_type_(type) {}

    // The fields in which an updated row differs from what it was; none for the other kinds.
    std::vector<std::string> get_changed_fields() const;

    // Undoes all that has happened to the current row since the moment.
    void revert_changes();

private:
    std::string table_name_;
    double moment_;
    Difference_type difference_type_;
};

} // namespace Vorl_runtimecore::Geodatabase
