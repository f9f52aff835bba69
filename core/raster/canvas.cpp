/*
 * Draws paths, bitmaps and glyphs into a bitmap, partly with its own edge filler and partly
 * through Qt. `Canvas` forwards to `Painter`, which keeps a stack of matrices and one of clip
 * boxes beside a QPainter that is open on the target's memory. A path goes to `draw_plain` first,
 * and what that declines is converted and drawn by Qt. Stroked letters are flattened into screen
 * coordinates beforehand, so that `draw_plain` can take them under a scaled or rotated matrix too.
 * Matrix, clip box and QPainter state must be saved and restored together, because both ways of
 * drawing have to agree on them.
 */
#include "core/raster/canvas.h"

#include "core/raster/edges.h"
#include "core/raster/qt_image.h"

#include <QPainter>
#include <QPainterPath>

#include <cmath>
#include <optional>
#include <vector>

namespace Vorl_runtimecore::Raster {

namespace {

QPointF to_qt(Point point) {
    return {point.x, point.y};
}

QRectF to_qt(const Rect& rect) {
    return {rect.left, rect.top, rect.width(), rect.height()};
}

QColor to_qt(Color color) {
    return {color.red, color.green, color.blue, color.alpha};
}

QTransform to_qt(const Matrix& m) {
    // QTransform computes x' = m11 * x + m21 * y + dx and takes m11, m12, m21, m22. So `yx`, the
    // share of x in the new y, comes second.
    return {m.xx, m.yx, m.xy, m.yy, m.dx, m.dy};
}

Qt::PenCapStyle to_qt(Paint::Cap cap) {
    return cap == Paint::Cap::round    ? Qt::RoundCap
           : cap == Paint::Cap::square ? Qt::SquareCap
                                       : Qt::FlatCap;
}

Qt::PenJoinStyle to_qt(Paint::Join join) {
    // Qt's plain miter join cuts a long miter short; this one bevels it.
    return join == Paint::Join::round   ? Qt::RoundJoin
           : join == Paint::Join::bevel ? Qt::BevelJoin
                                        : Qt::SvgMiterJoin;
}

bool is_finite(Point point) {
    return std::isfinite(point.x) && std::isfinite(point.y);
}

bool is_finite(const Matrix& m) {
    return is_finite(Point{m.xx, m.xy}) && is_finite(Point{m.yx, m.yy}) &&
           is_finite(Point{m.dx, m.dy});
}

// Empty if a point is not finite.
QPainterPath to_qt(const Path& path) {
    QPainterPath result;
    // One bad point drops the whole path, not just its contour: `draw` skips an empty path, and
    // `clip` lets nothing through for one.
    if (!std::ranges::all_of(path.points(), [](Point point) { return is_finite(point); }))
        return result;
    result.setFillRule(path.fill_rule() == Path::Fill_rule::odd_winding ? Qt::OddEvenFill
                                                                        : Qt::WindingFill);
    result.reserve(int(path.points().size() + path.contour_count()));
    for (std::size_t i = 0; i < path.contour_count(); ++i) {
        const Path::Contour contour = path.contour(i);
        result.moveTo(to_qt(contour.points.front()));
        for (const Point point : contour.points.subspan(1))
            result.lineTo(to_qt(point));
        if (contour.closed)
            result.closeSubpath();
    }
    return result;
}

// The caps of the contours of no length, which Qt's strokers leave out.
QPainterPath dots_of(const Path& path, const Paint& paint) {
    constexpr double no_length = 1.0 / 32; // Qt rounds thin lines to 64ths of a pixel
    QPainterPath dots;
    for (std::size_t i = 0; paint.cap != Paint::Cap::butt && i < path.contour_count(); ++i) {
        const std::span<const Point> points = path.contour(i).points;
        const Point at = points.front();
        // Measured in the path's own coordinates: (5, 5) and (5.02, 5) make a dot, since 0.02 is
        // below 1/32, but (5, 5) and (5.04, 5) make a line.
        const auto is_there = [at](Point point) {
            return std::abs(point.x - at.x) < no_length && std::abs(point.y - at.y) < no_length;
        };
        if (points.size() < 2 || !std::ranges::all_of(points, is_there))
            continue;
        const double width = paint.stroke_width > 0 ? paint.stroke_width : 1;
        const QRectF box(at.x - width / 2, at.y - width / 2, width, width);
        // With the odd-even rule, dots that overlap would cut holes into one another.
        dots.setFillRule(Qt::WindingFill);
        if (paint.cap == Paint::Cap::round && width > 1) // a smaller disc may miss every centre
            dots.addEllipse(box);
        else
            dots.addRect(box);
    }
    return dots;
}

// The verbs say how many points to take: one for a move or a line, two for a quadratic curve,
// three for a cubic one. Nothing checks the number, so `points` must hold as many as the verbs use
// up. Points are in units of the font size and are placed from `pen` without flipping y.
void add_outline(QPainterPath& path, const Glyph_outline& outline, Point pen, double size) {
    const Point* next = outline.points.data();
    const auto take = [&] {
        const Point point = *next++;
        return QPointF(pen.x + point.x * size, pen.y + point.y * size);
    };
    for (const Glyph_outline::Verb verb : outline.verbs) {
        const QPointF first = take();
        if (verb == Glyph_outline::Verb::move) {
            // Each move ends the contour before it, and the call after the loop ends the last one.
            // Before the first move there is nothing to close.
            path.closeSubpath();
            path.moveTo(first);
        } else if (verb == Glyph_outline::Verb::line) {
            path.lineTo(first);
        } else if (verb == Glyph_outline::Verb::quadratic) {
            path.quadTo(first, take());
        } else {
            // Taken in a statement of its own, since the order in which arguments are evaluated is
            // not fixed: two calls of `take` in one argument list could swap the points.
            const QPointF second = take();
            path.cubicTo(first, second, take());
        }
    }
    path.closeSubpath();
}

// Mapped to the screen, with closed contours that stay within an eighth of a pixel.
Path flattened(const QPainterPath& path, const Matrix& matrix) {
    constexpr double density = 4; // Qt's polygons stay within half a unit
    Path result;
    // The enlargement comes after the matrix, so the tolerance holds in screen pixels at any
    // scale: half a unit is 0.5 / 4 = 0.125 pixels once `place` has divided by the density.
    const QTransform fine = to_qt(matrix.then(Matrix::scaling(density, density)));
    for (const QPolygonF& contour : path.toSubpathPolygons(fine)) {
        const auto place = [&](int i) {
            return Point{contour[i].x() / density, contour[i].y() / density};
        };
        result.move_to(place(0));
        for (int i = 1; i < contour.size(); ++i)
            result.line_to(place(i));
        result.close();
    }
    return result;
}

} // namespace

// Keeps the matrices itself, so that they also hold where there is nothing to paint on.
class Canvas::Painter {
public:
    // Without a target, or with a first row outside it, the QPainter stays inactive. Then matrices
    // can still be set, saved and restored, while drawing calls return early.
    explicit Painter(Bitmap* target, int top = 0, int row_count = Bitmap::max_side) {
        if (!target || top < 0 || top >= target->height() || row_count < 1)
            return;
        QImage whole = writable_view_of(*target);
        // A second image on the same memory that starts at row `top`. Rows past the end are cut
        // off: 20 rows from row 90 of a bitmap 100 high give an image of 10.
        image_ =
            QImage(whole.scanLine(top), whole.width(), std::min(row_count, whole.height() - top),
                   whole.bytesPerLine(), whole.format());
        painter_.begin(&image_);
        // Other formats leave `target_` null, which makes `draw_plain` decline, so they are drawn
        // by Qt.
        if (target->format() == Bitmap::Format::argb_32)
            target_ = target;
        top_ = top;
        // Counted from the band's first row, like the image; `draw_plain` adds `top_` to get to
        // the bitmap's rows.
        clip_boxes_.back() = Rect{0, 0, double(image_.width()), double(image_.height())};
    }

