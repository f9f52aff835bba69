/*
 * Finds a grid file below the data home folder and opens it. The setters fill one shared
 * `data_home`, which each search reads anew; the search cleans the dataset's name, appends it to
 * the optional folders and checks that the file exists. Opening is a search followed by `fopen`.
 */
#include "core/pe_rs/support/datahome.h"

#include "core/common/ascii.h"
#include "core/pe_rs/support/home_folder.h"

#include <filesystem>

namespace {

// Initialised at compile time, so static initialisers elsewhere can already use it.
constinit Pe_home_folder data_home;

// Empty for a dataset that would leave its folder.
std::filesystem::path grid_file_name(const char* dataset, const char* extension) {
    // Room for the eight characters and a terminator, so only the start of the name is compared.
    // "Dataset_conus" becomes "conus".
    char prefix[sizeof "dataset_"];
    const int prefix_length = pe_strncpy(prefix, dataset, sizeof prefix);
    std::string name = dataset + (pe_strcmp_i(prefix, "dataset_") == 0 ? prefix_length : 0);
    // The extension is set in place, so the string first grows by its length and one more for the
    // dot. `c_str()` below drops what stays unused.
    name.append(extension ? std::strlen(extension) + 1 : 0, '\0');
    pe_path_ext_set(name.data(), extension);
    pe_path_fix(name.data(), 1);

    const std::filesystem::path path = name.c_str();
    // Appending an absolute path would replace the folder altogether. ".." counts only as a whole
    // component, so "a..b" passes.
    const bool leaves =
        path.is_absolute() || std::find(path.begin(), path.end(), "..") != path.end();
    return leaves ? std::filesystem::path() : path;
}

// The file as its folder spells it; empty when there is none.
std::filesystem::path find_in_any_case(const std::filesystem::path& path) {
    // With an error code, a folder that can't be read ends the loop instead of throwing.
    std::error_code error;
    for (std::filesystem::directory_iterator entry(path.parent_path(), error), end; entry != end;
         entry.increment(error)) {
        if (Vorl_runtimecore::Common::Ascii::equals_ignoring_case(entry->path().filename().native(),
                                                                  path.filename().native()) &&
            pe_path_file_exists(entry->path().c_str()))
            return entry->path();
    }
    return {};
}

} // namespace

void pe_datahome_setdir(const char* path) {
    data_home.set(path);
}

void pe_datahome_setfunc(const char* (*function)()) {
    // The function is called once, here, and not again at later searches.
    data_home.set(function ? function() : nullptr);
}

const char* pe_datahome_getdir() {
    return data_home.get("PEDATAHOME");
}

int pe_datahome_find(char* path_out, const char* folder1, const char* folder2, const char* dataset,
                     const char* extension, int mode) {
    if (path_out)
        *path_out = '\0';
    std::filesystem::path path = pe_datahome_getdir();
    if (path.empty() || !dataset || (mode != PE_DATAHOME_EXACT && mode != PE_DATAHOME_ANY_CASE))
        return 0;
    const std::filesystem::path name = grid_file_name(dataset, extension);
    if (name.empty())
        return 0;
    for (const char* folder : {folder1, folder2}) {
        if (folder && *folder)
            path /= folder;
    }
    path /= name;

    // The exact spelling wins in both modes; the folder is listed only when that fails.
    if (!pe_path_file_exists(path.c_str()))
        path = mode == PE_DATAHOME_ANY_CASE ? find_in_any_case(path) : std::filesystem::path();
    // The terminator must fit too, hence `>=`.
    if (path.empty() || path.native().size() >= PE_PATH_MAX)
        return 0;
    if (path_out)
        pe_strcpy(path_out, path.c_str());
    return 1;
}

std::FILE* pe_datahome_open(char* path_out, const char* folder1, const char* folder2,
                            const char* dataset, const char* extension, int mode) {
    // `fopen` needs the path even if the caller doesn't want it.
    char own[PE_PATH_MAX];
    char* path = path_out ? path_out : own;
    return pe_datahome_find(path, folder1, folder2, dataset, extension, mode)
               ? std::fopen(path, "rb")
               : nullptr;
}
