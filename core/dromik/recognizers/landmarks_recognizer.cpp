/*
 * Adds events for landmarks to maneuvers that have already been recognized and worded. The
 * constructor turns each usable landmark source into an item. For each item and record, the search
 * runs around the maneuvers in that record's group and collects its results in a parallel set of
 * groups. Only when all items are done are repeated mentions thinned out, since guidance and
 * passing results must be compared with each other; the rest are then sorted and moved into the
 * caller's groups.
 */
#include "core/dromik/recognizers/landmarks_recognizer.h"

#include "core/dromik/model/attribute_units_converter.h"
#include "core/geodatabase/network/transportation_network.h"
#include "core/geometry/operators/operator_sub_curve.h"

namespace Vorl_runtimecore::Dromik {
namespace {

using Landmark_kind = Recognition_result::Recognizer_type;

// Of the results for one landmark at the same or neighbouring maneuvers, guidance stays, and
// otherwise the earliest.
void resolve_landmark_conflicts(Result_groups& landmarks, const Result_groups& maneuvers) {
    struct Recognized_landmark_info {
        int maneuver;
        // Points into the landmark groups, which must not grow while the infos are in use.
        std::unique_ptr<Recognition_result>* slot;
    };
    std::vector<Recognized_landmark_info> infos;
    int maneuver = 0;
    for (std::size_t record = 0; record < landmarks.size(); ++record) {
        for (auto& slot : landmarks[record])
            infos.push_back({maneuver, &slot});
        // Only a record that has maneuvers advances the number. With maneuvers at records 3 and 9
        // alone, the landmarks there get 0 and 1 and count as neighbours.
        maneuver += !maneuvers[record].empty();
    }
    // Guidance moves to the front, and both parts keep the order of the route. The loop below
    // keeps whichever result comes first, so this order decides which one stays.
    std::ranges::stable_partition(infos, [](const Recognized_landmark_info& info) {
        return (*info.slot)->get_extra<Landmark_kind>(Extra_data_type::recognizer_type) ==
               Landmark_kind::guidance_landmark;
    });

    std::set<std::tuple<std::string, std::int32_t, int>> named;
    for (const auto& [at, slot] : infos) {
        const std::string source =
            *(*slot)->get_extra<std::string>(Extra_data_type::landmark_source);
        const std::int32_t id = *(*slot)->get_extra(Extra_data_type::landmark_id);
        // The range is empty unless the landmark was already kept at the maneuver before, at this
        // one or at the next. Dropped results are not entered: a passing landmark found at 3, 4
        // and 5 is kept at 3, dropped at 4 and kept again at 5.
        if (named.lower_bound({source, id, at - 1}) != named.upper_bound({source, id, at + 1}))
            slot->reset();
        else
            named.emplace(source, id, at);
    }
}

} // namespace

// An Item_recognizer searches one source for one kind of landmark along one leg.
class Landmarks_recognizer::Item_recognizer {
public:
    // Keeps references to the item and the data, and its browser one to the item's context, so it
    // must outlive neither.
    Item_recognizer(const Item& item, const Recognition_data& data)
        : item_(item), data_(data), browser_(item.context),
          levels_(data.find(Recognition_data::s_level_evaluator)) {}

    void recognize(const Recognition_results& maneuvers, Recognition_results& found) const {
        if (item_.kind == Landmark_kind::passage_landmark)
            return recognize_passage_(maneuvers, found);
        for (const auto& maneuver : maneuvers) {
            if (is_turn_(*maneuver))
                recognize_guidance_(maneuver->from, found);
        }
    }

private:
    using Position = Recognition_result::Position;

    static bool is_turn_(const Recognition_result& result) {
        const auto kind = result.get_extra<Landmark_kind>(Extra_data_type::recognizer_type);
        return result.instruction_type != Instruction_type::event &&
               (kind == Landmark_kind::rule_based || kind == Landmark_kind::sequence ||
                kind == Landmark_kind::u_turn || kind == Landmark_kind::turning_arc);
    }

