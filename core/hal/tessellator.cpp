#include "core/hal/tessellator.h"

#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/geometry/model/multi_path.h"

#include <GL/glu.h>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace Vorl_runtimecore::HAL {

// The contours are collected first and given to GLU in one go, so that it is never left halfway.
// What it carries for a vertex is the index plus one, for it takes null for none.
class Tessellator::Library {
public:
    Library() {
        if (!tess_)
            throw Common::Internal_error_exception("Failed to create tessellator",
                                                   Common::Library::map_renderer);
        set_callback_(GLU_TESS_BEGIN_DATA, on_begin_);
        set_callback_(GLU_TESS_VERTEX_DATA, on_vertex_);
        set_callback_(GLU_TESS_COMBINE_DATA, on_combine_);
        set_callback_(GLU_TESS_ERROR_DATA, on_error_);
        gluTessNormal(tess_.get(), 0, 0, 1);
    }

    void set_winding_rule(Winding_rule rule) {
        rule_ = rule;
        gluTessProperty(tess_.get(), GLU_TESS_WINDING_RULE, int(rule));
    }

    void fail(GLenum error) {
        if (status == 0)
            Common::report("Tessellator error: %s",
                           reinterpret_cast<const char*>(gluErrorString(error)));
        status = error >= GLU_TESS_ERROR1 && error <= GLU_TESS_ERROR8 ? status_failed : int(error);
    }

    void run() {
        Geometry::Envelope_2D box;
        box.set_from_points(vertices);
        centre_ = box.get_center();
        given_count_ = vertices.size();
        work_ = 0;
        Contours contours;
        std::uint32_t index = 0;
        for (const std::size_t end : contour_ends)
            for (Contour& contour = contours.emplace_back(); index < end; ++index)
                contour.push_back(index);
        const bool is_wide = box.get_width() > box.get_height();
        const Axis axes[] = {{double(is_wide), double(!is_wide)},
                             {double(!is_wide), double(is_wide)}};
        fill_in_pieces_(std::move(contours), axes);
    }

    std::vector<Geometry::Point_2D> vertices;
    std::vector<std::size_t> contour_ends;
    std::vector<Triangle> triangles;
    int status = 0;

private:
    template <class... Arguments>
    void set_callback_(GLenum kind, void (*function)(Arguments...) noexcept) {
        gluTessCallback(tess_.get(), kind, reinterpret_cast<_GLUfuncptr>(function));
    }

    using Contour = std::vector<std::uint32_t>; // indexes of `vertices`
    using Contours = std::vector<Contour>;
    using Axis = Geometry::Point_2D; // a direction of length 1, across which a cut runs

    // GLU looks for a vertex among all edges beside it, one by one, which takes minutes for a long
    // coast.
    static constexpr std::size_t largest_piece = 1024;

    static std::size_t size_of_(const Contours& contours) {
        std::size_t size = 0;
        for (const Contour& contour : contours)
            size += contour.size();
        return size;
    }

    // Tries these ways of cutting, and goes on with the one that works: where parallel cuts meet
    // the neighbouring pieces share all vertices, so no pixel is left out between them.
    // Only thousands of edges side by side, such as those of a star, have to be cut along
    // themselves.
    void fill_in_pieces_(Contours contours, std::span<const Axis> axes) {
        if (status != 0)
            return;
        if (size_of_(contours) > largest_piece) {
            for (const Axis& axis : axes)
                if (fill_halves_(contours, axis))
                    return;
            if (fill_halves_(contours, best_axis_across_edges_(contours)))
                return;
        }
        fill_(contours);
    }

    // False if the halves would have hardly fewer vertices. Otherwise takes the contours.
    bool fill_halves_(Contours& contours, const Axis& axis) {
        const std::size_t vertex_count = vertices.size();
        auto [low, high] = cut_in_two_(contours, axis);
        if (std::max(size_of_(low), size_of_(high)) >= size_of_(contours) / 4 * 3) {
            vertices.resize(vertex_count);
            return false;
        }
        contours = {};
        fill_in_pieces_(std::move(low), {&axis, 1});
        fill_in_pieces_(std::move(high), {&axis, 1});
        return true;
    }

