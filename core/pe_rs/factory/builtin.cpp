#include "core/pe_rs/factory/builtin.h"

#include "core/pe_rs/factory/code_ranges.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/registries.h"
#include "core/pe_rs/projections/parameter_list.h"

#include <numbers>

namespace {

// All but authorities, adjusted systems, arrays and display names.
constexpr int builtin_types = 0x778FFFF;

template <class Row>
const Row* row_at(const Row* table, Pe_data::Rows rows, int position) {
    return std::uint32_t(position) < rows.count ? table + rows.first + position : nullptr;
}

void copy_authority(const pe_coderange_t* range, pe_db_record_t& record) {
    if (range) {
        pe_strcpy(record.auth_name, range->authority);
        pe_strcpy(record.auth_version, range->version);
    }
    record.status = PE_STATUS_CODE;
}

void copy_parameters(Pe_data::Rows rows, pe_db_slot_t* slots) {
    for (std::uint32_t i = rows.first; i < rows.first + rows.count; ++i) {
        if (const int slot = pe_parmlist_index_from_code(Pe_data::number_codes[i]); slot >= 0)
            slots[slot] = {Pe_data::number_codes[i], 0, Pe_data::numbers[i]};
    }
}

// The linear unit whose square an area unit is, or 0. The tables state only the other direction.
int side_of_area_unit(int code) {
    for (const auto& side :
         Pe_data::rows_of(PE_TYPE_LINUNIT)->definitions.of(Pe_data::definitions)) {
        if (side.parts[0] == code)
            return side.code;
    }
    return 0;
}

int copy_definition(int type, const Pe_data::Definition* row, pe_db_record_t& record) {
    if (!row)
        return -1;
    pe_strcpy(record.name, Pe_data::texts + row->name);
    copy_authority(pe_factory_coderanges_issuer(type, row->code), record);

    pe_db_data_t& data = record.data;
    const double* numbers = Pe_data::numbers + row->numbers.first;
    const auto label = [row](int i) {
        return Pe_data::texts + Pe_data::labels[row->labels.first + i];
    };
    data.head.code = row->code;
    if (type & (PE_TYPE_UNIT | PE_TYPE_AREAUNIT)) {
        data.unit.factor = numbers[0];
        pe_str_utf8_to_uni(data.unit.display, label(0), std::size(data.unit.display));
        pe_str_utf8_to_uni(data.unit.plural, label(1), std::size(data.unit.plural));
        pe_str_utf8_to_uni(data.unit.abbreviation, label(2), std::size(data.unit.abbreviation));
        data.unit.refcode = type == PE_TYPE_AREAUNIT ? side_of_area_unit(row->code) : row->parts[0];
        return 0;
    }

    std::ranges::copy(row->parts, data.head.parts);
    if (type == PE_TYPE_PRIMEM) {
        data.primem.longitude = numbers[0];
    } else if (type == PE_TYPE_SPHEROID) {
        data.spheroid.axis = numbers[0];
        data.spheroid.flattening = numbers[1];
    } else if (type == PE_TYPE_VERTCS) {
        data.vertcs.slots[PE_SLOT_VERTICAL_SHIFT] = {PE_PAR_VERTICAL_SHIFT, 0, numbers[0]};
        data.vertcs.slots[PE_SLOT_DIRECTION] = {PE_PAR_DIRECTION, 0, numbers[1]};
    } else if (pe_db_slot_t* slots = pe_db_data_slots(type, data)) {
        copy_parameters(row->numbers, slots);
    }
    if (char* dataset = pe_db_data_dataset(type, data))
        pe_strcpy(dataset, label(0));
    return 0;
}

int copy_code_pair(const Pe_data::Code_pair* row, pe_db_record_t& record) {
    if (row)
        record.data.codechange = {row->code, row->value}; // a deprecation has the same form
    return row ? 0 : -1;
}

int copy_synonym(const pe_synonym_t* row, pe_db_record_t& record) {
    if (!row)
        return -1;
    pe_strcpy(record.data.synonym.synonym, row->synonym());
    pe_strcpy(record.data.synonym.actual, row->actual());
    pe_strcpy(record.data.synonym.naming_system, row->naming_system());
    record.data.synonym.flag = row->flag;
    return 0;
}

int copy_metadata(int type, const Pe_data::Metadata* row, pe_db_record_t& record) {
    const Pe_data::Area* area =
        row ? pe_db_builtin_row(Pe_data::areas, Pe_data::area_rows, row->area) : nullptr;
    if (!area)
        return -1;
    pe_strcpy(record.name, Pe_data::texts + area->name);
    record.data.metadata = {
        row->code,
        type,
        area->code,
        0,
        {area->west, area->south, area->east, area->north, 0, std::numbers::pi / 180},
        row->accuracy};
    // Areas have no ranges of their own: the first block of geographic systems is EPSG's, the
    // second the engine's.
    copy_authority(&pe_factory_coderanges_tbl(PE_TYPE_GEOGCS)->rows[area->code > 99999], record);
    return 0;
}

int copy_catalogue_entry(const Pe_data::Catalogue_entry* row, pe_db_record_t& record) {
    const Pe_data::Definition* definition =
        row ? pe_db_builtin_row(Pe_data::definitions, Pe_data::rows_of(row->type)->definitions,
                                row->code)
            : nullptr;
    if (!definition)
        return -1;
    auto& entry = record.data.areainfo;
    entry.code = row->code;
    entry.type = row->type;
    pe_str_asc_to_uni(entry.name, Pe_data::texts + definition->name, PE_NAME_MAX);
    const int length =
        pe_strcpy_u(entry.path, row->type == PE_TYPE_GEOGCS   ? u"Geographic Coordinate Systems/"
                                : row->type == PE_TYPE_PROJCS ? u"Projected Coordinate Systems/"
                                                              : u"Vertical Coordinate Systems/");
    pe_str_asc_to_uni(entry.path + length, Pe_data::texts + row->folder,
                      int(std::size(entry.path)) - length);
    record.status = PE_STATUS_CODE;
    return 0;
}

int refuse_change(pe_database_t* database, pe_err_t* err) {
    pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 502, database->location);
    return -1;
}

