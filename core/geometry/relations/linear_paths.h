#pragma once

// Tests on the straight paths of polylines and polygons, taken as lines.

#include "core/geometry/model/multi_path.h"

namespace Vorl_runtimecore::Geometry {

bool linear_path_intersects_linear_path_(const Multi_path& a, const Multi_path& b,
                                         double tolerance);
bool linear_path_intersects_envelope_(const Multi_path& a, const Envelope_2D& box,
                                      double tolerance);

// -1 without contact; 1 for a shared stretch longer than the tolerance, which may be made of many
// short ones; else 0, and `points`, if given, gains the places of contact.
int linear_path_intersects_linear_path_max_dim_(const Multi_path& a, const Multi_path& b,
                                                double tolerance, std::vector<Point_2D>* points);

// Whether all of `a` lies along `b`; if `oriented`, along stretches that run the same way.
bool linear_path_within_linear_path_(const Multi_path& a, const Multi_path& b, double tolerance,
                                     bool oriented);
bool linear_path_equals_linear_path_(const Multi_path& a, const Multi_path& b, double tolerance,
                                     bool oriented);
bool linear_path_overlaps_linear_path_(const Multi_path& a, const Multi_path& b, double tolerance);

// Path by path and vertex by vertex.
bool multi_path_exactly_equals_multi_path_(const Multi_path& a, const Multi_path& b,
                                           double tolerance);

} // namespace Vorl_runtimecore::Geometry
