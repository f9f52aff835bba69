#pragma once

#include "core/labeling/layout/paths.h"
#include "core/labeling/model/extent.h"
#include "core/labeling/model/feature_data.h"
#include "core/labeling/model/label_class.h"
#include "core/labeling/model/render_position.h"

// What the engine keeps about a feature. All of it belongs to the labelling thread.
namespace Vorl_runtimecore::Labeling {

struct Connection_set;
class Feature_family;
class Label_family;

// This is the label of one part of a feature under one label class, shown or not.
struct Label_2D {
    // What the label's graphic has not been told yet. The scales are sent with every placement.
    enum Graphic_dirty_flag : unsigned {
        dirty_anchor = 1,
        dirty_text = 2,
        dirty_offset = 4,
        dirty_angle = 8,
        dirty_graphemes = 16,
        dirty_opacity = 32,
        dirty_alignment = 64,
    };

    explicit Label_2D(Label_family& owner) : family(&owner) {}

    const Points& get_geometry() const;

    // Takes it over and flags what differs. An anchor that moves by whole worlds does not.
    void set_render_position(const Render_position& position, double wrap_width);

    void mark_for_review() {
        need_review = true;
        holds_place = outranks_points = seeks_gap = false;
    }

    // Whether others have to keep clear of its footprint.
    bool is_placed() const { return pending_commit || (visible && !need_review); }

    // Whether the view has hardly zoomed since.
    bool was_placed_near(double units_per_pixel) const {
        constexpr double small_zoom = 1.5;
        const double zoom = units_per_pixel / placed_at_resolution;
        return std::max(zoom, 1 / zoom) < small_zoom;
    }

    Label_family* family;
    int graphic_id = -1;
    unsigned dirty_flags = 0;
    bool visible = false;
    bool need_review = true;     // the next pass is to place it
    bool pending_commit = false; // the running pass has placed it but not yet shown
    bool holds_place = false; // it has stayed in view through a pan, and yields to no other piece
    bool outranks_points = false; // it makes no room for names of points that may go elsewhere
    bool seeks_gap = false;       // it has found no place that is clear of others
    bool is_left_out = false;     // it has found no gap either while the view moved
    bool waits_for_rest = false;  // it has had to go while the view zoomed
    bool is_in_gap = false;       // it stands closer to others than names do elsewhere
    bool is_aside = false;        // a symbol has moved it off its centre, to which it returns
    bool may_lie_aside = false;   // the view has come to rest elsewhere since it got its place
    bool spans_pieces = false;    // it lies on the joined lines of its connection set
    bool winds = false;           // its text goes round narrow bends
    bool may_stick_out = true;    // of its area
    bool covers_symbols = false;  // of lesser points, which then have no names
    bool has_render_position = false;
    std::optional<Label_position> position;        // where it was last placed
    double placed_at_resolution = 0;               // the view's map units per pixel then
    std::optional<Label_position> former_position; // if it showed in the view before
    std::optional<Point_2D> former_place; // in an area, if it showed there in the view before
    Render_position render_position;
    Footprint footprint;

    // These are the Connection's.
    std::optional<std::array<Point_2D, 2>> end_points;
    std::shared_ptr<Connection_set> connection_set;
};

// A label family is the text of one feature under one label class, with a label for each part of
// the feature's geometry.
class Label_family {
public:
    // The class and the feature must outlive the family. It has no labels yet.
    Label_family(const Label_class& its_class, const Feature_family& feature)
        : label_class(its_class), feature_family(feature) {}
    Label_family(const Label_family&) = delete;
    Label_family& operator=(const Label_family&) = delete;

    Label_position placement_position() const;
    int label_priority() const;

    const std::string& text() const { return text_; }

    // Measures it too. False if it is the same as before.
    bool set_text(std::string text);

    // In pixels, around the point that the symbol aligns the text to.
    const Envelope_2D& text_box() const { return text_box_; }

    // Null if the symbol cannot lay the text out.
    const std::shared_ptr<const Grapheme_metrics>& get_grapheme_metrics() const;

