#include "core/labeling/engine/placement_pass.h"

#include "core/labeling/engine/graphic_updates.h"
#include "core/labeling/engine/place_finder.h"

#include <map>
#include <ranges>
#include <unordered_set>

namespace Vorl_runtimecore::Labeling {

namespace {

using Deconfliction = Place_finder::Deconfliction;

class Placement_pass {
public:
    Placement_pass(Feature_store& store, Label_layer_interface& layer, const Extent& extent,
                   const Placement_rules& rules)
        : store_(store), rules_(rules), view_(extent), obstacles_(extent),
          precedence_(rules, view_), arms_(store.features(), extent.get_units_per_pixel()),
          lands_(store.features(), view_),
          finder_(rules, view_, obstacles_, precedence_, arms_, lands_), updates_(layer) {
        for (const Rect& area : rules.taken_areas)
            obstacles_.add_taken_area(area);
        for (const Marker_in_layer& marker : rules.markers)
            obstacles_.add_marker(marker);
    }

    ~Placement_pass() {
        for (Label_2D* label : without_gap_)
            label->seeks_gap = false;
    }

    // The layer learns only where labels are in the end, or else some would move to and fro.
    bool run(const std::atomic<bool>& cancel_requested) {
        const bool is_done = place_all_(cancel_requested);
        updates_.tell_layer(is_done);
        return is_done;
    }

private:
    bool place_all_(const std::atomic<bool>& cancel_requested) {
        prepare_features_();
        collect_families_();
        const auto first_area = std::ranges::find_if(by_rank_, [](const auto& entry) {
            return std::ranges::any_of(entry.second, is_of_area_);
        });
        if (first_area != by_rank_.end() && first_area != by_rank_.begin()) {
            limit_ = first_area->first;
            if (!go_through_stages_(cancel_requested))
                return false;
            limit_.reset();
        }
        return go_through_stages_(cancel_requested);
    }

    bool go_through_stages_(const std::atomic<bool>& cancel_requested) {
        precedence_.enter(Stages::first);
        if (!place_families_(cancel_requested))
            return false;
        if (!waiting_.empty()) {
            precedence_.enter(Stages::rest);
            for (Label_2D* label : std::exchange(waiting_, {}))
                if (is_open_(*label))
                    place_label_(*label);
            if (!place_families_(cancel_requested)) // those that have made room
                return false;
        }
        if (!without_gap_.empty()) {
            place_in_gaps_();
            if (!place_families_(cancel_requested))
                return false;
        }
        return true;
    }

    static bool is_of_area_(const Label_family* family) {
        return is_polygon(family->placement_position());
    }

    // Whether it still looks for a place. One that has made room for another can be listed twice,
    // and would keep itself from the place that it has found.
    static bool is_open_(const Label_2D& label) {
        return label.need_review && !label.pending_commit && !label.seeks_gap &&
               !label.waits_for_rest;
    }

    bool place_families_(const std::atomic<bool>& cancel_requested) {
        for (auto& [rank, families] : by_rank_) {
            if (limit_ && rank >= *limit_)
                break;
            put_large_areas_first_(families);
            for (const bool is_first_turn : {true, false}) {
                for (Label_family* family : families) {
                    if (cancel_requested)
                        return false;
                    if (is_of_area_(family)) {
                        if (is_first_turn)
                            place_on_main_part_(*family);
                        continue;
                    }
                    for (Label_2D& label : family->labels)
                        if (is_open_(label) && has_former_place_(label) == is_first_turn)
                            place_label_(label);
                }
            }
            place_those_without_room_();
            if (!name_areas_without_room_(cancel_requested))
                return false;
            for (Label_family* family : families)
                if (is_of_area_(family))
                    place_on_lesser_parts_(*family);
        }
        return true;
    }

    void place_on_main_part_(Label_family& family) {
        const auto main = std::ranges::find_if(family.labels, &Label_2D::may_stick_out);
        if (main == family.labels.end() || !is_open_(*main))
            return;
        trial_.keeps_within = true;
        place_label_(*main);
        trial_.keeps_within = false;
        if (main->is_placed())
            return;
        main->need_review = true;
        areas_without_room_.push_back(&*main);
    }

