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
// A graphic that is removed is gone for good, and its wrappers read as empty. Of one that is in a
// layer already, a copy is added.
class QmlGraphicsLayer : public QmlLayer {
    Q_OBJECT
    Q_CLASSINFO("DefaultProperty", "graphics")
    Q_PROPERTY(QmlEnums::RenderingMode renderingMode READ renderingMode WRITE setRenderingMode
                   NOTIFY renderingModeChanged)
    Q_PROPERTY(QmlEnums::MarkerRotationMode markerRotationMode READ markerRotationMode WRITE
                   setMarkerRotationMode NOTIFY markerRotationModeChanged)
    Q_PROPERTY(int numberOfGraphics READ numberOfGraphics NOTIFY graphicsChanged)
    Q_PROPERTY(int minDrawOrder READ minDrawOrder NOTIFY graphicsChanged)
    Q_PROPERTY(int maxDrawOrder READ maxDrawOrder NOTIFY graphicsChanged)
    Q_PROPERTY(QStringList selectionIds READ selectionIds)
    Q_PROPERTY(QColor selectionColor READ selectionColor WRITE setSelectionColor NOTIFY
                   selectionColorChanged)
    Q_PROPERTY(QmlSymbol* selectionSymbol READ selectionSymbol WRITE setSelectionSymbol NOTIFY
                   selectionSymbolChanged)
    Q_PROPERTY(bool hasRenderer READ hasRenderer NOTIFY rendererChanged)
    Q_PROPERTY(QmlRenderer* renderer READ renderer WRITE setRenderer NOTIFY rendererChanged)
    Q_PROPERTY(QQmlListProperty<QmlGraphic> graphics READ graphics NOTIFY graphicsChanged)
    Q_PROPERTY(QStringList graphicIds READ graphicIds NOTIFY graphicsChanged)

public:
    QmlGraphicsLayer(VorlRuntimeQt::GraphicsLayer* layer, QObject* parent);
    explicit QmlGraphicsLayer(QObject* parent = nullptr);
    QmlGraphicsLayer(const QVariantMap& json, QObject* parent);

    VorlRuntimeQt::GraphicsLayer* rtGraphicsLayer() const {
        return static_cast<VorlRuntimeQt::GraphicsLayer*>(rtLayer());
    }

    void componentComplete() override;

    // Until the layer is initialized. Another mode drops the graphics, and keeps the settings.
    // Dynamic graphics follow every move of the map at once. Static ones share one picture, which
    // suits many thousands; after a zoom, a turn or a change it takes a moment to be drawn anew,
    // and hatching turns with the map.
    QmlEnums::RenderingMode renderingMode() const;
    void setRenderingMode(QmlEnums::RenderingMode mode);
    QmlEnums::MarkerRotationMode markerRotationMode() const;
    void setMarkerRotationMode(QmlEnums::MarkerRotationMode mode);

    // Changes of the renderer show on the map; null removes it.
    QmlRenderer* renderer() const;
    void setRenderer(QmlRenderer* renderer);
    bool hasRenderer() const { return rtGraphicsLayer()->hasRenderer(); }

    // In drawing order.
    QQmlListProperty<QmlGraphic> graphics();
    QStringList graphicIds() const;
    int numberOfGraphics() const { return rtGraphicsLayer()->numberOfGraphics(); }

    // These take a Graphic or its JSON. The id is -1 if nothing was added.
    Q_INVOKABLE QString addGraphic(const QVariant& graphic);
    qint64 addGraphic(QmlGraphic* graphic);
    Q_INVOKABLE bool updateGraphic(const QString& id, const QVariant& graphic);

    // A new wrapper each time; an empty one for an unknown id.
    Q_INVOKABLE QmlGraphic* graphic(const QString& id);
    Q_INVOKABLE void removeGraphic(const QString& id);
    Q_INVOKABLE void removeAllGraphics();

    // `findGraphicsComplete` answers, with the topmost first. The tolerance is a radius.
    Q_INVOKABLE void findGraphics(float xPixel, float yPixel, int tolerance, int numberOfResults);
    Q_INVOKABLE void findGraphic(float xPixel, float yPixel, int tolerance) {
        findGraphics(xPixel, yPixel, tolerance, 1);
    }

    int minDrawOrder() const { return rtGraphicsLayer()->minDrawOrder(); }
    int maxDrawOrder() const { return rtGraphicsLayer()->maxDrawOrder(); }
    Q_INVOKABLE void bringGraphicToFront(const QString& id);
    Q_INVOKABLE void sendGraphicToBack(const QString& id);
    Q_INVOKABLE bool updateGraphicDrawOrder(const QString& id, int drawOrder);
    Q_INVOKABLE bool isGraphicVisible(const QString& id) const;
    Q_INVOKABLE void setGraphicVisible(const QString& id, bool visible);

    QStringList selectionIds() const;
    Q_INVOKABLE void selectGraphic(const QString& id);
    Q_INVOKABLE void unselectGraphic(const QString& id);
    Q_INVOKABLE void clearSelection() { rtGraphicsLayer()->clearSelection(); }
    Q_INVOKABLE bool isGraphicSelected(const QString& id) const;

    QColor selectionColor() const { return rtGraphicsLayer()->selectionColor(); }
    void setSelectionColor(const QColor& color);

    // Both copy. With null, what is selected glows again.
    QmlSymbol* selectionSymbol() const;
    void setSelectionSymbol(QmlSymbol* symbol);

signals:
    void renderingModeChanged();
    void markerRotationModeChanged();
    void selectionColorChanged();
    void selectionSymbolChanged();
    void rendererChanged();
    void graphicsChanged();
    void findGraphicsComplete(const QStringList& graphicIDs);

protected:
    // What the "renderingMode" of a layer's JSON stands for.
    static VorlRuntimeQt::RenderingMode renderingModeOf(const QVariantMap& json);

    // A new runtime layer of this wrapper's kind, for a change of the mode.
    virtual VorlRuntimeQt::GraphicsLayer* createRtLayer(VorlRuntimeQt::RenderingMode mode) const {
        return new VorlRuntimeQt::GraphicsLayer(mode);
    }

    void connectSignals() override;
    void disconnectSignals() override;

private:
    void onGraphicIdsComplete(const QList<qint64>& graphicIDs);
    void adoptIfHeld(QmlGraphic* graphic, qint64 id);
    QmlGraphic* graphicAt(int index);
    void graphicAppend(QmlGraphic* graphic);
    void graphicsClear();

    QList<QPointer<QmlGraphic>> m_declaredGraphics; // until the declaration is complete
    KeptWrappers<QmlGraphic> m_graphics;
    mutable IdTexts m_graphicIds;
    mutable IdTexts m_selectionIds;
    mutable KeptWrappers<QmlRenderer> m_renderer; // whose lists may be the models of views
};
