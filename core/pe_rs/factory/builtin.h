#pragma once

#include "core/pe_rs/data/tables.h"
#include "core/pe_rs/factory/record.h"

#include <algorithm>

// The parts of the built-in database. Look-ups fill an emptied record and return 0, or return -1.

// The row with a code among rows that are sorted by code, or null.
template <class Row>
const Row* pe_db_builtin_row(const Row* table, Pe_data::Rows rows, int code) {
    const auto span = rows.of(table);
    const auto found = std::ranges::lower_bound(span, code, {}, &Row::code);
    return found != span.end() && found->code == code ? &*found : nullptr;
}

// Under the type PE_TYPE_METADATA, `code` is that of an area.
int pe_db_builtin_metadata_lookup(pe_db_record_t* record, int type, int code);
int pe_db_builtin_metadata_index(pe_db_record_t* record, int position);
int pe_db_builtin_metadata_count();

// A description is the object's EPSG name, or else its own with blanks for the underscores.
int pe_db_builtin_desc_lookup(int type, int code, pe_db_record_t* record);
int pe_db_builtin_desc_index(pe_db_record_t* record, int position);

// A macro is the type's prefix and the object's name in capitals, without "GCS_" or "D_".
int pe_db_builtin_defstring_from_code(pe_db_record_t* record, int type, int code);
int pe_db_builtin_defstring_from_name(pe_db_record_t* record, const char* text);
int pe_db_builtin_defstring_from_index(pe_db_record_t* record, int position);
// Also the number of descriptions.
int pe_db_builtin_defstring_count();