    // Of those across a few edges from everywhere in the longest contour, the one whose cut goes
    // through the fewest edges.
    Axis best_axis_across_edges_(const Contours& contours) {
        constexpr std::size_t tries = 9;
        const Contour& longest = *std::ranges::max_element(contours, {}, &Contour::size);
        const std::size_t vertex_count = vertices.size();
        std::size_t fewest = SIZE_MAX;
        Axis best{1, 0};
        for (std::size_t i = 0; i < tries; ++i) {
            const std::size_t at = longest.size() * (2 * i + 1) / (2 * tries);
            const Geometry::Point_2D edge =
                vertices[longest[(at + 1) % longest.size()]] - vertices[longest[at]];
            const double length = edge.length();
            if (!(length > 0))
                continue;
            const Axis axis{-edge.y / length, edge.x / length};
            const auto [low, high] = cut_in_two_(contours, axis);
            vertices.resize(vertex_count);
            if (const std::size_t size = std::max(size_of_(low), size_of_(high)); size < fewest) {
                fewest = size;
                best = axis;
            }
        }
        return best;
    }

    // Halves the vertices. Each side of the cut keeps its winding numbers, for a contour follows
    // the cut where it would leave its side. The cut passes between vertices: one that only
    // touched it would be missing on the other side.
    std::pair<Contours, Contours> cut_in_two_(const Contours& contours, Axis axis) {
        const auto place_of = [&](Geometry::Point_2D point) { return axis.dot_product(point); };
        std::vector<double> places;
        for (const Contour& contour : contours)
            for (const std::uint32_t index : contour)
                places.push_back(place_of(vertices[index]));
        const auto middle = places.begin() + std::ptrdiff_t(places.size() / 2);
        std::ranges::nth_element(places, middle);
        double cut = *middle;
        for (double next = HUGE_VAL;
             const double place : std::ranges::subrange(middle, places.end()))
            if (place > *middle && place < next)
                cut = std::midpoint(*middle, next = place);

        Contours low, high;
        for (const Contour& contour : contours) {
            Contour below, above;
            for (std::size_t i = 0; i < contour.size(); ++i) {
                const Geometry::Point_2D a = vertices[contour[i]];
                const Geometry::Point_2D b = vertices[contour[(i + 1) % contour.size()]];
                const double from = place_of(a), to = place_of(b);
                if (from <= cut)
                    below.push_back(contour[i]);
                if (from >= cut)
                    above.push_back(contour[i]);
                if ((from < cut && cut < to) || (to < cut && cut < from)) {
                    Geometry::Point_2D crossing = a + (b - a) * ((cut - from) / (to - from));
                    crossing += axis * (cut - place_of(crossing));
                    below.push_back(std::uint32_t(vertices.size()));
                    above.push_back(std::uint32_t(vertices.size()));
                    vertices.push_back(crossing);
                }
            }
            if (below.size() > 2)
                low.push_back(std::move(below));
            if (above.size() > 2)
                high.push_back(std::move(above));
        }
        return {std::move(low), std::move(high)};
    }

