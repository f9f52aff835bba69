#include "core/map_renderer/sequences/line_sequence.h"

#include "core/common/exception.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/multi_path.h"

namespace Vorl_runtimecore::Map_renderer {

// The stroker makes the triangles of one path after the other.
class Line_sequence::Stroker {
public:
    Stroker(Line_sequence& target, const Texture_glyph& glyph, Color_RGBA color, double resolution)
        : target_(target), color_(color), resolution_(resolution), period_(glyph.nominal_size.x),
          most_pull_(glyph.nominal_size.y / 2), right_{glyph.rectangle.ymin,
                                                       glyph.texture_coordinates.ymin},
          left_{glyph.rectangle.ymax, glyph.texture_coordinates.ymax},
          centre_share_(right_.extent / (right_.extent - left_.extent)) {}

    void add_path(std::span<const Point_2D> path, bool closed, bool with_connectors) {
        points_.clear();
        for (const Point_2D point : path) // a segment without length has no direction
            if (std::isfinite(point.x + point.y) && (points_.empty() || point != points_.back()))
                points_.push_back(point);
        if (closed && points_.size() > 1 && points_.back() == points_.front())
            points_.pop_back();
        const std::size_t count = points_.size();
        if (count < 2)
            return;

        const auto direction = [&](std::size_t from) {
            return (points_[(from + 1) % count] - points_[from % count]).get_unit_vector();
        };
        distance_ = 0;
        Point_2D before = closed ? direction(count - 1) : direction(0);
        Point_2D along = direction(0);
        for (std::size_t i = 0; i < (closed ? count : count - 1); ++i) {
            const Point_2D after = closed || i + 2 < count ? direction(i + 1) : along;
            add_segment_(points_[i], points_[(i + 1) % count], along,
                         with_connectors ? join_of_(before, along) : std::nullopt,
                         with_connectors ? join_of_(along, after) : std::nullopt);
            before = std::exchange(along, after);
        }
    }

private:
    // Floats resolve a hundredth of a pixel at this many pixels.
    static constexpr double farthest_exact = 65536;

    // One long side of the band: how far to the left it lies, and its row in the texture.
    struct Side {
        double extent;
        double v;
    };

    struct Join {
        bool turns_left;
        Point_2D outward; // the bisector
        double pull;      // pixels by which the band stops short, for the inner sides to meet
    };
    using Optional_join = std::optional<Join>;

    Optional_join join_of_(Point_2D in, Point_2D out) const {
        const double cross = in.cross_product(out);
        const double dot = in.dot_product(out);
        if (std::abs(cross) < 1e-9 && dot > 0)
            return std::nullopt;
        const bool turns_left = cross >= 0;
        const double inner = turns_left ? left_.extent : right_.extent;
        const double tangent = dot > -0.999 ? cross / (dot + 1) : 1000; // of half the turn
        return Join{turns_left, (in - out).get_unit_vector(),
                    std::min(std::abs(tangent * inner), most_pull_)};
    }

    // Cuts the segment at each seam of the world.
    void add_segment_(Point_2D a, Point_2D b, Point_2D along, const Optional_join& start,
                      const Optional_join& end) {
        const double width = target_.world_width();
        auto [world, last] = world_copies_between(std::min(a.x, b.x), std::max(a.x, b.x), width);
        const int step = a.x <= b.x ? 1 : -1;
        if (step < 0)
            std::swap(world, last);
        for (Point_2D from = a;; world += step) {
            const double seam = (world + step * 0.5) * width;
            const Point_2D to =
                world == last ? b : Point_2D{seam, a.y + (seam - a.x) / (b.x - a.x) * (b.y - a.y)};
            const Point_2D origin =
                target_.vertex_list().origin() + Point_2D{world == 0 ? 0 : world * width, 0};
            add_in_stretches_(from - origin, to - origin, along, from == a ? start : std::nullopt,
                              world == last ? end : std::nullopt);
            if (world == last)
                return;
            from = to;
        }
    }

    // A band whose ends lie millions of pixels away would waver in place and width.
    void add_in_stretches_(Point_2D a, Point_2D b, Point_2D along, const Optional_join& start,
                           const Optional_join& end) {
        const double pixels = Point_2D::distance(a, b) / resolution_;
        const int count = int(std::clamp(std::ceil(pixels / farthest_exact), 1.0, 512.0));
        for (int i = 0; i < count; ++i)
            add_band_(a + (b - a) * (double(i) / count),
                      i + 1 == count ? b : a + (b - a) * (double(i + 1) / count), along,
                      i == 0 ? start : std::nullopt, i + 1 == count ? end : std::nullopt);
    }

