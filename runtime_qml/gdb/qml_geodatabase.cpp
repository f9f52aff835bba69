/*
 * Gives scripts one lasting object for a local geodatabase, while the runtime Geodatabase behind
 * it is exchanged when the path or the symbology changes. Both setters go through `open`, which
 * puts the new one in place, lets declared tables go over by `m_news`, and then has it succeed the
 * former. The property signals follow only after that. Slots that run on the way may delete this
 * object, so `open` tells whether it still exists, and its callers touch no member if not.
 */
#include "runtime_qml/gdb/qml_geodatabase.h"

#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"
#include "runtime_qml/gdb/sync/qml_generate_geodatabase_parameters.h"
#include "runtime_qml/gdb/sync/qml_sync_geodatabase_parameters.h"
#include "utility_qt/file_utility.h"

using namespace VorlRuntimeQt;

QmlGeodatabase::QmlGeodatabase(QObject* parent)
    : QmlObject(parent), m_geodatabase(new Geodatabase(this)) {
    // Both setters emit `pathChanged` after opening, so a difference in edits between the two
    // files is told from here, and neither has to do it itself.
    connect(this, &QmlGeodatabase::pathChanged, this, &QmlGeodatabase::tellEdits);
}

void QmlGeodatabase::setGeodatabase(Geodatabase* geodatabase) {
    Geodatabase* held = m_geodatabase;
    replaceRtObject(held, geodatabase);
    m_geodatabase = geodatabase;
    if (!geodatabase)
        return;
    connect(geodatabase, &Geodatabase::edited, this, &QmlGeodatabase::tellEdits,
            Qt::UniqueConnection);
    connect(geodatabase, &Geodatabase::grown, &m_news, &OpenedFileNews::opened,
            Qt::UniqueConnection); // declared tables may wait for one of them
}

// Unless somebody listens, the file is left alone.
void QmlGeodatabase::tellEdits() {
    if (!isSignalConnected(QMetaMethod::fromSignal(&QmlGeodatabase::hasLocalEditsChanged)))
        return m_toldEdits.reset();
    const bool current = hasLocalEdits();
    // After a reset, `m_toldEdits` equals neither true nor false, so the first call with a
    // listener emits. From then on only a change does: once true is told, a further edit gives
    // true again and stays silent.
    if (std::exchange(m_toldEdits, current) != current)
        emit hasLocalEditsChanged();
}

void QmlGeodatabase::setPath(const QString& path) {
    const QString resolved = FileUtility::resolvedPath(path, true);
    qCDebug(QML_GEODATABASE) << Q_FUNC_INFO << path << resolved;
    // The same path is opened again if the file there has been replaced, or if the last attempt
    // failed for another reason than a lock. A locked file is left to `openUnlocked`.
    const bool isOpen = valid() && m_geodatabase->isCurrent() && resolved == rtPath();
    const bool isAwaited = isLocked() && resolved == rtPath();
    if (isOpen || isAwaited || (resolved.isEmpty() && this->path().isEmpty()))
        return;
    if (isParentOf(m_geodatabase))
        emit m_geodatabase->stopQueries();
    // The app may copy its file right after this.
    const QString trouble = m_geodatabase ? m_geodatabase->finishFile() : QString();
    // `path` falls back on this when the runtime object has no path or is gone.
    m_path = resolved;
    openAndTell(resolved, trouble);
}

void QmlGeodatabase::openUnlocked() {
    // The call is queued, so `setPath` may have opened a file in the meantime, which has to stay.
    if (!valid())
        openAndTell(path());
}

// `trouble` is that of the former file.
void QmlGeodatabase::openAndTell(const QString& path, const QString& trouble) {
    if (!open(path, useAdvancedSymbology()))
        return;
    const QPointer<QObject> alive(this);
    // A handler of this error may delete the object, hence the second check before the signals.
    if (!trouble.isEmpty())
        raiseError(QmlEnums::CategoryProperty, trouble);
    if (!alive)
        return;
    emit validChanged();
    emit pathChanged();
    emit objectChanged();
}