    // Other parts bear the name too, but not beside the one that has it.
    void place_on_lesser_parts_(Label_family& family) {
        trial_.keeps_within = true;
        for (Label_2D& label : family.labels)
            if (!label.may_stick_out && is_open_(label)) {
                if (is_named_close_by_(label))
                    updates_.dismiss(label);
                else
                    place_label_(label);
            }
        trial_.keeps_within = false;
    }

    bool is_named_close_by_(const Label_2D& label) const {
        constexpr double close = 6; // texts
        return std::ranges::any_of(label.family->labels, [&](const Label_2D& other) {
            if (&other == &label || !other.is_placed())
                return false;
            const Point_2D way =
                box_of(label.get_geometry()).get_center() - other.footprint.envelope.get_center();
            return in_central_world(way, view_.wrap_width).length() <
                   close * view_.text_length(label);
        });
    }

    static bool has_former_place_(const Label_2D& label) {
        return label.position && (label.visible || label.former_position);
    }

    // By what can be seen of them. Areas don't count as shown before, or the name of a small one
    // would keep its place from that of a large one for as long as both are in view.
    void put_large_areas_first_(std::vector<Label_family*>& families) const {
        const auto seen_area = [&](const Label_family* family) {
            double sum = 0;
            if (is_of_area_(family))
                for (const Points& ring : family->feature_family.geometry())
                    sum += view_.seen_area_of(ring);
            return sum;
        };
        if (std::ranges::any_of(families, is_of_area_))
            std::ranges::stable_sort(families, std::greater(), seen_area);
    }

    // An island state whose main island has no room for its name, as at the edge of the view, has
    // it beside another large one. On other land it would seem to name that.
    bool place_on_another_part_(Label_family& family) {
        constexpr std::size_t most_parts = 8;
        constexpr double least_share = 0.1; // of the largest island
        if (family.labels.size() < 2)
            return false;
        std::multimap<double, Label_2D*, std::greater<>> by_area;
        for (Label_2D& label : family.labels)
            by_area.emplace(std::abs(clockwise_area_2(label.get_geometry().points())), &label);
        const double least = by_area.begin()->first * least_share;
        std::erase_if(by_area, [&](const auto& entry) {
            return entry.first < least || entry.second->may_stick_out ||
                   view_.seen_area_of(entry.second->get_geometry()) == 0;
        });
        trial_.land_clearance = 0;
        const bool is_placed = std::ranges::any_of(
            std::views::values(by_area) | std::views::take(most_parts), [&](Label_2D* label) {
                label->may_stick_out = true;
                return place_on_piece_(*label) || (label->may_stick_out = false);
            });
        trial_.land_clearance.reset();
        return is_placed;
    }

    // An area that has no room for its name on its land has it over its border, beside it or, if it
    // is large enough, instead of those of its towns. If all that fails, the name may lie over
    // several neighbours.
    bool name_areas_without_room_(const std::atomic<bool>& cancel_requested) {
        constexpr std::size_t most_beside = 500; // more would find no room anyway
        const Stage& stage = precedence_.stage();
        std::vector<Label_2D*>& labels = areas_without_room_;
        const auto name_by = [&](bool (Placement_pass::*way)(Label_2D&), std::size_t most) {
            for (std::size_t i = 0; i < std::min(most, labels.size()) && !cancel_requested; ++i)
                if (std::ranges::none_of(labels[i]->family->labels, &Label_2D::is_placed) &&
                    !obstacles_.is_duplicate_already_placed(*labels[i]->family) &&
                    (this->*way)(*labels[i]))
                    place_those_moved_aside_(Stages::after_areas);
        };
        name_by(&Placement_pass::name_on_land_, labels.size());
        std::erase_if(labels, std::mem_fn(&Label_2D::is_placed));
        name_by(&Placement_pass::name_beside_, most_beside);
        name_by(&Placement_pass::name_instead_of_towns_, most_beside);
        name_by(&Placement_pass::name_over_borders_, most_beside);
        precedence_.enter(stage);
        if (cancel_requested)
            return false;
        for (Label_2D* label : std::exchange(labels, {}))
            if (!label->is_placed())
                updates_.dismiss(*label);
        return true;
    }

    bool fits_on_land_(Label_2D& label, const Stage& stage, bool keeps_within = false) {
        precedence_.enter(stage);
        trial_.keeps_within = keeps_within;
        const bool fits = place_on_piece_(label);
        trial_.keeps_within = false;
        return fits;
    }

