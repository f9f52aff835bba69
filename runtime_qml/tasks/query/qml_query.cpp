/*
 * Turns what a script gives for a query into a runtime Query, and offers such a query to QML as
 * properties. rtQuery sorts the members of a plain object into request JSON and QML properties,
 * reads the JSON first and then writes the properties over it. The helpers before it bring plain
 * objects and statistics into JSON form and check that the JSON can be read. An unreadable
 * geometry or spatial reference throws, while an unknown member only brings a warning.
 */
#include "runtime_qml/tasks/query/qml_query.h"

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/geometry/plain_geometry.h"
#include "runtime_qt/core/exception.h"
#include "utility_qt/plain_value.h"

using namespace VorlRuntimeQt;

namespace {

// Returns the JSON with plain members, or throws. Both rtQuery and setJson read their JSON through
// this check.
QVariantMap readableQuery(const QVariantMap& json) {
    const PlainValue members(withPlainMembers(json));
    if (members.isRefused())
        throw Exception("The query cannot be read: " + members.refusal());
    const QVariantMap plain = members.map();
    const QVariant shape = plain.value(QStringLiteral("geometry"));
    // Null, an empty object and an empty text all stand for no geometry, and need no trial.
    if (shape.isNull() || shape == QVariantMap() || shape == QString())
        return plain;
    // A trial query with the geometry alone shows whether it can be read. If it is null
    // afterwards, the real query would lose this filter unnoticed and find too much.
    Query filter;
    filter.fromVariantMap({{QStringLiteral("geometry"), shape}});
    if (filter.geometry().isNull())
        throw Exception("The geometry of the query cannot be read.");
    return plain;
}

// Gives the members of JSON what a script has written as plain objects into properties that have
// objects.
void takePlainObjects(QVariantMap& properties, QVariantMap& json) {
    // Moves a plain value out of the properties. For a missing value, null or an object it returns
    // an invalid variant and leaves the entry, so that rtQuery still writes it as a property.
    const auto take = [&](const char* name) {
        const QVariant value = JsonUtility::unwrapped(properties.value(name));
        if (value.isNull() || value.value<QObject*>())
            return QVariant();
        properties.remove(name);
        return value;
    };
    if (const QVariant reference = take("outSpatialReference"); reference.isValid())
        json["outSR"] = reference;
    if (const QVariant layer = take("dynamicLayerInfo"); layer.isValid())
        json["layer"] = layer;
    if (const QVariant time = take("timeExtent"); time.isValid()) {
        // A temporary wrapper reads the members as QML properties, and its runtime object then
        // writes them in the form that the JSON needs.
        QmlTimeExtent extent;
        extent.setProperties(time.toMap());
        json["time"] = extent.rtObject()->toString();
    }
}

// "Height DESC", "Height ASC" or "Height".
QPair<QString, OrderByFields> orderOfText(const QString& text) {
    // The last word may be the direction and all before it is the name, so "Floor Area DESC" gives
    // "Floor Area" and "DESC".
    const QString whole = text.trimmed(), name = whole.section(' ', 0, -2).trimmed();
    const QString direction = whole.section(' ', -1).toUpper();
    // A single word leaves the name empty, and another last word belongs to the name. So "Height",
    // "DESC" and "Floor Area" are each taken whole, in ascending order.
    if (name.isEmpty() || (direction != "ASC" && direction != "DESC"))
        return {whole, OrderByFieldsAscending};
    return {name, Query::toOrderByFields(direction)};
}

// Brings each statistic of a list into JSON. Wrappers and plain objects with the QML names are
// converted, while other elements pass unchanged, such as those already in the form of a request.
QVariant jsonOfStatistics(const QVariant& value) {
    QVariantList list = value.toList();
    for (QVariant& element : list) {
        const QVariant plain = JsonUtility::unwrapped(element);
        if (const auto* wrapper = qobject_cast<QmlOutStatistics*>(plain.value<QObject*>())) {
            element = wrapper->json();
        } else if (plain.toMap().contains("statisticsType")) { // "statisticType" in a request
            QmlOutStatistics statistic;
            statistic.setProperties(plain.toMap());
            element = statistic.json();
        }
    }
    return list;
}

} // namespace

QString QmlOutStatistics::statisticsTypeString() const {
    return OutStatistics::statisticsTypeToString(m_value.statisticsType());
}

QmlQuery::QmlQuery(const QVariantMap& properties, QObject* parent) : QmlValue(parent) {
    setProperties(properties);
}

