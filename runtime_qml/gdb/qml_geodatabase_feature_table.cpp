// How a GeodatabaseFeatureTable is bound, described and edited.

#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"

#include "runtime_qml/base/lent_parts.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/geometry/geometry_engine.h"

#include <QFileInfo>

using namespace VorlRuntimeQt;
using LocalTable = QmlGeodatabaseFeatureTable;

namespace {

// Reads the exception that is being handled, so it may be called only from within a catch block.
void logUnlistedEdits() {
    qCWarning(QML_GEODATABASE) << "Cannot list the edits:" << message_of_current_exception();
}

// A feature that has a parent already is left to that parent and wrapped by the factory. One
// without a parent, or null, goes to wrapOwnedFeature instead.
QmlFeature* wrapNewFeature(Feature* feature) {
    return feature && feature->parent() ? QmlFeatureFactory::create(feature)
                                        : wrapOwnedFeature(feature);
}

} // namespace

LocalTable::QmlGeodatabaseFeatureTable(Table* table, QObject* parent)
    : QmlFeatureTable(table, parent, wrapperCaching) {
    // An open table has the id and the name of its layer, of which the application gave one.
    for (const auto changed :
         {&LocalTable::featureServiceLayerIdChanged, &LocalTable::featureServiceLayerNameChanged})
        connect(this, &LocalTable::geodatabaseFeatureTableValidChanged, this, changed);
    // A new description can change the rows and the extent too, so tellRows follows each status
    // change, including those that come from the runtime table's `described`.
    connect(this, &LocalTable::featureTableStatusChanged, this, &LocalTable::tellRows);
    connectSignals();
}

// The runtime table is made before this object exists, so it gets its parent only afterwards. As a
// child it is deleted with the wrapper.
LocalTable::QmlGeodatabaseFeatureTable(QObject* parent) : LocalTable(new Table, parent) {
    rtFeatureTable()->setParent(this);
    setupNewRtPtr(rtFeatureTable());
}

LocalTable::QmlGeodatabaseFeatureTable(const QVariantMap& json, QObject* parent)
    : LocalTable(parent) {
    LocalTable::setJson(json);
}

// The cast is unchecked: it relies on the factory making a wrapper of this class, or of one
// derived from it, for such a table.
LocalTable* LocalTable::wrapperOf(Table* table) {
    return static_cast<LocalTable*>(QmlFeatureTableFactory::create(table));
}

GeodatabaseFeatureTable& LocalTable::table() const {
    if (Table* const own = rtGeodatabaseFeatureTable())
        return *own;
    if (!m_standIn) {
        auto* const self = const_cast<LocalTable*>(this);
        m_standIn = new Table(self);
        self->connectOperations(m_standIn);
    }
    return *m_standIn;
}

// To be called once for each runtime table, as the constructor and setFeatureTable do. A second
// call for the same one would connect everything twice.
void LocalTable::connectSignals() {
    Table* const sender = rtGeodatabaseFeatureTable();
    if (!sender)
        return;
    connectOperations(sender);
    connect(sender, &Table::edited, this, &LocalTable::tellRows);
    connect(sender, &Table::described, this, &LocalTable::featureTableStatusChanged);
    connect(sender, &Table::lost, this,
            [this](const QString& reason) { raiseError(QmlEnums::CategoryProperty, reason); });
    // A failed initialization is not told here, as the table is no more valid than before.
    connect(sender, &Table::initializeComplete, this, [this](const QString& error) {
        if (error.isEmpty())
            emit geodatabaseFeatureTableValidChanged();
    });
}

