#include "core/labeling/engine/placement_pass.h"

#include "core/labeling/engine/box_grid.h"
#include "core/labeling/layout/label_text_layout.h"
#include "core/labeling/layout/ring_anchor.h"
#include "core/labeling/model/position_generators.h"

#include <limits>
#include <map>
#include <ranges>
#include <unordered_set>

namespace Vorl_runtimecore::Labeling {

namespace {

using Deconfliction = Label_class::Label_deconfliction_type;

constexpr double pixels_per_cell = 48;

// The same place on the line's two other sides, the centre first.
std::array<Label_position, 2> other_sides_of(Label_position position) {
    const int above = int(Label_position::line_above_after) +
                      (int(position) - int(Label_position::line_above_after)) % 5;
    const auto [over, under, centre] =
        std::array{Label_position(above), Label_position(above + 5), Label_position(above + 10)};
    if (is_centered(position))
        return {over, under};
    return {centre, is_above_line(position) ? under : over};
}

// The other places around a point, the nearest first. Of two that are as near, the one on the side
// of `point_above_right` comes first, as people look for a name there.
std::array<Label_position, 7> other_places_around(Label_position position) {
    const bool is_clockwise_first = position >= Label_position::point_above_right &&
                                    position <= Label_position::point_below_left;
    std::array<Label_position, 7> places;
    for (int i = 0; i < std::ssize(places); ++i) {
        const int steps = i / 2 + 1;
        const bool is_clockwise = (i % 2 == 0) == is_clockwise_first;
        places[i] = Label_position((int(position) + (is_clockwise ? 8 - steps : steps)) % 8);
    }
    return places;
}

// This knows the symbols of point features and the labels that have been placed.
class Obstacles {
public:
    explicit Obstacles(const Extent& extent)
        : extent_(extent), unit_(extent.get_units_per_pixel()),
          wrap_width_(extent.get_wrap_around_width()),
          points_(pixels_per_cell * unit_, wrap_width_),
          markers_(pixels_per_cell * unit_, wrap_width_),
          labels_(pixels_per_cell * unit_, wrap_width_),
          anchors_(pixels_per_cell * unit_, wrap_width_),
          areas_(pixels_per_cell * unit_, wrap_width_) {}

    void add_taken_area(const Rect& area) {
        const auto footprint = std::make_shared<Footprint>();
        footprint->rects = {area};
        footprint->normalize_for_wrap_around(wrap_width_);
        areas_.insert(footprint->envelope, footprint);
    }

    void add_marker(const Marker& marker) {
        const double radius = marker.width_pixel / 2 * unit_;
        for (const Point_2D point : marker.points) {
            const Point_2D centre = in_central_world(point, wrap_width_);
            markers_.insert(Envelope_2D::from_corners(centre, centre).get_inflated(radius, radius),
                            {centre, radius});
        }
    }

    void add_point_feature(Feature_family& feature) {
        feature.normalize_geometry(unit_, wrap_width_);
        const double radius = feature.buffered_radius(unit_);
        for (std::size_t part = 0; part < feature.geometry().size(); ++part) {
            const Point_2D point = in_central_world(feature.get_point(part), wrap_width_);
            points_.insert(Envelope_2D::from_corners(point, point).get_inflated(radius, radius),
                           {&feature, part});
        }
    }

    // A label that gives way later need not be taken out.
    void add_label(Label_2D& label) {
        labels_.insert(label.footprint.envelope, &label);
        const Hanging_footprint hanging = hanging_(label);
        greatest_reach_ = std::max(greatest_reach_, hanging.reach());
        anchors_.insert(anchor_box_(hanging), {&label, hanging});
        by_text_.emplace(label.family->text(), &label);
    }

    // A feature is no obstacle to its own labels. `clearance_of` tells how far the label has to
    // keep from another, in widths of its symbol.
    template <class Clearance>
    bool overlaps_feature(const Label_2D& label, const Footprint& footprint,
                          const Clearance& clearance_of) const {
        return points_.any_of(footprint.envelope, [&](Point_feature_ref point) {
            return point.feature != &label.family->feature_family &&
                   point.feature->overlaps(footprint, extent_, point.part,
                                           clearance_of(*point.feature));
        });
    }
    bool overlaps_new_feature(const Label_2D& label) const {
        return points_.any_of(label.footprint.envelope, [&](Point_feature_ref point) {
            return point.feature != &label.family->feature_family &&
                   point.feature->is_new_obstacle &&
                   point.feature->overlaps(label.footprint, extent_, point.part);
        });
    }

    // Whether the margin lies on a point that still looks for a place for its own label.
    bool crowds_feature(const Label_2D& label, const Footprint& with_margin) const {
        return points_.any_of(with_margin.envelope, [&](Point_feature_ref point) {
            const auto has_label = [](const auto& family) {
                return std::ranges::any_of(family->labels, &Label_2D::is_placed);
            };
            return point.feature != &label.family->feature_family &&
                   point.feature->overlaps(with_margin, extent_, point.part) &&
                   std::ranges::none_of(point.feature->label_families, has_label);
        });
    }

    bool overlaps_marker(const Footprint& footprint) const {
        return markers_.any_of(footprint.envelope, [&](const Circle& marker) {
            return footprint.overlaps_circle(marker.centre, marker.radius, wrap_width_);
        });
    }

    // Tests the placed labels that the footprint covers until one passes.
    template <class Test>
    bool any_label_under(const Footprint& footprint, const Test& test) const {
        return labels_.any_of(footprint.envelope, [&](Label_2D* other) {
            return other->is_placed() && footprint.overlaps(other->footprint, wrap_width_) &&
                   test(*other);
        });
    }

    // The same for those that lie within that distance of a point.
    template <class Test>
    bool any_label_near(Point_2D point, double distance, const Test& test) const {
        const Envelope_2D area =
            Envelope_2D::from_corners(point, point).get_inflated(distance, distance);
        return labels_.any_of(area, [&](const Label_2D* other) {
            return other->is_placed() &&
                   other->footprint.overlaps_circle(point, distance, wrap_width_) && test(*other);
        });
    }

    bool overlaps_taken_area(const Footprint& footprint) const {
        return areas_.any_of(footprint.envelope, [&](const auto& area) {
            return footprint.overlaps(*area, wrap_width_);
        });
    }

    bool has_label_like(const Label_2D& label) const {
        return by_text_.contains(label.family->text());
    }

    // Tests the placed labels with the same text until one passes. What very many labels say is
    // the height or the width of something, and no name.
    template <class Test>
    bool any_label_like(const Label_2D& label, const Test& test) const {
        constexpr int most_labels = 100;
        auto [entry, last] = by_text_.equal_range(label.family->text());
        for (int count = 0; entry != last && count < most_labels; ++entry, ++count)
            if (entry->second != &label && entry->second->is_placed() && test(*entry->second))
                return true;
        return false;
    }

    bool is_duplicate_already_placed(const Label_family& family) const {
        using enum Label_class::Remove_duplicates;
        const auto rule = family.label_class.get_remove_duplicates();
        if (rule == keep_duplicates)
            return false;
        const bool any_type =
            rule != remove_within_label_class && rule != remove_within_feature_type;
        const auto [first, last] = by_text_.equal_range(family.text());
        return std::any_of(first, last, [&](const auto& entry) {
            const Label_2D& other = *entry.second;
            const bool shows = other.pending_commit ? !is_line(*other.position)
                                                    : other.visible && !other.need_review;
            return shows && (any_type ||
                             other.family->feature_family.type() == family.feature_family.type());
        });
    }

