/*
 * Gives scripts access to a runtime feature table: its status and fields, queries that answer
 * later, and edits of its rows. A query is started on the live table, and its answer or error
 * comes back through the connections made in connectSignals. Edits turn each script value, a
 * Feature or its JSON, into a runtime feature, check it strictly and report a refusal as an error,
 * with "-1" or false as the result. Reading goes through anyTable, which stands in for a missing
 * table, while queries and edits go through liveTable, which throws. At the end, the factory picks
 * the wrapper class for a table or a type name.
 */
#include "runtime_qml/gdb/qml_feature_table.h"

#include "runtime_qml/base/qml_object_factory.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/geometry/plain_geometry.h"
#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qml/tasks/query/qml_query.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/gdb/tables/geodatabase_feature.h"
#include "utility_qt/plain_value.h"

#include <QTimer>

using namespace VorlRuntimeQt;

namespace {

constexpr char notInitialized[] = "The feature table is not initialized";

// Why it cannot be stored, or null.
const char* troubleWith(const QVariant& value) {
    // Only the type counts, except for dates: a text passes whatever it says, while a QDateTime
    // that is invalid is refused.
    const int type = value.userType();
    if (type == QMetaType::QVariantMap || type == QMetaType::QVariantList ||
        type == QMetaType::QStringList)
        return "is an object or a list.";
    return type == QMetaType::QDateTime && !value.toDateTime().isValid() ? "is no valid date."
                                                                         : nullptr;
}

// Whether an empty shape is meant: services write a point without a place with null or "NaN".
bool isMarkedAsEmpty(const QVariant& shape) {
    // The default of 0 makes a shape without `x`, such as a line or a polygon, count as not
    // marked. So {"x": null} and {"x": "NaN"} give true, and {"x": 5} and {"rings": []} give
    // false.
    const QVariant x = shape.toMap().value(QStringLiteral("x"), 0);
    return x.isNull() || x.userType() == QMetaType::QString;
}

void checkMembers(const QVariantMap& json) {
    static const QStringList known{"attributes", "geometry", "symbol"};
    const QStringList members = json.keys();
    // {"Name": "a"} is refused here, as its value would otherwise be lost. {"attributes": {},
    // "id": 3} only brings the warning below, and an empty object passes.
    if (!members.isEmpty() && !json.contains(known[0]) && !json.contains(known[1]))
        throw Exception("A feature has its values in `attributes` and its place in `geometry`, not "
                        "in " +
                        members.join(", "));
    for (const QString& member : members) {
        if (!known.contains(member))
            qWarning() << "A feature has no member" << member;
    }
}

bool isNoShape(const QVariant& shape) {
    return shape.isNull() || shape == QVariantMap();
}

// Whether the shape names a reference that has gone, as that of a closed page, or has none yet.
// Only a shape that names none is in the table's. An undefined member counts as left out.
bool namesLostReference(const QVariant& shape) {
    const QVariant reference = shape.toMap().value(QStringLiteral("spatialReference"));
    const auto* const object = reference.value<QObject*>();
    // A wrapper that still exists can have an empty reference, which says as little about the
    // place as none.
    if (const auto* const wrapper = qobject_cast<const QmlSpatialReference*>(object))
        return wrapper->rtSpatialReference().isEmpty();
    // This catches null and a pointer whose object has been deleted. A reference written as JSON,
    // such as {"wkid": 4326}, is neither, and passes.
    return reference.isValid() && !object &&
           (reference.isNull() || reference.userType() == QMetaType::QObjectStar);
}

// An app that has misspelt a place, or has none yet, gives null for it.
void warnOfMissingPlace(const QVariant& feature) {
    const QVariantMap json = JsonUtility::unwrapped(feature).toMap();
    const auto shape = json.find(QStringLiteral("geometry"));
    // Only a `geometry` that is present but holds nothing brings the warning. JSON without that
    // member passes silently, and so does a Feature object, which does not read as a map.
    if (shape != json.end() && isNoShape(*shape))
        qWarning("A feature is added without a place: its geometry is null, undefined or empty.");
}

// `feature.attributes.Note = "x"` changes a copy, and the row would stay as it is. An older feature
// that is written back, as an undo does it, changes the row.
void warnOfChangedCopy(const FeatureTable& table, qint64 id, const QVariant& value) {
    const auto* const wrapper =
        qobject_cast<QmlFeature*>(JsonUtility::unwrapped(value).value<QObject*>());
    const auto* const feature =
        wrapper ? qobject_cast<const GeodatabaseFeature*>(wrapper->rtFeature()) : nullptr;
    // JSON has no wrapper and is passed over here, and so is a feature whose last copy was not
    // changed.
    if (!feature || feature->beforeChanges() || !wrapper->isLastCopyChanged())
        return;
    // The row is read afresh and belongs to this function. The comparison makes sense only before
    // the update is written, as afterwards the two would be expected to agree.
    const std::unique_ptr<const Feature> stored(table.feature(id));
    if (stored && stored->attributes() == feature->attributes() &&
        stored->geometry() == feature->geometry())
        qWarning("A feature is stored as it was: only a copy of its attributes or its geometry has "
                 "changed. Call setAttributeValue, or assign the copy to the feature.");
}

// Those that were added have got an id. A script that hears of one may delete the others.
void tellIds(const QVariantList& features, const QList<qint64>& ids) {
    // All pointers are gathered before the first signal goes out. If a handler deletes a later
    // feature, its QPointer turns null and the second loop passes over it. Entries that came as
    // JSON have no wrapper and are null from the start.
    std::vector<QPointer<QmlFeature>> added;
    for (int i = 0; i < ids.size(); ++i) {
        if (ids[i] != -1)
            added.emplace_back(
                qobject_cast<QmlFeature*>(JsonUtility::unwrapped(features[i]).value<QObject*>()));
    }
    for (const auto& feature : added) {
        if (feature)
            emit feature->uniqueIdChanged();
    }
}

// A text that is no number reads as 0, and a GeoPackage may have a row of that id.
QList<qint64> rowIds(const QStringList& texts) {
    QList<qint64> ids;
    for (const QString& text : texts) {
        bool isNumber = false;
        // "12" gives 12, while "" and "12a" leave `isNumber` false. The exception comes before the
        // caller has changed any row.
        ids.append(text.toLongLong(&isNumber));
        if (!isNumber)
            throw Exception('"' + text + "\" is not the id of a feature.");
    }
    return ids;
}

} // namespace

