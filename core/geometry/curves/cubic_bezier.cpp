/*
 * Evaluates, bounds, cuts and integrates a cubic curve straight from its two ends and two control
 * points, and manages the costlier data derived from them. get_cache_ looks for that data in the
 * curve, then in a cache shared between curves, and builds it last. The pointer is stored under a
 * lock and read by way of an atomic flag, so threads may read one curve together, but whoever
 * changes a curve must have it alone. A change of geometry must drop the data or bring matching
 * data along.
 */
#include "core/geometry/curves/cubic_bezier.h"

#include "core/geometry/curves/cubic_bezier_cache.h"
#include "core/geometry/curves/curve_data_cache_2d.h"
#include "core/geometry/curves/polynomial_solver.h"
#include "core/geometry/curves/root_finder.h"
#include "core/geometry/model/segment_buffer.h"
#include "core/geometry/model/transformation_2d.h"

namespace Vorl_runtimecore::Geometry {

namespace {

std::mutex mutex_build_cache;

using Bezier_points = std::array<Point_2D, 4>;

// De Casteljau's scheme with a parameter of its own for each round. The piece from a to b has the
// control points (a, a, b) and (a, b, b).
Point_2D blossom(const Bezier_points& p, double u, double v, double w) {
    const Point_2D a = Line::interpolate(p[0], p[1], u), b = Line::interpolate(p[1], p[2], u),
                   c = Line::interpolate(p[2], p[3], u);
    return Line::interpolate(Line::interpolate(a, b, v), Line::interpolate(b, c, v), w);
}

// The outer points come from the curve itself, so two pieces that meet at t share exactly the same
// point there. With t0 > t1 the piece runs backwards.
Bezier_points piece_of(const Cubic_bezier& bezier, double t0, double t1) {
    const Bezier_points p = bezier.get_points();
    return {bezier.get_coord_2D(t0), blossom(p, t0, t0, t1), blossom(p, t0, t1, t1),
            bezier.get_coord_2D(t1)};
}

// Asked as a negation, so that NaN, which fails all these comparisons, is refused as well.
void check_cut(double t0, double t1, std::string_view operation) {
    if (!(t0 >= 0 && t0 <= 1 && t1 >= 0 && t1 <= 1))
        throw_invalid_argument_exception(operation);
}

// The points 0, 1, 3, 4 give middle = 6 and c = 0, 3, 3, -2, whose sum is the end, 4. Differences
// are taken as E_coordinate, not double, so that their rounding errors are tracked too.
void power_basis(const Bezier_points& p, double Point_2D::*axis, E_coordinate c[4]) {
    const auto rise = [&](int from, int to) { return E_coordinate(p[to].*axis) - p[from].*axis; };
    const E_coordinate middle = rise(1, 2) * 3.0;
    c[0] = p[0].*axis;
    c[1] = rise(0, 1) * 3.0;
    c[2] = middle - c[1];
    c[3] = rise(0, 3) - middle;
}

} // namespace

Cubic_bezier::Cubic_bezier(const Vertex_description* description) : Curve_segment(description) {
    derives_data_from_ends_ = true;
}

Cubic_bezier::Cubic_bezier(Point_2D start, Point_2D control_1, Point_2D control_2, Point_2D end)
    : Curve_segment(start, end), control_1_(control_1), control_2_(control_2) {
    derives_data_from_ends_ = true;
}

Cubic_bezier::Cubic_bezier(const Cubic_bezier& other) : Curve_segment(other) {
    other.copy_to_impl_(*this);
}

Cubic_bezier& Cubic_bezier::operator=(const Cubic_bezier& other) {
    other.copy_to(*this);
    return *this;
}

void Cubic_bezier::construct(Point_2D start, Point_2D control_1, Point_2D control_2, Point_2D end) {
    control_1_ = control_1;
    control_2_ = control_2;
    set_ends_xy(start, end);
}

std::unique_ptr<Geometry> Cubic_bezier::create_instance() const {
    return std::make_unique<Cubic_bezier>(get_description());
}

double Cubic_bezier::calculate_upper_length_2D_() const {
    return Point_2D::distance(start_xy_, control_1_) + Point_2D::distance(control_1_, control_2_) +
           Point_2D::distance(control_2_, end_xy_);
}

bool Cubic_bezier::is_degenerate_to_line() const {
    const double polygon = calculate_upper_length_2D_();
    // The chord is never longer than the polygon and equals it if the control points lie on it in
    // order. Multiplying instead of dividing lets a curve of no length count as a line: 0 >= 0.
    return 0x1p-49 * polygon >= polygon - Point_2D::distance(start_xy_, end_xy_);
}

Point_2D Cubic_bezier::end_direction_(int end) const {
    // Where a control point lies on its end the derivative vanishes, and the next point leads.
    const Bezier_points p = get_points();
    Point_2D direction{};
    for (int i = 1; i < 4 && direction == Point_2D{}; ++i)
        direction = end ? p[3] - p[3 - i] : p[i] - p[0];
    return direction.get_unit_vector();
}

void Cubic_bezier::query_coord_2D_(double t, Point_2D& point, bool extrapolate) const {
    if (extrapolate && (t < 0 || t > 1)) {
        const int end = t > 1;
        // For t = 1.5 this is the end plus half a unit along its direction, for t = -2 the start
        // less two units.
        point = get_xy_(end) + end_direction_(end) * (t - end);
        return;
    }
    // Relative to the nearer end: exact there, and no digits go to a distant origin.
    const Point_2D origin = get_xy_(t > 0.5);
    const double s = 1 - t;
    point = origin + ((start_xy_ - origin) * (s * s * s) + (control_1_ - origin) * (3 * s * s * t) +
                      (control_2_ - origin) * (3 * s * t * t) + (end_xy_ - origin) * (t * t * t));
}

Point_2D Cubic_bezier::get_derivative_(int order, double t) const {
    const Point_2D a = control_1_ - start_xy_, b = control_2_ - control_1_,
                   c = end_xy_ - control_2_;
    const double s = 1 - t;
    switch (order) {
    case 0: {
        Point_2D point;
        query_coord_2D_(t, point, false);
        return point;
    }
    case 1:
        // The legs a, b and c of the control polygon act as control points of a curve one degree
        // lower: 3a at t = 0, 3c at t = 1.
        return (a * (s * s) + b * (2 * s * t) + c * (t * t)) * 3;
    case 2:
        return ((b - a) * s + (c - b) * t) * 6;
    case 3:
        return ((c - b) - (b - a)) * 6;
    default:
        return {};
    }
}

Point_2D Cubic_bezier::get_tangent_(double t) const {
    return get_derivative_(1, std::clamp(t, 0.0, 1.0));
}

void Cubic_bezier::query_envelope(Envelope_2D& box) const {
    box.set_coords(start_xy_.x, start_xy_.y, end_xy_.x, end_xy_.y);
    const auto widen = [this](double Point_2D::*axis, double& low, double& high) {
        const Envelope_1D ends{low, high};
        // The curve stays within the hull of its points, so on this axis it cannot pass the ends
        // if the control points do not. This also keeps an axis with four equal coordinates, whose
        // derivative is zero everywhere, from the root finder.
        if (ends.contains(control_1_.*axis) && ends.contains(control_2_.*axis))
            return;
        const double a = (control_1_ - start_xy_).*axis, b = (control_2_ - control_1_).*axis,
                     c = (end_xy_ - control_2_).*axis;
        // The roots of a third of the derivative. For x = 0, 3, 3, 0 the differences 3, 0, -3 give
        // -6t + 3 = 0, so t = 0.5 and the box reaches 2.25, not the control points' 3.
        double turns[2];
        const int count =
            Root_finder::quadratic_real_roots((c - b) - (b - a), 2 * (b - a), a, {0, 1}, turns);
        for (int i = 0; i < count; ++i) {
            const double value = get_coord_2D(std::clamp(turns[i], 0.0, 1.0)).*axis;
            low = std::min(low, value);
            high = std::max(high, value);
        }
    };
    widen(&Point_2D::x, box.xmin, box.xmax);
    widen(&Point_2D::y, box.ymin, box.ymax);
}

void Cubic_bezier::query_loose_envelope(Envelope_2D& box) const {
    box.set_from_points(get_points());
}

void Cubic_bezier::query_loose_envelope(Envelope_3D& box) const {
    Envelope_2D flat;
    query_loose_envelope(flat);
    const Envelope_1D z = query_interval(Semantics::Z, 0);
    box.set_coords(flat.xmin, flat.ymin, z.vmin, flat.xmax, flat.ymax, z.vmax);
}

void Cubic_bezier::apply_transformation(const Transformation_2D& transformation) {
    construct(transformation.transform(start_xy_), transformation.transform(control_1_),
              transformation.transform(control_2_), transformation.transform(end_xy_));
}

void Cubic_bezier::split_bezier_ignore_attributes(double t, Cubic_bezier* left,
                                                  Cubic_bezier* right) const {
    if (left == this || right == this)
        throw_invalid_argument_exception("Cubic_bezier::split_bezier_ignore_attributes");
    if (left)
        left->construct(piece_of(*this, 0, t).data());
    if (right)
        right->construct(piece_of(*this, t, 1).data());
}

void Cubic_bezier::cut_bezier_ignore_attributes(double t0, double t1, Cubic_bezier& piece) const {
    check_cut(t0, t1, "Cubic_bezier::cut_bezier_ignore_attributes");
    // All four points are computed before the first is written, so the piece may be this curve
    // itself.
    piece.construct(piece_of(*this, t0, t1).data());
}

void Cubic_bezier::cut(double t0, double t1, Segment_buffer& piece) const {
    check_cut(t0, t1, "Cubic_bezier::cut");
    Cubic_bezier& bezier = *piece.create_cubic_bezier();
    cut_attributes_(t0, t1, bezier);
    bezier.construct(piece_of(*this, t0, t1).data());
}

// The integral of y dx along the curve, with y taken from the start so that a distant origin costs
// no digits. The points (0, 0), (0, 1), (1, 1), (1, 0) give c1 = (0, 3), c2 = (3, -3), c3 = (-2,
// 0) and 1.5 - 0.9 = 0.6; run backwards, they give -0.6.
double Cubic_bezier::calculate_area_2D_helper_() const {
    const Point_2D c1 = (control_1_ - start_xy_) * 3, middle = (control_2_ - control_1_) * 3;
    const Point_2D c2 = middle - c1, c3 = (end_xy_ - start_xy_) - middle;
    return c1.x * (c1.y / 2 + c2.y / 3 + c3.y / 4) +
           c2.x * (2 * c1.y / 3 + c2.y / 2 + 2 * c3.y / 5) +
           c3.x * (3 * c1.y / 4 + 3 * c2.y / 5 + c3.y / 2);
}

void Cubic_bezier::copy_to_impl_(Segment& other) const {
    auto& bezier = static_cast<Cubic_bezier&>(other);
    bezier.control_1_ = control_1_;
    bezier.control_2_ = control_2_;
    // The data is constant once built, so copies share it. Another thread may be storing it in the
    // source, hence the query that goes by the flag.
    bezier.cache_ = Helper::get_bezier_cache_no_build(*this);
    bezier.has_cache_.store(bezier.cache_ != nullptr, std::memory_order_relaxed);
}

void Cubic_bezier::swap_impl_(Segment& other) {
    auto& bezier = static_cast<Cubic_bezier&>(other);
    std::swap(control_1_, bezier.control_1_);
    std::swap(control_2_, bezier.control_2_);
    Helper::swap_cached_values(*this, bezier);
}

void Cubic_bezier::reverse_impl_() {
    std::swap(control_1_, control_2_);
    // The cached values refer to parameters counted from the start, and reversal turns each t into
    // 1 - t. The ends are not exchanged here.
    drop_derived_data_();
}

bool Cubic_bezier::equals_impl_(const Segment& other) const {
    const auto& bezier = static_cast<const Cubic_bezier&>(other);
    return control_1_ == bezier.control_1_ && control_2_ == bezier.control_2_;
}

bool Cubic_bezier::equals_impl_(const Segment& other, double tolerance) const {
    const auto& bezier = static_cast<const Cubic_bezier&>(other);
    return (control_1_ - bezier.control_1_).norm(0) <= tolerance &&
           (control_2_ - bezier.control_2_).norm(0) <= tolerance;
}

std::int32_t Cubic_bezier::get_hash_code_impl_() const {
    std::int32_t hash = 11;
    for (const double coordinate : {control_1_.x, control_1_.y, control_2_.x, control_2_.y})
        hash = hash_double(hash, coordinate);
    return hash;
}

std::int64_t Cubic_bezier::estimate_memory_size_impl_() const {
    return sizeof(Cubic_bezier) - sizeof(Segment) + Helper::estimate_cached_data_size(*this);
}

void Cubic_bezier::drop_derived_data_() {
    // No other thread may be reading the curve now, and references from get_cache_ are not to be
    // used after this, as the last owner may be gone.
    has_cache_.store(false, std::memory_order_relaxed);
    cache_ = nullptr;
}

const Cubic_bezier_cache& Cubic_bezier::get_cache_() const {
    if (!has_cache_.load(std::memory_order_acquire)) {
        Curve_data_cache_2d& shared = *Curve_data_cache_2d::get_instance();
        Curve_data_cache_2d::Value value;
        // Two threads may both miss and build the data twice. That costs only time, as
        // set_cached_values keeps the first and discards the other, and the lock need not be held
        // during the long work.
        if (!shared.find_value(*this, value)) {
            value = std::make_shared<Cubic_bezier_cache>(*this);
            shared.add_value(*this, value);
        }
        Helper::set_cached_values(
            *this, std::static_pointer_cast<const Cubic_bezier_cache>(std::move(value)));
    }
    // Not null even if another thread stored it: this thread has either seen the flag raised or
    // held the lock after that store.
    return *cache_;
}

std::shared_ptr<const Cubic_bezier_cache>
Cubic_bezier::Helper::build_bezier_cache(const Cubic_bezier& bezier) {
    bezier.get_cache_();
    return bezier.cache_;
}

std::shared_ptr<const Cubic_bezier_cache>
Cubic_bezier::Helper::get_bezier_cache_no_build(const Cubic_bezier& bezier) {
    return bezier.has_cache_.load(std::memory_order_acquire) ? bezier.cache_ : nullptr;
}

void Cubic_bezier::Helper::set_cached_values(const Cubic_bezier& bezier,
                                             std::shared_ptr<const Cubic_bezier_cache> cache) {
    const std::lock_guard lock(mutex_build_cache);
    // The first data stays, because references to it may already be in use elsewhere.
    if (bezier.cache_ || !cache)
        return;
    bezier.cache_ = std::move(cache);
    // Raised last: whoever sees the flag must also see the finished pointer and what it points to.
    bezier.has_cache_.store(true, std::memory_order_release);
}

void Cubic_bezier::Helper::reset_cached_values(Cubic_bezier& bezier) {
    bezier.drop_derived_data_();
}

void Cubic_bezier::Helper::swap_cached_values(Cubic_bezier& a, Cubic_bezier& b) {
    a.cache_.swap(b.cache_);
    a.has_cache_ = a.cache_ != nullptr;
    b.has_cache_ = b.cache_ != nullptr;
}

std::int64_t Cubic_bezier::Helper::estimate_cached_data_size(const Cubic_bezier& bezier) {
    const auto cache = get_bezier_cache_no_build(bezier);
    if (!cache)
        return 0;
    return sizeof *cache + cache->knots.capacity() * sizeof(Cubic_bezier_cache::Knot);
}

void Cubic_bezier::Helper::get_polynomial_coefs_x(const Cubic_bezier& bezier, E_coordinate c[4]) {
    power_basis(bezier.get_points(), &Point_2D::x, c);
}

void Cubic_bezier::Helper::get_polynomial_coefs_y(const Cubic_bezier& bezier, E_coordinate c[4]) {
    power_basis(bezier.get_points(), &Point_2D::y, c);
}

Cubic_bezier::Helper::Special_points
Cubic_bezier::Helper::get_special_points(const Cubic_bezier& bezier) {
    // Finding them anew is cheaper than asking the shared cache.
    if (bezier.has_cache_.load(std::memory_order_acquire))
        return bezier.cache_->special_points;
    Special_points points;
    build_bezier_special_points_(bezier, points);
    return points;
}

void Cubic_bezier::Helper::build_bezier_special_points_(const Cubic_bezier& bezier,
                                                        Special_points& out) {
    // Insertion keeps the list sorted; it ends in 1.
    E_coordinate points[6] = {0.0, 1.0};
    int count = 2;
    for (const auto axis : {&Point_2D::x, &Point_2D::y}) {
        E_coordinate c[4], turns[2];
        power_basis(bezier.get_points(), axis, c);
        const int turn_count =
            Polynomial_solver::quadratic_real_roots(c[3] * 3.0, c[2] * 2.0, c[1], {0, 1}, turns);
        for (int i = 0; i < turn_count; ++i) {
            // Turns at the ends would repeat 0 or 1; the negation drops NaN too.
            if (!(turns[i].value > 0 && turns[i].value < 1))
                continue;
            // No bounds check is needed, since the leading 0 is below every turn and stops the
            // shift.
            int place = count++;
            for (; points[place - 1].value > turns[i].value; --place)
                points[place] = points[place - 1];
            points[place] = turns[i];
        }
    }

    // Points that their error bounds cannot tell apart become their mean, or the end among them.
    out.add(0);
    // For 0, 0.40, 0.41, 1 with errors of 0.01 on the inner two, 0.02 >= 0.01 joins these and the
    // list becomes 0, 0.405, 1. The group that holds the final 1 never closes in the loop; the add
    // after it stands for that group.
    for (int first = 0, last = 0; last + 1 < count; ++last) {
        if (points[last].error + points[last + 1].error >=
            points[last + 1].value - points[last].value)
            continue;
        double sum = 0;
        for (int i = first; i <= last; ++i)
            sum += points[i].value;
        if (first > 0)
            out.add(sum / (last + 1 - first));
        first = last + 1;
    }
    out.add(1);
}

} // namespace Vorl_runtimecore::Geometry
