/*
 * Keeps resolutions sorted from the largest to the smallest by sorting anew after each change that
 * brings in a value, so that a search from either end can stop at its first match.
 */
#include "runtime_qt/map/resolution_list.h"

#include "runtime_qt/map/layers/layer.h"

#include <algorithm>

namespace VorlRuntimeQt {

void ResolutionList::sort() {
    // NaN goes last: it would break the order that sorting needs.
    std::sort(begin(), end(),
              [](double a, double b) { return a > b || (qIsNaN(b) && !qIsNaN(a)); });
}

void ResolutionList::append(double resolution) {
    QList::append(resolution);
    sort();
}

void ResolutionList::append(const QList<double>& resolutions) {
    QList::append(resolutions);
    sort();
}

void ResolutionList::addFromLayer(const Layer* layer) {
    if (layer)
        append(layer->resolutionList());
}

ResolutionList::iterator ResolutionList::insert(iterator before, double resolution) {
    const iterator position = QList::insert(before, resolution);
    sort();
    // Sorting moves the values under the iterator: 1 inserted at the front of {4, 2} goes last,
    // and the iterator then points to 4.
    return position;
}

void ResolutionList::replace(int index, double resolution) {
    if (index < 0 || index >= size())
        return;
    QList::replace(index, resolution);
    sort();
}

void ResolutionList::removeAt(int index) {
    // On an empty list removeLast passes -1, which is caught here.
    if (index >= 0 && index < size())
        QList::removeAt(index);
}

double ResolutionList::lowest() const {
    return isEmpty() ? qQNaN() : first();
}

double ResolutionList::highest() const {
    return isEmpty() ? qQNaN() : last();
}

double ResolutionList::higher(double resolution) const {
    // In {16, 8, 4} a view at 8.0000001 goes on to 4, since 8 is the level that it already has.
    const auto found = std::find_if(cbegin(), cend(), [&](double level) {
        return level < resolution && !isSameLevel(level, resolution);
    });
    return found == cend() ? qQNaN() : *found;
}

double ResolutionList::lower(double resolution) const {
    // Searching from the back finds the smallest of the larger values.
    const auto found = std::find_if(crbegin(), crend(), [&](double level) {
        return level > resolution && !isSameLevel(level, resolution);
    });
    return found == crend() ? qQNaN() : *found;
}

bool ResolutionList::isSameLevel(double a, double b) {
    return QString::number(a, 'g', 6) == QString::number(b, 'g', 6);
}

} // namespace VorlRuntimeQt
