/*
 * Converts names, ids, spatial references and geometries between their own types and the QVariants
 * that requests hold. Ids are built on Names in both directions, so the two share one comma-joined
 * form. References and shapes pass through JSON helpers instead. The functions keep no state and
 * can be called in any order.
 */
#include "runtime_qt/tasks/request_values.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt::Request_values {

QStringList Names::read(const QVariant& json) {
    // A list is taken as it is, so a name with a comma in it stays whole only in this form.
    if (json.userType() == QMetaType::QVariantList || json.userType() == QMetaType::QStringList)
        return json.toStringList();
    const QString text = json.toString();
    // Splitting an empty text would give one empty name, so it is caught first.
    return text.isEmpty() ? QStringList() : text.split(',');
}

QVariant Names::write(const QStringList& names) {
    return names.isEmpty() ? QVariant() : names.join(',');
}

QList<qint64> Ids::read(const QVariant& json) {
    // A script's numbers are doubles, whose texts may have an exponent.
    const bool is_text = json.userType() == QMetaType::QString;
    const bool is_list = json.canConvert<QVariantList>();
    // The text "3,5" gives two elements, and a lone number becomes a list of one.
    const QVariantList elements = is_text   ? QVariant(Names::read(json)).toList()
                                  : is_list ? json.toList()
                                            : QVariantList{json};
    QList<qint64> ids;
    for (const QVariant& element : elements) {
        // An invalid QVariant would turn into the id 0, so it is left out.
        if (element.isValid())
            ids.append(element.toLongLong());
    }
    return ids;
}

QVariant Ids::write(const QList<qint64>& ids) {
    QStringList texts;
    for (const qint64 id : ids)
        texts.append(QString::number(id));
    return Names::write(texts);
}

SpatialReference Reference::read(const QVariant& json) {
    return Service_json::read_reference(json);
}

QVariant Reference::write(const SpatialReference& reference) {
    if (reference.isEmpty())
        return {};
    // A positive id wins over the text: 3857 is written as "3857".
    if (reference.wkid() > 0)
        return QString::number(reference.wkid());
    return JSON_helper::variant_map_to_JSON({{"wkt", reference.text()}});
}

Geometry Shape::read(const QVariant& json) {
    // An object is turned into text first, so both forms go through the same parser.
    const bool is_text = json.userType() == QMetaType::QString;
    return GeometryEngine::fromJsonToGeometry(
        is_text ? json.toString() : JSON_helper::variant_map_to_JSON(json.toMap()));
}

QVariant Shape::write(const Geometry& geometry) {
    return geometry.isNull()
               ? QVariant()
               : GeometryEngine::geometryToJson(Wrap_around_util::area_to_search(geometry));
}

QString Shape::type_of(const Geometry& geometry) {
    // A Line is reported as a Polyline, and other types under their own names.
    const GeometryType type = Wrap_around_util::within_world(geometry).geometryType();
    return GeometryEngine::toStringfromGeometryType(
        type == GeometryType::Line ? GeometryType::Polyline : type);
}

} // namespace VorlRuntimeQt::Request_values