// A wrapper or null goes straight to rtValueOf. A map is taken apart, and as its properties are
// written last, they win over JSON that sets the same thing.
Query QmlQuery::rtQuery(const QVariant& argument) {
    const QVariant plain = JsonUtility::unwrapped(argument);
    if (!plain.isNull() && plain.userType() != QMetaType::QVariantMap &&
        !qobject_cast<QmlQuery*>(plain.value<QObject*>())) // an empty query would find everything
        throw Exception("Neither a Query nor its JSON: " + described(argument));
    if (plain.userType() != QMetaType::QVariantMap)
        return rtValueOf(plain);
    QVariantMap json = plain.toMap();
    QVariantMap properties; // those that the JSON has not, or in another form
    // keys() returns a list of its own, so the loop may take members out of the map.
    for (const QString& name : json.keys()) {
        const QMetaProperty property =
            staticMetaObject.property(staticMetaObject.indexOfProperty(name.toUtf8()));
        // The name orderByFields occurs in both forms. A list with entries is taken for the QML
        // property, while a text such as "Height DESC" makes no list and stays in the JSON.
        const bool isInJson = Query::isRequestItem(name) &&
                              (name != "orderByFields" || json[name].toList().isEmpty());
        if (!isInJson && !property.isValid())
            qWarning() << "A query has no member" << name;
        else if (!isInJson && property.isWritable() && name != "json")
            properties.insert(name, json.take(name));
    }
    // Has to follow the loop, which has put these plain objects among the properties, and precede
    // the reading of the JSON, which gets them.
    takePlainObjects(properties, json);
    if (json.contains("outStatistics"))
        json["outStatistics"] = jsonOfStatistics(json["outStatistics"]);
    QmlQuery query(rtValueOf(readableQuery(json)));
    // A reference was given, yet the query has none after reading, so it was not understood. Going
    // on would give coordinates in another reference than the script asked for.
    if (const QVariant reference = json.value("outSR");
        !reference.isNull() && reference != QString() && reference != QVariantMap() &&
        query.rtValue().outSpatialReference().isEmpty())
        throw Exception("The query's spatial reference cannot be read: " + described(reference));
    for (auto entry = properties.begin(); entry != properties.end(); ++entry) {
        // A value that does not fit its property is skipped with a warning, and the others are
        // still written.
        if (!query.metaProperty(entry.key().toUtf8()).write(&query, entry.value()))
            qWarning() << "A query's" << entry.key() << "cannot be" << entry.value();
    }
    return query.rtValue();
}

void QmlQuery::setJson(const QVariantMap& json) {
    // The check runs before QmlValue::setJson, so JSON that it refuses leaves the former query in
    // place.
    succeeds([&] { QmlValue::setJson(readableQuery(json)); }, QmlEnums::CategoryProperty);
}

QmlGeometry* QmlQuery::geometry() const {
    return writablePart(this, "geometry", QmlGeometryFactory::create(m_value.geometry()));
}

void QmlQuery::setGeometry(QmlGeometry* geometry) {
    m_declared.note("geometry", this, &QmlQuery::setGeometry, geometry);
    const auto former = m_value.geometry();
    m_value.setGeometry(geometry ? geometry->rtGeometry() : Geometry());
    tellIfOther(former, m_value.geometry(), &QmlQuery::geometryChanged);
}

QString QmlQuery::spatialRelationshipString() const {
    return Query::fromSpatialRelationshipType(m_value.spatialRelationship());
}

QStringList QmlQuery::objectIds() const {
    return Utility::toQStringList(m_value.objectIds());
}

void QmlQuery::setObjectIds(const QStringList& ids) {
    // Compares the ids as texts and in order, so the same ids in another order count as a change.
    if (ids == objectIds())
        return;
    m_value.setObjectIds(Utility::fromQStringList(ids));
    emit objectIdsChanged();
}

QmlSpatialReference* QmlQuery::outSpatialReference() const {
    return writablePart(this, "outSpatialReference",
                        newScriptObject<QmlSpatialReference>(m_value.outSpatialReference()));
}

void QmlQuery::setOutSpatialReference(QmlSpatialReference* reference) {
    const bool given =
        acceptObject("outSpatialReference", &QmlQuery::setOutSpatialReference, reference);
    const auto former = m_value.outSpatialReference();
    m_value.setOutSpatialReference(given ? reference->rtSpatialReference() : SpatialReference());
    tellIfOther(former, m_value.outSpatialReference(), &QmlQuery::outSpatialReferenceChanged);
}

QmlDynamicLayerInfo* QmlQuery::dynamicLayerInfo() const {
    return getWrapper<DynamicLayerInfo, QmlDynamicLayerInfo>(m_value.dynamicLayerInfo());
}