Geometry QmlFeatureTable::geometryToStore(const QVariant& value) const {
    const QVariant shape = JsonUtility::unwrapped(value);
    // No shape is a valid value: it gives a null geometry, which stores the feature without a
    // place.
    if (isNoShape(shape))
        return {};
    const Geometry geometry = QmlGeometry::rtGeometry(shape);
    if (geometry.isNull())
        throw Exception("The feature's geometry cannot be read: " + described(shape));
    // If the table has no reference itself, there is nothing the coordinates could be mistaken
    // for, so the loss does not matter.
    if (namesLostReference(shape) && !anyTable().spatialReference().isEmpty())
        throw Exception(
            "It is not known where the feature is: the spatialReference of its geometry "
            "is empty, or the object is gone.");
    return geometry;
}

QVariantMap QmlFeatureTable::attributesToStore(const QVariant& value) {
    // The first attribute that cannot be stored refuses the whole feature, so that no row is
    // written with some of its values missing.
    const QVariantMap attributes = plainAttributes(value);
    for (auto entry = attributes.begin(); entry != attributes.end(); ++entry) {
        if (const char* const trouble = troubleWith(*entry))
            throw Exception("The attribute " + entry.key() + ' ' + trouble);
    }
    return attributes;
}

QmlFeatureTable::QmlFeatureTable(FeatureTable* table, QObject* parent, WrapperCaching caching)
    : QmlObject(parent, caching), m_table(table) {
    connectSignals();
}

void QmlFeatureTable::setFeatureTable(FeatureTable* table) {
    FeatureTable* held = m_table;
    replaceRtObject(held, table);
    m_table = table;
    if (isCaching()) // who owns the wrapper stays as it is
        setQmlObject(table, this);
    // This reads the status from the new table, so m_table has to be set before.
    connectSignals();
    // Destroying this object cancels the timer that would go on filling the array with ids of the
    // former table.
    m_growingIds.reset();
    // Queries still open were put to the former table, whose answer would not fit the new one.
    // They end with an error, so that a script is not left waiting.
    m_queryIds.giveUp(closedMeanwhile());
    m_queryFeatures.giveUp(closedMeanwhile());
    emit featureTableStatusChanged();
}

ServiceError QmlFeatureTable::closedMeanwhile() {
    return {-1, "The table was closed before it had answered.", {}};
}

