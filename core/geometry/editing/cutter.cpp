/*
 * Cuts a polyline wherever another one crosses it and labels each piece with its side of the
 * cutter. Both lines go into one Edit_shape, which is cracked so that they meet only at vertices
 * with equal coordinates. Cuttee_walk then indexes the cutter's vertices by position and follows
 * each path of the cuttee, looking up the cutter at every vertex. A piece stays open from start_
 * until a cut hands it out, and side_ remembers on which side it began.
 */
#include "core/geometry/editing/cutter.h"

#include "core/geometry/base/straightened.h"
#include "core/geometry/model/point.h"
#include "core/geometry/topology/crack_and_cluster.h"
#include "core/geometry/topology/edit_shape.h"

#include <algorithm>
#include <optional>

namespace Vorl_runtimecore::Geometry {

namespace {

using Side = Cutter::Side;

// The comparison goes by angle, so vectors of different length can be equal.
bool is_same_direction(Point_2D a, Point_2D b) {
    return Point_2D::compare_vectors(a, b) == 0;
}

// The cutter at one of its vertices. Where it starts or ends, it counts as going straight on.
struct Cutter_pass {
    Point_2D at;
    std::optional<Point_2D> previous;
    std::optional<Point_2D> next;

    bool goes_through() const { return previous && next; }
    bool leads_to(Point_2D point) const { return previous == point || next == point; }
    // At least one neighbour must exist, because the missing one is replaced by mirroring the
    // other.
    Point_2D back() const { return previous ? *previous - at : at - *next; }
    Point_2D ahead() const { return next ? *next - at : at - *previous; }
    bool is_straight() const { return is_same_direction(ahead(), back() * -1.0); }

    // Undecided for a direction of the cutter itself.
    Side side_of(Point_2D direction) const {
        // With ahead at 0 degrees, back at 180 and the direction at 90, the steps compare as -1,
        // -1 and 1; their sum of -1 means left. At 270 they are -1, 1 and 1, which means right.
        // Where the cutter turns back on itself the sum is 0, so every other direction is right
        // and nothing seems to cross.
        const int from_ahead = Point_2D::compare_vectors(ahead(), direction);
        const int to_back = Point_2D::compare_vectors(direction, back());
        if (from_ahead == 0 || to_back == 0)
            return Cutter::undecided;
        // Left is counter-clockwise from ahead to back: of the three steps round, two then ascend.
        return from_ahead + to_back + Point_2D::compare_vectors(back(), ahead()) < 0
                   ? Cutter::left
                   : Cutter::right;
    }
};

// Walks the cuttee of a cracked shape, in which the two polylines meet at vertices only.
class Cuttee_walk {
public:
    Cuttee_walk(const Edit_shape& shape, Edit_shape::Handle cutter, bool cut_at_touches,
                const Vertex_description* description)
        : shape_(shape), cut_at_touches_(cut_at_touches), description_(description) {
        for (auto path = shape.get_first_path(cutter); path != -1;
             path = shape.get_next_path(path)) {
            shape.for_each_vertex(path, [&](Edit_shape::Handle vertex) {
                passes_.push_back({shape.get_xy(vertex),
                                   position_of_(shape.get_prev_vertex(vertex)),
                                   position_of_(shape.get_next_vertex(vertex))});
            });
        }
        // The lookup in cut_path is a binary search and needs this very order. Being stable, the
        // sort keeps passes at the same position in the cutter's own order.
        std::ranges::stable_sort(passes_, is_lower_, &Cutter_pass::at);
    }

    void cut_path(Edit_shape::Handle path, std::vector<Cutter::Cut_pair>& pieces) {
        vertices_.clear();
        shape_.for_each_vertex(path,
                               [&](Edit_shape::Handle vertex) { vertices_.push_back(vertex); });
        // Repeating the first vertex makes the closing segment part of the walk: A, B, C is walked
        // as A, B, C, A.
        if (shape_.is_closed_path(path))
            vertices_.push_back(vertices_.front());
        start_ = 0;
        // If no cut happens, this label reaches the final hand_out_ and the whole path is returned
        // as uncut.
        side_ = Cutter::uncut;
        pieces_ = &pieces;

        bool arrives_along = false;
        for (std::size_t i = 0; i < vertices_.size(); ++i) {
            const auto passes =
                std::ranges::equal_range(passes_, xy_(i), is_lower_, &Cutter_pass::at);
            // After cracking, a shared stretch consists of segments whose two ends are neighbours
            // on both lines, so comparing the next vertex is enough to find it.
            const auto overlap = std::ranges::find_if(passes, [&](const Cutter_pass& pass) {
                return i + 1 < vertices_.size() && pass.leads_to(xy_(i + 1));
            });
            const bool leaves_along = overlap != passes.end();
            if (leaves_along && !arrives_along) {
                join_(i, *overlap);
            } else if (arrives_along && !leaves_along) {
                // The search cannot come up empty: a cutter segment led from the previous vertex
                // to this one, so some pass here leads back.
                part_(i, *std::ranges::find_if(passes, [&](const Cutter_pass& pass) {
                          return pass.leads_to(xy_(i - 1));
                      }));
            } else if (!arrives_along) {
                // The cutter may pass the same spot more than once. The first pass that cuts ends
                // the piece, further ones find it empty, and the last of them sets the side of the
                // next piece.
                for (const Cutter_pass& pass : passes)
                    meet_(i, pass);
            }
            arrives_along = leaves_along;
        }
        // If the path ended on the cutter, part_ has already handed out the last stretch and this
        // call does nothing.
        hand_out_(vertices_.size() - 1, side_);
    }

private:
    static bool is_lower_(Point_2D a, Point_2D b) { return a.y < b.y || (a.y == b.y && a.x < b.x); }

