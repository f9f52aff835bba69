#pragma once

#include <cstdint>

// Names that other naming systems ("EPSG", "Oracle", ...) give to the engine's objects.

// A row of the built-in tables. It holds offsets, not pointers, so that loading relocates nothing.
struct pe_synonym_t {
    const char* synonym() const;
    const char* actual() const;        // the engine's own name
    const char* naming_system() const; // empty for none

    std::uint32_t synonym_offset;
    std::uint32_t actual_offset;
    std::uint32_t naming_system_offset;
    std::int32_t flag; // 1 for a former name of the engine's own
};

// Sorted loosely by synonym, then by naming system.
struct pe_synonym_tbl_t {
    const pe_synonym_t* entries;
    int count;
};

// The built-in table of a type; null for a type that cannot have synonyms.
const pe_synonym_tbl_t* pe_synonym_tbl(int type);

// Whether asking for the naming system `wanted` selects an entry of `system`.
bool pe_naming_system_selects(const char* wanted, const char* system);
constexpr bool pe_naming_system_is_any(const char* wanted) {
    return wanted[0] == '*' && wanted[1] == '\0';
}

// From a foreign name to the engine's own, and back. Both return `name` itself when they know no
// other; else the result lies in `out` or in a table. A naming system that is null, empty or "!"
// selects the entries without one; by synonym, "*" selects any. `orig`, which may be null, receives
// the matched name as the table spells it, unless that is a former name. Both buffers hold
// PE_NAME_MAX bytes.
const char* pe_synonym_lookup_by_syn(int type, const char* name, const char* naming_system,
                                     char* out, char* orig);
const char* pe_synonym_lookup_by_act(int type, const char* name, const char* naming_system,
                                     char* out, char* orig);

// Replaces the built-in look-ups; null restores them. The factory does this, so that its databases
// answer.
using pe_synonym_func = const char* (*)(int type, const char* name, const char* naming_system,
                                        char* out, char* orig);
void pe_synonym_set_cb(pe_synonym_func by_syn, pe_synonym_func by_act);