    ~Painter() {
        while (matrices_.size() > 1) // or Qt warns
            restore();
    }

    Size size() const { return {image_.width(), image_.height()}; }
    const Matrix& matrix() const { return matrices_.back(); }

    void save() {
        // The argument refers into the vector itself, which `push_back` allows even when it has to
        // reallocate.
        matrices_.push_back(matrix());
        clip_boxes_.push_back(clip_boxes_.back());
        if (painter_.isActive())
            painter_.save();
    }

    void restore() {
        // The first entry is never popped, so `back()` is valid on both stacks.
        if (matrices_.size() == 1)
            return;
        matrices_.pop_back();
        clip_boxes_.pop_back();
        if (painter_.isActive())
            painter_.restore();
    }

    void set_matrix(const Matrix& matrix) {
        matrices_.back() = matrix;
        // A matrix that is not finite is remembered but not given to Qt. Until a finite one takes
        // its place, `can_draw_` stops the drawing, so the outdated transform in the QPainter is
        // not used.
        if (can_draw_())
            painter_.setTransform(to_qt(matrix));
    }

    void clip(const QPainterPath& path) {
        if (!painter_.isActive())
            return;
        // Without a box `draw_plain` declines, and Qt, which knows the path, does the drawing
        // until a `restore` brings a box back.
        clip_boxes_.back().reset();
        // Without antialiasing a pixel is wholly inside the clip or wholly outside. `prepare_`
        // sets the hint again before the next drawing.
        painter_.setRenderHint(QPainter::Antialiasing, false);
        // A path that can't be used must shut out everything; leaving the clip as it was would let
        // later drawing spill over.
        if (path.isEmpty() || !can_draw_())
            painter_.setClipRect(QRect(), Qt::IntersectClip);
        else
            painter_.setClipPath(path, Qt::IntersectClip);
    }

