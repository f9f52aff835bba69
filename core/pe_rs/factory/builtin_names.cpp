// The descriptions and macros of the built-in database, which follow from the names.

#include "core/common/ascii.h"
#include "core/pe_rs/factory/builtin.h"
#include "core/pe_rs/factory/code_ranges.h"
#include "core/pe_rs/factory/families.h"
#include "core/pe_rs/factory/registries.h"
#include "core/pe_rs/support/numbers.h"

#include <cstring>

namespace {

struct Macro_form {
    int type;
    char prefix[12];
    char dropped[8] = ""; // from the start of the name
};

// Where two types share a prefix, the first has the first choice.
constexpr Macro_form pe_deftbl_list[] = {
    {PE_TYPE_GEOGCS, "PE_GCS_", "GCS_"}, {PE_TYPE_PROJCS, "PE_PCS_"},
    {PE_TYPE_VERTCS, "PE_VCS_"},         {PE_TYPE_GEOXYZCS, "PE_XYZ_"},
    {PE_TYPE_HVCOORDSYS, "PE_HVC_"},     {PE_TYPE_DATUM, "PE_D_", "D_"},
    {PE_TYPE_VDATUM, "PE_VERTD_"},       {PE_TYPE_GEOGTRAN, "PE_GT_"},
    {PE_TYPE_VERTTRAN, "PE_VT_"},        {PE_TYPE_LINUNIT, "PE_U_"},
    {PE_TYPE_ANGUNIT, "PE_U_"},          {PE_TYPE_AREAUNIT, "PE_AU_"},
    {PE_TYPE_PRIMEM, "PE_PM_"},          {PE_TYPE_SPHEROID, "PE_S_"},
    {PE_TYPE_METHOD, "PE_MTH_"},         {PE_TYPE_HTMETHOD, "PE_HTMTH_"},
    {PE_TYPE_VTMETHOD, "PE_VTMTH_"},     {PE_TYPE_PROJECTION, "PE_PRJ_"},
    {PE_TYPE_PARAMETER, "PE_PAR_"},
};

// Read, but never written.
constexpr struct {
    int type;
    int code;
    char macro[16];
} deprecated_macros[] = {{PE_TYPE_ANGUNIT, 9103, "PE_U_MINUTE"},
                         {PE_TYPE_ANGUNIT, 9104, "PE_U_SECOND"}};

const Macro_form* macro_form_of(int type) {
    const auto found = std::ranges::find(pe_deftbl_list, type, &Macro_form::type);
    return found != std::end(pe_deftbl_list) ? found : nullptr;
}

// A definition of the tables or of a registry; without a name, none.
struct Named_object {
    Named_object() = default;
    Named_object(const Pe_data::Definition* row) {
        if (row)
            code = row->code, name = Pe_data::texts + row->name;
    }
    Named_object(const std::optional<Pe_registry_entry>& entry) {
        if (entry)
            code = entry->code, name = entry->name;
    }

