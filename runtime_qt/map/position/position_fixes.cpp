#include "runtime_qt/map/position/position_fixes.h"

#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/map/images.h"

#include <QGeoPositionInfo>

namespace VorlRuntimeQt {

MarkerSymbol position_marker(const QString& name) {
    // In points: 0.72 of the small picture. The others only have more pixels.
    constexpr float size = 36 * 0.72f;
    return PictureMarkerSymbol(image_from_resource(name, "png", "gps", true), size, size);
}

bool tells_place(const QGeoPositionInfo& fix) {
    const QGeoCoordinate place = fix.coordinate();
    return fix.isValid() && (place.latitude() != 0 || place.longitude() != 0);
}

Point map_point_of(const QGeoPositionInfo& fix, const SpatialReference& reference) {
    const Point point(fix.coordinate().longitude(), fix.coordinate().latitude(),
                      SpatialReference(4326));
    if (reference == point.spatialReference())
        return point;
    try {
        return GeometryEngine::project(point, reference);
    } catch (const std::exception&) {
        qWarning("A position cannot be projected: %s",
                 qUtf8Printable(message_of_current_exception()));
        return {};
    }
}

} // namespace VorlRuntimeQt
