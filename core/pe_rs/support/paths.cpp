/*
 * Takes paths apart and joins them, asks about files and folders, walks folders and reads and
 * writes small files. The text functions are templates, so that the `char` and `char16_t` forms
 * share one implementation. Functions that reach the file system work on `char` paths, and their
 * `_u` forms convert to UTF-8 first. Listing, searching and processing a folder all pass through
 * `walk_files`, and saving a text goes through `pe_path_replace_file`.
 */
#include "core/pe_rs/support/paths.h"

#include "core/pe_rs/support/strings.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <dirent.h>
#include <filesystem>
#include <memory>
#include <string>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// `pe_path_type` hands these out as plain numbers, 0 to 3, so their order is part of its result.
enum Path_type { missing_path, regular_file, folder_path, other_path };

template <class Char>
bool is_separator(Char c) {
    return c == '/' || c == '\\';
}

template <class Char>
Char* end_of(Char* text) {
    while (*text)
        ++text;
    return text;
}

// Returns the end of the copy.
template <class Char>
Char* put_text(Char* target, const Char* text) {
    // A null text adds nothing, but the end is still written.
    target = text ? std::copy(text, end_of(text), target) : target;
    *target = 0;
    return target;
}

// A path that ends in a separator has an empty name: "a/b/" gives "". Null gives null.
template <class Char>
const Char* base_name(const Char* path) {
    const Char* name = path;
    for (; path && *path; ++path) {
        if (is_separator(*path))
            name = path + 1;
    }
    return name;
}

template <class Char>
const Char* extension_of(const Char* path) {
    const Char* extension = nullptr;
    // Starting at the name keeps a dot in a folder from counting: "a.b/c" has no extension. The
    // last dot wins, so "a.tar.gz" gives "gz", and "a." gives an empty extension rather than null.
    for (path = base_name(path); path && *path; ++path) {
        if (*path == '.')
            extension = path + 1;
    }
    return extension;
}

template <class Char>
Char* folder_name(Char* target, const Char* path) {
    if (!target)
        return nullptr;
    const Char* name = base_name(path);
    Char* end = target;
    // `move` allows `target` to be `path` itself. The end is set on the last separator:
    // "a/b/c.txt" gives "a/b", and "/x" gives an empty text. A bare name gives ".".
    if (name != path)
        end = std::char_traits<Char>::move(target, path, name - path) + (name - path - 1);
    else if (path && *path)
        *end++ = '.';
    *end = 0;
    return target;
}

template <class Char>
Char* set_extension(Char* path, const Char* extension, int (*compare)(const Char*, const Char*)) {
    if (extension && *extension == '.')
        ++extension;
    // The extension is added behind the one that is there: "a.txt" with "csv" becomes "a.txt.csv".
    // When nothing is added the result is `path`, otherwise the start of the new extension.
    if (!path || !extension || !*extension || compare(extension_of(path), extension) == 0)
        return path;
    Char* end = end_of(path);
    *end++ = '.';
    put_text(end, extension);
    return end;
}

// An empty path gets no separator, since "/name" would mean the root. Returns where the name
// starts; the caller provides the room for both.
template <class Char>
Char* append_name(Char* path, const Char* name) {
    Char* end = end_of(path);
    if (end != path && !is_separator(end[-1]))
        *end++ = '/';
    put_text(end, name);
    return end;
}

template <class Char>
Char fix_separators(Char* path, int type) {
    const Char separator = pe_path_sep_char_type(type);
    if (path)
        std::replace_if(path, end_of(path), is_separator<Char>, separator);
    return separator;
}

// The string is a temporary in the calls below and lives until the whole call ends, so its
// `c_str()` may be passed on directly.
std::string utf8_path(const char16_t* path) {
    std::string bytes(pe_str_uni_to_utf8_len(path), '\0');
    pe_str_uni_to_utf8(bytes.data(), path, -1);
    return bytes;
}

// A folder that the walk is inside of.
struct Walked_folder {
    // Device and inode identify a folder whatever path led to it. Checking the whole chain of
    // parents stops a link to an enclosing folder from sending the walk round for ever.
    bool holds(const struct stat& other) const {
        return (status.st_dev == other.st_dev && status.st_ino == other.st_ino) ||
               (parent && parent->holds(other));
    }

