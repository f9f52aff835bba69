/*
 * Ties the numbers of the spatial routines' outcomes to their messages. The lookup is constexpr
 * and returns views of string literals, so a message needs no allocation and stays valid for the
 * whole run. Since users get to see the numbers, changing one changes what SQL reports.
 */
#pragma once

#include <string_view>

namespace Vorl_runtimecore::Sqlite_rs {

// The outcomes of the spatial routines. SQL error texts show their numbers.
enum class Status {
    success = 0,
    failure = -1,
    out_of_memory = -12,
    invalid_shape = -27,
    invalid_entity_type = -29,
    invalid_pointer = -65,
    invalid_parameter = -66,
    invalid_coordref = -141,
    invalid_coordsys_id = -142,
    no_spatial_reference = -255,
    no_geometry_column = -268,
    buffer_too_small = -393,
    invalid_warning = -1000,
    not_supported = -1008,
    // Kept apart from invalid_shape: the walk through well-known binary throws it for a type
    // number outside the standard ones.
    unknown_wkb_type = -2006,
    unreadable_definition = -2025,
};

// Empty for a status that has no text.
constexpr std::string_view db_zq_error_get_string(Status status) {
    // clang-format off
    switch (status) {
    case Status::success: return "Success";
    case Status::failure: return "Operation Failed";
    case Status::out_of_memory: return "Out of server memory";
    case Status::invalid_shape: return "Invalid shape";
    case Status::invalid_entity_type: return "Invalid entity type";
    case Status::invalid_pointer: return "Invalid pointer argument to function";
    case Status::invalid_parameter: return "Invalid parameter value passed to function";
    case Status::invalid_coordref: return "The given coordinate reference object handle is invalid";
    case Status::invalid_coordsys_id: return "The coordinate system identifier is invalid";
    case Status::no_spatial_reference: return "Spatial reference entry does not exist";
    case Status::no_geometry_column: return "Geometry entry does not exist";
    case Status::buffer_too_small: return "The destination string buffer is too small";
    case Status::invalid_warning: return "Invalid Warning Code";
    case Status::not_supported: return "DBMS does NOT support this function";
    // Reached by unknown_wkb_type and unreadable_definition. A new status without a case ends up
    // here too, and the default may keep compilers from warning of it.
    default: return "";
    }
    // clang-format on
}

} // namespace Vorl_runtimecore::Sqlite_rs
