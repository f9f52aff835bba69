#pragma once

#include "core/geodatabase/base/attachment.h"
#include "core/geodatabase/base/binding.h"
#include "core/geodatabase/base/bound_row_value.h"

namespace Vorl_runtimecore::Geodatabase {

// A Cursor walks forward through the rows of a query, starting before the first:
//
//     for (Cursor rows = table->query(filter); rows.next();)
//         names.push_back(rows["name"].as<std::string>());
//
// Its own database can be edited meanwhile. Unless the file has a write-ahead log, as those of maps
// do, other connections wait to commit while it is on a row: finish, reset or destroy it promptly.
class Cursor : public Binding {
public:
    explicit Cursor(std::unique_ptr<Database_command> command,
                    std::shared_ptr<Attachment_manager> attachments = nullptr)
        : Binding(std::move(command)), attachments_(std::move(attachments)) {}

    bool next() { return command_->next(); }
    bool is_on_row() const { return command_->is_on_row(); }

    // Back to before the first row; parameters stay bound.
    void reset() { command_->reset(); }

    std::int64_t get_id() const { return command_->get_row_id(); }
    bool has_global_id() const { return command_->has_global_id(); }
    Guid get_global_id() const { return command_->get_global_id(); }

    // Throws Field_not_found_exception.
    Bound_row_value operator[](std::string_view name) const { return (*command_)[name]; }

    // By position, from 0.
    Bound_row_value operator[](int column) const { return {command_.get(), column}; }

    std::vector<Field_definition> describe() const;
    Database_command::Reference_ptr get_output_spatial_reference() const {
        return command_->get_output_spatial_reference();
    }

    Database_type get_database_type() const;

    // For the bytes of this query's shapes, also after its end.
    Shape_reader get_shape_reader() const;

    // The attachments of the current row. For a table without attachments these do nothing.
    std::vector<Attachment> get_attachments() const;
    void add_attachment(Attachment& attachment);
    void update_attachment(const Attachment& attachment);
    void delete_attachment(const Attachment& attachment);

    // Remembers, while the table is open, that nobody need ask a service for this row's.
    void mark_no_attachments();
    bool has_no_attachments() const;

private:
    std::shared_ptr<Attachment_manager> attachments_;
};

} // namespace Vorl_runtimecore::Geodatabase
