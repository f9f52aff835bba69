#pragma once

#include "runtime_qml/layers/qml_layer.h"
#include "runtime_qt/map/resolution_list.h"

// The QML type ResolutionList: map units per pixel, always the largest first. Names speak of levels
// of detail: the `highest` has the smallest value, and the `lowest` the largest. Where there is no
// such value the answer is NaN; where there is no such entry, nothing happens. It holds a list of
// its own.
class QmlResolutionList : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QVariant resolutions READ resolutions NOTIFY valuesChanged)
    Q_PROPERTY(double highest READ highest NOTIFY valuesChanged)
    Q_PROPERTY(double lowest READ lowest NOTIFY valuesChanged)

public:
    explicit QmlResolutionList(QObject* parent = nullptr) : QmlObject(parent) {}
    QmlResolutionList(const VorlRuntimeQt::ResolutionList& list, QObject* parent)
        : QmlObject(parent), m_list(list) {}

    // All values, the largest first.
    NumberList<double> resolutions() const { return m_list; }
    double highest() const { return m_list.highest(); }
    double lowest() const { return m_list.lowest(); }
    // The next smaller value.
    Q_INVOKABLE double higher(double resolution) const { return m_list.higher(resolution); }
    // The next larger value.
    Q_INVOKABLE double lower(double resolution) const { return m_list.lower(resolution); }

    // Adds the values of a tiled layer's levels.
    Q_INVOKABLE void addFromLayer(QmlLayer* layer);
    // Adds a number, or the numbers of an array, each at its place by size.
    Q_INVOKABLE void append(const QVariant& res);
    // Adds a value at its place by size. The index doesn't count.
    Q_INVOKABLE void insert(int i, double value);
    // The new value goes to its place by size.
    Q_INVOKABLE void replace(int i, double value);

    // Removes one entry with this value. False if there is none.
    Q_INVOKABLE bool removeOne(double res);
    // The largest value has the index 0.
    Q_INVOKABLE void removeAt(int i);
    // Removes the largest value.
    Q_INVOKABLE void removeFirst() { removeAt(0); }
    // Removes the smallest value.
    Q_INVOKABLE void removeLast() { removeAt(m_list.size() - 1); }
    // Removes all values.
    Q_INVOKABLE void clear();

signals:
    // Follows every change of the list.
    void valuesChanged();

private:
    bool hasEntry(int i) const { return i >= 0 && i < m_list.size(); }

    VorlRuntimeQt::ResolutionList m_list;
};
