#include "runtime_qt/gdb/tables/geodatabase_feature.h"

#include "core/geometry/projecting/edited_shape.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/wrap_around_util.h"

namespace VorlRuntimeQt {

GeodatabaseFeature::GeodatabaseFeature(QObject* parent) : Feature(parent) {}

GeodatabaseFeature::GeodatabaseFeature(const QVariantMap& attributes,
                                       GeodatabaseFeatureTable* table, const Geometry& geometry,
                                       QObject* parent)
    : Feature(parent), table_(table) {
    if (!table)
        return;
    setSpatialReference(table->spatialReference());
    setAttributes(attributes);
    setGeometry(geometry); // which stays if it cannot be projected, for the table to refuse
    logging_failure("Cannot project the feature", [&] {
        setGeometry(in_spatial_reference(geometry, table->spatialReference()));
    });
}

GeodatabaseFeature::GeodatabaseFeature(Core core, qint64 id, GeodatabaseFeatureTable& table)
    : Feature(std::move(core), nullptr), table_(&table) {
    setUniqueId(id);
    setSpatialReference(table.spatialReference());
}

GeodatabaseFeature::GeodatabaseFeature(const GeodatabaseFeature& other, QObject* parent)
    : Feature(other, parent), table_(other.table_), before_(other.before_) {}

GeodatabaseFeature::~GeodatabaseFeature() = default;

GeodatabaseFeature* GeodatabaseFeature::clone(QObject* parent) const {
    return new GeodatabaseFeature(*this, parent);
}

GeodatabaseFeatureTable* GeodatabaseFeature::table() const {
    return table_;
}

Symbol GeodatabaseFeature::symbol() const {
    return table_ ? table_->symbol(this) : Symbol();
}

void GeodatabaseFeature::aboutToChange() {
    if (before_ || !core() || uniqueId() == -1)
        return;
    const Core values = Core_renderer::Graphic_2D::create(nullptr, core()->geometry());
    values->set_attributes(core()->get_attributes());
    const auto before = std::make_shared<Feature>(values, nullptr);
    before->setSpatialReference(spatialReference());
    before_ = before;
}

Geometry in_spatial_reference(const Geometry& geometry, const SpatialReference& reference,
                              const Geometry& stored) {
    const SpatialReference& own = geometry.spatialReference();
    if (!geometry.isValid() || reference.isEmpty())
        return geometry;
    if (own == reference)
        return geometry == stored ? geometry : Wrap_around_util::within_world(geometry);
    const bool is_local = own.coordinateSystemType() == SpatialReferenceType::Local;
    if (reference.coordinateSystemType() == SpatialReferenceType::Local) {
        if (is_local)
            return geometry;
        throw Exception("It is not known where on the earth the table's coordinates are.");
    }
    Geometry projected;
    if (!is_local) {
        const Geometry edited = Engine_frame::within_world(geometry);
        const Geometry_impl::Core returned = Core_geometry::bring_back_edited_shape(
            edited.getImpl()->core(), own.core(), stored.getImpl()->core(), reference.core());
        projected = returned == stored.getImpl()->core()
                        ? stored
                        : Engine_frame::joined(returned, reference);
    }
    if (projected.isEmpty())
        throw Exception("The geometry lies outside the area of the spatial reference.");
    return projected;
}

} // namespace VorlRuntimeQt