void QmlFeatureTable::connectSignals() {
    // No signal is sent from here: in the constructor nobody listens yet, and setFeatureTable
    // sends it once everything is in place.
    m_status = anyTable().isInitialized() ? QmlEnums::FeatureTableStatusInitialized
                                          : QmlEnums::FeatureTableStatusUninitialized;
    if (!m_table)
        return;
    connect(m_table, &FeatureTable::initializeComplete, this,
            &QmlFeatureTable::onInitializeComplete);
    connect(m_table, &FeatureTable::editRefused, this,
            [this](const QString& reason) { raiseError(QmlEnums::CategoryParameter, reason); });

    // An error is followed by an empty completion. A handler of the first may have started the
    // next query, which the second must not end: so it is that which reports the error.
    const auto failure = std::make_shared<std::optional<ServiceError>>();
    const auto noteFailure = [failure](const QString& message) {
        qCWarning(QML_FEATURE) << "The query failed:" << message;
        failure->emplace(-1, message, QString());
    };
    connect(m_table, &FeatureTable::queryIdsError, this, noteFailure);
    connect(m_table, &FeatureTable::queryFeaturesError, this, noteFailure);
    connect(m_table, &FeatureTable::queryIdsComplete, this,
            [this, failure](const QList<qint64>& ids) {
                // The exchange empties the slot as it reads it, so that the next completion counts
                // as an answer again.
                if (const auto error = std::exchange(*failure, std::nullopt))
                    m_queryIds.fail(*error);
                else if (m_queryIds.isInProgress() && !m_growingIds)
                    completeIds(ids, {});
            });
    connect(m_table, &FeatureTable::queryFeaturesComplete, this,
            [this, failure](FeatureResult* result) {
                if (const auto error = std::exchange(*failure, std::nullopt))
                    m_queryFeatures.fail(*error);
                else if (m_queryFeatures.isInProgress()) // or it is somebody else's answer
                    m_queryFeatures.complete(QmlFeatureResult::Shared(result));
            });
    connect(
        m_table, &QObject::destroyed, this,
        [this] {
            // The connection is queued, so this runs from the event loop and not in the middle of
            // the table's destruction, when a script's handler could still reach for it.
            const ServiceError gone(-1, notInitialized, {});
            m_queryIds.fail(gone);
            m_queryFeatures.fail(gone);
        },
        Qt::QueuedConnection);
}

void QmlFeatureTable::completeIds(const QList<qint64>& ids, KeptArray array) {
    // The array is filled in pieces, and `grow` tells whether it is complete. Between two pieces
    // control returns to the event loop, so that a long list of ids does not block the user
    // interface.
    if (array.grow(this, ids)) {
        // This comes before the completion, whose handler may start the next query: with
        // m_growingIds still set, the answer to that would be ignored.
        m_growingIds.reset();
        m_queryIds.complete(ids, std::move(array));
        return;
    }
    if (!m_growingIds)
        m_growingIds = std::make_unique<QObject>();
    // m_growingIds is the context of the timer, so deleting it, as setFeatureTable does, stops the
    // remaining rounds.
    QTimer::singleShot(0, m_growingIds.get(), [this, ids, array]() { completeIds(ids, array); });
}

const FeatureTable& QmlFeatureTable::anyTable() const {
    // One empty table serves all wrappers without a table of their own. It is made at the first
    // use and lets the getters do without a check for null.
    static const FeatureTable* const none = new FeatureTable(globalLifetimeParent());
    return m_table ? *m_table : *none;
}

FeatureTable& QmlFeatureTable::liveTable() const {
    if (!m_table)
        throw Exception(notInitialized);
    return *m_table;
}

void QmlFeatureTable::onInitializeComplete(const QString& error) {
    qCDebug(QML_FEATURE) << Q_FUNC_INFO << m_table;
    const QmlEnums::FeatureTableStatus former = m_status;
    // An error outweighs what the table says of itself: with a message the status is Errored, even
    // if isInitialized gives true.
    m_status = !error.isEmpty()             ? QmlEnums::FeatureTableStatusErrored
               : anyTable().isInitialized() ? QmlEnums::FeatureTableStatusInitialized
                                            : QmlEnums::FeatureTableStatusUninitialized;
    // The message is set before the status is announced, so that a handler of the status change
    // can already read it.
    if (!error.isEmpty())
        setInitializationError(error);
    if (m_status != former)
        emit featureTableStatusChanged();
}

void QmlFeatureTable::setInitializationError(const QString& error) {
    if (std::exchange(m_initializationError, error) != error)
        emit initializationErrorChanged();
}

QQmlListProperty<QmlField> QmlFeatureTable::fields() {
    return valueList<QmlField, &QmlFeatureTable::rtFields>(this);
}

QmlField* QmlFeatureTable::field(const QString& fieldName) const {
    return newScriptObject<QmlField>(anyTable().field(fieldName));
}

