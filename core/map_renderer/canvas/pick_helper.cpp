/*
 * Tests for a hit by drawing a geometry with its symbol into a small bitmap that covers just the
 * picked area, and looking for painted pixels. The constructor fixes the area, the optional mask
 * and the painter's scales, and test() may then be called for one geometry after another. test()
 * adapts the symbol and its angle to the layer's mode, draws the copies of the geometry that lie
 * near the area in the worlds it touches, and lets take_hit_() read the result. The bitmap is
 * shared by these calls, so they cannot overlap.
 */
#include "core/map_renderer/canvas/pick_helper.h"

#include "core/common/exception.h"
#include "core/map_renderer/canvas/canvas_renderer.h"
#include "core/map_renderer/symbols/cim_symbol.h"
#include "core/map_renderer/symbols/composite_symbol.h"
#include "core/map_renderer/view/north.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

// `painter_` is bound to `bitmap_` while that has no pixels yet, so the bitmap must be declared
// before the painter and allocated before anything is drawn. The parameter `display` is moved
// from; the body has to use `display_`.
Pick_helper::Pick_helper(const Raster::Path& pick_path, Display_properties_ptr display,
                         double scale_factor, bool anti_alias, Dynamic_graphics_mode mode)
    : display_(std::move(display)), mode_(mode), scale_factor_(scale_factor),
      painter_(bitmap_, anti_alias) {
    for (const Raster::Point point : pick_path.points())
        pick_envelope_.merge(display_->display_to_map(display_->flip_y(point.x, point.y)));

    Raster::Path area = pick_path;
    // Turns the area from the screen's axes to those of the map, along which the bitmap lies. A
    // rectangle on a map turned by 30 degrees is therefore no longer upright and needs the mask.
    area.transform(Raster::Matrix::rotation(display_->rotation()));
    const Raster::Rect bounds = area.bounds();
    const int width = std::max(Geometry::convert_value<int>(std::ceil(bounds.width())), 1);
    const int height = std::max(Geometry::convert_value<int>(std::ceil(bounds.height())), 1);
    // Without a mask all of the bitmap counts, which also holds for areas of at most one pixel in
    // width or height.
    if (!area.is_rectangle() && bounds.width() > 1 && bounds.height() > 1) {
        if (!mask_.allocate(width, height, Raster::Bitmap::Format::alpha_8))
            throw Common::Internal_error_exception("Unable to allocate mask pixels.",
                                                   Common::Library::map_renderer);
        Raster::Canvas canvas(mask_);
        // Centres the area in the whole pixels: from 10 to 15.5 the width is 6, the shift -9.75,
        // and the area lands at 0.25 to 5.75. The painter's anchor is the middle as well, so mask
        // and drawing agree.
        canvas.translate((width - bounds.left - bounds.right) / 2,
                         (height - bounds.top - bounds.bottom) / 2);
        canvas.draw_path(area, {.color = Color_RGBA::white()});
    }
    if (!bitmap_.allocate(width, height))
        throw Common::Internal_error_exception("Unable to allocate bitmap pixels.",
                                               Common::Library::map_renderer);

    const double scale = pixels_per_point();
    painter_.set_device_scale(scale, -scale);
    painter_.set_geom_units_per_point(scale * display_->units_per_pixel());
    painter_.set_device_anchor(width * 0.5, height * 0.5);
    // A hit must not depend on the symbol's own colours, since take_hit_() only asks whether a
    // pixel differs from zero.
    painter_.set_override_color(Color_RGBA::white());
}

// The bitmap is not turned, so a marker that is upright on the screen is turned in it.
void Pick_helper::allow_for_rotation_(Symbol_ptr& symbol, float& angle) const {
    const auto marker = std::dynamic_pointer_cast<Marker_symbol>(symbol);
    if (!marker || !is_dynamic_())
        return;
    const double of_map =
        marker->alignment() == Marker_angle_alignment::screen ? display_->rotation() : 0;
    const double total = of_map + marker->angle() + angle;
    // Without an offset it is enough to turn the angle: on a map turned by 30, an added angle of 5
    // becomes 35, and the marker's own 10 stays in the symbol. The second case is a marker with
    // nothing to turn.
    if ((marker->xoffset() == 0 && marker->yoffset() == 0) ||
        (of_map == 0 && total == 0 && angle == 0)) {
        angle += float(of_map);
        return;
    }

    Geometry::Transformation_2D turn;
    // With the same numbers the total is 45. The offset turns by 45 if it follows the marker's
    // angle, and otherwise by 30 for the map alone.
    turn.rotate(-(mode_ == Dynamic_graphics_mode::turned_offsets ? total : of_map) *
                radians_per_degree);
    const Geometry::Point_2D offset = turn.transform({marker->xoffset(), marker->yoffset()});
    // The symbol may be in use elsewhere, so a clone is changed. It holds the whole angle now, and
    // `angle` must go to 0 or it would be counted twice.
    const auto turned = clone_of(marker);
    turned->set_angle(total);
    turned->set_offset(float(offset.x), float(offset.y));
    symbol = turned;
    angle = 0;
}

