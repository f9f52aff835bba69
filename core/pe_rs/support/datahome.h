#pragma once

#include <cstdio>

// The folder under which the grid files of transformations lie: the one set here, else PEDATAHOME.
// Set it before other threads look for grids.

// A null or empty path, or one of more than 255 bytes, leaves the engine without a data home.
void pe_datahome_setdir(const char* path);
void pe_datahome_setfunc(const char* (*function)());
const char* pe_datahome_getdir(); // empty for none

inline constexpr int PE_DATAHOME_EXACT = 0;
inline constexpr int PE_DATAHOME_ANY_CASE = 1; // of the file's own name

// 1 when <data home>/<folder1>/<folder2>/<dataset>.<extension> is a file; its path then goes into
// `path_out`, which is null or holds PE_PATH_MAX bytes. Either folder may be null. `dataset` loses
// a leading "Dataset_" and may name sub-folders; since it comes from coordinate-system texts, one
// that is absolute or holds ".." is refused, as is a path that does not fit.
int pe_datahome_find(char* path_out, const char* folder1, const char* folder2, const char* dataset,
                     const char* extension, int mode);
// The same file opened for reading, or null.
std::FILE* pe_datahome_open(char* path_out, const char* folder1, const char* folder2,
                            const char* dataset, const char* extension, int mode);
