/*
 * Builds the shapes of maneuvers and events from the records that a result covers, and projects
 * them to the output reference. Records may lack a shape, so the methods look for those that have
 * one. The azimuth is calculated in the network's reference, and even when no lines are wanted.
 */
#include "core/dromik/task/maneuver_geometry_builder.h"

#include "core/dromik/search/route_shape_creator.h"

namespace Vorl_runtimecore::Dromik {
namespace {

// The first and the last record that have a shape, from `first` up to `end`.
std::optional<std::pair<int, int>> find_shaped_records(const Recognition_data& data, int first,
                                                       double end) {
    std::optional<std::pair<int, int>> found;
    // `end` may lie inside a record, which then counts: from 3 up to 5.5 covers records 3, 4 and
    // 5, while an end of 5 stops at 4.
    for (int record = first; record < end; ++record) {
        if (!data[Recognition_data::shape].at_edge<Evaluator_base::Points>(record).empty())
            found = {found ? found->first : record, record};
    }
    return found;
}

Geometry::Point get_end_vertex(const Geometry::Polyline& line, bool last) {
    Geometry::Point point;
    line.get_point_by_val(last ? line.get_point_count() - 1 : 0, point);
    return point;
}

std::shared_ptr<Geometry::Point> make_record_point(const Recognition_data& data, int record,
                                                   bool at_end) {
    const auto shape = data[Recognition_data::shape].at_edge<Evaluator_base::Shape>(record);
    return std::make_shared<Geometry::Point>(get_end_vertex(*shape, at_end));
}

// The start or the end of a record; for one without a shape, the start of the next.
std::shared_ptr<Geometry::Point> find_record_point(const Recognition_data& data, int record,
                                                   bool at_end) {
    // Moving on clears `at_end`: if record 4 has no shape, its end is taken as the start of record
    // 5. The search may run past the result, and gives null only when no record up to the end of
    // the data has a shape.
    for (; record < data.get_record_count(); ++record, at_end = false) {
        if (find_shaped_records(data, record, record + 1))
            return make_record_point(data, record, at_end);
    }
    return nullptr;
}

} // namespace

Maneuver_geometry_builder::Maneuver_geometry_builder(Route_shape_type lines,
                                                     const Reference& network_reference,
                                                     const Reference& output_reference)
    : lines_(lines), metric_(network_reference), network_reference_(network_reference),
      output_reference_(output_reference ? output_reference : network_reference) {}

std::shared_ptr<Geometry::Geometry>
Maneuver_geometry_builder::project_(std::shared_ptr<Geometry::Geometry> shape) const {
    return project_to_output(shape, network_reference_, output_reference_);
}

std::shared_ptr<Geometry::Geometry>
Maneuver_geometry_builder::get_maneuver_geometry(const Recognition_data& data,
                                                 const Recognition_result& result) const {
    if (lines_ == Route_shape_type::none)
        return nullptr;
    const auto ends = result.from == result.to
                          ? std::nullopt
                          : find_shaped_records(data, result.from.record, result.to.get_value());
    // A result with extent but without a shaped record becomes a point too. An offset other than 0
    // picks the end of the start record; no point inside it is calculated.
    if (!ends)
        return project_(find_record_point(data, result.from.record, result.from.offset != 0));
    // The line joins the start of the first shaped record to the end of the last, whatever lies
    // between them.
    if (lines_ == Route_shape_type::straight_line) {
        auto line = std::make_shared<Geometry::Polyline>();
        line->start_path(*make_record_point(data, ends->first, false));
        line->line_to(*make_record_point(data, ends->second, true));
        return project_(line);
    }
    Measured_line line;
    // Both ends have a shape, but records between them may have none and are still passed to the
    // evaluator.
    for (int record = ends->first; record <= ends->second; ++record)
        data[Recognition_data::shape].get_edge_info(record, line);
    return project_(line.get_line());
}

std::shared_ptr<Geometry::Geometry>
Maneuver_geometry_builder::get_event_geometry(const Recognition_data& data,
                                              const Recognition_result& result) const {
    if (lines_ == Route_shape_type::none)
        return nullptr;
    return project_(find_record_point(data, result.from.record, false));
}

double Maneuver_geometry_builder::get_azimuth(const Recognition_data& data,
                                              const Recognition_result& result) const {
    const auto ends = find_shaped_records(data, result.from.record, result.to.get_value());
    if (result.from == result.to || !ends)
        return 0;
    const Evaluator_base& shapes = data[Recognition_data::shape];
    return metric_.calculate_azimuth(shapes.at_edge<Evaluator_base::Points>(ends->first).front(),
                                     shapes.at_edge<Evaluator_base::Points>(ends->second).back());
}

} // namespace Vorl_runtimecore::Dromik
