/*
 * Holds the path of one leg and answers questions about it from caches that fill as they are
 * asked. Editing empties the caches and collects the records together with the ids of their source
 * features. The first question about a field or a shape then turns the collected ids of that
 * source into a single table query, whose results stay in `features_`. Line geometry and travelled
 * points are cut from those cached shapes, while the edges at a junction come from a network view
 * of their own. The const methods share and change these caches, so a reference into one of them
 * can end with a later call.
 */
#include "core/dromik/search/traversal_result.h"

#include "core/dromik/search/route_shape_creator.h"
#include "core/geodatabase/network/transportation_network.h"
#include "core/geodatabase/sql/geometry_codec.h"
#include "core/geodatabase/tables/table.h"
#include "core/geometry/model/point.h"
#include "core/geometry/operators/operator_sub_curve.h"

#include <stdexcept>

namespace Vorl_runtimecore::Dromik {
namespace {

using Geodatabase::Row_value;
using Geodatabase::Value_type;
using Geometry::Point_2D;
using Geometry::Polyline;
using Geometry::Semantics;

[[noreturn]] void throw_missing_feature() {
    throw std::runtime_error("Unable to retrieve the requested source object information");
}

// The fields that directions read of every feature of a source.
std::vector<std::string> get_direction_fields(const Transportation_network_definition& definition,
                                              std::int32_t source) {
    const auto& all = definition.get_directions().source_directions;
    // The cast turns a negative source into a huge number, so this one test covers both ends of
    // the range.
    if (std::size_t(source) >= all.size())
        return {};
    // The set drops names that several street entries share. Its views point into the definition's
    // own strings, and the return copies them.
    std::set<std::string_view> names{all[source].admin_area_field_name};
    for (const auto& street : all[source].street_name_fields) {
        names.insert({street.prefix_direction_field_name, street.prefix_type_field_name,
                      street.street_name_field_name, street.suffix_direction_field_name,
                      street.suffix_type_field_name, street.highway_direction_field_name,
                      street.language_field_name, street.full_name_field_name});
    }
    // A direction field may be left without a name, and an empty name must not get into the query
    // as a column.
    names.erase("");
    return {names.begin(), names.end()};
}

// Leaves the ids ascending and without repeats: 7, 3, 7 becomes 3, 7. The binary search in
// read_features_ depends on that order.
void sort_out(std::vector<std::int64_t>& ids) {
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
}

// Calls `visit` with each feature's object id and a cursor whose first columns are the fields.
template <class Visit>
void for_each_feature(Geodatabase::Table& table, std::vector<std::int64_t> ids,
                      const std::vector<std::string>& field_names, Visit visit) {
    std::string subfields;
    for (const std::string& name : field_names) {
        // SQLite would take an unknown name in quotes for a text.
        const std::string stored = table.describe().get_field(name).get_name();
        // Each name brings its own comma, so the id column can follow directly, and with no fields
        // at all the list is just the id.
        subfields += Sqlite_rs::quote_bare_name(stored) + ',';
    }
    const std::string id_field =
        Sqlite_rs::quote_bare_name(table.describe().get_field_name(Value_type::object_id));
    Geodatabase::Query_filter filter(subfields + id_field, "");
    filter.set_ids(std::move(ids));
    // The id column comes after the fields, so its index is the number of fields: with two fields
    // it is column 2.
    for (auto rows = table.query(filter); rows.next();)
        visit(rows[int(field_names.size())].as<std::int64_t>(), rows);
}

// A Path_cut is a place on a path: a vertex, or a fraction of the way to the next one.
struct Path_cut {
    // Needs the complete, non-empty list of distances from add_distances. With distances 0, 10, 30
    // and position 0.5 the target is 15. The search stops at the last entry, 30, and the cut
    // becomes vertex 1 with fraction (15 - 10) / 20 = 0.25.
    Path_cut(const std::vector<double>& vertex_distances, double position) {
        constexpr double tolerance = 1e-6;
        const double target = position * vertex_distances.back();
        // The last entry is left out of the search, so `end` can be dereferenced even when
        // rounding puts the target past the whole length.
        const auto end =
            std::lower_bound(vertex_distances.begin(), vertex_distances.end() - 1, target);
        // A path may end in repeated points. With distances 0, 10, 10 the search for 10 stops at
        // vertex 1, but position 1 has to mean the last vertex, 2.
        vertex = position == 1 ? std::ssize(vertex_distances) - 1 : end - vertex_distances.begin();
        // A target at most 1e-6 short of a vertex counts as that vertex, which avoids a tiny last
        // segment. Otherwise the entry before `end` is smaller than the target, so the division
        // below is never by zero.
        if (vertex > 0 && *end - target > tolerance) {
            --vertex;
            fraction = (target - end[-1]) / (*end - end[-1]);
        }
    }