    Evaluator_base::Shape get_shape_(int record) const {
        return data_[Recognition_data::shape].at_edge<Evaluator_base::Shape>(record);
    }
    std::int32_t get_level_(int record) const {
        return levels_ ? levels_->at_edge<std::int32_t>(record, -1) : -1;
    }
    // Levels are compared only if the route has an evaluator for them and the source names a
    // field. Otherwise a landmark's level plays no part.
    std::vector<Landmark_location> search_(const std::vector<Route_segment>& segments) const {
        return browser_.search(segments, levels_ && !item_.context.source.level_field_name.empty());
    }

    // The corner is the first point of the record that the turn leads onto. Only the nearest
    // landmark within the tolerance is named, and of equally near ones the first that the search
    // returned.
    void recognize_guidance_(Position place, Recognition_results& found) const {
        const Evaluator_base::Shape shape = get_shape_(place.record);
        if (shape->is_empty())
            return;
        const std::vector<Route_segment> corner{
            {.record = place.record, .point = shape->get_xy(0), .level = get_level_(place.record)}};
        const std::vector<Landmark_location> near = search_(corner);
        const auto nearest = std::ranges::min_element(
            near, {}, [](const Landmark_location& it) { return it.nearest.distance; });
        if (nearest == near.end())
            return;

        // One entry for each 90 degrees from the landmark's azimuth to the bearing. A bearing of
        // 200 and an azimuth of 60 differ by 140, and 140 / 90 gives entry 1. The test for less
        // than 360 below keeps the index from reaching 4.
        constexpr Landmark_position quarters[] = {
            Landmark_position::near_corner_left, Landmark_position::far_corner_left,
            Landmark_position::far_corner_right, Landmark_position::near_corner_right};
        const Evaluator_base* bearings = data_.find(Recognition_data::s_from_azimuth_evaluator);
        const double bearing = bearings ? bearings->at_edge<double>(place.record) : 0;
        if (const double angle = normalize_angle(bearing - nearest->azimuth); angle < 360)
            add_result_(*nearest, place, quarters[int(angle / 90)], found);
    }

    void recognize_passage_(const Recognition_results& maneuvers,
                            Recognition_results& found) const {
        const std::vector<Route_segment> segments = get_route_segments_(maneuvers);
        if (segments.empty())
            return;
        for (const Landmark_location& location : search_(segments)) {
            const Route_segment& segment = *location.segment;
            const Place_on_line& place = location.nearest;
            // A landmark beyond either end of the stretch can have that end as its nearest place,
            // and is then not passed here. One at distance 0 lies on the line itself and has no
            // side.
            if (place.point == segments.front().line->get_points().front() ||
                place.point == segments.back().line->get_points().back() || place.distance == 0)
                continue;
            // The position runs along the segment, which may be only a part of the record. On a
            // segment from 0.2 to 0.6, a place halfway lies at 0.4 of the record.
            add_result_(
                location, {segment.record, std::lerp(segment.from, segment.to, place.position)},
                place.right_side ? Landmark_position::side_right : Landmark_position::side_left,
                found);
        }
    }

    // What the maneuvers cover together, record by record.
    std::vector<Route_segment> get_route_segments_(const Recognition_results& maneuvers) const {
        // The range starts out empty, so a group that holds only headers, footers and events still
        // has its start above its end and gives no segments.
        double start = unbounded;
        double end = 0;
        for (const auto& maneuver : maneuvers) {
            const Instruction_type type = maneuver->instruction_type;
            if (type != Instruction_type::header && type != Instruction_type::footer &&
                type != Instruction_type::event) {
                start = std::min(start, maneuver->from.get_value());
                end = std::max(end, maneuver->to.get_value());
            }
        }
        std::vector<Route_segment> segments;
        if (start >= end)
            return segments;
        // A stretch from 3.25 to 5.5 gives record 3 from 0.25 to 1, record 4 whole and record 5
        // from 0 to 0.5. An end of exactly 5 stops after record 4.
        for (int record = int(start); record < end; ++record) {
            std::shared_ptr<Geometry::Multi_path> line = get_shape_(record);
            const double from = std::max(0.0, start - record);
            const double to = std::min(1.0, end - record);
            if (!line->is_empty() && to - from < 1)
                line = Geometry::Operator_sub_curve::local()->get_sub_curve(line, from, to, true);
            if (!line->is_empty()) {
                segments.push_back({record, std::static_pointer_cast<Geometry::Polyline>(line),
                                    line->get_xy(0), get_level_(record), from, to});
            }
        }
        return segments;
    }

