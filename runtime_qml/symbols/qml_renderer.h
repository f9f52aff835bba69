#pragma once

#include "runtime_qml/symbols/qml_feature.h"
#include "runtime_qml/symbols/qml_symbol.h"
#include "runtime_qt/symbols/renderers/renderer.h"

// The QML type Renderer is what all kinds of renderer share. It emits `objectChanged` after every
// change.
//
// A QmlRenderer does so too when another wrapper of its runtime renderer has made the change.
class QmlRenderer : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ json WRITE writeJson NOTIFY objectChanged)
    Q_PROPERTY(QmlEnums::RendererType rendererType READ rendererType CONSTANT)

public:
    // The renderer, which has a type, stays its owner's. Once that has deleted it, a copy takes its
    // place. One that is this wrapper's child must not be taken from it.
    QmlRenderer(VorlRuntimeQt::Renderer* renderer, QObject* parent);

    // Never null.
    VorlRuntimeQt::Renderer* rtRenderer() const { return m_renderer; }
    QObject* rtObject() const override { return m_renderer; }

    // A new renderer without a parent. Null for an unknown type, and, with the reason logged, for
    // JSON that the core refuses.
    static VorlRuntimeQt::Renderer* rtRenderer(const QVariantMap& json);

    // Empty for null.
    static QVariantMap toVariantMap(const VorlRuntimeQt::Renderer* renderer);
    using QmlObject::toVariantMap;

    QString toJsonString() const override {
        m_declared.catchUp();
        return m_renderer->toJson();
    }
    // JSON of another kind of renderer changes nothing.
    void setJson(const QVariantMap& json) override;

    // Which kind of renderer it is.
    QmlEnums::RendererType rendererType() const {
        using VorlRuntimeQt::RendererType;
        return enumCast<QmlEnums::RendererType, RendererType::Dictionary>(
            m_renderer->rendererType());
    }

    // A copy of the symbol that the feature is drawn with. For null it is the default one.
    Q_INVOKABLE QmlSymbol* featureSymbol(QmlFeature* feature) const;

protected:
    // Raises an error for null.
    bool acceptClass(const QObject* info);

private:
    void follow(VorlRuntimeQt::Renderer* renderer);

    VorlRuntimeQt::Renderer* m_renderer = nullptr;
    VorlRuntimeQt::Renderer::Core m_lastCore; // of a renderer that is somebody else's
};

// The QML type SimpleRenderer draws everything with one symbol.
class QmlSimpleRenderer : public QmlRenderer {
    Q_OBJECT
    Q_PROPERTY(QmlSymbol* symbol READ symbol WRITE setSymbol NOTIFY symbolChanged)
    Q_CLASSINFO("DefaultProperty", "symbol")

public:
    explicit QmlSimpleRenderer(QObject* parent = nullptr);

    // The renderer stays its owner's.
    QmlSimpleRenderer(VorlRuntimeQt::SimpleRenderer* renderer, QObject* parent)
        : QmlRenderer(renderer, parent) {}

    // Copied when it is read and when it is written, so set it again after a change. Null is
    // ignored.
    QmlSymbol* symbol() const { return writablePart(this, "symbol", featureSymbol(nullptr)); }
    void setSymbol(QmlSymbol* symbol);

signals:
    void symbolChanged();
};