    bool fits_beside_(Label_2D& label, const Stage& stage, Place_finder::Beside way) {
        precedence_.enter(stage);
        const bool fits = finder_.find_place_beside_area(label, way, trial_);
        if (fits)
            place_there_(label, label.family->placement_position());
        return fits;
    }

    // Names only move aside for that of an area that is about as large as that.
    bool fits_or_finds_room_on_land_(Label_2D& label) {
        return fits_on_land_(label, Stages::last) ||
               (view_.is_larger_than_name(*label.family, 0.5) &&
                fits_on_land_(label, Stages::large_areas));
    }

    bool name_on_land_(Label_2D& label) {
        return fits_or_finds_room_on_land_(label) ||
               (view_.is_larger_than_name(*label.family, 2) && name_instead_of_towns_(label));
    }

    bool fits_beside_(Label_2D& label, Place_finder::Beside way) {
        return fits_beside_(label, Stages::last, way) ||
               fits_beside_(label, Stages::large_areas, way);
    }

    bool name_beside_(Label_2D& label) {
        return place_on_another_part_(*label.family) ||
               fits_beside_(label, Place_finder::Beside::in_sea) ||
               fits_beside_(label, Place_finder::Beside::over_coasts);
    }

    bool name_over_borders_(Label_2D& label) {
        trial_.spans_borders = true;
        const bool fits = fits_or_finds_room_on_land_(label);
        trial_.spans_borders = false;
        return fits || fits_beside_(label, Place_finder::Beside::in_sea_from_middle);
    }

    bool name_instead_of_towns_(Label_2D& label) {
        return view_.is_larger_than_name(*label.family, 0.5) &&
               std::ranges::any_of(std::array{true, false}, [&](bool keeps_within) {
                   return fits_on_land_(label, Stages::largest_areas, keeps_within) ||
                          fits_on_land_(label, Stages::own_towns, keeps_within);
               });
    }

    void place_those_moved_aside_(const Stage& stage) {
        precedence_.enter(stage);
        for (Label_2D* other : std::exchange(moved_aside_, {})) {
            trial_.is_close = finder_.moves_around_symbols(*other);
            place_label_(*other);
        }
        trial_.is_close = false;
    }