    bool any_labels_need_review() const;
    void mark_for_review();

    // `on_removed` gets the graphic id of each label that goes, the last first. Labels may move.
    void resize_labels(std::size_t count, const std::function<void(int)>& on_removed);

    const Label_class& label_class;
    const Feature_family& feature_family;
    std::vector<Label_2D> labels;
    double offset_angle = 0;      // radians, for `point_attribute_angle`
    std::uint64_t last_query = 0; // the number of the last query that met the feature

private:
    std::string text_;
    Envelope_2D text_box_{0, 0, 0, 0};
    mutable std::shared_ptr<const Grapheme_metrics> grapheme_metrics_;
};

// A feature family is a feature with its geometry made ready for labelling, and a label family for
// each class that labels it.
class Feature_family {
public:
    explicit Feature_family(const Feature_id& its_id) : id(its_id) {}
    Feature_family(const Feature_family&) = delete;
    Feature_family& operator=(const Feature_family&) = delete;

    // Classes are told apart by their addresses. Null if there is none.
    Label_family* find_label_family(const Label_class& label_class) const;
    Label_family& get_or_create_label_family(const Label_class& label_class);

    // Whether a class without a data source labels it, so that no query would bring it back.
    bool has_unsourced_labels() const;

    // Takes the record's parts and symbol width. For a polygon position the rings are closed, and
    // those that bound no land from outside become holes; for a line position, parts that meet are
    // joined. If the record leaves the feature's type open, the first class decides it.
    void take_geometry(Feature_data_2D_& record, const Label_class& label_class);

    // Whether its geometry was made for a view from much farther away.
    bool is_too_coarse_for(double units_per_pixel) const {
        return resolution_ > 2 * units_per_pixel;
    }

    // No part is empty.
    const std::vector<Points>& geometry() const { return geometry_; }
    const std::vector<Vertices>& holes() const { return holes_; }
    Label_feature_type type() const { return type_; }
    Label_feature_type given_type() const { return given_type_; }
    bool is_point() const { return type_ == Label_feature_type::feature_point; }

    // A part's first vertex. Setting one makes the feature a point feature.
    Point_2D get_point(std::size_t part) const { return geometry_[part].points().front(); }
    void set_point(std::size_t part, Point_2D point);

    // In pixels.
    double symbol_width() const { return symbol_width_; }

    // Half the symbol and a pixel, in map units.
    double buffered_radius(double units_per_pixel) const {
        return (symbol_width_ / 2 + 1) * units_per_pixel;
    }

    // Simplifies a line by the height of its text at the closest scale at which that shows.
    void simplify_coords(double scale_per_unit);

    // Moves a point feature by whole worlds, like a footprint, and finds what its symbol covers.
    // It has to precede `overlaps`, and does nothing the second time for one resolution.
    void normalize_geometry(double units_per_pixel, double wrap_width);

    // Whether the footprint comes closer to that part than so many widths of the symbol, whose edge
    // lies at half of one. Nothing comes too close to a symbol that draws nothing.
    bool overlaps(const Footprint& footprint, const Extent& extent, std::size_t part,
                  double clearance = 0.75) const;

    // Whether one of its labels is placed.
    bool is_named() const;

    // False for all but point features.
    bool is_outside_extent(const Extent& extent) const;

    const Feature_id id;
    std::vector<std::unique_ptr<Label_family>> label_families;

    // Whether its symbol may cover labels that were placed without regard to it.
    bool is_new_obstacle = false;

private:
    void close_rings_and_move_holes_();

    std::vector<Points> geometry_;
    std::vector<Points> unsimplified_; // empty until it is first simplified
    std::vector<Vertices> holes_;
    double symbol_width_ = 0;
    bool has_ink_ = true;
    double resolution_ = 0; // the record's
    Envelope_2D envelope_;
    double normalized_for_ = 0; // map units per pixel
    Label_feature_type type_ = Label_feature_type::feature_none;
    Label_feature_type given_type_ = Label_feature_type::feature_none; // the record's
};

} // namespace Vorl_runtimecore::Labeling