    void add_result_(const Landmark_location& location, Position place, Landmark_position side,
                     Recognition_results& found) const {
        Recognition_result& result = *found.emplace_back(std::make_unique<Recognition_result>(
            std::uint64_t(item_.kind), Recognition_result::Result_type::event));
        result.set_position(place, place);
        result.instruction_type = Instruction_type::event;
        // The wording is set here, because the launcher's evaluator has already run over the
        // groups and does not see these results.
        result.text_id = item_.resource_id;
        if (const Evaluator_base* times = data_.find(Recognition_data::s_ETA_evaluator))
            times->get_edge_info(place.record, result.time);
        if (const Evaluator_base* times = data_.find(Recognition_data::s_UTC_ETA_evaluator))
            times->get_edge_info(place.record, result.utc_time);
        result.set_extra(Extra_data_type::landmark_position, side);
        // The source and the id together identify a landmark. resolve_landmark_conflicts reads
        // both without testing for them, so they must be set on every result.
        result.set_extra(Extra_data_type::landmark_id, location.object_id);
        result.set_extra(Extra_data_type::landmark_source, item_.context.source.feature_class_name);
        result.set_extra(Extra_data_type::landmark_name, location.label);
        result.set_extra(Extra_data_type::recognizer_type, item_.kind);
    }

    const Item& item_;
    const Recognition_data& data_;
    const Landmark_browser browser_;
    const Evaluator_base* levels_;
};

Landmarks_recognizer::Landmarks_recognizer(
    const Directions_configuration::Style& style,
    const std::shared_ptr<Transportation_network>& network,
    const std::shared_ptr<Geometry::Spatial_reference>& reference) {
    using Type = Directions_configuration::Landmark_recognizer_type;
    const auto append = [&](Type type, Landmark_kind kind, const auto& sources) {
        const auto declared = std::ranges::find(
            style.landmarks, type, &Directions_configuration::Landmark_recognizer::type);
        for (const auto& source : sources) {
            if (declared == style.landmarks.end() || !source.use_spatial_search)
                continue;
            // A source's own tolerance, if positive, is taken as metres. Otherwise the style's
            // threshold applies, which is in miles: 0.05 becomes about 80 m.
            const double tolerance =
                source.search_tolerance > 0
                    ? source.search_tolerance
                    : Attribute_units_converter::miles(declared->distance_threshold)
                          .to(Attribute_units::meters);
            items_.push_back({kind, declared->resource, {network, source, tolerance, reference}});
        }
    };
    for (const auto& source : network->get_definition().get_directions().source_directions) {
        append(Type::guidance, Landmark_kind::guidance_landmark, source.landmark_maneuver_sources);
        append(Type::passage, Landmark_kind::passage_landmark, source.landmark_event_sources);
    }
}

void Landmarks_recognizer::recognize(const Recognition_data& data, Result_groups& groups) const {
    if (items_.empty())
        return;
    // Kept apart from the groups, since the search walks over a group while it appends results,
    // and growing that same vector would invalidate the walk.
    Result_groups landmarks(groups.size());
    for (const Item& item : items_) {
        const Item_recognizer recognizer(item, data);
        for (std::size_t record = 0; record < groups.size(); ++record)
            recognizer.recognize(groups[record], landmarks[record]);
    }
    resolve_landmark_conflicts(landmarks, groups);

    // Landmarks come in the order in which they are passed, and before the arrival at the leg's
    // end, since an event belongs to the maneuver before it.
    for (std::size_t record = 0; record < groups.size(); ++record) {
        Recognition_results& found = landmarks[record];
        // Conflict resolution leaves null slots behind, which the sort would dereference.
        std::erase(found, nullptr);
        std::ranges::stable_sort(found, {}, [](const auto& it) { return it->from.get_value(); });
        // If no result lies at the end of a record, this is the end of the group and the landmarks
        // are appended.
        const auto arrival = std::ranges::find_if(
            groups[record], [](const auto& it) { return it->from.offset == 1; });
        groups[record].insert(arrival, std::make_move_iterator(found.begin()),
                              std::make_move_iterator(found.end()));
    }
}

} // namespace Vorl_runtimecore::Dromik
