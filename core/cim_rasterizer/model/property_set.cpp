/*
 * Stores, copies and reads settings kept as a list of index and value pairs. The typed setters all
 * end in `add_`, which keeps an index unique, and the typed getters search the list through
 * `get_`. Cloning takes two steps: the virtual `create_instance` makes an empty set of the right
 * class, then `copy_to` fills it with the type and a clone of each value. The getters do not check
 * `type_`, so the caller must pair it with the right indexes.
 */
#include "core/cim_rasterizer/model/property_set.h"

#include "core/cim_rasterizer/model/checks.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/cim_rasterizer/model/symbol.h"

namespace Vorl_runtimecore::Cim_rasterizer {

Property Property::clone() const {
    return std::visit(
        [](const auto& held) -> Property {
            // Holds for the pointer kinds whose target has a `clone` method; plain values fail the
            // test and are copied. The target types must be complete here, because for an
            // incomplete one the test is quietly false and the clone would share its object.
            if constexpr (requires { held->clone(); })
                return {clone_of(held)};
            else
                return {held};
        },
        value);
}

// Each derived class overrides this, as `clone` would otherwise return a plain `Property_set`
// without the class's own methods.
std::unique_ptr<Property_set> Property_set::create_instance() const {
    return std::make_unique<Property_set>();
}

std::unique_ptr<Property_set> Property_set::clone() const {
    auto copy = create_instance();
    copy_to(*copy);
    return copy;
}

// Values go in one by one through `add_`. Copying indexes 0 and 2 to a target that holds 2 and 5
// replaces 2 in place and appends 0, which leaves the order 2, 5, 0. Members of derived classes
// are not carried over.
void Property_set::copy_to(Property_set& target) const {
    target.type_ = type_;
    for (const auto& [index, property] : properties_)
        target.add_(index, property.clone());
}

// `position` counts entries and is not a setting's index: if 5 was set first and then 0, position
// 0 gives the entry for 5.
const Property_set::Entry& Property_set::get_property(std::size_t position) const {
    return checked_at(properties_, position, "property index out of range");
}

// The pointer leads into the vector, so adding a new index may leave it dangling.
const Property* Property_set::get_(std::int32_t index) const {
    const auto found = std::ranges::find(properties_, index, &Entry::first);
    return found == properties_.end() ? nullptr : &found->second;
}

void Property_set::add_(std::int32_t index, Property value) {
    const auto found = std::ranges::find(properties_, index, &Entry::first);
    if (found == properties_.end())
        properties_.emplace_back(index, std::move(value));
    else
        found->second = std::move(value);
}

std::string Property_set::get_as_string(std::int32_t index) const {
    return get_as<std::string>(index);
}

std::vector<double> Property_set::get_as_double_array(std::int32_t index) const {
    return get_as<std::vector<double>>(index);
}

std::shared_ptr<Marker> Property_set::get_as_marker(std::int32_t index) const {
    return get_as<std::shared_ptr<Marker>>(index);
}

std::shared_ptr<Symbol> Property_set::get_as_symbol(std::int32_t index) const {
    return get_as<std::shared_ptr<Symbol>>(index);
}

std::shared_ptr<Pattern> Property_set::get_as_pattern(std::int32_t index) const {
    return get_as<std::shared_ptr<Pattern>>(index);
}

std::shared_ptr<Marker_placement> Property_set::get_as_marker_placement(std::int32_t index) const {
    return get_as<std::shared_ptr<Marker_placement>>(index);
}

void Property_set::set_as_boolean(std::int32_t index, bool value) {
    add_(index, {value});
}

void Property_set::set_as_integer(std::int32_t index, std::int32_t value) {
    add_(index, {value});
}

// The argument's type picks the kind that is stored, and reading does not convert: 7 set as an
// integer reads as 0 through `get_as_double`.
void Property_set::set_as_double(std::int32_t index, double value) {
    add_(index, {value});
}

void Property_set::set_as_RGBA(std::int32_t index, Color_RGBA value) {
    add_(index, {value});
}

void Property_set::set_as_string(std::int32_t index, std::string value) {
    add_(index, {std::move(value)});
}

void Property_set::set_as_double_array(std::int32_t index, std::vector<double> value) {
    add_(index, {std::move(value)});
}

void Property_set::set_as_marker(std::int32_t index, std::shared_ptr<Marker> value) {
    add_(index, {std::move(value)});
}

void Property_set::set_as_symbol(std::int32_t index, std::shared_ptr<Symbol> value) {
    add_(index, {std::move(value)});
}

void Property_set::set_as_pattern(std::int32_t index, std::shared_ptr<Pattern> value) {
    add_(index, {std::move(value)});
}

void Property_set::set_as_marker_placement(std::int32_t index,
                                           std::shared_ptr<Marker_placement> value) {
    add_(index, {std::move(value)});
}

std::unique_ptr<Property_set> Geometric_effect::create_instance() const {
    return std::make_unique<Geometric_effect>();
}

std::unique_ptr<Property_set> Marker_placement::create_instance() const {
    return std::make_unique<Marker_placement>();
}

std::unique_ptr<Property_set> Text_placement::create_instance() const {
    return std::make_unique<Text_placement>();
}

std::unique_ptr<Property_set> Alignment::create_instance() const {
    return std::make_unique<Alignment>();
}

double Marker_placement::get_inflate_size() const {
    using namespace Properties;
    // Offsets may have either sign, so -4 counts as 4. A missing one counts as 0.
    const auto size = [this](std::int32_t index) { return std::abs(get_as_double(index)); };
    // The type must come first because indexes overlap: 0 is `x_offset` for `on_point` but
    // `step_x` for `inside_polygon`.
    switch (type_) {
    case Property_set_type::along_line:
        return size(Along_line::offset);
    case Property_set_type::decorations:
        return size(Decorations::offset);
    case Property_set_type::on_point:
        return std::max(size(On_point::x_offset), size(On_point::y_offset));
    default:
        return 0;
    }
}

} // namespace Vorl_runtimecore::Cim_rasterizer