    // Qt draws much faster through a rectangle than through a path.
    void clip(const Rect& box) {
        if (!can_draw_())
            return clip(QPainterPath());
        const Rect mapped = matrix().map_rect(box);
        // The first pixel whose centre is not before `at`: 2.5 gives 2, whose centre is 2.5, and
        // 2.6 gives 3. Both ends of a box follow this rule, so boxes that share an edge neither
        // overlap nor leave a gap. The limits apply before the conversion to int, which huge
        // values would overflow; NaN fails the comparison and gives 0.
        const auto edge = [](double at, int end) {
            return at > 0 ? int(std::min<double>(std::ceil(at - 0.5), end)) : 0;
        };
        const int left = edge(mapped.left, image_.width());
        const int top = edge(mapped.top, image_.height());
        const int right = edge(mapped.right, image_.width());
        const int bottom = edge(mapped.bottom, image_.height());
        // Narrowed by the same whole pixels that Qt gets, so that both ways of drawing end at the
        // same border. If a path has clipped before, there is no box to narrow and the clip
        // remains Qt's alone.
        if (std::optional<Rect>& before = clip_boxes_.back())
            before = {std::max<double>(before->left, left), std::max<double>(before->top, top),
                      std::min<double>(before->right, right),
                      std::min<double>(before->bottom, bottom)};
        // The rectangle is in pixels already, so Qt must not map it once more; `set_matrix` puts
        // the transform back afterwards.
        painter_.resetTransform();
        painter_.setClipRect(QRect(left, top, right - left, bottom - top), Qt::IntersectClip);
        set_matrix(matrix());
    }

    void clear(Color color) {
        if (!painter_.isActive())
            return;
        // Transform, opacity and mode change for this one fill only. The clip stays in force, and
        // the source mode replaces pixels where the usual one would leave them unchanged under a
        // transparent colour.
        painter_.save();
        painter_.resetTransform();
        painter_.setOpacity(1);
        painter_.setCompositionMode(QPainter::CompositionMode_Source);
        painter_.fillRect(image_.rect(), to_qt(color));
        painter_.restore();
    }

