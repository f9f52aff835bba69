/*
 * Turns the parameters of a find into the items of a request and into a readable text. The request
 * items are the measure for the rest: operator== compares two such maps and toString prints one,
 * so a value that generateRequestParams leaves out makes no difference to equality either.
 */
#include "runtime_qt/geocode/locator_find_parameters.h"

#include "runtime_qt/geocode/locator_results.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/tasks/request_values.h"

namespace VorlRuntimeQt {

QString out_fields_item(const QStringList& names) {
    return names.isEmpty() ? "*" : names.join(',');
}

bool LocatorFindParameters::isEmpty() const {
    return text_.isEmpty() && source_country_.isEmpty() && out_fields_.isEmpty() &&
           search_extent_.isEmpty() && location_.isEmpty() && out_reference_.isEmpty() &&
           qIsNaN(distance_);
}

void LocatorFindParameters::clear() {
    // The exchange resets the whole object to its defaults and hands back the old value, from
    // which the count is restored: a limit of 0 stays 0 and does not become 10 again.
    max_locations_ = std::exchange(*this, {}).max_locations_;
}

QVariantMap LocatorFindParameters::generateRequestParams() const {
    const auto object_of = [](const Geometry& geometry) {
        return Service_json::parse(Request_values::Shape::write(geometry).toString());
    };
    QVariantMap items{{"text", Service_json::text(text_)},
                      {"outFields", out_fields_item(out_fields_)}};
    // For example, 539.5° to 540.5° in WKID 4326 goes out as 179.5° to 180.5°.
    if (search_extent_.isValid())
        // In one piece, though it may cross the edge of the world.
        items["bbox"] = Service_json::parse(GeometryEngine::geometryToJson(
            Wrap_around_util::narrowest_extent(Wrap_around_util::within_world(search_extent_))));
    if (max_locations_ > 0)
        items["maxLocations"] = max_locations_;
    if (!source_country_.isEmpty())
        items["sourceCountry"] = source_country_;
    // A reference with a positive id goes out as the bare number; one that has none but is not
    // empty is written in full.
    if (out_reference_.wkid() > 0)
        items["outSR"] = out_reference_.wkid();
    else if (!out_reference_.isEmpty())
        items["outSR"] = Request_values::Reference::write(out_reference_);
    if (!qIsNaN(distance_) && !location_.isEmpty()) {
        items["distance"] = distance_;
        items["location"] = object_of(location_);
    }
    return items;
}

QString LocatorFindParameters::toString() const {
    const auto id_of = [](const SpatialReference& reference) {
        return QString::number(std::max(reference.wkid(), 0));
    };
    const QString extent = QString("{%1,%2,%3,%4}")
                               .arg(search_extent_.xMin())
                               .arg(search_extent_.yMin())
                               .arg(search_extent_.xMax())
                               .arg(search_extent_.yMax());
    // Nested objects such as bbox have no text form, so they show as "(bbox,)". The texts go into
    // one arg() call, because chained calls would also replace a "%1" within the user's text.
    return QString("FindParameters [params={%1}, text=%2, maxLocations=%3, sourceCountry=%4, "
                   "searchExtent=%5, inSR=%6, outSR=%7, outFields=%8]")
        .arg(dump_texts(read_texts(generateRequestParams())), text_,
             QString::number(max_locations_), source_country_, extent,
             id_of(search_extent_.spatialReference()), id_of(out_reference_),
             out_fields_.join(','));
}

} // namespace VorlRuntimeQt
