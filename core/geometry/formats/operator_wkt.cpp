/*
 * Reads and writes well-known text. The importer walks the parser's tokens by recursive descent,
 * collects vertices and path ends in one Vertex_collector, then builds the geometry and orients
 * its rings. The exporter writes the keyword and dimension tag itself, then serves as the sink of
 * an OGC_view, whose open, add and close calls become nested lists. A single flag, is_first_,
 * decides both commas and closing parentheses.
 */
#include "core/geometry/formats/operator_wkt.h"

#include "core/geometry/formats/ogc_model.h"
#include "core/geometry/formats/wkt_parser.h"
#include "core/geometry/formats/written_coordinate.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Geometry {
namespace {

// Each `_text_` function starts on the first token of what it reads and ends behind the last. The
// parser vouches for the syntax.
class WKT_importer {
public:
    explicit WKT_importer(std::string_view text) : parser_(WKT_parser::borrowing(text)) {}

    std::shared_ptr<Geometry> execute(int flags, Geometry_type wanted) {
        if (parser_.next_token() == WKT_parser::token_geometry_collection)
            return nullptr;
        // The cast relies on the parser's keyword tokens having the values of OGC_type, which is
        // why a geometry collection is turned away first.
        const auto keyword = OGC_type(parser_.current_token());
        const Geometry_type type = geometry_type_for(keyword, wanted);
        // Steps over a dimension tag if there is one. This needs the tag tokens to be numbered
        // from token_attribute_z upwards, above the parenthesis, EMPTY and number tokens.
        if (parser_.next_token() >= WKT_parser::token_attribute_z)
            parser_.next_token();
        if (keyword == OGC_type::point)
            return point_text_();

        if (is_multi(keyword))
            list_text_([&] { element_text_(element_of(keyword)); });
        else
            element_text_(keyword);
        std::shared_ptr<Geometry> geometry =
            vertices_.build(type, {parser_.has_zs(), parser_.has_ms()});
        orient_OGC_rings(*geometry, flags);
        return geometry;
    }

private:
    // Anything but a left parenthesis is taken for EMPTY and passed without calling read_element.
    // Each call must move the parser on, or the loop would not end; commas get no handling here.
    template <class Reader>
    void list_text_(Reader read_element) {
        if (parser_.current_token() == WKT_parser::token_left_paren) {
            parser_.next_token();
            while (parser_.current_token() != WKT_parser::token_right_paren)
                read_element();
        }
        parser_.next_token();
    }

    // Returns how many values it read.
    int tuple_text_(double (&values)[4]) {
        // The values are packed: with m but no z, m lands in values[2] right behind y and 3 is
        // returned; with both, m goes to values[3].
        parser_.read_point(values[0], values[1], values[2], values[2 + parser_.has_zs()]);
        return 2 + parser_.has_zs() + parser_.has_ms();
    }

    std::shared_ptr<Geometry> point_text_() {
        auto point = std::make_shared<Point>(description_with(parser_.has_zs(), parser_.has_ms()));
        // For EMPTY the lambda does not run, and the point stays empty.
        list_text_([&] {
            double values[4] = {};
            const int count = tuple_text_(values);
            point->set_xy(values[0], values[1]);
            std::copy(values + 2, values + count, point->edit_attribute_values().begin());
        });
        return point;
    }

    void vertex_text_() {
        double values[4] = {};
        vertices_.add(values, tuple_text_(values));
    }

    // The result tells a polygon whether this ring can stand as its exterior.
    bool line_string_text_(int path_flags) {
        list_text_([&] { vertex_text_(); });
        return end_OGC_path(vertices_, path_flags);
    }

    void element_text_(OGC_type type) {
        if (type == OGC_type::line_string) {
            line_string_text_(0);
        } else if (type == OGC_type::polygon) {
            bool has_exterior = false;
            list_text_([&] { has_exterior |= line_string_text_(OGC_ring_flags(!has_exterior)); });
        } else if (parser_.current_token() == WKT_parser::token_x_literal) {
            vertex_text_();
        } else {
            list_text_([&] { vertex_text_(); });
        }
    }

    WKT_parser parser_;
    Vertex_collector vertices_;
};

class WKT_exporter {
public:
    static void execute(int flags, const Geometry& geometry, std::string& out) {
        if (lacks_required_simplicity(flags, geometry, Geometry::GEOMETRY_POLYGON, 2))
            throw_Corrupted_geometry_exception();
        const OGC_view view(flags, geometry);
        constexpr const char* keywords[] = {"POINT ", "LINESTRING ", "POLYGON "};
        constexpr const char* tags[] = {"", "Z ", "M ", "ZM "};
        out += is_multi(view.type()) ? "MULTI" : "";
        out += keywords[int(element_of(view.type())) - int(OGC_type::point)];
        // z counts 1 and m counts 2, so both together pick entry 3, "ZM ".
        out += tags[view.has_z() + 2 * view.has_m()];
        WKT_exporter exporter(view.vertices(), significant_digits(flags), out);
        view.write(exporter);
    }

    // The count must be zero exactly when no element follows, because close() judges by is_first_
    // whether a parenthesis was opened.
    void open(OGC_type, std::int64_t count) {
        separate_();
        out_ += count > 0 ? "(" : "EMPTY";
        is_first_ = true;
    }

    void close() {
        // If the flag is still set, the list was EMPTY and needs no parenthesis. Clearing it marks
        // this list as an element of the one around it, so a following sibling gets a comma.
        if (!std::exchange(is_first_, false))
            out_ += ')';
    }

    // A point is written like a list of at most one vertex, giving "(1 2)" or "EMPTY".
    void add(OGC_type type, Vertex_run run) {
        open(type, run.size());
        run.for_each([&](std::int64_t i) {
            separate_();
            write_signed_numeric_literal_(vertices_.xy[i].x);
            for (const double* value : {&vertices_.xy[i].y, vertices_.z ? vertices_.z + i : nullptr,
                                        vertices_.m ? vertices_.m + i : nullptr}) {
                if (value) {
                    out_ += ' ';
                    write_signed_numeric_literal_(*value);
                }
            }
        });
        close();
    }

private:
    WKT_exporter(const Vertex_view& vertices, int digits, std::string& out)
        : vertices_(vertices), digits_(digits), out_(out) {}

    void separate_() {
        if (!std::exchange(is_first_, false))
            out_ += ", ";
    }

    void write_signed_numeric_literal_(double value) { write_coordinate(value, digits_, out_); }

    const Vertex_view& vertices_;
    const int digits_;
    std::string& out_;
    bool is_first_ = true; // the innermost open list has no element so far
};

} // namespace

std::shared_ptr<Geometry> Operator_import_from_WKT_local::execute(int flags, Geometry_type type,
                                                                  std::string_view text,
                                                                  Progress_tracker*) const {
    return WKT_importer(text).execute(flags, type);
}

void Operator_export_to_WKT_local::execute(int flags, const Geometry& geometry, std::string& out,
                                           Progress_tracker*) const {
    // The exporter merely appends, so old text must go first; it is gone even if the export then
    // throws.
    out.clear();
    WKT_exporter::execute(flags, geometry, out);
}

} // namespace Vorl_runtimecore::Geometry
