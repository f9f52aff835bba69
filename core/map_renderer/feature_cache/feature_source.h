#pragma once

#include "core/map_renderer/feature_cache/data_source.h"

namespace Vorl_runtimecore::Map_renderer {

class Renderer;

// A Feature_source is a Data_source whose rows have shapes.
class Feature_cache::Feature_source final : public Data_source {
public:
    // GEOMETRY_UNKNOWN for a GeoPackage column that takes any type, and for a layer that was
    // described without one: that has no geometry field, and perhaps no reference.
    Geometry::Geometry_type get_geometry_type() const { return geometry_type_; }
    const std::shared_ptr<Geometry::Spatial_reference>& get_spatial_reference() const {
        return spatial_reference_;
    }

    // The area that a replica was made for, which every new shape must touch. They are null and
    // empty without one.
    const Geometry::Envelope& get_replica_envelope() const { return replica_envelope_; }

    // Makes the renderer of the stored drawing information, if that has one. It is null till then.
    void load_renderer_() const;
    std::shared_ptr<Renderer> get_renderer() const;

    // Tells the listeners that any row may have changed.
    void send_data_changed() { dispatch_data_changed_({}, get_extent()); }

private:
    friend Feature_cache;
    using Data_source::Data_source;

    static std::shared_ptr<Feature_source>
    make_(const std::shared_ptr<Feature_cache>& cache, const Service_info& info, bool create,
          std::shared_ptr<Geometry::Spatial_reference> reference);
    void read_description_(const Common::JSON_object& layer);

    Geometry::Envelope replica_envelope_;
    mutable std::mutex renderer_mutex_;
    mutable std::shared_ptr<Renderer> renderer_;
};

} // namespace Vorl_runtimecore::Map_renderer
