#pragma once

#include <QList>

namespace VorlRuntimeQt {

class Layer;

// The resolutions, in map units per pixel, that a map's zooms snap to. The operations declared here
// keep the largest first; a value may occur twice.
//
// Names speak of levels of detail: the lowest level has the largest value.
class ResolutionList : public QList<double> {
public:
    void append(double resolution);
    void append(const QList<double>& resolutions);
    void addFromLayer(const Layer* layer);

    // The position has no lasting effect; the iterator points to it all the same.
    void insert(int, double resolution) { append(resolution); }
    iterator insert(iterator before, double resolution);

    // These do nothing where there is no such entry.
    void replace(int index, double resolution);
    void removeAt(int index);
    void removeFirst() { removeAt(0); }
    void removeLast() { removeAt(size() - 1); }

    // NaN when empty.
    double lowest() const;
    double highest() const;

    // The next finer and the next coarser level; NaN if there is none.
    double higher(double resolution) const;
    double lower(double resolution) const;

    // Whether they agree in six significant digits.
    static bool isSameLevel(double a, double b);

private:
    void sort();
};

} // namespace VorlRuntimeQt
