#pragma once

// The geometry objects of GeoJSON (RFC 7946), with the older member "crs" and with m as a fourth
// value. Collections and features are refused.

#include "core/common/json_iterator.h"
#include "core/common/json_writer.h"
#include "core/geometry/base/operator.h"
#include "core/geometry/formats/map_geometry.h"
#include "core/geometry/formats/ogc_flags.h"

#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geometry {

// `flags` are `OGC_import_flags`; rings may run either way. The result is never null, and is in
// WGS 84 unless the object says otherwise. Throws Invalid_shapetype_exception for a geometry not of
// `type` (GEOMETRY_UNKNOWN admits all), the not-implemented error for an unknown way to name a
// coordinate system, and the invalid-argument error or a JSON_exception for what is malformed.
class Operator_import_from_GeoJSON
    : public Operator_interface<Operator_import_from_GeoJSON, Operator_type::import_from_GeoJSON> {
public:
    using Operator_interface::Operator_interface;

    // From the start of the object to its end.
    virtual std::shared_ptr<Map_geometry> execute(int flags, Geometry_type type,
                                                  Common::JSON_iterator& json,
                                                  Progress_tracker* tracker) const = 0;
    std::shared_ptr<Map_geometry> execute(int flags, Geometry_type type, std::string_view text,
                                          Progress_tracker* tracker) const;
};

class Operator_import_from_GeoJSON_local final : public Operator_import_from_GeoJSON {
public:
    using Operator_import_from_GeoJSON::execute;
    using Operator_import_from_GeoJSON::Operator_import_from_GeoJSON;

    std::shared_ptr<Map_geometry> execute(int flags, Geometry_type type,
                                          Common::JSON_iterator& json,
                                          Progress_tracker* tracker) const override;
};

// `flags` are `OGC_export_flags`; curves become fine lines. The reference may be null. Throws the
// invalid-call error for m without z, the not-implemented error for a reference without an EPSG
// code, and otherwise as `Operator_export_to_WKT` does.
class Operator_export_to_GeoJSON
    : public Operator_interface<Operator_export_to_GeoJSON, Operator_type::export_to_GeoJSON> {
public:
    using Operator_interface::Operator_interface;

    // Adds one object to a document, or a part of one if it throws.
    virtual void execute(int flags, const Geometry& geometry,
                         const std::shared_ptr<Spatial_reference>& reference,
                         Common::JSON_writer& writer, Progress_tracker* tracker) const = 0;

    // Replaces `out`, reusing its storage.
    void execute(int flags, const Geometry& geometry,
                 const std::shared_ptr<Spatial_reference>& reference, std::string& out,
                 Progress_tracker* tracker) const;
    std::string execute(int flags, const Geometry& geometry,
                        const std::shared_ptr<Spatial_reference>& reference,
                        Progress_tracker* tracker) const;
};

class Operator_export_to_GeoJSON_local final : public Operator_export_to_GeoJSON {
public:
    using Operator_export_to_GeoJSON::execute;
    using Operator_export_to_GeoJSON::Operator_export_to_GeoJSON;

    void execute(int flags, const Geometry& geometry,
                 const std::shared_ptr<Spatial_reference>& reference, Common::JSON_writer& writer,
                 Progress_tracker* tracker) const override;
};

} // namespace Vorl_runtimecore::Geometry