    struct stat status;
    // Points into the caller's stack frame, which outlives the deeper walk; null for the top
    // folder.
    const Walked_folder* parent;
};

// Stops at the first non-zero result of `visit` and returns it through all levels. A folder that
// cannot be opened counts as empty. The pointer closes the folder on the early return too.
template <class Visit>
int walk_folder(const std::string& folder, const Walked_folder& here, const char* pattern,
                bool recursive, const Visit& visit) {
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
    while (const dirent* entry = entries ? readdir(entries.get()) : nullptr) {
        const std::string_view name = entry->d_name;
        const std::string path = folder + (is_separator(folder.back()) ? "" : "/") + entry->d_name;
        Walked_folder found{{}, &here};
        // Paths that are too long in bytes or in 16-bit units are skipped, because the visitors
        // copy them into arrays of these fixed sizes.
        if (name == "." || name == ".." || path.size() >= PE_PATH_UTF8_MAX ||
            pe_str_utf8_to_uni_len(path.c_str()) >= PE_PATH_MAX ||
            stat(path.c_str(), &found.status) != 0)
            continue;
        int result = 0;
        // The pattern is held against the name alone, and only for files; sub-folders are entered
        // whatever they are called.
        if (S_ISREG(found.status.st_mode) && pe_str_glob_match(entry->d_name, pattern))
            result = visit(path.c_str());
        else if (S_ISDIR(found.status.st_mode) && recursive && !here.holds(found.status))
            result = walk_folder(path, found, pattern, recursive, visit);
        if (result != 0)
            return result;
    }
    return 0;
}

template <class Visit>
int walk_files(const char* folder, const char* pattern, bool recursive, const Visit& visit) {
    Walked_folder top{};
    // `stat` also fails for an empty path, which matters because `walk_folder` looks at the last
    // character of the folder.
    if (!folder || stat(folder, &top.status) != 0)
        return 0;
    return walk_folder(folder, top, pattern, recursive, visit);
}

template <class Char, int capacity, int (*convert)(Char*, const char*, int),
          int (*compare)(const Char*, const Char*)>
pe_vector_t* list_files(const char* folder, const char* pattern, bool recursive) {
    pe_vector_t* list = pe_vector_create(capacity * sizeof(Char), 16, 16);
    const auto add = [list](const char* path) {
        // Elements have a fixed size, so the part behind the path is cleared.
        Char element[capacity] = {};
        convert(element, path, capacity);
        return pe_vector_insert(list, element, element, [](const void* a, const void* b) {
            return compare(static_cast<const Char*>(a), static_cast<const Char*>(b));
        });
    };
    // A failed insertion stops the walk and gives up the partial list. A missing folder is no
    // failure and leaves the list empty.
    if (walk_files(folder, pattern, recursive, add) == 0)
        return list;
    pe_vector_destroy(list);
    return nullptr;
}

} // namespace

char pe_path_sep_char() {
    return '/';
}

char pe_path_sep_char_type(int type) {
    return type == 2 ? '\\' : '/';
}

const char* pe_path_basename(const char* path) {
    return base_name(path);
}

const char16_t* pe_path_basename_u(const char16_t* path) {
    return base_name(path);
}

const char* pe_path_ext_get(const char* path) {
    return extension_of(path);
}

const char16_t* pe_path_ext_get_u(const char16_t* path) {
    return extension_of(path);
}

char* pe_path_dirname(char* target, const char* path) {
    return folder_name(target, path);
}

char16_t* pe_path_dirname_u(char16_t* target, const char16_t* path) {
    return folder_name(target, path);
}

char* pe_path_ext_set(char* path, const char* extension) {
    return set_extension(path, extension, pe_strcmp_i);
}

char16_t* pe_path_ext_set_u(char16_t* path, const char16_t* extension) {
    return set_extension(path, extension, pe_strcmp_i_u);
}

char* pe_path_dircat(char* path, const char* name) {
    return append_name(path, name);
}

char* pe_path_filecat(char* path, const char* name) {
    return append_name(path, name);
}

int pe_path_dircat_u(char16_t* path, const char16_t* name) {
    // The result counts the separator too: adding "bc" to "a" returns 3.
    const int before = pe_strlen_u(path);
    append_name(path, name);
    return pe_strlen_u(path) - before;
}

