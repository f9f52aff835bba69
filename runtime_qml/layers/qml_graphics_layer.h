#pragma once

#include "runtime_qml/base/script_references.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/layers/graphics/graphics_layer.h"

// The QML type GraphicsLayer shows the application's own graphics, which may be declared inside it.
// Their ids are decimal texts. Their geometries are not projected: they must be in the map's
// spatial reference.
//
// A graphic that was added as JSON is gone for good once it is removed, and its wrappers read as
// empty. One that the app has made keeps its content. Of one that is in a layer already, a copy is
// added.
class QmlGraphicsLayer : public QmlLayer {
    Q_OBJECT
    Q_CLASSINFO("DefaultProperty", "graphics")
    Q_PROPERTY(QmlEnums::RenderingMode renderingMode READ renderingMode WRITE setRenderingMode
                   NOTIFY renderingModeChanged)
    Q_PROPERTY(QmlEnums::MarkerRotationMode markerRotationMode READ markerRotationMode WRITE
                   setMarkerRotationMode NOTIFY markerRotationModeChanged)
    Q_PROPERTY(int numberOfGraphics READ numberOfGraphics NOTIFY numberOfGraphicsChanged)
    Q_PROPERTY(int minDrawOrder READ minDrawOrder NOTIFY graphicsChanged)
    Q_PROPERTY(int maxDrawOrder READ maxDrawOrder NOTIFY graphicsChanged)
    Q_PROPERTY(QVariant selectionIds READ selectionIds NOTIFY selectionIdsChanged)
    Q_PROPERTY(QColor selectionColor READ selectionColor WRITE setSelectionColor NOTIFY
                   selectionColorChanged)
    Q_PROPERTY(QmlSymbol* selectionSymbol READ selectionSymbol WRITE setSelectionSymbol NOTIFY
                   selectionSymbolChanged)
    Q_PROPERTY(bool hasRenderer READ hasRenderer NOTIFY rendererChanged)
    Q_PROPERTY(QmlRenderer* renderer READ renderer WRITE setRenderer NOTIFY rendererChanged)
    Q_PROPERTY(QQmlListProperty<QmlGraphic> graphics READ graphics NOTIFY graphicsChanged)
    Q_PROPERTY(QVariant graphicIds READ graphicIds NOTIFY graphicsChanged)

public:
    QmlGraphicsLayer(VorlRuntimeQt::GraphicsLayer* layer, QObject* parent);
    explicit QmlGraphicsLayer(QObject* parent = nullptr);
    QmlGraphicsLayer(const QVariantMap& json, QObject* parent);

    VorlRuntimeQt::GraphicsLayer* rtGraphicsLayer() const {
        return static_cast<VorlRuntimeQt::GraphicsLayer*>(rtLayer());
    }

    void componentComplete() override;
    void onMapReady() override;

    // Can be changed until the layer is initialized. Dynamic graphics, as at first, follow every
    // move of the map at once. Static ones share one picture, which suits many thousands; after a
    // zoom, a turn or a change it takes a moment to be drawn anew, and hatching turns with the map.
    QmlEnums::RenderingMode renderingMode() const;
    void setRenderingMode(QmlEnums::RenderingMode mode);
    // What a marker with an angle turns about: its point, or its own middle. In static mode it is
    // always the middle.
    QmlEnums::MarkerRotationMode markerRotationMode() const;
    void setMarkerRotationMode(QmlEnums::MarkerRotationMode mode);

    // Draws the graphics that have no symbol of their own. Its changes show on the map. Null
    // removes it; a KartixFeatureLayer then has its service's.
    QmlRenderer* renderer() const;
    void setRenderer(QmlRenderer* renderer);
    // Whether there is a `renderer`.
    bool hasRenderer() const { return rtGraphicsLayer()->hasRenderer(); }

    // In drawing order, the lowest first.
    QQmlListProperty<QmlGraphic> graphics();
    // In drawing order, the lowest first.
    QStringList graphicIds() const;
    // How many `graphics` there are.
    int numberOfGraphics() const { return rtGraphicsLayer()->numberOfGraphics(); }

    // Takes a Graphic or its JSON, and gives the id by which the other methods know it: "-1" if
    // nothing was added. A Graphic that is destroyed, as by its Loader, leaves the layer. One that
    // is in a layer already is copied.
    Q_INVOKABLE QString addGraphic(const QVariant& graphic);
    qint64 addGraphic(QmlGraphic* graphic);
    // Gives the graphic with that id the content of the JSON, and nothing else; its object stays. A
    // Graphic takes the other's place instead, and its id. False for an unknown id.
    Q_INVOKABLE bool updateGraphic(const QString& id, const QVariant& graphic);

    // The graphic with that id: the app's own object, if it has declared or made one for it. For an
    // unknown id it is an empty Graphic, in no layer.
    Q_INVOKABLE QmlGraphic* graphic(const QString& id);
    // An unknown id changes nothing. A Graphic that the app has made can be added again.
    Q_INVOKABLE void removeGraphic(const QString& id);
    // The layer keeps its settings.
    Q_INVOKABLE void removeAllGraphics();