// False if somebody who has heard of it has deleted this.
bool QmlGeodatabase::open(const QString& path, bool useAdvancedSymbology) {
    // Null for an adopted geodatabase, for which `succeed` is then skipped. The QPointer notices
    // if the former one is deleted before that call.
    const QPointer<Geodatabase> former = isParentOf(m_geodatabase) ? m_geodatabase.data() : nullptr;
    setGeodatabase(new Geodatabase(path, useAdvancedSymbology, this));
    connect(m_geodatabase, &Geodatabase::unlocked, this, &QmlGeodatabase::openUnlocked,
            Qt::QueuedConnection); // which deletes the sender
    const QPointer<QObject> alive(this);
    emit m_news.opened();
    if (alive && former && m_geodatabase)
        m_geodatabase->succeed(*former);
    return alive;
}

void QmlGeodatabase::setUseAdvancedSymbology(bool use) {
    if (use == useAdvancedSymbology())
        return;
    // Noted first, since `open` replaces what `valid` asks. If the file is open before and after,
    // `validChanged` is left out.
    const bool wasValid = valid();
    if (!open(path(), use))
        return;
    emit useAdvancedSymbologyChanged();
    if (valid() != wasValid)
        emit validChanged();
    emit pathChanged(); // the tables are new
    emit objectChanged();
}

template <class Value>
Value QmlGeodatabase::ofReplica(Value (Geodatabase::*read)() const) {
    // QPointer has no `->*`, hence `data()`. Without a geodatabase, or when `read` throws, the
    // result is an empty Value.
    const auto work = [&] { return m_geodatabase ? (m_geodatabase.data()->*read)() : Value(); };
    return guarded(Value(), work, QmlEnums::CategoryProperty);
}

QmlEnums::SyncModel QmlGeodatabase::syncModel() {
    return ofReplica(&Geodatabase::syncModel);
}

QString QmlGeodatabase::serviceUrl() {
    return ofReplica(&Geodatabase::serviceUrl);
}

// Two reads give two objects, so a script has to keep the one whose directions it changes.
QmlSyncGeodatabaseParameters* QmlGeodatabase::syncGeodatabaseParameters() {
    return newScriptObject<QmlSyncGeodatabaseParameters>(
        ofReplica(&Geodatabase::syncGeodatabaseParameters));
}

QmlGenerateGeodatabaseParameters* QmlGeodatabase::registerParameters() {
    return newScriptObject<QmlGenerateGeodatabaseParameters>(
        ofReplica(&Geodatabase::registerParameters));
}

QList<GeodatabaseFeatureTable*> QmlGeodatabase::rtTables() const {
    return m_geodatabase ? m_geodatabase->geodatabaseFeatureTables()
                         : QList<GeodatabaseFeatureTable*>();
}

// The list is fetched anew for each element, and `at` takes no index outside it.
QmlGeodatabaseFeatureTable* QmlGeodatabase::tableAt(int index) const {
    return QmlGeodatabaseFeatureTable::wrapperOf(rtTables().at(index));
}

QQmlListProperty<QmlGeodatabaseFeatureTable> QmlGeodatabase::geodatabaseFeatureTables() {
    return objectList<&QmlGeodatabase::tableCount, &QmlGeodatabase::tableAt>(this);
}

QmlGeodatabaseFeatureTable* QmlGeodatabase::geodatabaseFeatureTableByLayerId(int layerId) const {
    return QmlGeodatabaseFeatureTable::wrapperOf(
        m_geodatabase ? m_geodatabase->geodatabaseFeatureTableByLayerId(layerId) : nullptr);
}

QmlGeodatabaseFeatureTable*
QmlGeodatabase::geodatabaseFeatureTable(const QString& tableName) const {
    for (GeodatabaseFeatureTable* table : rtTables()) {
        if (table->tableName() == tableName)
            return QmlGeodatabaseFeatureTable::wrapperOf(table);
    }
    return nullptr;
}

// Has to accept the same names as `create`, which gives null for others.
bool QmlGeodatabaseFactory::isGeodatabaseObject(const QString& typeName) {
    return typeName == "Geodatabase" || typeName == "GeodatabaseAttachment";
}

QmlObject* QmlGeodatabaseFactory::create(const QString& typeName, const QVariantMap& json,
                                         QObject* parent) {
    if (typeName == "Geodatabase")
        return QmlObject::newScriptObject<QmlGeodatabase>(parent);
    if (typeName == "GeodatabaseAttachment")
        return QmlObject::newScriptObject<QmlGeodatabaseAttachment>(json, parent);
    return nullptr;
}
