#pragma once

#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/symbols/military/dictionary_renderer.h"

// This wrapper lets a script say at which scales the labels of military symbols show.
class QmlDictionaryRenderer : public QmlRenderer {
    Q_OBJECT
    // 0 is no limit.
    QML_PROPERTY(double, labelMaxScale, setLabelMaxScale, renderer())
    QML_PROPERTY(double, labelMinScale, setLabelMinScale, renderer())
    QML_PROPERTY(bool, labelsVisible, setLabelsVisible, renderer())
    Q_PROPERTY(double symbolScaleFactor READ symbolScaleFactor NOTIFY objectChanged)

public:
    explicit QmlDictionaryRenderer(QObject* parent = nullptr);

    // The renderer stays its owner's.
    QmlDictionaryRenderer(VorlRuntimeQt::DictionaryRenderer* renderer, QObject* parent)
        : QmlRenderer(renderer, parent) {}

    double symbolScaleFactor() const { return renderer().symbolScaleFactor(); }

private:
    VorlRuntimeQt::DictionaryRenderer& renderer() const {
        return static_cast<VorlRuntimeQt::DictionaryRenderer&>(*rtRenderer());
    }
};
