#pragma once

#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/support/synonyms.h"

#include <cstdint>
#include <span>

// The built-in definitions, as compiler/ makes them of definitions/*.tsv at build time. No row
// holds a pointer: the tables lie in read-only pages that are neither relocated nor touched at
// load.
namespace Pe_data {

// A terminated text, by its place in `texts`. The empty one is at 0.
using Text = std::uint32_t;

// Some consecutive rows of a table.
struct Rows {
    template <class Row>
    std::span<const Row> of(const Row* table) const {
        return {table + first, count};
    }

    std::uint32_t first;
    std::uint32_t count;
};

struct Definition {
    std::int32_t code;
    Text name;
    // The codes of its components, in the order of a database record; a unit's reference code.
    std::int32_t parts[4];
    Rows numbers; // parameters, or in the order of a database record what else it has of numbers
    Rows labels;  // a transformation's dataset; a unit's display name, plural and abbreviation
};

// A code change (old and new code) or a deprecation (code and status).
struct Code_pair {
    std::int32_t code;
    std::int32_t value;
};

struct Metadata {
    std::int32_t code;
    std::int32_t area;
    double accuracy;
};

struct Area {
    std::int32_t code;
    Text name;
    double south, north, west, east;
};

struct Catalogue_entry {
    std::int32_t type;
    std::int32_t code;
    Text folder;
};

// The rows of one type: synonyms in their loose order, all others by code.
struct Type_rows {
    std::int32_t type;
    Rows definitions, code_changes, deprecations, synonyms, metadata;
};

// Null for a type that has no tables, and for a mask of several.
const Type_rows* rows_of(int type);

extern const char texts[];
extern const Text labels[];
extern const std::int32_t number_codes[]; // the parameter that a number is the value of, or 0
extern const double numbers[];
extern const Definition definitions[];
extern const Code_pair code_pairs[];
extern const pe_synonym_t synonyms[];
extern const Metadata metadata[];
extern const Area areas[];
extern const Rows area_rows;
extern const Catalogue_entry catalogue[];
extern const Rows catalogue_rows;

inline constexpr int type_count = 19;
extern const Type_rows type_rows[type_count];

// The first definition with a name under the loose comparison, or null.
const Definition* find_definition(const Type_rows& rows, const char* name);
// Null when there is none. The naming system "!" stands for none and "*" for any.
const pe_synonym_t* find_synonym(const Type_rows& rows, const char* synonym, const char* system);
const pe_synonym_t* find_actual(const Type_rows& rows, const char* name, const char* system);

// The hash indexes behind these. A slot holds a row's position plus 1, or 0; rows that fall on a
// taken slot lie in the next free one, in the order of their table.
inline constexpr std::uint32_t index_size = 1 << 16;
using Index = std::uint16_t[index_size];
extern const Index definitions_by_name, synonyms_by_synonym, synonyms_by_actual;

constexpr std::uint32_t home_slot(int type, const char* name) {
    std::uint32_t hash = type;
    for (; *name; ++name) {
        if (!pe_char_is_filler(*name))
            hash = hash * 65599 + (static_cast<unsigned char>(*name) | 0x20);
    }
    return hash * 2654435761u >> 16;
}

} // namespace Pe_data
