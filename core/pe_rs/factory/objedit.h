#pragma once

// The user's own definitions, as text files in a folder: the database "objedit".
//
// Each type has up to four files, named after the type or its abbreviation, with or without ".txt":
// "pcs" or "projcs_dat.txt" for the definitions, and "_chg", "_dep" and "_syn" for code changes,
// deprecations and synonyms. A database with a language reads "pcs_fr", "pcs_syn_fr" and so on.
//
//   # code, name, geographic system, projection, then the unit and the parameters
//   PROJCS, 202001, "Site_Grid", 4326, PE_PRJ_TRANSVERSE_MERCATOR, 9001, PE_PAR_SCALE_FACTOR, 1.0
//
// The keyword may be left out, a code is a number or a macro, and a backslash continues a line. An
// entry that is refused is reported and left out, but stays in its file.
//
// The home folder is opened read-only when the databases are set up. One that is opened with
// PE_DB_MODE_WRITE writes its changed files on flush and close, in the way of its user options.

// The home folder is the one set here, else PEOBJEDITHOME; empty for none.
void pe_objedithome_setdir(const char* folder);
void pe_objedithome_setfunc(const char* (*function)());
const char* pe_objedithome_getdir();

inline constexpr int PE_OBJEDIT_MACROS = 0x1;     // "macro": codes as macros
inline constexpr int PE_OBJEDIT_MULTILINE = 0x2;  // "ml": a value a line
inline constexpr int PE_OBJEDIT_NO_KEYWORD = 0x4; // "noname"

// The bits of a list such as "macro|ml".
int pe_db_objedit_opts(const char* user_options);

// 1 when the folder has a file for a table. `path_out`, of PE_PATH_UTF8_MAX bytes, receives its
// path or else the one to create.
int pe_db_objedit_pathname(char* path_out, const char* folder, const char* language, int type,
                           int kind);