    // False, with nothing drawn, if that takes Qt.
    bool draw_plain(const Path& path, const Paint& paint) {
        constexpr double farthest = 1e12; // so that no sum or slope overflows
        // Also false for NaN and infinity, so no separate check for finite points is needed here.
        const auto is_near = [](Point point) {
            return std::abs(point.x) < farthest && std::abs(point.y) < farthest;
        };
        // From the path's coordinates to the bitmap's. In a band from row 100 the first matrix
        // moves by -100 and `top_` adds 100, so y = 130 stays row 130.
        const Point shift{matrix().dx, matrix().dy + top_};
        const bool has_extent = paint.style == Paint::Style::fill ||
                                (paint.stroke_width > 0 && paint.stroke_width < farthest);
        if (!target_ || !clip_boxes_.back() || !paint.anti_alias || paint.pattern || !has_extent ||
            matrix() != Matrix::translation(matrix().dx, matrix().dy) || !is_near(shift) ||
            !std::ranges::all_of(path.points(), is_near))
            return false;
        edges_.clear();
        const Rect box = clip_boxes_.back()->moved(0, top_);
        // The box moves into the path's coordinates, where the edges are made; `fill_edges` gets
        // the box in the bitmap's and the shift between the two.
        append_edges(path, paint, box.moved(-shift.x, -shift.y), edges_);
        fill_edges(*target_, box, edges_,
                   paint.style == Paint::Style::fill ? path.fill_rule()
                                                     : Path::Fill_rule::non_zero_winding,
                   shift, paint.color);
        return true;
    }

    // False, with nothing drawn, if that takes Qt, whose strokes have holes where they are wider
    // than the bends of a letter.
    bool stroke_plain(const QPainterPath& letters, const Paint& paint) {
        // A copy, because the entry that `matrix()` refers to is replaced below.
        const Matrix to_screen = matrix();
        const double scale = std::hypot(to_screen.xx, to_screen.yx);
        // True if the matrix maps the axes to directions at right angles and of equal length, as
        // rotation, mirroring and even scaling do. Only then does a stroke have one width on the
        // screen: scaling by (2, 2) makes 3 into 6, while (2, 1) is declined.
        const bool keeps_shapes =
            std::abs(to_screen.xx * to_screen.xy + to_screen.yx * to_screen.yy) <=
                1e-6 * scale * scale &&
            std::abs(std::hypot(to_screen.xy, to_screen.yy) - scale) <= 1e-6 * scale;
        if (!can_draw_() || !keeps_shapes)
            return false;
        Paint scaled = paint;
        scaled.stroke_width *= scale;
        // The flattened letters are in screen coordinates, so `draw_plain` must see no further
        // matrix. Only the stack changes, not the QPainter's transform, and the old matrix is back
        // before the caller can turn to Qt instead.
        matrices_.back() = {};
        const bool is_drawn = draw_plain(flattened(letters, to_screen), scaled);
        matrices_.back() = to_screen;
        return is_drawn;
    }

    void draw(const QPainterPath& path, Paint::Style style, const Paint& paint) {
        if (!can_draw_() || path.isEmpty() || (paint.pattern && paint.pattern->is_empty()))
            return;
        prepare_(paint, paint.pattern != nullptr);
        QBrush brush = paint.pattern ? QBrush(view_of(*paint.pattern)) : QBrush(to_qt(paint.color));
        if (paint.pattern)
            brush.setTransform(to_qt(paint.pattern_matrix));
        if (style == Paint::Style::fill) {
            painter_.fillPath(path, brush);
        } else if (paint.stroke_width >= 0 && std::isfinite(paint.stroke_width)) {
            // A width of 0 is let through: Qt draws it one pixel wide whatever the matrix.
            // Negative widths and those that are not finite draw nothing.
            QPen pen(brush, paint.stroke_width, Qt::SolidLine, to_qt(paint.cap), to_qt(paint.join));
            pen.setMiterLimit(paint.miter_limit);
            painter_.strokePath(path, pen);
        }
    }