int pe_path_filecat_u(char16_t* path, const char16_t* name) {
    return pe_path_dircat_u(path, name);
}

char pe_path_fix(char* path, int type) {
    return fix_separators(path, type);
}

char16_t pe_path_fix_u(char16_t* path, int type) {
    return fix_separators(path, type);
}

int pe_path_type(const char* path) {
    struct stat status;
    // `stat` follows links, so a link has the type of its target, and one without a target is
    // missing. So is a path that may not be looked up.
    if (!path || stat(path, &status) != 0)
        return missing_path;
    return S_ISDIR(status.st_mode)   ? folder_path
           : S_ISREG(status.st_mode) ? regular_file
                                     : other_path;
}

int pe_path_type_u(const char16_t* path) {
    return pe_path_type(utf8_path(path).c_str());
}

int pe_path_dir_exists(const char* path) {
    return pe_path_type(path) == folder_path;
}

int pe_path_dir_exists_u(const char16_t* path) {
    return pe_path_type_u(path) == folder_path;
}

int pe_path_file_exists(const char* path) {
    return pe_path_type(path) == regular_file;
}

int pe_path_file_exists_u(const char16_t* path) {
    return pe_path_type_u(path) == regular_file;
}

int pe_path_mkdir(const char* path) {
    return path ? mkdir(path, 0777) : -1;
}

int pe_path_mkdir_u(const char16_t* path) {
    return pe_path_mkdir(utf8_path(path).c_str());
}

int pe_path_make_dir(const char* path, int recursive) {
    // A folder that exists already is a success here, while `pe_path_mkdir` would report -1 for
    // it.
    if (pe_path_dir_exists(path))
        return 0;
    if (!recursive || !path)
        return pe_path_mkdir(path);
    std::string folder = path;
    pe_path_fix(folder.data(), 1);
    // Counts the end character and, for a relative path, a "./" in front. The limit of 264 thus
    // allows 263 characters from the root and 261 otherwise.
    const std::size_t size = folder.size() + (folder.starts_with('/') ? 1 : sizeof "./");
    // For "C:/data" this asks for "C:/" first; without it, a folder named "C:" would be created in
    // the current one.
    const bool on_missing_drive =
        folder.find(":/") == 1 && !pe_path_dir_exists(folder.substr(0, 3).c_str());
    if (size > 264 || on_missing_drive)
        return -1;
    std::error_code error;
    // The folder of a file right under the root is an empty text, and there is nothing to create
    // for it. Success is judged by `error`, since the call returns false for a folder that exists.
    if (!folder.empty())
        std::filesystem::create_directories(folder, error);
    return error ? -1 : 0;
}

int pe_path_make_dir_u(const char16_t* path, int recursive) {
    return pe_path_make_dir(utf8_path(path).c_str(), recursive);
}

int pe_path_file_delete(const char* path) {
    return path ? std::remove(path) : -1;
}

int pe_path_file_delete_u(const char16_t* path) {
    return pe_path_file_delete(utf8_path(path).c_str());
}

std::FILE* pe_path_fopen(const char* path, const char* mode) {
    return path ? std::fopen(path, mode) : nullptr;
}

std::FILE* pe_path_fopen_u(const char16_t* path, const char* mode) {
    return pe_path_fopen(utf8_path(path).c_str(), mode);
}

// Writes the content to a new file beside the target and renames it over the target, so that
// readers find either the old content or the new. Returns 0, or -1 with the target unchanged.
int pe_path_replace_file(const char* path, std::string_view content) {
    if (!path || !*path)
        return -1;
    // A link stays a link, and the file keeps its permissions, read-only ones included.
    struct stat old;
    const bool exists = stat(path, &old) == 0;
    // `rename` asks only for rights on the folder and would replace a read-only file, so the file
    // itself is checked here.
    if (exists && (!S_ISREG(old.st_mode) || access(path, W_OK) != 0))
        return -1;
    std::error_code error;
    // Renaming onto a link would replace the link, so its final target is looked up first.
    const std::string target = exists ? std::filesystem::canonical(path, error).string() : path;
    if (error)
        return -1;

    std::string aside;
    std::FILE* file = nullptr;
    for (int attempt = 0; !file; ++attempt) {
        aside = target + ".new" + std::to_string(attempt);
        // "x" refuses a name that is taken; the loop then goes on from "a.txt.new0" to
        // "a.txt.new1". Any other failure ends it. The same folder means the same file system,
        // which `rename` needs.
        file = std::fopen(aside.c_str(), "wx");
        if (!file && errno != EEXIST)
            return -1;
    }
    // Empty content skips `fwrite`, which would return 0 and look like a failure. `fsync` comes
    // before the rename, so that a power loss does not leave the name on incomplete data.
    bool written = (!exists || fchmod(fileno(file), old.st_mode & 0777) == 0) &&
                   (content.empty() || std::fwrite(content.data(), content.size(), 1, file) == 1) &&
                   std::fflush(file) == 0 && fsync(fileno(file)) == 0;
    // `fclose` stands first so that it runs even after a failed write; it can report an error of
    // its own.
    written = std::fclose(file) == 0 && written;
    if (written && std::rename(aside.c_str(), target.c_str()) == 0)
        return 0;
    std::remove(aside.c_str());
    return -1;
}

