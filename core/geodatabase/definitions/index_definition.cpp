/*
 * Compares names without regard to quotes and letter case, and builds on that to search a table's
 * indexes, to follow renamed fields and to choose an index name that is still free. The name
 * sought is unquoted once, when a name_equals is made, and each candidate when it is compared.
 */
#include "core/geodatabase/definitions/index_definition.h"

#include "core/common/ascii.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/definitions/table_definition.h"

#include <algorithm>

namespace Vorl_runtimecore::Geodatabase {

name_equals::name_equals(std::string_view name) : name_(unquote_name(name)) {}

bool name_equals::operator()(std::string_view name) const {
    return is_quoted_name(name) ? Common::Ascii::equals_ignoring_case(unquote_name(name), name_)
                                : Common::Ascii::equals_ignoring_case(name, name_);
}

bool does_name_exist(const std::vector<Index_definition>& indexes, std::string_view name) {
    return std::ranges::any_of(indexes, name_equals(name));
}

bool Index_definition::covers(std::string_view field) const {
    return std::ranges::any_of(fields_, name_equals(field));
}

// Finds the old entry through the field's record of its former name, so it must run before that
// record is cleared. Afterwards the original name is the new one, and the old entry would stay.
void Index_definition::field_renamed_(const Field_definition& field) {
    std::ranges::replace_if(fields_, name_equals(field.get_original_name_()), field.get_name());
}

void Index_definition::auto_name(const Table_definition& table) {
    if (table.get_name().empty())
        throw Unnamed_table_exception("", this_library);
    if (is_spatial()) {
        const Field_definition* shape = table.find_field(Value_type::geometry);
        if (!shape)
            throw Field_not_found_exception("", this_library);
        name_ = create_spatial_index_name(table.get_name(), shape->get_name(),
                                          shape->get_geometry_storage());
        return;
    }

    // Indexed by the type's number. A spatial index, number 3, has returned above and needs no
    // prefix.
    constexpr const char* prefixes[] = {"IX_", "UX_", "PK_"};
    std::size_t length = 122;
    std::string base = trim_name(table.get_name(), length);
    // An invalid name shortens the base by one more character and keeps the number; a taken name
    // raises the number and keeps the base. With "IX_Prcls_1" taken, an ordinary index of Prcls
    // becomes "IX_Prcls_2".
    for (int number = 1;;) {
        std::string name = prefixes[int(type_)] + base + "_" + std::to_string(number);
        if (!is_valid_name(name)) {
            base = trim_name(base, --length);
        } else if (does_name_exist(table.get_indexes(), name)) {
            ++number;
        } else {
            name_ = std::move(name);
            return;
        }
    }
}

bool Index_definition::operator==(const Index_definition& other) const {
    return type_ == other.type_ && Common::Ascii::equals_ignoring_case(name_, other.name_) &&
           fields_ == other.fields_;
}

} // namespace Vorl_runtimecore::Geodatabase
