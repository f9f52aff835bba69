/*
 * Finds extents by reading shapes row by row, and writes them into the geodatabase. find_extent
 * does the reading and gives up beyond a limit of rows. reach_border applies it to the edited
 * rows, state_extent_anew to the whole table, both with the limit for edits.
 */
#include "core/geodatabase/tables/stated_extent.h"

#include "core/geodatabase/database/database.h"

namespace Vorl_runtimecore::Geodatabase {
namespace {

constexpr std::int64_t most_in_edit = 1000; // rows to be read

} // namespace

std::optional<Geometry::Envelope> find_extent(Table& table, const std::string& condition,
                                              std::int64_t most_rows) {
    Geometry::Envelope extent;
    const std::string shape = quote_name(table.describe().get_field_name(Value_type::geometry));
    std::int64_t count = 0;
    // Rows without a shape are filtered out by SQLite, so they don't count towards the limit.
    for (Cursor rows = table.query({shape, shape + " is not null" + condition}); rows.next();) {
        // With a limit of 1000, exactly 1000 shapes still give an extent and the 1001st ends the
        // search. Callers tell this from an empty envelope, which means that no shape was found.
        if (++count > most_rows)
            return std::nullopt;
        try {
            if (const auto geometry = rows[0].get_geometry()) {
                Geometry::Envelope bounds;
                geometry->query_envelope(bounds);
                extent.merge(bounds);
            }
        } catch (const Common::Exception&) {
            continue; // a shape that cannot be read is nowhere
        }
    }
    return extent;
}

// Reads the rows as the table holds them at the time of the call, so it has to run before the edit
// changes them.
bool reach_border(Table& table, const Geometry::Envelope& extent, const Table::Ids& ids) {
    if (extent.is_empty() || !table.describe().find_field(Value_type::geometry))
        return false;
    const auto selection = table.open_database_()->get_connection_().checkout_selection();
    selection->bind_rows(ids);
    const auto found =
        find_extent(table,
                    " and " + quote_name(table.describe().get_field_name(Value_type::object_id)) +
                        " in " + selection->get_name(),
                    most_in_edit);
    // Too many rows to read count as reaching the border; rows without any extent do not.
    if (!found || found->is_empty())
        return !found;
    // Touching is enough: if the whole spans x from 0 to 10, rows up to 10 reach the border and
    // rows from 2 to 8 do not. Z and M are not compared.
    const Geometry::Envelope_2D &rows = found->get_box(), &all = extent.get_box();
    return rows.xmin <= all.xmin || rows.ymin <= all.ymin || rows.xmax >= all.xmax ||
           rows.ymax >= all.ymax;
}

void state_extent_anew(Table& table) {
    if (!table.describe().find_field(Value_type::geometry))
        return;
    const std::optional<Geometry::Envelope> extent = find_extent(table, "", most_in_edit);
    const std::string& name = table.describe().get_name();
    Database& database = *table.open_database_();
    const bool is_package = database.get_database_type() == Database_type::geopackage;
    // The old numbers are cleared first, so that a table with too many shapes is left with an
    // unknown extent and not an outdated one. GDB_Layers expresses that by a minimum above the
    // maximum.
    database.get_connection_()
        .connection()
        .cached(is_package ? "update gpkg_contents set min_x = null, min_y = null, max_x = null, "
                             "max_y = null where table_name = ? collate nocase"
                           : "update GDB_Layers set minx = 9.999E+35, miny = 9.999E+35, "
                             "maxx = -9.999E+35, maxy = -9.999E+35, minz = null, maxz = null, "
                             "minm = null, maxm = null where table_name = ? collate nocase")
        .bind_all(unquote_name(name))
        .run();
    if (extent)
        database.update_extent_(name, *extent);
}

} // namespace Vorl_runtimecore::Geodatabase
