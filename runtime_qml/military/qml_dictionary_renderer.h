#pragma once

#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/symbols/military/dictionary_renderer.h"

// This wrapper lets a script say at which scales the labels of military symbols show.
class QmlDictionaryRenderer : public QmlRenderer {
    Q_OBJECT
    Q_PROPERTY(
        double labelMaxScale READ labelMaxScale WRITE setLabelMaxScale NOTIFY labelMaxScaleChanged)
    Q_PROPERTY(
        double labelMinScale READ labelMinScale WRITE setLabelMinScale NOTIFY labelMinScaleChanged)
    Q_PROPERTY(
        bool labelsVisible READ labelsVisible WRITE setLabelsVisible NOTIFY labelsVisibleChanged)
    Q_PROPERTY(double symbolScaleFactor READ symbolScaleFactor)

public:
    explicit QmlDictionaryRenderer(QObject* parent = nullptr);

    // The renderer stays its owner's.
    QmlDictionaryRenderer(VorlRuntimeQt::DictionaryRenderer* renderer, QObject* parent)
        : QmlRenderer(renderer, parent) {}

    // 0 is no limit.
    double labelMaxScale() const { return renderer().labelMaxScale(); }
    double labelMinScale() const { return renderer().labelMinScale(); }
    bool labelsVisible() const { return renderer().labelsVisible(); }
    void setLabelMaxScale(double scale);
    void setLabelMinScale(double scale);
    void setLabelsVisible(bool visible);

    double symbolScaleFactor() const { return renderer().symbolScaleFactor(); }

signals:
    void labelMaxScaleChanged();
    void labelMinScaleChanged();
    void labelsVisibleChanged();

private:
    VorlRuntimeQt::DictionaryRenderer& renderer() const {
        return static_cast<VorlRuntimeQt::DictionaryRenderer&>(*rtRenderer());
    }
};