void QmlQuery::setDynamicLayerInfo(QmlDynamicLayerInfo* value) {
    const auto* const former = m_value.dynamicLayerInfo();
    // The link deals in LayerInfo, but the value wants a DynamicLayerInfo. The cast is not checked
    // at run time: it relies on the info coming from a QmlDynamicLayerInfo, or being null.
    const auto set = [this](LayerInfo* info) {
        m_value.setDynamicLayerInfo(static_cast<DynamicLayerInfo*>(info));
    };
    if (value) {
        // The link writes the pointer through `set`; only null is written directly below.
        m_layerLink.emplace(
            value->held(), [this] { return m_value.dynamicLayerInfo(); }, set);
    } else {
        setPropertyNullWarning("dynamicLayerInfo");
        m_layerLink.reset();
        set(nullptr);
    }
    if (m_value.dynamicLayerInfo() != former)
        emit dynamicLayerInfoChanged();
}

QmlTimeExtent* QmlQuery::timeExtent() const {
    return getWrapper<TimeExtent, QmlTimeExtent>(m_value.timeExtent());
}

void QmlQuery::setTimeExtent(QmlTimeExtent* value) {
    // The comparison below is by pointer, so a change inside the same extent does not emit this
    // signal.
    const auto* const former = m_value.timeExtent();
    const auto set = [this](TimeExtent* extent) { m_value.setTimeExtent(extent); };
    if (value) {
        m_timeLink.emplace(
            value->held(), [this] { return m_value.timeExtent(); }, set);
    } else {
        setPropertyNullWarning("timeExtent");
        m_timeLink.reset();
        set(nullptr);
    }
    if (m_value.timeExtent() != former)
        emit timeExtentChanged();
}

QVariantList QmlQuery::orderByFields() const {
    QVariantList entries;
    // The entries have the shape that setOrderByFields reads, so a script can take the list,
    // change it and write it back.
    for (const auto& [name, order] : m_value.orderByFields())
        entries.append(QVariantMap{{"fieldName", name}, {"order", int(order)}});
    return entries;
}

void QmlQuery::setOrderByFields(const QVariantList& entries) {
    Query::Order order;
    // Texts and objects may be mixed in one list. Any other element is left out with a warning,
    // and the rest keep their order.
    for (const QVariant& element : entries) {
        const QVariant plain = JsonUtility::unwrapped(element);
        const QVariantMap entry = plain.toMap();
        if (plain.userType() == QMetaType::QString)
            order.append(orderOfText(plain.toString()));
        else if (plain.userType() == QMetaType::QVariantMap)
            order.append({entry["fieldName"].toString(), OrderByFields(entry["order"].toInt())});
        else
            qWarning() << "A query cannot be ordered by" << plain;
    }
    const auto former = m_value.orderByFields();
    m_value.setOrderByFields(order);
    tellIfOther(former, m_value.orderByFields(), &QmlQuery::orderByFieldsChanged);
}

QQmlListProperty<QmlOutStatistics> QmlQuery::outStatistics() {
    return objectList<&QmlQuery::statisticCount, &QmlQuery::statisticAt, &QmlQuery::appendStatistic,
                      &QmlQuery::clearStatistics>(this);
}

QmlOutStatistics* QmlQuery::statisticAt(int index) const {
    // Each read makes a new wrapper; the index must be below statisticCount().
    return newScriptObject<QmlOutStatistics>(m_value.outStatistics().at(index));
}

void QmlQuery::appendStatistic(QmlOutStatistics* statistic) {
    if (!acceptElement("outStatistics", statistic))
        return;
    // The count is taken before the statistic is added, so it is the index that the new one gets:
    // after two others, the third is noted with 2.
    m_declared.noteElement("outStatistics", statisticCount(), this, &QmlQuery::replaceStatistic,
                           statistic);
    m_value.setOutStatistics(m_value.outStatistics() << statistic->rtValue());
    emit outStatisticsChanged();
}

void QmlQuery::replaceStatistic(int index, QmlOutStatistics* statistic) {
    auto statistics = m_value.outStatistics();
    // The index dates from the append, and the list may have become shorter since, for instance
    // through new JSON.
    if (index >= statistics.size())
        return;
    statistics[index] = statistic->rtValue();
    m_value.setOutStatistics(statistics);
    emit outStatisticsChanged();
}

void QmlQuery::clearStatistics() {
    // The notes must go with the list, or a change to a former element could overwrite a newer one
    // at the same index.
    m_declared.forget("outStatistics");
    m_value.setOutStatistics({});
    emit outStatisticsChanged();
}
