#pragma once

#include "core/geometry/model/point_2d.h"

#include <array>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {
class Multi_path;
}

namespace Vorl_runtimecore::HAL {

// A tessellator cuts a polygon into triangles; its rings may cross themselves and each other. Where
// they do so thousands of times, what it fills is only nearly right. It needs no graphics context,
// and serves one thread at a time.
//
// Each step returns the status so far: 0 while all is well. A failure is also written to standard
// error, and may leave some of the triangles.
class Tessellator {
public:
    // Which winding numbers lie inside. Counter-clockwise rings count positive.
    enum class Winding_rule { odd = 100130, non_zero, positive, negative, absolute_at_least_two };

    // Indexes of `vertices`.
    using Triangle = std::array<std::uint32_t, 3>;

    static constexpr int status_failed = -2;

    // Throws Internal_error_exception if the library gives none.
    explicit Tessellator(Winding_rule rule = Winding_rule::odd);
    ~Tessellator();

    void set_winding_rule(Winding_rule rule);

    // The steps below for each path of more than two points. Curves count as their chords.
    int tesselate(const Geometry::Multi_path& paths);

    // Forgets the polygon before. A coordinate that is not finite is a failure.
    int begin_polygon();
    int begin_contour();
    int add_point(Geometry::Point_2D point);
    int end_contour();
    int end_polygon();

    // The points that were added, unchanged and in order, and then those where edges cross, or
    // where a long contour was cut, or in a tangle.
    std::span<const Geometry::Point_2D> vertices() const;
    std::span<const Triangle> triangles() const;

private:
    class Library;

    std::unique_ptr<Library> library_;
};

} // namespace Vorl_runtimecore::HAL
