#pragma once

#include "core/geometry/references/engine.h"
#include "core/pe_rs/objects/datums.h"

#include <optional>

// The ways to WGS 84 that texts state for built-in datums. They serve where no transformation leads
// from such a datum. Systems of the same datum have to stay in step, as layers of one map, so a way
// belongs to the datum and not to the system that came with it. Any thread may call.
namespace Vorl_runtimecore::Geometry::Stated_shifts {

// Notes what `text` states for the datum that it was recognised to have, unless it has that on
// another spheroid. The first one stays; where it is used though another text states another, the
// log says so.
void note(const std::string& text, const PE::PeDatum& known);

std::optional<pe_to_wgs84_t> find(const PE::PeDatum& datum);

// The same for those who don't use it.
std::optional<pe_to_wgs84_t> peek(const PE::PeDatum& datum);

// Shapefiles have no place for a shift, so some programs write it into the name of the datum, as in
// "…_using_towgs84_-199_87_74_79_246_62", with an underscore for each comma and decimal point.
bool is_in_name(std::string_view datum);

// Nothing where the underscores can be read in more than one way.
std::optional<pe_to_wgs84_t> read_name(std::string_view datum);

// The engine cuts long names off, and the shift at their end with them.
bool may_be_cut(std::string_view datum);

// `text` with the shift that a name states which the engine would cut off as one of the datum's
// own.
std::string with_shift_of_long_name(std::string text);

// Grows with each datum, and when a second shift is stated for one, so that whoever keeps choices
// can tell when they are out of date.
int get_count();

} // namespace Vorl_runtimecore::Geometry::Stated_shifts
