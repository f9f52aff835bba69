// The effects that repeat along a path.

#include "core/cim_rasterizer/effects/carto_operator.h"
#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/cim_rasterizer/effects/geometry_walker.h"
#include "core/cim_rasterizer/model/property_indexes.h"

#include <random>

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// Without keep_curves, curves arrive as short lines. Without with_holes, each ring is a path of
// its own, which suits dashes; the wave adds that option.
constexpr unsigned walked_paths =
    Path_source::polylines | Path_source::polygons | Path_source::envelopes;

// The first call for a path walks to where the pattern starts and gives out a dash; each further
// call gives the next one. Between calls the walker stands at the start of a dash, and
// `repeat_path_` tells the base that another may follow.
class Operator_dash_cursor final : public Path_geometry_cursor {
public:
    explicit Operator_dash_cursor(const Operator_input& input)
        : Path_geometry_cursor(input, walked_paths),
          ending_(input.properties.get_as_enum<Ending>(Properties::Dashes::ending)),
          offset_along_line_(input.get_length(Properties::Dashes::offset_along_line)),
          custom_ending_offset_(input.get_length(Properties::Dashes::custom_ending_offset)),
          window_(input.window) {
        pattern_.init(input.properties.get_as_double_array(Properties::Dashes::dash_template), true,
                      true);
        // The limit is in points, so this must come before the pattern is scaled. The negation
        // also catches NaN. An empty pattern makes start_walk_ fail, and the path is drawn whole.
        if (!(pattern_.length() >= Dash_pattern::finest_length && input.scale > 0))
            pattern_.set_empty();
        pattern_.scale(input.scale);
        if (!window_.is_empty()) // a rotation may swing a dash into it
            window_.inflate(pattern_.length(), pattern_.length());
    }

private:
    using Ending = Properties::Dashes::Ending;

    Geometry_ptr process_path(const Multi_path& paths, std::int64_t path) override {
        if (repeat_path_) {
            walker_.skip_unseen();
            return emit_dash_(pattern_.next_value());
        }
        if (!start_walk_(paths, path)) {
            auto whole = std::make_shared<Polyline>();
            whole->add_path(paths, path, true);
            // A ring closes without a stored segment, which a polyline lacks, so the closing line
            // is added.
            if (paths.is_closed_path(path) && !whole->is_empty() && !whole->is_closed_path(0))
                whole->close_path_with_line();
            return whole;
        }

        double phase = pattern_.get_phase(get_start_offset_());
        bool in_dash = true;
        pattern_.reset();
        double value = pattern_.next_value();
        // Finds the entry in which the path starts. With {5, 3} and a phase of 6, the dash of 5 is
        // passed, 1 is left and the path starts in the gap with 2 to go. A phase of exactly 5
        // starts with the whole gap and not with an empty dash.
        for (; phase >= value; value = pattern_.next_value()) {
            phase -= value;
            in_dash = !in_dash;
        }
        const double rest = value - phase;

        // If the path ends within this gap, it gives nothing, and the base goes on to the next
        // path.
        if (!in_dash)
            return walker_.next_position(rest) ? emit_dash_(pattern_.next_value()) : nullptr;
        if (!paths.is_closed_path(path))
            return emit_dash_(rest);
        // A closed path that starts inside a dash has the other part of it at its end. With {5,
        // 3}, a phase of 2 and a length of 16, the first piece is 3 long and the last is 2. The
        // first is held back to go out in the same polyline as the last.
        if (const auto piece = walker_.next_curve(rest))
            first_dash_ = std::make_shared<Polyline>(*piece);
        // No further dash fits, so the held piece goes out alone.
        if (!walker_.next_position(pattern_.next_value()))
            return std::exchange(first_dash_, nullptr);
        return emit_dash_(pattern_.next_value());
    }

    // False for a path that stays whole.
    bool start_walk_(const Multi_path& paths, std::int64_t path) {
        // With a pattern of 20, a path shorter than 2 stays whole.
        if (!(pattern_.length() > 0) ||
            paths.calculate_path_length_2D(path) < 0.1 * pattern_.length())
            return false;
        const bool is_ring = paths.get_geometry_type() == Geometry_type::GEOMETRY_POLYGON;
        // This must be set before the walker's init, which takes the pattern. A ring has no ends,
        // so it reserves nothing.
        pattern_.end_offset = is_ring ? 0 : get_reserved_length_() / 2;
        if (!walker_.init(paths, path, pattern_, is_ring || ending_ != Ending::no_constraint))
            return false;
        walker_.set_window(window_);
        return true;
    }