// Maps may be bound to the extent, and would jump back to it after an edit that leaves it alone.
void LocalTable::tellRows() {
    // A script that handles rowsChanged may delete this object, after which no member may be
    // touched.
    const QPointer<QObject> alive(this);
    emit rowsChanged();
    if (!alive)
        return;
    // With nobody listening, the extent need not be worked out. The old value is dropped, as it
    // would be out of date by the time that someone listens again.
    if (!isSignalConnected(QMetaMethod::fromSignal(&LocalTable::extentChanged)))
        return m_toldExtent.reset();
    // The new extent is stored before the signal, so a binding that reads it again finds it
    // recorded. If none was recorded, the signal is sent to be sure; if the old and the new read
    // alike, it is not.
    const auto former = std::exchange(m_toldExtent, table().extent());
    if (!former || !readsAlike(*m_toldExtent, *former))
        emit extentChanged();
}

void LocalTable::setFeatureTable(Table* table) {
    // A guarded pointer, as the former table may be gone already, or may go while the steps below
    // send their signals.
    const QPointer<Table> former = rtGeodatabaseFeatureTable();
    if (former)
        table->succeed(*former);
    QmlFeatureTable::setFeatureTable(table);
    connectSignals();
    if (former)
        connectEdits(former); // its edits are done, and it is about to tell
    // Only the queries are given up. Edits of attachments that the former table has taken on still
    // report their results, through the connection made just above.
    m_infos.giveUp(closedMeanwhile());
    m_retrieve.giveUp(closedMeanwhile());
    m_related.giveUp(closedMeanwhile());
    if (former && *former->place() != former)
        emit former->replaced();
    // Sent even if the new table is unbound, so that bindings read again. The id and the name of
    // the layer are told along with it.
    emit geodatabaseFeatureTableValidChanged();
}

QmlGeodatabase* LocalTable::geodatabase() {
    // A geodatabase made here is a child without a connection in m_opening. Until it has a runtime
    // geodatabase, each read tries again to give it that of the table. One that came through
    // follow, or that has its runtime geodatabase, is handed out as it is.
    if (!m_geodatabase)
        m_geodatabase = new QmlGeodatabase(this);
    else if (!isParentOf(m_geodatabase) || m_opening || m_geodatabase->rtGeodatabase())
        return LentParts::lend(this, "geodatabase", m_geodatabase.data(),
                               20); // each has a file open
    m_geodatabase->setGeodatabase(table().geodatabase());
    return m_geodatabase;
}

void LocalTable::setGeodatabase(QmlGeodatabase* geodatabase) {
    if (!geodatabase) {
        // Null changes nothing if there is no geodatabase to leave, if it was left already, or if
        // the table has neither layer id nor name and so could not be found again.
        if (!m_geodatabase || m_geodatabase == m_noGeodatabase || !isDeclared())
            return;
        if (!m_noGeodatabase || !m_noGeodatabase->path().isEmpty())
            m_noGeodatabase = new QmlGeodatabase(this);
        geodatabase = m_noGeodatabase;
    }
    // Compared first, because follow overwrites m_geodatabase. The signal comes last, so that its
    // listeners find the table already gone over.
    const bool isOther = geodatabase != m_geodatabase;
    follow(geodatabase);
    goOver();
    if (isOther)
        emit geodatabaseChanged();
}

// QML assigns in any order: the path may come after this.
void LocalTable::follow(QmlGeodatabase* geodatabase) {
    m_geodatabase = geodatabase;
    // Otherwise the geodatabase that was left would still make this table go over whenever it
    // opens a file.
    disconnect(m_opening);
    m_opening = connect(&geodatabase->news(), &OpenedFileNews::opened, this, &LocalTable::goOver);
}

void LocalTable::setFeatureServiceLayerId(int layerId) {
    const int former = featureServiceLayerId();
    // Compared with the id of the open table. If layer 3 is open, 3 only records the id, while 5
    // looks for another table. An unbound table gets to bind either way.
    const bool isOpen = layerId == former;
    m_layerId = layerId;
    isOpen ? bind(false) : exchange(QString::number(layerId), false);
    tellIfOther(former, featureServiceLayerId(), &LocalTable::featureServiceLayerIdChanged);
}

