#pragma once

#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/gdb/qml_feature_iterator.h"
#include "runtime_qml/gdb/qml_feature_table.h"
#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/layers/features/feature_layer.h"

// The QML type FeatureLayer draws the features of one table. Their ids are decimal texts.
//
// The newest feature lies on top. For some to lie above all others, show them in a second layer,
// and tell the two apart by their `definitionExpression`.
//
// Features can be selected and hidden once the layer is initialized, and stay so until it leaves
// its map. `selectFeature` adds one to the selection, and `isFeatureSelected` tells whether it is
// in there. `unselectFeature`, `unselectFeaturesByIds` and `clearSelection` take features out.
// `selectFeaturesByQuery` takes a Query or its JSON, and returns before the features are found.
// `selectionChanged` follows every change.
class QmlFeatureLayer : public QmlLayer {
    Q_OBJECT
    Q_PROPERTY(QmlFeatureTable* featureTable READ featureTable WRITE setFeatureTable NOTIFY
                   featureTableChanged)
    // An SQL condition for the features that are drawn and found. Empty for all. Those that it
    // hides stay selected. One that cannot be read hides all, and `error` says why.
    QML_PROPERTY(QString, definitionExpression, setDefinitionExpression, *rtFeatureLayer())
    Q_PROPERTY(QQmlListProperty<QmlFeature> selectedFeatures READ selectedFeatures NOTIFY
                   selectedFeaturesChanged)
    Q_PROPERTY(QVariant selectionIds READ selectionIds NOTIFY selectionChanged)
    // The colour in which the selected features stand out.
    QML_PROPERTY(QColor, selectionColor, setSelectionColor, *rtFeatureLayer())
    Q_PROPERTY(QmlRenderer* renderer READ renderer WRITE setRenderer NOTIFY rendererChanged)
    // Whether the features have labels, as the table's description says. Off at first. Without such
    // a description, as in a GeoPackage, a warning tells that there are none. The labels of all
    // layers are drawn above the layers, and so above graphics too. They keep off the symbols of
    // every FeatureLayer at points. Where there is room for one only, a point's shows before a
    // line's, and a line's before an area's; of two alike, that of the upper layer.
    // A name stands on the side of its point that the description's `labelPlacement` gives. It goes
    // to another side for a symbol, but not for another name: of two that meet, one is hidden.
    // Without a `labelPlacement` it stands above its point on the right, and goes to the nearest
    // free side for another name or the map's edge, too. A `labelPlacement` for points, or none,
    // lets the names of lines run above them, and those of areas stand inside.
    QML_PROPERTY_OF(bool, enableLabels, setEnableLabels, *rtFeatureLayer(), isEnableLabels)
    Q_PROPERTY(QmlEnums::GeometryType geometryType READ geometryType NOTIFY geometryTypeChanged)
    Q_PROPERTY(QString geometryTypeString READ geometryTypeString NOTIFY geometryTypeChanged)

public:
    QmlFeatureLayer(VorlRuntimeQt::FeatureLayer* layer, QObject* parent);
    explicit QmlFeatureLayer(QObject* parent = nullptr);
    QmlFeatureLayer(const QVariantMap& json, QObject* parent);

    // With another table the layer starts anew in the same place, with what the application has set
    // but without a selection. So it does when the table's file is closed, and is empty until that
    // is open again. Null is ignored.
    QmlFeatureTable* featureTable();
    void setFeatureTable(QmlFeatureTable* table);

    // The kind of the features' geometries.
    QmlEnums::GeometryType geometryType() const {
        return enumCast<QmlEnums::GeometryType>(rtFeatureLayer()->geometryType());
    }
    // The `geometryType` as services write it, such as "vorlGeometryPoint".
    QString geometryTypeString() const;

    // Changes of the renderer show on the map. With null, as at first, the features have the
    // symbols that their table brings. One that reads a field which the table lacks raises an
    // error. Where the table's CIM symbols draw all casings below all roads, so that these join,
    // those of another renderer do so too if they and their layers keep the table's names.
    QmlRenderer* renderer() const;
    void setRenderer(QmlRenderer* renderer);

    // Each element is read from the table when it is asked for.
    QQmlListProperty<QmlFeature> selectedFeatures();
    // The smallest first.
    QStringList selectionIds() const;

    Q_INVOKABLE bool isFeatureSelected(const QString& id) const;
    Q_INVOKABLE void selectFeature(const QString& id);
    Q_INVOKABLE void unselectFeature(const QString& id);
    Q_INVOKABLE void clearSelection() { rtFeatureLayer()->clearSelection(); }

    // With `inclusive`, the features join the selection. Otherwise they replace it.
    Q_INVOKABLE void selectFeaturesByIds(const QStringList& ids, bool inclusive);
    Q_INVOKABLE void unselectFeaturesByIds(const QStringList& ids);
    // Selects the features that are left in the iterator, in place of the others, and rewinds it.
    Q_INVOKABLE void selectFeaturesFromIterator(QmlFeatureQueryIterator* iterator);
    // Takes the features that are left in the iterator out of the selection, and rewinds it.
    Q_INVOKABLE void unselectFeaturesFromIterator(QmlFeatureQueryIterator* iterator);

    // The call takes a Query or its JSON, and `selectionChanged` follows later.
    Q_INVOKABLE void
    selectFeaturesByQuery(const QVariant& query,
                          QmlEnums::SelectionMethod selectionMethod = QmlEnums::SelectionMethodNew);

    // Whether the feature is not hidden by `setFeatureVisible`.
    Q_INVOKABLE bool featureVisible(const QString& oid) const;
    // Hides one feature, or shows it again.
    Q_INVOKABLE void setFeatureVisible(const QString& oid, bool visible);

    // The ids of the features whose symbols come within `tolerance` pixels of a point of the map
    // item, the topmost first. `numberOfResults` is the most to find; 0 is no limit.
    Q_INVOKABLE QStringList findFeatures(float xPixel, float yPixel, int tolerance,
                                         int numberOfResults) const;

signals:
    void featureTableChanged();
    void geometryTypeChanged();
    void selectionChanged();
    // With `selectionChanged`, and a little later than edits of selected features, once for many.
    void selectedFeaturesChanged();
    void rendererChanged();

protected:
    void connectSignals() override;
    void onLayerCreateComplete() override;

private:
    VorlRuntimeQt::FeatureLayer* rtFeatureLayer() const {
        return static_cast<VorlRuntimeQt::FeatureLayer*>(rtLayer());
    }

    void checkDefinition();
    void checkRenderer();
    void onFetchError(const QString& reason);
    void createFeatureLayer();
    void onTableStatusChanged();
    void onTableEnded();
    void followReplacedTable();
    int selectedCount() const { return m_selection.size(); }
    QmlFeature* selectedAt(int index);

    bool m_isDefinitionRefused = false;
    QString m_fetchError;
    QString m_rendererError;
    QPointer<QmlFeatureTable> m_table;
    ScriptReferences m_kept;   // the table, and the geodatabase that it would end with
    QList<qint64> m_selection; // as `selectedFeatures` was last read
    KeptWrappers<QmlFeature> m_selected;
    mutable IdTexts m_selectionIds;
};