    // What a line holds beyond whole periods.
    double get_reserved_length_() const {
        // With {5, 3}, full_pattern reserves 5, so a line of 29 holds three periods and one more
        // dash, and has a dash at both ends. In the same way full_gap reserves 3, for a gap at
        // both ends. The half endings need only whole periods.
        switch (ending_) {
        case Ending::full_pattern:
            return pattern_.first_value();
        case Ending::full_gap:
            return pattern_.last_value();
        case Ending::custom:
            return custom_ending_offset_;
        default:
            return 0;
        }
    }

    // How far into the pattern a path starts.
    double get_start_offset_() const {
        // With {5, 3}, half_gap gives -1.5, so half a gap comes first; full_gap gives -3, a whole
        // gap; the default gives 2.5, half a dash. The offset along the line is negated because
        // moving the pattern forward makes the path start earlier in it.
        switch (ending_) {
        case Ending::no_constraint:
        case Ending::custom:
            return -offset_along_line_;
        case Ending::full_pattern:
            return 0;
        case Ending::half_gap:
            return -pattern_.last_value() / 2;
        case Ending::full_gap:
            return -pattern_.last_value();
        default:
            return pattern_.first_value() / 2;
        }
    }

    // Also steps over the gap behind the dash.
    Geometry_ptr emit_dash_(double length) {
        const auto dash = walker_.next_curve(length);
        // Takes exactly one value from the pattern, the gap, so that the next call finds a dash
        // again. It is set only if the dash was found, the gap fits and some path is left behind
        // it.
        repeat_path_ =
            dash && walker_.next_position(pattern_.next_value()) && !walker_.is_path_end();
        if (repeat_path_)
            return dash;
        // This was the last dash of the path. The exchange also clears the held piece, so it
        // cannot turn up in the next path.
        const auto first = std::exchange(first_dash_, nullptr);
        if (dash && first)
            dash->add_path(*first, 0, true);
        return dash ? dash : first;
    }

    Ending ending_;
    double offset_along_line_;
    double custom_ending_offset_;
    Envelope_2D window_;
    Dash_pattern pattern_;
    Geometry_walker walker_;
    std::shared_ptr<Polyline> first_dash_; // of a closed path, which goes out with the last
};

// A wave swings to one side within a period, and to the other within the next.
class Operator_wave_cursor final : public Path_geometry_cursor {
public:
    // The amplitude is measured from side to side, so 4 swings 2 to each side. Signs of amplitude
    // and period do not matter.
    explicit Operator_wave_cursor(const Operator_input& input)
        : Path_geometry_cursor(input, walked_paths | Path_source::with_holes),
          swing_(std::abs(input.get_length(Properties::Wave::amplitude)) / 2),
          period_(std::abs(input.get_length(Properties::Wave::period))),
          waveform_(input.properties.get_as_enum<Waveform>(Properties::Wave::waveform)),
          window_(input.window) {
        // Any finer wave is the same solid band to the eye, but takes minutes to stroke.
        constexpr double finest_period = 0.1; // points

        // A period below the finest length leaves the pattern empty, and process_path then copies
        // the path unchanged. Other periods are raised to at least a tenth of a point. The pattern
        // holds two of them, one for each side.
        if (period_ >= Dash_pattern::finest_length * input.scale) {
            period_ = std::max(period_, finest_period * input.scale);
            pattern_.init(std::array{period_, period_}, false, false);
        }
        if (waveform_ == Waveform::random) {
            // A fixed generator and seed give the same wave each time the effect runs.
            std::mt19937 generator(input.properties.get_as_integer(Properties::Wave::seed));
            for (double& value : random_)
                value = double(generator()) / std::mt19937::max();
        }
    }

private:
    using Waveform = Properties::Wave::Waveform;