// A dynamic layer keeps a CIM symbol at a point upright, and gives it the size of its parts.
double Pick_helper::allow_for_parts_(const Symbol& symbol, const Geometry::Geometry& geometry,
                                     float& angle) const {
    const auto* cim = dynamic_cast<const CIM_symbol*>(&symbol);
    if (!cim || cim->parts().empty() || !is_dynamic_() ||
        geometry.get_geometry_type() != Geometry::Geometry::GEOMETRY_POINT)
        return 1;
    // Changes the caller's angle as well as giving a scale, so test() has to call this before it
    // works out the symbol's reach.
    angle += float(display_->rotation());
    return cim->parts().front().size_scale;
}

bool Pick_helper::take_hit_() {
    painter_.finish();
    const std::span pixels = bitmap_.pixels();
    const std::span mask = mask_.bytes();
    for (std::size_t i = 0; i < pixels.size(); ++i) {
        // Both bitmaps have the same size, so one index serves both. After a miss nothing needs
        // clearing: pixels that are left lie where the mask is 0 and cannot count later either.
        // After a hit the bitmap is emptied for the next test.
        if (pixels[i] != 0 && (mask.empty() || mask[i] != 0)) {
            bitmap_.fill({});
            return true;
        }
    }
    return false;
}

bool Pick_helper::test(const std::shared_ptr<Geometry::Geometry>& geometry, Symbol_ptr symbol,
                       float angle) {
    if (is_null_or_empty(geometry) || !symbol || pick_envelope_.is_empty())
        return false;
    // Members are tested one by one with the angle as it was given, up to the first hit. They make
    // their own adjustments, so this must come before any change to the angle.
    if (const auto* composite = dynamic_cast<const Composite_symbol*>(symbol.get()))
        return std::ranges::any_of(composite->get_symbols(), [&](const Symbol_ptr& member) {
            return test(geometry, member, angle);
        });
    if (counts_from_north(*symbol) ||
        (mode_ == Dynamic_graphics_mode::none && geometry->get_dimension() == 0))
        angle += turn_to_north(reference_, geometry->get_envelope_2D().get_center());
    const double turn = mode_ == Dynamic_graphics_mode::canvas ? display_->rotation() : 0;
    allow_for_rotation_(symbol, angle);
    const double scale = scale_factor_ * allow_for_parts_(*symbol, *geometry, angle);
    painter_.set_ref_scale_ratio(scale);
    // How far the symbol may paint from its geometry, taken from points to map units. At 2 pixels
    // per point, 10 units per pixel and a scale of 1, a reach of 6 points becomes 120 units, and
    // one more pixel makes it 130.
    Geometry::Envelope_2D reach = reach_of_symbol(*symbol, std::abs(angle) + std::abs(turn));
    reach.scale(pixels_per_point() * display_->units_per_pixel() * scale);
    reach.inflate(display_->units_per_pixel(), display_->units_per_pixel());

    const double world_width = display_->is_wrap_around() ? display_->world_width() : 0;
    const std::int64_t last = world_index_of(pick_envelope_.xmax, world_width);
    // The area may lie in several worlds side by side. It is moved back by whole worlds to where
    // the geometry is, so an area in world 2 moves by two widths to the left. On a map that does
    // not wrap, the width is 0 and the area stays in place.
    for (std::int64_t world = world_index_of(pick_envelope_.xmin, world_width); world <= last;
         ++world) {
        Geometry::Envelope_2D area = pick_envelope_;
        area.move(double(world) * -world_width, 0);
        std::vector<std::shared_ptr<Geometry::Geometry>> copies;
        if (!normalize_geometry(copies, geometry, world_width, area, reach))
            continue;
        Cim_symbol_list symbols;
        push_upright_symbols(symbols, symbol, geometry->get_geometry_type(), angle, 0, turn,
                             Symbol::Internal_symbol_use_case::hit_testing);
        // The middle of the moved area belongs at the middle of the bitmap, which the constructor
        // set as the device anchor.
        painter_.set_world_anchor(area.get_center());
        for (const auto& copy : copies)
            painter_.draw_symbols(symbols, copy);
        if (take_hit_())
            return true;
    }
    return false;
}

} // namespace Vorl_runtimecore::Map_renderer