int pe_db_builtin_open(pe_database_t* database, pe_err_t* err) {
    pe_err_clear(err);
    if (!database)
        return -1;
    if (!*database->location)
        pe_strcpy(database->location, "builtin");
    if (database->mode & PE_DB_MODE_WRITE)
        return refuse_change(database, err);
    database->mode =
        (database->mode & ~PE_DB_MODE_LOADDATA) | PE_DB_MODE_ANY_LOCATION | PE_DB_MODE_IN_MEMORY;
    database->object_types &= builtin_types;
    return 0;
}

int pe_db_builtin_count(pe_database_t*, int type, int kind) {
    const Pe_data::Type_rows* rows = Pe_data::rows_of(type);
    switch (kind) {
    case PE_DB_REC_CODECHANGE:
        return rows ? rows->code_changes.count : 0;
    case PE_DB_REC_DEPRECATED:
        return rows ? rows->deprecations.count : 0;
    case PE_DB_REC_SYNONYM:
        return rows ? rows->synonyms.count : 0;
    }
    switch (type) {
    case PE_TYPE_AREAINFO:
        return Pe_data::catalogue_rows.count;
    case PE_TYPE_METADATA:
        return pe_db_builtin_metadata_count();
    case PE_TYPE_DESCRIPTION:
    case PE_TYPE_DEFSTRING:
        return pe_db_builtin_defstring_count();
    }
    return rows ? int(rows->definitions.count) + pe_registry_count(type) : -1;
}

int pe_db_builtin_index(pe_database_t*, int type, int kind, int position, pe_db_record_t* record) {
    switch (kind == PE_DB_REC_OBJECT ? type : PE_TYPE_NONE) {
    case PE_TYPE_AREAINFO:
        return copy_catalogue_entry(row_at(Pe_data::catalogue, Pe_data::catalogue_rows, position),
                                    *record);
    case PE_TYPE_DESCRIPTION:
        return pe_db_builtin_desc_index(record, position);
    case PE_TYPE_METADATA:
        return pe_db_builtin_metadata_index(record, position);
    case PE_TYPE_DEFSTRING:
        return pe_db_builtin_defstring_from_index(record, position);
    }
    const Pe_data::Type_rows* rows = Pe_data::rows_of(type);
    switch (rows ? kind : 0) {
    case PE_DB_REC_OBJECT:
        return copy_definition(type, row_at(Pe_data::definitions, rows->definitions, position),
                               *record);
    case PE_DB_REC_CODECHANGE:
        return copy_code_pair(row_at(Pe_data::code_pairs, rows->code_changes, position), *record);
    case PE_DB_REC_DEPRECATED:
        return copy_code_pair(row_at(Pe_data::code_pairs, rows->deprecations, position), *record);
    case PE_DB_REC_SYNONYM:
        return copy_synonym(row_at(Pe_data::synonyms, rows->synonyms, position), *record);
    }
    return -1;
}

int search_about_objects(int type, const void* key, int key_kind, pe_db_record_t* record) {
    if (type == PE_TYPE_DEFSTRING && key_kind == PE_DB_KEY_NAME)
        return pe_db_builtin_defstring_from_name(record, static_cast<const char*>(key));
    const auto* pair = static_cast<const pe_db_type_code_t*>(key);
    switch (key_kind == PE_DB_KEY_TYPE_CODE ? type : PE_TYPE_NONE) {
    case PE_TYPE_DESCRIPTION:
        return pe_db_builtin_desc_lookup(pair->type, pair->code, record);
    case PE_TYPE_METADATA:
        return pe_db_builtin_metadata_lookup(record, pair->type, pair->code);
    case PE_TYPE_DEFSTRING:
        return pe_db_builtin_defstring_from_code(record, pair->type, pair->code);
    }
    return -1;
}