    // Whether the edges cross so often that GLU would need more than a second or two: it takes half
    // a minute for 2000 random points. A track recorded while standing still is like that, too.
    bool is_tangled_(const Contours& contours) {
        constexpr std::size_t too_few_points = 256;
        constexpr int work_of_crossing = 100, work_of_overlap = 20;   // 1 where edges touch
        const std::size_t most_work = 2'000'000 + 100 * given_count_; // for all pieces
        constexpr int most_neighbours = 40'000'000; // pairs of edges above each other
        if (size_of_(contours) <= too_few_points)
            return false;
        struct Edge {
            Geometry::Point_2D left, right;
            double low, high;
        };
        std::vector<Edge> edges;
        for (const Contour& contour : contours)
            for (std::size_t i = 0; i < contour.size(); ++i) {
                const std::uint32_t from = contour[i], to = contour[(i + 1) % contour.size()];
                if (std::min(from, to) >= given_count_) // where the piece was cut
                    continue;
                Geometry::Point_2D a = vertices[from], b = vertices[to];
                if (b.x < a.x)
                    std::swap(a, b);
                edges.push_back({a, b, std::min(a.y, b.y), std::max(a.y, b.y)});
            }
        std::ranges::sort(edges, {}, [](const Edge& edge) { return edge.left.x; });
        // Negative if the points lie on both sides of the edge's line, 0 if one lies on it.
        const auto sides = [](const Edge& edge, Geometry::Point_2D a, Geometry::Point_2D b) {
            const Geometry::Point_2D along = edge.right - edge.left;
            return along.cross_product(a - edge.left) * along.cross_product(b - edge.left);
        };
        int neighbours = 0;
        for (auto edge = edges.begin(); edge != edges.end(); ++edge)
            for (auto other = edge + 1; other != edges.end() && other->left.x <= edge->right.x;
                 ++other) {
                if (++neighbours > most_neighbours)
                    return true;
                if (other->low > edge->high || edge->low > other->high)
                    continue;
                const double first = sides(*edge, other->left, other->right);
                const double second = first > 0 ? 1 : sides(*other, edge->left, edge->right);
                if (second <= 0)
                    work_ += first < 0 && second < 0     ? work_of_crossing
                             : first == 0 && second == 0 ? work_of_overlap
                                                         : 1;
                if (work_ > most_work)
                    return true;
            }
        return false;
    }

    void fill_(const Contours& contours) {
        const std::size_t former_work = work_;
        if (is_tangled_(contours)) {
            work_ = former_work;
            return fill_rows_(contours);
        }
        const bool needs_care = contours.size() == 1 && surrounds_its_first_point_(contours[0]);
        gluTessCallback(tess_.get(), GLU_TESS_EDGE_FLAG,
                        needs_care ? _GLUfuncptr(ignore_edge_flag_) : nullptr);
        gluTessBeginPolygon(tess_.get(), this);
        for (const Contour& contour : contours) {
            gluTessBeginContour(tess_.get());
            for (const std::uint32_t index : contour) {
                const Geometry::Point_2D point = vertices[index] - centre_;
                GLdouble location[3] = {point.x, point.y, 0}; // which GLU copies
                gluTessVertex(tess_.get(), location,
                              reinterpret_cast<void*>(std::uintptr_t(index) + 1));
            }
            gluTessEndContour(tess_.get());
        }
        gluTessEndPolygon(tess_.get());
    }

    bool is_inside_(int winding_number) const {
        switch (rule_) {
        case Winding_rule::odd:
            return winding_number % 2 != 0;
        case Winding_rule::non_zero:
            return winding_number != 0;
        case Winding_rule::positive:
            return winding_number > 0;
        case Winding_rule::negative:
            return winding_number < 0;
        case Winding_rule::absolute_at_least_two:
            return std::abs(winding_number) >= 2;
        }
        return false;
    }

