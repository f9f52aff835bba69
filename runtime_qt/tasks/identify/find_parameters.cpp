/*
 * Turns a text search into request items and back through one table of rows, each of which ties an
 * item's name to a field and, where needed, to a codec for the field's form in a request. Reading,
 * writing and comparing all go through that table. Dynamic layers are objects behind links and
 * have no row, so reading, writing and the test for emptiness each handle them beside the table.
 */
#include "runtime_qt/tasks/identify/find_parameters.h"

#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/services/dynamic_layers/dynamic_layer_info.h"
#include "runtime_qt/tasks/identify/map_service_hits.h"
#include "runtime_qt/tasks/request_values.h"

namespace VorlRuntimeQt {
namespace {

struct Find_layer_ids {
    static QList<int> read(const QVariant& json) {
        const QList<qint64> ids = Request_values::Ids::read(json);
        return {ids.begin(), ids.end()};
    }
    static QVariant write(const QList<int>& ids) {
        return Service_json::text(Request_values::Ids::write({ids.begin(), ids.end()}).toString());
    }
};

struct Find_definitions : Layer_definitions {
    static QVariant write(const QMap<int, QString>& definitions) { return as_list(definitions); }
};

// NaN stands for no offset, so it becomes an invalid value rather than the text "nan".
struct Find_offset : Json_codec<double> {
    static QVariant write(double offset) {
        return qIsNaN(offset) ? QVariant() : QString::number(offset);
    }
};

struct Find_version : Json_codec<QString> {
    static QVariant write(const QString& version) {
        return version.isNull() ? QVariant() : version;
    }
};

} // namespace

const Record<FindParameters>& FindParameters::record() {
    using Row = Record<FindParameters>::Row;
    using P = FindParameters;
    const auto is_negative = [](const QVariant& number) { return number.toInt() < 0; };
    // A row that is never written gives a second name to a field that an earlier row writes. Both
    // "contains" and "containsSearchText" can fill contains_, but a request holds only the first.
    static const Record<FindParameters> rows{
        Row("searchText", &P::searchText_).keeps(),
        Row("contains", &P::contains_).keeps(),
        Row("searchFields", &P::searchFields_, Request_values::Names()).keeps(),
        Row("sr", &P::reference_, Request_values::Reference()).keeps(),
        Row("layerDefs", &P::layerDefs_, Find_definitions()).keeps().omits_empty(),
        Row("layers", &P::layerIds_, Find_layer_ids()).keeps(),
        Row("returnGeometry", &P::returnGeometry_).keeps(),
        Row("maxAllowableOffset", &P::maxAllowableOffset_, Find_offset()).keeps(),
        Row("geometryPrecision", &P::precision_).keeps().omits_if(is_negative),
        Row("returnZ", &P::returnZ_).keeps(),
        Row("returnM", &P::returnM_).keeps(),
        Row("gdbVersion", &P::version_, Find_version()).keeps(),
        Row("geodatabaseVersion", &P::version_).keeps().never_written(),
        Row("containsSearchText", &P::contains_).keeps().never_written(),
        Row("layerIds", &P::layerIds_, Find_layer_ids()).keeps().never_written(),
        Row("outputSpatialRef", &P::reference_, Request_values::Reference())
            .keeps()
            .never_written(),
    };
    return rows;
}

// Equality ignores the dynamic layers, so they are tested apart. The null test is needed as well,
// because QString treats a null text and an empty one as equal.
bool FindParameters::isEmpty() const {
    return searchText_.isNull() && dynamicLayers().isEmpty() && *this == FindParameters();
}

void FindParameters::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void FindParameters::fromVariantMap(const QVariantMap& json) {
    record().read(*this, json);
    QVariant layers = json["dynamicLayers"];
    // The parser yields a map, so a text such as [{"id":1}] is wrapped as {"list":[{"id":1}]} and
    // the list is taken out again.
    if (layers.userType() == QMetaType::QString)
        layers = Service_json::parse("{\"list\":" + layers.toString() + '}')["list"];
    // Only a list that is present replaces the layers held so far; an empty one just clears them.
    if (layers.isValid())
        dynamicLayers_.point_to({});
    for (const QVariant& element : layers.toList())
        dynamicLayers_.own(new DynamicLayerInfo)->fromVariantMap(element.toMap());
}

QVariantMap FindParameters::generateRequestParams() const {
    if (searchText_.isEmpty())
        return {};
    QVariantMap items = record().write(*this);
    for (QVariant& item : items)
        item = item.toString();
    if (const QList<LayerInfo*> layers = dynamicLayers(); !layers.isEmpty())
        items["dynamicLayers"] = JSON_helper::variant_list_to_JSON(LayerInfo::requestValue(layers));
    return items;
}

} // namespace VorlRuntimeQt
