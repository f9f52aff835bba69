/*
 * Prepares a feature's geometry for labelling and keeps the state of its labels in step with it.
 * take_geometry filters the record's parts and closes or joins them, simplify_coords and
 * normalize_geometry then work on the result, and overlaps relies on the envelope that
 * normalize_geometry leaves. Labels are tied to parts by index alone, so the two have to be kept
 * in the same order. Changes of text or position gather in the labels' dirty flags, which nothing
 * here clears.
 */
#include "core/labeling/layout/families.h"

#include "core/labeling/model/label_symbol_interface.h"

#include <algorithm>

namespace Vorl_runtimecore::Labeling {

// The label's index in its family's vector is also the index of its part. This holds only for a
// label that lives in that vector; a copy elsewhere would yield a meaningless index.
const Points& Label_2D::get_geometry() const {
    return family->feature_family.geometry()[this - family->labels.data()];
}

void Label_2D::set_render_position(const Render_position& next, double wrap_width) {
    // The first position raises each of the flags below, since there is nothing yet to compare it
    // with. Flags add to those that are still unsent.
    const auto flag_if = [&](bool differs, Graphic_dirty_flag flag) {
        if (differs || !has_render_position)
            dirty_flags |= flag;
    };
    const Render_position& now = render_position;
    const Point_2D step = in_central_world(next.feature_anchor - now.feature_anchor, wrap_width);
    flag_if(step != Point_2D{}, dirty_anchor);
    flag_if(next.offset != now.offset, dirty_offset);
    flag_if(next.label_orientation != now.label_orientation, dirty_angle);
    flag_if(next.grapheme_positions != now.grapheme_positions, dirty_graphemes);
    flag_if(next.opacity != now.opacity, dirty_opacity);
    flag_if(next.align_to_map != now.align_to_map, dirty_alignment);
    // `now` refers to this member, so it may be overwritten only after the comparisons.
    render_position = next;
    has_render_position = true;
}

Label_position Label_family::placement_position() const {
    return label_class.placement_position_on(feature_family.given_type());
}

int Label_family::label_priority() const {
    return label_class.label_priority_on(feature_family.given_type());
}

bool Label_family::set_text(std::string text) {
    if (text == text_)
        return false;
    text_box_ = label_class.measure_text(text);
    text_ = std::move(text);
    // The metrics belong to the old text. The next request for them lays out the new one.
    grapheme_metrics_.reset();
    for (Label_2D& label : labels)
        label.dirty_flags |= Label_2D::dirty_text;
    return true;
}

const std::shared_ptr<const Grapheme_metrics>& Label_family::get_grapheme_metrics() const {
    // A null result is not remembered as such, so the symbol is asked again at the next call.
    if (!grapheme_metrics_)
        grapheme_metrics_ = label_class.get_label_symbol()->calc_grapheme_metrics(text_);
    return grapheme_metrics_;
}

bool Label_family::any_labels_need_review() const {
    return std::ranges::any_of(labels, &Label_2D::need_review);
}

void Label_family::mark_for_review() {
    std::ranges::for_each(labels, &Label_2D::mark_for_review);
}

void Label_family::resize_labels(std::size_t count, const std::function<void(int)>& on_removed) {
    // Labels go from the back, so that those that stay keep their index and with it their part.
    for (; labels.size() > count; labels.pop_back())
        on_removed(labels.back().graphic_id);
    labels.resize(count, Label_2D(*this));
}

Label_family* Feature_family::find_label_family(const Label_class& label_class) const {
    for (const auto& family : label_families)
        if (&family->label_class == &label_class)
            return family.get();
    return nullptr;
}

Label_family& Feature_family::get_or_create_label_family(const Label_class& label_class) {
    if (Label_family* const family = find_label_family(label_class))
        return *family;
    // Labels point to their family, so it sits behind a pointer that keeps its address when this
    // vector grows.
    return *label_families.emplace_back(std::make_unique<Label_family>(label_class, *this));
}

bool Feature_family::has_unsourced_labels() const {
    return std::ranges::any_of(label_families, [](const auto& family) {
        return family->label_class.get_data_source_id() == c_data_source_id_uninitialized;
    });
}

void Feature_family::take_geometry(Feature_data_2D_& record, const Label_class& label_class) {
    geometry_.swap(record.parts());
    unsimplified_.clear();
    holes_.clear();
    normalized_for_ = 0;
    symbol_width_ = record.get_width_pixel();
    has_ink_ = record.has_ink();
    resolution_ = record.get_resolution();
    // Later steps read the first vertex of a part without asking, so empty parts have to go before
    // them. Testing the square also drops coordinates so large that it overflows.
    std::erase_if(geometry_, [](const Points& part) {
        const auto is_finite = [](Point_2D point) { return std::isfinite(point.sqr_length()); };
        return part.points().empty() || !std::ranges::all_of(part.points(), is_finite);
    });

    given_type_ = record.get_type();
    const Label_position position = label_class.placement_position_on(given_type_);
    // Once decided, the type outlives further records, while given_type_ follows each of them.
    if (type_ == Label_feature_type::feature_none)
        type_ = get_feature_type(position);
    if (is_polygon(position))
        close_rings_and_move_holes_();
    else if (is_line(position) && type_ == Label_feature_type::feature_line)
        connect_paths(geometry_);
}

void Feature_family::close_rings_and_move_holes_() {
    // A ring A, B, C becomes A, B, C, A. One that is already closed, or has a single vertex, stays
    // as it is.
    for (Points& part : geometry_)
        if (part.points().front() != part.points().back())
            part.edit_points().push_back(part.points().front());
    const std::vector<bool> is_hole = find_holes(geometry_);
    std::vector<Points> outlines;
    for (std::size_t i = 0; i < geometry_.size(); ++i) {
        if (is_hole[i])
            holes_.push_back(std::move(geometry_[i].edit_points()));
        else
            outlines.push_back(std::move(geometry_[i]));
    }
    geometry_ = std::move(outlines);
}

void Feature_family::set_point(std::size_t part, Point_2D point) {
    geometry_[part].edit_points().front() = point;
    normalized_for_ = 0;
    type_ = given_type_ = Label_feature_type::feature_point;
}

void Feature_family::simplify_coords(double scale_per_unit) {
    if (type_ != Label_feature_type::feature_line || label_families.empty())
        return;
    const auto max_scale_of = [](const auto& family) { return family->label_class.get_maxscale(); };
    const auto& closest = *std::ranges::min_element(label_families, {}, max_scale_of);
    if (max_scale_of(closest) == 0)
        return;
    // Each call starts from this copy, so that a second one does not simplify what has already
    // lost vertices. New geometry empties it.
    if (unsimplified_.empty())
        unsimplified_ = geometry_;
    // For text 12 pixels high, a maximum scale of 10000 and 5000 per unit, this is 12 * 10000 /
    // 5000 = 24 map units.
    const double tolerance =
        closest->text_box().get_height() * max_scale_of(closest) / scale_per_unit;
    for (std::size_t i = 0; i < geometry_.size(); ++i)
        geometry_[i].edit_points() = simplify(unsimplified_[i].points(), tolerance);
}

void Feature_family::normalize_geometry(double units_per_pixel, double wrap_width) {
    if (normalized_for_ == units_per_pixel)
        return;
    normalized_for_ = units_per_pixel;
    envelope_ = {};
    for (const Points& part : geometry_)
        for (const Point_2D point : part.points())
            envelope_.merge(point);
    // A symbol 10 pixels wide at 2 units per pixel adds (5 + 1) * 2 = 12 units on each side.
    const double radius = buffered_radius(units_per_pixel);
    envelope_.inflate(radius, radius);

    const double shift = shift_to_central_world(envelope_.xmax, wrap_width);
    if (shift == 0)
        return;
    // The envelope and the parts have to move by the same amount, or the two tests in `overlaps`
    // would look in different worlds.
    envelope_.move(shift, 0);
    for (Points& part : geometry_)
        for (Point_2D& point : part.edit_points())
            point.x += shift;
}

bool Feature_family::overlaps(const Footprint& footprint, const Extent& extent, std::size_t part,
                              double clearance) const {
    const double wrap_width = extent.get_wrap_around_width();
    // A clearance of 0.75, a symbol 16 pixels wide and 2 units per pixel give a radius of 24
    // units, of which the symbol itself fills 16.
    const double radius = clearance * symbol_width_ * extent.get_units_per_pixel();
    return has_ink_ && footprint.overlaps(envelope_, wrap_width) &&
           footprint.overlaps_circle(get_point(part), radius, wrap_width);
}

bool Feature_family::is_named() const {
    return std::ranges::any_of(label_families, [](const auto& family) {
        return std::ranges::any_of(family->labels, &Label_2D::is_placed);
    });
}

bool Feature_family::is_outside_extent(const Extent& extent) const {
    // One part in view is enough to make this false. A point feature without parts counts as
    // outside.
    return is_point() && std::ranges::none_of(geometry_, [&](const Points& part) {
               return extent.contains(
                   in_central_world(part.points().front(), extent.get_wrap_around_width()));
           });
}

} // namespace Vorl_runtimecore::Labeling
