/*
 * Stores values under a name and an index, with one entry for each such pair as long as they come
 * through put_, and copies these lists deeply.
 */
#include "core/cim_rasterizer/model/overrides.h"

namespace Vorl_runtimecore::Cim_rasterizer {

void Overrides::add_override(std::string_view name, std::int32_t index, std::string value) {
    put_(name, index, {std::move(value)});
}

void Overrides::add_override(std::string_view name, std::int32_t index, double value) {
    put_(name, index, {value});
}

void Overrides::add_override(std::string_view name, std::int32_t index,
                             std::shared_ptr<Marker> value) {
    put_(name, index, {std::move(value)});
}

void Overrides::put_(std::string_view name, std::int32_t index, Property value) {
    for (Override& entry : entries_) {
        // A value of another kind replaces the old one too, after which get_override with the old
        // type returns false.
        if (entry.property_index == index && entry.primitive_name == name) {
            entry.value = std::move(value);
            return;
        }
    }
    entries_.push_back({std::string(name), index, std::move(value)});
}

void Overrides::copy_to(Overrides& target) const {
    for (std::size_t i = 0, count = entries_.size(); i < count; ++i) {
        const Override& entry = entries_[i];
        // No equal name and index is searched for, so an entry that the target already has stays
        // in front and is the one that get_override finds.
        target.entries_.push_back(
            {entry.primitive_name, entry.property_index, entry.value.clone()});
    }
}

std::unique_ptr<Overrides> Overrides::clone() const {
    auto copy = std::make_unique<Overrides>();
    copy_to(*copy);
    return copy;
}

} // namespace Vorl_runtimecore::Cim_rasterizer
