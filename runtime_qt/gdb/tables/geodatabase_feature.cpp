/*
 * Ties features to their table and converts shapes between the stored form and the one that is
 * edited. A feature made from an unread row keeps that row until its values and shape have been
 * asked for. Before its first change it sets aside what it had, which later changes leave alone
 * until noteStored. Geometries on their way into a table pass through in_spatial_reference, which
 * returns them in a form that fits the table's world or throws.
 */
#include "runtime_qt/gdb/tables/geodatabase_feature.h"

#include "core/geometry/model/multi_path.h"
#include "core/geometry/projecting/edited_shape.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/wrap_around_util.h"

namespace VorlRuntimeQt {

Geometry_impl::Core as_edited(const Geometry_impl::Core& stored,
                              const SpatialReference& reference) {
    return Core_geometry::Projection_utils::in_one_piece(stored, reference.core());
}

GeodatabaseFeature::GeodatabaseFeature(QObject* parent) : Feature(parent) {}

GeodatabaseFeature::GeodatabaseFeature(const QVariantMap& attributes,
                                       GeodatabaseFeatureTable* table, const Geometry& geometry,
                                       QObject* parent)
    : Feature(parent), place_(table ? table->place() : nullptr) {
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
    : Feature(std::move(core), nullptr), place_(table.place()) {
    setUniqueId(id);
    setSpatialReference(table.spatialReference());
    // The parameter of the same name has been moved from by now, hence this->core().
    const auto stored = this->core() ? this->core()->geometry() : nullptr;
    if (const auto whole = as_edited(stored, table.spatialReference()); whole != stored)
        this->core()->set_geometry(whole);
}

GeodatabaseFeature::GeodatabaseFeature(Unread_row row, GeodatabaseFeatureTable& table)
    : Feature(nullptr), place_(table.place()), row_(std::move(row)) {
    setUniqueId(row_.id());
    setSpatialReference(table.spatialReference());
    leaveUnread();
}

Feature::Core GeodatabaseFeature::readAttributes() const {
    Core core = row_.attributes();
    // The row may go only when nothing of it is left to read, since readShape may still need it
    // after this.
    if (!isUnread())
        row_ = {};
    return core;
}

std::shared_ptr<Core_geometry::Geometry> GeodatabaseFeature::readShape() const {
    auto stored = row_.take_shape();
    if (!isUnread())
        row_ = {};
    if (!stored || !Core_geometry::Geometry::is_multi_path(stored->get_geometry_type()))
        return stored; // only paths are cut
    // If the table is gone, the feature's own reference serves, which was set from the table's.
    return as_edited(stored, table() ? table()->spatialReference() : spatialReference());
}

// A copy shares the values set aside, but noteStored on one of the two does not clear them for the
// other. The unread row is not handed over here.
GeodatabaseFeature::GeodatabaseFeature(const GeodatabaseFeature& other, QObject* parent)
    : Feature(other, parent), place_(other.place_), before_(other.before_) {}

GeodatabaseFeature::~GeodatabaseFeature() = default;

GeodatabaseFeature* GeodatabaseFeature::clone(QObject* parent) const {
    return new GeodatabaseFeature(*this, parent);
}

GeodatabaseFeatureTable* GeodatabaseFeature::table() const {
    return place_ ? place_->data() : nullptr;
}

Symbol GeodatabaseFeature::symbol() const {
    return table() ? table()->symbol(this) : Symbol();
}

void GeodatabaseFeature::aboutToChange() {
    // Only the first change counts: if A becomes B and then C, before_ still holds A. A feature
    // with id -1 has no stored state to keep.
    if (before_ || !core() || uniqueId() == -1)
        return;
    // The values get a graphic of their own, or setting attributes on core() later would change
    // them here too.
    const Core values = Core_renderer::Graphic_2D::create(nullptr, core()->geometry());
    values->set_attributes(core()->get_attributes());
    const auto before = std::make_shared<Feature>(values, nullptr);
    before->setSpatialReference(spatialReference());
    before_ = before;
}

namespace {

// Whether a ring in high latitudes goes round the pole without corners there. Where the pole is a
// line, its inside would be what lies between its own edges.
bool lacks_pole(const Geometry& geometry) {
    // The width is 0 where the world does not wrap around. The negated comparisons below also
    // return false for NaN.
    const double world = geometry.spatialReference().pannableExtent().width();
    const Envelope extent = geometry.queryEnvelope();
    if (geometry.type() != GeometryType::Polygon || !(world > 0) || !(extent.width() > world / 2))
        return false;
    const Envelope degrees = GeometryEngine::project(extent, SpatialReference(4326));
    // The whole extent must lie beyond 60 degrees on one side: 65 to 80 counts as north, 50 to 85
    // as neither.
    const bool is_north = degrees.yMin() > 60;
    if (!is_north && !(degrees.yMax() < -60))
        return false;

    const auto& rings = static_cast<const Core_geometry::Multi_path&>(*geometry.getImpl()->core());
    for (std::int64_t ring = 0; ring < rings.get_path_count(); ++ring) {
        const auto points = rings.get_path_points(ring);
        // This is the outermost y of the polygon itself, on the side of the pole.
        const double pole = is_north ? extent.yMax() : extent.yMin();
        // A step of more than half the world is taken as a jump across its edge, counted by
        // direction. With a world 360 wide, the longitudes 0, 120 and -120 give steps of 120, -240
        // and 120, so the sum is -1 and the ring goes round. One that crosses the edge and comes
        // back sums to 0.
        int turns = 0;
        for (std::size_t i = 0; i < points.size(); ++i) {
            // The remainder joins the last point to the first, so that the closing edge is counted
            // too.
            const Core_geometry::Point_2D to = points[(i + 1) % points.size()];
            const double step = to.x - points[i].x;
            // An edge across the whole world at the outermost y, as from 180 to -180 at latitude
            // 90, is the corners' own and no jump. In a ring without height every edge would lie
            // there, so none is excused.
            const bool runs_along_pole = std::abs(step) > world * (1 - 1e-6) &&
                                         points[i].y == pole && to.y == pole && extent.height() > 0;
            // The tolerance keeps a step of exactly half the world, such as 0 to 180, from
            // counting as a jump.
            if (std::abs(step) > world / 2 * (1 + 1e-9) && !runs_along_pole)
                turns += step > 0 ? 1 : -1;
        }
        if (turns != 0)
            return true;
    }
    return false;
}

} // namespace

Geometry in_spatial_reference(const Geometry& geometry, const SpatialReference& reference,
                              const Geometry& stored) {
    const SpatialReference& own = geometry.spatialReference();
    if (!geometry.isValid() || reference.isEmpty())
        return geometry;
    // This comes before the check for poles, so that a stored shape nobody has touched is not
    // refused by it.
    if (own == reference && geometry == stored)
        return geometry;
    if (reference.isPannable() && lacks_pole(geometry))
        throw Exception("Around a pole an area needs corners there as well, at the longitudes -180 "
                        "and 180.");
    if (own == reference)
        return Wrap_around_util::within_world(geometry);
    const bool is_local = own.coordinateSystemType() == SpatialReferenceType::Local;
    // Local coordinates have no known place on the earth, so between two local references the
    // geometry goes through unchanged, and any other is refused.
    if (reference.coordinateSystemType() == SpatialReferenceType::Local) {
        if (is_local)
            return geometry;
        throw Exception("It is not known where on the earth the table's coordinates are.");
    }
    Geometry projected;
    // A local geometry for a table on the earth skips this, stays empty and ends in the exception
    // below.
    if (!is_local) {
        const Geometry edited = Engine_frame::ready_to_project(geometry);
        const Geometry_impl::Core returned = Core_geometry::bring_back_edited_shape(
            edited.getImpl()->core(), own.core(), stored.getImpl()->core(), reference.core());
        // If the engine hands back the stored shape itself, `stored` is returned as it is, without
        // another pass through within_world that might alter it. No result at all leaves
        // `projected` empty, which throws below.
        if (returned)
            projected =
                returned == stored.getImpl()->core()
                    ? stored
                    : Wrap_around_util::within_world(Engine_frame::joined(returned, reference));
    }
    if (projected.isEmpty())
        throw Exception("The geometry lies outside the area of the spatial reference.");
    return projected;
}

} // namespace VorlRuntimeQt
