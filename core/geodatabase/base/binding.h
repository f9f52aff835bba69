#pragma once

#include "core/geodatabase/base/database_command.h"
#include "core/geodatabase/base/row_value.h"

namespace Vorl_runtimecore::Geometry {
class Point;
}

namespace Vorl_runtimecore::Geodatabase {

// A Binding owns a prepared command and sets its parameters, which count from 1, and its search.
// Setting any of them rewinds a command that has run.
class Binding {
public:
    using Geometry_ptr = Database_command::Geometry_ptr;

    explicit Binding(std::unique_ptr<Database_command> command) : command_(std::move(command)) {}

    void bind(int index, std::int32_t value) { command_->bind(index, value); }
    void bind(int index, std::int64_t value) { command_->bind(index, value); }
    void bind(int index, double value) { command_->bind(index, value); }
    void bind(int index, std::string_view value) { command_->bind(index, value); }
    void bind(int index, const Guid& value) { command_->bind(index, value); }
    void bind(int index, const Blob& value) { command_->bind(index, value); }
    void bind(int index, Common::Date_time value) { command_->bind(index, value, true); }
    void bind_geometry(int index, const Geometry_ptr& geometry);
    void bind_map_geometry(int index, const Geometry::Map_geometry& geometry);

    // By the value's own type.
    void bind_value(int index, const Row_value& value);

    // The first parameters, in order.
    void bind_all(const auto&... values) {
        [[maybe_unused]] int index = 0;
        (bind(++index, values), ...);
    }

    // Keeps the relation of the query's filter.
    void bind_search_geometry(Geometry_ptr geometry,
                              const Database_command::Reference_ptr& reference = nullptr);
    void bind_search_envelope(std::shared_ptr<Geometry::Envelope> envelope);
    void bind_intersects(Geometry_ptr geometry);

    // There is no search by point: throws Common::Not_implemented_exception.
    void bind_search_point(const std::shared_ptr<Geometry::Point>& point, int count);

    void clear_bindings() { command_->clear_bindings(); }

protected:
    std::unique_ptr<Database_command> command_;
};

// A Command is a prepared statement whose rows, if it has any, are of no interest.
class Command : public Binding {
public:
    using Binding::Binding;

    void execute() { command_->execute(); }
};

// Binds a value by its own type. `with_time` is false for a field that holds only days.
void bind_value(Database_command& command, int index, const Row_value& value,
                bool with_time = true);

} // namespace Vorl_runtimecore::Geodatabase
