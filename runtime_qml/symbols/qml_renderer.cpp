/*
 * Wraps runtime renderers for QML, reads them from JSON and passes their changes on as signals. A
 * wrapper follows one runtime renderer at a time; when that is deleted, it moves on to a copy made
 * from the last core it has kept. New JSON is tried on a separate renderer first, and the followed
 * one changes only if the kinds agree.
 */
#include "runtime_qml/symbols/qml_renderer.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/json_helper.h"
#include "utility_qt/json_utility.h"

using namespace VorlRuntimeQt;

QmlRenderer::QmlRenderer(Renderer* renderer, QObject* parent) : QmlObject(parent) {
    follow(renderer);
}

void QmlRenderer::follow(Renderer* renderer) {
    m_renderer = renderer;
    m_lastCore = renderer->core();
    connect(renderer, &Renderer::changed, this, [this] {
        // A core that is kept here has to be copied for every change.
        m_lastCore = isParentOf(m_renderer) ? nullptr : m_renderer->core();
        emit objectChanged();
    });
    // The copy is this wrapper's child, and following it connects both signals anew, so
    // `m_renderer` does not go on pointing to the deleted one.
    connect(renderer, &QObject::destroyed, this,
            [this] { follow(Renderer::create(m_lastCore, this)); });
}

Renderer* QmlRenderer::rtRenderer(const QVariantMap& json) {
    try {
        return Renderer::createFromVariantMap(QmlSymbol::readableJson(json));
    } catch (const std::exception&) {
        qCCritical(QML_SYMBOLOGY) << Q_FUNC_INFO << message_of_current_exception();
        return nullptr;
    }
}

QVariantMap QmlRenderer::toVariantMap(const Renderer* renderer) {
    return renderer ? JsonUtility::toVariantMap(renderer->toJson()) : QVariantMap();
}

void QmlRenderer::setJson(const QVariantMap& json) {
    const auto read = [&] {
        const QString text = JSON_helper::variant_map_to_JSON(QmlSymbol::readableJson(json));
        // A trial run: JSON of another kind is turned down before `m_renderer` is touched. If no
        // renderer results, the type counts as `NoType`, which ends in the same error.
        const std::unique_ptr<Renderer> candidate(Renderer::createFromJson(text));
        const RendererType type = candidate ? candidate->rendererType() : RendererType::NoType;
        if (type == m_renderer->rendererType()) {
            m_renderer->fromJson(text);
            return true;
        }
        const QMetaEnum types = QMetaEnum::fromType<QmlEnums::RendererType>();
        raiseError(QmlEnums::CategoryProperty,
                   QString("Incompatible renderer: %1 cannot be read from a %2.")
                       .arg(types.valueToKey(rendererType()), types.valueToKey(int(type))));
        return false;
    };
    // Without success nothing is forgotten and no signal is sent, because the renderer still has
    // its former content.
    if (!guarded(false, read, QmlEnums::CategoryProperty))
        return;
    m_declared.forget("classBreaks"); // it has other classes
    m_declared.forget("uniqueValues");
    emitPropertiesChanged();
}

QmlSymbol* QmlRenderer::featureSymbol(QmlFeature* feature) const {
    m_declared.catchUp();
    return QmlSymbolFactory::create(m_renderer->symbol(feature ? feature->rtFeature() : nullptr));
}

bool QmlRenderer::acceptClass(const QObject* info) {
    if (!info)
        raiseError(QmlEnums::CategoryParameter, "A class of a renderer cannot be null.");
    return info != nullptr;
}

QmlSimpleRenderer::QmlSimpleRenderer(QObject* parent) : QmlRenderer(new SimpleRenderer, parent) {
    // Only in the body is `this` a complete QObject that can be a parent. From here on the
    // renderer is deleted along with its wrapper.
    rtRenderer()->setParent(this);
}

void QmlSimpleRenderer::setSymbol(QmlSymbol* symbol) {
    if (!acceptObject("symbol", &QmlSimpleRenderer::setSymbol, symbol))
        return;
    // The cast relies on both constructors taking a SimpleRenderer and on `setJson` turning other
    // kinds away.
    auto& renderer = *static_cast<SimpleRenderer*>(rtRenderer());
    if (isSameSymbol(symbol->rtSymbol(), renderer.symbol()))
        return;
    renderer.setSymbol(symbol->rtSymbol());
    emit symbolChanged();
}
