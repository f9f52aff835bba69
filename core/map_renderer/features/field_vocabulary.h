#pragma once

#include "core/map_renderer/renderers/renderer.h"

namespace Vorl_runtimecore::Geodatabase {
class Table_definition;
}

namespace Vorl_runtimecore::Map_renderer {

// A vocabulary knows which fields a table has, in any letter case. Names that come from a renderer
// or a service pass through it before they enter SQL.
class Field_vocabulary {
public:
    Field_vocabulary() = default;
    explicit Field_vocabulary(const Geodatabase::Table_definition& table);

    const Renderer::Field_names& names() const { return names_; }
    bool has(std::string_view name) const;

    // Throws Not_found_exception for the first that the table lacks.
    void verify_fields_(const std::vector<std::string>& names) const;

    // Removes repeats and those that the table lacks, and returns how many are left.
    std::size_t filter_fields_(std::vector<std::string>& names) const;

    // The select list of those that are left.
    std::string select_list(std::vector<std::string> names) const;

private:
    Renderer::Field_names names_;
};

} // namespace Vorl_runtimecore::Map_renderer
