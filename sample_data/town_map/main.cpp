// Writes an OpenStreetMap extract as a geodatabase of styled layers, with one more for people to
// edit. The layers' ids count up in drawing order.

#include "core/common/json_object.h"
#include "core/geodatabase/tables/attachment_manager.h"
#include "core/geometry/model/polyline.h"
#include "core/labeling/layout/footprint.h"
#include "core/labeling/layout/paths.h"
#include "core/map_renderer/feature_cache/cache_transaction.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "sample_data/town_map/town_shapes.h"
#include "sample_data/town_map/town_style.h"

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <limits>
#include <set>
#include <unordered_map>

namespace Sample_data::Town {

namespace {

namespace Common = Vorl_runtimecore::Common;
namespace Geodatabase = Vorl_runtimecore::Geodatabase;
namespace Labeling = Vorl_runtimecore::Labeling;
using Vorl_runtimecore::Map_renderer::Feature_cache;

// `kind` points into the theme and `tags` into the extract, or to a static empty list for the
// ground, so these must outlive the features. `room` stays 0 where nothing measures it, as for
// points and unnamed lines.
struct Feature {
    Shape shape;
    const Kind* kind = nullptr;
    const Osm::Tags* tags = nullptr;
    double room = 0; // for a label, in map units
};

// Null if the theme leaves such elements out.
const Kind* kind_of(const Theme& theme, const Osm::Tags& tags) {
    if (tags.empty() || (theme.shape == Shape_kind::point && !tags.has("name")))
        return nullptr;
    // The first match wins, so the order of the kinds decides for an element that fits several.
    const auto kind = std::ranges::find_if(
        theme.kinds, [&](const Kind& candidate) { return candidate.matches(tags); });
    return kind == theme.kinds.end() ? nullptr : &*kind;
}

// Keeps the address of each element's tags, so `elements` must be the extract's own list, not a
// copy. An element without a kind or a shape is left out.
void collect(const Theme& theme, const auto& elements, const auto& shape_of,
             std::vector<Feature>& features) {
    for (const auto& element : elements) {
        const Kind* const kind = kind_of(theme, element.tags);
        if (const Shape shape = kind ? shape_of(element) : nullptr)
            features.push_back({shape, kind, &element.tags});
    }
}

// The tags of an area with holes may stand at its outline, at the relation, or at both. In each
// case the outline is no area of its own, which would fill the holes.
void collect_areas(const Theme& theme, const Osm::Extract& extract, const Shapes& shapes,
                   std::vector<Feature>& features) {
    // The kind is part of the key: an outline is skipped only where it would repeat the kind of
    // its relation. If it matches another kind, it remains an area of its own.
    std::set<std::pair<const Osm::Way*, const Kind*>> outlines;
    for (const Osm::Relation& relation : extract.relations) {
        const std::vector<const Osm::Way*> outline = shapes.outline_of(relation);
        // A single tag is taken to be the relation's type, which does not tell what the area is.
        // The tags then come from the first outline way that the theme has a kind for. A relation
        // with more tags speaks for itself, even if the theme leaves it out.
        const bool has_only_type = relation.tags.size() == 1;
        const auto way = std::ranges::find_if(
            outline, [&](const Osm::Way* candidate) { return kind_of(theme, candidate->tags); });
        // Both choices are lvalues of one type, so this refers to the extract's own tags, whose
        // address the feature keeps.
        const Osm::Tags& tags =
            has_only_type && way != outline.end() ? (*way)->tags : relation.tags;
        const Kind* const kind = kind_of(theme, tags);
        if (const Shape shape = kind ? shapes.area(relation) : nullptr) {
            features.push_back({shape, kind, &tags});
            // Only a relation that gave a shape claims its outline; otherwise the ways would
            // vanish with no area in their place.
            for (const Osm::Way* part : outline)
                outlines.emplace(part, kind);
        }
    }
    for (const Osm::Way& way : extract.ways) {
        const Kind* const kind = kind_of(theme, way.tags);
        if (const Shape shape =
                kind && !outlines.contains({&way, kind}) ? shapes.area(way) : nullptr)
            features.push_back({shape, kind, &way.tags});
    }
}

double distance_between(Geometry::Point_2D point, const Labeling::Points& line) {
    double least = std::numeric_limits<double>::infinity();
    for (std::size_t i = 1; i < line.points().size(); ++i)
        least = std::min(least, Labeling::line_closest_pnt_dist_sqr(line.points()[i - 1],
                                                                    line.points()[i], point));
    return std::sqrt(least);
}

// Whether nearly all of a line is as near to the other as one carriageway is to the next.
bool runs_beside(const Labeling::Points& line, const Labeling::Points& other) {
    // The test is one-sided: a short line beside a long one passes, but the long one fails against
    // the short one if more than a fifth of it runs on alone.
    constexpr double farthest = 40; // map units, some 24 m
    constexpr double step = 10;
    constexpr double nearly_all = 0.8;

    int count = 0;
    int near_count = 0;
    for (std::size_t i = 1; i < line.points().size(); ++i) {
        const Geometry::Point_2D from = line.points()[i - 1], way = line.points()[i] - from;
        // Samples lie in the middle of steps of at most 10 units: a segment of 25 units gets 3, at
        // 1/6, 3/6 and 5/6 of its length.
        const int steps = int(std::ceil(way.norm(2) / step));
        for (int k = 0; k < steps; ++k, ++count)
            near_count += distance_between(from + way * ((k + 0.5) / steps), other) < farthest;
    }
    return near_count >= nearly_all * count;
}

// Measures the diagonal of the box, not the length, so that a winding line does not outrank a
// straight one that reaches further.
double width_of(const Labeling::Points& line) {
    Geometry::Envelope_2D box;
    for (const Geometry::Point_2D point : line.points())
        box.merge(point);
    return std::hypot(box.get_width(), box.get_height());
}

// This knows how much room the lines of one name have for it: it may go on where only another field
// changes. The second carriageway has none, so that the name stands there once.
class Street_rooms {
public:
    // The name is kept as a view into the extract's tags. All lines must be added before join is
    // called, and room_along works only after that.
    void add(std::string_view name, const std::vector<Labeling::Points>& lines) {
        std::vector<Labeling::Points>& all = lines_[name];
        all.insert(all.end(), lines.begin(), lines.end());
    }

