#pragma once

#include "core/pe_rs/support/vector.h"

#include <cstdio>
#include <string_view>

// Paths, files and folders. Both '/' and '\' separate; '/' is written. Functions ending `_u` take
// the path in UTF-16. Those that append expect room in the buffer. Results of 0 and -1 stand for
// success and failure.

inline constexpr int PE_PATH_MAX = 256;      // in UTF-16 units, terminator included
inline constexpr int PE_PATH_UTF8_MAX = 768; // the same path in bytes

char pe_path_sep_char();
char pe_path_sep_char_type(int type); // 1 '/', 2 '\', else the platform's

// Point into `path`: behind the last separator; behind the last '.' of that, or null.
const char* pe_path_basename(const char* path);
const char16_t* pe_path_basename_u(const char16_t* path);
const char* pe_path_ext_get(const char* path);
const char16_t* pe_path_ext_get_u(const char16_t* path);

// Copies `path` up to its last separator; "." when it has none.
char* pe_path_dirname(char* target, const char* path);
char16_t* pe_path_dirname_u(char16_t* target, const char16_t* path);

// Appends the extension and points to it, or returns `path` when that ends with it already.
char* pe_path_ext_set(char* path, const char* extension);
char16_t* pe_path_ext_set_u(char16_t* path, const char16_t* extension);

// Append a separator where one is needed, and `name`. Return where the name starts, or the number
// of units appended.
char* pe_path_dircat(char* path, const char* name);
char* pe_path_filecat(char* path, const char* name);
int pe_path_dircat_u(char16_t* path, const char16_t* name);
int pe_path_filecat_u(char16_t* path, const char16_t* name);

// Makes every separator that of `pe_path_sep_char_type`, and returns it.
char pe_path_fix(char* path, int type);
char16_t pe_path_fix_u(char16_t* path, int type);

// 0 missing, 1 regular file, 2 folder, 3 anything else. Links are followed.
int pe_path_type(const char* path);
int pe_path_type_u(const char16_t* path);
int pe_path_dir_exists(const char* path);
int pe_path_dir_exists_u(const char16_t* path);
int pe_path_file_exists(const char* path);
int pe_path_file_exists_u(const char16_t* path);

int pe_path_mkdir(const char* path);
int pe_path_mkdir_u(const char16_t* path);
// Succeeds for a folder that exists.
int pe_path_make_dir(const char* path, int recursive);
int pe_path_make_dir_u(const char16_t* path, int recursive);
int pe_path_file_delete(const char* path);
int pe_path_file_delete_u(const char16_t* path);
std::FILE* pe_path_fopen(const char* path, const char* mode);
std::FILE* pe_path_fopen_u(const char16_t* path, const char* mode);

// Writes beside the file and renames, so that a failure leaves the old content.
int pe_path_replace_file(const char* path, std::string_view content);
// Replaces the file by `text` and a line end.
int pe_path_save_str(const char* path, const char* text, int make_dirs);
int pe_path_save_str_u(const char16_t* path, const char* text, int make_dirs);
// Reads at most `size` - 1 bytes as one trimmed line: line feeds go, tabs become blanks.
int pe_path_load_str(const char* path, char* buffer, int size);
int pe_path_load_str_u(const char16_t* path, char* buffer, int size);

// Calls `visit` with each regular file whose name matches `pattern` (see `pe_str_glob_match`) and
// returns its first result other than 0. Skips what cannot be examined, paths beyond PE_PATH_MAX,
// and links that lead back into the walk.
using pe_dir_func = int (*)(void* context, const char16_t* path);
int pe_dir_process(const char* folder, const char* pattern, void* context, int recursive,
                   pe_dir_func visit);
int pe_dir_process_u(const char16_t* folder, const char* pattern, void* context, int recursive,
                     pe_dir_func visit);

// 1 when the folder holds a matching file; its name goes into `name` (256 bytes).
int pe_dir_find_file(const char* folder, const char* pattern, char* name);

// The matching files' paths, loosely sorted, in elements of PE_PATH_UTF8_MAX bytes or PE_PATH_MAX
// units. The caller destroys the vector.
pe_vector_t* pe_dir_list(const char* folder, const char* pattern, int recursive);
pe_vector_t* pe_dir_list_u(const char16_t* folder, const char* pattern, int recursive);
