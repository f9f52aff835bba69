/*
 * Stores a described network in a database, as tables and a network definition, and beside it as
 * index files. The layout and the index contents are worked out in memory first, so a description
 * that the layout rejects leaves nothing behind. Within one transaction the tables are then
 * filled, the index files written and the network created from the definition that the table
 * writer gathered. Tables and index agree because both are derived from the same layout, so rows
 * must go in by the order of the description's lists.
 */
#include "sample_data/network/network_writer.h"

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/network/transportation_network.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"

#include <filesystem>
#include <fstream>

namespace Sample_data::Network {
namespace {

namespace Geometry = Vorl_runtimecore::Geometry;
using Geodatabase::Field_definition;
using Geodatabase::Row_values;
using Geodatabase::Table;
using Geodatabase::Value_type;

std::shared_ptr<Geometry::Polyline> make_line(const std::vector<Point_2D>& vertices) {
    auto line = std::make_shared<Geometry::Polyline>();
    line->add_path(vertices);
    return line;
}

// A Table_writer fills the tables of a network, and names them in its definition.
class Table_writer {
public:
    Table_writer(const Layout& layout, Geodatabase::Database& database)
        : layout_(layout), network_(layout.description), database_(database) {}

    // The order matters. The spatial reference must be set before any shape field is made, the
    // sources must be added as streets, junctions, turns to match the index, and the signposts
    // need the street tables.
    Definition write() {
        definition_.set_name(network_.name);
        definition_.set_spatial_reference_code(Definition::Code(network_.spatial_reference));
        definition_.set_directions(network_.directions);
        for (const Attribute& attribute : network_.attributes)
            definition_.add_attribute(attribute.definition);
        for (const Definition::Assignment& assignment : network_.assignments)
            definition_.add_assignment(assignment);

        write_streets_();
        write_junctions_();
        write_turns_();
        if (!network_.time_zones.empty())
            write_time_zones_();
        if (!network_.traffic.profiles.empty())
            write_profiles_();
        if (!network_.signposts.empty())
            write_signposts_();
        return definition_;
    }

private:
    // Adds the object id column in front of the given fields and a spatial index for a field
    // called Shape. The names in `indexed` must be among the fields; SignpostID in
    // Roads_SignpostStreets gets the index Roads_SignpostStreets_SignpostID.
    std::shared_ptr<Table> create_(const std::string& name,
                                   const std::vector<Field_definition>& fields,
                                   const std::vector<std::string>& indexed = {}) {
        using Index_type = Geodatabase::Index_definition::Index_type;
        Geodatabase::Table_definition table;
        table.set_name(name);
        table.add_field({"OBJECTID", Value_type::object_id});
        for (const Field_definition& field : fields) {
            table.add_field(field);
            if (field.get_name() == "Shape")
                table.add_index({"", Index_type::spatial, "Shape"});
        }
        for (const std::string& field : indexed)
            table.add_index({name + "_" + field, Index_type::ordinary, field});
        return database_.create(table);
    }

    // Reads the code back from the definition, so it is right only after `write` has set it.
    Field_definition shape_(Field_definition::Geometry_type type) const {
        return {"Shape", type, definition_.get_spatial_reference_code()};
    }
    Field_definition line_shape_() const { return shape_(Geometry::Geometry::GEOMETRY_POLYLINE); }

    // Joins the lines of several edges into one path in the direction of travel. Each way must
    // begin where the one before it ends.
    std::shared_ptr<Geometry::Polyline> trace_(const std::vector<Directed_edge>& ways) const {
        std::vector<Point_2D> vertices;
        for (const Directed_edge way : ways) {
            const Span& span = layout_.spans.at(way.edge);
            const Chain& chain = layout_.chains[span.street];
            const int first = chain.junction_vertices[span.first];
            const int last = chain.junction_vertices[span.last];
            // Later ways skip their first vertex, which the way before has already added: ways of
            // 3 and 2 vertices give 4. Against the digitized direction the vertices are read from
            // `last` down to `first`.
            for (int step = vertices.empty() ? 0 : 1; step <= last - first; ++step)
                vertices.push_back(chain.vertices[way.along ? first + step : last - step]);
        }
        return make_line(vertices);
    }

    // A bend lies as high as the junction before it.
    std::shared_ptr<Geometry::Polyline> make_street_line_(const Chain& chain) const {
        const auto line = make_line(chain.vertices);
        // Each junction sets its height on all vertices from its own to the end of the line, and
        // the next junction overwrites its part. With junctions at vertices 0 and 2 of heights 5
        // and 9, three vertices go from 5, 5, 5 to 5, 5, 9. Without heights the loop does not run.
        for (std::size_t k = 0; network_.has_heights && k < chain.junctions.size(); ++k)
            for (int i = chain.junction_vertices[k]; i < std::ssize(chain.vertices); ++i)
                line->set_attribute(Geometry::Semantics::Z, i, 0,
                                    network_.junctions[chain.junctions[k]].height);
        return line;
    }

