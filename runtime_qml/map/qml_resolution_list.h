#pragma once

#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qt/map/resolution_list.h"

// The QML type ResolutionList: map units per pixel, always the largest first. It holds a list of
// its own. Names speak of levels of detail: the highest has the smallest value. Where there is no
// such value the answer is NaN; where there is no such entry, nothing happens.
class QmlResolutionList : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QList<double> resolutions READ resolutions NOTIFY valuesChanged)
    Q_PROPERTY(double highest READ highest NOTIFY valuesChanged)
    Q_PROPERTY(double lowest READ lowest NOTIFY valuesChanged)

public:
    explicit QmlResolutionList(QObject* parent = nullptr) : QmlObject(parent) {}
    QmlResolutionList(const VorlRuntimeQt::ResolutionList& list, QObject* parent)
        : QmlObject(parent), m_list(list) {}

    QList<double> resolutions() const { return m_list; }
    double highest() const { return m_list.highest(); }
    double lowest() const { return m_list.lowest(); }
    Q_INVOKABLE double higher(double resolution) const { return m_list.higher(resolution); }
    Q_INVOKABLE double lower(double resolution) const { return m_list.lower(resolution); }

    Q_INVOKABLE void addFromLayer(QmlLayer* layer);
    // A number, or the numbers of an array.
    Q_INVOKABLE void append(const QVariant& res);
    Q_INVOKABLE void insert(int i, double value);
    Q_INVOKABLE void replace(int i, double value);

    Q_INVOKABLE bool removeOne(double res);
    Q_INVOKABLE void removeAt(int i);
    Q_INVOKABLE void removeFirst() { removeAt(0); }
    Q_INVOKABLE void removeLast() { removeAt(m_list.size() - 1); }
    Q_INVOKABLE void clear();

signals:
    void valuesChanged();

private:
    bool hasEntry(int i) const { return i >= 0 && i < m_list.size(); }

    VorlRuntimeQt::ResolutionList m_list;
};
