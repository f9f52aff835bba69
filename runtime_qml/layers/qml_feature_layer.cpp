/*
 * Presents a runtime feature layer to QML and replaces it whenever it gets another table.
 * setFeatureTable() takes the table's wrapper, and createFeatureLayer() builds the new runtime
 * layer, carries the settings over and hands it to exchangeRtLayer(). Signals of the runtime layer
 * lead to methods that fold errors of the definition, the renderer and the fetching into the one
 * error text of the base. Handlers of a signal may delete the layer, which is why a QPointer named
 * alive is asked between many steps.
 */
#include "runtime_qml/layers/qml_feature_layer.h"

#include "runtime_qml/base/lent_parts.h"
#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/tasks/query/qml_query.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/geometry/geometry_engine.h"

using VorlRuntimeQt::FeatureLayer;
using VorlRuntimeQt::GeodatabaseFeatureTable;

namespace {

// Null if the iterator holds another kind of runtime iterator. Both callers hand that null on to
// the runtime layer.
VorlRuntimeQt::FeatureQueryIterator* rtQueryIteratorOf(const QmlFeatureQueryIterator& iterator) {
    return qobject_cast<VorlRuntimeQt::FeatureQueryIterator*>(iterator.rtFeatureIterator());
}

} // namespace

QmlFeatureLayer::QmlFeatureLayer(FeatureLayer* layer, QObject* parent) : QmlLayer(layer, parent) {
    // Named with its class, since a virtual call from a constructor does not reach a subclass
    // anyway.
    QmlFeatureLayer::connectSignals();
    connect(this, &QmlFeatureLayer::definitionExpressionChanged, this,
            &QmlFeatureLayer::checkDefinition);
    connect(this, &QmlFeatureLayer::selectionChanged, this,
            &QmlFeatureLayer::selectedFeaturesChanged);
}

QmlFeatureLayer::QmlFeatureLayer(QObject* parent) : QmlFeatureLayer(new FeatureLayer, parent) {
    // Called just here, where the runtime layer was made by this class, and not in the constructor
    // that is given one.
    ownRtLayer();
}

QmlFeatureLayer::QmlFeatureLayer(const QVariantMap& json, QObject* parent)
    : QmlFeatureLayer(parent) {
    initializeProperties(json);
}

// Qt::UniqueConnection lets this run again without doubling a signal. That matters most for the
// last connection: it joins two signals of this object itself, so it outlives an exchange of the
// runtime layer. Qt supports that flag for member functions, but not for lambdas.
void QmlFeatureLayer::connectSignals() {
    QmlLayer::connectSignals();
    connect(rtFeatureLayer(), &FeatureLayer::selectedFeaturesChanged, this,
            &QmlFeatureLayer::selectionChanged, Qt::UniqueConnection);
    connect(rtFeatureLayer(), &FeatureLayer::selectedFeaturesEdited, this,
            &QmlFeatureLayer::selectedFeaturesChanged, Qt::UniqueConnection);
    connect(rtFeatureLayer(), &FeatureLayer::fetchError, this, &QmlFeatureLayer::onFetchError,
            Qt::UniqueConnection);
    connect(rtFeatureLayer(), &FeatureLayer::rendererErrorChanged, this,
            &QmlFeatureLayer::checkRenderer, Qt::UniqueConnection);
    connect(rtFeatureLayer(), &FeatureLayer::tableEnded, this, &QmlFeatureLayer::onTableEnded,
            Qt::UniqueConnection);
    // The colour is black until there is a drawing.
    connect(this, &QmlLayer::statusChanged, this, &QmlFeatureLayer::selectionColorChanged,
            Qt::UniqueConnection);
}

// The name, the renderer and the kind of geometry may have come with the table.
void QmlFeatureLayer::onLayerCreateComplete() {
    // The base's part may run handlers that delete this layer.
    const QPointer<QmlFeatureLayer> alive(this);
    QmlLayer::onLayerCreateComplete();
    if (!alive)
        return;
    checkDefinition();
    checkRenderer();
    emit rendererChanged();
    emit geometryTypeChanged();
}

// Clears no error of another kind.
void QmlFeatureLayer::checkDefinition() {
    const QString reason = rtFeatureLayer()->definitionError();
    // The exchange stands on the left of the || so that it runs in any case. If the last
    // expression was refused and this one is not, it returns true and the empty reason clears the
    // error. At the next call it returns false, and the error text is left alone.
    if (std::exchange(m_isDefinitionRefused, !reason.isEmpty()) || !reason.isEmpty())
        setError(reason);
}

void QmlFeatureLayer::checkRenderer() {
    const QString reason = rtFeatureLayer()->rendererError();
    const QString former = std::exchange(m_rendererError, reason);
    // An empty reason clears the text only if that is still the renderer's own former message. A
    // fetch error that has replaced it meanwhile stays.
    if (!reason.isEmpty() || errorText() == former)
        setError(reason);
    // A reason that comes again is set as the error text once more, but raised only the first time
    // in a row.
    if (!reason.isEmpty() && reason != former)
        raiseError(QmlEnums::CategoryProperty, reason);
}