    // One table is made for each street source, all with the same fields, and each is registered
    // as an edge source in list order.
    void write_streets_() {
        std::vector<Field_definition> fields = network_.street_fields;
        fields.emplace_back(line_shape_()).set_has_z(network_.has_heights);
        for (const std::string& name : network_.street_sources) {
            street_tables_.push_back(create_(name, fields));
            definition_.add_source({name, Geodatabase::Element_type::edge});
        }
        // Rows go in by list order because the layout counted the object ids that way. The source
        // needs no check here, as the layout's constructor has already rejected one out of range.
        for (std::size_t i = 0; i < network_.streets.size(); ++i) {
            Row_values row = network_.streets[i].fields;
            row["Shape"] = make_street_line_(layout_.chains[i]);
            street_tables_[network_.streets[i].source]->insert(row);
        }
    }

    // Junctions without a feature get no row and use up no number: if the second of three has
    // none, the third is the second row. The source is registered even when the table stays empty.
    void write_junctions_() {
        const std::string name = network_.name + "_Junctions";
        std::vector<Field_definition> fields = network_.junction_fields;
        fields.push_back(shape_(Geometry::Geometry::GEOMETRY_POINT));
        const auto table = create_(name, fields);
        for (const Junction& junction : network_.junctions) {
            if (!junction.has_feature)
                continue;
            Row_values row = junction.fields;
            row["Shape"] = std::make_shared<Geometry::Point>(junction.place);
            table->insert(row);
        }
        definition_.add_source(
            {name, Geodatabase::Element_type::junction, network_.junctions_are_locatable});
    }

    void write_turns_() {
        const std::string name = network_.name + "_Turns";
        const auto table = create_(name, {line_shape_()});
        // A turn that shares its feature adds no row, so the line is that of the first turn in the
        // group. Flags of false, true, false give two rows. The first turn gets a row whatever its
        // flag, as there is none before it; comparing addresses works because the loop takes
        // references.
        for (const Turn& turn : network_.turns)
            if (!turn.shares_feature || &turn == network_.turns.data())
                table->insert({{"Shape", trace_(turn.edges)}});
        definition_.add_source({name, Geodatabase::Element_type::turn});
    }

    // The rows keep the order of the list, since the attribute's values are places in it, counted
    // from 1.
    void write_time_zones_() {
        const std::string name = network_.name + "_TimeZones";
        const auto table = create_(name, {{"MSTIMEZONE", Value_type::string, 64}});
        for (const std::string& zone : network_.time_zones)
            table->insert({{"MSTIMEZONE", zone}});
        definition_.set_time_zone_table_name(name);
        definition_.set_time_zone_attribute_name(network_.time_zone_attribute);
    }

    // Writes one row for each profile and one column for each time slice, Slice0 onwards. Edges
    // refer to profiles by their place in the list, so the row order must not change.
    void write_profiles_() {
        const Traffic& traffic = network_.traffic;
        const std::string name = network_.name + "_Profiles";
        std::vector<Field_definition> slices;
        for (std::size_t i = 0; i < traffic.profiles[0].size(); ++i)
            slices.emplace_back("Slice" + std::to_string(i), Value_type::float64);
        const auto table = create_(name, slices);
        for (const std::vector<double>& factors : traffic.profiles) {
            Row_values row;
            // The first profile decides the number of columns. A shorter one later makes `at`
            // throw, which ends the write before the commit.
            for (std::size_t i = 0; i < slices.size(); ++i)
                row[slices[i].get_name()] = factors.at(i);
            table->insert(row);
        }
        definition_.set_traffic_data({name, traffic.slice_minutes, traffic.first_minute,
                                      slices.at(0).get_name(), slices.back().get_name(),
                                      traffic.are_speed_factors ? "" : "FreeflowTime"});
    }

