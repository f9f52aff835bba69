/*
 * Serves a database whose definition tables sit in memory, through the function table
 * `pe_db_ff_vector_tbl`; `pe_db_ff_vector` supplies the loading and saving. Opening checks the
 * folder, allocates the list of files in `kind_data` and loads it, and the other operations rely
 * on that list being there. Look-ups and edits find their table with `flat_file_of`. Edits touch
 * only memory and set `changed`; a flush or the closing writes them out. The last two functions
 * translate between codes and macros through the factory.
 */
#include "core/pe_rs/factory/flat_file.h"

#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/factory/objedit.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/support/paths.h"

#include <cstring>

namespace {

constexpr pe_db_ff_vector_t pe_db_ff_vector = {pe_db_objedit_load, pe_db_objedit_save,
                                               pe_db_objedit_opts};

// Walks the list that `pe_db_ff_open` allocated, so the database must be open. Null means that
// this kind of database has no file for the table, which look-ups treat as empty and
// `store_flat_entry` as an error.
Pe_flat_file* flat_file_of(pe_database_t* database, int type, int kind) {
    for (Pe_flat_file& file : *static_cast<Pe_flat_files*>(database->kind_data)) {
        if (file.type == type && file.kind == kind)
            return &file;
    }
    return nullptr;
}

// Returns -1 whatever the message, so that callers can report and fail in one statement.
int fail_change(pe_database_t* database, int message, pe_err_t* err) {
    pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_FACTORY, message, database->location);
    return -1;
}

// Every edit starts here. It empties the error record first, so a successful edit leaves nothing
// in it. The comparison with 0 is never true: it only turns the reported failure into false.
bool may_change(pe_database_t* database, pe_err_t* err) {
    pe_err_clear(err);
    return (database->mode & PE_DB_MODE_WRITE) || fail_change(database, 502, err) == 0;
}

void free_flat_files(pe_database_t* database) {
    pe_delete(static_cast<Pe_flat_files*>(std::exchange(database->kind_data, nullptr)));
}

// The message that says why the location cannot be used, or 0.
int prepare_folder(const pe_database_t& database) {
    if (!*database.location)
        return 125;
    if (std::strlen(database.location) >= 240)
        return 126;
    // Only a writable database may create its folder; a read-only one must find it there.
    if (database.mode & PE_DB_MODE_WRITE)
        return pe_path_make_dir(database.location, 0) == 0 ? 0 : 127;
    return pe_path_dir_exists(database.location) ? 0 : 127;
}

int pe_db_ff_open(pe_database_t* database, pe_err_t* err) try {
    pe_err_clear(err);
    if (database->kind_data)
        return 0;
    if (const int message = prepare_folder(*database)) {
        pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_OBJEDIT, message, database->location);
        return -1;
    }
    database->kind_vector = &pe_db_ff_vector;
    database->kind_flags = pe_db_ff_vector.options(database->user_options);
    // The tables are loaded in full right here, whatever kind of loading the mode asked for.
    database->mode &= ~(PE_DB_MODE_LOADDATA | PE_DB_MODE_LOADLAZY);
    if (!(database->kind_data = pe_new<Pe_flat_files>()))
        throw std::bad_alloc();
    // What the loading reports in `err` does not make the opening fail; only running out of memory
    // does.
    pe_db_ff_vector.load(database, err);
    return 0;
} catch (const std::bad_alloc&) { // half a table must never be saved over the whole
    free_flat_files(database);
    pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_OBJEDIT, PE_ERR_NO_MEMORY, database->location);
    return -1;
}

void pe_db_ff_close(pe_database_t* database) {
    // Types and kinds of 0 save every table, and this has to come before the tables are freed.
    if (pe_db_ff_vector.save(database, 0, 0) != 0)
        fail_change(database, 501, nullptr);
    free_flat_files(database);
}

int pe_db_ff_create(pe_database_t* database, int type, int kind, pe_err_t* err) {
    if (!may_change(database, err))
        return -1;
    // Marking a new table as changed gets it saved even if no entry follows. A table that exists
    // already is left alone, and one without a file is passed over without an error.
    if (Pe_flat_file* file = flat_file_of(database, type, kind); file && !file->exists)
        file->exists = file->changed = true;
    return 0;
}

int pe_db_ff_delete(pe_database_t* database, int type, int kind, pe_err_t* err) {
    if (!may_change(database, err))
        return -1;
    if (Pe_flat_file* file = flat_file_of(database, type, kind); file && file->exists) {
        file->table.entries().clear();
        // Refused lines would otherwise be written back into the emptied table.
        file->refused_lines.clear();
        file->changed = true;
    }
    return 0;
}

int pe_db_ff_flush(pe_database_t* database, int type, int kind, pe_err_t* err) {
    if (!may_change(database, err))
        return -1;
    return pe_db_ff_vector.save(database, type, kind) == 0 ? 0 : fail_change(database, 501, err);
}