    // The scale at which the label meets another of those that have been placed, as the map zooms
    // out, but at least the present one; or else the class's own limit. The other one stays, unless
    // it has gone by then.
    double calc_label_visibility_minscale(const Label_2D& label) const {
        const double scale = extent_.get_scale();
        const double class_limit = label.family->label_class.get_minscale();
        double limit = class_limit > 0 ? class_limit / scale : Geometry::positive_infinity;
        const Hanging_footprint own = hanging_(label);
        const auto is_at_floor = [&](const Anchored_label& other) {
            const double meeting = own.zoom_until_meeting(other.footprint, limit);
            if (meeting >= limit || !other.label->is_placed())
                return false;
            const double its_limit = other.label->render_position.minscale;
            if (its_limit <= 0 || its_limit >= meeting * scale)
                limit = meeting;
            return limit <= 1;
        };

        // No label beyond the reach can meet this one sooner than `soonest`.
        const double widest_pair = own.reach() + greatest_reach_;
        for (double reach = widest_pair; std::isfinite(reach); reach *= 2) {
            const Envelope_2D area = anchor_box_(own).get_inflated(reach, reach);
            if (anchors_.any_of(area, is_at_floor))
                return scale;
            const double soonest = reach / widest_pair;
            if (limit <= soonest || area.contains(anchors_.bounds()))
                break;
        }
        return std::isfinite(limit) ? limit * scale : 0;
    }

private:
    Hanging_footprint hanging_(const Label_2D& label) const {
        return {label.footprint, label.render_position.feature_anchor, wrap_width_};
    }

    Envelope_2D anchor_box_(const Hanging_footprint& footprint) const {
        const Point_2D anchor = in_central_world(footprint.anchor(), wrap_width_);
        return Envelope_2D::from_corners(anchor, anchor);
    }

    struct Anchored_label {
        const Label_2D* label;
        Hanging_footprint footprint;
    };

    struct Point_feature_ref {
        const Feature_family* feature;
        std::size_t part;
    };

    struct Circle {
        Point_2D centre;
        double radius;
    };

    const Extent& extent_;
    const double unit_;
    const double wrap_width_;
    Box_grid<Point_feature_ref> points_;
    Box_grid<Circle> markers_;
    Box_grid<Label_2D*> labels_;
    Box_grid<Anchored_label> anchors_;
    Box_grid<std::shared_ptr<const Footprint>> areas_;
    std::unordered_multimap<std::string_view, Label_2D*> by_text_;
    double greatest_reach_ = 0; // of a label from its anchor
};

// A trial is a label laid out in one place, and what was found there.
struct Trial {
    const Points* part = nullptr; // of its feature, or a line that several pieces form
    bool winds = false;           // whether a text along a line may go round narrow bends
    bool avoids_land = false;     // whether one in an area may not lie on others
    bool is_close = false;        // whether half the margin will do
    bool meets_bends = false;     // which kept the text from one of the places that were tried

    // Of the label for which this one would move aside, and of others that do. None if it does not.
    std::span<const Footprint> kept_clear;

    Render_position render_position;
    Footprint footprint;
    Footprint with_margin;    // no label that was placed before may lie on this
    bool is_aside = false;    // off its centre
    bool needs_room = false;  // from labels that give way
    bool is_kept_off = false; // by a symbol, or by a label where the class leaves the place open
};

class Placement_pass {
public:
    Placement_pass(Feature_store& store, Label_layer_interface& layer, const Extent& extent,
                   const Placement_rules& rules)
        : store_(store), layer_(layer), extent_(extent), rules_(rules), view_(extent),
          obstacles_(extent), arms_(store.features(), extent.get_units_per_pixel()) {
        for (const Rect& area : rules.taken_areas)
            obstacles_.add_taken_area(area);
        for (const Marker* marker : rules.markers)
            obstacles_.add_marker(*marker);
    }

    // After a failure, what the layer has not been told yet has to be placed again.
    ~Placement_pass() {
        for (Label_2D* label : placed_)
            label->pending_commit = false;
        for (Label_2D* label : hidden_)
            label->visible = label->need_review = true;
        for (Label_2D* label : without_gap_)
            label->seeks_gap = false;
    }

    // The layer learns only where labels are in the end, or else some would move to and fro.
    bool run(const std::atomic<bool>& cancel_requested) {
        const bool is_done = place_all_(cancel_requested);
        tell_layer_(is_done);
        return is_done;
    }

private:
    bool place_all_(const std::atomic<bool>& cancel_requested) {
        prepare_features_();
        collect_families_();
        if (!place_families_(cancel_requested))
            return false;
        if (!waiting_.empty()) {
            stage_ = Stage::rest;
            for (Label_2D* label : waiting_)
                if (is_open_(*label))
                    place_label_(*label);
            if (!place_families_(cancel_requested)) // those that have made room
                return false;
        }
        if (!large_areas_.empty()) {
            name_large_areas_();
            if (!place_families_(cancel_requested))
                return false;
        }
        if (!without_gap_.empty()) {
            place_in_gaps_();
            if (!place_families_(cancel_requested))
                return false;
        }
        return true;
    }

    enum class Stage {
        first,
        rest,        // those that a symbol keeps off their place, and those that make room
        large_areas, // that are left without a name
        moved,       // the names of points that these have moved
        gaps,        // for names of points that have found no place with room around it
        last,        // what these have moved
    };

    // What comes first is smaller.
    using Rank = std::pair<int, int>;

    Rank rank_of_(const Label_family& family) const {
        return {family.label_priority(), -rules_.height_of(family.label_class)};
    }

    // Whether it still looks for a place. One that has made room for another can be listed twice,
    // and would keep itself from the place that it has found.
    static bool is_open_(const Label_2D& label) {
        return label.need_review && !label.pending_commit && !label.seeks_gap;
    }

    bool place_families_(const std::atomic<bool>& cancel_requested) {
        for (auto& [rank, families] : by_rank_) {
            put_large_areas_first_(families);
            for (const bool is_first_turn : {true, false}) {
                for (Label_family* family : families) {
                    if (cancel_requested)
                        return false;
                    const bool is_area = is_polygon(family->placement_position());
                    if (is_area && !is_first_turn)
                        continue;
                    for (Label_2D& label : family->labels)
                        if (is_open_(label) &&
                            (is_area || has_former_place_(label) == is_first_turn))
                            place_label_(label);
                    if (is_area && !rules_.is_view_moving) {
                        place_beside_another_part_(*family);
                        if (is_large_without_name_(*family))
                            large_areas_.push_back(family);
                    }
                }
            }
            place_those_without_room_();
        }
        return true;
    }

    static bool has_former_place_(const Label_2D& label) { return label.visible && label.position; }

    // By what can be seen of them. Areas don't count as shown before, or the name of a small one
    // would keep its place from that of a large one for as long as both are in view.
    void put_large_areas_first_(std::vector<Label_family*>& families) const {
        const auto is_area = [](const Label_family* family) {
            return is_polygon(family->placement_position());
        };
        const auto seen_area = [&](const Label_family* family) {
            double sum = 0;
            if (is_area(family))
                for (const Points& ring : family->feature_family.geometry())
                    sum += seen_area_of_(ring);
            return sum;
        };
        if (std::ranges::any_of(families, is_area))
            std::ranges::stable_sort(families, std::greater(), seen_area);
    }

