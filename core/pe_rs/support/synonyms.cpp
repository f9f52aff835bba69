#include "core/pe_rs/support/synonyms.h"

#include "core/pe_rs/data/tables.h"

#include <array>
#include <atomic>

namespace {

constinit std::atomic<pe_synonym_func> by_synonym_callback = nullptr;
constinit std::atomic<pe_synonym_func> by_actual_callback = nullptr;

const char* builtin_by_synonym(int type, const char* name, const char* system, char*, char* orig) {
    const Pe_data::Type_rows* rows = Pe_data::rows_of(type);
    const pe_synonym_t* entry = rows ? Pe_data::find_synonym(*rows, name, system) : nullptr;
    if (entry && orig && !entry->flag)
        pe_strcpy(orig, entry->synonym());
    return entry ? entry->actual() : name;
}

const char* builtin_by_actual(int type, const char* name, const char* system, char*, char* orig) {
    const Pe_data::Type_rows* rows =
        pe_naming_system_is_any(system) ? nullptr : Pe_data::rows_of(type);
    const pe_synonym_t* entry = rows ? Pe_data::find_actual(*rows, name, system) : nullptr;
    if (entry && orig && !entry->flag)
        pe_strcpy(orig, entry->actual());
    return entry ? entry->synonym() : name;
}

const char* look_up_name(pe_synonym_func callback, pe_synonym_func builtin, int type,
                         const char* name, const char* system, char* out, char* orig) {
    if (orig)
        *orig = '\0';
    if (name && *name)
        return (callback ? callback : builtin)(type, name, system ? system : "", out, orig);
    if (out)
        *out = '\0';
    return out;
}

} // namespace

const char* pe_synonym_t::synonym() const {
    return Pe_data::texts + synonym_offset;
}

const char* pe_synonym_t::actual() const {
    return Pe_data::texts + actual_offset;
}

const char* pe_synonym_t::naming_system() const {
    return Pe_data::texts + naming_system_offset;
}

const pe_synonym_tbl_t* pe_synonym_tbl(int type) {
    static const auto tables = [] {
        std::array<pe_synonym_tbl_t, Pe_data::type_count> all;
        for (int i = 0; i < Pe_data::type_count; ++i) {
            const auto entries = Pe_data::type_rows[i].synonyms.of(Pe_data::synonyms);
            all[i] = {entries.data(), int(entries.size())};
        }
        return all;
    }();
    const Pe_data::Type_rows* rows = Pe_data::rows_of(type);
    return rows ? &tables[rows - Pe_data::type_rows] : nullptr;
}

bool pe_naming_system_selects(const char* wanted, const char* system) {
    if (wanted[0] == '!' && wanted[1] == '\0')
        return !*system;
    return pe_naming_system_is_any(wanted) || pe_strcmp_ci(wanted, system) == 0;
}

const char* pe_synonym_lookup_by_syn(int type, const char* name, const char* naming_system,
                                     char* out, char* orig) {
    return look_up_name(by_synonym_callback, builtin_by_synonym, type, name, naming_system, out,
                        orig);
}

const char* pe_synonym_lookup_by_act(int type, const char* name, const char* naming_system,
                                     char* out, char* orig) {
    return look_up_name(by_actual_callback, builtin_by_actual, type, name, naming_system, out,
                        orig);
}

void pe_synonym_set_cb(pe_synonym_func by_syn, pe_synonym_func by_act) {
    by_synonym_callback = by_syn;
    by_actual_callback = by_act;
}
