#pragma once

#include "core/raster/bitmap.h"
#include "core/raster/matrix.h"
#include "core/raster/paint.h"
#include "core/raster/path.h"

#include <memory>
#include <span>

namespace Vorl_runtimecore::Raster {

// Draws into a bitmap, through a matrix and a clip.
//
// The pixels are up to date after every call and may be read or written between calls, but the
// bitmap must not be allocated anew while the canvas lives. On an empty bitmap nothing is drawn,
// nor is a shape that has a coordinate that is not finite.
//
// Any thread may draw; a canvas serves one at a time.
class Canvas {
public:
    // `target` must outlive the canvas.
    explicit Canvas(Bitmap& target);

    // Touches only so many rows from `top` on, so that threads can share a bitmap by bands. Its
    // pixels count from that row, and its first matrix makes up for that.
    Canvas(Bitmap& target, int top, int row_count);

    // Keeps `target` alive; null counts as empty.
    explicit Canvas(std::shared_ptr<Bitmap> target);

    ~Canvas();

    Size size() const;

    // Push and pop matrix and clip. A `restore` without its `save` does nothing.
    void save();
    void restore();

    // From the coordinates of what is drawn to the bitmap's pixels.
    const Matrix& matrix() const;
    void set_matrix(const Matrix& matrix);

    // What is drawn from now on goes through `first`, then through the matrix so far.
    void concat(const Matrix& first);
    void translate(double dx, double dy) { concat(Matrix::translation(dx, dy)); }

    // Narrows the clip to the pixels whose centres lie inside `path`.
    void clip_path(const Path& path);

    // Replaces the pixels inside the clip.
    void clear(Color color = {});

    // A stroked contour of no length is a dot, if the cap is round or square.
    void draw_path(const Path& path, const Paint& paint);
    void draw_rect(const Rect& rect, const Paint& paint);

    // With its top left corner at (x, y). Unless the matrix scales or rotates, it moves to the
    // nearest whole pixel and so stays sharp.
    void draw_bitmap(const Bitmap& bitmap, double x, double y, const Paint& paint = {});

    // Fills or strokes the glyphs of `paint.font`, with its underline and strike-through: one after
    // the other, from `origin` on their baseline.
    void draw_glyphs(std::span<const Glyph_id> glyphs, Point origin, const Paint& paint);

private:
    class Painter;

    std::shared_ptr<Bitmap> owned_target_;
    std::unique_ptr<Painter> painter_;
};

} // namespace Vorl_runtimecore::Raster
