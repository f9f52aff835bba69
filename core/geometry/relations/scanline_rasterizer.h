#pragma once

#include "core/geometry/model/transformation_2d.h"

#include <memory>
#include <span>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Multi_path_impl;

// Turns polygons with straight edges into horizontal runs of whole pixels.
//
// Pixel (c, r) covers [c - 0.5, c + 0.5) x [r - 0.5, r + 0.5). A pixel that no edge passes through
// is filled exactly if it lies inside; the others may go either way. What lies beyond the surface
// is clipped, and edges with coordinates that are not finite are passed over.
class Scanline_rasterizer {
public:
    // The columns [begin, end) of a row; never empty, always on the surface.
    struct Span {
        int begin;
        int end;
        int row;

        friend bool operator==(const Span&, const Span&) = default;
    };

    class Scan_callback {
    public:
        virtual ~Scan_callback() = default;
        virtual void flush(std::span<const Span> spans) = 0;
    };

    static constexpr std::size_t batch_size = 256;

    void set_rendering_surface(int width, int height, std::shared_ptr<Scan_callback> callback);

    // From the coordinates of later fills to pixels.
    void set_transformation(const Transformation_2D& transformation) {
        transformation_ = transformation;
        is_identity_ = transformation.is_identity();
    }

    // By the winding or else the even-odd rule. Throws the internal error for curves.
    void fill_multi_path(const Multi_path_impl& geometry, bool winding);
    void fill_convex_polygon(std::span<const Point_2D> points);
    void fill_envelope(const Envelope_2D& box);

    // Spans reach the callback in full batches; this hands over the rest.
    void flush();

private:
    struct Edge {
        double x;    // in the current row
        double step; // from row to row
        int first_row;
        int end_row;
        int winding;
    };

    void add_edge_(Point_2D from, Point_2D to);
    void scan_(bool winding);
    void draw_row_(int row, bool winding);
    int column_(double x) const;
    int row_(double y) const;
    void add_span_(Span span);

    int width_ = 0;
    int height_ = 0;
    std::shared_ptr<Scan_callback> callback_;
    Transformation_2D transformation_;
    bool is_identity_ = true;
    std::vector<Edge> edges_;
    std::vector<Edge> active_;
    std::vector<Span> spans_;
};

} // namespace Vorl_runtimecore::Geometry
