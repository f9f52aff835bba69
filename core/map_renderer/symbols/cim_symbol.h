#pragma once

#include "core/map_renderer/symbols/symbol_2d.h"

namespace Vorl_runtimecore::Map_renderer {

// This symbol is given by CIM symbols, its parts, and reads and writes their JSON. Its copies share
// the parts' symbols and overrides.
class CIM_symbol final : public Symbol_2D {
    struct Private_key {};

public:
    // Only a multi-part symbol takes appended parts. Either kind reads JSON of several parts.
    enum class CIM_symbol_type : std::int32_t { standard = 0, multi_part = 1 };

    // What the glow of a selected feature follows.
    enum class Highlight_type { fill = 1, other = 2 };

    struct Symbol_part {
        std::string id;        // equal for equal drawings; the GPU keeps their images under it
        Cim_symbol_ptr symbol; // a part without one draws nothing
        std::shared_ptr<Cim_rasterizer::Overrides> overrides{}; // may be null

        // For the markers and texts that the GPU draws.
        Marker_angle_alignment alignment = Marker_angle_alignment::map;
        float size_scale = 1;
    };

    static std::shared_ptr<CIM_symbol> create(CIM_symbol_type type = CIM_symbol_type::standard) {
        return std::make_shared<CIM_symbol>(Private_key{}, type);
    }
    CIM_symbol(Private_key, CIM_symbol_type type)
        : Symbol_2D(Symbol_type::cim, Color_RGBA::white()), cim_symbol_type_(type) {}

    Symbol_ptr clone() const override { return std::make_shared<CIM_symbol>(*this); }

    // Empty without parts.
    std::string to_JSON() const override;

    const std::vector<Symbol_part>& parts() const { return parts_; }

    // Throws Internal_error_exception for a standard symbol.
    void append_symbol_part(Symbol_part part);

    // Clones share their parts. This one gets its own, which may then be changed.
    void own_parts();

    // For hit tests, patterns and effects give way to solid fills and strokes.
    void push_symbols(Cim_symbol_list& out, float angle,
                      Internal_symbol_use_case use_case) const override;

    // `fill` if the top fill of one colour is visible and the top stroke is not.
    Highlight_type check_highlight_type_() const;

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    Cim_symbol_ptr build_internal_symbol(Internal_symbol_use_case) const override { return {}; }
    Geometry::Envelope_2D measure_reach_() const override;

    std::vector<Symbol_part> parts_;
    CIM_symbol_type cim_symbol_type_;
    bool read_as_parts_ = false;
};

} // namespace Vorl_runtimecore::Map_renderer
