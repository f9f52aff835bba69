#pragma once

// The inside of a database that lives in memory and is kept in the text files of objedit.h.

#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/table.h"
#include "core/pe_rs/support/strings.h"

#include <optional>

struct Pe_flat_file {
    int type;
    int kind;
    Pe_string path;
    Pe_db_table table{type, kind};
    Pe_vector<Pe_string> refused_lines{}; // written back as they were
    bool exists = false;
    bool changed = false;
};

// The `kind_data` of such a database: a file for each table that it can have.
using Pe_flat_files = Pe_vector<Pe_flat_file>;

// Fills the files and narrows the database's types to those that it found. Throws std::bad_alloc.
void pe_db_objedit_load(pe_database_t* database, pe_err_t* err);
// Writes what has changed of one table; 0 stands for every type or kind. -1 when a file could not
// be written, which then stays as it was, with its changes still pending.
int pe_db_objedit_save(pe_database_t* database, int type, int kind);

// The `kind_vector` of such a database.
struct pe_db_ff_vector_t {
    decltype(&pe_db_objedit_load) load;
    decltype(&pe_db_objedit_save) save;
    int (*options)(const char* user_options);
};

// Reads the values of a line into an emptied record, or reports under `location` why not.
bool pe_db_objedit_read_entry(int type, int kind, const pe_token_t& tokens, const char* location,
                              pe_db_record_t& record, pe_err_t* err);
// Nothing when a text of the record would break the line. Throws std::bad_alloc.
std::optional<Pe_string> pe_db_objedit_write_entry(int type, int kind, const pe_db_record_t& record,
                                                   int options);

// A code as its macro, if wanted and there is one, or else as a number, in PE_NAME_MAX bytes.
char* pe_db_ff_macro_to_mname(int type, int code, char* buffer, int use_macros);
// The code of a macro or number; 0 for an unknown one, -1 for one that is of none of the `types`.
int pe_db_ff_mname_to_macro(int types, int quiet, const char* text, pe_err_t* err);