// Clears no error of another kind either.
void QmlFeatureLayer::onFetchError(const QString& reason) {
    // Works as in checkRenderer(), with a memory of its own, so that a fetch that succeeds does
    // not wipe out a renderer's error.
    const QString former = std::exchange(m_fetchError, reason);
    if (!reason.isEmpty() || errorText() == former)
        setError(reason);
}

// A layer that was built around a runtime layer has no wrapper for its table yet, so the first
// reading makes one. As m_table is a QPointer, a wrapper that has been deleted is replaced in the
// same way.
QmlFeatureTable* QmlFeatureLayer::featureTable() {
    if (!m_table)
        m_table = QmlFeatureTableFactory::create(rtFeatureLayer()->featureTable());
    if (!m_table)
        return nullptr;
    constexpr int mostTables = 20; // each may have a file open
    return LentParts::lend(this, "featureTable", m_table.data(), mostTables,
                           m_table->rtFeatureTable());
}

void QmlFeatureLayer::setFeatureTable(QmlFeatureTable* table) {
    qCDebug(QML_LAYER) << Q_FUNC_INFO << table;
    if (!table)
        return;
    // A binding that gives the same table once more leaves the selection alone. After an error it
    // means another attempt.
    if (table == m_table && table->rtFeatureTable() == rtFeatureLayer()->featureTable() &&
        status() != QmlEnums::LayerStatusErrored)
        return;
    // Otherwise a former table would still call onTableStatusChanged(), and the same table, given
    // again after an error, would call it twice.
    if (m_table)
        m_table->disconnect(this);
    m_table = table;
    connect(table, &QmlFeatureTable::featureTableStatusChanged, this,
            &QmlFeatureLayer::onTableStatusChanged);

    const QPointer<QmlFeatureLayer> alive(this);
    createFeatureLayer();
    if (alive)
        emit featureTableChanged();
}

// A wrapper that is given other JSON stands for another table.
void QmlFeatureLayer::onTableStatusChanged() {
    // A wrapper without a runtime table does not lead to a new layer, as createFeatureLayer()
    // would build it on null.
    const VorlRuntimeQt::FeatureTable* const table = m_table->rtFeatureTable();
    if (table && table != rtFeatureLayer()->featureTable())
        return createFeatureLayer();
    const QPointer<QmlFeatureLayer> alive(this);
    checkDefinition(); // its fields may have other names now
    if (alive)
        emit geometryTypeChanged(); // which a service tells late
}

void QmlFeatureLayer::onTableEnded() {
    // The signals go out one by one, and a handler of an early one may end the layer.
    const QPointer<QmlFeatureLayer> alive(this);
    tell({&QmlLayer::minScaleChanged, &QmlLayer::maxScaleChanged, &QmlLayer::layerIdChanged,
          &QmlLayer::statusChanged, &QmlLayer::nameChanged});
    if (alive)
        emit geometryTypeChanged();
    if (alive)
        emit rendererChanged();
}

// A table that a geodatabase has handed out ends with the file. Once that is open again, another
// one stands for its rows.
void QmlFeatureLayer::followReplacedTable() {
    const auto* const table =
        qobject_cast<GeodatabaseFeatureTable*>(rtFeatureLayer()->featureTable());
    if (!table)
        return;
    // The runtime layer is the context, so the connection ends with it and does not pile up over
    // several exchanges. The lambda compares the tables again, since the layer may show another
    // one by the time this one is replaced.
    connect(table, &GeodatabaseFeatureTable::replaced, rtFeatureLayer(), [this, table] {
        if (rtFeatureLayer()->featureTable() == table)
            setFeatureTable(QmlFeatureTableFactory::create(table->place()->data()));
    });
}

void QmlFeatureLayer::createFeatureLayer() {
    qCDebug(QML_LAYER) << Q_FUNC_INFO;
    // The new references are complete before they take the place of the old ones. A geodatabase
    // that owns both the former and the new table is thus held throughout.
    ScriptReferences kept;
    kept.keep(m_table, qjsEngine(m_table));
    kept.keepOwnerOf(m_table->rtFeatureTable(), this);
    m_kept = kept;

    FeatureLayer* const former = rtFeatureLayer();
    // Read before the exchange, since the new runtime layer starts without a selection and could
    // not tell.
    const bool hadSelection = !former->selectionIds().isEmpty();
    auto* const layer = new FeatureLayer(m_table->rtFeatureTable());
    layer->takeSettingsOf(*former);
    if (former->featureTable() && former->name() == former->featureTable()->tableName())
        former->setName({}); // that is no setting: the new table brings its own
    // These ids belong to the former table, and selectedAt() would look them up in the new one.
    m_selection.clear();

    // Must come before followReplacedTable(), which connects to the table of the present runtime
    // layer. The signals wait until after it too, so that their handlers read the new layer.
    const QPointer<QmlFeatureLayer> alive(this);
    exchangeRtLayer(layer);
    if (alive)
        followReplacedTable();
    if (alive && hadSelection)
        emit selectionChanged();
    if (alive)
        emit geometryTypeChanged();
    if (alive && status() != QmlEnums::LayerStatusInitialized) { // or it has told by now
        emit nameChanged();
        if (alive)
            emit rendererChanged();
    }
}

