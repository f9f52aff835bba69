#include "runtime_qml/military/qml_dictionary_renderer.h"

using VorlRuntimeQt::DictionaryRenderer;

QmlDictionaryRenderer::QmlDictionaryRenderer(QObject* parent)
    : QmlRenderer(new DictionaryRenderer, parent) {
    rtRenderer()->setParent(this);
}

void QmlDictionaryRenderer::setLabelMaxScale(double scale) {
    change(renderer(), &DictionaryRenderer::labelMaxScale, &DictionaryRenderer::setLabelMaxScale,
           scale, &QmlDictionaryRenderer::labelMaxScaleChanged);
}

void QmlDictionaryRenderer::setLabelMinScale(double scale) {
    change(renderer(), &DictionaryRenderer::labelMinScale, &DictionaryRenderer::setLabelMinScale,
           scale, &QmlDictionaryRenderer::labelMinScaleChanged);
}

void QmlDictionaryRenderer::setLabelsVisible(bool visible) {
    change(renderer(), &DictionaryRenderer::labelsVisible, &DictionaryRenderer::setLabelsVisible,
           visible, &QmlDictionaryRenderer::labelsVisibleChanged);
}
