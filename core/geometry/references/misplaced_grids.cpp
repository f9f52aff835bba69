/*
 * Compares the grid files found below the data folder with the places where the transformations of
 * the loaded databases expect theirs, and logs those that are elsewhere or unknown. The expected
 * paths are collected first, relative to the data folder, and the folder is walked afterwards. The
 * last folder examined is remembered under a lock, so the work is repeated only after the folder
 * has changed.
 */
#include "core/geometry/references/misplaced_grids.h"

#include "core/common/ascii.h"
#include "core/geometry/references/engine.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/pe_rs/facade/factory.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/record.h"
#include "core/pe_rs/transformations/geog_to_geog.h"

#include <algorithm>
#include <filesystem>
#include <mutex>
#include <set>

namespace Vorl_runtimecore::Geometry {
namespace {

using std::filesystem::path;

// Only in folders is the case of letters important.
bool is_same_file(const path& a, const path& b) {
    return Common::Ascii::equals_ignoring_case(a.filename().native(), b.filename().native());
}

// Below the data folder.
std::set<path> grids_of_transformations() {
    std::set<path> grids;
    pe_db_record_t record;
    for (int i = 0; i < pe_database_num_loaded(); ++i) {
        const int database = pe_database_id(i);
        for (int row = 0;
             pe_database_index(database, PE_TYPE_GEOGTRAN, PE_DB_REC_OBJECT, row, &record) == 0;
             ++row) {
            // Rows that name no dataset are passed over before a transformation is built for them.
            if (record.data.geogtran.dataset[0] == '\0')
                continue;
            const Engine_ptr<PE::PeGeogtran> way(PE::PeGeogtran::fromObjptr(
                pe_factory_create_by_type(PE_TYPE_GEOGTRAN, record.data.geogtran.code, nullptr)));
            const std::string files = way ? pe_geogtran_grid_files(way->getObj()) : std::string();
            // Of two files joined by " and " only the first is kept: "x.las and x.los" gives
            // "x.las". Without the word, `find` returns npos and the whole text remains.
            if (!files.empty())
                grids.insert(files.substr(0, files.find(" and ")));
        }
    }
    return grids;
}

} // namespace

void report_misplaced_grids() {
    static std::mutex mutex;
    // Never destroyed, so it stays usable while the program exits.
    static auto& examined = *new std::string;
    const std::string folder = Spatial_reference::get_pedata_folder();
    {
        const std::lock_guard lock(mutex);
        // Stores the new folder and compares the former one in a single step. The lock ends before
        // the walk, so a second caller returns at once, even if the first is still walking.
        if (std::exchange(examined, folder) == folder)
            return;
    }
    constexpr int most_files = 10000, most_levels = 3; // somebody may have named the root
    const std::set<path> grids = grids_of_transformations();
    std::error_code error;
    std::filesystem::recursive_directory_iterator entry(folder, error), end;
    // The error code keeps the iterator from throwing; the first error ends the walk. Entries of
    // every kind count towards the limit, not only grids.
    for (int count = 0; !error && entry != end && count < most_files;
         entry.increment(error), ++count) {
        // Depth 0 is the data folder itself, so entries at depth 3 are still examined but not
        // entered.
        if (entry.depth() >= most_levels)
            entry.disable_recursion_pending();
        const path file = entry->path().lexically_relative(folder);
        const std::string extension = file.extension();
        if (!Common::Ascii::equals_ignoring_case(extension, ".gsb") &&
            !Common::Ascii::equals_ignoring_case(extension, ".las"))
            continue;
        const auto is_named = [&](const path& grid) { return is_same_file(grid, file); };
        const auto is_here = [&](const path& grid) {
            return is_named(grid) && grid.parent_path() == file.parent_path();
        };
        // One match in the right folder is enough, even if other transformations expect a grid of
        // the same name elsewhere.
        if (std::ranges::any_of(grids, is_here))
            continue;
        // With "a/x.gsb" expected and "b/x.gsb" found, the message names the place in "a". If
        // several places fit, it is the first in the order of the set.
        const auto known = std::ranges::find_if(grids, is_named);
        Projection_utils::log_once("The grid " + entry->path().native() + " is not used: " +
                                   (known == grids.end()
                                        ? "no transformation has one of that name."
                                        : "its place is " + (folder / *known).native()));
    }
}

} // namespace Vorl_runtimecore::Geometry
