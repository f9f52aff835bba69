#include "core/map_renderer/sequences/line_sequence.h"

#include "core/common/exception.h"
#include "core/geometry/base/straightened.h"
#include "core/geometry/model/multi_path.h"
#include "core/map_renderer/sequences/area_sequence.h"

#include <numbers>

namespace Vorl_runtimecore::Map_renderer {

// The stroker makes the triangles of one path after the other.
//
// A band goes from point to point and is as wide as the line. A wedge fills the outside of each
// turn; on the inside the bands stop short where their sides meet, so that a translucent line
// covers nothing twice. All of that is in pixels, and fits at other scales too.
//
// Where turns follow each other closely, or the path crosses itself, bands do overlap. The depth
// test then lets the first one win; so a translucent line is made of its core, without the pixels
// that its edge covers in part, then of those that it covers by more than half, and then of the
// whole.
class Line_sequence::Stroker {
public:
    // Pixels from the edge to the core.
    static constexpr double core_depth = 0.5;

    enum class Part { core, more_than_half, whole };

    Stroker(Line_sequence& target, const Texture_glyph& glyph, Color_RGBA color, double resolution,
            const Line_shape& shape, Part part)
        : target_(target), color_(color), resolution_(resolution), period_(glyph.nominal_size.x),
          tile_count_(glyph.tile_count), tile_height_(glyph.texture_coordinates.get_height()),
          shape_(shape), only_core_(part != Part::whole),
          opacity_step_(shape.dashes.empty() || part == Part::whole ? 0
                        : part == Part::core                        ? 2
                                                                    : 1),
          radius_(shape.width / 2), thinning_(shape.is_soft_edge ? 0 : 0.1 * resolution) {
        const Geometry::Envelope_2D& box = glyph.rectangle;
        const Geometry::Envelope_2D& texture = glyph.texture_coordinates;
        centre_v_ = std::lerp(texture.ymin, texture.ymax, -box.ymin / (box.ymax - box.ymin));
        const double reach = part == Part::core                   ? radius_ - core_depth
                             : part == Part::more_than_half       ? radius_
                             : shape.width > 0 && !shape.has_glow ? radius_ + soft_edge
                                                                  : INFINITY;
        // Near its edge, a solid tile would blend into the core, too.
        const double inset = part == Part::core && shape.dashes.empty() ? 0.5 : 0;
        const auto side = [&](double extent, double v) {
            const double used = std::min(std::abs(extent), reach);
            return Side{std::copysign(used, extent),
                        std::lerp(centre_v_, v, std::max(used - inset, 0.0) / std::abs(extent))};
        };
        right_ = side(box.ymin, texture.ymin);
        left_ = side(box.ymax, texture.ymax);

        // Chords stay this close to the edge of a round join or cap.
        constexpr double tolerance = 0.2;
        largest_step_ = 2 * std::acos(1 - std::min(tolerance / std::max(radius_, 0.5), 0.3));
    }

    // The line then runs beside its path, on the area's side, and is cut off just behind its
    // middle, from where on the area covers everything.
    void become_soft_edge(bool area_is_left) {
        constexpr double overlap = 0.25;
        Side& inner = area_is_left ? left_ : right_;
        inner.v = std::lerp(centre_v_, inner.v, overlap / std::abs(inner.extent));
        inner.extent = std::copysign(overlap, inner.extent);
        const Side& outer = area_is_left ? right_ : left_;
        centre_v_ = std::lerp(centre_v_, outer.v, soft_edge_inset / std::abs(outer.extent));
        const double shift = area_is_left ? soft_edge_inset : -soft_edge_inset;
        left_.extent += shift;
        right_.extent += shift;
    }