    // An island state whose main island has no room for its name, as at the edge of the view, has
    // it beside another large one. On other land it would seem to name that.
    void place_beside_another_part_(Label_family& family) {
        constexpr std::size_t most_parts = 8;
        constexpr double least_share = 0.1; // of the largest island
        if (family.labels.size() < 2 || std::ranges::any_of(family.labels, &Label_2D::is_placed) ||
            obstacles_.is_duplicate_already_placed(family))
            return;
        std::multimap<double, Label_2D*, std::greater<>> by_area;
        for (Label_2D& label : family.labels)
            by_area.emplace(std::abs(clockwise_area_2(label.get_geometry().points())), &label);
        const double least = by_area.begin()->first * least_share;
        std::erase_if(by_area, [&](const auto& entry) {
            return entry.first < least || entry.second->may_stick_out ||
                   seen_area_of_(entry.second->get_geometry()) == 0;
        });
        trial_.avoids_land = true;
        for (Label_2D* label : std::views::values(by_area) | std::views::take(most_parts)) {
            label->may_stick_out = true;
            if (place_on_piece_(*label))
                break;
            label->may_stick_out = false;
        }
        trial_.avoids_land = false;
    }

    // Whether a part of the area covers more than that in what can be seen.
    bool is_larger_than_name_(const Label_family& family) const {
        const Envelope_2D& text = family.text_box();
        const double least =
            text.get_width() * text.get_height() * view_.units_per_pixel * view_.units_per_pixel;
        return std::ranges::any_of(family.feature_family.geometry(),
                                   [&](const Points& ring) { return seen_area_of_(ring) > least; });
    }

    bool is_large_without_name_(const Label_family& family) const {
        return std::ranges::none_of(family.labels, &Label_2D::is_placed) &&
               is_larger_than_name_(family);
    }

    // A large area that has found no room for its name takes it from names of points that have room
    // on another side.
    void name_large_areas_() {
        for (Label_family* family : std::exchange(large_areas_, {})) {
            stage_ = Stage::large_areas;
            if (!is_large_without_name_(*family) || obstacles_.is_duplicate_already_placed(*family))
                continue;
            for (Label_2D& label : family->labels)
                if (label.may_stick_out && place_on_piece_(label))
                    break;
            place_those_moved_aside_();
        }
        stage_ = Stage::moved;
    }

    void place_those_moved_aside_() {
        stage_ = Stage::last;
        for (Label_2D* other : std::exchange(moved_aside_, {})) {
            trial_.is_close = moves_around_symbols_(*other);
            place_label_(*other);
        }
        trial_.is_close = false;
    }

    // Names around points that have found no place, or only one where the edge of the view cuts
    // them, come closer to others. If that is not enough, another such name moves aside.
    void place_in_gaps_() {
        for (Label_2D* label : std::exchange(without_gap_, {})) {
            const bool is_cut = label->pending_commit;
            if (!std::exchange(label->seeks_gap, false) || (!is_cut && !is_open_(*label)))
                continue;
            stage_ = Stage::gaps;
            trial_.is_close = true;
            label->pending_commit = false;
            const bool may_show = is_cut || !obstacles_.is_duplicate_already_placed(*label->family);
            const bool has_gap = may_show && place_on_piece_(*label);
            trial_.is_close = false;
            if (has_gap)
                place_those_moved_aside_();
            else if (is_cut)
                label->pending_commit = true;
            else
                give_up_(*label);
        }
        stage_ = Stage::last;
    }

    // A street whose name fits on none of its pieces has it over several of them or, if there is no
    // room either, sticking out of one. Names that go round narrow bends come last, as they are
    // hard to read, and should cost no other its place.
    void place_those_without_room_() {
        std::unordered_set<const Connection_set*> tried;
        std::vector<Label_2D*> winding;
        trial_.winds = false;
        for (const auto& [label, meets_bends] : std::exchange(without_room_, {})) {
            if (!is_open_(*label))
                continue;
            const bool is_first = tried.insert(label->connection_set.get()).second;
            trial_.meets_bends = meets_bends;
            if (is_named_elsewhere_(*label))
                hide_(*label);
            else if (!(is_first && place_over_pieces_(*label)) &&
                     !(is_longer_than_piece_(*label) && place_on_piece_(*label))) {
                if (trial_.meets_bends)
                    winding.push_back(label);
                else
                    give_up_(*label);
            }
        }

        trial_.winds = true;
        tried.clear();
        for (Label_2D* label : winding) {
            if (!is_open_(*label))
                continue;
            const bool is_first = tried.insert(label->connection_set.get()).second;
            if (Connection::has_placed_label(*label) || is_named_elsewhere_(*label))
                hide_(*label);
            else if (!(is_first && place_over_pieces_(*label)) && !place_on_piece_(*label))
                give_up_(*label);
        }
    }

    void prepare_features_() {
        store_.sort_features();
        for (Feature_family& feature : store_.features()) {
            if (feature.is_point())
                obstacles_.add_point_feature(feature);
            for (const auto& family : feature.label_families)
                for (Label_2D& label : family->labels)
                    store_.connection().regroup(label);
        }
    }

    void collect_families_() {
        const bool has_new_features = store_.take_has_new_features();
        bool has_new_room = store_.take_has_new_room();
        for (const Feature_family& feature : store_.features())
            for (const auto& family : feature.label_families)
                for (Label_2D& label : family->labels)
                    if (label.is_placed() && (obstacles_.overlaps_new_feature(label) ||
                                              covers_marker_(label, label.footprint) ||
                                              covers_taken_area_(label, label.footprint))) {
                        label.mark_for_review();
                        has_new_room = true; // or a text that another label may show again
                    }
        for (const Feature_family& feature : store_.features()) {
            for (const auto& family : feature.label_families) {
                if (!rules_.is_view_moving)
                    review_at_rest_(*family, has_new_features);
                if (is_polygon(family->placement_position()) && family->labels.size() > 1 &&
                    family->any_labels_need_review())
                    choose_main_part_(*family);
                for (Label_2D& label : family->labels)
                    if (has_new_room && (!label.is_placed() || label.is_aside))
                        label.mark_for_review();
                collect_family_(*family);
            }
        }
        for (Feature_family& feature : store_.features())
            feature.is_new_obstacle = false;
    }

    // The names of areas, and those of points that have gone to another side, are placed as if all
    // features had come at once. Those that have stayed in view through a pan keep their places,
    // but for names of areas that would rest in an odd corner.
    void review_at_rest_(Label_family& family, bool has_new_features) const {
        const Label_position own = family.placement_position();
        for (Label_2D& label : family.labels) {
            const bool may_lie_aside = std::exchange(label.may_lie_aside, false);
            const bool may_move =
                is_polygon(own) ||
                (is_point(own) && (!label.is_placed() || label.position != own || label.is_in_gap));
            if (has_new_features && !label.holds_place && may_move) {
                label.mark_for_review();
                if (!label.showed_before)
                    label.position.reset();
            } else if (may_lie_aside && label.is_placed() && lies_in_corner_(label)) {
                label.mark_for_review();
            }
        }
    }

    // The place for the name of an area if nothing is in the way.
    struct Aim {
        Point_2D place;
        Envelope_2D seen;        // the box of what can be seen of the area
        bool is_shifted = false; // to the middle of that
    };

    // The middle of the area, unless that lies far from the middle of what can be seen.
    Aim aim_in_area_(const Label_2D& label) const {
        const Points& ring = label.get_geometry();
        const std::vector<Vertices>& holes = label.family->feature_family.holes();
        const auto [along, up] = sides_of_text_(label);
        const Point_2D own = anchor_for_text(ring, holes, along, up);
        if (is_wholly_in_view_(ring))
            return {own, box_of(ring)};
        const auto window = window_beside_(ring);
        const Points seen(clip_ring(ring.points(), window));
        if (seen.points().empty())
            return {own, box_of(ring)};
        const Point_2D middle = anchor_for_text(seen, clip_holes_(holes, window), along, up);
        const bool is_far = is_far_from_(middle, own, box_of(seen));
        return {is_far ? middle : own, box_of(seen), is_far};
    }

    bool lies_in_corner_(const Label_2D& label) const {
        const Aim aim = aim_in_area_(label);
        return is_far_from_(aim.place, middle_of_text_(label.render_position, label.footprint),
                            aim.seen);
    }