    std::optional<Point_2D> position_of_(Edit_shape::Handle vertex) const {
        return vertex == -1 ? std::nullopt : std::optional(shape_.get_xy(vertex));
    }
    Point_2D xy_(std::size_t i) const { return shape_.get_xy(vertices_[i]); }

    // The cuttee, too, counts as going straight on at its ends.
    Point_2D back_(std::size_t i) const { return i > 0 ? xy_(i - 1) - xy_(i) : xy_(0) - xy_(1); }
    Point_2D ahead_(std::size_t i) const {
        return i + 1 < vertices_.size() ? xy_(i + 1) - xy_(i) : xy_(i) - xy_(i - 1);
    }

    void meet_(std::size_t i, const Cutter_pass& pass) {
        const Side arrival = pass.side_of(back_(i));
        const Side departure = pass.side_of(ahead_(i));
        if (arrival == Cutter::undecided || departure == Cutter::undecided)
            return;
        // A cuttee that comes from the left and returns to the left only touches, and a cutter
        // that ends here does not part the two sides. Either cuts only when touches are asked for.
        if (!cut_at_touches_ && (arrival == departure || !pass.goes_through()))
            return;
        // arrive_ still needs the side on which the old piece began, so side_ may change only
        // afterwards.
        arrive_(i, arrival);
        side_ = departure;
    }

    // The cuttee starts, and stops, running along the cutter.
    void join_(std::size_t i, const Cutter_pass& pass) {
        arrive_(i, pass.goes_through() ? pass.side_of(back_(i)) : Cutter::undecided);
    }
    void part_(std::size_t i, const Cutter_pass& pass) {
        hand_out_(i, Cutter::along);
        // is_straight also holds where the cutter ends, as ahead is then the mirror of back. An
        // undecided start leaves it to the far end of the piece to tell the side.
        side_ = pass.is_straight() ? Cutter::undecided : pass.side_of(ahead_(i));
    }

    // Ends the open piece, with what its two ends say about its side.
    void arrive_(std::size_t i, Side arrival) {
        // A start that told no side leaves the decision to the arrival. Otherwise the starting
        // side stands unless the arrival contradicts it: left then undecided stays left, left then
        // right becomes undecided.
        if (side_ != Cutter::left && side_ != Cutter::right)
            hand_out_(i, arrival);
        else
            hand_out_(i,
                      arrival == side_ || arrival == Cutter::undecided ? side_ : Cutter::undecided);
    }

    void hand_out_(std::size_t end, Side side) {
        // A cut at the place where the piece starts, such as at the first vertex, yields no piece.
        if (end == start_)
            return;
        auto piece = std::make_shared<Polyline>(description_);
        Point vertex;
        for (std::size_t i = start_; i <= end; ++i) {
            shape_.query_point(vertices_[i], vertex);
            // Gives the vertex the cuttee's attributes, whatever the shared shape has stored for
            // it.
            vertex.assign_vertex_description(description_);
            i == start_ ? piece->start_path(vertex) : piece->line_to(vertex);
        }
        pieces_->push_back({std::move(piece), side});
        // Neighbouring pieces share the cut vertex: vertices 0 to 5 cut at 2 give 0 to 2 and 2 to
        // 5.
        start_ = end;
    }

    // The shape and the description are only borrowed and must outlive the walk.
    const Edit_shape& shape_;
    const bool cut_at_touches_;
    const Vertex_description* const description_;
    std::vector<Cutter_pass> passes_; // by position

    std::vector<Edit_shape::Handle> vertices_; // of the path under way
    std::size_t start_ = 0;                    // of the open piece
    Side side_ = Cutter::uncut;                // on which the open piece started
    std::vector<Cutter::Cut_pair>* pieces_ = nullptr;
};

} // namespace

std::vector<Cutter::Cut_pair> Cutter::cut_polyline(bool cut_at_touches, const Polyline& cuttee,
                                                   const Polyline& cutter, double tolerance) {
    if (cuttee.is_empty())
        return {{std::make_shared<Polyline>(cuttee), uncut}};
    Edit_shape shape;
    const auto add = [&](const Polyline& lines) {
        return shape.add_geometry(
            Straightened(lines, Straightened::practical_deviation(lines, tolerance)).get());
    };
    const auto cuttee_handle = add(cuttee);
    const auto cutter_handle = add(cutter);
    // Must come after both lines are added and before the walk is built, since its constructor
    // copies the cutter's positions and matches them exactly.
    Crack_and_cluster::execute(shape, tolerance, nullptr);

    std::vector<Cut_pair> pieces;
    Cuttee_walk walk(shape, cutter_handle, cut_at_touches, cuttee.get_description());
    for (auto path = shape.get_first_path(cuttee_handle); path != -1;
         path = shape.get_next_path(path))
        walk.cut_path(path, pieces);
    return pieces;
}

} // namespace Vorl_runtimecore::Geometry
