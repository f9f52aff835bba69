#pragma once

#include "core/cim_rasterizer/model/property_set.h"

#include <string_view>

namespace Vorl_runtimecore::Cim_rasterizer {

// This lists what one feature changes in a symbol while it is drawn with it. An entry is known by
// the identifier of a layer, or the empty name for the whole symbol, and by an index.
class Overrides {
public:
    // The indexes that the drawing honours.
    static constexpr std::int32_t text_index = -1;    // a text layer's text, a string
    static constexpr std::int32_t marker_index = 1;   // a marker layer's marker
    static constexpr std::int32_t rotation_index = 2; // the symbol's clockwise degrees, a double
    static constexpr std::int32_t size_index = 3;     // a marker layer's size in points, a double
    static constexpr std::int32_t hatch_rotation_index = 4; // the rotation for hatches, if another

    struct Override {
        std::string primitive_name;
        std::int32_t property_index;
        Property value;
    };

    // Replaces the value of an entry that exists.
    void add_override(std::string_view name, std::int32_t index, std::string value);
    void add_override(std::string_view name, std::int32_t index, double value);
    void add_override(std::string_view name, std::int32_t index, std::shared_ptr<Marker> value);

    // False, with `out` unchanged, unless there is such an entry with a value of that kind.
    template <class T>
    bool get_override(std::string_view name, std::int32_t index, T& out) const {
        for (const Override& entry : entries_) {
            if (entry.property_index != index || entry.primitive_name != name)
                continue;
            const T* value = std::get_if<T>(&entry.value.value);
            if (value)
                out = *value;
            return value != nullptr;
        }
        return false;
    }

    // `copy_to` and `clone` copy deeply; the first appends.
    void copy_to(Overrides& target) const;
    std::unique_ptr<Overrides> clone() const;

private:
    void put_(std::string_view name, std::int32_t index, Property value);

    std::vector<Override> entries_;
};

} // namespace Vorl_runtimecore::Cim_rasterizer