    bool is_wholly_in_view_(const Points& ring) const {
        const Envelope_2D& box = box_of(ring);
        return std::ranges::all_of(std::array<Point_2D, 4>{{{box.xmin, box.ymin},
                                                            {box.xmin, box.ymax},
                                                            {box.xmax, box.ymin},
                                                            {box.xmax, box.ymax}}},
                                   [&](Point_2D corner) {
                                       return extent_.contains(
                                           in_central_world(corner, view_.wrap_width));
                                   });
    }

    static bool is_far_from_(Point_2D middle, Point_2D place, const Envelope_2D& area) {
        constexpr double far = 0.25;
        const Point_2D way = place - middle;
        return std::abs(way.x) > far * area.get_width() ||
               std::abs(way.y) > far * area.get_height();
    }

    static std::vector<Vertices> clip_holes_(const std::vector<Vertices>& holes,
                                             std::span<const Point_2D> window) {
        std::vector<Vertices> seen;
        for (const Vertices& hole : holes)
            if (Vertices part = clip_ring(hole, window); !part.empty())
                seen.push_back(std::move(part));
        return seen;
    }

    // A name that is too large for its part of an area stands only in the part of which most can be
    // seen, or that of an exclave would seem to name the land around it. While the view moves, it
    // stays where it is.
    void choose_main_part_(Label_family& family) {
        Label_2D* main = nullptr;
        double most = 0;
        for (Label_2D& label : family.labels) {
            if (const double area = seen_area_of_(label.get_geometry()); area > most) {
                most = area;
                main = &label;
            }
        }
        for (Label_2D& label : family.labels) {
            label.may_stick_out = &label == main;
            if (label.is_placed() && !label.may_stick_out && !rules_.is_view_moving &&
                !lies_within_part_(label, label.render_position, label.footprint))
                label.mark_for_review();
        }
    }

    double seen_area_of_(const Points& ring) const {
        std::optional<double>& seen_area = ring.cache().seen_area;
        if (!seen_area) {
            const auto window = window_beside_(ring);
            Envelope_2D box;
            box.set_from_points(window);
            seen_area = !box.is_intersecting(box_of(ring)) ? 0
                        : is_wholly_in_view_(ring)
                            ? std::abs(clockwise_area_2(ring.points())) / 2
                            : std::abs(clockwise_area_2(clip_ring(ring.points(), window))) / 2;
        }
        return *seen_area;
    }

    void collect_family_(Label_family& family) {
        if (family.any_labels_need_review()) {
            if (rules_.is_shown(family.label_class))
                by_rank_[rank_of_(family)].push_back(&family);
            else
                for (Label_2D& label : family.labels)
                    dismiss_(label);
        }
        for (Label_2D& label : family.labels)
            if (label.is_placed())
                obstacles_.add_label(label);
    }

    void place_label_(Label_2D& label) {
        if (is_named_elsewhere_(label))
            return hide_(label);
        if (obstacles_.is_duplicate_already_placed(*label.family))
            return dismiss_(label);
        const bool is_in_pieces = is_along_line(label.family->placement_position()) &&
                                  label.connection_set && label.connection_set->members.size() > 1;
        trial_.winds = label.winds && has_hardly_zoomed_since_(label);
        if (label.spans_pieces && has_hardly_zoomed_since_(label) && place_over_pieces_(label))
            return;
        trial_.meets_bends = false;
        const bool is_one_of_several = is_in_pieces || label.family->labels.size() > 1;
        if (is_one_of_several && is_along_line(label.family->placement_position()) &&
            is_longer_than_piece_(label))
            return without_room_.push_back({&label, false});
        if (place_on_piece_(label)) {
            if (may_seek_gap_(label) && is_cut_(label.family->label_class, label.footprint))
                seek_gap_(label);
            return;
        }
        if (trial_.is_kept_off && waits_for_rest_(label))
            return waiting_.push_back(&label);
        if (may_seek_gap_(label))
            return seek_gap_(label);
        if (is_in_pieces || trial_.meets_bends)
            return without_room_.push_back({&label, trial_.meets_bends});
        give_up_(label);
    }

    // Whether its street has its name on another piece that keeps it.
    bool is_named_elsewhere_(const Label_2D& label) const {
        return !Connection::should_attempt_placement(label) ||
               any_where_street_goes_on_(label, [&](const Label_2D& other) {
                   return Connection::prevails(other, label);
               });
    }

    template <class Test>
    bool any_where_street_goes_on_(const Label_2D& label, const Test& test) const {
        return label.connection_set && obstacles_.any_label_like(label, [&](Label_2D& other) {
            return arms_.go_on_in_each_other(label, other) && test(other);
        });
    }

    bool is_longer_than_piece_(const Label_2D& label) const {
        return text_length_(label) > length_of(label.get_geometry());
    }

    double text_length_(const Label_2D& label) const {
        return label.family->text_box().get_width() * view_.units_per_pixel;
    }

    // Whether it is longer than its part of a line that bears its name elsewhere.
    bool is_needless_(const Label_2D& label) const {
        return is_along_line(label.family->placement_position()) && is_longer_than_piece_(label) &&
               std::ranges::any_of(label.family->labels, [&](const Label_2D& other) {
                   return &other != &label && other.is_placed();
               });
    }

    bool place_on_piece_(Label_2D& label) {
        if (is_needless_(label))
            return false;
        trial_.part = &label.get_geometry();
        const auto position = find_position_(label, trial_);
        if (position) {
            label.spans_pieces = false;
            place_there_(label, *position);
        }
        return position.has_value();
    }

    bool place_over_pieces_(Label_2D& label) {
        for (const Points& line : Connection::joined_lines(label, text_length_(label))) {
            trial_.part = &line;
            if (const auto position = find_position_(label, trial_)) {
                label.spans_pieces = true;
                place_there_(label, *position);
                return true;
            }
        }
        return false;
    }

    bool may_seek_gap_(const Label_2D& label) const {
        return (stage_ == Stage::rest || stage_ == Stage::moved) && moves_around_symbols_(label) &&
               !label.family->label_class.has_given_position();
    }

    void seek_gap_(Label_2D& label) {
        label.seeks_gap = true;
        without_gap_.push_back(&label);
    }

    void give_up_(Label_2D& label) {
        label.position.reset();
        dismiss_(label);
    }

    // As the trial says.
    void place_there_(Label_2D& label, Label_position position) {
        label.position = position;
        for (Label_2D* other : Connection::labels_to_remove(label))
            hide_(*other);
        any_where_street_goes_on_(label, [&](Label_2D& other) {
            hide_(other);
            return false;
        });
        if (trial_.needs_room)
            make_room_on_(trial_.with_margin);
        trial_.render_position.opacity = label.family->label_class.get_opacity();
        label.set_render_position(trial_.render_position, view_.wrap_width);
        label.placed_at_resolution = view_.units_per_pixel;
        label.is_aside = trial_.is_aside;
        label.outranks_points = is_polygon(position) && is_larger_than_name_(*label.family);
        label.winds = trial_.winds;
        label.is_in_gap = trial_.is_close;
        label.footprint = trial_.footprint;
        const Label_class& label_class = label.family->label_class;
        label.render_position.minscale =
            deconfliction_of_(label) == Deconfliction::deconfliction_none
                ? label_class.get_minscale()
                : obstacles_.calc_label_visibility_minscale(label);
        label.render_position.maxscale = label_class.get_maxscale();
        obstacles_.add_label(label);
        label.pending_commit = true;
        placed_.push_back(&label);
        if (!is_line(*label.position))
            return;
        for (Label_2D& other : label.family->labels)
            if (other.is_placed() && !other.spans_pieces && is_needless_(other))
                hide_(other);
    }