void QmlFeatureTable::queryIds(const QVariant& query) {
    // The table and the query are looked up inside the function given to `start`, so a missing
    // table or an unreadable query fails as part of this query. The ids arrive later, by way of
    // queryIdsComplete.
    m_queryIds.start([&] { liveTable().queryIds(QmlQuery::rtQuery(query)); });
}

void QmlFeatureTable::queryFeatures(const QVariant& query) {
    m_queryFeatures.start([&] { liveTable().queryFeatures(QmlQuery::rtQuery(query)); });
}

QmlFeature* QmlFeatureTable::feature(const QString& featureId) const {
    return wrapOwnedFeature(anyTable().feature(Utility::fromQString(featureId)));
}

QVariantList QmlFeatureTable::features(const QStringList& featureIds) const {
    const std::unique_ptr<FeatureTableIterator> iterator(
        anyTable().features(Utility::fromQStringList(featureIds)));
    QVariantList list;
    // The iterator goes at the end of this function, but each feature lives on, as its wrapper
    // owns it. A null iterator gives an empty list.
    while (iterator && iterator->hasNext())
        list.append(QVariant::fromValue<QObject*>(wrapOwnedFeature(iterator->next())));
    m_lastFeatures.keepLatest(list, qjsEngine(this));
    return list;
}

Feature* QmlFeatureTable::rtFeature(const QVariant& value, QObject* parent) const {
    const QVariant plain = JsonUtility::unwrapped(value);
    // The feature stays with its wrapper here, and the result is null if it has gone. The JSON
    // forms below make a new feature instead, which belongs to `parent`.
    if (const auto* wrapper = qobject_cast<QmlFeature*>(plain.value<QObject*>()))
        return wrapper->rtFeature();
    if (plain.userType() == QMetaType::QVariantMap)
        return featureToStore(plain.toMap(), parent);
    // Some script values are no map themselves but can be read as one, which is tried before the
    // value is refused.
    if (const PlainValue members(plain); members.value().userType() == QMetaType::QVariantMap)
        return featureToStore(members.map(), parent);
    throw Exception("Neither a Feature nor its JSON: " + described(value));
}

// The reader of JSON skips what it does not understand, which an edit must not do without a word.
Feature* QmlFeatureTable::featureToStore(QVariantMap json, QObject* parent) const {
    checkMembers(json);
    // The geometry is taken out, so that the reader of JSON below does not see it. It is checked
    // here and set on the finished feature.
    const QVariant shape = json.take(QStringLiteral("geometry"));
    const Geometry geometry = geometryToStore(shape);
    // A null geometry means no place and passes. One that is empty though not null comes from a
    // shape that was given but holds no coordinates, and only {"x": null} or {"x": "NaN"} says
    // that this is intended.
    if (!geometry.isNull() && geometry.isEmpty() && !isMarkedAsEmpty(shape))
        throw Exception("The feature's geometry has no coordinates: " + described(shape));
    const QVariantMap attributes = attributesToStore(json.value(QStringLiteral("attributes")));
    // JSON without `attributes` stays without them, rather than getting an empty set.
    if (json.contains(QStringLiteral("attributes")))
        json[QStringLiteral("attributes")] = attributes;
    Feature* const feature = QmlFeature::rtFeature(json, parent);
    feature->setGeometry(geometry);
    // JSON has no infinite numbers, but a row that another program has written may have one.
    for (auto entry = attributes.begin(); entry != attributes.end(); ++entry) {
        if (entry->userType() == QMetaType::Double && !std::isfinite(entry->toDouble()))
            feature->setAttributeValue(entry.key(), *entry);
    }
    return feature;
}

FeatureTable& QmlFeatureTable::editableTable() const {
    if (!liveTable().isInitialized())
        throw Exception(m_table->reasonWithoutData(notInitialized));
    return *m_table;
}

// The first that is refused is null, with the reason as an error, and the last of the list.
QList<Feature*> QmlFeatureTable::rtFeatures(const QVariantList& values, QObject* parent) {
    QList<Feature*> features;
    for (const QVariant& value : values) {
        // The guard is inside the loop, so that a refusal ends the reading but keeps what came
        // before. If the second of three values is refused, the list is the first feature and a
        // null.
        features.append(guarded<Feature*>(nullptr, [&] {
            Feature* const feature = rtFeature(value, parent);
            if (!feature)
                throw Exception("The feature is gone.");
            return feature;
        }));
        if (!features.last())
            break;
    }
    return features;
}

QString QmlFeatureTable::addFeature(const QVariant& feature) {
    const QString id = addFeatures({feature}).value(0, "-1");
    if (id == "-1")
        warnOfRefusal(Q_FUNC_INFO, feature);
    return id;
}