    void add_path(std::span<const Point_2D> path, bool closed) {
        points_.clear();
        for (const Point_2D point : path) // a segment without length has no direction
            if (std::isfinite(point.x + point.y) && (points_.empty() || point != points_.back()))
                points_.push_back(point);
        if (closed && points_.size() > 1 && points_.back() == points_.front())
            points_.pop_back();
        thin_out_();
        const std::size_t count = points_.size();
        distance_ = 0;
        if (count == 1 && path.size() > 1) {
            stretch_tiles_(0, false);
            add_segment_(points_[0], points_[0], {1, 0}, cap_(), cap_());
        }
        if (count < 2)
            return;
        const std::size_t segment_count = closed ? count : count - 1;
        stretch_tiles_(segment_count, closed || shape_.fits_whole_tiles);

        const auto leg = [&](std::size_t from) {
            const Point_2D way = points_[(from + 1) % count] - points_[from % count];
            return Leg{way.get_unit_vector(), way.length() / resolution_};
        };
        Leg current = leg(0);
        Ending start = closed ? turn_between_(leg(count - 1), current, 0) : end_of_path_(0);
        start.reach = -start.reach;
        for (std::size_t i = 0; i < segment_count; ++i) {
            const bool is_last = !closed && i + 1 == segment_count;
            const Leg next = is_last ? current : leg(i + 1);
            const double distance = distance_ + current.pixels * resolution_;
            const Ending end =
                is_last ? end_of_path_(distance) : turn_between_(current, next, distance);
            add_segment_(points_[i], points_[(i + 1) % count], current.direction, start, end);
            start = end;
            start.reach = -end.reach;
            current = next;
        }
    }

private:
    // Floats resolve a hundredth of a pixel at this many pixels.
    static constexpr double farthest_exact = 65536;

    // Pixels beyond a line's edge that it still tints.
    static constexpr double soft_edge = 0.75;

    // One long side of the band: how far to the left it lies, and its row in the texture.
    struct Side {
        double extent;
        double v;
    };

    struct Leg {
        Point_2D direction;
        double pixels;
    };

    // The ways between two that are less than half a turn apart; at first, all.
    struct Sector {
        bool is_whole() const { return right == Point_2D{}; }
        bool holds(Point_2D way) const {
            return right.cross_product(way) >= 0 && way.cross_product(left) >= 0;
        }
        void narrow_to(const Sector& other) {
            if (is_whole())
                *this = other;
            if (right.cross_product(other.right) > 0)
                right = other.right;
            if (other.left.cross_product(left) > 0)
                left = other.left;
        }

        Point_2D right{}, left{};
    };

    // What lies at one end of a segment: a cap, a turn, or nothing where it merely goes on.
    struct Ending {
        double reach = 0; // pixels by which the band goes on, straight, beyond the path's point
        bool is_cap = false;
        Point_2D before{}; // the direction into a turn, (0, 0) without one
        bool turns_left = false;
        double pull = 0; // pixels by which the inner side stops short

        // For a turn in a gap: how many pixels farther on the gap is clear of the dashes' caps. The
        // join shows that place, and so nothing until a zoom brings a dash there.
        std::optional<double> clear_place{};

        // Whether the band ends at the path's point, and only its inner side stops short. Otherwise
        // it ends in a straight line from its inner to its outer corner, which takes less triangles
        // but is less exact, above all at another scale.
        bool is_bent = false;

        bool has_join() const { return before != Point_2D{}; }
        bool is_turn() const { return has_join() && !clear_place; }
    };

    Ending cap_() const { return {.is_cap = true}; }

    // How far a dash goes on beyond its end, in pixels.
    double reach_of_cap_() const {
        using enum Cim_rasterizer::Cap_type;
        return (shape_.cap == round || shape_.cap == square ? radius_ : 0.5) * cap_stretch_;
    }

    // Whether the caps of some neighbouring dashes leave room between them.
    bool leaves_gaps_() const {
        double widest = 0;
        for (std::size_t i = 0; i < shape_.dashes.size(); ++i) {
            const double next = i + 1 < shape_.dashes.size() ? shape_.dashes[i + 1].from
                                                             : shape_.dashes[0].from + period_;
            widest = std::max(widest, next - shape_.dashes[i].to);
        }
        return cap_stretch_ > 0 && widest * stretch_ > 2 * reach_of_cap_();
    }