    // Names around points that have found no place, or only one where the edge of the view cuts
    // them, and those of long lines come closer to others. If that is not enough, names around
    // points move aside, and in the end one of these covers symbols.
    void place_in_gaps_() {
        std::ranges::stable_sort(without_gap_, {}, [&](const Label_2D* label) {
            return precedence_.rank_of(*label->family);
        });
        for (Label_2D* label : std::exchange(without_gap_, {})) {
            const bool is_cut = label->pending_commit;
            if (!std::exchange(label->seeks_gap, false) || (!is_cut && !is_open_(*label)))
                continue;
            trial_.is_close = true;
            label->pending_commit = false;
            const bool may_show =
                is_cut || !(is_named_elsewhere_(*label) ||
                            obstacles_.is_duplicate_already_placed(*label->family));
            precedence_.enter(limit_ ? Stages::gaps : Stages::gaps_after_areas);
            trial_.meets_symbols = false;
            bool has_gap = may_show && place_on_piece_(*label);
            if (may_show && !has_gap && trial_.meets_symbols) {
                precedence_.enter(limit_ ? Stages::crowds : Stages::crowds_after_areas);
                has_gap = place_on_piece_(*label);
            }
            trial_.is_close = false;
            if (has_gap)
                place_those_moved_aside_(Stages::last);
            else if (is_cut)
                label->pending_commit = true;
            else
                give_up_(*label);
            label->is_left_out = !has_gap && !is_cut && rules_.is_view_moving;
        }
        precedence_.enter(Stages::last);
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
                updates_.hide(*label);
            else if (!(is_first && place_over_pieces_(*label)) &&
                     !(view_.is_longer_than_piece(*label) && place_on_piece_(*label))) {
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
                updates_.hide(*label);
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
                    if (has_new_room &&
                        (!label.is_placed() ||
                         (label.is_aside && !(rules_.is_view_moving && label.holds_place))))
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
        for (Label_2D& label : family.labels) {
            const bool may_lie_aside = std::exchange(label.may_lie_aside, false);
            if (has_new_features && !label.holds_place) {
                label.mark_for_review();
                label.position = label.former_position;
            } else if (may_lie_aside && label.is_placed() && view_.lies_in_corner(label)) {
                label.mark_for_review();
            }
        }
    }

    // A name that is too large for its part of an area stands only in the part of which most can be
    // seen, or that of an exclave would seem to name the land around it. While the view moves, it
    // stays where it is.
    void choose_main_part_(Label_family& family) {
        Label_2D* main = nullptr;
        double most = 0;
        for (Label_2D& label : family.labels) {
            if (const double area = view_.seen_area_of(label.get_geometry()); area > most) {
                most = area;
                main = &label;
            }
        }
        for (Label_2D& label : family.labels) {
            label.may_stick_out = &label == main;
            if (label.is_placed() && !label.may_stick_out && !rules_.is_view_moving &&
                !view_.lies_within_part(label, label.render_position, label.footprint))
                label.mark_for_review();
        }
    }

    void collect_family_(Label_family& family) {
        for (Label_2D& label : family.labels) {
            label.waits_for_rest |= has_come_to_lie_on_another_(label);
            if (label.waits_for_rest)
                updates_.dismiss(label);
        }
        if (family.any_labels_need_review()) {
            if (rules_.is_shown(family.label_class))
                by_rank_[precedence_.rank_of(family)].push_back(&family);
            else
                for (Label_2D& label : family.labels)
                    updates_.dismiss(label);
        }
        for (Label_2D& label : family.labels)
            if (label.is_placed())
                obstacles_.add_label(label);
    }

    // As some do that hold their places while the map zooms and turns under them.
    bool has_come_to_lie_on_another_(const Label_2D& label) const {
        return rules_.is_view_moving && label.holds_place && label.is_placed() &&
               finder_.deconfliction_of(label) != Deconfliction::deconfliction_none &&
               obstacles_.any_label_under(label.footprint, [&](const Label_2D& other) {
                   return finder_.deconfliction_of(other) != Deconfliction::deconfliction_none;
               });
    }

    void place_label_(Label_2D& label) {
        if (is_named_elsewhere_(label))
            return updates_.hide(label);
        if (obstacles_.is_duplicate_already_placed(*label.family))
            return updates_.dismiss(label);
        if (obstacles_.is_symbol_covered(label))
            return give_up_(label);
        const bool is_in_pieces = is_along_line(label.family->placement_position()) &&
                                  label.connection_set && label.connection_set->members.size() > 1;
        trial_.winds = label.winds && finder_.has_hardly_zoomed_since(label);
        if (label.spans_pieces && finder_.has_hardly_zoomed_since(label) &&
            place_over_pieces_(label))
            return;
        trial_.meets_bends = false;
        const bool is_one_of_several = is_in_pieces || label.family->labels.size() > 1;
        if (is_one_of_several && is_along_line(label.family->placement_position()) &&
            view_.is_longer_than_piece(label))
            return without_room_.push_back({&label, false});
        if (place_on_piece_(label)) {
            if (may_seek_gap_(label) && finder_.is_cut(label.family->label_class, label.footprint))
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

    // Whether it is longer than its part of a line that bears its name elsewhere.
    bool is_needless_(const Label_2D& label) const {
        return is_along_line(label.family->placement_position()) &&
               view_.is_longer_than_piece(label) &&
               std::ranges::any_of(label.family->labels, [&](const Label_2D& other) {
                   return &other != &label && other.is_placed();
               });
    }

    bool place_on_piece_(Label_2D& label) {
        if (is_needless_(label))
            return false;
        trial_.part = &label.get_geometry();
        const auto position = finder_.find_position(label, trial_);
        if (position) {
            label.spans_pieces = false;
            place_there_(label, *position);
        }
        return position.has_value();
    }

    bool place_over_pieces_(Label_2D& label) {
        for (const Points& line : Connection::joined_lines(label, view_.text_length(label))) {
            trial_.part = &line;
            if (const auto position = finder_.find_position(label, trial_)) {
                label.spans_pieces = true;
                place_there_(label, *position);
                return true;
            }
        }
        return false;
    }

    bool may_seek_gap_(const Label_2D& label) const {
        return precedence_.stage().left_out == Stage::Left_out::seeks_gap &&
               finder_.moves_around_symbols(label) &&
               !label.family->label_class.has_given_position();
    }

    void seek_gap_(Label_2D& label) {
        label.seeks_gap = true;
        without_gap_.push_back(&label);
    }

    // But for the name of a long line, which can still come closer to others.
    void give_up_(Label_2D& label) {
        if (precedence_.stage().left_out != Stage::Left_out::gives_up && view_.is_long_line(label))
            return seek_gap_(label);
        label.position.reset();
        updates_.dismiss(label);
    }

    // As the trial says.
    void place_there_(Label_2D& label, Label_position position) {
        label.position = position;
        for (Label_2D* other : Connection::labels_to_remove(label))
            updates_.hide(*other);
        any_where_street_goes_on_(label, [&](Label_2D& other) {
            updates_.hide(other);
            return false;
        });
        if (trial_.needs_room)
            make_room_on_(trial_.with_margin);
        trial_.render_position.opacity = label.family->label_class.get_opacity();
        label.set_render_position(trial_.render_position, view_.wrap_width);
        label.placed_at_resolution = view_.units_per_pixel;
        label.is_aside = trial_.is_aside;
        label.outranks_points =
            is_polygon(position) && (view_.is_larger_than_name(*label.family) ||
                                     precedence_.stage().displaced == Stage::Displaced::own_points);
        label.winds = trial_.winds;
        label.is_in_gap = trial_.is_close;
        label.covers_symbols = precedence_.stage().covers_symbols;
        label.footprint = trial_.footprint;
        const Label_class& label_class = label.family->label_class;
        label.render_position.minscale =
            finder_.deconfliction_of(label) == Deconfliction::deconfliction_none
                ? label_class.get_minscale()
                : obstacles_.calc_label_visibility_minscale(label);
        label.render_position.maxscale = label_class.get_maxscale();
        obstacles_.add_label(label);
        label.pending_commit = true;
        updates_.add_placed(label);
        if (!is_line(*label.position))
            return;
        for (Label_2D& other : label.family->labels)
            if (other.is_placed() && !other.spans_pieces && is_needless_(other))
                updates_.hide(other);
    }

    // A label that is kept off its place around a point looks for another where that costs no other
    // label its own. So it comes after them.
    bool waits_for_rest_(const Label_2D& label) const {
        return precedence_.stage().left_out == Stage::Left_out::waits &&
               finder_.moves_around_symbols(label);
    }

    void make_room_on_(const Footprint& footprint) {
        obstacles_.any_label_under(footprint, [&](Label_2D& other) {
            other.mark_for_review();
            other.pending_commit = false;
            if (precedence_.stage().moves_points_aside)
                moved_aside_.push_back(&other);
            else
                by_rank_[precedence_.rank_of(*other.family)].push_back(other.family);
            return false;
        });
    }

    bool covers_taken_area_(const Label_2D& label, const Footprint& footprint) const {
        return finder_.deconfliction_of(label) != Deconfliction::deconfliction_none &&
               obstacles_.overlaps_taken_area(footprint);
    }

    bool covers_marker_(const Label_2D& label, const Footprint& footprint) const {
        return finder_.deconfliction_of(label) != Deconfliction::deconfliction_none &&
               label.family->label_class.get_overlap_point_features() != Overlap::allow &&
               !label.covers_symbols &&
               obstacles_.overlaps_marker(footprint, [](const Marker_in_layer&) { return 0.5; });
    }

    Feature_store& store_;
    const Placement_rules& rules_;
    const View_geometry view_;
    Obstacles obstacles_;
    Precedence precedence_;
    mutable Street_arms arms_;
    Land_index lands_;
    const Place_finder finder_;
    Graphic_updates updates_;
    std::map<Precedence::Rank, std::vector<Label_family*>> by_rank_;
    std::optional<Precedence::Rank> limit_; // those from there on have to wait
    std::vector<Label_2D*> waiting_;
    std::vector<Label_2D*> without_gap_;
    std::vector<Label_2D*> moved_aside_;
    std::vector<Label_2D*> areas_without_room_;
    std::vector<std::pair<Label_2D*, bool>> without_room_; // and whether that is because of bends

    Trial trial_; // a member so that it keeps its memory
};

} // namespace

bool place_labels(Feature_store& store, Label_layer_interface& layer, const Extent& extent,
                  const Placement_rules& rules, const std::atomic<bool>& cancel_requested) {
    return !cancel_requested && Placement_pass(store, layer, extent, rules).run(cancel_requested);
}

} // namespace Vorl_runtimecore::Labeling
