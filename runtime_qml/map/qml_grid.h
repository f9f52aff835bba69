#pragma once

#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/map/grid/grid.h"

#include <QPointer>

namespace VorlRuntimeQt {
class Map;
}

// The QML type MapGrid shows and styles the coordinate grid over a map: latitude and longitude,
// UTM, MGRS or USNG. Get it from `Map.grid`, and set its `gridType` first.
//
// A grid has levels, numbered from 0, each with a `lineWidth`, a `lineColor` and a `labelColor`,
// which `setLineWidth`, `setLineColor` and `setLabelColor` change. UTM has one, the zones; MGRS and
// USNG have the zones and lines every 100 km, 10 km, 1 km and 100 m, shown as the scale allows;
// latitude and longitude have the named circles and the graticule. A level that the grid lacks
// raises an error. USNG is drawn over the United States only, and MGRS, which has the same squares,
// everywhere.
class QmlGrid : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(bool visible READ visible WRITE setVisible NOTIFY visibleChanged)
    Q_PROPERTY(bool labelVisible READ labelVisible WRITE setLabelVisible NOTIFY labelVisibleChanged)
    Q_PROPERTY(QmlEnums::GridType gridType READ gridType WRITE setGridType NOTIFY gridTypeChanged)
    Q_PROPERTY(int levelCount READ levelCount NOTIFY gridTypeChanged)

public:
    QmlGrid(VorlRuntimeQt::Map* map, QObject* parent);

    // False while there is no type. What is set holds for the types to come too.
    bool visible() const;
    void setVisible(bool visible);
    // Whether the lines have labels, on all levels. The zones are named in their middles, from a
    // scale of 1:15,000,000 on. What is set while there is no type holds for the next.
    bool labelVisible() const { return rtGrid().labelVisible(); }
    void setLabelVisible(bool visible);
    // A new type comes with its default colours and widths, and with labels.
    QmlEnums::GridType gridType() const;
    void setGridType(QmlEnums::GridType type);
    // How many levels the present type has.
    int levelCount() const;

    // In pixels.
    Q_INVOKABLE int lineWidth(int gridLevel);
    Q_INVOKABLE void setLineWidth(int gridLevel, int width);
    Q_INVOKABLE QColor lineColor(int gridLevel);
    Q_INVOKABLE void setLineColor(int gridLevel, const QColor& color);
    Q_INVOKABLE QColor labelColor(int gridLevel);
    Q_INVOKABLE void setLabelColor(int gridLevel, const QColor& color);

signals:
    void visibleChanged();
    void labelVisibleChanged();
    void gridTypeChanged();

private:
    VorlRuntimeQt::Grid& rtGrid() const;

    mutable QPointer<QObject> m_grid;
    std::optional<bool> m_labelsToCome; // QML assigns the type last
};