QStringList QmlFeatureTable::addFeatures(const QVariantList& features) {
    QStringList stored = guarded(QStringList(), [&] {
        FeatureTable& table = editableTable();
        // Features made from JSON are its children and are deleted with it when this function
        // ends.
        QObject madeFromJson;
        const QList<Feature*> given = rtFeatures(features, &madeFromJson);
        // The owners are noted before the table gets the features, as it may change their parents.
        // A QPointer also notices if an owner is deleted meanwhile.
        std::vector<QPointer<QObject>> owners;
        for (const Feature* feature : given)
            owners.emplace_back(feature ? feature->parent() : nullptr);
        if (table.hasGeometry())
            std::for_each(features.begin(), features.end(), warnOfMissingPlace);
        const QList<qint64> ids = table.addFeatures(given);
        // The features are handed back, so that they last exactly as long as a script can reach
        // them.
        for (int i = 0; i < given.size(); ++i) {
            // A refused feature is null and has a null owner, so this check also keeps null from
            // being used.
            if (QObject* const owner = owners[std::size_t(i)])
                given[i]->setParent(owner);
        }
        // This comes last, because a script's handler may delete the features, and `given` is not
        // used after it.
        tellIds(features, ids);
        return Utility::toQStringList(ids);
    });
    // The result has one text for each feature given. An exception leaves the list empty, so that
    // all become "-1"; two texts for three features get one "-1" more.
    while (stored.size() < features.size())
        stored.append("-1");
    return stored;
}

bool QmlFeatureTable::updateFeature(const QString& featureId, const QVariant& feature) {
    const bool updated = updateFeatures({featureId}, {feature});
    if (!updated)
        warnOfRefusal(Q_FUNC_INFO, feature);
    return updated;
}

bool QmlFeatureTable::updateFeatures(const QStringList& featureIds, const QVariantList& features) {
    return guarded(false, [&] {
        FeatureTable& table = editableTable();
        const QList<qint64> ids = rowIds(featureIds);
        // Ids and features are matched by position, so a different number of them is refused
        // before any feature is read.
        if (ids.size() != features.size())
            throw Exception(
                QString("There are %1 features for %2 ids.").arg(features.size()).arg(ids.size()));
        QObject madeFromJson;
        const QList<Feature*> given = rtFeatures(features, &madeFromJson);
        for (int i = 0; i < ids.size(); ++i)
            warnOfChangedCopy(table, ids[i], features[i]);
        // One refused feature keeps the whole update from the table. Adding differs in this: there
        // the features before the refused one are still handed over.
        return !given.contains(nullptr) && table.updateFeatures(ids, given);
    });
}

bool QmlFeatureTable::deleteFeatures(const QStringList& featureIds) {
    // The ids are all read before the table is asked to delete, so one bad text leaves every row
    // in place.
    return guarded(false, [&] { return editableTable().deleteFeatures(rowIds(featureIds)); });
}

void QmlFeatureTable::warnOfRefusal(const char* function, const QVariant& feature) const {
    const QVariant plain = JsonUtility::unwrapped(feature);
    const auto* const wrapper = qobject_cast<QmlFeature*>(plain.value<QObject*>());
    qCWarning(QML_FEATURE) << function << "Failed:"
                           << (wrapper ? wrapper->toJsonString()
                                       : JsonUtility::toString(plain.toMap()));
}

QmlFeatureTable* QmlFeatureTableFactory::create(const QString& typeName, const QVariantMap& json,
                                                QObject* parent) {
    if (const Kind* kind = kindNamed(typeName))
        return kind->make(json, parent);
    // The values may be credentials.
    qCWarning(QML_FEATURE) << Q_FUNC_INFO << "Unhandled feature table type:" << typeName
                           << json.keys();
    return nullptr;
}

QmlFeatureTable* QmlFeatureTableFactory::create(FeatureTable* table, QObject* parent) {
    for (const Kind& kind : s_kinds) {
        // The first entry that fits wins, so a kind derived from another has to come before it in
        // s_kinds.
        if (kind.runtime->cast(table))
            return kind.wrap(table, parent);
    }
    // A table of a kind that has no entry still gets a wrapper, with the members that all tables
    // share.
    return QmlObject::getWrapper<FeatureTable, QmlFeatureTable>(table, parent);
}

const QmlFeatureTableFactory::Kind* QmlFeatureTableFactory::kindNamed(const QString& typeName) {
    for (const Kind& kind : s_kinds) {
        // The name compared is the one derived from the wrapper class, not from the runtime class.
        // The result points into s_kinds and is not the caller's to delete.
        if (QmlObjectFactory::typeName(*kind.wrapper) == typeName)
            return &kind;
    }
    return nullptr;
}