    // Copies the description's directions, adds the two table names and replaces what `write` had
    // set, so the definition ends up with both the caller's settings and the names.
    void write_signposts_() {
        Definition::Directions directions = network_.directions;
        directions.signpost_feature_class_name = network_.name + "_Signposts";
        directions.signpost_streets_table_name = network_.name + "_SignpostStreets";
        definition_.set_directions(directions);

        std::vector<Field_definition> fields{line_shape_(), {"ExitName", Value_type::string, 255}};
        // The columns are numbered from 0 to 9, three for each number, which makes 30 beside the
        // shape and the exit name.
        for (std::size_t i = 0; i < Signpost::most_texts; ++i) {
            const std::string n = std::to_string(i);
            for (const std::string& field : {"Branch" + n, "Branch" + n + "Dir", "Toward" + n})
                fields.emplace_back(field, Value_type::string, 255);
        }
        const auto signs = create_(directions.signpost_feature_class_name, fields);
        const auto streets = create_(directions.signpost_streets_table_name,
                                     {{"SignpostID", Value_type::int32},
                                      {"Sequence", Value_type::int32},
                                      {"EdgeFCID", Value_type::int32},
                                      {"EdgeFID", Value_type::int32},
                                      {"EdgeFrmPos", Value_type::float64},
                                      {"EdgeToPos", Value_type::float64}},
                                     {"SignpostID", "EdgeFID"});
        // The sign's row must be inserted first, because the id that `insert` returns is what ties
        // its street rows to it.
        for (const Signpost& sign : network_.signposts)
            tie_to_streets_(*streets, std::int32_t(signs->insert(to_row_(sign))), sign.edges);
    }

    // The texts fill the columns from number 0 on, and columns without a text are left out of the
    // row. Neither list may be longer than `most_texts`, as there is no column Branch10 or
    // Toward10.
    Row_values to_row_(const Signpost& sign) const {
        Row_values row{{"Shape", trace_(sign.edges)}, {"ExitName", sign.exit_name}};
        for (std::size_t i = 0; i < sign.branches.size(); ++i)
            row["Branch" + std::to_string(i)] = sign.branches[i];
        for (std::size_t i = 0; i < sign.destinations.size(); ++i)
            row["Toward" + std::to_string(i)] = sign.destinations[i];
        return row;
    }

    // Writes a row for each edge the sign covers, numbered from 1 in the order of travel. An edge
    // is named by its street's table and object id, plus the part of the street it takes up.
    void tie_to_streets_(Table& table, std::int32_t sign, const std::vector<Directed_edge>& ways) {
        std::int32_t sequence = 0;
        for (const Directed_edge way : ways) {
            const int street = layout_.spans[way.edge].street;
            Table& source = *street_tables_[network_.streets[street].source];
            // Travel against the digitized direction gives a `from` greater than `to`, which is
            // how the row records the direction.
            const auto [from, to] = layout_.get_positions(way);
            table.insert({{"SignpostID", sign},
                          {"Sequence", ++sequence},
                          {"EdgeFCID", std::int32_t(source.describe().get_dataset_id())},
                          {"EdgeFID", layout_.chains[street].object_id},
                          {"EdgeFrmPos", from},
                          {"EdgeToPos", to}});
        }
    }

    const Layout& layout_;
    const Description& network_;
    Geodatabase::Database& database_;
    Definition definition_;
    // By source, in the order of `street_sources`. Filled by `write_streets_` and read again for
    // the signposts, which need the tables' dataset ids.
    std::vector<std::shared_ptr<Table>> street_tables_;
};

} // namespace

std::shared_ptr<Geodatabase::Transportation_network>
write_network(const Description& description,
              const std::shared_ptr<Geodatabase::Database>& database,
              const Index_options& options) {
    // Both steps may throw, so they come before the transaction and before anything is written.
    // The layout refers to the description, which the caller keeps alive throughout the call.
    const Layout layout(description);
    const Index_files files = encode_index(layout, options);

    // The tables come first: they fail if the network exists, whose index must then stay.
    const auto transaction = database->start_transaction();
    // The writer is a temporary, but `write` returns the definition by value, so it outlasts the
    // writer.
    const Definition definition = Table_writer(layout, *database).write();
    write_index_files(files, database->get_file(), description.name);
    auto network =
        Geodatabase::Details::Transportation_network_schema::create(database, definition);
    // The commit comes last, so an exception from the tables, the files or the creation of the
    // network skips it.
    transaction->commit();
    return network;
}

void write_index_files(const Index_files& files, const std::string& database_path,
                       const std::string& network_name) {
    const auto folder = std::filesystem::path(database_path).replace_extension("tn");
    std::filesystem::create_directories(folder);
    for (const auto& [ending, content] : files) {
        const std::filesystem::path path = folder / (network_name + ending);
        // Binary mode keeps the bytes as they are; in text mode Windows would put a carriage
        // return before each line feed.
        std::ofstream file(path, std::ios::binary);
        file << content;
        // Closing before the check matters, because buffered bytes may reach the disk only now and
        // a failure would show up here. A file that could not be opened is caught by the same
        // check.
        file.close();
        if (!file)
            throw std::runtime_error("Cannot write " + path.string() + ".");
    }
}

} // namespace Sample_data::Network
