/*
 * Forwards the public calls to the implementation object that the constructor creates, and passes
 * that object's signals on as the layer's own. Questions about single rows go past it to the core
 * layer, and get an empty or false answer while there is none. Selections given as an iterator are
 * first turned into ids, then take the same path as lists of ids. The constructor also watches the
 * table, so that the layer drops what it has of it when the table ends.
 */
#include "runtime_qt/layers/features/feature_layer.h"

#include "core/map_renderer/features/feature_source_layer.h"
#include "runtime_qt/gdb/tables/feature_iterator.h"
#include "runtime_qt/layers/features/feature_layer_impl.h"

#include <QPointer>

namespace VorlRuntimeQt {

namespace {

// Reads from where the iterator stands: of the rows 1, 2 and 3 with the first already read, it
// gives 2 and 3. Null features are skipped, and a null iterator gives an empty list.
QList<qint64> remaining_ids_of(FeatureQueryIterator* iterator) {
    QList<qint64> ids;
    if (!iterator)
        return ids;
    const auto* const rows = qobject_cast<FeatureTableIterator*>(iterator);
    if (rows && !rows->hasPrevious()) // it would read every row only for its id
        return rows->featureIds();
    while (iterator->hasNext()) {
        Feature* const feature = iterator->next();
        if (feature)
            ids.append(feature->uniqueId());
        if (rows) // it has made the feature for this call
            delete feature;
    }
    // The short way above needs no rewinding, since it is taken only at the front and reads no row
    // through the iterator.
    iterator->toFront();
    return ids;
}

} // namespace

FeatureLayer::FeatureLayer(FeatureTable* table, QObject* parent)
    : Layer(new Feature_layer_impl(table), parent) {
    connect(impl(), &Feature_layer_impl::selected_features_changed, this,
            &FeatureLayer::selectedFeaturesChanged);
    connect(impl(), &Feature_layer_impl::selected_features_edited, this,
            &FeatureLayer::selectedFeaturesEdited);
    connect(impl(), &Feature_layer_impl::fetch_error, this, &FeatureLayer::fetchError);
    connect(impl(), &Feature_layer_impl::renderer_error_changed, this,
            &FeatureLayer::rendererErrorChanged);
    if (table)
        followEndOf(*table);
}

void FeatureLayer::followEndOf(const FeatureTable& table) {
    // The table gives this signal when it starts as well as when it ends. Only at the end is the
    // layer still ready while the table is not. The captured reference cannot outlive the table,
    // since the connection goes with its sender.
    connect(&table, &FeatureTable::initializeComplete, this, [this, &table] {
        if (!isReady() || table.isInitialized())
            return;
        // The layer may be deleted while its source changes, and then nothing of it may be
        // touched, not even to emit.
        const QPointer<FeatureLayer> alive(this);
        changeSource([this] { impl()->forget_description(); });
        if (alive)
            emit tableEnded();
    });
}

QString FeatureLayer::rendererError() const {
    return impl()->renderer_error();
}

Feature_layer_impl* FeatureLayer::impl() const {
    // The cast holds because the constructor hands the base a Feature_layer_impl.
    return static_cast<Feature_layer_impl*>(getImpl());
}

FeatureTable* FeatureLayer::featureTable() const {
    return impl()->feature_table();
}

GeometryType FeatureLayer::geometryType() const {
    return impl()->geometry_type();
}

QList<qint64> FeatureLayer::featureIds(float x, float y, int tolerance, int count) const {
    return impl()->feature_ids(x, y, tolerance, count);
}

QList<qint64> FeatureLayer::selectionIds() const {
    const auto core = impl()->core();
    const auto ids = core ? core->selected_rows() : Core_map::Feature_source_layer::Ids();
    return {ids.begin(), ids.end()};
}

QList<Feature*> FeatureLayer::selectedFeatures() const {
    QList<Feature*> features;
    const FeatureTable* table = featureTable();
    for (const qint64 id : table ? selectionIds() : QList<qint64>()) {
        // A row that the table gives no feature for is left out, so the list can be shorter than
        // that of `selectionIds`.
        if (Feature* feature = table->feature(id))
            features.append(feature);
    }
    return features;
}

bool FeatureLayer::isFeatureSelected(qint64 id) const {
    const auto core = impl()->core();
    return core && core->is_row_selected(id);
}

void FeatureLayer::selectFeatures(const QList<qint64>& ids, bool add) {
    impl()->select_features(ids, add ? SelectionMethod::Add : SelectionMethod::New);
}

void FeatureLayer::unselectFeatures(const QList<qint64>& ids) {
    impl()->select_features(ids, SelectionMethod::Subtract);
}

void FeatureLayer::clearSelection() {
    // To replace the selection by no ids is to empty it. The signal comes only if something was
    // selected.
    impl()->select_features(QList<qint64>(), SelectionMethod::New);
}

void FeatureLayer::selectFeatures(FeatureQueryIterator* iterator) {
    // The ids are selected before this returns, unlike with a Query. A null iterator counts as one
    // without features, so it clears the selection, while `unselectFeatures` then changes nothing.
    selectFeatures(remaining_ids_of(iterator), false);
}

void FeatureLayer::unselectFeatures(FeatureQueryIterator* iterator) {
    unselectFeatures(remaining_ids_of(iterator));
}

void FeatureLayer::selectFeatures(const Query& query, SelectionMethod method) {
    impl()->select_features(query, method);
}

QColor FeatureLayer::selectionColor() const {
    return impl()->selection_color();
}

void FeatureLayer::setSelectionColor(const QColor& color) {
    impl()->set_selection_color(color);
}

bool FeatureLayer::isFeatureVisible(qint64 id) const {
    const auto core = impl()->core();
    // Without a core layer the answer is false, though no one has hidden the feature.
    return core && !core->is_row_hidden(id);
}

void FeatureLayer::setFeaturesVisible(const QList<qint64>& ids, bool visible) {
    impl()->set_features_visible(ids, visible);
}

Renderer* FeatureLayer::renderer() const {
    return impl()->renderer();
}

void FeatureLayer::setRenderer(Renderer* renderer) {
    impl()->set_renderer(renderer);
}

void FeatureLayer::clearRenderer() {
    impl()->clear_renderer();
}

bool FeatureLayer::isEnableLabels() const {
    return impl()->is_enable_labels();
}

void FeatureLayer::setEnableLabels(bool enabled) {
    impl()->set_enable_labels(enabled);
}

QString FeatureLayer::definitionExpression() const {
    return impl()->definition_expression();
}

void FeatureLayer::setDefinitionExpression(const QString& expression) {
    impl()->set_definition_expression(expression);
}

QString FeatureLayer::definitionError() const {
    return impl()->definition_error();
}

void FeatureLayer::takeSettingsOf(const FeatureLayer& other) {
    impl()->take_settings_of(*other.impl());
}

} // namespace VorlRuntimeQt
