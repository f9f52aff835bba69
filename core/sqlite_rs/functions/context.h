#pragma once

#include "core/sqlite_rs/blobs/compressed_shape.h"
#include "core/sqlite_rs/handles/connection.h"

#include <stdexcept>

namespace Vorl_runtimecore::Sqlite_rs {

inline constexpr char default_database[] = "main";

// From this srid on, spatial references are rows that users added; below, the engine's codes.
inline constexpr std::int64_t first_user_srid = 300000;

// A GlobalFuncInfo is what the spatial functions and modules of one connection share.
class GlobalFuncInfo : public std::enable_shared_from_this<GlobalFuncInfo> {
public:
    explicit GlobalFuncInfo(Connection& connection) : connection_(connection.while_open()) {}

    // Throws once the connection is closed.
    Connection& connection() const;

    // The grid of a geodatabase's spatial reference; none for an srid that it does not define.
    std::optional<SgCoordRef> coordref_from_srid(std::string_view database, std::int32_t srid);

    // The extent of a blob in this connection's format. A GeoPackage's needs no spatial reference.
    Status extent_of(Bytes blob, std::string_view database, Extent& extent);

    bool is_geopackage = false;
    bool read_only_probe = false;

    // Drafts of the GeoPackage standard named this column of gpkg_geometry_columns otherwise.
    std::string geometry_type_column = "geometry_type_name";

private:
    const std::weak_ptr<Connection> connection_;

    // Only the engine's, which cannot change. A user's row may be rolled back, and its srid reused.
    std::map<std::int32_t, SgCoordRef> engine_grids_;
};

using Shared_info = std::shared_ptr<GlobalFuncInfo>;

// A Function_error fails an SQL function with exactly this text.
using Function_error = std::runtime_error;

// A Call is one call of a spatial SQL function. Arguments count from 0, and from 1 in error texts.
struct Call {
    const std::string& name;
    GlobalFuncInfo& info;
    Connection& db;
    Arguments arguments;
    Result result;

    // How far the function has come. A failure of SQLite is reported with this number.
    int step = 1;

    // Throws "<name>: <text>".
    [[noreturn]] void fail(const std::string& text) const;

    // Throws "<text> for <name>".
    [[noreturn]] void refuse(const std::string& text) const;

    // Throws the error text of a spatial routine's status.
    [[noreturn]] void fail(Status status, int at_step) const;

    // These refuse an argument of another type.
    std::string text(int index) const;
    std::optional<std::string> text_or_null(int index) const;
    std::int64_t integer(int index) const;

    // The first argument; NULL stands for the default.
    std::string database() const;

    // The same for a function whose only argument it is, and which may go without.
    std::string optional_database() const;

    // `what` is the name's role in the error text for one of more than `limit` UTF-16 units.
    std::string limited_text(int index, std::size_t limit, const std::string& what) const;
    std::string table(int index) const { return limited_text(index, 160, "Table name"); }
    std::string column(int index) const { return limited_text(index, 32, "Column name"); }

    // The extent of a geometry argument; empty for NULL.
    Extent extent(int index) const;
};

// A Spatial_function describes one SQL function. Those that change the schema run under a
// savepoint, so that a failure leaves nothing behind.
struct Spatial_function {
    const char* name;
    int arity;
    Function_kind kind;
    void (*body)(Call&);
};

void register_functions(const Shared_info& info, std::initializer_list<Spatial_function> functions);

} // namespace Vorl_runtimecore::Sqlite_rs
