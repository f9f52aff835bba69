/*
 * Converts an identify query between its fields, a JSON form that can be read back, and the items
 * sent to a service. Both written forms start from sharedItems() and then add what differs, such
 * as how the geometry is held. Reading is split into map, layers and time. Where an item is
 * missing, some fields keep their value and others return to a default, so reading into a used
 * object can give another result than reading into a new one.
 */
#include "runtime_qt/tasks/identify/identify_parameters.h"

#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/services/dynamic_layers/dynamic_layer_info.h"
#include "runtime_qt/tasks/identify/map_service_hits.h"
#include "runtime_qt/tasks/request_values.h"

namespace VorlRuntimeQt {
namespace {

const Literals<LayerMode> layer_modes{LayerModeAllLayers,
                                      {{LayerModeAllLayers, "all"},
                                       {LayerModeVisibleLayers, "visible"},
                                       {LayerModeTopMostLayer, "top"}},
                                      Qt::CaseInsensitive};

// The elements of an array, or of a text of objects with commas between them.
QVariantList listed_objects(const QVariant& json) {
    // The text has no brackets of its own, as toVariantMap() writes it: {"0":{}},{"1":{}} becomes
    // a list of two once they are added. A single object counts as a list of one.
    if (json.userType() == QMetaType::QString)
        return Service_json::parse("{\"list\":[" + json.toString() + "]}")["list"].toList();
    return json.userType() == QMetaType::QVariantMap ? QVariantList{json} : json.toList();
}

// An empty point or envelope does not equal itself.
bool is_same_shape(const Geometry& a, const Geometry& b) {
    // Without the second test, parameters with an empty geometry or extent could differ from a
    // fresh object, and isEmpty() would fail.
    return a == b || (a.isEmpty() && b.isEmpty());
}

} // namespace

// A new field must be added to this tuple or compared below it, or else equality and isEmpty()
// overlook it. The two lists of objects hold pointers, so they compare by address.
bool IdentifyParameters::operator==(const IdentifyParameters& other) const {
    const auto values = [](const IdentifyParameters& p) {
        return std::tuple(p.layerMode_, p.layers_, p.mapWidth_, p.mapHeight_, p.dpi_, p.tolerance_,
                          p.returnGeometry_, p.maxAllowableOffset_, p.layerDefs_, p.returnZ_,
                          p.returnM_, p.layerTimeOptions(), p.dynamicLayers(), p.precision_,
                          p.version_);
    };
    // Two times compare by value. If either is missing, the pointers are compared, which holds
    // only when both are null.
    return values(*this) == values(other) && is_same_shape(geometry_, other.geometry_) &&
           is_same_shape(mapExtent_, other.mapExtent_) &&
           (time() && other.time() ? *time() == *other.time() : time() == other.time());
}

// The definitions are copied into the fresh object so that they cannot make a difference.
// Everything else that equality covers counts, so a tolerance of 6 instead of the initial 5 makes
// this non-empty.
bool IdentifyParameters::isEmpty() const {
    IdentifyParameters empty;
    empty.layerDefs_ = layerDefs_;
    return *this == empty;
}

// The exchange resets all fields and hands back the old value, from which the definitions are then
// restored.
void IdentifyParameters::clear() {
    layerDefs_ = std::exchange(*this, {}).layerDefs_;
}

void IdentifyParameters::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void IdentifyParameters::fromVariantMap(const QVariantMap& json) {
    if (!json["geometry"].toMap().isEmpty())
        geometry_ = Request_values::Shape::read(json["geometry"]);
    const IdentifyParameters initial;
    returnGeometry_ = json.value("returnGeometry", initial.returnGeometry_).toBool();
    // toVariantMap() writes these two only along with a wanted geometry. Otherwise they keep their
    // present values here.
    if (returnGeometry_) {
        returnM_ = json["returnM"].toBool();
        returnZ_ = json["returnZ"].toBool();
    }
    // A missing item must not pass through toInt(), which would give 0 and so ask for no decimal
    // places instead of all.
    precision_ = json["geometryPrecision"].isNull() ? -1 : json["geometryPrecision"].toInt();
    maxAllowableOffset_ = json["maxAllowableOffset"].toInt();
    version_ = json["gdbVersion"].toString();
    tolerance_ = json.value("tolerance", initial.tolerance_).toInt();
    readMap(json);
    readLayers(json);
    readTime(json);
}

void IdentifyParameters::readMap(const QVariantMap& json) {
    // A missing item splits into one empty part, so the size test also keeps the old extent in
    // that case. The spatial reference is read only together with an extent.
    if (const QStringList box = json["mapExtent"].toString().split(','); box.size() >= 4) {
        mapExtent_ = {box[0].toDouble(), box[1].toDouble(), box[2].toDouble(), box[3].toDouble(),
                      Request_values::Reference::read(json["sr"])};
    }
    if (const QStringList image = json["imageDisplay"].toString().split(','); image.size() >= 3) {
        mapWidth_ = image[0].toInt();
        mapHeight_ = image[1].toInt();
        dpi_ = image[2].toInt();
    }
}

// The text holds a mode and perhaps ids: "visible:0,2" gives the visible layers with ids 0 and 2,
// and "top" gives a mode alone.
void IdentifyParameters::readLayers(const QVariantMap& json) {
    const QString layers = json["layers"].toString();
    layerMode_ = layer_modes.value(layers.section(':', 0, 0));
    layers_.clear();
    // Without this test, a text with no colon would yield one empty part, which toInt() turns into
    // layer 0.
    if (layers.contains(':')) {
        for (const QString& id : layers.section(':', 1).split(','))
            layers_.append(id.toInt());
    }
    if (json.contains("layerDefs"))
        layerDefs_ = Layer_definitions::read(json["layerDefs"]);

    // Unlike the definitions above, dynamic layers are dropped even if the JSON has none.
    dynamicLayers_.point_to({});
    for (const QVariant& element : json["dynamicLayers"].toList()) {
        const QVariantMap members = element.toMap();
        // A plain info would drop how the layer is drawn, which decides what can be hit.
        if (members.contains("drawingInfo") || members.contains("layerTimeOptions"))
            dynamicLayers_.own(new DynamicLayerInfo)->fromVariantMap(members);
        else if (!members.isEmpty())
            dynamicLayers_.own(new LayerInfo)->fromVariantMap(members);
    }
}

void IdentifyParameters::readTime(const QVariantMap& json) {
    // Two times form a range, so 1000 and 2000 give 1000 to 2000. Any other number of them gives
    // the first as both start and end.
    if (const QList<qint64> times = Request_values::Ids::read(json["time"]); !times.isEmpty())
        time_.own(new TimeExtent(TimeExtent::Core{times[0], times[times.size() == 2 ? 1 : 0]}));
    if (!json.contains("layerTimeOptions"))
        return;
    timeOptions_.point_to({});
    for (const QVariant& element : listed_objects(json["layerTimeOptions"])) {
        // One object may cover several layers, keyed by layer. Each entry is wrapped in a map of
        // its own, so that every layer gets its own options object.
        const QVariantMap layers = element.toMap();
        for (auto layer = layers.begin(); layer != layers.end(); ++layer)
            timeOptions_.own(new LayerTimeOptions)->fromVariantMap({{layer.key(), layer.value()}});
    }
}

QString IdentifyParameters::layersText(bool withIds) const {
    const QString mode = layer_modes.text(layerMode_, "all");
    if (!withIds || layers_.isEmpty())
        return mode;
    return mode + ':' + Request_values::Ids::write({layers_.begin(), layers_.end()}).toString();
}

QVariantMap IdentifyParameters::sharedItems(int dpi) const {
    const auto [xmin, ymin, xmax, ymax] = mapExtent_.box();
    QStringList bounds;
    // The order is the one readMap() expects. Fixed notation keeps large projected coordinates
    // exact enough: -13046167.5 becomes "-13046167.500000", where the default format would give
    // "-1.30462e+07".
    for (const double bound : {xmin, ymin, xmax, ymax})
        bounds.append(QString::number(bound, 'f', 6));
    QVariantMap items{{"tolerance", tolerance_},
                      {"mapExtent", bounds.join(',')},
                      {"imageDisplay", QString("%1,%2,%3").arg(mapWidth_).arg(mapHeight_).arg(dpi)},
                      {"returnGeometry", returnGeometry_}};
    // A positive id is sent as a plain number. A reference without one is written out in full, and
    // an empty one adds no item.
    if (const SpatialReference& reference = mapExtent_.spatialReference(); reference.wkid() > 0)
        items["sr"] = reference.wkid();
    else if (!reference.isEmpty())
        items["sr"] = Request_values::Reference::write(reference);
    if (!layerDefs_.isEmpty())
        items["layerDefs"] = Layer_definitions::as_object(layerDefs_);
    if (time())
        items["time"] = time()->toString();
    if (const QList<LayerInfo*> layers = dynamicLayers(); !layers.isEmpty())
        items["dynamicLayers"] = LayerInfo::requestValue(layers);
    return items;
}

QString IdentifyParameters::toJson() const {
    return JSON_helper::variant_map_to_JSON(toVariantMap());
}

QVariantMap IdentifyParameters::toVariantMap() const {
    QVariantMap json = sharedItems(dpi_);
    // Layer ids are left out beside dynamic layers, so reading this form back leaves the list of
    // ids empty. A precision of -1 is written as it is, unlike in a request.
    json.insert({{"layers", layersText(dynamicLayers().isEmpty())},
                 {"geometryPrecision", precision_},
                 {"maxAllowableOffset", maxAllowableOffset_},
                 {"gdbVersion", Service_json::text(version_)}});
    if (!geometry_.isEmpty()) {
        // The shape is written as text, but fromVariantMap() looks for a map here, so the text is
        // parsed again.
        json["geometry"] = Service_json::parse(Request_values::Shape::write(geometry_).toString());
        json["geometryType"] = Request_values::Shape::type_of(geometry_);
    }
    if (returnGeometry_)
        json.insert({{"returnM", returnM_}, {"returnZ", returnZ_}});
    // The objects are joined by commas without brackets, which listed_objects() adds on reading.
    // Layers without time options are skipped, and if none remain there is no item.
    QStringList options;
    for (const LayerTimeOptions* layer : layerTimeOptions()) {
        if (layer->timeOptions())
            options.append(layer->toJson());
    }
    if (!options.isEmpty())
        json["layerTimeOptions"] = options.join(',');
    return json;
}

// Here the geometry stays a text, and the layer ids are sent even beside dynamic layers.
QVariantMap IdentifyParameters::requestItems(int screenDpi) const {
    QVariantMap items = sharedItems(screenDpi);
    items.insert({{"geometryType", Request_values::Shape::type_of(geometry_)},
                  {"geometry", Request_values::Shape::write(geometry_)},
                  {"layers", layersText(true)},
                  {"returnZ", returnZ_},
                  {"returnM", returnM_}});
    if (const QList<LayerTimeOptions*> options = layerTimeOptions(); !options.isEmpty())
        items["layerTimeOptions"] = LayerTimeOptionsCollection::requestValue(options);
    if (precision_ != -1)
        items["geometryPrecision"] = precision_;
    if (!version_.isEmpty())
        items["gdbVersion"] = version_;
    return items;
}

} // namespace VorlRuntimeQt
