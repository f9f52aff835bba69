#pragma once

#include "core/labeling/layout/paths.h"

namespace Vorl_runtimecore::Labeling {

// A text path is the way of a text along a stretch of a line. It is straight where the line nearly
// is, and elsewhere the line's corners and small steps are rounded off, so that a letter differs
// little from its neighbours. Its measures are in pixels; its places count from an anchor, and its
// distances along the line from the line's start.
class Text_path {
public:
    // `unit` is a pixel in map units. No step much smaller than the reach can be seen in the path.
    Text_path(const Points& line, double from, double to, Point_2D anchor, double unit,
              double reach);

    // The tangent is a unit vector, or zero where the line folds back.
    Place_on_line at(double distance) const;

    // How far the line lies beside the path at most: to its left if `side` is 1, or right if -1.
    double reach_of_line(int side) const;

private:
    struct Vertex {
        double distance;
        Point_2D point;
        Point_2D integral; // of the places up to here
    };
    struct Mean {
        Point_2D point;
        Point_2D integral;
    };

    void take_stretch_(const Points& line, double from, double to, Point_2D anchor, double unit);
    void append_(double distance, Point_2D point);
    void straighten_(double tolerance);
    Mean up_to_(double distance) const;

    std::vector<Vertex> vertices_;
    const double reach_;
    bool is_straight_ = false;
    double most_left_ = 0; // of the line beside a straight path
    double most_right_ = 0;
};

} // namespace Vorl_runtimecore::Labeling
