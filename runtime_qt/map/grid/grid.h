#pragma once

#include "runtime_qt/core/object.h"

#include <QColor>

#include <memory>

namespace Vorl_runtimecore::Map_renderer {
class Grid_layer;
class Map;
} // namespace Vorl_runtimecore::Map_renderer

namespace VorlRuntimeQt {

enum class GridType { NoType = 0, Utm = 1, Mgrs = 2, Usng = 3, LatLon = 4 };

// A grid draws coordinate lines and their labels over a map, in levels from coarse to fine.
//
// `Map::grid` gives the one of a map; any other only keeps its type. While there is no map or no
// type, there are no levels, and the getters give false, 0 or an invalid colour.
class Grid : public Object {
    Q_OBJECT

public:
    using Core_map = Vorl_runtimecore::Map_renderer::Map;

    explicit Grid(QObject* parent = nullptr) : Grid(nullptr, parent) {}
    Grid(std::shared_ptr<Core_map> map, QObject* parent) : Object(parent), map_(std::move(map)) {}

    // Setting a type brings back the default colours, widths and labels; the visibility stays.
    // `gridType` is `type` by the name that it has in QML.
    GridType type() const { return type_; }
    GridType gridType() const { return type_; }
    void setType(GridType type);
    void setGridType(GridType type) { setType(type); }

    bool visible() const;
    void setVisible(bool visible);

    int levelCount() const;

    // Of all levels.
    bool labelVisible() const;
    void setLabelVisible(bool visible);

    // For a level that the grid lacks, the getters throw the core's Invalid_argument_exception and
    // the setters Exception. Widths are in pixels.
    QColor lineColor(int level) const;
    void setLineColor(int level, const QColor& color);
    QColor labelColor(int level) const;
    void setLabelColor(int level, const QColor& color);
    int lineWidth(int level) const;
    void setLineWidth(int level, int width);

private:
    std::shared_ptr<Vorl_runtimecore::Map_renderer::Grid_layer> layer_() const;

    template <class Field, class Value>
    void change_level_(int level, Field field, Value value);

    const std::shared_ptr<Core_map> map_;
    GridType type_ = GridType::NoType;
    bool visible_ = true;
};

} // namespace VorlRuntimeQt
