/*
 * Passes what scripts read and set on to the runtime grid, which each call fetches anew through
 * `rtGrid()`, as it may have been deleted meanwhile. Setting a type can also change the visibility
 * and the labels, so these are compared before and after. Labels set ahead of a type wait in
 * `m_labelsToCome`.
 */
#include "runtime_qml/map/qml_grid.h"

#include "runtime_qt/map/map.h"

using VorlRuntimeQt::Grid;

QmlGrid::QmlGrid(VorlRuntimeQt::Map* map, QObject* parent)
    : QmlObject(parent), m_grid(map->grid()) {
    tellEndOf(m_grid);
}

// A script may keep this wrapper after a reset has deleted its map; a grid without one stands in.
Grid& QmlGrid::rtGrid() const {
    if (!m_grid)
        m_grid = new Grid(const_cast<QmlGrid*>(this));
    return static_cast<Grid&>(*m_grid);
}

bool QmlGrid::visible() const {
    return rtGrid().visible();
}

// Without a type `visible` reads false, and hiding the grid ahead of time must count all the same.
void QmlGrid::setVisible(bool visible) {
    const bool differs = visible != this->visible();
    rtGrid().setVisible(visible);
    if (differs)
        emit visibleChanged();
}

void QmlGrid::setLabelVisible(bool visible) {
    if (levelCount() == 0)
        m_labelsToCome = visible;
    else
        change(rtGrid(), &Grid::labelVisible, &Grid::setLabelVisible, visible,
               &QmlGrid::labelVisibleChanged);
}

QmlEnums::GridType QmlGrid::gridType() const {
    return enumCast<QmlEnums::GridType>(rtGrid().gridType());
}

void QmlGrid::setGridType(QmlEnums::GridType type) {
    const bool wasVisible = visible();
    const bool wereLabelsVisible = labelVisible();
    // A handler of `gridTypeChanged` may delete this wrapper, and the members must not be touched
    // after that.
    const QPointer<QObject> alive(this);
    change(rtGrid(), &Grid::gridType, &Grid::setGridType, type, &QmlGrid::gridTypeChanged);
    if (!alive)
        return;
    // The exchange empties the wish, so it counts once: labels set to false before UTM are off for
    // UTM, but a later change to MGRS brings labels again.
    if (m_labelsToCome && levelCount() > 0)
        rtGrid().setLabelVisible(*std::exchange(m_labelsToCome, {}));
    if (visible() != wasVisible)
        emit visibleChanged();
    if (labelVisible() != wereLabelsVisible)
        emit labelVisibleChanged();
}

int QmlGrid::levelCount() const {
    return rtGrid().levelCount();
}

int QmlGrid::lineWidth(int gridLevel) {
    return guarded(0, [&] { return rtGrid().lineWidth(gridLevel); });
}

void QmlGrid::setLineWidth(int gridLevel, int width) {
    succeeds([&] { rtGrid().setLineWidth(gridLevel, width); });
}

QColor QmlGrid::lineColor(int gridLevel) {
    return guarded(QColor(), [&] { return rtGrid().lineColor(gridLevel); });
}

void QmlGrid::setLineColor(int gridLevel, const QColor& color) {
    succeeds([&] { rtGrid().setLineColor(gridLevel, color); });
}

QColor QmlGrid::labelColor(int gridLevel) {
    return guarded(QColor(), [&] { return rtGrid().labelColor(gridLevel); });
}

void QmlGrid::setLabelColor(int gridLevel, const QColor& color) {
    succeeds([&] { rtGrid().setLabelColor(gridLevel, color); });
}
