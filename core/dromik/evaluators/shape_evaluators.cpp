#include "core/dromik/evaluators/shape_evaluators.h"

namespace Vorl_runtimecore::Dromik {

void Shape_evaluator::reset_() {
    const Route_settings& settings = get_leg_().route_settings;
    with_measures_ = settings.output_lines == Route_shape_type::true_shape_with_measures;
    shapes_.assign(get_record_count_(), nullptr);
    adjacent_shapes_.clear();
    measures_.assign(get_record_count_(), {0, 0});
    if (!with_measures_)
        return;
    const int impedance = get_path_().get_attribute_index(settings.impedance_attribute);
    double so_far = 0;
    for (int i = 0; i < get_record_count_(); ++i) {
        const Traversal_result_record& record = get_record_(i);
        const double start = so_far + record.turn_values[impedance];
        measures_[i] = {start, start + record.edge_values[impedance]};
        so_far += record.get_cost(impedance);
    }
}

void Shape_evaluator::get_edge_info(int record, Shape& shape) const {
    Shape& known = shapes_.at(record);
    if (!known && get_record_(record).edge_eid < 0) {
        known = std::make_shared<Geometry::Polyline>();
    } else if (!known) {
        const auto [from, to] = measures_[record];
        get_path_().get_partial_edge_geometry(record, known, with_measures_, from, to);
    }
    shape = known;
}

void Shape_evaluator::get_edge_info(int record, Points& points) const {
    points = get_path_().get_travelled_points(record);
}

void Shape_evaluator::get_edge_info(int record, Measured_line& line) const {
    const auto [from, to] = measures_.at(record);
    get_path_().extend_line(line, record, from, to);
}

void Shape_evaluator::get_adjacent_info(int record, int adjacent, Shape& shape) const {
    Shape& known = adjacent_shapes_[{record, adjacent}];
    if (!known)
        get_path_().get_partial_edge_geometry(record, adjacent, known, false, 0, 0);
    shape = known;
}

void Delta_Z_evaluator::get_edge_info(int record, double& height) const {
    const Shape line = shape_.at_edge<Shape>(record);
    height = line->is_empty() || !line->has_attribute(Geometry::Semantics::Z)
                 ? 0
                 : line->get_xyz(line->get_point_count() - 1).z - line->get_xyz(0).z;
}

} // namespace Vorl_runtimecore::Dromik
