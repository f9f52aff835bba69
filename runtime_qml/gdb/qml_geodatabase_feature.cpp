/*
 * Gives scripts a geodatabase feature with its symbol, table and attachments, which are looked up
 * when asked for. Change signals are wired lazily: the first connection to the object makes
 * `follow` listen to the feature's table, and `tellTable` moves on to the next table before it
 * tells of the change.
 */
#include "runtime_qml/gdb/qml_geodatabase_feature.h"

#include "runtime_qml/gdb/qml_geodatabase_attachment_model.h"
#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"

using namespace VorlRuntimeQt;

QmlGeodatabaseFeature::QmlGeodatabaseFeature(QObject* parent)
    : QmlFeature(new GeodatabaseFeature, parent) {
    // Makes the wrapper the owner, which `takeOverFeature` later recognises by the parent.
    rtFeature()->setParent(this);
}

// A script may go on with the attachments alone.
QmlGeodatabaseFeature::~QmlGeodatabaseFeature() {
    // Null if the attachments were never asked for.
    if (auto* const attachments = static_cast<QmlGeodatabaseAttachmentModel*>(m_attachments.get()))
        attachments->takeOverFeature();
}

QmlSymbol* QmlGeodatabaseFeature::symbol() const {
    return rtFeature() ? QmlSymbolFactory::create(rtFeature()->symbol()) : nullptr;
}

QmlGeodatabaseFeatureTable* QmlGeodatabaseFeature::table() const {
    return QmlGeodatabaseFeatureTable::wrapperOf(rtFeature() ? rtGeodatabaseFeature()->table()
                                                             : nullptr);
}

void QmlGeodatabaseFeature::connectNotify(const QMetaMethod&) {
    follow();
}

// A table can have thousands of features, of which few are shown by bindings.
void QmlGeodatabaseFeature::follow() {
    GeodatabaseFeatureTable* const current =
        rtFeature() ? rtGeodatabaseFeature()->table() : nullptr;
    // `connectNotify` comes here for each new connection, so the usual case must end early.
    if (current == m_followed)
        return;
    if (m_followed)
        m_followed->disconnect(this);
    // Set before connecting: the connection from this object below calls `connectNotify` and so
    // `follow` again, which then stops at the comparison above.
    m_followed = current;
    if (!current)
        return;
    connect(current, &GeodatabaseFeatureTable::replaced, this, &QmlGeodatabaseFeature::tellTable);
    // Queued, as a table may go while the script's collector is at work.
    connect(current, &QObject::destroyed, this, &QmlGeodatabaseFeature::tellTable,
            Qt::QueuedConnection);
    // Renderers choose symbols by attributes.
    connect(this, &QmlFeature::attributesChanged, this, &QmlGeodatabaseFeature::symbolChanged,
            Qt::UniqueConnection);
}

void QmlGeodatabaseFeature::tellTable() {
    follow();
    // A handler of `tableChanged` may delete this object, after which the second signal must not
    // be sent.
    const QPointer<QObject> alive(this);
    emit tableChanged();
    if (alive)
        emit symbolChanged();
}

QmlGeodatabaseAttachmentModel* QmlGeodatabaseFeature::attachmentModel() {
    if (!rtFeature())
        return nullptr;
    return static_cast<QmlGeodatabaseAttachmentModel*>(m_attachments.at(
        this, [&] { return QmlObject::newScriptObject<QmlGeodatabaseAttachmentModel>(this); }));
}

Field QmlGeodatabaseFeature::field(const QString& name) const {
    const GeodatabaseFeatureTable* const own =
        rtFeature() ? rtGeodatabaseFeature()->table() : nullptr;
    // Without a table there is no definition to look up, and a default `Field` is returned.
    return own ? own->field(name) : Field();
}
