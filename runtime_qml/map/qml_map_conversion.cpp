/*
 * Converts between pixel positions on the item and geometries on the map, for scripts that may
 * pass numbers, Qt points and rectangles or plain objects. Every way to a map geometry ends in
 * mapPointUnder(), a rectangle by way of its four corners. An argument whose coordinates can't be
 * read is logged and gives null, while NaN coordinates still give an object. The way back handles
 * points alone.
 */
#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/map/qml_map.h"
#include "utility_qt/json_utility.h"

#include <algorithm>

namespace {

VorlRuntimeQt::Point mapPointUnder(const VorlRuntimeQt::Map& map, double x, double y) {
    constexpr double limit = std::numeric_limits<int>::max();
    // Casting a double beyond the range of int is undefined, so the values are clamped first: 1e12
    // becomes 2147483647. NaN would pass through std::clamp, so it has to be caught before.
    if (qIsNaN(x) || qIsNaN(y))
        return {};
    return map.toMapPoint(int(std::clamp(x, -limit, limit)), int(std::clamp(y, -limit, limit)));
}

// Of an item, or of a script's object.
std::optional<int> pixelMember(const QVariant& object, const char* name) {
    // An item has its x and y as properties of a QObject, a script's object as members of a map. A
    // missing one gives an invalid variant, for which toInt() reports failure, so it isn't
    // mistaken for 0.
    const auto* const item = object.value<QObject*>();
    const QVariant value = item ? item->property(name) : object.toMap().value(name);
    bool isNumber = false;
    const int pixel = value.toInt(&isNumber);
    return isNumber ? std::optional(pixel) : std::nullopt;
}

std::optional<double> realMember(const QVariantMap& members, const char* name) {
    bool isNumber = false;
    const double number = members.value(name).toDouble(&isNumber);
    return isNumber ? std::optional(number) : std::nullopt;
}

} // namespace

QmlPoint* QmlMap::toMapPoint(double x, double y) const {
    if (qIsNaN(x) || qIsNaN(y)) // as points.map(map.toMapPoint) passes an index, too
        qWarning() << "Map: toMapPoint needs a point, or two numbers, and nothing else";
    return QmlObject::newScriptObject<QmlPoint>(mapPointUnder(*m_map, x, y));
}

QmlPoint* QmlMap::toMapPoint(const QVariant& object) const {
    // A QPointF converts as well, and toPoint() rounds it: (10.6, 4.2) is looked up at (11, 4).
    if (object.canConvert<QPoint>())
        return toMapPoint(object.toPoint().x(), object.toPoint().y());
    const QVariant plain = JsonUtility::unwrapped(object);
    const auto x = pixelMember(plain, "x");
    const auto y = pixelMember(plain, "y");
    if (x && y)
        return toMapPoint(*x, *y);
    qWarning().noquote() << "Map: toMapPoint needs a point of the item, not"
                         << QmlObject::described(object);
    return nullptr;
}

QmlPolygon* QmlMap::toMapPolygon(double x1, double y1, double x2, double y2) const {
    // The corners run round the rectangle, so that lines between neighbours are its sides and not
    // its diagonals: (0, 0) and (4, 2) give (0, 0), (4, 0), (4, 2), (0, 2).
    const std::array corners{mapPointUnder(*m_map, x1, y1), mapPointUnder(*m_map, x2, y1),
                             mapPointUnder(*m_map, x2, y2), mapPointUnder(*m_map, x1, y2)};
    VorlRuntimeQt::Polygon polygon(m_map->spatialReference());
    // With one empty corner the polygon gets no path at all, but the caller still receives an
    // object, not null.
    if (std::ranges::none_of(corners, &VorlRuntimeQt::Point::isEmpty)) {
        polygon.startPath(corners[0]);
        for (const VorlRuntimeQt::Point& corner : std::span(corners).subspan(1))
            polygon.lineTo(corner);
        polygon.closePathWithLine();
    }
    return QmlObject::newScriptObject<QmlPolygon>(polygon);
}

QmlGeometry* QmlMap::toMapGeometry(const QVariant& geometry) const {
    if (geometry.canConvert<QPointF>())
        return toMapPoint(geometry.toPointF().x(), geometry.toPointF().y());
    if (geometry.canConvert<QRectF>()) {
        const QRectF rect = geometry.toRectF();
        return toMapPolygon(rect.left(), rect.top(), rect.right(), rect.bottom());
    }
    const QVariantMap members = JsonUtility::unwrapped(geometry).toMap();
    const auto x = realMember(members, "x");
    const auto y = realMember(members, "y");
    if (!x || !y) {
        qWarning().noquote() << "Map:"
                             << "Unhandled geometry:" << QmlObject::described(geometry);
        return nullptr;
    }
    const auto width = realMember(members, "width");
    const auto height = realMember(members, "height");
    // A polygon needs both sizes; an object with a width alone counts as a point.
    if (width && height)
        return toMapPolygon(*x, *y, *x + *width, *y + *height);
    return toMapPoint(*x, *y);
}

QPointF QmlMap::toScreenPoint(const QVariant& point) const {
    if (const VorlRuntimeQt::Point at = QmlPoint::rtPoint(point); !at.isEmpty())
        return m_map->toScreenPoint(at).toQPointF();
    qWarning().noquote() << "Map:"
                         << "Empty or invalid point:" << QmlObject::described(point);
    return {};
}

QVariant QmlMap::fromMapGeometry(const QVariant& geometry) const {
    // A QmlPoint that is empty passes this check, and toScreenPoint() then warns and returns (0,
    // 0). Other input ends in an invalid variant.
    if (geometry.value<QmlPoint*>())
        return toScreenPoint(geometry);
    qWarning().noquote() << "Map:"
                         << "Unhandled geometry:" << QmlObject::described(geometry);
    return {};
}
