#pragma once

#include "core/cim_rasterizer/effects/paths.h"
#include "core/cim_rasterizer/model/property_set.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// This is what an effect or a marker placement is run with. A cursor reads the properties once, as
// it is made.
struct Operator_input {
    std::shared_ptr<Geometry_cursor> geometries;
    const Property_set& properties;
    double scale;       // geometry units per point
    Envelope_2D window; // what lies outside it is not needed; empty if all is

    double get_length(std::int32_t index) const { return properties.get_as_double(index) * scale; }
};

// This hands out, one by one, the transformations from a marker's coordinates to a geometry's.
class Transformation_cursor {
public:
    virtual ~Transformation_cursor() = default;

    virtual std::optional<Transformation_2D> next() = 0;

    // Where this is supported, it gives the point on the geometry and the shift from it apart.
    virtual std::optional<Transformation_2D> next(Point_2D& /*anchor*/) { return {}; }
    virtual bool supports_world_anchor() const { return false; }
};

// This hands out the places of a text.
class Text_transformation_cursor {
public:
    struct Label {
        Point_2D anchor;                  // on the geometry
        Transformation_2D transformation; // from there, in points

        // The edges of the text's box that lie at that place.
        Text_horizontal_alignment horizontal = Text_horizontal_alignment::unset;
        Text_vertical_alignment vertical = Text_vertical_alignment::unset;
    };

    explicit Text_transformation_cursor(std::vector<Label> labels = {})
        : labels_(std::move(labels)) {}

    std::optional<Label> next() {
        return next_ < labels_.size() ? std::optional(labels_[next_++]) : std::nullopt;
    }

private:
    std::vector<Label> labels_;
    std::size_t next_ = 0;
};

// This goes through the paths of a cursor's geometries, and passes over what it does not accept.
class Path_source {
public:
    enum Option : unsigned {
        polylines = 1,
        polygons = 2,
        envelopes = 4,
        keep_curves = 8, // otherwise they are replaced by short lines
        with_holes = 16, // the holes that follow a ring come with it, and not as paths of their own
    };

    Path_source(const Operator_input& input, unsigned options)
        : input_(input.geometries), options_(options), scale_(input.scale) {}

    // Moves to the next path; false when there is none.
    bool advance();

    const Multi_path& get_paths() const { return *current_; }
    std::int64_t get_index() const { return index_; }
    std::int64_t get_hole_count() const { return hole_count_; }

private:
    std::int64_t count_holes_() const;
    bool accepts_(const Geometry::Geometry& geometry) const;

    std::shared_ptr<Geometry_cursor> input_;
    unsigned options_;
    double scale_;
    std::shared_ptr<Multi_path> current_;
    std::int64_t index_ = -1;
    std::int64_t hole_count_ = 0;
};

// This is the base of the effects that work path by path.
class Path_geometry_cursor : public Geometry_cursor {
public:
    Geometry_ptr next() final;
    std::int64_t get_geometry_ID() const final { return -1; }

protected:
    Path_geometry_cursor(const Operator_input& input, unsigned options) : source_(input, options) {}

    // One result, or null. While `repeat_path_` is left set, the same path comes again.
    virtual Geometry_ptr process_path(const Multi_path& paths, std::int64_t path) = 0;

    // Gives the result for a ring its holes, the paths from `first` to before `end`. Null if
    // nothing is left.
    virtual Geometry_ptr process_holes(Geometry_ptr area, const Multi_path& paths,
                                       std::int64_t first, std::int64_t end);

    bool repeat_path_ = false;

private:
    Path_source source_;
};

// This is the base of the marker placements that work path by path, in the same way.
class Path_transformation_cursor : public Transformation_cursor {
public:
    using Transformation_cursor::next;
    std::optional<Transformation_2D> next() final;

protected:
    Path_transformation_cursor(const Operator_input& input, unsigned options)
        : source_(input, options) {}

    virtual std::optional<Transformation_2D> process_path(const Multi_path& paths,
                                                          std::int64_t path) = 0;

    bool repeat_path_ = false;

private:
    Path_source source_;
};

} // namespace Vorl_runtimecore::Cim_rasterizer