    // In a gap between dashes there is no cap or join. But the cap of the dash before may reach
    // beyond that place on the path, by this many pixels, or that of the next one begin before it,
    // which is negative. Nothing within a dash.
    std::optional<Ending> ending_in_gap_(double distance) const {
        if (shape_.dashes.empty() || shape_.has_glow || !has_gaps_)
            return std::nullopt;
        constexpr double tolerance = 1e-3;
        const double period = period_ * stretch_;
        const double cap = reach_of_cap_();
        double behind = -INFINITY;
        double ahead = -INFINITY;
        for (const auto& [from, to] : shape_.dashes) {
            const double place = distance / resolution_ - from * stretch_ + tolerance;
            const double since_start = place - std::floor(place / period) * period - tolerance;
            const double since_end = since_start - (to - from) * stretch_;
            if (since_start > tolerance && since_end < -tolerance)
                return std::nullopt;
            if (since_end >= -tolerance)
                behind = std::max(behind, cap - since_end);
            ahead = std::max(ahead, cap - (since_start > tolerance ? period - since_start : 0));
        }
        Ending ending;
        if (behind + ahead + 2 * soft_edge <= 0)
            ending.clear_place = std::clamp(0.0, behind + soft_edge, -ahead - soft_edge);

        // A dot in the very place counts as both.
        behind = std::max(behind, 0.0);
        ahead = std::max(ahead, 0.0);
        const bool shows_next = ahead > behind + (distance > 0 ? tolerance : -tolerance);
        ending.reach = shows_next ? -ahead : behind;
        return ending;
    }

    Ending end_of_path_(double distance) const { return ending_in_gap_(distance).value_or(cap_()); }

    Ending turn_between_(const Leg& in, const Leg& out, double distance) const {
        const double cross = in.direction.cross_product(out.direction);
        const double dot = in.direction.dot_product(out.direction);
        if (std::abs(cross) < 1e-9 && dot > 0)
            return {};
        const bool turns_left = cross >= 0;
        if (auto ending = ending_in_gap_(distance)) {
            if (ending->clear_place) {
                ending->before = in.direction;
                ending->turns_left = turns_left;
            }
            return *ending;
        }
        const double inner = std::abs((turns_left ? left_ : right_).extent);
        const double tangent = std::abs(cross) / std::max(dot + 1, 1e-3); // of half the turn

        // A longer one would stick out as soon as the map is a little smaller.
        const double pull = tangent * inner;
        const double most = std::min({in.pixels, out.pixels, 3 * inner});
        const bool needs_centre =
            shape_.has_glow || !shape_.dashes.empty() || shape_.width == 0 || color_.alpha < 255;
        return {.before = in.direction,
                .turns_left = turns_left,
                .pull = std::min(pull, most),
                .is_bent = needs_centre || pull > most};
    }

    // Drops points of a long path where nobody sees it: they lie within `thinning_` of the straight
    // way between those that stay. A short path keeps all, and so its room in the buffer when it is
    // made anew for another scale.
    void thin_out_() {
        constexpr std::size_t longest_short_path = 200;
        if (thinning_ == 0 || points_.size() <= longest_short_path)
            return;
        std::size_t count = 1;
        Sector sector;    // of the ways from the last point that stays
        double reach = 0; // the squared length of that to the point before
        for (std::size_t i = 1; i < points_.size(); ++i) {
            if (const Point_2D way = points_[i] - points_[count - 1];
                !sector.is_whole() && (way.sqr_length() < reach || !sector.holds(way))) {
                points_[count++] = points_[i - 1];
                sector = {};
            }
            const Point_2D way = points_[i] - points_[count - 1];
            reach = way.sqr_length();
            if (reach <= thinning_ * thinning_)
                continue;
            const Point_2D aside = Point_2D{-way.y, way.x} * (thinning_ / std::sqrt(reach));
            sector.narrow_to({way - aside, way + aside});
        }
        if (points_.back() != points_[count - 1])
            points_[count++] = points_.back();
        points_.resize(count);
    }