    bool gives_way_(const Label_2D& other, const Label_family& family) const {
        switch (stage_) {
        case Stage::large_areas:
            return may_go_elsewhere_(*other.family);
        case Stage::gaps:
            return yields_place_(other, family) || (may_go_elsewhere_(*other.family) &&
                                                    rank_of_(family) <= rank_of_(*other.family) &&
                                                    !(rules_.is_view_moving && other.holds_place));
        case Stage::moved:
        case Stage::last:
            return false;
        default:
            return yields_place_(other, family);
        }
    }

    // A label that was placed by an earlier pass makes room for one that belongs above it, and
    // looks for another place when its turn comes.
    bool yields_place_(const Label_2D& other, const Label_family& family) const {
        // A point that has found no other place comes before an area.
        const bool stays = other.outranks_points && may_go_elsewhere_(family);
        return !(stays && stage_ != Stage::gaps) && rank_of_(family) < rank_of_(*other.family) &&
               (rules_.height_of(family.label_class) >
                    rules_.height_of(other.family->label_class) ||
                (stage_ != Stage::first && !other.holds_place));
    }

    // Whether it is the name of a point, and its class leaves open where it goes and when.
    static bool may_go_elsewhere_(const Label_family& family) {
        const Label_class& its_class = family.label_class;
        return is_point(family.placement_position()) && !its_class.has_given_position() &&
               its_class.get_label_priority_level() ==
                   Label_class::Priority_level::priority_automatic;
    }

    // A label that is kept off its place around a point looks for another where that costs no other
    // label its own. So it comes after them.
    bool waits_for_rest_(const Label_2D& label) const {
        return stage_ == Stage::first && moves_around_symbols_(label);
    }

    bool moves_around_symbols_(const Label_2D& label) const {
        return label.family->placement_position() <= Label_position::point_below_right &&
               deconfliction_of_(label) == Deconfliction::deconfliction_in_place;
    }

    void make_room_on_(const Footprint& footprint) {
        obstacles_.any_label_under(footprint, [&](Label_2D& other) {
            other.mark_for_review();
            other.pending_commit = false;
            if (stage_ == Stage::gaps || stage_ == Stage::large_areas)
                moved_aside_.push_back(&other);
            else
                by_rank_[rank_of_(*other.family)].push_back(other.family);
            return false;
        });
    }

    // After a cancelled pass, line labels wait for the next one: they might yet have given way to
    // connected ones.
    void tell_layer_(bool is_done) {
        for (Label_2D* label : placed_) {
            if (label->pending_commit && (is_done || !is_line(*label->position))) {
                show_(*label);
                label->need_review = false;
            }
            label->pending_commit = false;
        }
        placed_.clear();
        for (const Label_2D* label : hidden_) {
            if (label->visible || label->graphic_id == -1)
                continue;
            // The scales keep the layer from showing it of its own accord. Placing it resets them.
            layer_.set_graphic_label_minscale(label->graphic_id, 1);
            layer_.set_graphic_label_maxscale(label->graphic_id, 2);
            layer_.set_graphic_label_visibility(label->graphic_id, false);
        }
        hidden_.clear();
    }

    Deconfliction deconfliction_of_(const Label_2D& label) const {
        return std::min(rules_.deconfliction_type,
                        label.family->label_class.get_deconfliction_type());
    }

    bool covers_taken_area_(const Label_2D& label, const Footprint& footprint) const {
        return deconfliction_of_(label) != Deconfliction::deconfliction_none &&
               obstacles_.overlaps_taken_area(footprint);
    }

    bool covers_marker_(const Label_2D& label, const Footprint& footprint) const {
        return deconfliction_of_(label) != Deconfliction::deconfliction_none &&
               label.family->label_class.get_overlap_point_features() != Overlap::allow &&
               obstacles_.overlaps_marker(footprint);
    }

    // Whether a label on a line or in an area keeps its place there.
    bool has_hardly_zoomed_since_(const Label_2D& label) const {
        return label.position && !is_point(*label.position) &&
               label.was_placed_near(view_.units_per_pixel);
    }

    std::optional<double> former_fraction_(const Label_2D& label, const Points& line) const {
        constexpr double rounding = 2; // pixels, as lines leave out what cannot be seen
        return has_hardly_zoomed_since_(label) && is_along_line(*label.position)
                   ? fraction_at(line, label.render_position.feature_anchor,
                                 rounding * view_.units_per_pixel)
                   : std::nullopt;
    }

    // The label then lies there as `trial` says. One on a line looks for another place along it,
    // and one in an area for another within that. Of the others, one that a symbol keeps from its
    // place looks for another around its point or, if it is centred, above and below its place.
    std::optional<Label_position> find_position_(const Label_2D& label, Trial& trial) const {
        if (moves_around_symbols_(label))
            return find_place_around_(label, trial);
        const Label_position own = label.family->placement_position();
        const Label_position first = label.position.value_or(own);
        if (first != own && own <= Label_position::point_below_right &&
            can_place_at_position_(label, own, {}, trial))
            return own;
        const bool may_move = deconfliction_of_(label) != Deconfliction::deconfliction_none;
        if (is_polygon(first)) {
            const Aim aim = aim_in_area_(label);
            if ((can_place_at_position_(label, first, {.anchor = aim.place}, trial) &&
                 !(aim.is_shifted && stands_beside_namesake_(label, trial.footprint))) ||
                (may_move && find_place_in_area_(label, first, trial)) ||
                fits_where_it_is_(label, trial))
                return first;
            return std::nullopt;
        }
        if (const auto fraction = former_fraction_(label, *trial.part);
            (fraction && can_place_at_position_(label, first, {fraction}, trial)) ||
            (!(trial.winds && may_move) && can_place_at_position_(label, first, {}, trial)))
            return first;
        if (!may_move)
            return std::nullopt;
        const bool tries_hard =
            deconfliction_of_(label) == Deconfliction::deconfliction_with_alternatives;
        if (is_along_line(first))
            return find_place_along_(label, first, tries_hard, trial) ? std::optional(first)
                                                                      : std::nullopt;
        if (!tries_hard && !trial.is_kept_off)
            return std::nullopt;

        if (first <= Label_position::point_below_right)
            return first_that_fits_(label, Offset_point_positions_generator(first), trial);
        if (!is_line(first))
            return trial.is_kept_off && find_place_above_or_below_(label, first, trial)
                       ? std::optional(first)
                       : std::nullopt;
        if (!tries_hard)
            return std::nullopt;
        const auto sides = other_sides_of(first);
        return first_that_fits_(label, Positions_array_based_generator(sides), trial);
    }

    // Its own place comes first, then the last one. One that costs no other label its own comes
    // before one that does, and of these, one where the edge of the view does not cut the label,
    // and then one that leaves room beside points without a label.
    std::optional<Label_position> find_place_around_(const Label_2D& label, Trial& trial) const {
        const Label_class& label_class = label.family->label_class;
        const Label_position own = label.family->placement_position();
        const auto fits_at = [&](Label_position position) {
            return can_place_at_position_(label, position, {}, trial);
        };
        const bool fits_own = fits_at(own);
        if (fits_own && !is_cut_(label_class, trial.footprint) &&
            !(stage_ == Stage::gaps && trial.needs_room))
            return own;
        trial.is_kept_off = trial.is_kept_off || may_leave_place_(label, trial);
        if (!trial.is_kept_off)
            return fits_own ? std::optional(own) : std::nullopt;
        if (stage_ == Stage::first)
            return std::nullopt;

        std::optional<Label_position> best;
        int least_cost = impossible;
        const auto is_good_at = [&](Label_position position) {
            if (!fits_at(position))
                return false;
            const int cost = cost_of_room_(label, trial) +
                             2 * int(is_cut_(label_class, trial.footprint)) +
                             int(obstacles_.crowds_feature(label, trial.with_margin));
            if (cost < least_cost) {
                least_cost = cost;
                best = position;
            }
            return cost == 0;
        };
        if (fits_own)
            is_good_at(own);
        if ((label.position && *label.position != own && is_good_at(*label.position)) ||
            std::ranges::any_of(other_places_around(own), is_good_at))
            return best;
        return best && fits_at(*best) ? best : std::nullopt;
    }

