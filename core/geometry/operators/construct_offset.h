#pragma once

#include "core/geometry/base/progress_counter.h"
#include "core/geometry/model/polyline.h"
#include "core/geometry/operators/operator_offset.h"

namespace Vorl_runtimecore::Geometry {

// The offset of one geometry, as `Operator_offset` describes it.
//
// Each path becomes a ring of offset points, an open one by going there and back. Inner corners
// make small loops, which are marked and then cut off at the nearest crossing. That is local: where
// it fails, the offset is rebuilt by the winding rule.
class Construct_offset {
public:
    using Join_type = Operator_offset::Join_type;

    static std::shared_ptr<Geometry> execute(const std::shared_ptr<Geometry>& geometry,
                                             double distance, Join_type join, double bevel_ratio,
                                             double flatten_error, Progress_tracker* tracker);

private:
    using Points = std::vector<Point_2D>;

    enum Mark : unsigned {
        loop_mark = 1,   // a small loop starts here
        cap_mark = 2,    // an open path turns back here
        return_mark = 4, // on the way back, or on a cap
    };

    struct Graphic_point {
        Point_2D xy;
        unsigned flags = 0;
        std::size_t next = 0, previous = 0;
    };

    // A vertex of the input ring, with the unit directions of its edges.
    struct Corner {
        Point_2D xy, in, out;
        unsigned flags;
    };

    Construct_offset(double distance, Join_type join, double bevel_ratio, double flatten_error,
                     Progress_tracker* tracker);

    std::shared_ptr<Geometry> construct_offset_(const std::shared_ptr<Geometry>& geometry);
    // For a polygon whose moved rings meet: holes are cut out of their own exterior ring, and what
    // then overlaps is united.
    std::shared_ptr<Geometry> offset_polygons_(const std::shared_ptr<Geometry>& geometry);
    void offset_path_(const Multi_path& paths, std::int64_t path, Multi_path& result);
    void offset_closed_path_(const Points& ring, Multi_path& result);
    void offset_open_path_(const Points& path, Multi_path& result);
    bool is_sound_(const Points& ring, const Points& offset) const;
    bool is_complete_(const Points& path, const Polyline& side) const;
    void offset_by_winding_(Points ring, Multi_path& result) const;
    void offset_side_by_winding_(Points path, Multi_path& result) const;
    double append_left_join_(const Corner& corner, Points& outline) const;

    void build_offset_(const Points& ring);
    void add_corner_(std::size_t index);
    void add_point_(Graphic_point point, std::size_t index, bool may_retract = true);
    void add_loop_(const Corner& corner, double depth);
    void append_join_(const Corner& corner, double distance, Points& points) const;
    void append_arc_(const Corner& corner, double distance, Points& points) const;
    bool has_straight_joins_() const {
        return join_ == Join_type::bevel || join_ == Join_type::miter;
    }

    bool remove_bad_segs_fast_(std::size_t reach);
    std::optional<std::size_t> delete_closed_seg_(std::size_t loop, std::size_t reach);
    bool handle_closed_intersection_(std::size_t a, std::size_t b);

    double distance_;
    Join_type join_;
    double bevel_ratio_;
    double arc_step_; // the widest angle between the points of a round join
    double curve_tolerance_;
    Progress_tracker* tracker_;
    Progress_counter progress_;

    std::vector<Corner> corners_;
    std::vector<Graphic_point> output_; // the last point repeats the first
    Points join_points_;
};

} // namespace Vorl_runtimecore::Geometry
