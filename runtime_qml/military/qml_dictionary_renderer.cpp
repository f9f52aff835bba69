/*
 * The renderer made here becomes its wrapper's child and goes with it.
 */
#include "runtime_qml/military/qml_dictionary_renderer.h"

using VorlRuntimeQt::DictionaryRenderer;

QmlDictionaryRenderer::QmlDictionaryRenderer(QObject* parent)
    : QmlRenderer(new DictionaryRenderer, parent) {
    rtRenderer()->setParent(this);
}
