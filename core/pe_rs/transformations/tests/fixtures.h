/*
 * Builds transformations from codes and named values, runs single points through them, and offers
 * PROJ as a second opinion. A test makes an object with `transformation`, moves a point with
 * `moved`, and compares the result with known numbers or with a `Peer` that returns the same
 * `Moved`. Tests that need grid files derive from `With_data_home` and write them below `home`,
 * where the library then looks for them.
 */
#pragma once

// Made-up transformations and grid files.

#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/support/datahome.h"
#include "core/pe_rs/transformations/geog_to_geog.h"
#include "core/pe_rs/transformations/geographic_methods.h"
#include "core/pe_rs/transformations/grid_files.h"
#include "core/pe_rs/transformations/method_lists.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>
#include <proj.h>

#include <vector>

namespace Transformation_tests {

inline constexpr double degree = PE_RADIANS_PER_DEGREE, second = 1.0 / 3600;
inline constexpr int wgs84 = 4326, ed50 = 4230, ntf = 4275, ntf_paris = 4807; // the last in grads

using Values = std::vector<std::pair<std::string, double>>;

// Each value goes to the slot the library assigns to its name, and the other slots stay null. An
// index outside the array makes `at` throw, so a misspelt name cannot pass unnoticed as a stray
// write.
inline std::array<pe_object_t*, PE_PARM_MAX> parameters_of(const Values& values) {
    std::array<pe_object_t*, PE_PARM_MAX> slots{};
    for (const auto& [name, value] : values)
        slots.at(pe_parmlist_index_from_name(name.c_str())) = pe_parameter_new(name.c_str(), value);
    return slots;
}

inline pe_object_ptr transformation(int from, int to, int method, const Values& values) {
    return pe_object_ptr(pe_geogtran_new("Test", pe_factory_geogcs(from), pe_factory_geogcs(to),
                                         pe_methlist_method_from_code(method, nullptr),
                                         parameters_of(values).data()));
}

// The bounds are in degrees, and the last member gives the radians in one. West may exceed east
// for an area across the 180° meridian.
inline pe_gcs_extent_t area(double west, double south, double east, double north) {
    return {west, south, east, north, 0, degree};
}

struct Moved {
    int count;
    double lon, lat, height;
};

// Coordinates go in and come out in the units of the respective system, so ntf_paris takes grads.
// Direction 0 leads from the first system to the second, 1 back.
inline Moved moved(const pe_object_ptr& geogtran, double lon, double lat, int direction = 0,
                   double height = 0) {
    double point[1][2] = {{lon, lat}};
    const int count = pe_geog_to_geog(geogtran.get(), 1, point, &height, direction);
    return {count, point[0][0], point[0][1], height};
}

// A PROJ pipeline over degrees.
class Peer {
public:
    explicit Peer(const std::string& steps)
        : pipeline_(proj_create(nullptr, ("+proj=pipeline +step " + steps).c_str()), proj_destroy) {
    }

    Moved operator()(double lon, double lat, int direction = 0, double height = 0) const {
        // PROJ works in radians, hence the factor on the way in and the division on the way out.
        // The count is fixed at 1 and says nothing about success.
        const PJ_COORD to = proj_trans(pipeline_.get(), direction ? PJ_INV : PJ_FWD,
                                       proj_coord(lon * degree, lat * degree, height, 0));
        return {1, to.v[0] / degree, to.v[1] / degree, to.v[2]};
    }

private:
    std::unique_ptr<PJ, decltype(&proj_destroy)> pipeline_;
};

// A published grid, as PROJ's data package installs it.
inline std::string published_grid(const char* name) {
    proj_log_level(nullptr, PJ_LOG_NONE); // it tries every format in turn, and says so
    return Testing::read_file(proj_grid_info(name).filename);
}

// What `print(stream)` writes.
template <class Print>
std::string printed(Print print) {
    const Pe_grids::File file(std::tmpfile());
    print(file.get());
    // The position after printing is the length of the text. The rewind is also what allows a
    // stream to be read after it was written.
    std::string text(std::ftell(file.get()), ' ');
    std::rewind(file.get());
    text.resize(std::fread(text.data(), 1, text.size(), file.get()));
    return text;
}

class With_data_home : public testing::Test {
protected:
    With_data_home() { pe_datahome_setdir(home.path().c_str()); }
    // The body runs before `home` is destroyed, so the library lets go of the folder before it
    // disappears.
    ~With_data_home() override { pe_datahome_setdir(nullptr); }

    Testing::Temporary_folder home;
};

} // namespace Transformation_tests
