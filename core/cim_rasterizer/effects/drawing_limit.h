#pragma once

#include <atomic>
#include <cstdint>

namespace Vorl_runtimecore::Cim_rasterizer {

// This bounds the work that this thread does for one symbol on one geometry.
//
// A few lines of JSON can ask for markers within markers, or for dashes a millionth of a point
// long, that would take years to draw. While a limit lives, cursors end and nothing more is drawn
// once it is used up, and a line on standard error says so. A limit within another has no effect.
class Drawing_limit {
public:
    // A unit is about the work for one vertex.
    static constexpr std::int64_t default_units = 16'000'000;
    static constexpr std::int64_t units_per_shape = 16;

    // `unwanted`, which may be null, ends the work as well: another thread sets it when nobody
    // needs the drawing any more.
    explicit Drawing_limit(std::int64_t units = default_units,
                           const std::atomic<bool>* unwanted = nullptr);
    Drawing_limit(const Drawing_limit&) = delete;
    Drawing_limit& operator=(const Drawing_limit&) = delete;
    ~Drawing_limit();

    // False when the work must not be done. Always true without a limit.
    [[nodiscard]] static bool spend(std::int64_t units = units_per_shape);

    // Whether what this thread draws is unwanted, and so perhaps incomplete. It stays so.
    static bool is_unwanted();

    // Has the line written, too, for an effect that was left out.
    static void note_omission();

private:
    std::int64_t units_left_;
    const std::atomic<bool>* unwanted_;
    bool has_omission_ = false;
};

// This bounds the work of finding out how far a symbol reaches, for which apps and drawings wait. A
// limit around it pays for that, too. A limit within another shares its units.
class Measuring_limit {
public:
    Measuring_limit();
    Measuring_limit(const Measuring_limit&) = delete;
    Measuring_limit& operator=(const Measuring_limit&) = delete;
    ~Measuring_limit();

    // Whether what was found is too small, as some of the work was left out.
    bool is_used_up() const { return outermost_.units_left_ < 0; }

    // Whether this thread only measures.
    static bool is_active();

private:
    friend class Drawing_limit;

    std::int64_t units_left_ = Drawing_limit::default_units / 320;
    Measuring_limit& outermost_;
};

} // namespace Vorl_runtimecore::Cim_rasterizer
