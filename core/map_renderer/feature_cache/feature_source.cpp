/*
 * Builds a cache's feature sources and their renderers. A source takes its geometry type and
 * reference from the layer's description before its table is set up, and one that is not being
 * created also takes over the replica's extent. The renderer comes later, from stored texts, and
 * is guarded by a mutex, so it can be replaced while others ask for it.
 */
#include "core/map_renderer/feature_cache/feature_source.h"

#include "core/common/json_object.h"
#include "core/geodatabase/database/database.h"
#include "core/geometry/formats/operator_json.h"
#include "core/geometry/references/heights.h"
#include "core/map_renderer/feature_cache/layer_schema.h"
#include "core/map_renderer/renderers/renderer.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

std::shared_ptr<Common::JSON_object> drawing_info_in(const std::string& text) {
    if (text.empty())
        return nullptr;
    const Common::JSON_object layer(text);
    return is_stated(layer, "drawingInfo") ? layer.get_JSON_object("drawingInfo") : nullptr;
}

} // namespace

std::shared_ptr<Feature_cache::Feature_source>
Feature_cache::Feature_source::make_(const std::shared_ptr<Feature_cache>& cache,
                                     const Service_info& info, bool create,
                                     std::shared_ptr<Geometry::Spatial_reference> reference) {
    std::shared_ptr<Feature_source> source(new Feature_source(cache));
    // This has to precede read_description_, which joins the requested reference with the layer's
    // own heights. Set afterwards, it would overwrite the result.
    source->spatial_reference_ = std::move(reference);
    if (info.item_info)
        source->read_description_(*info.item_info);
    source->setup_table_(info, create);
    if (create)
        return source;
    if (const auto& extent = cache->replica_extent_.get(); extent && !extent->is_empty()) {
        source->replica_extent_ = extent;
        extent->query_envelope(source->replica_envelope_);
    }
    return source;
}

void Feature_cache::Feature_source::read_description_(const Common::JSON_object& layer) {
    if (is_stated(layer, "geometryType"))
        geometry_type_ = geometry_type_from_literal(layer.get_string("geometryType"));
    // Stays null unless the extent states a reference. If none was requested either, the source
    // ends up without one.
    std::shared_ptr<Geometry::Spatial_reference> own;
    if (const auto extent = is_stated(layer, "extent") ? layer.get_JSON_object("extent") : nullptr;
        extent && is_stated(*extent, "spatialReference"))
        own = Geometry::Operator_import_from_JSON::local()->import_spatial_reference(
            *extent->get_JSON_object("spatialReference"), nullptr);
    // A service is asked for positions in another system, but its heights come as they are.
    spatial_reference_ =
        spatial_reference_ ? Geometry::with_vertical_system_of(spatial_reference_, own) : own;
}

void Feature_cache::Feature_source::load_renderer_() const {
    std::string item_info;
    std::string advanced;
    if (!query_schema_info(item_info, advanced))
        return;
    // The advanced text wins as soon as it has drawing information, even without a renderer in it.
    // The item's description is not consulted then, and the present renderer stays.
    auto drawing_info = drawing_info_in(advanced);
    if (!drawing_info)
        drawing_info = drawing_info_in(item_info);
    if (!drawing_info || !is_stated(*drawing_info, "renderer"))
        return;
    std::string text;
    drawing_info->get_JSON_object("renderer")->to_JSON_string(text);
    std::shared_ptr<Renderer> renderer = Renderer::create(text);
    // The renderer is made before locking, so readers wait just for the swap. The guard is
    // destroyed before the local pointer, which lets go of the former renderer after unlocking.
    const std::lock_guard guard(renderer_mutex_);
    renderer_.swap(renderer);
}

std::shared_ptr<Renderer> Feature_cache::Feature_source::get_renderer() const {
    const std::lock_guard guard(renderer_mutex_);
    return renderer_;
}

} // namespace Vorl_runtimecore::Map_renderer