    void draw(const Bitmap& bitmap, Point corner, const Paint& paint) {
        const Rect place{corner.x, corner.y, corner.x + bitmap.width(), corner.y + bitmap.height()};
        if (!can_draw_() || !is_finite(corner) || bitmap.is_empty() || !shows_(place))
            return;
        QImage source = view_of(bitmap);
        // A picture that begins at the image's own memory is copied first, or painting could read
        // pixels that it has already overwritten.
        if (source.constBits() == image_.constBits())
            source = source.copy();
        prepare_(paint, true);
        if (paint.filter_bitmap && shrinks_(place, source.size()))
            painter_.drawImage(to_qt(place), averaged_(source, place));
        else
            painter_.drawImage(to_qt(corner), source);
    }

    void draw_stretched(const Bitmap& picture, const Rect& place, const Paint& paint) {
        if (!can_draw_() || !shows_(place))
            return;
        prepare_(paint, true);
        // Has to follow `prepare_`, which sets this hint from the paint; stretched pictures are
        // smoothed in any case.
        painter_.setRenderHint(QPainter::SmoothPixmapTransform);
        const QImage image = view_of(picture);
        painter_.drawImage(to_qt(place),
                           shrinks_(place, image.size()) ? averaged_(image, place) : image);
    }

private:
    bool can_draw_() const { return painter_.isActive() && is_finite(matrix()); }

    // Qt turns a place into integers unchecked, so what lies far outside must not reach it.
    bool shows_(const Rect& place) const {
        // A place that only touches the border is not shown, nor is one with NaN in its mapped
        // box, as each comparison must hold.
        const Rect box = matrix().map_rect(place);
        return box.right > 0 && box.bottom > 0 && box.left < image_.width() &&
               box.top < image_.height();
    }

    // The pixels that the place's sides take up.
    QSizeF shown_size_(const Rect& place) const {
        const Matrix& m = matrix();
        // The lengths to which the matrix takes a step along x and one along y. A 100 by 50 place
        // scaled by 0.5 gives 50 by 25, and a rotation does not change that.
        return {place.width() * std::hypot(m.xx, m.yx), place.height() * std::hypot(m.xy, m.yy)};
    }

    // Interpolation looks at four pixels only, and so loses the lines of a picture that shrinks.
    bool shrinks_(const Rect& place, QSize pixels) const {
        constexpr double hardly = 0.98;
        const QSizeF shown = shown_size_(place);
        // One shrinking side is enough. For 100 pixels, 99 shown don't count as shrinking, but 97
        // do.
        return shown.width() < hardly * pixels.width() || shown.height() < hardly * pixels.height();
    }

    // Each pixel is the mean of those that it stands for.
    QImage averaged_(const QImage& image, const Rect& place) const {
        const QSizeF shown = shown_size_(place);
        // Rounded up, with 0.01 of slack for rounding errors: 30.005 gives 30, but 30.4 gives 31.
        // The limits keep at least one pixel and never enlarge a side; `drawImage` does the rest
        // of the fitting.
        const auto side = [](double length, int pixels) {
            return int(std::clamp(std::ceil(length - 0.01), 1.0, double(pixels)));
        };
        return image.scaled(side(shown.width(), image.width()),
                            side(shown.height(), image.height()), Qt::IgnoreAspectRatio,
                            Qt::SmoothTransformation);
    }

    void prepare_(const Paint& paint, bool from_bitmap) {
        painter_.setRenderHint(QPainter::Antialiasing, paint.anti_alias);
        painter_.setRenderHint(QPainter::SmoothPixmapTransform, paint.filter_bitmap);
        // For a picture or a pattern the paint's alpha works as opacity, 51 giving 0.2. A plain
        // colour brings its alpha along in the brush, and setting it here too would apply it
        // twice.
        painter_.setOpacity(from_bitmap ? paint.color.alpha / 255.0 : 1.0);
    }

    // Declared before `painter_` and so destroyed after it: the QPainter must end while its image
    // still exists.
    QImage image_;
    QPainter painter_;
    std::vector<Matrix> matrices_{Matrix{}};

