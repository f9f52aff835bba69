/*
 * Creates named values, edits them and finds their slot in a parameter array. A name from the
 * caller is looked up in the registry once the record exists, while a registry entry builds the
 * record directly. Slot lookup and comparison read the stored fields afresh, so an edit shows at
 * the next call.
 */
#include "core/pe_rs/objects/records.h"
#include "core/pe_rs/projections/parameter_list.h"

namespace {

// The file of a dataset parameter without its folders.
std::string_view dataset_file(std::string_view name) {
    // The cut is capped at the name's length, because remove_prefix beyond the end is undefined.
    name.remove_prefix(std::min(name.size(), std::string_view("Dataset_").size()));
    // Without a slash, npos + 1 wraps to 0 and the whole rest is kept. "Dataset_a/b/grid" becomes
    // "grid".
    return name.substr(name.rfind('/') + 1);
}

} // namespace

pe_object_t* pe_parameter_new_errext(const char* name, double value, pe_err_t* err) {
    auto* record = Pe::Construction(__func__, name, err).make<pe_parameter_t>();
    pe_parameter_value_set(record, value);
    pe_parmlist_set_code(record);
    return record;
}

pe_object_t* pe_parameter_new(const char* name, double value) {
    return pe_parameter_new_errext(name, value, nullptr);
}

pe_object_t* pe_parameter_new_parmlist(const pe_parmlist_t* entry, double value, pe_err_t* err) {
    auto* record = Pe::make_from_entry<pe_parameter_t>(__func__, entry, err);
    pe_parameter_value_set(record, value);
    return record;
}

double pe_parameter_value(const pe_object_t* parameter) {
    return Pe::field(parameter, &pe_parameter_t::value);
}

int pe_parameter_value_set(pe_object_t* parameter, double value) {
    auto* record = Pe::as<pe_parameter_t>(parameter);
    if (record)
        record->value = value;
    return record != nullptr;
}

int pe_parameter_name_set(pe_object_t* parameter, const char* name) {
    if (!pe_parameter_p(parameter) || !name)
        return 0;
    pe_strncpy(parameter->name, name, PE_NAME_MAX);
    return 1;
}

void pe_parameter_set_orig_name(pe_object_t* parameter, const char* name) {
    pe_object_orig_name_set(pe_object_if(parameter, PE_TYPE_PARAMETER), name);
}

int pe_parameter_index(const pe_object_t* parameter) {
    if (!pe_parameter_p(parameter))
        return -2;
    // A positive code wins over the name, so a renamed parameter that has one keeps its slot.
    return parameter->code > 0 ? pe_parmlist_index_from_code(parameter->code)
                               : pe_parmlist_index_from_name(parameter->name);
}

int pe_parameter_index_from_code(int code) {
    return pe_parmlist_index_from_code(code);
}

bool pe_parameter_t::equals(const pe_parameter_t& other) const {
    if (!pe_near_equal(value, other.value))
        return false;
    // Datasets in different folders still match: "Dataset_a/grid" equals "Dataset_b/grid". Their
    // file names must agree exactly, letter case included.
    return Pe::same_name(name, other.name) ||
           (pe_strncmp_ci2(name, "Dataset_") == 0 && pe_strncmp_ci2(other.name, "Dataset_") == 0 &&
            dataset_file(name) == dataset_file(other.name));
}