    void join() {
        for (auto& [name, lines] : lines_) {
            Labeling::connect_paths(lines);
            // The widest line comes first and so is not a second one. Each later line is tested
            // against all before it, even those found to be second themselves.
            std::ranges::sort(lines, std::greater(), width_of);
            for (auto line = lines.begin(); line != lines.end(); ++line) {
                const bool is_second = std::any_of(lines.begin(), line, [&](const auto& wider) {
                    return runs_beside(*line, wider);
                });
                // The sum of a segment's ends is the same in both directions: (1, 2) to (5, 4) and
                // the way back both give (6, 6). So a path finds its segment even if joining
                // turned the line round.
                for (std::size_t i = 1; i < line->points().size(); ++i)
                    room_at_[line->points()[i - 1] + line->points()[i]] =
                        is_second ? 0 : length_of(*line);
            }
        }
    }

    // One segment is enough, as all segments of a joined line get the same room. The path needs
    // two points, and its first segment must be among the lines added, or at() throws
    // std::out_of_range.
    double room_along(const Labeling::Points& line) const {
        return room_at_.at(line.points()[0] + line.points()[1]);
    }

private:
    std::map<std::string_view, std::vector<Labeling::Points>> lines_;
    std::unordered_map<Geometry::Point_2D, double, Labeling::Point_hash> room_at_; // a segment
};

// Joins the ways of one street or river, which an extract breaks wherever any tag changes.
std::vector<Feature> joined_by_name(const Theme& theme, const std::vector<Feature>& ways) {
    std::vector<Feature> features;
    std::map<std::vector<std::string_view>, std::pair<Feature, std::vector<Labeling::Points>>>
        lines;
    for (const Feature& way : ways) {
        if (!way.tags->has("name")) {
            features.push_back(way);
            continue;
        }
        // Ways are joined only if they agree in kind, name and all fields of the theme. These are
        // the values that write_theme puts into a row, so whichever way comes last can stand for
        // the group.
        std::vector<std::string_view> values{way.kind->name, way.tags->get("name")};
        for (const Tag_field& field : theme.tag_fields)
            values.push_back(way.tags->get(field.key));
        auto& [sample, paths] = lines[values];
        sample = way;
        const auto& shape = dynamic_cast<const Geometry::Polyline&>(*way.shape);
        for (std::int64_t path = 0; path < shape.get_path_count(); ++path) {
            std::vector<Geometry::Point_2D>& points = paths.emplace_back().edit_points();
            for (auto i = shape.get_path_start(path); i < shape.get_path_end(path); ++i)
                points.push_back(shape.get_xy(i));
        }
    }
    Street_rooms rooms;
    // Paths are joined twice: here within one set of values, for the features, and in join across
    // all sets of a name, for the room. If parts of 200 and 300 units meet but differ in a field,
    // they stay two features, and each gets a room of 500 unless the street is a second
    // carriageway.
    for (auto& [values, line] : lines) {
        Labeling::connect_paths(line.second);
        rooms.add(line.first.tags->get("name"), line.second);
    }
    rooms.join();
    for (const auto& [values, line] : lines) {
        const auto& [sample, paths] = line;
        for (const Labeling::Points& path : paths) {
            const auto shape = std::make_shared<Geometry::Polyline>();
            shape->add_path(path.points());
            features.push_back({shape, sample.kind, sample.tags, rooms.room_along(path)});
        }
    }
    return features;
}

// Rows are drawn in the order of their ids: large areas first, important lines last.
std::vector<Feature> features_of(const Theme& theme, const Osm::Extract& extract,
                                 const Shapes& shapes) {
    // Features keep the address of their tags, so this has to outlive the call.
    static const Osm::Tags no_tags;
    std::vector<Feature> features;
    if (theme.kinds.front().name == ground_kind)
        features.push_back({shapes.whole_area(), &theme.kinds.front(), &no_tags});

    const auto point = [&](const Osm::Node& node) { return shapes.point(node.position); };
    const auto line = [&](const Osm::Way& way) { return shapes.line(way); };
    if (theme.shape == Shape_kind::area) {
        collect_areas(theme, extract, shapes, features);
        std::ranges::stable_sort(features, std::greater(), [](const Feature& feature) {
            return feature.shape->calculate_area_2D();
        });
        // This is the side of a square of the same area: 10,000 square units give 100.
        for (Feature& feature : features)
            feature.room = std::sqrt(feature.shape->calculate_area_2D());
        return features;
    }
    if (theme.shape == Shape_kind::line)
        collect(theme, extract.ways, line, features);
    else
        collect(theme, extract.nodes, point, features);
    // Joining returns the lines in the order of its keys, so it must come before the sort by kind.
    if (theme.shape == Shape_kind::line && theme.has_room())
        features = joined_by_name(theme, features);
    // Kinds are compared by address, and so by their place in the theme. In descending order the
    // theme's first kind comes last and is drawn on top.
    std::ranges::stable_sort(features, std::greater(), &Feature::kind);
    return features;
}

// The text here opens a JSON object and ends in a comma, so `members` must hold at least one
// member and bring the closing brace.
std::shared_ptr<Feature_cache::Feature_source>
add_layer(Feature_cache& cache, const std::string& members, const Shapes& shapes) {
    const auto description = std::make_shared<Common::JSON_object>(
        R"({"type":"Feature Layer","objectIdField":"OBJECTID","maxScale":0,)"
        R"("defaultVisibility":true,"copyrightText":"© OpenStreetMap contributors",)" +
        members);
    const auto extent = std::make_shared<Common::JSON_object>(R"({"spatialReference":{"wkid":)" +
                                                              std::to_string(Shapes::wkid) + "}}");
    extent->put_pair_double("xmin", shapes.box().xmin);
    extent->put_pair_double("ymin", shapes.box().ymin);
    extent->put_pair_double("xmax", shapes.box().xmax);
    extent->put_pair_double("ymax", shapes.box().ymax);
    description->put_pair("extent", extent);

    // The count before the insertion serves as position and id, so the order of the calls to this
    // function sets the drawing order.
    const std::size_t index = cache.get_feature_sources().size();
    description->put_pair_int32("id", std::int32_t(index));
    return cache.insert_feature_source(description, index, nullptr);
}

void write_theme(Feature_cache& cache, const Theme& theme, const Osm::Extract& extract,
                 const Shapes& shapes) {
    std::vector<Tag_field> fields = theme.tag_fields;
    fields.push_back({"Name", "name"});
    const auto source = add_layer(cache, theme.description(), shapes);
    Feature_cache::Transaction transaction(source);
    for (const Feature& feature : features_of(theme, extract, shapes)) {
        Geodatabase::Row_values row{{"SHAPE", feature.shape}, {"Kind", feature.kind->name}};
        if (theme.has_room())
            row["Room"] = std::int32_t(feature.room);
        for (const Tag_field& field : fields) {
            // A missing tag leaves its field out of the row instead of writing an empty text.
            if (const std::string_view value = feature.tags->get(field.key); !value.empty())
                row[field.name] = std::string(value);
        }
        source->insert_row_(row, true);
    }
    transaction.commit();
}

// These are made up. The first has an attachment.
void write_observations(Feature_cache& cache, const Shapes& shapes) {
    constexpr std::int64_t seen = 1'456'736'400'000; // 29 February 2016, 09:00 UTC
    const struct {
        Osm::Position position;
        std::int16_t kind;
        std::int32_t count;
        const char* note;
    } observations[] = {{{13.2566, 53.5544}, 1, 1, "Old oak on the rampart"},
                        {{13.2478, 53.5478}, 2, 240, "Coots off the shore"},
                        {{13.2612, 53.5573}, 3, 2, "Loose paving stones"}};

    const auto source = add_layer(cache, observations_description(), shapes);
    std::vector<std::int64_t> ids;
    for (const auto& [position, kind, count, note] : observations) {
        // An observation without a point is skipped, so an extract of another place may leave no
        // row to attach the file to.
        if (const Shape shape = shapes.point(position))
            ids.push_back(
                source->insert_row_({{"SHAPE", shape},
                                     {"Kind", kind},
                                     {"Count", count},
                                     {"Seen", Common::Date_time::from_unix_milliseconds(seen)},
                                     {"Note", std::string(note)}},
                                    false));
    }
    if (ids.empty())
        return;
    constexpr std::string_view text = "Girth 412 cm, measured at breast height.\n";
    Geodatabase::Attachment attachment;
    attachment.set_name("girth.txt");
    attachment.set_type("text/plain");
    attachment.set_data(Geodatabase::Blob(text.begin(), text.end()));
    source->lock_table()->get_attachment_manager_()->add_attachment(ids.front(), attachment);
}

// Builds the geodatabase under another name and renames it at the end, so that `path` does not get
// a half-written one. If a step throws, an older file at `path` stays, and the next run removes
// the leftover ".part".
void write_town(const std::string& extract_path, const std::string& path) {
    const Osm::Extract extract = Osm::read_extract(extract_path);
    const Shapes shapes(extract);
    const std::string unfinished = path + ".part";
    std::filesystem::remove(unfinished);
    {
        // The inner block releases this pointer to the cache before the file is renamed.
        const auto cache = Feature_cache::create(unfinished, false);
        for (const Theme& theme : themes())
            write_theme(*cache, theme, extract, shapes);
        // Observations come here to lie above the themes but below the settlements.
        write_observations(*cache, shapes);
        write_theme(*cache, settlements(), extract, shapes);
    }
    std::filesystem::rename(unfinished, path);
}

} // namespace

} // namespace Sample_data::Town

int main(int argc, char** argv) {
    if (argc != 3) {
        std::cerr << "Usage: town_map <extract.osm.pbf> <town.geodatabase>\n";
        return 2;
    }
    try {
        Sample_data::Town::write_town(argv[1], argv[2]);
    } catch (const std::exception& error) {
        std::cerr << "town_map: " << error.what() << '\n';
        return 1;
    }
}
