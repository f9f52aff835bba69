/*
 * Runs the bodies of the spatial SQL functions and gives their failures uniform texts.
 * register_functions() wraps each body so that a call builds a Call and hands it to one of two
 * runners, chosen by the function's kind. Bodies read their arguments through the Call, whose
 * checks throw a Function_error that passes the runners unchanged, while an error from SQLite gets
 * the function's name and step. The GlobalFuncInfo behind it all is shared by the functions of one
 * connection and looks up the grids that turn blobs into extents.
 */
#include "core/sqlite_rs/functions/context.h"

#include "core/common/sqlite_exceptions.h"
#include "core/sqlite_rs/blobs/geopackage_blob.h"
#include "core/sqlite_rs/functions/lookups.h"

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// Counts one unit for each byte that starts a character, and a second one for a lead byte from
// 0xF0 on, whose character needs a surrogate pair. A letter, a two-byte character and a four-byte
// one thus give 1 + 1 + 2 = 4.
std::size_t utf16_length(std::string_view text) {
    std::size_t units = 0;
    for (const unsigned char byte : text)
        units += ((byte & 0xC0) != 0x80) + (byte >= 0xF0);
    return units;
}

// Without a rollback journal SQLite cannot undo a savepoint reliably, so the caller then does
// without one.
bool has_journal(Connection& db) {
    Statement mode = db.cached("PRAGMA journal_mode");
    return !mode.step() || !same_name(mode[0].text(), "off");
}

// Keeps the code, so that callers still tell a locked or full database from a wrong call.
[[noreturn]] void rethrow_with_text(const Common::Sqlite_exception& error,
                                    const std::string& text) {
    Common::throw_sqlite_exception(error.code() - 1000, text, error.source());
    // Reached only if the call above returns, which a [[noreturn]] function must not do.
    throw Function_error(text);
}

// A body raises call.step as it advances, and the number ends the error text: a failure at step 6
// ends in ":[6]".
void run_numbering_failures(Call& call, void (*body)(Call&)) {
    try {
        body(call);
    } catch (const Common::Sqlite_exception& error) {
        rethrow_with_text(error, call.name + " failed with SQLite error " + describe(error) + ":[" +
                                     std::to_string(call.step) + "]");
    }
}

// The savepoint outlives the try block that opens it and covers the whole body. If the body
// throws, release() is skipped and the savepoint is destroyed unreleased. With the journal off
// there is none, and what a failed body has changed stays.
void execute_DDL_in_subtransaction(Call& call, void (*body)(Call&)) {
    std::optional<Savepoint> savepoint;
    try {
        if (has_journal(call.db))
            savepoint.emplace(call.db, call.name);
    } catch (const Common::Sqlite_exception& error) {
        rethrow_with_text(error, "Unable to start subtransaction");
    }
    run_numbering_failures(call, body);
    try {
        if (savepoint)
            savepoint->release();
    } catch (const Common::Sqlite_exception& error) {
        rethrow_with_text(error, "Unable to release subtransaction");
    }
}

} // namespace

Connection& GlobalFuncInfo::connection() const {
    const auto open = connection_.lock();
    if (!open)
        throw Function_error("The database is closed");
    return *open;
}

std::optional<SgCoordRef> GlobalFuncInfo::coordref_from_srid(std::string_view database,
                                                             std::int32_t srid) {
    // The cache is keyed by srid alone, so an engine grid that was read from one database also
    // answers for the others.
    if (const auto known = engine_grids_.find(srid); known != engine_grids_.end())
        return known->second;
    const bool is_users = srid >= first_user_srid;
    Statement row = connection().cached(
        "SELECT falsex, falsey, xyunits FROM " +
        qualified(database, is_users ? Tables::user_references : Tables::references) +
        " WHERE srid = ?");
    // An srid that is not found is not remembered, so it is looked up again the next time.
    if (!row.bind_all(srid).step())
        return std::nullopt;
    const SgCoordRef grid{row[0].real(), row[1].real(), row[2].real()};
    if (!is_users)
        engine_grids_.emplace(srid, grid);
    return grid;
}