    // A name that has found no better place in its area had better stay than vanish.
    bool fits_where_it_is_(const Label_2D& label, Trial& trial) const {
        if (!label.visible || !has_hardly_zoomed_since_(label))
            return false;
        trial.is_close = true;
        const bool fits =
            can_place_at_position_(label, *label.position,
                                   {.anchor = label.render_position.feature_anchor}, trial) &&
            !trial.needs_room;
        trial.is_close = false;
        return fits;
    }

    static constexpr int impossible = 1000;

    static constexpr int cost_of_label = 4;

    // What it costs others that the label lies as the trial says. To fill a gap, or to name a large
    // area, a few may move aside.
    int cost_of_room_(const Label_2D& label, const Trial& trial) const {
        constexpr std::size_t most_moves = 3;
        if (!trial.needs_room)
            return 0;
        if (stage_ != Stage::gaps && stage_ != Stage::large_areas)
            return cost_of_label;
        std::vector<Label_2D*> others;
        std::vector<std::pair<bool, bool>> states;
        obstacles_.any_label_under(trial.with_margin, [&](Label_2D& other) {
            others.push_back(&other);
            states.emplace_back(std::exchange(other.pending_commit, false),
                                std::exchange(other.need_review, true));
            return false;
        });
        int cost = 1;
        std::vector<Footprint> kept_clear{trial.footprint};
        for (const Label_2D* other : others) {
            if (others.size() <= most_moves && can_move_aside_(*other, kept_clear))
                continue;
            cost = yields_place_(*other, *label.family) ? cost_of_label : impossible;
            if (cost == impossible)
                break;
        }
        for (std::size_t i = 0; i < others.size(); ++i)
            std::tie(others[i]->pending_commit, others[i]->need_review) = states[i];
        return cost;
    }

    // Whether it finds a place that keeps clear of these footprints and costs no other label its
    // own. That place joins them.
    bool can_move_aside_(const Label_2D& label, std::vector<Footprint>& kept_clear) const {
        if (label.spans_pieces)
            return false;
        Trial trial;
        trial.part = &label.get_geometry();
        trial.is_close = moves_around_symbols_(label);
        trial.winds = label.winds;
        trial.kept_clear = kept_clear;
        if (!find_position_(label, trial) || is_cut_(label.family->label_class, trial.footprint))
            return false;
        kept_clear.push_back(trial.footprint);
        return true;
    }

    // Whether the edge of the view cuts a name that could have gone elsewhere.
    bool is_cut_(const Label_class& label_class, const Footprint& footprint) const {
        return avoids_edge_(label_class) && !is_in_view(footprint, extent_, true);
    }

    bool avoids_edge_(const Label_class& label_class) const {
        return !rules_.is_view_moving && !label_class.has_given_position();
    }

    // Moves a centred text up or down by as little as will do. That of an area stays within it.
    bool find_place_above_or_below_(const Label_2D& label, Label_position position,
                                    Trial& trial) const {
        constexpr int most_steps = 5;
        if (!is_polygon(position) && position != Label_position::point_center_center)
            return false;
        const double step = label.family->text_box().get_height() / 2;
        const Point_2D anchor = trial.render_position.feature_anchor;
        for (int count = 1; count <= most_steps; ++count)
            for (const double rise : {count * step, -count * step})
                if (can_place_at_position_(label, position, {.anchor = anchor, .rise = rise},
                                           trial) &&
                    (!is_polygon(position) || lies_within_(*trial.part, trial)))
                    return true;
        return false;
    }

    // A symbol only moves the text up or down if that will do. Else it takes another place in the
    // area or, if the view cuts the text where it belongs, in what can be seen of that.
    bool find_place_in_area_(const Label_2D& label, Label_position position, Trial& trial) const {
        const bool is_cut = !is_in_view(trial.footprint, extent_, true);
        const Point_2D middle = trial.render_position.feature_anchor;
        if (trial.is_kept_off && find_place_above_or_below_(label, position, trial))
            return true;
        const Points& ring = *trial.part;
        const std::vector<Vertices>& holes = label.family->feature_family.holes();
        if (!is_cut)
            return find_place_near_(label, position, ring, holes, middle, trial);

        const auto window = window_beside_(ring);
        const Points seen(clip_ring(ring.points(), window));
        if (seen.points().empty())
            return false;
        const std::vector<Vertices> seen_holes = clip_holes_(holes, window);
        const auto [along, up] = sides_of_text_(label);
        return find_place_near_(label, position, seen, seen_holes,
                                anchor_for_text(seen, seen_holes, along, up), trial);
    }

    // The nearest free place to where the text was in the view before or, if that is now a corner,
    // to the middle. In an area that is too small for it, it may stick out, unless that is the rest
    // of one.
    bool find_place_near_(const Label_2D& label, Label_position position, const Points& area,
                          const std::vector<Vertices>& holes, Point_2D middle, Trial& trial) const {
        constexpr double step = 0.125; // of the text's width
        const Point_2D former = label.former_place.value_or(middle);
        const bool was_near =
            extent_.contains(in_central_world(former, view_.wrap_width)) &&
            (rules_.is_view_moving || !is_far_from_(middle, former, box_of(area)));
        const auto [along, up] = sides_of_text_(label);
        const auto find_within = [&, along = along, up = up](double width, double height) {
            return std::ranges::any_of(
                places_for_text(area, holes, was_near ? former : middle, along * width, up * height,
                                step / width),
                [&](Point_2D place) {
                    return can_place_at_position_(label, position, {.anchor = place}, trial) &&
                           (!trial.needs_room || stage_ == Stage::large_areas) &&
                           !stands_beside_namesake_(label, trial.footprint);
                });
        };
        return find_within(1, 1) ||
               (label.may_stick_out && area.points() == label.get_geometry().points() &&
                (find_within(0.75, 0.75) || find_within(0.5, 0.5) || find_within(0.25, 0.25)));
    }

    bool lies_within_(const Points& ring, const Trial& trial) const {
        return is_pnt_on_polygon(ring.points(),
                                 middle_of_text_(trial.render_position, trial.footprint));
    }

    // In the copy of the world where its feature lies.
    Point_2D middle_of_text_(const Render_position& position, const Footprint& footprint) const {
        const Point_2D way = footprint.envelope.get_center() - position.feature_anchor;
        return position.feature_anchor + in_central_world(way, view_.wrap_width);
    }

    // The text's width and height as vectors on the map.
    std::pair<Point_2D, Point_2D> sides_of_text_(const Label_2D& label) const {
        const Envelope_2D& box = label.family->text_box();
        const Point_2D rightwards =
            Point_2D{view_.map_orientation.x, -view_.map_orientation.y} * view_.units_per_pixel;
        return {rightwards * box.get_width(), left_normal_of(rightwards) * box.get_height()};
    }

    bool lies_within_part_(const Label_2D& label, const Render_position& position,
                           const Footprint& footprint) const {
        const auto [along, up] = sides_of_text_(label);
        return has_room_for_text(label.get_geometry(), label.family->feature_family.holes(),
                                 middle_of_text_(position, footprint), along, up);
    }

