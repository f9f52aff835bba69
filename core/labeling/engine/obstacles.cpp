/*
 * Collects what a label has to keep clear of and answers whether a footprint runs into it.
 * Symbols, labels and taken areas are added to grids by their boxes; a query first picks
 * candidates by box and then tests their exact shapes. Points are brought into the central copy of
 * the world before they are stored or looked up. The grids hold pointers to features and labels,
 * which therefore have to outlive this object. Placed labels are also kept by text, to find
 * duplicates, and by anchor, to find the scale at which two of them meet.
 */
#include "core/labeling/engine/obstacles.h"

namespace Vorl_runtimecore::Labeling {

namespace {

constexpr double pixels_per_cell = 48;

} // namespace

Obstacles::Obstacles(const Extent& extent)
    : extent_(extent), unit_(extent.get_units_per_pixel()),
      wrap_width_(extent.get_wrap_around_width()), points_(pixels_per_cell * unit_, wrap_width_),
      markers_(pixels_per_cell * unit_, wrap_width_), labels_(pixels_per_cell * unit_, wrap_width_),
      anchors_(pixels_per_cell * unit_, wrap_width_), areas_(pixels_per_cell * unit_, wrap_width_) {
}

void Obstacles::add_taken_area(const Rect& area) {
    const auto footprint = std::make_shared<Footprint>();
    // The footprint has to be normalized before its envelope is read, or the area would be filed
    // under the wrong copy of the world.
    footprint->rects = {area};
    footprint->normalize_for_wrap_around(wrap_width_);
    areas_.insert(footprint->envelope, footprint);
}

void Obstacles::add_marker(const Marker_in_layer& added) {
    // Half the width, turned into map units: 12 pixels at 0.5 units per pixel give a radius of 3.
    const double radius = added.marker->width_pixel / 2 * unit_;
    for (const Point_2D point : added.marker->points) {
        const Point_2D centre = in_central_world(point, wrap_width_);
        markers_.insert(Envelope_2D::from_corners(centre, centre).get_inflated(radius, radius),
                        {centre, added});
    }
}

void Obstacles::add_point_feature(Feature_family& feature) {
    feature.normalize_geometry(unit_, wrap_width_);
    const double radius = feature.buffered_radius(unit_);
    // Each part gets its own entry, so a query tests just the parts near the footprint.
    for (std::size_t part = 0; part < feature.geometry().size(); ++part) {
        const Point_2D point = in_central_world(feature.get_point(part), wrap_width_);
        points_.insert(Envelope_2D::from_corners(point, point).get_inflated(radius, radius),
                       {&feature, part});
    }
}

void Obstacles::add_label(Label_2D& label) {
    labels_.insert(label.footprint.envelope, &label);
    const Hanging_footprint hanging = hanging_(label);
    // The search in calc_label_visibility_minscale relies on this being no less than the reach of
    // any label added.
    greatest_reach_ = std::max(greatest_reach_, hanging.reach());
    anchors_.insert(anchor_box_(hanging), {&label, hanging});
    // The key is only a view, so the text of the family must not change while the label is kept
    // here.
    by_text_.emplace(label.family->text(), &label);
    has_covered_symbols_ |= label.covers_symbols;
}

bool Obstacles::is_symbol_covered(const Label_2D& label) const {
    // The flag spares the search as long as no added label covers symbols.
    if (!has_covered_symbols_ || !is_point(label.family->placement_position()))
        return false;
    const Point_2D point = in_central_world(label.get_geometry().points().front(), wrap_width_);
    return any_label_near(point, 0, [&](const Label_2D& other) {
        return other.covers_symbols && other.family != label.family;
    });
}

bool Obstacles::overlaps_new_feature(const Label_2D& label) const {
    return points_.any_of(label.footprint.envelope, [&](Point_feature_ref point) {
        return point.feature != &label.family->feature_family && point.feature->is_new_obstacle &&
               point.feature->overlaps(label.footprint, extent_, point.part);
    });
}

bool Obstacles::crowds_feature(const Label_2D& label, const Footprint& with_margin) const {
    return points_.any_of(with_margin.envelope, [&](Point_feature_ref point) {
        return point.feature != &label.family->feature_family &&
               point.feature->overlaps(with_margin, extent_, point.part) &&
               !point.feature->is_named();
    });
}

bool Obstacles::overlaps_taken_area(const Footprint& footprint) const {
    return areas_.any_of(footprint.envelope,
                         [&](const auto& area) { return footprint.overlaps(*area, wrap_width_); });
}

bool Obstacles::has_label_like(const Label_2D& label) const {
    return by_text_.contains(label.family->text());
}

bool Obstacles::is_duplicate_already_placed(const Label_family& family) const {
    using enum Label_class::Remove_duplicates;
    const auto rule = family.label_class.get_remove_duplicates();
    if (rule == keep_duplicates)
        return false;
    const bool any_type = rule != remove_within_label_class && rule != remove_within_feature_type;
    const auto [first, last] = by_text_.equal_range(family.text());
    return std::any_of(first, last, [&](const auto& entry) {
        const Label_2D& other = *entry.second;
        // A label that awaits its commit counts unless its position is on a line. Any other counts
        // if it is visible and needs no review.
        const bool shows =
            other.pending_commit ? !is_line(*other.position) : other.visible && !other.need_review;
        return shows &&
               (any_type || other.family->feature_family.type() == family.feature_family.type());
    });
}

double Obstacles::calc_label_visibility_minscale(const Label_2D& label) const {
    const double scale = extent_.get_scale();
    const double class_limit = label.family->label_class.get_minscale();
    // The limit is a factor by which the map can zoom out from the present scale. A class limit of
    // 50000 at scale 10000 gives 5, and no class limit gives infinity.
    double limit = class_limit > 0 ? class_limit / scale : Geometry::positive_infinity;
    const Hanging_footprint own = hanging_(label);
    const auto is_at_floor = [&](const Anchored_label& other) {
        const double meeting = own.zoom_until_meeting(other.footprint, limit);
        if (meeting >= limit || !other.label->is_placed())
            return false;
        const double its_limit = other.label->render_position.minscale;
        // A label that disappears before the two meet sets no limit. At scale 10000 and a meeting
        // at factor 3, one with a minscale of 20000 is gone by 30000. Zero means that it has no
        // limit.
        if (its_limit <= 0 || its_limit >= meeting * scale)
            limit = meeting;
        return limit <= 1;
    };

    // No label beyond the reach can meet this one sooner than `soonest`.
    const double widest_pair = own.reach() + greatest_reach_;
    // The box doubles until nothing outside it can lower the limit. Labels beyond twice the widest
    // pair meet this one at factor 2 at the earliest, so a limit of 1.5 ends the search there. It
    // also ends once the box holds all anchors.
    for (double reach = widest_pair; std::isfinite(reach); reach *= 2) {
        const Envelope_2D area = anchor_box_(own).get_inflated(reach, reach);
        if (anchors_.any_of(area, is_at_floor))
            return scale;
        const double soonest = reach / widest_pair;
        if (limit <= soonest || area.contains(anchors_.bounds()))
            break;
    }
    // An infinite limit is returned as 0, which the check of its_limit above reads as no limit.
    return std::isfinite(limit) ? limit * scale : 0;
}

Hanging_footprint Obstacles::hanging_(const Label_2D& label) const {
    return {label.footprint, label.render_position.feature_anchor, wrap_width_};
}

Envelope_2D Obstacles::anchor_box_(const Hanging_footprint& footprint) const {
    const Point_2D anchor = in_central_world(footprint.anchor(), wrap_width_);
    return Envelope_2D::from_corners(anchor, anchor);
}

} // namespace Vorl_runtimecore::Labeling