    // Chooses the tile of the path, too.
    void stretch_tiles_(std::size_t segment_count, bool to_fit) {
        double length = 0;
        for (std::size_t i = 0; to_fit && i < segment_count; ++i)
            length += Point_2D::distance(points_[i], points_[(i + 1) % points_.size()]);
        const double periods = length / (period_ * resolution_);
        stretch_ = to_fit ? periods / std::max(std::round(periods), 1.0) : 1;
        tile_length_ = period_ * resolution_ * stretch_;
        const Stretched_tile tile = Stretched_tile::nearest_to(stretch_, tile_count_);
        tile_top_ = tile.index * tile_height_;
        cap_stretch_ = tile.stretch > 0 ? stretch_ / tile.stretch : 0;
        has_gaps_ = leaves_gaps_();
    }

    // Cuts the segment at each seam of the world.
    void add_segment_(Point_2D a, Point_2D b, Point_2D along, const Ending& start,
                      const Ending& end) {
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
            add_in_stretches_(from - origin, to - origin, along, from == a ? start : Ending{},
                              world == last ? end : Ending{});
            if (world == last)
                return;
            from = to;
        }
    }

    // A band whose ends lie millions of pixels away would waver in place and width.
    void add_in_stretches_(Point_2D a, Point_2D b, Point_2D along, const Ending& start,
                           const Ending& end) {
        const double pixels = Point_2D::distance(a, b) / resolution_;
        const double most = std::min(spare_bands_ + 1, 512);
        const int count =
            pixels > farthest_exact ? int(std::min(std::ceil(pixels / farthest_exact), most)) : 1;
        spare_bands_ -= count - 1;
        for (int i = 0; i < count; ++i)
            add_band_(a + (b - a) * (double(i) / count),
                      i + 1 == count ? b : a + (b - a) * (double(i + 1) / count), along,
                      i == 0 ? start : Ending{}, i + 1 == count ? end : Ending{});
    }

    void add_band_(Point_2D a, Point_2D b, Point_2D along, const Ending& start, const Ending& end) {
        if (distance_ > farthest_exact * resolution_) // by whole tiles, so that it does not show
            distance_ = std::fmod(distance_, tile_length_);
        Band_end from(*this, a, along, start, 1);
        if (start.has_join())
            add_join_(from, start, along);
        if (start.is_cap)
            add_cap_(a, along * -1);
        distance_ += Point_2D::distance(a, b);
        Band_end to(*this, b, along, end, -1);

        // Either end is straight, or bent at its centre.
        Corner& pivot = start.is_bent ? from.centre : from.left;
        Corner& far_pivot = end.is_bent ? to.centre : to.left;
        if (start.is_bent)
            add_triangle_(from.left, from.centre, to.left);
        if (end.is_bent)
            add_triangle_(to.left, pivot, to.centre);
        add_triangle_(pivot, from.right, far_pivot);
        add_triangle_(far_pivot, from.right, to.right);
        if (end.is_cap)
            add_cap_(b, along);
    }

    // Along the path: on the map, and some pixels farther.
    struct Place {
        double distance;
        double pixels;
    };

    Place place_(double pixels = 0) const { return {distance_, pixels}; }

    struct Corner {
        Point_2D point;
        Point_2D offset;
        Place place;
        double v;
        std::optional<std::uint32_t> number{}; // once it has been used
    };

    void add_triangle_(Corner& a, Corner& b, Corner& c) {
        for (Corner* corner : {&a, &b, &c})
            if (corner->number)
                target_.append_shared_vertex(*corner->number);
            else
                corner->number = target_.append_unique_vertex(corner->point, corner->offset,
                                                              u_of_(corner->place), v_of_(*corner),
                                                              color_, opacity_step_);
    }

