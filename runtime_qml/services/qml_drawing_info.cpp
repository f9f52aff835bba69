/*
 * Lets QML read and write how a service draws and labels a layer, by passing each call on to the
 * wrapped object. A renderer takes an extra step: once it is stored, a wrapper is hung below the
 * drawing info itself, so that drawing doesn't depend on the script's wrapper.
 */
#include "runtime_qml/services/qml_drawing_info.h"

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/symbols/qml_renderer_factory.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"

using namespace VorlRuntimeQt;

namespace {

// A renderer goes with its wrapper, which the script may drop. Any other wrapper of it then makes
// itself a copy, so the drawing info gets one as a child, and goes on with that copy.
void keepRendererOf(DrawingInfo* info) {
    static const QString role = "rendererKeeper";
    if (QObject* const former = info->findChild<QObject*>(role, Qt::FindDirectChildrenOnly)) {
        // The former keeper may have to live on. Without its name, the next search can't find it
        // in place of the new one.
        former->setObjectName({});
        // If the info draws with the keeper's own copy, that copy is the keeper's child and would
        // be deleted with it.
        if (!info->renderer() || info->renderer()->parent() != former)
            delete former;
    }
    QmlRenderer* const keeper = QmlRendererFactory::create(info->renderer(), info);
    if (!keeper)
        return;
    keeper->setObjectName(role);
    // With the keeper as context, deleting it also ends the connection, so the lambda can't run
    // with a dangling keeper.
    QObject::connect(info->renderer(), &QObject::destroyed, keeper,
                     [info = QPointer<DrawingInfo>(info), keeper] {
                         if (info && !info->renderer())
                             info->setRenderer(keeper->rtRenderer());
                     });
}

} // namespace

QString QmlLabelingInfo::labelPlacementString() const {
    return LabelingInfo::labelPlacementToString(m_object->labelPlacement());
}

QmlSymbol* QmlLabelingInfo::symbol() const {
    return writablePart(this, "symbol", QmlSymbolFactory::create(m_object->symbol()));
}

void QmlLabelingInfo::setSymbol(QmlSymbol* symbol) {
    const bool given = acceptObject("symbol", &QmlLabelingInfo::setSymbol, symbol);
    const auto former = m_object->symbol();
    // Without a symbol, an empty one replaces the former.
    m_object->setSymbol(given ? symbol->rtSymbol() : Symbol());
    tellIfOther(former, m_object->symbol(), &QmlLabelingInfo::symbolChanged);
}

QmlRenderer* QmlDrawingInfo::renderer() const {
    return QmlRendererFactory::create(m_object->renderer());
}

void QmlDrawingInfo::setRenderer(QmlRenderer* renderer) {
    if (!renderer)
        setPropertyNullWarning("renderer");
    const auto* const former = m_object->renderer();
    m_object->setRenderer(renderer ? renderer->rtRenderer() : nullptr);
    keepRendererOf(rtObject());
    // Compare addresses only: if the former renderer was a keeper's copy, keepRendererOf has just
    // deleted it.
    if (m_object->renderer() != former)
        emit rendererChanged();
}

void QmlDrawingInfo::setOpacity(double opacity) {
    change(rtObject(), &DrawingInfo::opacity, &DrawingInfo::setOpacity, opacity,
           &QmlDrawingInfo::opacityChanged);
}

QQmlListProperty<QmlLabelingInfo> QmlDrawingInfo::labelingInfo() {
    return valueList<QmlLabelingInfo, &QmlDrawingInfo::rtLabelingInfo>(this);
}
