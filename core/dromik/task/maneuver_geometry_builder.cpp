#include "core/dromik/task/maneuver_geometry_builder.h"

#include "core/dromik/search/route_shape_creator.h"

namespace Vorl_runtimecore::Dromik {
namespace {

using Record_shapes = std::vector<Evaluator_base::Shape>;

// The shapes that the records from `first` up to `end` have.
Record_shapes list_record_shapes(const Recognition_data& data, int first, double end) {
    Record_shapes shapes;
    for (int record = first; record < end; ++record) {
        auto shape = data[Recognition_data::shape].at_edge<Evaluator_base::Shape>(record);
        if (!shape->is_empty())
            shapes.push_back(std::move(shape));
    }
    return shapes;
}

Geometry::Point get_end_vertex(const Geometry::Polyline& line, bool last) {
    Geometry::Point point;
    line.get_point_by_val(last ? line.get_point_count() - 1 : 0, point);
    return point;
}

// The start or the end of a record; for one without a shape, the start of the next.
std::shared_ptr<Geometry::Point> find_record_point(const Recognition_data& data, int record,
                                                   bool at_end) {
    for (; record < data.get_record_count(); ++record, at_end = false) {
        if (const Record_shapes own = list_record_shapes(data, record, record + 1); !own.empty())
            return std::make_shared<Geometry::Point>(get_end_vertex(*own[0], at_end));
    }
    return nullptr;
}

std::shared_ptr<Geometry::Polyline> join_record_shapes(const Record_shapes& shapes) {
    auto line = std::make_shared<Geometry::Polyline>();
    Geometry::Point start;
    for (const Evaluator_base::Shape& shape : shapes) {
        for (std::int64_t path = 0; path < shape->get_path_count(); ++path) {
            if (path > 0) {
                shape->get_point_by_val(shape->get_path_start(path), start);
                line->line_to(start);
            }
            line->add_segments_from_path(*shape, path, 0, shape->get_segment_count(path),
                                         line->is_empty());
        }
    }
    return line;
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
    const Record_shapes shapes =
        result.from == result.to
            ? Record_shapes()
            : list_record_shapes(data, result.from.record, result.to.get_value());
    if (shapes.empty())
        return project_(find_record_point(data, result.from.record, result.from.offset != 0));
    if (lines_ != Route_shape_type::straight_line)
        return project_(join_record_shapes(shapes));
    auto line = std::make_shared<Geometry::Polyline>();
    line->start_path(get_end_vertex(*shapes.front(), false));
    line->line_to(get_end_vertex(*shapes.back(), true));
    return project_(line);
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
    const Record_shapes shapes =
        list_record_shapes(data, result.from.record, result.to.get_value());
    if (result.from == result.to || shapes.empty())
        return 0;
    return metric_.calculate_azimuth(shapes.front()->get_points().front(),
                                     shapes.back()->get_points().back());
}

} // namespace Vorl_runtimecore::Dromik