Status GlobalFuncInfo::extent_of(Bytes blob, std::string_view database, Extent& extent) {
    if (is_geopackage)
        return db_geopackage_blob_get_extent(blob, extent);
    Compressed_shape_header header;
    // The size is checked before the header is read, and the header before the grid is looked up,
    // since it is what names the srid.
    if (blob.size() < min_compressed_shape_size ||
        db_blob_get_compressed_feature_header(blob, header) != Status::success)
        return Status::invalid_shape;
    const auto grid = coordref_from_srid(database, header.srid);
    return grid ? db_geometry_blob_get_extent(blob, *grid, extent) : Status::no_spatial_reference;
}

void Call::fail(const std::string& text) const {
    throw Function_error(name + ": " + text);
}

void Call::refuse(const std::string& text) const {
    throw Function_error(text + " for " + name);
}

void Call::fail(Status status, int at_step) const {
    throw Function_error(name + " failed with VYX error " + std::to_string(int(status)) + ":'" +
                         std::string(db_zq_error_get_string(status)) + "':[" +
                         std::to_string(at_step) + "]");
}

std::string Call::text(int index) const {
    if (!arguments[index].is_text())
        refuse("Invalid type for argument " + std::to_string(index + 1));
    return std::string(arguments[index].text());
}

// An argument beyond the last counts as NULL, so functions of variable arity can ask for optional
// ones without looking at the count.
std::optional<std::string> Call::text_or_null(int index) const {
    if (index >= arguments.size() || arguments[index].is_null())
        return std::nullopt;
    return text(index);
}

std::int64_t Call::integer(int index) const {
    if (!arguments[index].is_integer())
        refuse("Invalid type for argument " + std::to_string(index + 1));
    return arguments[index].integer();
}

std::string Call::database() const {
    return text_or_null(0).value_or(default_database);
}

std::string Call::optional_database() const {
    if (arguments.size() > 1)
        refuse("Too many arguments");
    // NULL is refused here although database() would accept it, so an argument, if there is one,
    // is text.
    if (arguments.size() == 1 && !arguments[0].is_text())
        refuse("Invalid argument type");
    return database();
}

std::string Call::limited_text(int index, std::size_t limit, const std::string& what) const {
    std::string value = text(index);
    if (utf16_length(value) > limit)
        refuse(what + " too long");
    return value;
}

Extent Call::extent(int index) const {
    Extent box;
    if (arguments[index].is_null())
        return box;
    if (!arguments[index].is_blob())
        throw Function_error("Invalid argument " + std::to_string(index + 1) + " type, " + name);
    const Status status = info.extent_of(arguments[index].blob(), default_database, box);
    // A missing spatial reference keeps its own error text; other failures all become "Invalid
    // geometry type ".
    if (status == Status::no_spatial_reference)
        fail(status, 1);
    if (status != Status::success)
        fail("Invalid geometry type ");
    return box;
}

void register_functions(const Shared_info& info,
                        std::initializer_list<Spatial_function> functions) {
    for (const Spatial_function& function : functions) {
        const auto run = function.kind == Function_kind::changes_schema
                             ? execute_DDL_in_subtransaction
                             : run_numbering_failures;
        // The connection keeps this lambda and the lambda keeps info, which refers back only
        // weakly, so they do not keep each other alive. The name is copied because a Call holds
        // just a reference to it.
        info->connection().create_function(
            function.name, function.arity, function.kind,
            [info, run, body = function.body,
             name = std::string(function.name)](Arguments arguments, Result result) {
                Call call{name, *info, info->connection(), arguments, result};
                run(call, body);
            });
    }
}

} // namespace Vorl_runtimecore::Sqlite_rs
