#pragma once

#include "runtime_qml/symbols/qml_feature.h"
#include "runtime_qml/symbols/qml_symbol.h"
#include "runtime_qt/symbols/graphics/graphic.h"

// The QML type Graphic is a feature that a graphics layer draws. While it is in a layer, every
// change shows on the map. One that the app has made keeps its content when it is removed.
//
// That layer owns the runtime graphic. A QmlGraphic that a script has made or cloned is the
// collector's, though not while it is in a layer.
class QmlGraphic : public QmlFeature {
    Q_OBJECT
    // By this text the layer's methods know the graphic. The layer that takes it gives it, and it
    // is "-1" until then; that of a clone is its original's.
    Q_PROPERTY(QString uniqueId READ uniqueId NOTIFY uniqueIdChanged)
    Q_PROPERTY(QmlSymbol* symbol READ symbol WRITE setSymbol NOTIFY symbolChanged)
    Q_PROPERTY(int drawOrder READ drawOrder WRITE setDrawOrder NOTIFY drawOrderChanged)
    Q_PROPERTY(QObject* layer READ layer NOTIFY layerChanged)
    Q_PROPERTY(bool visible READ visible WRITE setVisible NOTIFY visibleChanged)
    Q_PROPERTY(bool selected READ selected WRITE setSelected NOTIFY selectedChanged)

public:
    static constexpr WrapperCaching wrapperCaching = WrapperCachingEnabled;

    explicit QmlGraphic(QObject* parent = nullptr);
    QmlGraphic(const QVariantMap& json, QObject* parent);

    void componentComplete() override;

    // The graphic, which may be null, stays its owner's. `layer` is the wrapper of the layer that
    // holds it.
    QmlGraphic(VorlRuntimeQt::Graphic* graphic, QObject* parent, QObject* layer = nullptr);

    VorlRuntimeQt::Graphic* rtGraphic() const {
        return static_cast<VorlRuntimeQt::Graphic*>(rtFeature());
    }

    // A new wrapper that owns the graphic, and is the script's; null for null.
    static QmlGraphic* owning(VorlRuntimeQt::Graphic* graphic);

    // The graphic of a wrapper, or a new child of `parent` for a JSON object. Throws for anything
    // else, and for a symbol that the core refuses.
    static VorlRuntimeQt::Graphic* readGraphic(const QVariant& value, QObject* parent);
    // The same, but null, with the reason logged.
    static VorlRuntimeQt::Graphic* rtGraphic(const QVariant& value, QObject* parent);

    // The same for each element of an array, or of a list property of graphics.
    static QList<VorlRuntimeQt::Graphic*> rtGraphics(const QVariant& value, QObject* parent);

    // What such a graphic lacks, because its JSON was not understood. Empty if it lacks nothing.
    static QString leftOut(const QVariantMap& json, const VorlRuntimeQt::Graphic& graphic);

    // With "geometry", "symbol" and "attributes"; empty for null.
    static QVariantMap toVariantMap(const VorlRuntimeQt::Graphic* graphic);
    QVariantMap toVariantMap() const override { return toVariantMap(rtGraphic()); }

    // The symbol's colours may be names.
    void setJson(const QVariantMap& json) override;
    void setGeometry(QmlGeometry* geometry) override;

    // Null leaves the choice to the layer's renderer, though outside of a layer writing it changes
    // nothing. Copied when it is read and when it is written, so set it again after a change.
    QmlSymbol* symbol() const;
    virtual void setSymbol(QmlSymbol* symbol);

    // Graphics with a higher number are drawn above the others. 0 at first.
    int drawOrder() const { return rtGraphic() ? rtGraphic()->drawOrder() : 0; }
    void setDrawOrder(int order);
    // A hidden graphic stays in its layer.
    bool visible() const { return rtGraphic() && rtGraphic()->isVisible(); }
    void setVisible(bool visible);
    // What is selected stands out as the layer's `selectionColor` or `selectionSymbol` says.
    bool selected() const { return rtGraphic() && rtGraphic()->isSelected(); }
    void setSelected(bool selected);

    // The layer that holds the graphic, or null.
    QObject* layer() const { return inLayer() ? m_layer.data() : nullptr; }
    void setLayer(QObject* layer);
    // Keeps this wrapper from the collector as long as the graphic lives, and lets it be found from
    // there: whatever it is the target of, such as an animation, does not keep it.
    void stayWithGraphic(QJSEngine* engine);
    bool inLayer() const { return rtGraphic() && rtGraphic()->holder(); }
    // Also if it has left the layer again.
    bool wasInLayer() const { return m_wasInLayer || inLayer(); }

    // A copy with the same geometry, symbol and attributes, which is in no layer.
    Q_INVOKABLE virtual QmlGraphic* clone() const { return cloneAs<QmlGraphic>(); }

    // Draws it above all other graphics of its layer. Raises an error outside of a layer.
    Q_INVOKABLE void bringToFront();
    // Draws it below all other graphics of its layer. Raises an error outside of a layer.
    Q_INVOKABLE void sendToBack();
    // Brings the middle of the geometry to `point`, a Point or its JSON, which is projected if need
    // be. Raises an error outside of a layer.
    Q_INVOKABLE void moveTo(const QVariant& point);

signals:
    void symbolChanged();
    void drawOrderChanged();
    void layerChanged();
    void visibleChanged();
    void selectedChanged();

protected:
    bool followsRuntime() const override { return true; }
    QString leftOut(const QVariantMap& json) const override { return leftOut(json, *rtGraphic()); }

    // Makes the runtime graphic this wrapper's child, and lets the wrapper be found from there.
    void adoptRtGraphic();

    // `Runtime` is the class of the runtime graphic.
    template <class Wrapper, class Runtime = VorlRuntimeQt::Graphic>
    Wrapper* cloneAs() const {
        if (!rtGraphic())
            return nullptr;
        auto* copy = newScriptObject<Wrapper>(static_cast<Runtime*>(rtGraphic()->clone()), nullptr);
        static_cast<QmlGraphic*>(copy)->adoptRtGraphic();
        return copy;
    }

private:
    bool inLayerCheck();
    void onReturned();
    void letCollectorTakeIt() { m_keptForLayer = {}; }
    void onDisplayChanged(const VorlRuntimeQt::Graphic::Display& former,
                          const VorlRuntimeQt::Graphic::Display& present);
    void onContentChanged(VorlRuntimeQt::Feature::Content content);

    QPointer<QObject> m_layer;
    bool m_wasInLayer = false;
    bool m_readsJson = false; // which ends with the signals of all properties
    QJSValue m_keptForLayer;  // this wrapper, so that its bindings and handlers go on working
};