    bool lies_on_other_land_(const Label_2D& label, const Trial& trial) const {
        const auto [along, up] = sides_of_text_(label);
        const Point_2D middle = trial.footprint.envelope.get_center();
        return std::ranges::any_of(store_.features(), [&](const Feature_family& other) {
            return other.type() == Label_feature_type::feature_polygon &&
                   &other != &label.family->feature_family &&
                   std::ranges::any_of(other.geometry(), [&](const Points& ring) {
                       const Envelope_2D& box = box_of(ring);
                       const Point_2D way =
                           in_central_world(middle - box.get_center(), view_.wrap_width);
                       return trial.footprint.overlaps(box, view_.wrap_width) &&
                              !keeps_text_out(ring, box.get_center() + way, along, up);
                   });
        });
    }

    // The corners of the view in the copy of the world that is nearest to the path.
    std::array<Point_2D, 4> window_beside_(const Points& path) const {
        std::array<Point_2D, 4> corners = extent_.get_corners();
        const double way = box_of(path).get_center().x - (corners[0].x + corners[2].x) / 2;
        for (Point_2D& corner : corners)
            corner.x -= shift_to_central_world(way, view_.wrap_width);
        return corners;
    }

    // What can be seen of a line.
    struct Visible_part {
        // In lengths of the line.
        double size() const {
            double sum = 0;
            for (const auto& [from, to] : stretches)
                sum += to - from;
            return sum;
        }

        // The place on the line with that share of what can be seen before it.
        double at(double share) const {
            double rest = share * size();
            for (const auto& [from, to] : stretches) {
                if (from + rest <= to)
                    return from + rest;
                rest -= to - from;
            }
            return stretches.empty() ? 0 : stretches.back().to;
        }

        std::vector<Stretch> stretches;
        std::vector<double> taken; // some places where other labels lie on it
    };

    // A stretch with a corner or a jog is taken only if no other has room, and one that is not much
    // longer than the text only if no long one has: between two corners, a reader takes it for a
    // part of the street that it meets. Unless `may_stick_out`, the text keeps within the ends of
    // its line. Where that leaves the view, the text stays a quarter of its length away, so that it
    // need not move again as soon as the map does.
    bool find_place_along_(const Label_2D& label, Label_position position, bool may_stick_out,
                           Trial& trial) const {
        constexpr double gently_bent = 0.98;
        const Points& line = *trial.part;
        const double width = text_length_(label);
        if (!(width > 0 && length_of(line) > 0) || (width > length_of(line) && !may_stick_out))
            return false;
        const Visible_part part = visible_part_of_(line, *label.family, width / 8);
        const double half = width / 2 / length_of(line);
        const double from_end = may_stick_out ? 0 : half;

        // This saves the layout of most texts that would cover others.
        const auto is_taken = [&](double fraction) {
            return is_centered(position) && std::ranges::any_of(part.taken, [&](double other) {
                       return std::abs(other - fraction) < half;
                   });
        };
        const auto is_straight = [&](double fraction, double length) {
            return straightness_at(line, fraction, length) >= gently_bent;
        };
        constexpr double long_stretch = 4; // texts
        enum class Course { long_straight, straight, bent };
        const auto may_fit_at = [&](double fraction) {
            const auto has_room = [=](const Stretch& seen) {
                return fraction >= (seen.from > 0 ? seen.from + 1.5 * half : from_end) &&
                       fraction <= (seen.to < 1 ? seen.to - 1.5 * half : 1 - from_end);
            };
            return std::ranges::any_of(part.stretches, has_room) && !is_taken(fraction);
        };
        const auto fits_at = [&](double fraction) {
            return can_place_at_position_(label, position, {fraction}, trial);
        };
        if (trial.winds)
            return std::ranges::any_of(
                places_for_winding_text_(line, width, part),
                [&](double fraction) { return may_fit_at(fraction) && fits_at(fraction); });
        const auto course_at = [&](double fraction) {
            return !is_straight(fraction, width)                  ? Course::bent
                   : !is_straight(fraction, long_stretch * width) ? Course::straight
                                                                  : Course::long_straight;
        };
        std::vector<std::pair<Course, double>> places;
        for (Positions_along_line_generator generator(position); generator.next();)
            if (const double fraction = part.at(generator.get_offset()); may_fit_at(fraction))
                places.emplace_back(course_at(fraction), fraction);
        std::ranges::stable_sort(places, {}, &std::pair<Course, double>::first);
        return std::ranges::any_of(places,
                                   [&](const auto& place) { return fits_at(place.second); });
    }

    // Places a quarter of the text apart, or more on a long line. The straightest come first, and
    // of those that bend alike, the most level.
    std::vector<double> places_for_winding_text_(const Points& line, double width,
                                                 const Visible_part& part) const {
        constexpr double most_steps = 64;
        const Point_2D rightwards{view_.map_orientation.x, -view_.map_orientation.y};
        const double length = part.size() * length_of(line);
        const int steps = int(std::clamp(length / (width / 4), 1.0, most_steps));
        std::multimap<double, double, std::greater<>> by_ease; // of reading
        for (int i = 0; i <= steps; ++i) {
            const double fraction = part.at(double(i) / steps);
            by_ease.emplace(ease_of_reading(way_of_text(line, fraction, width), rightwards),
                            fraction);
        }
        const auto places = std::views::values(by_ease);
        return {places.begin(), places.end()};
    }

    // Looks for other labels at places a `step` apart, or more where very much of a line can be
    // seen.
    Visible_part visible_part_of_(const Points& line, const Label_family& family,
                                  double step) const {
        constexpr double most_places = 10'000;
        const double margin =
            family.label_class.get_num_label_buffer_pixels() * view_.units_per_pixel;
        Visible_part part{stretches_within(line, extent_.get_corners(), view_.wrap_width), {}};
        const double stride = std::max(step / length_of(line), part.size() / most_places);
        for (const auto& [from, to] : part.stretches) {
            const int steps = int(std::max((to - from) / stride, 1.0));
            for (int i = 0; i <= steps; ++i) {
                const double fraction = std::lerp(from, to, double(i) / steps);
                const Point_2D point = in_central_world(
                    place_at_distance_along_line(line, fraction * length_of(line)).point,
                    view_.wrap_width);
                if (obstacles_.any_label_near(point, margin / 2, [&](const Label_2D& other) {
                        return !gives_way_(other, family);
                    }))
                    part.taken.push_back(fraction);
            }
        }
        return part;
    }

    std::optional<Label_position> first_that_fits_(const Label_2D& label,
                                                   Alternative_positions_generator&& generator,
                                                   Trial& trial) const {
        do {
            if (can_place_at_position_(label, generator.current(), {generator.get_offset()}, trial))
                return generator.current();
        } while (generator.next());
        return std::nullopt;
    }

