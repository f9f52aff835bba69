#pragma once

#include "core/labeling/layout/label_text_layout.h"

namespace Vorl_runtimecore::Labeling {

// This is the view, with what can be seen of features in it and how large texts are on the map.
class View_geometry : public Layout_view {
public:
    // The place for the name of an area if nothing is in the way.
    struct Aim {
        Point_2D place;
        Envelope_2D seen;        // the box of what can be seen of the area
        bool is_shifted = false; // to the middle of that
    };

    explicit View_geometry(const Extent& its_extent)
        : Layout_view(its_extent), extent(its_extent) {}

    // In map units, as all lengths here.
    double text_length(const Label_2D& label) const;
    bool is_longer_than_piece(const Label_2D& label) const;

    // Whether so much of the line can be seen that a map without its name would lack something.
    bool is_long_line(const Label_2D& label) const;

    // The text's width and height as vectors on the map, with a margin in pixels all round.
    std::pair<Point_2D, Point_2D> sides_of_text(const Label_2D& label, double margin = 0) const;

    // In pixels, around the middle of the path's own box.
    Envelope_2D box_on_screen(const Points& path) const;

    // How many pixels a text has to go to the right to lie between the sides of the view.
    double way_into_view(const Footprint& footprint) const;

    // In the copy of the world where its feature lies.
    Point_2D middle_of_text(const Render_position& position, const Footprint& footprint) const;

    // Whether the text keeps within the part of the area that it names.
    bool lies_within_part(const Label_2D& label, const Render_position& position,
                          const Footprint& footprint) const;

    // Whether the point that the label names lies in the area.
    bool lies_in_area(const Label_2D& label_of_point, const Feature_family& area) const;

    // Whether the edge of the view would cut the label on some side of its point.
    bool lies_at_edge(const Label_2D& label_of_point) const;
    double seen_area_of(const Points& ring) const;
    bool is_wholly_in_view(const Points& ring) const;

    // Whether a part of the area covers so many times more than its name in what can be seen.
    bool is_larger_than_name(const Label_family& family, double times = 1) const;

    // The middle of the area, unless that lies far from the middle of what can be seen.
    Aim aim_in_area(const Label_2D& label) const;

    // Whether the name of an area shows far from there.
    bool lies_in_corner(const Label_2D& label) const;
    static bool is_far_from(Point_2D middle, Point_2D place, const Envelope_2D& area);

    // The place in the copy of the world that is nearest to the path.
    Point_2D beside(const Points& path, Point_2D place) const {
        const Point_2D middle = box_of(path).get_center();
        return middle + in_central_world(place - middle, wrap_width);
    }

    // The corners of the view in the copy of the world that is nearest to the path.
    std::array<Point_2D, 4> window_beside(const Points& path) const;
    static std::vector<Vertices> clip_holes(const std::vector<Vertices>& holes,
                                            std::span<const Point_2D> window);

    const Extent& extent;
};

} // namespace Vorl_runtimecore::Labeling
