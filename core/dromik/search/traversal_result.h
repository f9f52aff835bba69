#pragma once

#include "core/dromik/model/network_types.h"
#include "core/dromik/search/measured_line.h"
#include "core/geodatabase/base/row_value.h"

#include <boost/container/small_vector.hpp>
#include <map>
#include <optional>
#include <unordered_map>

namespace Vorl_runtimecore::Dromik {

// A Traversal_result_record is one step of a path: a turn, then an edge or a part of one, then a
// junction. Any of them may be missing; its id and its source are -1 then, and its values 0.
struct Traversal_result_record {
    // What all of it costs, by the index of the accumulated attribute.
    double get_cost(int attribute) const {
        return turn_values[attribute] + edge_values[attribute] + junction_values[attribute];
    }

    std::int64_t junction_eid = -1;
    std::int64_t turn_eid = -1;
    std::int64_t edge_eid = -1;
    double edge_from_position = 0;
    double edge_to_position = 1;

    Source_object junction_source;
    Source_object turn_source;
    Source_object_range edge_source;

    // By the index of the accumulated attribute. Mostly there are two: a time and a distance.
    using Values = boost::container::small_vector<double, 2>;
    Values junction_values;
    Values turn_values;
    Values edge_values;

    // The names of the restrictions that hold there and that the solve would rather avoid.
    std::vector<std::string> junction_restrictions;
    std::vector<std::string> turn_restrictions;
    std::vector<std::string> edge_restrictions;
};

// A Traversal_result is the path of one leg, with its features' fields and shapes and the edges
// that meet it. It reads those when they are first asked for, with one query for each source, so
// even its const members serve only one thread.
class Traversal_result {
public:
    struct Adjacent_edge {
        Edge_range range;
        std::int64_t turn_eid; // -1 for none
        bool is_outgoing;
    };

    // The view must outlive it.
    explicit Traversal_result(const Transportation_network_view& view) : view_(view) {}

    const Transportation_network_view& get_view() const { return view_; }

    // A search replaces the path with these three, in this order.
    void start_editing(const std::vector<std::string>& attribute_names);
    void add_record(Traversal_result_record record);
    void stop_editing(std::vector<double> attribute_totals);

    // Throws std::runtime_error for an attribute that was not accumulated.
    int get_attribute_index(const std::string& name) const;

    // NULL reads as an empty text. The value stays until another field is asked for. Throws
    // std::runtime_error when there is no such feature.
    const Geodatabase::Row_value& get_field_value(const Source_object& object,
                                                  const std::string& field_name) const;

    // Announces that the fields, and perhaps the shapes, of the features that leave a record's
    // junction will be asked for. All that are announced are read with the first of them.
    void add_adjacent_records(std::size_t record, bool with_shapes) const;

    // The edges at a record's junction, whatever the solve's restrictions and barriers: those that
    // leave it, and then those that arrive. A wrong index throws std::out_of_range.
    std::span<const Adjacent_edge> get_adjacent_edges(std::size_t record) const;
    std::size_t get_adjacent_edge_count(std::size_t record) const;
    Edge_range get_adjacent_edge_element_info(std::size_t record, std::size_t adjacency) const;
    Source_object_range get_adjacent_edge_source_range_info(std::size_t record,
                                                            std::size_t adjacency) const;
    Source_object get_adjacent_edge_source_info(std::size_t record, std::size_t adjacency) const;
    const Geodatabase::Row_value&
    get_adjacent_edge_field_value(std::size_t record, std::size_t adjacency,
                                  const std::string& field_name) const;
    bool get_is_adjacent_edge_element_outgoing(std::size_t record, std::size_t adjacency) const;

    // Whether the restriction holds on the edge or on the turn into it. Throws std::runtime_error
    // for an attribute that is not boolean.
    bool get_is_adjacent_edge_element_restricted(std::size_t record, std::size_t adjacency,
                                                 std::int32_t attribute) const;

    // Gives `line` a new polyline: what is travelled of a record's edge, or of an adjacent one, in
    // the direction of travel and the network's spatial reference. Without `with_measures` only its
    // first vertex is sure to have a measure.
    void get_partial_edge_geometry(std::size_t record, std::shared_ptr<Geometry::Polyline>& line,
                                   bool with_measures, double from_measure,
                                   double to_measure) const;
    void get_partial_edge_geometry(std::size_t record, std::size_t adjacency,
                                   std::shared_ptr<Geometry::Polyline>& line, bool with_measures,
                                   double from_measure, double to_measure) const;

    // The vertices of the same part of a record's edge; none without an edge. They stay until the
    // path is replaced.
    std::span<const Geometry::Point_2D> get_travelled_points(std::size_t record) const;

    // Goes on with a line along a record's edge, if it has one.
    void extend_line(Measured_line& line, std::size_t record, double from_measure,
                     double to_measure) const;

    std::vector<Traversal_result_record> records;
    std::vector<double> totals; // by the index of the accumulated attribute

private:
    struct Feature {
        std::shared_ptr<Geometry::Polyline> shape;
        std::vector<double> vertex_distances; // from the first vertex; filled on first use
        std::vector<std::pair<std::string, Geodatabase::Row_value>> fields; // by name

        const Geodatabase::Row_value* find_field(const std::string& name) const;
    };

    struct Object_hash {
        std::size_t operator()(const Source_object& object) const {
            return std::hash<std::int64_t>()(object.object_id * 16 + object.source_index);
        }
    };

    // The features of one source that are read together.
    struct Listed_ids {
        std::vector<std::int64_t> shapes; // emptied when they are read
        std::vector<std::int64_t> fields;
    };

    // What is travelled of one edge: a piece of `points_`.
    struct Stretch {
        std::size_t first;
        std::size_t count;
        bool is_straight; // from point to point
        bool has_heights;
    };

    void add_adjacent_edges_(std::int64_t junction, std::int64_t edge, bool outgoing) const;
    const Stretch& get_stretch_(std::size_t record) const;
    Stretch read_stretch_(const Traversal_result_record& record) const;
    const Adjacent_edge& get_adjacent_edge_(std::size_t record, std::size_t adjacency) const;
    Feature& get_feature_with_shape_(const Source_object& object) const;
    void read_features_(std::int32_t source, std::vector<std::int64_t> ids,
                        std::vector<std::string> field_names) const;
    std::shared_ptr<Geometry::Polyline> get_partial_edge_geometry_(const Source_object_range& range,
                                                                   bool with_measures,
                                                                   double from_measure,
                                                                   double to_measure) const;

    const Transportation_network_view& view_;
    std::vector<std::string> attribute_names_;
    mutable std::map<std::int32_t, Listed_ids> listed_;
    mutable std::unordered_map<Source_object, Feature, Object_hash> features_;

    mutable std::vector<Stretch> stretches_; // by record; empty until asked for
    mutable std::vector<Geometry::Point_2D> points_;
    mutable std::vector<double> heights_; // as many

    mutable std::optional<Transportation_network_view> adjacency_view_;
    mutable std::vector<Adjacent_edge> adjacent_edges_; // those of one junction lie together

    // By record, the first and the last of its junction's.
    mutable std::vector<std::optional<std::pair<std::size_t, std::size_t>>> junctions_;
    mutable std::vector<Adjacency> adjacencies_; // of the last query
};

} // namespace Vorl_runtimecore::Dromik