    bool can_place_at_position_(const Label_2D& label, Label_position position,
                                const Text_place& place, Trial& trial) const {
        trial.needs_room = trial.is_kept_off = false;
        trial.is_aside = place.rise != 0;
        const Label_family& family = *label.family;
        const Label_class& label_class = family.label_class;
        const Points& part = *trial.part;
        Layout_spec spec = calc_layout_spec(family, position, part, view_, place);
        spec.winds = trial.winds;
        // One that turns by a third of a circle comes last, even if its letters follow the line.
        constexpr double strongly_bent = 0.85;
        const bool has_to_wind =
            is_along_line(position) && !trial.winds &&
            straightness_at(part, spec.along_fraction, text_length_(label)) < strongly_bent;
        if (has_to_wind || !calc_layout(family, part, spec, view_, trial.render_position) ||
            !calc_footprint(family, view_, trial.render_position, trial.footprint)) {
            trial.meets_bends |= is_along_line(position);
            return false;
        }
        if (deconfliction_of_(label) == Deconfliction::deconfliction_none)
            return is_in_view(trial.footprint, extent_, false);

        if (!is_in_view(trial.footprint, extent_,
                        is_along_line(position) || is_polygon(position)) ||
            (is_polygon(position) && !label.may_stick_out &&
             !lies_within_part_(label, trial.render_position, trial.footprint)) ||
            (is_polygon(position) && trial.avoids_land && lies_on_other_land_(label, trial)))
            return false;
        const double share = trial.is_close || has_gone_there_(label, position) ? 0.5 : 1;
        add_margin_(label_class.get_num_label_buffer_pixels() * share, trial);
        if (obstacles_.any_label_under(trial.with_margin,
                                       [&](const Label_2D& other) {
                                           trial.needs_room = trial.kept_clear.empty() &&
                                                              gives_way_(other, family);
                                           return !trial.needs_room;
                                       }) ||
            std::ranges::any_of(trial.kept_clear,
                                [&](const Footprint& other) {
                                    return trial.with_margin.overlaps(other, view_.wrap_width);
                                }) ||
            obstacles_.overlaps_taken_area(trial.footprint) ||
            (is_along_line(position) && stands_beside_itself_(label, trial.footprint)) ||
            (stage_ == Stage::large_areas && cost_of_room_(label, trial) >= cost_of_label))
            return false;
        if (label_class.get_overlap_point_features() == Overlap::allow)
            return true;
        trial.is_kept_off = covers_symbol_(label, trial.footprint);
        return !trial.is_kept_off;
    }

    // Whether the name of a point shows on that side of it, which is not its own. Others may have
    // come closer since than it would go to them, and it had better stay than vanish.
    bool has_gone_there_(const Label_2D& label, Label_position position) const {
        return is_point(position) && position != label.family->placement_position() &&
               label.visible && label.position == position &&
               label.was_placed_near(view_.units_per_pixel);
    }

    // Another label or the edge of the view keeps this one from showing if its class says where it
    // goes, unless a symbol is in the way as well, or if its feature is named already.
    bool may_leave_place_(const Label_2D& label, const Trial& trial) const {
        const Label_class& label_class = label.family->label_class;
        const bool is_near_view = is_in_view(trial.footprint, extent_, false) ||
                                  (avoids_edge_(label_class) &&
                                   extent_.contains(in_central_world(
                                       trial.render_position.feature_anchor, view_.wrap_width)));
        return is_near_view && std::ranges::none_of(label.family->labels, &Label_2D::is_placed) &&
               (!label_class.has_given_position() ||
                (label_class.get_overlap_point_features() != Overlap::allow &&
                 covers_symbol_(label, trial.footprint)));
    }

    // Whether another arm of the street has the same name within the length of the text.
    bool stands_beside_itself_(const Label_2D& label, const Footprint& footprint) const {
        const double width = text_length_(label);
        const Point_2D centre = in_central_world(footprint.envelope.get_center(), view_.wrap_width);
        return obstacles_.has_label_like(label) &&
               obstacles_.any_label_near(centre, width, [&](const Label_2D& other) {
                   return arms_.are_of_one_street(label, other) &&
                          !arms_.go_on_in_each_other(label, other);
               });
    }

    // Whether an area has the same name close by, as the other piece of a lake may.
    bool stands_beside_namesake_(const Label_2D& label, const Footprint& footprint) const {
        const Point_2D centre = in_central_world(footprint.envelope.get_center(), view_.wrap_width);
        return obstacles_.has_label_like(label) &&
               obstacles_.any_label_near(
                   centre, 2 * text_length_(label), [&](const Label_2D& other) {
                       return &other != &label && other.family->text() == label.family->text();
                   });
    }

    // Symbols of upper layers are kept clear of. Others are only left in sight, or no shop in a row
    // could have its name above it.
    bool covers_symbol_(const Label_2D& label, const Footprint& footprint) const {
        const int height = rules_.height_of(label.family->label_class);
        const auto clearance_of = [&](const Feature_family& other) {
            const Label_class& its_class = other.label_families.front()->label_class;
            return rules_.height_of(its_class) <= height ? 0.5 : 0.75;
        };
        return obstacles_.overlaps_marker(footprint) ||
               obstacles_.overlaps_feature(label, footprint, clearance_of);
    }

    void add_margin_(double pixels, Trial& trial) const {
        trial.with_margin = trial.footprint;
        if (pixels == 0)
            return;
        for (Rect& rect : trial.with_margin.rects)
            rect.expand(pixels * view_.units_per_pixel);
        trial.with_margin.normalize_for_wrap_around(view_.wrap_width);
    }

    void dismiss_(Label_2D& label) {
        hide_(label);
        label.need_review = false;
    }

    void hide_(Label_2D& label) {
        label.pending_commit = label.holds_place = false;
        if (std::exchange(label.visible, false))
            hidden_.push_back(&label);
    }

    void show_(Label_2D& label) {
        const Label_family& family = *label.family;
        const Render_position& position = label.render_position;
        const unsigned dirty = std::exchange(label.dirty_flags, 0);
        const bool was_visible = std::exchange(label.visible, true);

        // A curved graphic is built on the graphemes of its text, and cannot take others.
        const bool is_outdated = (dirty & Label_2D::dirty_alignment) ||
                                 ((dirty & Label_2D::dirty_text) && position.align_to_map);
        if (is_outdated && label.graphic_id != -1)
            layer_.remove_graphic_label(std::exchange(label.graphic_id, -1));
        if (label.graphic_id == -1) {
            label.graphic_id =
                layer_.add_graphic_label(family.text(), family.label_class, position);
            return;
        }
        update_graphic_(label, dirty);
        if (!was_visible)
            layer_.set_graphic_label_visibility(label.graphic_id, true);
    }

    void update_graphic_(const Label_2D& label, unsigned dirty) {
        const int id = label.graphic_id;
        const Render_position& position = label.render_position;
        if (dirty & Label_2D::dirty_anchor)
            layer_.set_graphic_label_position(id, position.feature_anchor);
        if (dirty & Label_2D::dirty_offset)
            layer_.set_graphic_label_offset(id, position.offset);
        if (dirty & Label_2D::dirty_text)
            layer_.set_graphic_label_text(id, label.family->text());
        if (dirty & Label_2D::dirty_angle)
            layer_.set_graphic_label_angle(id, position.get_angle_deg());
        layer_.set_graphic_label_minscale(id, position.minscale);
        layer_.set_graphic_label_maxscale(id, position.maxscale);
        if (dirty & Label_2D::dirty_opacity)
            layer_.set_graphic_label_opacity(id, position.opacity);
        if (dirty & Label_2D::dirty_graphemes)
            layer_.set_graphic_label_graphemes(id, position.grapheme_positions);
    }

    Feature_store& store_;
    Label_layer_interface& layer_;
    const Extent& extent_;
    const Placement_rules& rules_;
    const Layout_view view_;
    Obstacles obstacles_;
    mutable Street_arms arms_;
    std::map<Rank, std::vector<Label_family*>> by_rank_;
    std::vector<Label_2D*> placed_; // these two are still to be told to the layer
    std::vector<Label_2D*> hidden_;
    Stage stage_ = Stage::first;
    std::vector<Label_2D*> waiting_;
    std::vector<Label_2D*> without_gap_;
    std::vector<Label_2D*> moved_aside_;
    std::vector<Label_family*> large_areas_;
    std::vector<std::pair<Label_2D*, bool>> without_room_; // and whether that is because of bends

    Trial trial_; // a member so that it keeps its memory
};

} // namespace

bool place_labels(Feature_store& store, Label_layer_interface& layer, const Extent& extent,
                  const Placement_rules& rules, const std::atomic<bool>& cancel_requested) {
    return !cancel_requested && Placement_pass(store, layer, extent, rules).run(cancel_requested);
}

} // namespace Vorl_runtimecore::Labeling