const Pe_data::Code_pair* change_to_code(Pe_data::Rows rows, int code) {
    const auto changes = rows.of(Pe_data::code_pairs);
    const auto found = std::ranges::find(changes, code, &Pe_data::Code_pair::value);
    return found != changes.end() ? &*found : nullptr;
}

int pe_db_builtin_search(pe_database_t*, int type, int kind, const void* key, int key_kind,
                         pe_db_record_t* record) {
    if (!key || !record)
        return -1;
    const Pe_data::Type_rows* rows = Pe_data::rows_of(type);
    if (!rows)
        return kind == PE_DB_REC_OBJECT ? search_about_objects(type, key, key_kind, record) : -1;

    const auto* code = static_cast<const int*>(key);
    const auto* names = static_cast<const pe_db_synonym_key_t*>(key);
    if (kind == PE_DB_REC_OBJECT && key_kind == PE_DB_KEY_CODE)
        return copy_definition(
            type, pe_db_builtin_row(Pe_data::definitions, rows->definitions, *code), *record);
    if (kind == PE_DB_REC_OBJECT && key_kind == PE_DB_KEY_NAME)
        return copy_definition(type, Pe_data::find_definition(*rows, static_cast<const char*>(key)),
                               *record);
    if (kind == PE_DB_REC_CODECHANGE && key_kind == PE_DB_KEY_OLD_CODE)
        return copy_code_pair(pe_db_builtin_row(Pe_data::code_pairs, rows->code_changes, *code),
                              *record);
    if (kind == PE_DB_REC_CODECHANGE && key_kind == PE_DB_KEY_NEW_CODE)
        return copy_code_pair(change_to_code(rows->code_changes, *code), *record);
    if (kind == PE_DB_REC_DEPRECATED && key_kind == PE_DB_KEY_CODE)
        return copy_code_pair(pe_db_builtin_row(Pe_data::code_pairs, rows->deprecations, *code),
                              *record);
    if (kind == PE_DB_REC_SYNONYM && key_kind == PE_DB_KEY_SYNONYM)
        return copy_synonym(Pe_data::find_synonym(*rows, names->name, names->naming_system),
                            *record);
    if (kind == PE_DB_REC_SYNONYM && key_kind == PE_DB_KEY_ACTUAL)
        return copy_synonym(Pe_data::find_actual(*rows, names->name, names->naming_system),
                            *record);
    return -1;
}

int refuse_table_change(pe_database_t* database, int, int, pe_err_t* err) {
    return refuse_change(database, err);
}

template <class Entry>
int refuse_entry_change(pe_database_t* database, int, int, const Entry*, pe_err_t* err) {
    return refuse_change(database, err);
}

constexpr pe_database_vector_t pe_db_builtin_vector_tbl = {
    .open = pe_db_builtin_open,
    .close = [](pe_database_t*) {},
    .mask = [](pe_database_t* database) { return database->object_types; },
    .create = refuse_table_change,
    .remove = refuse_table_change,
    .flush = refuse_table_change,
    .addrec = refuse_entry_change,
    .updrec = refuse_entry_change,
    .delrec = refuse_entry_change,
    .count = pe_db_builtin_count,
    .index = pe_db_builtin_index,
    .search = pe_db_builtin_search,
};

} // namespace

const pe_database_vector_t* pe_db_builtin_vector() {
    return &pe_db_builtin_vector_tbl;
}

void pe_db_builtin_check(int object_types) {
    pe_database_info_t info;
    pe_database_name_parse(&info, "builtin", object_types, 0);
    pe_database_open(&info, nullptr);
}

int pe_db_builtin_metadata_lookup(pe_db_record_t* record, int type, int code) {
    if (type == PE_TYPE_METADATA) {
        const Pe_data::Metadata area_alone{0, code, 999};
        return copy_metadata(type, &area_alone, *record);
    }
    const Pe_data::Type_rows* rows = Pe_data::rows_of(type);
    return rows ? copy_metadata(type, pe_db_builtin_row(Pe_data::metadata, rows->metadata, code),
                                *record)
                : -1;
}

int pe_db_builtin_metadata_index(pe_db_record_t* record, int position) {
    for (const Pe_data::Type_rows& rows : Pe_data::type_rows) {
        if (position < int(rows.metadata.count))
            return copy_metadata(rows.type, row_at(Pe_data::metadata, rows.metadata, position),
                                 *record);
        position -= rows.metadata.count;
    }
    return -1;
}

int pe_db_builtin_metadata_count() {
    int count = 0;
    for (const Pe_data::Type_rows& rows : Pe_data::type_rows)
        count += rows.metadata.count;
    return count;
}
