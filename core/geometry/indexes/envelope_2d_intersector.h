#pragma once

#include "core/geometry/indexes/interval_tree.h"
#include "core/geometry/model/envelope_2d.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {

// Enumerates the pairs of boxes that are at most a tolerance apart on both axes, each pair once:
// between a red and a blue set, or within one set. Takes O((n + pairs) log n) time, and finds the
// pairs as they are asked for, so stopping early is cheap.
//
// Construct both sets (or the one), then call `next` until it returns false. Constructing a set
// anew starts over. Adding to or ending a construction that is not the open one throws the
// invalid-call error. Empty boxes pair with nothing.
class Envelope_2D_intersector_impl {
public:
    // Before the first `next`.
    void set_tolerance(double tolerance) { tolerance_ = tolerance; }

    // `element` is the caller's name for the box.
    void start_red_construction() { start_(Construction::red); }
    void add_red_envelope(std::int64_t element, const Envelope_2D& box) {
        add_(Construction::red, element, box);
    }
    void end_red_construction() { end_(Construction::red); }

    void start_blue_construction() { start_(Construction::blue); }
    void add_blue_envelope(std::int64_t element, const Envelope_2D& box) {
        add_(Construction::blue, element, box);
    }
    void end_blue_construction() { end_(Construction::blue); }

    // The one set takes the place of the red one; both handles of a pair then refer to it.
    void start_construction() { start_(Construction::single); }
    void add_envelope(std::int64_t element, const Envelope_2D& box) {
        add_(Construction::single, element, box);
    }
    void end_construction() { end_(Construction::single); }

    bool next();

    // The red and the blue box of the current pair, counted in the order they were added.
    std::int64_t get_handle_a() const { return handle_a_; }
    std::int64_t get_handle_b() const { return handle_b_; }

    std::int64_t get_red_element(std::int64_t handle) const { return red_.elements[handle]; }
    std::int64_t get_blue_element(std::int64_t handle) const { return blue_.elements[handle]; }
    const Envelope_2D& get_red_envelope(std::int64_t handle) const { return red_.boxes[handle]; }
    const Envelope_2D& get_blue_envelope(std::int64_t handle) const { return blue_.boxes[handle]; }

private:
    enum class Construction { none, red, blue, single };
    enum class Method { finished, undecided, brute_force, sweep };

    // Equally wide vertical strips; the outer two reach to infinity.
    struct Strips {
        double left = 0;
        double per_unit = 0;
        int count = 1;

        int at(double x) const {
            const double place = (x - left) * per_unit;
            return place > 0 ? static_cast<int>(std::min<double>(place, count - 1)) : 0;
        }
    };

    // One set of boxes under a line that sweeps downward.
    class Box_set {
    public:
        std::vector<Envelope_2D> boxes;
        std::vector<std::int64_t> elements;

        void start_sweep(const Strips& strips);
        bool has_waiting() const { return !waiting_.empty(); }
        bool lies_above(double y) const { return bottom_ > y; }
        double next_top() const { return waiting_.back().top; }
        std::int64_t next_handle() const { return waiting_.back().handle; }
        void activate_next();

        // Appends the active boxes that meet the probe. Those wholly above it are dropped for good.
        void collect(const Envelope_2D& probe, std::vector<std::int64_t>& hits);

    private:
        struct Waiting {
            double top;
            std::int64_t handle;
        };
        struct Active {
            double xmin, xmax, ymin;
            std::int64_t handle;
        };

        void move_into_tree_(std::vector<Active>& list);
        bool was_moved_(std::int64_t handle) const { return !moved_.empty() && moved_[handle]; }

        std::vector<Waiting> waiting_; // the highest last
        double bottom_ = 0;

        // An active box is listed in every strip it meets. These short lists beat the tree, which
        // is built only to relieve a crowded strip.
        Strips strips_;
        std::vector<std::vector<Active>> lists_;
        Interval_tree_impl tree_{true};
        std::vector<bool> moved_; // into the tree, by handle; empty until that is built
    };

    Box_set& set_of_(Construction construction) {
        return construction == Construction::blue ? blue_ : red_;
    }
    void start_(Construction construction);
    void add_(Construction construction, std::int64_t element, const Envelope_2D& box);
    void end_(Construction construction);
    void choose_method_();
    Strips choose_strips_() const;

    // These steps take one more box as the probe and gather its hits; false when none is left.
    bool advance_brute_force_();
    bool advance_sweep_();

    double tolerance_ = 0;
    Box_set red_;
    Box_set blue_;
    Construction open_ = Construction::none;
    bool single_ = false;
    Method method_ = Method::finished;
    std::int64_t probe_ = -1;
    bool probe_is_blue_ = false;
    std::vector<std::int64_t> hits_; // of the probe, not yet handed out
    std::int64_t handle_a_ = -1;
    std::int64_t handle_b_ = -1;
};

} // namespace Vorl_runtimecore::Geometry