    // Fills what is inside in the middle of each of many rows. The sides of the fillings follow the
    // edges, or the columns of a grid where these are too close together. All pieces have about as
    // many cells as the square of `finest`.
    void fill_rows_(const Contours& contours) {
        constexpr double finest = 512;
        const double share = double(size_of_(contours)) / double(given_count_);
        const int count = int(std::clamp(finest * std::sqrt(share), 32.0, finest));
        Geometry::Envelope_2D box;
        for (const Contour& contour : contours)
            for (const std::uint32_t index : contour)
                box.merge(vertices[index]);
        const double width = box.get_width() / count, height = box.get_height() / count;
        if (!(width > 0 && height > 0))
            return;

        // What changes from the cell before.
        struct Change {
            int winding = 0;
            int edges = 0;
            double low = 0, high = 0; // where the last edge enters and leaves the row
        };
        std::vector<Change> changes(std::size_t(count) * (count + 1));
        const auto centres_before = [&](double distance, double size) {
            return int(std::clamp(std::ceil(distance / size - 0.5), 0.0, double(count)));
        };
        const auto column_of = [&](double x) { return centres_before(x - box.xmin, width); };
        for (const Contour& contour : contours)
            for (std::size_t i = 0; i < contour.size(); ++i) {
                Geometry::Point_2D a = vertices[contour[i]];
                Geometry::Point_2D b = vertices[contour[(i + 1) % contour.size()]];
                const int turn = a.y < b.y ? -1 : 1;
                if (turn > 0)
                    std::swap(a, b);
                const auto x_at = [&](double row) {
                    const double y = std::clamp(box.ymin + row * height, a.y, b.y);
                    return a.x + (b.x - a.x) * ((y - a.y) / (b.y - a.y));
                };
                const int end = centres_before(b.y - box.ymin, height);
                for (int row = centres_before(a.y - box.ymin, height); row < end; ++row) {
                    Change& change =
                        changes[std::size_t(row) * (count + 1) + column_of(x_at(row + 0.5))];
                    change.winding += turn;
                    ++change.edges;
                    change.low = x_at(row);
                    change.high = x_at(row + 1);
                }
            }

        for (int row = 0; row < count; ++row) {
            const Change* const in_row = &changes[std::size_t(row) * (count + 1)];
            const auto side_at = [&](int column) {
                const Change& change = in_row[column];
                const auto [left, right] = std::minmax(change.low, change.high);
                int edges = 0;
                for (int i = column_of(left); i <= column_of(right) && edges < 2; ++i)
                    edges += in_row[i].edges;
                const double x = box.xmin + column * width;
                return edges == 1 ? std::pair(change.low, change.high) : std::pair(x, x);
            };
            const double low = box.ymin + row * height, high = box.ymin + (row + 1) * height;
            int winding = 0, start = -1;
            for (int column = 0; column <= count; ++column) {
                winding += in_row[column].winding;
                const bool is_filled = column < count && is_inside_(winding);
                if (is_filled == (start >= 0))
                    continue;
                if (is_filled) {
                    start = column;
                    continue;
                }
                const auto left = side_at(std::exchange(start, -1)), right = side_at(column);
                const auto first = std::uint32_t(vertices.size());
                vertices.insert(vertices.end(), {{left.first, low},
                                                 {right.first, low},
                                                 {right.second, high},
                                                 {left.second, high}});
                triangles.push_back({first, first + 1, first + 2});
                triangles.push_back({first, first + 2, first + 3});
            }
        }
    }

    // GLU fills a short lone contour with a fan from its first point if all triangles of the fan
    // turn the same way. That they also do where a contour crosses itself while it goes around that
    // point, or comes back to it. Whoever wants edge flags is spared this shortcut.
    bool surrounds_its_first_point_(const Contour& contour) const {
        if (contour.size() < 5)
            return false;
        const Geometry::Point_2D first = vertices[contour[0]], ray = vertices[contour[1]] - first;
        Geometry::Point_2D previous = ray;
        int crossings = 0; // of the line along the ray
        double side = 0;
        for (std::size_t i = 2; i < contour.size(); ++i) {
            const Geometry::Point_2D point = vertices[contour[i]] - first;
            const double next = ray.cross_product(point);
            crossings += next * side < 0;
            if (next != 0)
                side = next;
            const bool closes = i + 1 == contour.size() && point == Geometry::Point_2D{};
            if (!closes && previous.cross_product(point) == 0 && previous.dot_product(point) <= 0)
                return true;
            previous = point;
        }
        return crossings > 1;
    }