    Geometry::Point get_point(const Polyline& path) const {
        Geometry::Point point;
        // The point starts as a copy of the vertex, and what is not overwritten below stays that
        // of the vertex.
        path.get_point_by_val(vertex, point);
        // A fraction above 0 is set only after stepping back from a later vertex, so `vertex + 1`
        // exists here.
        if (fraction > 0) {
            const Geometry::Point_3D from = path.get_xyz(vertex);
            const Geometry::Point_3D to = path.get_xyz(vertex + 1);
            point.set_xy(std::lerp(from.x, to.x, fraction), std::lerp(from.y, to.y, fraction));
            if (path.has_attribute(Semantics::Z))
                point.set_z(std::lerp(from.z, to.z, fraction));
        }
        return point;
    }

    std::int64_t vertex = 0;
    double fraction = 0;
};

// Adds what is missing of the points' distances from the first.
void add_distances(std::span<const Point_2D> points, std::vector<double>& distances) {
    // Goes on from what the vector already holds, so a second call for the same feature adds
    // nothing. The distances are planar: (0,0), (3,4), (3,10) give 0, 5, 11, and heights don't
    // count.
    distances.reserve(points.size());
    for (std::size_t i = distances.size(); i < points.size(); ++i)
        distances.push_back(
            i == 0 ? 0 : distances.back() + Point_2D::distance(points[i - 1], points[i]));
}

// The part of a path of straight segments between two positions. It has at least two vertices.
std::shared_ptr<Polyline> cut_straight_path(const Polyline& path, std::vector<double>& distances,
                                            double low, double high) {
    // The whole edge needs no distances. It is still copied, because callers set measures on the
    // result and the shape in the cache must keep its own.
    if (low == 0 && high == 1)
        return std::make_shared<Polyline>(path);
    add_distances(path.get_points(), distances);
    const Path_cut start(distances, low);
    const Path_cut end(distances, high);

    auto part = std::make_shared<Polyline>();
    part->start_path(start.get_point(path));
    Geometry::Point point;
    // Adds the vertices strictly between the cuts. With an end fraction of 0 the end vertex is
    // left to the last line_to, or it would appear twice. With a larger fraction it lies before
    // the cut and belongs here: a start at vertex 0 and an end at vertex 2 plus 0.25 add vertices
    // 1 and 2.
    for (std::int64_t i = start.vertex + 1; i < end.vertex + (end.fraction > 0); ++i) {
        path.get_point_by_val(i, point);
        part->line_to(point);
    }
    // Added even when both cuts coincide, which is what guarantees the second vertex.
    part->line_to(end.get_point(path));
    return part;
}

// Whether it has a single path, which is open and has no curves.
bool is_plain_line(const Polyline& line) {
    // The count is tested first, so path 0 exists when it is asked whether it is closed.
    return line.get_path_count() == 1 && !line.has_non_linear_segments() && !line.is_closed_path(0);
}

// Gives the vertices measures that grow with the distance along the line.
void spread_measures(Polyline& line, double from_measure, double to_measure) {
    // The line must not be empty, or `last` would be -1. Callers return before this for an empty
    // line.
    const std::int64_t last = line.get_point_count() - 1;
    line.set_attribute(Semantics::M, 0, 0, from_measure);
    line.set_attribute(Semantics::M, last, 0, to_measure);
    const std::int64_t last_path = line.get_path_count() - 1;
    // Two vertices have nothing between them to fill. Otherwise the span runs from the first
    // path's start to the last path's end: measures 0 and 8 over distances 0, 5, 20 give the
    // middle vertex 2.
    if (last > 1)
        line.interpolate_attributes(Semantics::M, 0, 0, last_path,
                                    line.get_path_size(last_path) - 1);
}

} // namespace

// These caches have to be emptied together: stretches and junctions hold offsets into the points
// and the adjacent edges, and both are indexed by record. `adjacency_view_` stays, since it
// depends on the network and not on the path.
void Traversal_result::start_editing(const std::vector<std::string>& attribute_names) {
    records.clear();
    totals.clear();
    attribute_names_ = attribute_names;
    listed_.clear();
    features_.clear();
    stretches_.clear();
    points_.clear();
    heights_.clear();
    junctions_.clear();
    adjacent_edges_.clear();
}

// A null pointer means that the field has not been read; a NULL in the table is stored as an empty
// text and is found. The pointer leads into `fields`, so it can dangle once more fields are read
// for this feature.
const Row_value* Traversal_result::Feature::find_field(const std::string& name) const {
    for (const auto& [its_name, value] : fields) {
        if (its_name == name)
            return &value;
    }
    return nullptr;
}

void Traversal_result::add_record(Traversal_result_record record) {
    const Source_object& object = record.edge_source.source_object;
    if (object.source_index >= 0 && object.object_id >= 0) {
        Listed_ids& listed = listed_[object.source_index];
        // Compares with the last id only, which is enough for successive steps on one feature. Ids
        // 5, 5, 7, 5 are listed as 5, 7, 5, and sort_out removes the other repeat before the
        // query.
        if (listed.fields.empty() || listed.fields.back() != object.object_id) {
            listed.shapes.push_back(object.object_id);
            listed.fields.push_back(object.object_id);
        }
    }
    // This must come last, since `object` refers into the record that is moved away.
    records.push_back(std::move(record));
}

void Traversal_result::add_adjacent_records(std::size_t record, bool with_shapes) const {
    for (const Adjacent_edge& edge : get_adjacent_edges(record)) {
        if (!edge.is_outgoing)
            continue;
        const Source_object object = view_.get_source_object_for_edge(edge.range.eid);
        Listed_ids& listed = listed_[object.source_index];
        listed.fields.push_back(object.object_id);
        // A shape that is already cached is not listed again. Fields need no such test, because
        // get_field_value leaves out the features that already have the field asked for.
        if (with_shapes && !features_[object].shape)
            listed.shapes.push_back(object.object_id);
    }
}

void Traversal_result::stop_editing(std::vector<double> attribute_totals) {
    totals = std::move(attribute_totals);
}

// The index is the place in the names given to start_editing, so with two names the second gives
// 1.
int Traversal_result::get_attribute_index(const std::string& name) const {
    const auto found = std::ranges::find(attribute_names_, name);
    if (found == attribute_names_.end())
        throw std::runtime_error("Invalid cost attribute name.");
    return int(found - attribute_names_.begin());
}

// The shapes that are listed come with every query.
void Traversal_result::read_features_(std::int32_t source, std::vector<std::int64_t> ids,
                                      std::vector<std::string> field_names) const {
    const Transportation_network& network = *view_.get_network();
    // Held while the table is looked up and queried.
    auto lock = network.lock_tables();
    const auto table = network.get_table_for_source(source);
    const auto reference = create_network_spatial_reference(view_.get_definition());
    // Counted before the geometry column is appended, so it is also that column's index.
    const int field_count = int(field_names.size());
    // Taking the list away leaves it empty, so later queries don't fetch these shapes again.
    std::vector<std::int64_t> shapes = std::exchange(listed_[source].shapes, {});
    if (!shapes.empty())
        field_names.push_back(table->describe().get_field_name(Value_type::geometry));
    sort_out(shapes);
    // One query serves both wishes: ids 4, 9 and shapes 9, 2 ask for 2, 4, 9. A feature listed
    // only for its shape gets the fields as well.
    ids.insert(ids.end(), shapes.begin(), shapes.end());
    sort_out(ids);

    // SQLite and the reading of shapes both take much code. In turns, row by row, they would put
    // each other out of the processor's caches.
    std::vector<std::byte> bytes;
    // The pointers stay good while more features are inserted, because an unordered_map doesn't
    // move its elements. Ends are kept as offsets, because `bytes` may move as it grows.
    std::vector<std::pair<Feature*, std::size_t>> found; // and where their shapes' bytes end
    std::optional<Geodatabase::Shape_reader> reader;
    const Row_value no_text("");
    for_each_feature(
        *table, std::move(ids), field_names, [&](std::int64_t id, const Geodatabase::Cursor& row) {
            Feature& feature = features_[{source, id}];
            feature.fields.reserve(feature.fields.size() + field_count);
            for (int i = 0; i < field_count; ++i) {
                // Fields that are known are left as they are, so a name appears once per feature.
                if (!feature.find_field(field_names[i]))
                    feature.fields.emplace_back(field_names[i], Row_value(row[i], no_text));
            }
            // The geometry column comes with every row of the query, but bytes are kept only for
            // features whose shape is wanted.
            if (std::ranges::binary_search(shapes, id)) {
                const auto shape = row[field_count].get_value().blob();
                bytes.insert(bytes.end(), shape.begin(), shape.end());
                found.emplace_back(&feature, bytes.size());
                if (!reader)
                    reader = row.get_shape_reader();
            }
        });
    // From here on the work is on the copied bytes, so the tables need not stay locked while
    // shapes are decoded.
    lock.unlock();
    std::size_t start = 0;
    // Each shape starts where the one before ended: ends 40 and 100 mean bytes 0 to 40 and 40 to
    // 100.
    for (const auto& [feature, end] : found) {
        const auto shape = reader->read(std::span(bytes).subspan(start, end - start));
        // Anything but a polyline becomes a null pointer here, which get_feature_with_shape_
        // reports as missing.
        feature->shape = std::dynamic_pointer_cast<Polyline>(continue_past_edge(shape, reference));
        start = end;
    }
}

const Row_value& Traversal_result::get_field_value(const Source_object& object,
                                                   const std::string& field_name) const {
    // Creates an empty entry if there is none. The reference survives the insertions that
    // read_features_ makes, so it can be searched again afterwards.
    const Feature& feature = features_[object];
    if (const Row_value* known = feature.find_field(field_name))
        return *known;
    // What is asked of one feature along the path is soon asked of the others.
    std::vector<std::string> names =
        get_direction_fields(view_.get_definition(), object.source_index);
    // A field that directions don't use is read alone.
    if (std::ranges::find(names, field_name) == names.end())
        names = {field_name};
    // The feature asked about goes in even if it was never listed. If it is also in the list,
    // read_features_ removes the repeat.
    std::vector<std::int64_t> ids{object.object_id};
    std::vector<std::int64_t>& listed = listed_[object.source_index].fields;
    sort_out(listed);
    ids.reserve(listed.size() + 1);
    for (const std::int64_t id : listed) {
        // The ids stay listed after a read, unlike those for shapes, since another field may be
        // wanted later. This test keeps out those that already have this one.
        if (!features_[{object.source_index, id}].find_field(field_name))
            ids.push_back(id);
    }
    read_features_(object.source_index, std::move(ids), std::move(names));
    // Still absent means that the query returned no row for this id.
    const Row_value* value = feature.find_field(field_name);
    if (!value)
        throw_missing_feature();
    return *value;
}

Traversal_result::Feature&
Traversal_result::get_feature_with_shape_(const Source_object& object) const {
    Feature& feature = features_[object];
    if (feature.shape)
        return feature;
    listed_[object.source_index].shapes.push_back(object.object_id);
    // Without ids or names of its own, the query covers just the listed shapes of this source,
    // including the one added above.
    read_features_(object.source_index, {}, {});
    if (!feature.shape)
        throw_missing_feature();
    return feature;
}

std::span<const Traversal_result::Adjacent_edge>
Traversal_result::get_adjacent_edges(std::size_t record) const {
    // Sized on first use, when the records are complete. A wrong record index then makes `at`
    // throw std::out_of_range.
    if (junctions_.size() != records.size())
        junctions_.resize(records.size());
    auto& known = junctions_.at(record);
    // An entry without a value has not been asked for yet. A pair with equal ends is a known
    // answer too: no edges, as for a step without a junction.
    if (!known) {
        const std::size_t first = adjacent_edges_.size();
        if (const std::int64_t junction = records[record].junction_eid; junction != -1) {
            // Edges that leave are judged from the edge by which the path arrives, and those that
            // arrive from the edge on which it goes on. The last record has no such edge and
            // passes -1.
            add_adjacent_edges_(junction, records[record].edge_eid, true);
            add_adjacent_edges_(
                junction, record + 1 < records.size() ? records[record + 1].edge_eid : -1, false);
        }
        known.emplace(first, adjacent_edges_.size());
    }
    // Offsets are stored because `adjacent_edges_` may move as it grows: three edges of one
    // junction take 0 to 3, two of the next 3 to 5. For the same reason the returned span holds
    // only until another junction is read.
    const auto [first, end] = *known;
    return std::span(adjacent_edges_).subspan(first, end - first);
}

std::size_t Traversal_result::get_adjacent_edge_count(std::size_t record) const {
    return get_adjacent_edges(record).size();
}

// `edge` is the one by which the path comes, or on which it goes on.
void Traversal_result::add_adjacent_edges_(std::int64_t junction, std::int64_t edge,
                                           bool outgoing) const {
    // Made from the network alone, not from `view_`, and then used for every later junction.
    if (!adjacency_view_)
        adjacency_view_.emplace(view_.get_network());
    // An edge that is not exterior for turns is passed to the query as no edge.
    if (edge != -1 && adjacency_view_->get_turn_participation_type(edge) !=
                          Transportation_network_view::Turn_participation_type::exterior)
        edge = -1;
    adjacency_view_->query_traversable_adjacencies(junction, edge, edge, outgoing,
                                                   Transportation_network_view::no_hierarchy_limit,
                                                   adjacencies_);
    for (const Adjacency& adjacency : adjacencies_)
        adjacent_edges_.push_back({adjacency.edge_range, adjacency.turn_eid, outgoing});
}

// The reference has the same short life as the span from get_adjacent_edges, so copy what is
// needed before asking about another record.
const Traversal_result::Adjacent_edge&
Traversal_result::get_adjacent_edge_(std::size_t record, std::size_t adjacency) const {
    const std::span<const Adjacent_edge> edges = get_adjacent_edges(record);
    if (adjacency >= edges.size())
        throw std::out_of_range("Traversal_result::get_adjacent_edge_");
    return edges[adjacency];
}

Edge_range Traversal_result::get_adjacent_edge_element_info(std::size_t record,
                                                            std::size_t adjacency) const {
    return get_adjacent_edge_(record, adjacency).range;
}

Source_object_range
Traversal_result::get_adjacent_edge_source_range_info(std::size_t record,
                                                      std::size_t adjacency) const {
    return view_.get_source_object_for_edge(get_adjacent_edge_(record, adjacency).range);
}

Source_object Traversal_result::get_adjacent_edge_source_info(std::size_t record,
                                                              std::size_t adjacency) const {
    return view_.get_source_object_for_edge(get_adjacent_edge_(record, adjacency).range.eid);
}

// If the edge was not announced by add_adjacent_records, its feature is still read, though it may
// then cost a query of its own.
const Row_value&
Traversal_result::get_adjacent_edge_field_value(std::size_t record, std::size_t adjacency,
                                                const std::string& field_name) const {
    return get_field_value(get_adjacent_edge_source_info(record, adjacency), field_name);
}

bool Traversal_result::get_is_adjacent_edge_element_outgoing(std::size_t record,
                                                             std::size_t adjacency) const {
    return get_adjacent_edge_(record, adjacency).is_outgoing;
}

bool Traversal_result::get_is_adjacent_edge_element_restricted(std::size_t record,
                                                               std::size_t adjacency,
                                                               std::int32_t attribute) const {
    // The type is checked on each value read, so a wrong attribute throws before its value is
    // used.
    const auto holds = [&](Element_type type, std::int64_t eid) {
        const Attribute_value value = view_.get_attribute_value(type, eid, attribute);
        if (value.get_type() != Attribute_value_type::boolean)
            throw std::runtime_error("Invalid restriction attribute index.");
        return value.as_bool();
    };
    const Adjacent_edge& found = get_adjacent_edge_(record, adjacency);
    // The turn is looked up only when the edge itself is free and a turn leads into it.
    return holds(Element_type::edge, found.range.eid) ||
           (found.turn_eid != -1 && holds(Element_type::turn, found.turn_eid));
}

void Traversal_result::get_partial_edge_geometry(std::size_t record,
                                                 std::shared_ptr<Polyline>& line,
                                                 bool with_measures, double from_measure,
                                                 double to_measure) const {
    // `line` is assigned after the work is done, so it keeps its old value if something throws.
    line = get_partial_edge_geometry_(records.at(record).edge_source, with_measures, from_measure,
                                      to_measure);
}

void Traversal_result::get_partial_edge_geometry(std::size_t record, std::size_t adjacency,
                                                 std::shared_ptr<Polyline>& line,
                                                 bool with_measures, double from_measure,
                                                 double to_measure) const {
    line = get_partial_edge_geometry_(get_adjacent_edge_source_range_info(record, adjacency),
                                      with_measures, from_measure, to_measure);
}

std::shared_ptr<Polyline>
Traversal_result::get_partial_edge_geometry_(const Source_object_range& range, bool with_measures,
                                             double from_measure, double to_measure) const {
    Feature& feature = get_feature_with_shape_(range.source_object);
    const Polyline& shape = *feature.shape;
    if (shape.get_point_count() < 2)
        throw_missing_feature();
    // Cutting needs the lower position first. A range from 0.8 to 0.2 is cut as 0.2 to 0.8 and
    // turned round further down.
    const auto [low, high] = std::minmax(range.from_position, range.to_position);
    const bool is_plain = is_plain_line(shape);

    std::shared_ptr<Polyline> line;
    if (is_plain) {
        line = cut_straight_path(shape, feature.vertex_distances, low, high);
    } else {
        // Each path is taken as open, so that a ring ends where it starts.
        const auto part =
            Geometry::Operator_sub_curve::local()->get_sub_curve(feature.shape, low, high, true);
        line = std::make_shared<Polyline>();
        // Copies the cut segment by segment, curves included. The first segment of each path
        // starts a new path, so separate parts are not joined.
        for (auto segments = part->query_segment_iterator(); segments.next_path();) {
            for (bool first = true; segments.has_next_segment(); first = false)
                line->add_segment(segments.next_segment(), first);
        }
    }
    if (line->is_empty())
        return line;
    // The paths go in last to first and each one backwards. Parts A, B become B reversed, A
    // reversed; turning each in place would leave their order wrong.
    if (range.from_position > range.to_position) {
        auto reversed = std::make_shared<Polyline>();
        for (std::int64_t path = line->get_path_count() - 1; path >= 0; --path)
            reversed->add_path(*line, path, false);
        line = std::move(reversed);
    }
    // Measures follow the direction of travel, so they are set after the reversal. A line that is
    // not plain gets all of them, whatever `with_measures` says.
    if (with_measures || !is_plain)
        spread_measures(*line, from_measure, to_measure);
    else
        line->set_attribute(Semantics::M, 0, 0, from_measure);
    return line;
}

const Traversal_result::Stretch& Traversal_result::get_stretch_(std::size_t record) const {
    // All records are read at once, so `points_` doesn't grow afterwards and the spans given out
    // stay good.
    if (stretches_.empty()) {
        std::vector<Stretch> stretches;
        stretches.reserve(records.size());
        for (const Traversal_result_record& each : records)
            stretches.push_back(read_stretch_(each));
        // Stored only when all have been read. If one throws, `stretches_` stays empty and the
        // next call starts again.
        stretches_ = std::move(stretches);
    }
    return stretches_.at(record);
}

Traversal_result::Stretch
Traversal_result::read_stretch_(const Traversal_result_record& record) const {
    Stretch stretch{points_.size(), 0, true, false};
    // A step without an edge keeps a count of 0, and its place in the list keeps the indexes equal
    // to those of the records.
    if (record.edge_eid < 0)
        return stretch;
    const Source_object_range& range = record.edge_source;
    Feature& feature = get_feature_with_shape_(range.source_object);
    const Polyline& shape = *feature.shape;
    if (shape.get_point_count() < 2)
        throw_missing_feature();

    stretch.is_straight = is_plain_line(shape);
    stretch.has_heights = stretch.is_straight && shape.has_attribute(Semantics::Z);
    const std::span<const Point_2D> points = shape.get_points();
    // Points and heights are added in step, with 0 where there is no height, so one offset serves
    // both vectors.
    const auto add = [&](std::size_t first, std::size_t end) {
        points_.insert(points_.end(), points.begin() + first, points.begin() + end);
        for (std::size_t i = first; i < end; ++i)
            heights_.push_back(stretch.has_heights ? shape.get_xyz(i).z : 0);
    };
    const auto add_cut = [&](const Path_cut& cut) {
        const Geometry::Point point = cut.get_point(shape);
        points_.push_back(point.get_xy());
        heights_.push_back(stretch.has_heights ? point.get_z() : 0);
    };
    const auto [low, high] = std::minmax(range.from_position, range.to_position);
    if (!stretch.is_straight) {
        // This line already runs in the direction of travel, so the reversal below leaves it out.
        // Its heights are filled with zeros.
        const auto line = get_partial_edge_geometry_(range, false, 0, 0);
        points_.insert(points_.end(), line->get_points().begin(), line->get_points().end());
        heights_.resize(points_.size());
    } else if (low == 0 && high == 1) {
        add(0, points.size());
    } else {
        add_distances(points, feature.vertex_distances);
        const Path_cut start(feature.vertex_distances, low);
        const Path_cut end(feature.vertex_distances, high);
        add_cut(start);
        // The same rule for inner vertices as in cut_straight_path, without building a polyline.
        // With distances 0, 10, 30 and positions 0.1 and 0.5 the cuts are at 3 and 15, and vertex
        // 1 is added between them.
        if (const std::size_t next = start.vertex + 1, last = end.vertex + (end.fraction > 0);
            next < last)
            add(next, last);
        add_cut(end);
    }
    // This stretch is the last in both vectors, so reversing from its first point to their ends
    // touches no other.
    if (stretch.is_straight && range.from_position > range.to_position) {
        std::reverse(points_.begin() + stretch.first, points_.end());
        std::reverse(heights_.begin() + stretch.first, heights_.end());
    }
    stretch.count = points_.size() - stretch.first;
    return stretch;
}

std::span<const Point_2D> Traversal_result::get_travelled_points(std::size_t record) const {
    const Stretch& stretch = get_stretch_(record);
    return std::span(points_).subspan(stretch.first, stretch.count);
}

void Traversal_result::extend_line(Measured_line& line, std::size_t record, double from_measure,
                                   double to_measure) const {
    const Stretch& stretch = get_stretch_(record);
    // The stored vertices don't carry the curves, so such an edge is built again from its shape,
    // with measures.
    if (!stretch.is_straight) {
        line.add(*get_partial_edge_geometry_(records[record].edge_source, true, from_measure,
                                             to_measure));
    } else if (stretch.count > 0) {
        // An empty span of heights stands for a stretch without them, so the filler zeros are not
        // passed on as heights.
        line.add(
            std::span(points_).subspan(stretch.first, stretch.count),
            std::span(heights_).subspan(stretch.first, stretch.has_heights ? stretch.count : 0),
            from_measure, to_measure);
    }
}

} // namespace Vorl_runtimecore::Dromik
