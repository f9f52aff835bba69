/*
 * Matches names with the fields of a table and turns the matches into SQL. Names are lowered both
 * when the table's are stored and when one is looked up, which is what makes the letter case
 * irrelevant. verify_fields_ refuses an unknown name with an exception, while select_list drops it
 * through filter_fields_ and quotes the rest.
 */
#include "core/map_renderer/features/field_vocabulary.h"

#include "core/common/ascii.h"
#include "core/common/exception.h"
#include "core/geodatabase/definitions/table_definition.h"
#include "core/map_renderer/feature_cache/feature_cache.h"

namespace Vorl_runtimecore::Map_renderer {

Field_vocabulary::Field_vocabulary(const Geodatabase::Table_definition& table) {
    for (const Geodatabase::Field_definition& field : table.get_fields())
        names_.insert(Common::Ascii::to_lower(field.get_name()));
}

bool Field_vocabulary::has(std::string_view name) const {
    return names_.contains(Common::Ascii::to_lower(name));
}

void Field_vocabulary::verify_fields_(const std::vector<std::string>& names) const {
    for (const std::string& name : names) {
        if (!has(name))
            throw Common::Not_found_exception("Field \"" + name + '"', " does not exist.",
                                              Common::Library::map_renderer);
    }
}

std::size_t Field_vocabulary::filter_fields_(std::vector<std::string>& names) const {
    Renderer::Field_names seen;
    std::vector<std::string> kept;
    for (std::string& name : names) {
        // Order and first spelling stay: "missing", "WHEN", "when" leave just "WHEN" if the table
        // has that field.
        if (has(name) && seen.insert(Common::Ascii::to_lower(name)).second)
            kept.push_back(std::move(name));
    }
    names = std::move(kept);
    return names.size();
}

std::string Field_vocabulary::select_list(std::vector<std::string> names) const {
    // Works on its own copy of the names. If none is left, the list is empty.
    filter_fields_(names);
    std::string list;
    for (const std::string& name : names)
        list.append(list.empty() ? "" : ", ").append(Feature_cache::quote_identifier(name));
    return list;
}

} // namespace Vorl_runtimecore::Map_renderer