void LocalTable::setFeatureServiceLayerName(const QString& layerName) {
    const QString former = featureServiceLayerName();
    const auto* const opened = table().geodatabase();
    // The lookup finds the table whatever the letter case, and its own spelling is then compared
    // with the open one's. So "ROADS" leaves an open table "Roads" in place.
    const auto* const named =
        opened ? opened->geodatabaseFeatureTableByLayerName(layerName) : nullptr;
    const bool isOpen = named && named->featureServiceLayerName() == former;
    m_layerName = layerName;
    isOpen ? bind(true) : exchange(layerName, true);
    tellIfOther(former, featureServiceLayerName(), &LocalTable::featureServiceLayerNameChanged);
}

// The table of another layer takes the place of one that is open.
void LocalTable::exchange(const QString& layer, bool preferName) {
    QmlGeodatabase* const opened = m_geodatabase;
    // A table that is not open yet can still be bound itself, so nothing needs to be exchanged.
    if (!opened || !table().isInitialized())
        return bind(preferName);
    // bindAnew prefers an id, and the old one would find the very table that is to be left. The id
    // stays cleared even if the name is not found, so files opened later are searched by the name.
    if (preferName)
        m_layerId = -1;
    // The open table is replaced only once the other has been found. If it is not, the open one
    // stays and an error is raised.
    if (!bindAnew(*opened))
        missLayer(*opened, layer);
}

// To the file that the geodatabase has open. A runtime table binds only once, so another takes its
// place, which is also how layers notice.
void LocalTable::goOver() {
    QmlGeodatabase* const opened = m_geodatabase;
    // Kept once set, because a table that has ended may no longer count as initialized, and would
    // then be taken for one that was never bound. It is cleared when there is a file to go over
    // to.
    m_isClosed |=
        isDeclared() && table().isInitialized() && table().geodatabase() != opened->rtGeodatabase();
    if (!m_isClosed)
        return bind(false);
    // The geodatabase has no file, so the table ends but keeps its place. m_isClosed stays set,
    // and the next file opened leads past this point.
    if (opened->path().isEmpty())
        return table().end();
    m_isClosed = false;
    const QPointer<Table> former = rtGeodatabaseFeatureTable(); // which features may still hold
    // Without such a layer in the new file, an unbound table takes the place, so that no rows of
    // the old file are shown.
    if (!bindAnew(*opened))
        setFeatureTable(new Table(this));
    // Ended only after its successor is in place, so that whoever changes over never finds an
    // ended table there.
    if (former)
        former->end();
    bind(false); // or says what is missing
}

void LocalTable::bind(bool preferName) {
    if (!m_geodatabase || !rtFeatureTable())
        return;
    if (m_layerId != -1 && !preferName)
        table().setGeodatabaseWithLayerId(m_geodatabase->rtGeodatabase(), m_layerId);
    else if (!m_layerName.isEmpty())
        table().setGeodatabaseWithLayerName(m_geodatabase->rtGeodatabase(), m_layerName);
    else
        return;
    // The table goes on waiting, but a layer that shows it must not hold up its map.
    if (!m_geodatabase || table().isInitialized())
        return;
    // The table is still unbound, and the reason is chosen from the state of the geodatabase: open
    // but without the layer, locked, or not opened at all. Only the first also raises an error;
    // the others just mark the table as missing.
    const QString path = m_geodatabase->path();
    if (m_geodatabase->valid())
        missLayer(*m_geodatabase,
                  m_layerId != -1 && !preferName ? QString::number(m_layerId) : m_layerName);
    else if (m_geodatabase->isLocked())
        table().setMissing(path +
                           " is in use by another program, or the disk is full. It opens once "
                           "that has ended.");
    else
        table().setMissing(path.isEmpty()            ? QString() // it may be still to come
                           : QFileInfo::exists(path) ? path + " cannot be opened as a geodatabase."
                                                     : "There is no geodatabase at " + path);
}

