/*
 * Builds and keeps what is derived from a symbol's values: an internal symbol for each use case,
 * and the reach of its drawing. Readers go through `cached_`, which calls the virtual
 * `build_internal_symbol` or `measure_reach_` when a slot is empty. `set_dirty` empties the slots
 * and counts the change, so that a value made from older fields is not stored. The mutex guards
 * the slots and the count, while the fields are read and written without it.
 */
#include "core/map_renderer/symbols/symbol.h"

#include "core/cim_rasterizer/model/overrides.h"
#include "core/cim_rasterizer/model/symbol.h"
#include "core/common/json_parser.h"
#include "core/map_renderer/view/support.h"
#include "core/map_renderer/view/view_math.h"

namespace Vorl_runtimecore::Map_renderer {

// The caches and the change count start afresh, so a clone builds its own internal symbol. Naming
// `index_` here also keeps its default initializer from drawing a new number.
Symbol::Symbol(const Symbol& other)
    : color_(other.color_), type_(other.type_), index_(other.index_),
      reference_scale_(other.reference_scale_), scale_dependent_(other.scale_dependent_) {}

Symbol& Symbol::operator=(const Symbol& other) {
    color_ = other.color_;
    reference_scale_ = other.reference_scale_;
    scale_dependent_ = other.scale_dependent_;
    set_dirty();
    return *this;
}

void Symbol::from_JSON(std::string_view text) {
    auto parser = Common::JSON_parser::borrowing(text);
    read_JSON_(parser);
}

void Symbol::set_dirty() {
    const std::lock_guard lock(cache_mutex_);
    internal_symbols_ = {};
    reach_.reset();
    ++change_count_;
}

// An image may arrive while the value is made; it is then out of date, and not kept.
template <class Value, class Maker>
Value Symbol::cached_(std::optional<Value>& slot, Maker make) const {
    std::unique_lock lock(cache_mutex_);
    // A stored null pointer fills the slot too, so a symbol with nothing to draw is not built
    // again on each call.
    if (slot)
        return *slot;
    const unsigned changes = change_count_;
    // Making a value may come back here: `measure_reach_` asks for the internal symbol under this
    // same mutex, which is not recursive. Without the lock two threads may make the same value;
    // the first one stored wins, and the other thread returns it as well.
    lock.unlock();
    Value value = make();
    lock.lock();
    if (!slot && changes == change_count_)
        slot = value;
    return slot.value_or(value);
}

Cim_symbol_ptr Symbol::cached_symbol_(Internal_symbol_use_case use_case) const {
    return cached_(internal_symbols_.at(std::size_t(use_case)),
                   [&] { return build_internal_symbol(use_case); });
}

Cim_symbol_ptr Symbol::get_internal_symbol(Internal_symbol_use_case use_case) const {
    Cim_symbol_ptr symbol = cached_symbol_(use_case);
    return symbol ? symbol : std::make_shared<Cim_rasterizer::Symbol>();
}

void Symbol::push_symbols(Cim_symbol_list& out, float angle,
                          Internal_symbol_use_case use_case) const {
    if (Cim_symbol_ptr symbol = cached_symbol_(use_case))
        out.emplace_back(std::move(symbol), with_rotation_(nullptr, angle));
}

std::shared_ptr<Cim_rasterizer::Overrides>
Symbol::with_rotation_(std::shared_ptr<Cim_rasterizer::Overrides> overrides, float angle) {
    using Cim_rasterizer::Overrides;
    if (angle == 0 || !std::isfinite(angle))
        return overrides;
    // Overrides that are passed in may be shared with other threads, so the rotation goes into a
    // clone.
    overrides = overrides ? overrides->clone() : std::make_unique<Overrides>();
    overrides->add_override("", Overrides::rotation_index,
                            Geometry::Angle_utils::convert_to_360_range(angle));
    return overrides;
}

Geometry::Envelope_2D Symbol::get_inflate_envelope() const {
    return cached_(reach_, [this] { return measure_reach_(); });
}

// Measuring fills caches within the internal symbol. So a new one is measured before others see it,
// and one that is shared as a clone.
Geometry::Envelope_2D Symbol::measure_reach_() const {
    constexpr auto drawing = Internal_symbol_use_case::drawing;
    std::optional<Geometry::Envelope_2D> reach;
    const Cim_symbol_ptr symbol = cached_(internal_symbols_.at(std::size_t(drawing)), [&] {
        Cim_symbol_ptr made = build_internal_symbol(drawing);
        if (made)
            reach = made->get_inflate_envelope();
        return made;
    });
    // This is set only if this very call built the symbol, not if the slot was filled already or
    // there is nothing to draw.
    if (reach)
        return *reach;
    // A picture that has not come yet has no internal symbol, but a place.
    const Cim_symbol_ptr measured =
        symbol ? symbol->clone() : std::make_shared<Cim_rasterizer::Symbol>();
    return measured->get_inflate_envelope();
}

float Symbol::pixels_to_device_points(float pixels) {
    // With a factor of 72 and 96 pixels per inch, 4 pixels are 4 * 72 / 96 = 3 points.
    return pixels * points_conversion_factor() / pixels_per_inch();
}

float Symbol::device_points_to_pixels(float points) {
    return points * pixels_per_inch() / points_conversion_factor();
}

} // namespace Vorl_runtimecore::Map_renderer
