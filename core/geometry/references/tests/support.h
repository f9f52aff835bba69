/*
 * Short forms for tests that make references and transformations from WKIDs and edit well-known
 * text.
 */
#pragma once

#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/references/projection_transformation.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geometry::Reference_tests {

using Common::Invalid_argument_exception;
using Common::Invalid_call_exception;

inline std::shared_ptr<Spatial_reference> sr(int wkid) {
    return Spatial_reference::create(wkid);
}

inline std::shared_ptr<Projection_transformation> between(int input, int output) {
    return Projection_transformation::create(sr(input), sr(output));
}

// Changes the first match alone. A text without one makes replace throw std::out_of_range, so no
// test goes on with unedited text.
inline std::string replaced(std::string text, std::string_view from, std::string_view to) {
    return text.replace(text.find(from), from.size(), to);
}

} // namespace Vorl_runtimecore::Geometry::Reference_tests