    Geometry_ptr process_path(const Multi_path& paths, std::int64_t path) override {
        if (!(swing_ > 0 && pattern_.length() > 0) || !walker_.init(paths, path, pattern_, true))
            return copy_path(paths, path);
        walker_.set_window(window_);

        points_.clear();
        if (waveform_ == Waveform::square || waveform_ == Waveform::triangle)
            trace_corners_();
        else
            trace_curve_(paths.calculate_path_length_2D(path));
        // Only whole swings or steps are traced, so the path's own end is added to reach it.
        points_.push_back(walker_.get_path_end());

        std::shared_ptr<Multi_path> result;
        if (paths.get_geometry_type() == Geometry_type::GEOMETRY_POLYGON) {
            result = std::make_shared<Polygon>();
            // A polygon closes itself, so the end point just added, which is also the start, would
            // be there twice.
            points_.pop_back();
        } else {
            result = std::make_shared<Polyline>();
        }
        result->add_path(points_);
        return result;
    }

    // Turns the direction a quarter to the left: with direction (1, 0), a distance of 2 adds (0,
    // 2), and a negative one goes to the right.
    void add_(const Path_location& at, double to_the_left) {
        points_.push_back(at.point + Point_2D{-at.direction.y, at.direction.x} * to_the_left);
    }

    // Traces a full swing, two periods, in each round. With a period of 10 and a swing of 2, a
    // square wave goes through (0, 0), (0, 2), (10, 2), (10, -2) and (20, -2). A triangle goes
    // through (0, 0), (5, 2) and (15, -2), then steps 5 on to 20, where the next swing starts. A
    // swing that does not fit is left out.
    void trace_corners_() {
        const bool is_square = waveform_ == Waveform::square;
        while (Drawing_limit::spend(5)) {
            walker_.skip_unseen(&points_);
            const Path_location start = walker_.get_location();
            const auto first = walker_.next_point(is_square ? period_ : period_ / 2);
            const auto second = walker_.next_point(period_);
            if (!first || !second || (!is_square && !walker_.next_position(period_ / 2)))
                break;
            add_(start, 0);
            if (is_square)
                add_(start, swing_);
            add_(*first, swing_);
            if (is_square)
                add_(*first, -swing_);
            add_(*second, -swing_);
        }
    }

    void trace_curve_(double length) {
        constexpr double steps_per_period = 16;
        const double step = period_ / steps_per_period;
        // Rounds to the nearest whole number, but at least 1: a length of 36 with a period of 10
        // counts as 4.
        const double periods = std::max(1.0, std::floor(length / period_ + 0.5));
        points_.push_back(walker_.get_location().point);
        while (Drawing_limit::spend(1)) {
            walker_.skip_unseen(&points_);
            // Taken from the distance walked and not from a count of rounds, as skip_unseen may
            // pass over a stretch. It is read before the step, so the first point after the start
            // has height 0.
            const double steps = walker_.get_walked() / step;
            const auto at = walker_.next_point(step);
            if (!at)
                break;
            add_(*at, swing_ * get_height_(periods * steps / (steps_per_period * periods + 1)));
        }
    }

    // Of the curve after that many periods, about between -1 and 1.
    double get_height_(double periods) const {
        // The plain curve needs two periods for a full sine: it is at 1 after half a period and at
        // -1 after one and a half.
        constexpr double turn = 2 * std::numbers::pi;
        if (waveform_ != Waveform::random)
            return std::sin(turn * periods / 2);
        const auto sine = [&](double frequency, double phase) {
            return std::sin(turn * (frequency * periods + phase));
        };
        // The strength lies between 0.7 and 1.3, so the result can go a little beyond 1. The
        // random frequencies lie between 0.25 and 0.75; together with the sine of frequency 1 they
        // keep the swings from looking alike.
        const double strength = 1 + 0.3 * sine(0.75 - 0.5 * random_[3], random_[0]);
        return strength * (sine(1, random_[1]) + sine(0.75 - 0.5 * random_[4], random_[2])) / 2;
    }

    double swing_;
    double period_;
    Waveform waveform_;
    Envelope_2D window_;
    std::array<double, 5> random_{}; // three phases and two frequencies, from 0 to 1
    Dash_pattern pattern_;
    Geometry_walker walker_;
    std::vector<Point_2D> points_;
};

} // namespace

// The cursor copies what it needs from the input as it is made, so the input and its properties
// need not outlive this call.
std::shared_ptr<Geometry_cursor> Carto_operator::dash(const Operator_input& input) {
    return std::make_shared<Operator_dash_cursor>(input);
}

std::shared_ptr<Geometry_cursor> Carto_operator::wave(const Operator_input& input) {
    return std::make_shared<Operator_wave_cursor>(input);
}

} // namespace Vorl_runtimecore::Cim_rasterizer
