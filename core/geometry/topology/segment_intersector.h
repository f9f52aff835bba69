#pragma once

#include "core/geometry/model/dynamic_array.h"
#include "core/geometry/model/line.h"
#include "core/geometry/model/point.h"

namespace Vorl_runtimecore::Geometry {

// Cuts two lines where they meet within a tolerance, or one line where it passes a point. The two
// positions of a meeting become one: that of the higher rank, else their weighted mean.
//
// Push the inputs, call `intersect` once, read the pieces, `clear`. The inputs must live until
// then. The wrong number of inputs, a curve, or lines that do not meet although the test for that
// was skipped throw the internal error.
class Segment_intersector {
public:
    // Returns the input's index. Ranks start as 0, weights as 1.
    int push_segment(const Segment& segment);
    void set_rank_and_weight(int input, double start_weight, int start_rank, double end_weight,
                             int end_rank, int interior_rank);

    // True when a merged position lies over a hundredth of the tolerance off the lines. Lines that
    // only share ends yield no pieces, unless `skip_test`.
    bool intersect(double tolerance, bool skip_test);

    void intersect(double tolerance, const Point& point, int point_rank, double point_weight,
                   bool skip_test);

    // In order along the input.
    int get_result_segment_count(int input) const { return piece_counts_[input != 0]; }
    const Segment& get_result_segment(int input, int index) const {
        return pieces_[input != 0][index];
    }

    // The point at its merged position.
    const Point& get_result_point() const { return point_; }

    void clear();

private:
    struct Standing {
        double weight = 1;
        int rank = 0;
    };
    struct Intersection_part {
        const Segment* segment;
        Standing start, end, interior;

        Standing at(double t) const { return t == 0 ? start : t == 1 ? end : interior; }
    };

    const Line& line_(int input) const;
    void cut_(int input, const double* parameters, const Point_2D* points, int count);

    Dynamic_array<Intersection_part, 2> inputs_;
    Line pieces_[2][3];
    int piece_counts_[2] = {};
    Point point_;
};

} // namespace Vorl_runtimecore::Geometry