    // For `draw_plain`. A clip that is no rectangle has no box.
    Bitmap* target_ = nullptr;
    int top_ = 0;
    // Has as many entries as `matrices_`: `save` and `restore` change both.
    std::vector<std::optional<Rect>> clip_boxes_{std::nullopt};
    Edge_lines edges_;
};

Canvas::Canvas(Bitmap& target) : painter_(std::make_unique<Painter>(&target)) {}

Canvas::Canvas(Bitmap& target, int top, int row_count)
    : painter_(std::make_unique<Painter>(&target, top, row_count)) {
    // Callers keep using the coordinates of the whole bitmap: with `top` 100, y = 130 lands in the
    // band's row 30.
    translate(0, -top);
}

// Relies on `owned_target_` being declared before `painter_`: it is set before its pointer is
// taken here, and released only after the painter is gone.
Canvas::Canvas(std::shared_ptr<Bitmap> target)
    : owned_target_(std::move(target)), painter_(std::make_unique<Painter>(owned_target_.get())) {}

// Defined here because the unique_ptr can delete `Painter` only where that class is complete.
Canvas::~Canvas() = default;

Size Canvas::size() const {
    return painter_->size();
}

void Canvas::save() {
    painter_->save();
}

void Canvas::restore() {
    painter_->restore();
}

const Matrix& Canvas::matrix() const {
    return painter_->matrix();
}

void Canvas::set_matrix(const Matrix& matrix) {
    painter_->set_matrix(matrix);
}

void Canvas::concat(const Matrix& first) {
    set_matrix(first.then(matrix()));
}

void Canvas::clip_path(const Path& path) {
    // Under rotation or shear the mapped rectangle would no longer match its bounds, so those go
    // the way of a path.
    if (matrix().xy == 0 && matrix().yx == 0 && path.is_rectangle())
        painter_->clip(path.bounds());
    else
        painter_->clip(to_qt(path));
}

void Canvas::clear(Color color) {
    painter_->clear(color);
}

void Canvas::draw_path(const Path& path, const Paint& paint) {
    if (painter_->draw_plain(path, paint))
        return;
    painter_->draw(to_qt(path), paint.style, paint);
    if (paint.style == Paint::Style::stroke)
        painter_->draw(dots_of(path, paint), Paint::Style::fill, paint);
}

void Canvas::draw_rect(const Rect& rect, const Paint& paint) {
    draw_path(Path::rectangle(rect), paint);
}

void Canvas::draw_bitmap(const Bitmap& bitmap, double x, double y, const Paint& paint) {
    painter_->draw(bitmap, {x, y}, paint);
}

void Canvas::draw_glyphs(std::span<const Glyph_id> glyphs, Point origin, const Paint& paint) {
    const Font& font = paint.font;
    // Written as a negation so that a size of NaN is refused as well.
    if (!font.typeface || !(font.size > 0) || !std::isfinite(font.size) || !is_finite(origin))
        return;
    QPainterPath letters;
    letters.setFillRule(Qt::WindingFill);
    Point pen = origin;
    // Outlines are gathered and painted in one go after the loop, so overlapping letters in a
    // translucent colour don't darken each other. Pictures are painted at once, hence below the
    // letters, and are left out of strokes; the pen moves on for them all the same.
    for (const Glyph_id glyph : glyphs) {
        const Glyph_outline& outline = font.typeface->outline(glyph);
        if (!outline.picture) {
            add_outline(letters, outline, pen, font.size);
        } else if (paint.style == Paint::Style::fill) {
            const auto& [left, top, right, bottom] = outline.bounds;
            const Rect place{left * font.size, top * font.size, right * font.size,
                             bottom * font.size};
            painter_->draw_stretched(*outline.picture, place.moved(pen.x, pen.y), paint);
        }
        pen.x += outline.advance * font.size;
    }
    if (paint.style == Paint::Style::fill || !painter_->stroke_plain(letters, paint))
        painter_->draw(letters, paint.style, paint);

    // Apart from the letters, whose contours may run either way and would cancel them.
    for (const Rect& line : font.decorations(pen.x - origin.x)) {
        QPainterPath bar;
        bar.addRect(to_qt(line.moved(origin.x, origin.y)));
        painter_->draw(bar, paint.style, paint);
    }
}

} // namespace Vorl_runtimecore::Raster
