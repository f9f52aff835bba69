/*
 * Finds the narrower box for shapes that lie on both sides of the edge of a world that can be
 * panned around. The whole plain box starts as an open gap, and the shapes narrow it from left and
 * right until the rows run out or crossing no longer pays. The result runs from the gap's right
 * end to its left end, one world further on. In a world of -180 to 180, shapes at -170 to -150 and
 * 160 to 170 have the plain box -170 to 170, leave -150 to 160 open and get 160 to 210.
 */
#include "core/map_renderer/feature_cache/extent_across_edge.h"

#include "core/geometry/model/multi_path.h"
#include "core/geometry/model/multi_point.h"
#include "core/geometry/projecting/projection_utils.h"
#include "core/geometry/references/spatial_reference.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

using Geometry::Envelope_1D;
using Geometry::Envelope_2D;

// A Gap is what the shapes leave open around the middle of the world.
class Gap {
public:
    // The crossing box is as wide as the world less the gap, so it saves more than a hundredth of
    // the world just when the gap exceeds this width: for a world of 360 and a box of 340, 363.6 -
    // 340 = 23.6.
    Gap(const Envelope_2D& world, const Envelope_2D& box)
        : world_(world), middle_(world.get_center().x), open_{box.xmin, box.xmax},
          least_width_(1.01 * world.get_width() - box.get_width()) {}

    void narrow_by(const std::shared_ptr<Geometry::Geometry>& shape) {
        const auto whole = Geometry::Projection_utils::by_short_way(shape, world_.get_width());
        // Points and paths count one by one, since the joint extent of parts on both sides of the
        // edge would cover the middle and close the gap.
        if (const auto* points = dynamic_cast<const Geometry::Multi_point*>(whole.get())) {
            for (const Geometry::Point_2D point : points->get_points())
                narrow_by_({point.x, point.x});
        } else if (const auto* paths = dynamic_cast<const Geometry::Multi_path*>(whole.get())) {
            Envelope_2D part;
            for (std::int64_t path = 0; path < paths->get_path_count(); ++path) {
                paths->query_path_envelope(path, part);
                narrow_by_({part.xmin, part.xmax});
            }
        } else {
            const Envelope_2D extent = whole->get_envelope_2D();
            narrow_by_({extent.xmin, extent.xmax});
        }
    }

    // Whether the box across the edge would be clearly narrower than the plain one.
    bool is_worthwhile() const { return open_.get_width() > least_width_; }

    const Envelope_1D& open() const { return open_; }

private:
    void narrow_by_(Envelope_1D part) {
        constexpr double most_turns = 1e6; // only broken coordinates lie farther out
        const double width = world_.get_width();
        const double turn = std::floor((part.vmin - world_.xmin) / width);
        // Negated so that NaN, which fails the comparison, is passed over as well.
        if (!(std::abs(turn) < most_turns))
            return;
        // Whole turns bring vmin into the world: 190 has turn 1 and becomes -170. vmax moves along
        // and may still pass the edge.
        part.vmin -= turn * width;
        part.vmax -= turn * width;
        // A part that touches the middle leaves no width, and as the ends only move inwards,
        // nothing opens the gap again.
        if (part.vmax < middle_)
            open_.vmin = std::max(open_.vmin, part.vmax);
        else if (part.vmin > middle_ && part.vmax < middle_ + width)
            open_.vmax = std::min(open_.vmax, part.vmin);
        else
            open_ = {middle_, middle_};
        // After 170 to 200 has lowered the right end to 170, the rest comes back as -180 to -160
        // and raises the left end. A part reaching middle_ + width has closed the gap by now, so
        // this recurs once at most.
        if (part.vmax > world_.xmax && open_.get_width() > 0) // and on the other side
            narrow_by_({world_.xmin, part.vmax - width});
    }

    const Envelope_2D world_;
    const double middle_;
    Envelope_1D open_;
    const double least_width_;
};

} // namespace

Envelope_2D extent_across_edge(const Feature_cache::Feature_source& shapes,
                               const Envelope_2D& box) {
    const auto& reference = shapes.get_spatial_reference();
    if (box.is_empty() || !reference || !reference->is_pannable())
        return box;
    const Envelope_2D world = reference->get_pannable_extent();
    const double middle = world.get_center().x;
    // Gap needs the middle strictly inside the box, as its ends start there and close in on it.
    if (box.get_width() <= world.get_width() / 2 || box.xmin >= middle || box.xmax <= middle)
        return box;

    // The first rows close most gaps, and show where to look for those that others narrow.
    Gap gap(world, box);
    const std::string column = Feature_cache::quote_identifier(shapes.get_geometry_field_name());
    Geodatabase::Query_filter filter(column, column + " is not null");
    const auto narrow_by_rows = [&](int most) {
        auto rows = shapes.query(filter);
        int count = 0;
        while (count < most && gap.is_worthwhile() && rows.next()) {
            if (const auto shape = shapes.read_shape(rows[0]))
                gap.narrow_by(shape);
            ++count;
        }
        // False means that the limit stopped the loop, so rows may be left. The end of the rows or
        // a gap too narrow gives true.
        return count < most;
    };
    constexpr int first_rows = 1000;
    if (!narrow_by_rows(first_rows)) {
        // Some rows may be read a second time, which does no harm, since the same part cannot
        // narrow the gap twice.
        filter.set_search_envelope(std::make_shared<Geometry::Envelope>(
            Envelope_2D{gap.open().vmin, box.ymin, gap.open().vmax, box.ymax}));
        narrow_by_rows(std::numeric_limits<int>::max());
    }
    return gap.is_worthwhile() ? Envelope_2D{gap.open().vmax, box.ymin,
                                             gap.open().vmin + world.get_width(), box.ymax}
                               : box;
}

} // namespace Vorl_runtimecore::Map_renderer