    // A map distance for each pixel of the tile; the program scales it.
    double u_of_(Place place) const { return place.distance * resolution_ / tile_length_; }

    double v_of_(const Corner& corner) const {
        const bool is_solid = shape_.dashes.empty() && shape_.width > 0;
        const double v = corner.v - tile_top_;
        return is_solid ? v : fold_in(corner.place.pixels * resolution_ / tile_length_, v);
    }

    // `inwards` is 1 where the band starts, and -1 where it ends.
    struct Band_end {
        Band_end(const Stroker& stroker, Point_2D point, Point_2D along, const Ending& ending,
                 double inwards) {
            const Point_2D normal{-along.y, along.x};
            const auto corner = [&](const Side& side, double pull) {
                return Corner{point, normal * side.extent + along * (inwards * pull),
                              stroker.place_(inwards * pull), side.v};
            };
            const double outer = ending.is_cap ? -stroker.flat_cap_start_() : -ending.reach;
            const double inner = ending.is_turn() ? ending.pull : outer;
            left = corner(stroker.left_, ending.turns_left ? inner : outer);
            centre = corner({0, stroker.centre_v_}, outer);
            right = corner(stroker.right_, ending.turns_left ? outer : inner);
        }

        Corner left, centre, right;
    };

    // The triangles from `hub` to the chords of an arc, in the hub's place along the path. A
    // positive turn is to the left.
    void add_fan_(Corner& hub, Point_2D centre, Point_2D from, double turn, int count,
                  const Side& side, double pixels = 0) {
        const Place rim_place = place_(pixels);
        const double step = turn / count;
        const double cos = std::cos(step);
        const double sin = std::sin(step);
        const auto on_rim = [&] {
            return Corner{hub.point, centre + from * std::abs(side.extent), rim_place, side.v};
        };
        Corner last = on_rim();
        for (int i = 0; i < count; ++i) {
            from = {from.x * cos - from.y * sin, from.y * cos + from.x * sin};
            Corner next = on_rim();
            add_triangle_(hub, last, next);
            last = next;
        }
    }

    int chords_of_(double turn) const {
        return std::max(int(std::ceil(std::abs(turn) / largest_step_ - 1e-6)), 1);
    }

    void add_join_(Band_end& band, const Ending& turn, Point_2D along) {
        using enum Cim_rasterizer::Join_type;
        const Side& outer = turn.turns_left ? right_ : left_;
        const double sign = turn.turns_left ? 1 : -1;
        const Point_2D before = Point_2D{turn.before.y, -turn.before.x} * sign;
        const Point_2D after = Point_2D{along.y, -along.x} * sign;
        const double cos = before.dot_product(after);
        const double pixels = turn.clear_place.value_or(0);
        Corner in_gap{band.centre.point, {}, place_(pixels), centre_v_};
        Corner& hub = turn.clear_place  ? in_gap
                      : turn.is_bent    ? band.centre
                      : turn.turns_left ? band.left
                                        : band.right;

        constexpr double miter_limit = 4;
        if (shape_.join == miter && (1 + cos) * miter_limit * miter_limit >= 2) {
            const auto corner = [&](Point_2D direction) {
                return Corner{hub.point, direction * std::abs(outer.extent), place_(pixels),
                              outer.v};
            };
            Corner first = corner(before);
            Corner tip = corner((before + after) * (1 / (1 + cos)));
            Corner last = corner(after);
            add_triangle_(hub, first, tip);
            add_triangle_(hub, tip, last);
            return;
        }
        const double angle = std::acos(std::clamp(cos, -1.0, 1.0));
        add_fan_(hub, {}, before, sign * angle, shape_.join == round ? chords_of_(angle) : 1, outer,
                 pixels);
    }

    bool has_round_caps_() const { return shape_.cap == Cim_rasterizer::Cap_type::round; }

