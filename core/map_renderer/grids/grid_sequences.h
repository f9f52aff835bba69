#pragma once

#include "core/cim_rasterizer/model/text_info.h"
#include "core/geometry/model/envelope_2d.h"
#include "core/labeling/layout/footprint.h"
#include "core/map_renderer/grids/grid_properties.h"

#include <memory>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Map_renderer {

class Display_properties;
class Multi_sequence;
class Sequence_factory;

// The grid sequences collect the lines and labels of one level of a grid, in map coordinates, and
// turn them into sequences for the GPU.
class Grid_sequences {
public:
    using Point_2D = Geometry::Point_2D;
    using Horizontal = Cim_rasterizer::Text_info::Horizontal_alignment;
    using Vertical = Cim_rasterizer::Text_info::Vertical_alignment;

    // How a label stands at its point.
    struct Placement {
        auto operator<=>(const Placement&) const = default;

        Horizontal horizontal = Horizontal::center;
        Vertical vertical = Vertical::middle;
        int angle = 0;              // degrees clockwise
        bool screen_aligned = true; // or else it turns with the map
    };

    // How texts lie along the rows and columns of a grid, whichever way the map is turned: those of
    // the lines that are nearer to level on the screen read from left to right, the others
    // downwards.
    class Line_directions {
    public:
        explicit Line_directions(double rotation);

        bool is_level(bool is_row) const { return is_row != is_swapped_; }
        Placement along(bool is_row, Horizontal horizontal, Vertical vertical) const {
            return {horizontal, vertical, is_level(is_row) ? level_angle_ : level_angle_ + 90,
                    screen_aligned_};
        }

        // A view whose value differs needs other placements.
        static double state_of(double rotation);

    private:
        bool is_swapped_;
        bool screen_aligned_;
        int level_angle_;
    };

    struct Line {
        std::vector<Point_2D> points;
        Cim_rasterizer::Color_RGBA color;
        Simple_line_symbol_style style;
        int width;
    };

    struct Label {
        Point_2D point;
        std::string text;
        Placement placement;
        Cim_rasterizer::Color_RGBA color;
    };

    // A line breaks off at each point that is NaN, and a label at such a point is left out.
    void add_to_buffer(std::span<const Point_2D> points, const Grid_style& style);
    void add_to_buffer(Point_2D point, std::string text, const Placement& placement,
                       const Grid_style& style);

    // Adds the labels, the most important first, and leaves out those that would cover another one
    // in a view with that rotation and so many map units to a pixel.
    void add_where_free(std::span<const Label> labels, double rotation, double units_per_pixel);

    const std::vector<Line>& lines() const { return lines_; }
    const std::vector<Label>& labels() const { return labels_; }

    // What the labels cover in that view, halo included.
    static std::vector<Labeling::Rect> areas_of(std::span<const Label> labels, float text_scale,
                                                const Display_properties& display);

    // Lines that look alike share a sequence, and labels that read and look alike their layout.
    std::shared_ptr<Multi_sequence> create_line_sequences(const Sequence_factory& factory) const;
    std::shared_ptr<Multi_sequence> create_label_sequences(const Sequence_factory& factory) const;

    // Set before a level adds anything.
    Geometry::Envelope_2D bounds; // what is to be covered, in the view's copy of the world
    float text_scale = 1;
    bool crosses_world_edge = false;

    // Set by a level that has added all there is, so that no pan calls for more.
    bool lines_complete = false;
    bool labels_complete = false;

private:
    std::vector<Line> lines_;
    std::vector<Label> labels_;
};

} // namespace Vorl_runtimecore::Map_renderer