int pe_path_save_str(const char* path, const char* text, int make_dirs) {
    if (!path || !*path || !text)
        return -1;
    // The copy serves as a buffer that is long enough for the folder name, even for the "." of a
    // one-letter path.
    std::string folder = path;
    if (make_dirs && pe_path_make_dir(pe_path_dirname(folder.data(), path), 1) != 0)
        return -1;
    return pe_path_replace_file(path, std::string(text) + '\n');
}

int pe_path_save_str_u(const char16_t* path, const char* text, int make_dirs) {
    return pe_path_save_str(utf8_path(path).c_str(), text, make_dirs);
}

int pe_path_load_str(const char* path, char* buffer, int size) {
    if (!path || !*path || !buffer || size < 1)
        return -1;
    *buffer = '\0';
    std::FILE* file = std::fopen(path, "r");
    if (!file)
        return -1;
    // One byte is kept for the end. A longer file is cut without an error.
    char* end = buffer + std::fread(buffer, 1, size - 1, file);
    const bool failed = std::ferror(file);
    std::fclose(file);
    // This `remove` is the algorithm over characters, not the one that deletes files. Line ends
    // vanish without a blank, so "a\nb" becomes "ab", while tabs become blanks.
    end = std::remove(buffer, end, '\n');
    std::replace(buffer, end, '\t', ' ');
    *end = '\0';
    pe_str_trim_buf(buffer);
    return failed ? -1 : 0;
}

int pe_path_load_str_u(const char16_t* path, char* buffer, int size) {
    return pe_path_load_str(utf8_path(path).c_str(), buffer, size);
}

int pe_dir_process(const char* folder, const char* pattern, void* context, int recursive,
                   pe_dir_func visit) {
    if (!visit)
        return 0;
    // Returns the first non-zero result of `visit`, which ends the walk, or 0. The path handed
    // over lives only for that call.
    return walk_files(folder, pattern, recursive, [=](const char* path) {
        char16_t wide[PE_PATH_MAX];
        pe_str_utf8_to_uni(wide, path, PE_PATH_MAX);
        return visit(context, wide);
    });
}

int pe_dir_process_u(const char16_t* folder, const char* pattern, void* context, int recursive,
                     pe_dir_func visit) {
    return pe_dir_process(utf8_path(folder).c_str(), pattern, context, recursive, visit);
}

int pe_dir_find_file(const char* folder, const char* pattern, char* name) {
    return walk_files(folder, pattern, false, [name](const char* path) {
        // Only the name is returned, without its folder. The 1 stops the walk at the first match,
        // in whatever order the system lists the files, and becomes the result; 0 means none.
        pe_strncpy(name, pe_path_basename(path), PE_PATH_MAX);
        return 1;
    });
}

// The caller owns the list. Its elements are whole paths, each in a fixed field of
// PE_PATH_UTF8_MAX characters.
pe_vector_t* pe_dir_list(const char* folder, const char* pattern, int recursive) {
    return list_files<char, PE_PATH_UTF8_MAX, pe_strncpy, pe_strcmp_ci>(folder, pattern, recursive);
}

pe_vector_t* pe_dir_list_u(const char16_t* folder, const char* pattern, int recursive) {
    return list_files<char16_t, PE_PATH_MAX, pe_str_utf8_to_uni, pe_strcmp_ci_u>(
        utf8_path(folder).c_str(), pattern, recursive);
}