    int code = 0;
    const char* name = nullptr;
};

int object_count(int type) {
    return Pe_data::rows_of(type)->definitions.count + pe_registry_count(type);
}

Named_object object_at(int type, int position) {
    if (type & PE_DB_TYPES_OF_REGISTRIES)
        return pe_registry_at(type, position);
    return &Pe_data::rows_of(type)->definitions.of(Pe_data::definitions)[position];
}

Named_object object_of_code(int type, int code) {
    if (type & PE_DB_TYPES_OF_REGISTRIES)
        return pe_registry_from_code(type, code);
    const Pe_data::Type_rows* rows = Pe_data::rows_of(type);
    return rows ? pe_db_builtin_row(Pe_data::definitions, rows->definitions, code) : nullptr;
}

Named_object object_of_name(int type, const char* name) {
    if (type & PE_DB_TYPES_OF_REGISTRIES)
        return pe_registry_from_name(type, name);
    return Pe_data::find_definition(*Pe_data::rows_of(type), name);
}

const char* name_stem(const Macro_form& form, const char* name) {
    return name +
           (std::string_view(name).starts_with(form.dropped) ? std::strlen(form.dropped) : 0);
}

// The code that a macro stands for under one form, or 0.
int macro_code(const Macro_form& form, const char* macro) {
    char name[2 * PE_NAME_MAX];
    const int prefix_length = pe_strncpy(name, macro, int(std::strlen(form.prefix)) + 1);
    if (pe_strcmp_i(name, form.prefix) != 0)
        return 0;
    const char* stem = macro + prefix_length;
    pe_strncpy(name + pe_strcpy(name, form.dropped), stem, PE_NAME_MAX);
    for (const char* candidate : {static_cast<const char*>(name), stem}) {
        const Named_object object = object_of_name(form.type, candidate);
        if (object.name && pe_strcmp_i(name_stem(form, object.name), stem) == 0)
            return object.code;
    }
    return 0;
}

// An object whose macro would be too long, or would be another's, has its number for a macro.
void copy_macro(const Macro_form& form, const Named_object& object, pe_db_record_t& record) {
    const int prefix_length = pe_strcpy(record.name, form.prefix);
    pe_strncpy(record.name + prefix_length, name_stem(form, object.name),
               PE_NAME_MAX - prefix_length);
    pe_strupper(record.name, record.name);
    if (macro_code(form, record.name) != object.code)
        pe_itoa(object.code, record.name);
    record.data.about = {object.code, form.type};
}

int copy_description(int type, const Named_object& object, pe_db_record_t& record) {
    if (!object.name)
        return -1;
    auto& description = record.data.description;
    description.code = object.code;
    description.type = type;
    record.status = PE_STATUS_CODE;

    // The EPSG names of geographic systems and datums stand under the other naming systems.
    const char* system = type & (PE_TYPE_GEOGCS | PE_TYPE_DATUM) ? "PostGIS" : "EPSG";
    const pe_synonym_t* entry = Pe_data::find_actual(*Pe_data::rows_of(type), object.name, system);
    const int length = pe_str_utf8_to_uni(
        description.text, entry ? entry->synonym() : name_stem(*macro_form_of(type), object.name),
        std::size(description.text));
    if (!entry)
        std::replace(description.text, description.text + length, u'_', u' ');
    return 0;
}

} // namespace

int pe_db_builtin_desc_lookup(int type, int code, pe_db_record_t* record) {
    return copy_description(type, object_of_code(type, code), *record);
}

int pe_db_builtin_desc_index(pe_db_record_t* record, int position) {
    for (int type = 1; type <= PE_TYPE_CODED && position >= 0; type <<= 1) {
        const int count = type & PE_TYPE_CODED ? object_count(type) : 0;
        if (position < count)
            return copy_description(type, object_at(type, position), *record);
        position -= count;
    }
    return -1;
}

int pe_db_builtin_defstring_from_code(pe_db_record_t* record, int type, int code) {
    const int member =
        pe_first_member(type, [=](int single) { return object_of_code(single, code).name; });
    if (!member)
        return -1;
    copy_macro(*macro_form_of(member), object_of_code(member, code), *record);
    record->data.about.type = type;
    return 0;
}

int pe_db_builtin_defstring_from_name(pe_db_record_t* record, const char* text) {
    namespace Ascii = Vorl_runtimecore::Common::Ascii;
    while (Ascii::is_space(*text))
        ++text;
    const auto found = [&](int type, int code) {
        pe_strncpy(record->name, text, PE_NAME_MAX);
        record->data.about = {code, type};
        return 0;
    };
    if (Ascii::is_digit(*text))
        return found(PE_TYPE_NONE, pe_atoi(text));
    for (const Macro_form& form : pe_deftbl_list) {
        if (const int code = macro_code(form, text))
            return found(form.type, code);
    }
    for (const auto& old : deprecated_macros) {
        if (pe_strcmp_i(text, old.macro) == 0)
            return found(old.type, old.code);
    }
    return -1;
}

int pe_db_builtin_defstring_from_index(pe_db_record_t* record, int position) {
    for (const Macro_form& form : pe_deftbl_list) {
        if (position < 0)
            break;
        if (position < object_count(form.type)) {
            copy_macro(form, object_at(form.type, position), *record);
            return 0;
        }
        position -= object_count(form.type);
    }
    return -1;
}

int pe_db_builtin_defstring_count() {
    int count = 0;
    for (const Macro_form& form : pe_deftbl_list)
        count += object_count(form.type);
    return count;
}