    // The band ends a little before a flat edge, as that fades out like the sides.
    double flat_cap_start_() const {
        if (shape_.width == 0 || has_round_caps_())
            return 0;
        const double reach = shape_.cap == Cim_rasterizer::Cap_type::square ? radius_ : 0;
        return reach - std::min(radius_, 0.5);
    }

    void add_cap_(Point_2D point, Point_2D outwards) {
        using std::numbers::pi;
        if (shape_.width == 0)
            return;
        const Point_2D normal{-outwards.y, outwards.x};
        if (has_round_caps_()) {
            Corner hub{point, {}, place_(), centre_v_};
            return add_fan_(hub, {}, normal, -pi, chords_of_(pi), left_);
        }
        if (only_core_)
            return;

        // A strip along the edge, and its rounded corners.
        const double inner = radius_ - std::min(radius_, 0.5);
        const double inner_v = std::lerp(centre_v_, left_.v, inner / left_.extent);
        const Side rim{left_.extent - inner, left_.v};
        const auto corner = [&](double outer_share, double side) {
            return Corner{point,
                          outwards * (flat_cap_start_() + outer_share * rim.extent) +
                              normal * (side * inner),
                          place_(), outer_share > 0 ? rim.v : inner_v};
        };
        Corner left = corner(0, 1), far_left = corner(1, 1);
        Corner right = corner(0, -1), far_right = corner(1, -1);
        add_triangle_(left, right, far_left);
        add_triangle_(far_left, right, far_right);
        add_fan_(left, left.offset, normal, -pi / 2, 2, rim);
        add_fan_(right, right.offset, outwards, -pi / 2, 2, rim);
    }

    Line_sequence& target_;
    const Color_RGBA color_;
    const double resolution_;
    const double period_;
    const int tile_count_;
    const double tile_height_; // in the texture
    const Line_shape shape_;
    const bool only_core_;
    const std::uint32_t opacity_step_; // the ends of dashes are parts of the edge, too
    const double radius_;
    const double thinning_; // in map units; 0 for a path that keeps all its points
    double centre_v_;       // of the path itself
    Side right_;
    Side left_;
    double largest_step_; // of round joins and caps, in radians

    std::vector<Point_2D> points_;
    double distance_ = 0;     // along the path
    int spare_bands_ = 65536; // that long segments may still be cut into, so that any line fits

    // How the tile fits this path.
    double tile_length_ = 0; // on the map
    double stretch_ = 1;
    double cap_stretch_ = 1; // of the ends of dashes, which should not be; 0 without gaps
    bool has_gaps_ = false;
    double tile_top_ = 0; // in the texture, below that of the first tile
};

Line_sequence::Line_sequence(std::shared_ptr<Texture_mosaic> atlas, const Setting& setting,
                             Color_RGBA color)
    : Sequence(std::move(atlas), setting, tweak_alpha(color), 4) {}

void Line_sequence::add_lines_with_connectors(const Texture_glyph& glyph,
                                              const Geometry::Geometry& geometry, Color_RGBA color,
                                              double resolution, const Line_shape& shape) {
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
    const auto add_all = [&](Stroker::Part part) {
        Stroker stroker(*this, glyph, tweak_alpha(color), resolution, shape, part);
        if (is_soft_edge_)
            stroker.become_soft_edge(lies_left_of_rings(paths));
        for (std::int64_t path = 0; path < paths.get_path_count(); ++path)
            stroker.add_path(paths.get_path_points(path), paths.is_closed_path(path));
    };
    is_soft_edge_ = shape.is_soft_edge;
    tints_once_ = is_soft_edge_ || (shape.width > 2 * Stroker::core_depth && color.alpha < 255);
    if (tints_once_ && !is_soft_edge_ && paths.get_point_count() > 2) {
        add_all(Stroker::Part::core);
        add_all(Stroker::Part::more_than_half);
    }
    add_all(Stroker::Part::whole);
}

} // namespace Vorl_runtimecore::Map_renderer