    // Looks for the graphics whose symbols come within `tolerance` pixels of a point of the map
    // item. `findGraphicsComplete` answers if the layer is on a map. `numberOfResults` is the most
    // to find; 0 is no limit.
    Q_INVOKABLE void findGraphics(float xPixel, float yPixel, int tolerance, int numberOfResults);
    // The same as `findGraphics`, for the topmost graphic alone.
    Q_INVOKABLE void findGraphic(float xPixel, float yPixel, int tolerance) {
        findGraphics(xPixel, yPixel, tolerance, 1);
    }

    // The lowest `drawOrder` of the graphics. 0 in an empty layer.
    int minDrawOrder() const { return rtGraphicsLayer()->minDrawOrder(); }
    // The highest `drawOrder` of the graphics. 0 in an empty layer.
    int maxDrawOrder() const { return rtGraphicsLayer()->maxDrawOrder(); }
    // Draws the graphic above all others of the layer.
    Q_INVOKABLE void bringGraphicToFront(const QString& id);
    // Draws the graphic below all others of the layer.
    Q_INVOKABLE void sendGraphicToBack(const QString& id);
    // Changes the `drawOrder` of one graphic. False for an unknown id.
    Q_INVOKABLE bool updateGraphicDrawOrder(const QString& id, int drawOrder);
    // False for an unknown id too.
    Q_INVOKABLE bool isGraphicVisible(const QString& id) const;
    // A hidden graphic stays in the layer.
    Q_INVOKABLE void setGraphicVisible(const QString& id, bool visible);

    // The ids of the selected graphics.
    QStringList selectionIds() const;
    // Adds one graphic to the selection.
    Q_INVOKABLE void selectGraphic(const QString& id);
    // Takes one graphic out of the selection.
    Q_INVOKABLE void unselectGraphic(const QString& id);
    // No graphic is selected any more.
    Q_INVOKABLE void clearSelection() { rtGraphicsLayer()->clearSelection(); }
    // False for an unknown id too.
    Q_INVOKABLE bool isGraphicSelected(const QString& id) const;

    // Selected graphics glow in this colour, unless there is a `selectionSymbol`.
    QColor selectionColor() const { return rtGraphicsLayer()->selectionColor(); }
    void setSelectionColor(const QColor& color);

    // What selected graphics are drawn with. Null, as at first, has them glow in the
    // `selectionColor`. Copied when it is read and when it is written, so set it again after a
    // change.
    QmlSymbol* selectionSymbol() const;
    void setSelectionSymbol(QmlSymbol* symbol);

signals:
    void renderingModeChanged();
    void markerRotationModeChanged();
    void selectionColorChanged();
    void selectionSymbolChanged();
    void rendererChanged();
    void graphicsChanged();
    void numberOfGraphicsChanged();
    void selectionIdsChanged();
    // The answer to `findGraphics`: the ids of what it has found, the topmost first.
    void findGraphicsComplete(const QStringList& graphicIDs);

protected:
    void childEvent(QChildEvent* event) override;
    // What the "renderingMode" of a layer's JSON stands for.
    static VorlRuntimeQt::RenderingMode renderingModeOf(const QVariantMap& json);

    // A new runtime layer of this wrapper's kind, for a change of the mode. It takes over what the
    // application has put into the present one.
    virtual VorlRuntimeQt::GraphicsLayer* createRtLayer(VorlRuntimeQt::RenderingMode mode) const;

    void connectSignals() override;

private:
    void checkPlace(const VorlRuntimeQt::SpatialReference& reference);
    void checkPlace(qint64 id);
    void tellIfElsewhere(const VorlRuntimeQt::SpatialReference& reference);
    void onGeometryChanged();
    bool hasContent(const QmlGraphic& graphic);
    void tellLeftOut(const QString& leftOut);
    void onGraphicIdsComplete(const QList<qint64>& graphicIDs);
    void onGraphicsChanged();
    void checkSymbol(qint64 id);
    void adoptIfHeld(QmlGraphic* graphic, qint64 id);
    // The app's own object, or the one that `wrapperOf` has made for a graphic that was added as
    // JSON. Null if there is none.
    QmlGraphic* knownWrapperOf(const VorlRuntimeQt::Graphic* graphic) const;
    QmlGraphic* wrapperOf(VorlRuntimeQt::Graphic* graphic);
    QmlGraphic* graphicAt(int index);
    void graphicAppend(QmlGraphic* graphic);
    void graphicsClear();

    QList<VorlRuntimeQt::SpatialReference> m_references; // of the geometries so far, each once
    bool m_looksForSymbol = false;                       // or has told that there is none
    bool m_hasToldOfCopy = false;                        // of many, one tells of it
    QString m_lastLeftOut; // of thousands of graphics with the same fault, one tells of it
    QList<QPointer<QmlGraphic>> m_declaredGraphics; // until the declaration is complete
    mutable IdTexts m_graphicIds;
    mutable IdTexts m_selectionIds;
};