// Adding and updating differ only in the table method given as `store`. All checks come before the
// table is touched, so a rejected record changes nothing.
template <void (Pe_db_table::*store)(Pe_db_entry)>
int store_flat_entry(pe_database_t* database, int type, int kind, const pe_db_record_t* record,
                     pe_err_t* err) try {
    if (!may_change(database, err))
        return -1;
    Pe_flat_file* file = flat_file_of(database, type, kind);
    if (!file)
        return fail_change(database, pe_db_kind_position(kind) < 0 ? 501 : 514, err);
    if (kind == PE_DB_REC_OBJECT && *record->text) // the files hold fields only
        return fail_change(database, 516, err);
    // The text produced is thrown away: this is a trial run that rejects a record which could not
    // be saved later, while the caller can still be told.
    if (!pe_db_objedit_write_entry(type, kind, *record, 0))
        return fail_change(database, 503, err);

    // Only the name and the data are kept. Authority and status are dropped here, and
    // `mark_as_the_users` sets them for objects on the way out.
    pe_db_record_t stored;
    pe_db_record_clear(&stored);
    pe_strncpy(stored.name, record->name, sizeof stored.name);
    stored.data = record->data;
    (file->table.*store)(file->table.entry_of(stored));
    file->exists = file->changed = true;
    // Lets `mask` report the type, which may have had no entries before.
    database->object_types |= type;
    return 0;
} catch (const std::bad_alloc&) {
    return fail_change(database, 501, err);
}

int pe_db_ff_delrec(pe_database_t* database, int type, int kind, const void* key, pe_err_t* err) {
    if (!may_change(database, err))
        return -1;
    Pe_flat_file* file = flat_file_of(database, type, kind);
    if (!file || !file->table.erase(key))
        return fail_change(database, 501, err);
    file->changed = true;
    return 0;
}

int pe_db_ff_count(pe_database_t* database, int type, int kind) {
    const Pe_flat_file* file = flat_file_of(database, type, kind);
    return file ? file->table.size() : 0;
}

// Passes the result of a look-up through, and stamps a found object as user-defined. The record is
// filled before this runs, since the look-up is an argument of the call; other kinds and failed
// look-ups stay unmarked.
int mark_as_the_users(int result, int kind, pe_db_record_t& record) {
    if (result == 0 && kind == PE_DB_REC_OBJECT) {
        pe_strcpy(record.auth_name, "CUSTOM");
        record.status = PE_STATUS_USER;
    }
    return result;
}

int pe_db_ff_index(pe_database_t* database, int type, int kind, int position,
                   pe_db_record_t* record) {
    const Pe_flat_file* file = flat_file_of(database, type, kind);
    return file ? mark_as_the_users(file->table.index(position, *record), kind, *record) : -1;
}

int pe_db_ff_search(pe_database_t* database, int type, int kind, const void* key, int key_kind,
                    pe_db_record_t* record) {
    const Pe_flat_file* file = flat_file_of(database, type, kind);
    return file ? mark_as_the_users(file->table.search(key, key_kind, *record), kind, *record) : -1;
}

constexpr pe_database_vector_t pe_db_ff_vector_tbl = {
    .open = pe_db_ff_open,
    .close = pe_db_ff_close,
    .mask = [](pe_database_t* database) { return database->object_types; },
    .create = pe_db_ff_create,
    .remove = pe_db_ff_delete,
    .flush = pe_db_ff_flush,
    .addrec = store_flat_entry<&Pe_db_table::add>,
    .updrec = store_flat_entry<&Pe_db_table::update>,
    .delrec = pe_db_ff_delrec,
    .count = pe_db_ff_count,
    .index = pe_db_ff_index,
    .search = pe_db_ff_search,
};

} // namespace

const pe_database_vector_t* pe_db_objedit_vector() {
    return &pe_db_ff_vector_tbl;
}

char* pe_db_ff_macro_to_mname(int type, int code, char* buffer, int use_macros) {
    // With macros wanted, the result of the look-up can be ignored, because
    // `pe_factory_int_to_defstring` writes the number when there is no macro.
    if (!use_macros)
        return pe_itoa(code, buffer);
    pe_factory_int_to_defstring(type, code, buffer);
    return buffer;
}

// For a number, `type` receives all types whose ranges hold it, so one type in common with `types`
// is enough. A number outside all ranges gives type 0 and therefore -1. `quiet` silences only the
// report of an unknown text, not that of a wrong type.
int pe_db_ff_mname_to_macro(int types, int quiet, const char* text, pe_err_t* err) {
    constexpr const char* function = "pe_db_ff_mname_to_macro";
    int type;
    const int code = pe_factory_defstring_to_int(&type, text);
    if (code == 0 && !quiet)
        pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_OBJEDIT, 131, function, 's', text);
    if (code == 0 || (type & types))
        return code;
    pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_OBJEDIT, 101, function, 'd', code);
    return -1;
}
