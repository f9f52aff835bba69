#pragma once

#include "runtime_qt/map/layers/layer.h"

#include <QColor>

namespace VorlRuntimeQt {

class Feature;
class Feature_layer_impl;
class FeatureQueryIterator;
class FeatureTable;
class Query;
class Renderer;

enum class SelectionMethod { Add = 0, New = 1, Subtract = 2 };

// A feature layer draws the rows of one table and follows their edits. It does not project them, so
// it shows only on a map of the table's spatial reference. On any other it stays Initialized, and
// says so with `layerCreateError`.
//
// It becomes Initialized once its table is. Renderer, selection colour, labels and definition
// expression may be set at any time. Features can be selected and hidden from then on, and stay so
// until the layer leaves its map.
//
// When the table ends, since its file is closed, the layer lets go of that: it shows nothing, and
// begins anew once the table has rows again.
class FeatureLayer : public Layer {
    Q_OBJECT

public:
    // Without a table it can only become Errored.
    explicit FeatureLayer(QObject* parent = nullptr) : FeatureLayer(nullptr, parent) {}

    // The table stays its owner's. Once that has deleted it, the layer goes on drawing its rows.
    explicit FeatureLayer(FeatureTable* table, QObject* parent = nullptr);

    // May be null.
    FeatureTable* featureTable() const;
    GeometryType geometryType() const;

    // The features whose symbols come within `tolerance` of a point of the map's item, both in item
    // pixels, the topmost first. A `count` of 0 is no limit, and a negative one stands for 10.
    QList<qint64> featureIds(float x, float y, int tolerance, int count) const;

    // Ascending.
    QList<qint64> selectionIds() const;

    // New children of the table, which the caller may delete.
    QList<Feature*> selectedFeatures() const;
    bool isFeatureSelected(qint64 id) const;

    // Ids that name no feature with a geometry are ignored. Unless `add`, these replace the others.
    void selectFeatures(const QList<qint64>& ids, bool add);
    void selectFeature(qint64 id) { selectFeatures({id}, true); }
    void unselectFeatures(const QList<qint64>& ids);
    void unselectFeature(qint64 id) { unselectFeatures(QList<qint64>{id}); }
    void clearSelection();

    // These take the features that are left in the iterator, and rewind it. The first replaces the
    // selection.
    void selectFeatures(FeatureQueryIterator* iterator);
    void unselectFeatures(FeatureQueryIterator* iterator);

    // Returns at once; queries take effect in the order of the calls. One that fails changes
    // nothing, and is logged.
    void selectFeatures(const Query& query, SelectionMethod method);

    // Invalid until it is set or the layer is Initialized.
    QColor selectionColor() const;
    void setSelectionColor(const QColor& color);

    bool isFeatureVisible(qint64 id) const;
    void setFeatureVisible(qint64 id, bool visible) { setFeaturesVisible({id}, visible); }
    void setFeaturesVisible(const QList<qint64>& ids, bool visible);

    // The one that was set, else the table's own; may be null. Its changes show on the map.
    Renderer* renderer() const;

    // The renderer stays its owner's, and null is ignored. One that reads a field which the table
    // lacks is refused: by the core's exception if the layer is Initialized, else with a warning
    // later.
    void setRenderer(Renderer* renderer);

    // The layer has the table's own renderer then.
    void clearRenderer();

    // Why an initialized layer doesn't draw all features with the renderer that was set: its
    // symbols are for other shapes, or a change has it read a field that the table lacks, and the
    // layer goes on as before. Empty if it is in order.
    QString rendererError() const;

    bool isEnableLabels() const;
    void setEnableLabels(bool enabled);

    // The SQL condition for the features that are drawn and found; empty for all.
    QString definitionExpression() const;
    void setDefinitionExpression(const QString& expression);
    // Why it hides all features of an initialized layer: it names a field that the table lacks, or
    // is no condition. Empty if it is in order.
    QString definitionError() const;

    // Takes from a layer over another table what the application has set: name, renderer,
    // selection colour, labels and definition expression.
    void takeSettingsOf(const FeatureLayer& other);

signals:
    void selectedFeaturesChanged();
    // The selection is the same, but features in it have been edited: once for many of them.
    void selectedFeaturesEdited();
    void rendererErrorChanged();
    // The layer shows nothing any more, and has neither the table's name nor its renderer.
    void tableEnded();
    // Why features are missing that an online table was asked for, while the layer stays in order.
    // Empty once they have come. While the network is to blame, it is no error: see
    // `isWaitingForNetwork`.
    void fetchError(const QString& reason);

private:
    void followEndOf(const FeatureTable& table);
    Feature_layer_impl* impl() const;
};

} // namespace VorlRuntimeQt