    static void ignore_edge_flag_(GLboolean) noexcept {}

    // No exception may pass through GLU's frames.
    template <class Value>
    void append_(std::vector<Value>& list, const Value& value) noexcept {
        try {
            list.push_back(value);
        } catch (const std::bad_alloc&) {
            fail(GLU_OUT_OF_MEMORY);
        }
    }

    static void on_begin_(GLenum primitive, Library* self) noexcept {
        self->primitive_ = primitive;
        self->corner_count_ = 0;
    }

    static void on_vertex_(void* data, Library* self) noexcept {
        Triangle& corners = self->corners_;
        corners[self->corner_count_] = std::uint32_t(reinterpret_cast<std::uintptr_t>(data) - 1);
        if (self->corner_count_ < 2) {
            ++self->corner_count_;
            return;
        }
        if (self->status == 0)
            self->append_(self->triangles, corners);
        if (self->primitive_ == GL_TRIANGLES)
            self->corner_count_ = 0;
        else
            corners = {corners[self->primitive_ == GL_TRIANGLE_STRIP], corners[2]};
    }

    static void on_combine_(const GLdouble location[3], void* [4], const GLfloat[4], void** data,
                            Library* self) noexcept {
        self->append_(self->vertices, Geometry::Point_2D{location[0], location[1]} + self->centre_);
        *data = reinterpret_cast<void*>(self->vertices.size());
    }

    static void on_error_(GLenum error, Library* self) noexcept { self->fail(error); }

    const std::unique_ptr<GLUtesselator, void (*)(GLUtesselator*)> tess_{gluNewTess(),
                                                                         gluDeleteTess};
    Winding_rule rule_ = Winding_rule::odd;
    Geometry::Point_2D centre_{};
    std::size_t given_count_ = 0; // of the first vertices, which the caller has added
    std::size_t work_ = 0;        // that crossings in the pieces so far have made
    GLenum primitive_ = 0;
    Triangle corners_{};
    std::size_t corner_count_ = 0;
};

Tessellator::Tessellator(Winding_rule rule) : library_(std::make_unique<Library>()) {
    set_winding_rule(rule);
}

Tessellator::~Tessellator() = default;

void Tessellator::set_winding_rule(Winding_rule rule) {
    library_->set_winding_rule(rule);
}

int Tessellator::tesselate(const Geometry::Multi_path& paths) {
    begin_polygon();
    for (std::int64_t path = 0; path < paths.get_path_count(); ++path) {
        if (paths.get_path_size(path) <= 2)
            continue;
        begin_contour();
        for (const Geometry::Point_2D point : paths.get_path_points(path))
            add_point(point);
        end_contour();
    }
    return end_polygon();
}

int Tessellator::begin_polygon() {
    library_->vertices.clear();
    library_->contour_ends.clear();
    library_->triangles.clear();
    return library_->status = 0;
}

int Tessellator::begin_contour() {
    library_->contour_ends.push_back(library_->vertices.size());
    return library_->status;
}

int Tessellator::add_point(Geometry::Point_2D point) {
    if (!(std::abs(point.x) + std::abs(point.y) < GLU_TESS_MAX_COORD / 2))
        library_->fail(GLU_TESS_COORD_TOO_LARGE);
    library_->vertices.push_back(point);
    return library_->status;
}

int Tessellator::end_contour() {
    if (library_->contour_ends.empty())
        library_->fail(GLU_TESS_MISSING_BEGIN_CONTOUR);
    else
        library_->contour_ends.back() = library_->vertices.size();
    return library_->status;
}

int Tessellator::end_polygon() {
    if (library_->status == 0 && !library_->vertices.empty())
        library_->run();
    return library_->status;
}

std::span<const Geometry::Point_2D> Tessellator::vertices() const {
    return library_->vertices;
}

std::span<const Tessellator::Triangle> Tessellator::triangles() const {
    return library_->triangles;
}

} // namespace Vorl_runtimecore::HAL
