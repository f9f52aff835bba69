#include "core/pe_rs/data/tables.h"

namespace Pe_data {
namespace {

// Shows `accept` the rows with that name, in the order of their table, until it takes one.
template <class Row, class Accept>
const Row* probe(const Index& index, const Row* table, int type, Rows rows, Text Row::*field,
                 const char* name, Accept accept) {
    if (rows.count == 0)
        return nullptr;
    for (std::uint32_t slot = home_slot(type, name); index[slot]; slot = (slot + 1) % index_size) {
        const std::uint32_t position = index[slot] - 1;
        const Row& row = table[position];
        if (position - rows.first < rows.count && pe_strcmp_ci(name, texts + row.*field) == 0 &&
            accept(row))
            return &row;
    }
    return nullptr;
}

constexpr auto any_row = [](const auto&) { return true; };

// Of a synonym's entries, which begin at `first`, the one that a bisection of the table meets
// first: where naming systems disagree, that is the one that counts.
const pe_synonym_t* met_first(std::span<const pe_synonym_t> table, const pe_synonym_t* first) {
    const std::size_t begin = first - table.data();
    std::size_t end = begin + 1;
    while (end < table.size() && pe_strcmp_ci(table[end].synonym(), first->synonym()) == 0)
        ++end;
    for (std::size_t low = 0, high = table.size();;) {
        const std::size_t middle = (low + high) / 2;
        if (middle >= end)
            high = middle;
        else if (middle < begin)
            low = middle + 1;
        else
            return &table[middle];
    }
}

} // namespace

const Type_rows* rows_of(int type) {
    for (const Type_rows& rows : type_rows) {
        if (rows.type == type)
            return &rows;
    }
    return nullptr;
}

const Definition* find_definition(const Type_rows& rows, const char* name) {
    return probe(definitions_by_name, definitions, rows.type, rows.definitions, &Definition::name,
                 name, any_row);
}

const pe_synonym_t* find_synonym(const Type_rows& rows, const char* synonym, const char* system) {
    const pe_synonym_t* found =
        probe(synonyms_by_synonym, synonyms, rows.type, rows.synonyms,
              &pe_synonym_t::synonym_offset, synonym, [=](const pe_synonym_t& row) {
                  return pe_naming_system_selects(system, row.naming_system());
              });
    return found && pe_naming_system_is_any(system) ? met_first(rows.synonyms.of(synonyms), found)
                                                    : found;
}

const pe_synonym_t* find_actual(const Type_rows& rows, const char* name, const char* system) {
    return probe(synonyms_by_actual, synonyms, rows.type, rows.synonyms,
                 &pe_synonym_t::actual_offset, name, [=](const pe_synonym_t& row) {
                     return pe_naming_system_selects(system, row.naming_system());
                 });
}

} // namespace Pe_data