QString QmlFeatureLayer::geometryTypeString() const {
    return VorlRuntimeQt::GeometryEngine::toStringfromGeometryType(
        rtFeatureLayer()->geometryType());
}

QmlRenderer* QmlFeatureLayer::renderer() const {
    return lendRenderer(rtFeatureLayer()->renderer());
}

void QmlFeatureLayer::setRenderer(QmlRenderer* renderer) {
    changeRenderer(*rtFeatureLayer(), renderer, &QmlFeatureLayer::rendererChanged);
}

// Copies the ids, so that the count and the indexes agree while QML walks through the list, even
// if the selection changes meanwhile. The next reading of the property takes a new copy.
QQmlListProperty<QmlFeature> QmlFeatureLayer::selectedFeatures() {
    m_selection = rtFeatureLayer()->selectionIds();
    return objectList<&QmlFeatureLayer::selectedCount, &QmlFeatureLayer::selectedAt>(this);
}

QmlFeature* QmlFeatureLayer::selectedAt(int index) {
    const VorlRuntimeQt::FeatureTable* const table = rtFeatureLayer()->featureTable();
    if (!table)
        return nullptr;
    // Reads the row afresh at each access. If the wrapper kept for this index has the same JSON,
    // it serves again and the new one is deleted on return. Otherwise release() hands the new one
    // over. So a script gets the same object for an unedited feature, and a new one after an edit.
    std::unique_ptr<QmlFeature> feature(wrapOwnedFeature(table->feature(m_selection[index])));
    return m_selected.at(
        this, index,
        [&](const QmlFeature& kept) {
            return feature && kept.toJsonString() == feature->toJsonString();
        },
        [&] { return feature.release(); });
}

QStringList QmlFeatureLayer::selectionIds() const {
    return m_selectionIds.of(rtFeatureLayer()->selectionIds());
}

bool QmlFeatureLayer::isFeatureSelected(const QString& id) const {
    return rtFeatureLayer()->isFeatureSelected(Utility::fromQString(id));
}

void QmlFeatureLayer::selectFeature(const QString& id) {
    rtFeatureLayer()->selectFeature(Utility::fromQString(id));
}

void QmlFeatureLayer::unselectFeature(const QString& id) {
    rtFeatureLayer()->unselectFeature(Utility::fromQString(id));
}

void QmlFeatureLayer::selectFeaturesByIds(const QStringList& ids, bool inclusive) {
    rtFeatureLayer()->selectFeatures(Utility::fromQStringList(ids), inclusive);
}

void QmlFeatureLayer::unselectFeaturesByIds(const QStringList& ids) {
    rtFeatureLayer()->unselectFeatures(Utility::fromQStringList(ids));
}

void QmlFeatureLayer::selectFeaturesFromIterator(QmlFeatureQueryIterator* iterator) {
    if (iterator)
        rtFeatureLayer()->selectFeatures(rtQueryIteratorOf(*iterator));
}

void QmlFeatureLayer::unselectFeaturesFromIterator(QmlFeatureQueryIterator* iterator) {
    if (iterator)
        rtFeatureLayer()->unselectFeatures(rtQueryIteratorOf(*iterator));
}

void QmlFeatureLayer::selectFeaturesByQuery(const QVariant& query,
                                            QmlEnums::SelectionMethod selectionMethod) {
    // A script can pass any number for the enum, so it is checked before the cast. The query is
    // read inside succeeds(), which thereby covers a failure in its JSON as well as one in the
    // selection.
    if (acceptEnum(selectionMethod))
        succeeds([&] {
            rtFeatureLayer()->selectFeatures(
                QmlQuery::rtQuery(query),
                enumCast<VorlRuntimeQt::SelectionMethod>(selectionMethod));
        });
}

bool QmlFeatureLayer::featureVisible(const QString& oid) const {
    return rtFeatureLayer()->isFeatureVisible(Utility::fromQString(oid));
}

void QmlFeatureLayer::setFeatureVisible(const QString& oid, bool visible) {
    rtFeatureLayer()->setFeatureVisible(Utility::fromQString(oid), visible);
}

QStringList QmlFeatureLayer::findFeatures(float xPixel, float yPixel, int tolerance,
                                          int numberOfResults) const {
    return Utility::toQStringList(
        rtFeatureLayer()->featureIds(xPixel, yPixel, tolerance, numberOfResults));
}
