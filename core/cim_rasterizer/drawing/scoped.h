#pragma once

#include "core/cim_rasterizer/drawing/symbol_draw_helper.h"
#include "core/cim_rasterizer/effects/drawing_limit.h"

#include <utility>

// Guards by which the drawing leaves nothing behind when an exception passes through it.

namespace Vorl_runtimecore::Cim_rasterizer {

// This keeps a value on top of a stack.
template <class T>
class Scoped_push {
public:
    Scoped_push(std::vector<T>& stack, T value) : stack_(stack) {
        stack.push_back(std::move(value));
    }
    Scoped_push(const Scoped_push&) = delete;
    ~Scoped_push() { stack_.pop_back(); }

private:
    std::vector<T>& stack_;
};

// This gives a variable another value for a while.
template <class T>
class Scoped_value {
public:
    Scoped_value(T& variable, T value)
        : variable_(variable), old_(std::exchange(variable, std::move(value))) {}
    Scoped_value(const Scoped_value&) = delete;
    ~Scoped_value() { variable_ = std::move(old_); }

private:
    T& variable_;
    T old_;
};

// Runs `draw` clipped to the path. It is no guard, as a back end may throw when it pops.
template <class Function>
void draw_clipped(Symbol_draw_helper& helper, const Multi_path& path, Function draw) {
    helper.push_clip_path(path);
    try {
        draw();
    } catch (...) {
        helper.pop_clip_path();
        throw;
    }
    helper.pop_clip_path();
}

// `inner` first, and then the top of the stack, if it has one.
inline Transformation_2D within(const std::vector<Transformation_2D>& stack,
                                Transformation_2D inner) {
    if (!stack.empty())
        inner.multiply(stack.back());
    return inner;
}

inline double scale_of(const Transformation_2D& transformation) {
    return Point_2D{transformation.xx, transformation.xy}.length();
}

inline double clockwise_angle_of(const Transformation_2D& transformation) {
    return std::atan2(-transformation.yx, transformation.xx);
}

// Whether a placement resizes a marker of plain fills and of strokes that keep their width. No
// picture can stand for that: a marker that follows an arrow's width on the ground has any size.
bool is_resized_line_work(const Marker& marker, const Transformation_2D& place);

// This is the drawing of one symbol, which may lie within others.
class Symbol_draw_helper::Level {
public:
    Level(Symbol_draw_helper& helper, std::shared_ptr<Symbol> symbol, Geometry_ptr geometry)
        : units_(helper.units_per_point_stack_, helper.units_per_point_()),
          pixels_(helper.points_to_device_stack_, helper.points_to_device_()),
          context_(helper.graphic_stack_, {std::move(symbol), std::move(geometry), {}}) {}

private:
    Drawing_limit limit_;
    Scoped_push<double> units_;
    Scoped_push<double> pixels_;
    Scoped_push<Context> context_;
};

} // namespace Vorl_runtimecore::Cim_rasterizer