void LocalTable::missLayer(const QmlGeodatabase& geodatabase, const QString& layer) {
    // The text is put together first, as the signals sent below may end the geodatabase or this
    // object.
    const QString reason = geodatabase.path() + " has no table of the layer \"" + layer + '"';
    const QPointer<LocalTable> alive(this);
    // After a failed exchange the open table is still good, so it is not marked as missing and
    // only the error is raised.
    if (!table().isInitialized())
        table().setMissing(reason);
    if (alive)
        raiseError(QmlEnums::CategoryProperty, reason);
}

// A runtime table binds only once, and has only one wrapper to take its results.
bool LocalTable::bindAnew(QmlGeodatabase& geodatabase) {
    // Looks for the layer by the current m_layerId or m_layerName, which callers must set first.
    // If it isn't found, the trial table is deleted on return and nothing has changed.
    auto other = std::make_unique<Table>(this);
    if (m_layerId != -1)
        other->setGeodatabaseWithLayerId(geodatabase.rtGeodatabase(), m_layerId);
    else
        other->setGeodatabaseWithLayerName(geodatabase.rtGeodatabase(), m_layerName);
    if (!other->isInitialized())
        return false;
    // Comes before setFeatureTable, whose signals may lead scripts to read the geodatabase.
    follow(&geodatabase);
    setFeatureTable(other.release());
    return true;
}

QVariantMap LocalTable::json() const {
    qCDebug(QML_GEODATABASE) << Q_FUNC_INFO << "No JSON read property";
    return {};
}

void LocalTable::setJson(const QVariantMap& json) {
    auto* const given = qobject_cast<QmlGeodatabase*>(json["geodatabase"].value<QObject*>());
    // A key that is left out clears its value: {"layerId": 3} gives the id 3 and an empty name.
    m_layerId = json.value("layerId", -1).toInt();
    m_layerName = json["layerName"].toString();

    // Without such a layer there, the table stays what it is.
    if (given && table().isInitialized() && !bindAnew(*given))
        emit geodatabaseChanged();
    else if (given)
        setGeodatabase(given);
    emit featureServiceLayerIdChanged();
    emit featureServiceLayerNameChanged();
}

QmlEnvelope* LocalTable::extent() const {
    const Envelope extent = table().extent();
    // Recorded only if nothing is yet. If each read replaced it, a read between an edit and
    // tellRows would hide the change, and bindings that had read earlier would not be told.
    if (!m_toldExtent)
        m_toldExtent = extent;
    return newScriptObject<QmlEnvelope>(extent);
}

QString LocalTable::geometryTypeString() const {
    return GeometryEngine::toStringfromGeometryType(table().geometryType());
}

QmlSpatialReference* LocalTable::spatialReference() {
    const SpatialReference reference = table().spatialReference();
    // The wrapper is kept while the reference is the same. One that is replaced is not deleted
    // here, but stays a child of the table, as scripts may still hold it.
    if (!m_spatialReference || m_spatialReference->rtSpatialReference() != reference)
        m_spatialReference = new QmlSpatialReference(reference, this);
    return m_spatialReference;
}

QmlEditFieldsInfo* LocalTable::editFieldsInfo() const {
    return newScriptObject<QmlEditFieldsInfo>(table().editFieldsInfo());
}

QmlOwnershipBasedAccessControlForFeatures*
LocalTable::ownershipBasedAccessControlForFeatures() const {
    return newScriptObject<QmlOwnershipBasedAccessControlForFeatures>(
        table().ownershipBasedAccessControlForFeatures());
}

QQmlListProperty<QmlField> LocalTable::editableAttributeFields() {
    // The values come from the private member named in the template arguments. The three lists
    // below work alike.
    return valueList<QmlField, &LocalTable::rtEditableFields>(this);
}

QQmlListProperty<QmlFeatureType> LocalTable::featureTypes() {
    return valueList<QmlFeatureType, &LocalTable::rtTypes>(this);
}

QQmlListProperty<QmlFeatureTemplate> LocalTable::featureTemplates() {
    return valueList<QmlFeatureTemplate, &LocalTable::rtTemplates>(this);
}

