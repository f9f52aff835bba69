#pragma once

// OGC well-known text of geometries, such as "MULTIPOINT Z ((1 2 3), (4 5 6))".

#include "core/geometry/base/operator.h"
#include "core/geometry/formats/ogc_flags.h"

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geometry {

class Operator_import_from_WKT
    : public Operator_interface<Operator_import_from_WKT, Operator_type::import_from_WKT> {
public:
    using Operator_interface::Operator_interface;

    // Null for a geometry collection. `flags` are `OGC_import_flags`; rings may run either way.
    // Throws Invalid_shapetype_exception for a geometry not of `type` (GEOMETRY_UNKNOWN admits
    // all), and the invalid-argument error for bad syntax.
    virtual std::shared_ptr<Geometry> execute(int flags, Geometry_type type, std::string_view text,
                                              Progress_tracker* tracker) const = 0;
};

class Operator_import_from_WKT_local final : public Operator_import_from_WKT {
public:
    using Operator_import_from_WKT::Operator_import_from_WKT;

    std::shared_ptr<Geometry> execute(int flags, Geometry_type type, std::string_view text,
                                      Progress_tracker* tracker) const override;
};

// `flags` are `OGC_export_flags`; curves become fine lines. Throws the internal error for a
// segment, and Corrupted_geometry_exception for a polygon of holes only or, with `require_simple`,
// one not recorded as strongly simple.
class Operator_export_to_WKT
    : public Operator_interface<Operator_export_to_WKT, Operator_type::export_to_WKT> {
public:
    using Operator_interface::Operator_interface;

    // Replaces `out`, reusing its storage.
    virtual void execute(int flags, const Geometry& geometry, std::string& out,
                         Progress_tracker* tracker) const = 0;
    std::string execute(int flags, const Geometry& geometry, Progress_tracker* tracker) const {
        std::string text;
        execute(flags, geometry, text, tracker);
        return text;
    }
};

class Operator_export_to_WKT_local final : public Operator_export_to_WKT {
public:
    using Operator_export_to_WKT::execute;
    using Operator_export_to_WKT::Operator_export_to_WKT;

    void execute(int flags, const Geometry& geometry, std::string& out,
                 Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
