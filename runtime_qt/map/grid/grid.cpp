/*
 * Puts a coordinate grid on a core map and changes its look level by level. The core map holds the
 * grid layer, and layer_ fetches it anew for each call, so a Grid keeps just the type and the wish
 * to be visible. setType replaces the whole layer; the setters for colours, widths and labels all
 * go through change_level_ and act on the layer of the moment. A type therefore has to be set
 * before any styling, and setting it again discards that styling.
 */
#include "runtime_qt/map/grid/grid.h"

#include "core/map_renderer/grids/grid_layer.h"
#include "core/map_renderer/map/map.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/map/map_impl.h"
#include "runtime_qt/symbols/core_values.h"

namespace VorlRuntimeQt {

namespace {

using Vorl_runtimecore::Map_renderer::Grid_layer;
using Vorl_runtimecore::Map_renderer::Grid_property_tag;
using Vorl_runtimecore::Map_renderer::Grid_style;

Grid_layer::Grid_type to_rtc_grid_type(GridType type) {
    switch (type) {
    case GridType::Utm:
        return Grid_layer::Grid_type::utm;
    case GridType::Mgrs:
        return Grid_layer::Grid_type::mgrs;
    case GridType::Usng:
        return Grid_layer::Grid_type::usng;
    case GridType::LatLon:
        return Grid_layer::Grid_type::lat_lon;
    case GridType::NoType:
        break;
    }
    // Reached for NoType and for a number cast to GridType that names none of its values.
    return Grid_layer::Grid_type::none;
}

} // namespace

// The grid is made on the first call, with this object as its parent, and later calls return the
// one that grid_ holds.
Grid* Map_impl::grid() {
    if (!grid_)
        grid_ = new Grid(core_, this);
    return static_cast<Grid*>(grid_.data());
}

std::shared_ptr<Grid_layer> Grid::layer_() const {
    return map_ ? std::dynamic_pointer_cast<Grid_layer>(map_->grid()) : nullptr;
}

void Grid::setType(GridType type) {
    type_ = type;
    // Without a map the type is merely remembered; nothing is drawn.
    if (!map_)
        return;
    const auto layer = Grid_layer::create(to_rtc_grid_type(type), Grid_layer::all_levels);
    if (layer) {
        // The font's size in points follows the screen already.
        layer->apply_grid_properties({{Grid_property_tag::text_scale, 1.0f}});
        // The new layer knows nothing of the earlier one, so the visibility is carried over from
        // visible_.
        layer->set_visible(visible_);
    }
    // A null layer is passed on as well, which takes the former grid off the map.
    map_->set_grid(layer);
}

bool Grid::visible() const {
    const auto layer = layer_();
    return layer && layer->visible();
}

void Grid::setVisible(bool visible) {
    // Kept even when there is no layer yet, for setType to apply. Until then visible() gives false
    // all the same.
    visible_ = visible;
    if (const auto layer = layer_())
        layer->set_visible(visible);
}

int Grid::levelCount() const {
    const auto layer = layer_();
    return layer ? layer->level_count() : 0;
}

template <class Field, class Value>
void Grid::change_level_(int level, Field field, Value value) {
    // Without a layer levelCount() is 0, so every level is refused here and the layer below cannot
    // be null.
    if (level < 0 || level >= levelCount())
        throw Exception(
            QStringLiteral("Error: A grid level of less than 0 or greater than %1 is not allowed.")
                .arg(levelCount() - 1));
    const auto layer = layer_();
    // The style is read, changed in one field and written back whole, so the level's other
    // settings survive. `field` is a pointer to a member of Grid_style, such as
    // &Grid_style::line_width.
    Grid_style style = layer->style(level);
    style.*field = value;
    layer->set_style(level, style);
}

bool Grid::labelVisible() const {
    const auto layer = layer_();
    // Level 0 speaks for the others, as setLabelVisible gives them all the same value.
    return layer && layer->style(0).labels_visible;
}

void Grid::setLabelVisible(bool visible) {
    // With no levels the loop does nothing, so this does not throw where the setters for a single
    // level would.
    for (int level = 0; level < levelCount(); ++level)
        change_level_(level, &Grid_style::labels_visible, visible);
}

QColor Grid::lineColor(int level) const {
    const auto layer = layer_();
    return layer ? to_QColor(layer->style(level).line_color) : QColor();
}

void Grid::setLineColor(int level, const QColor& color) {
    change_level_(level, &Grid_style::line_color, to_core_color(color));
}

QColor Grid::labelColor(int level) const {
    const auto layer = layer_();
    return layer ? to_QColor(layer->style(level).text_color) : QColor();
}

void Grid::setLabelColor(int level, const QColor& color) {
    change_level_(level, &Grid_style::text_color, to_core_color(color));
}

int Grid::lineWidth(int level) const {
    const auto layer = layer_();
    return layer ? layer->style(level).line_width : 0;
}

void Grid::setLineWidth(int level, int width) {
    change_level_(level, &Grid_style::line_width, width);
}

} // namespace VorlRuntimeQt
