#include "core/geodatabase/sql/box_search.h"

#include "core/sqlite_rs/handles/connection.h"

#include <sqlite3.h>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// Called for each node on the way, and for each entry of those it reaches. What holds for an entry
// must therefore hold for every node around it.
int is_near_box(sqlite3_rtree_query_info* info) {
    if (info->nParam != 7 || info->nCoord < 4)
        return SQLITE_ERROR;
    const double xmin = info->aParam[0], xmax = info->aParam[1], ymin = info->aParam[2],
                 ymax = info->aParam[3], west = info->aParam[4], east = info->aParam[5],
                 turns = info->aParam[6];
    const sqlite3_rtree_dbl* const found = info->aCoord;
    info->eWithin = NOT_WITHIN;
    // An empty box, or none, is NULL, which stands as 0 among the numbers.
    if (!(found[3] >= ymin && found[2] <= ymax) ||
        sqlite3_value_type(info->apSqlParam[0]) == SQLITE_NULL)
        return SQLITE_OK;
    const double world = east - west, middle = west + world / 2;
    const bool spans_half =
        found[0] < middle && found[1] > middle && found[1] - found[0] > world / 2;
    const auto meets_copy = [&](double distance) {
        return found[1] >= xmin + distance && found[0] <= xmax + distance;
    };
    if (spans_half || meets_copy(0) ||
        (turns > 0 && (meets_copy(-turns * world) || meets_copy(turns * world))))
        info->eWithin = PARTLY_WITHIN;
    return SQLITE_OK;
}

} // namespace

void register_box_search(Sqlite_rs::Connection& connection) {
    Sqlite_rs::check_result(sqlite3_rtree_query_callback(connection.handle(), "gdb_near_box",
                                                         &is_near_box, nullptr, nullptr),
                            connection.handle());
}

} // namespace Vorl_runtimecore::Geodatabase