    // The texture's u is a map distance for each pixel of the tile; the program scales it.
    void add_band_(Point_2D a, Point_2D b, Point_2D along, Optional_join start, Optional_join end) {
        const double length = Point_2D::distance(a, b);
        double start_pull = start ? start->pull : 0;
        double end_pull = end ? end->pull : 0;
        if (const double excess = (start_pull + end_pull) * resolution_ / length; excess > 1) {
            start_pull /= excess;
            end_pull /= excess;
        }
        if (distance_ > farthest_exact * resolution_) // by whole tiles, so that it does not show
            distance_ = std::fmod(distance_, period_ * resolution_);
        const End from{a, along * start_pull, distance_ / period_,
                       (distance_ + start_pull * resolution_) / period_};
        distance_ += length;
        const End to{b, along * -end_pull, distance_ / period_,
                     (distance_ - end_pull * resolution_) / period_};

        normal_ = {-along.y, along.x};
        if (start)
            add_join_(from, *start);
        if (end)
            add_join_(to, *end);
        add_corner_(from, left_, from.u_pulled);
        const std::uint32_t second = add_corner_(from, right_, from.u_pulled);
        target_.append_shared_vertex(add_corner_(to, left_, to.u_pulled));
        target_.append_shared_vertex(second);
        add_corner_(to, right_, to.u_pulled);
    }

    // One end of a band.
    struct End {
        Point_2D point;
        Point_2D pull;
        double u;
        double u_pulled;
    };

    std::uint32_t add_corner_(const End& end, const Side& side, double u) {
        return target_.append_unique_vertex(end.point, normal_ * side.extent + end.pull, u, side.v,
                                            color_);
    }

    // Three triangles fill the band from where it stops to the bisector.
    void add_join_(const End& end, const Join& join) {
        const Side& outer = join.turns_left ? right_ : left_;
        const Side& inner = join.turns_left ? left_ : right_;
        const double u_outer =
            std::lerp(end.u, end.u_pulled, join.turns_left ? centre_share_ : 1 - centre_share_);
        const auto add = [&](Point_2D offset, double u, double v) {
            return target_.append_unique_vertex(end.point, offset, u, v, color_);
        };
        add(join.outward * std::abs(outer.extent), end.u, outer.v);
        const std::uint32_t edge = add(normal_ * outer.extent, u_outer, outer.v);
        const std::uint32_t centre =
            add(zero_zero, end.u, std::lerp(right_.v, left_.v, centre_share_));

        target_.append_shared_vertex(edge);
        target_.append_shared_vertex(centre);
        add_corner_(end, inner, (end.u + u_outer) / 2);

        target_.append_shared_vertex(edge);
        add_corner_(end, outer, end.u_pulled);
        add_corner_(end, inner, (u_outer + end.u_pulled) / 2);
    }

    Line_sequence& target_;
    const Color_RGBA color_;
    const double resolution_;
    const double period_;
    const double most_pull_;
    const Side right_;
    const Side left_;
    const double centre_share_; // where between right and left the path itself lies

    std::vector<Point_2D> points_;
    double distance_ = 0; // along the path
    Point_2D normal_{};   // of the current band
};

Line_sequence::Line_sequence(std::shared_ptr<Texture_mosaic> atlas, const Setting& setting,
                             Color_RGBA color)
    : Sequence(std::move(atlas), setting, tweak_alpha(color), 4) {}

void Line_sequence::add_lines_(const Texture_glyph& glyph, const Geometry::Geometry& geometry,
                               Color_RGBA color, double resolution, bool with_connectors) {
    const auto kind = geometry.get_geometry_type();
    if (!Geometry::Geometry::is_multi_path(kind) && kind != Geometry::Geometry::GEOMETRY_ENVELOPE)
        throw Common::Invalid_argument_exception("Invalid geometry type for line sequence",
                                                 Common::Library::map_renderer);
    if (!(resolution > 0 && std::isfinite(resolution)))
        throw Common::Invalid_argument_exception("Invalid resolution for line sequence",
                                                 Common::Library::map_renderer);
    const Geometry::Straightened straight(
        geometry, Geometry::Straightened::practical_deviation(geometry, resolution / 4));
    const auto& paths = static_cast<const Geometry::Multi_path&>(straight.get());
    Stroker stroker(*this, glyph, tweak_alpha(color), resolution);
    for (std::int64_t path = 0; path < paths.get_path_count(); ++path)
        stroker.add_path(paths.get_path_points(path), paths.is_closed_path(path), with_connectors);
}

} // namespace Vorl_runtimecore::Map_renderer