QQmlListProperty<QmlRelationship> LocalTable::relationships() {
    return valueList<QmlRelationship, &LocalTable::rtRelationships>(this);
}

QmlFeatureType* LocalTable::featureType(const QString& typeId) const {
    return newScriptObject<QmlFeatureType>(table().featureType(typeId));
}

// The argument picks the list, addedFeatures or updatedFeatures of the runtime table. Each feature
// is copied into a map and then deleted, so the result depends on no runtime object. A null
// iterator gives an empty list.
QVariantList LocalTable::changedFeatures(GeodatabaseFeatureTableIterator* (Table::*list)()
                                             const) const {
    QVariantList features;
    try {
        const std::unique_ptr<FeatureTableIterator> iterator((table().*list)());
        while (iterator && iterator->hasNext()) {
            if (const std::unique_ptr<Feature> feature{iterator->next()})
                features.append(QmlFeature::toVariantMap(feature.get(), {}));
        }
    } catch (const std::exception&) {
        // QML reads this as a property, so the exception must not get out. What was read before it
        // stays: if the fourth feature fails, the first three are returned.
        logUnlistedEdits();
    }
    return features;
}

// Unlike changedFeatures this gives all or nothing, as the ids come in a single call.
QStringList LocalTable::deletedFeatures() const {
    try {
        return Utility::toQStringList(table().deletedFeatures());
    } catch (const std::exception&) {
        logUnlistedEdits();
        return {};
    }
}

QmlFeature* LocalTable::createFeatureWithTemplate(QmlFeatureTemplate* featureTemplate,
                                                  const QVariant& geometry) {
    // Checked first, because rtValue below is called through the pointer.
    if (!isGiven(featureTemplate, "feature template"))
        return nullptr;
    // The geometry is converted inside the guarded call, so that a failure there is handled like
    // one of the creation itself.
    return guarded<QmlFeature*>(nullptr, [&] {
        return wrapNewFeature(table().createFeatureWithTemplate(featureTemplate->rtValue(),
                                                                geometryToStore(geometry)));
    });
}

QmlFeature* LocalTable::createFeatureWithType(QmlFeatureType* featureType,
                                              const QVariant& geometry) {
    if (!isGiven(featureType, "feature type"))
        return nullptr;
    return guarded<QmlFeature*>(nullptr, [&] {
        return wrapNewFeature(
            table().createFeatureWithType(featureType->rtValue(), geometryToStore(geometry)));
    });
}

// The parent is passed to the runtime's feature, and wrapNewFeature then decides by the feature's
// parent who owns it.
QmlFeature* LocalTable::createNewFeature(QObject* parent) {
    return wrapNewFeature(table().createNewFeature(parent));
}

QmlFeature* LocalTable::createNewFeature(const QVariant& attributes, const QVariant& geometry,
                                         QObject* parent) {
    return guarded<QmlFeature*>(nullptr, [&] {
        return wrapNewFeature(table().createNewFeature(attributesToStore(attributes),
                                                       geometryToStore(geometry), parent));
    });
}

QmlEditInfo* LocalTable::editInfo(const QVariant& feature, QmlEnums::ActionType action) {
    return newScriptObject<QmlEditInfo>(guarded(EditInfo(), [&] {
        // Parent of a feature that rtFeature has to make from JSON. It lives until the answer has
        // been taken, and then deletes that feature.
        QObject madeFromJson;
        return table().editInfo(rtFeature(feature, &madeFromJson), action);
    }));
}

QmlEditCapabilities* LocalTable::editCapabilities(const QVariant& feature) {
    // The fallback allows nothing, so a feature that cannot be read or judged never seems
    // editable.
    return newScriptObject<QmlEditCapabilities>(guarded(EditCapabilities{false, false, false}, [&] {
        QObject madeFromJson;
        return table().editCapabilities(feature.isNull() ? nullptr
                                                         : rtFeature(feature, &madeFromJson));
    }));
}
