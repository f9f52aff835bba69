/*
 * Holds the user's definitions as one table for each type and kind of text file, and moves them
 * between those files and the database. Loading walks the types and kinds, finds a path for each
 * pair, and passes an opened file to a loader, which fills the table and sets aside the lines that
 * it refused. Saving goes over the same list in the database's kind_data and rewrites the files
 * marked as changed, so a table must have been loaded before it can be saved. The home folder is
 * state shared by the whole program.
 */
#include "core/pe_rs/factory/objedit.h"

#include "core/pe_rs/factory/flat_file.h"
#include "core/pe_rs/support/home_folder.h"
#include "core/pe_rs/support/numbers.h"

#include <algorithm>
#include <cerrno>

namespace {

// Initialized at compile time, so that a folder can be set even while other static objects are
// being constructed.
constinit Pe_home_folder objedit_home;

constexpr int objedit_types[] = {
    PE_TYPE_GEOGCS,    PE_TYPE_PROJCS,   PE_TYPE_VERTCS,   PE_TYPE_GEOXYZCS, PE_TYPE_HVCOORDSYS,
    PE_TYPE_DATUM,     PE_TYPE_VDATUM,   PE_TYPE_GEOGTRAN, PE_TYPE_VERTTRAN, PE_TYPE_ANGUNIT,
    PE_TYPE_LINUNIT,   PE_TYPE_AREAUNIT, PE_TYPE_PRIMEM,   PE_TYPE_SPHEROID, PE_TYPE_METADATA,
    PE_TYPE_AREAINFO,  PE_TYPE_METHOD,   PE_TYPE_HTMETHOD, PE_TYPE_VTMETHOD, PE_TYPE_PROJECTION,
    PE_TYPE_PARAMETER,
};

// By the position of the kind.
constexpr struct {
    char suffix[8];
    // For the heading of a saved file.
    char title[12];
} objedit_kinds[] = {
    {"", "data"}, {"_chg", "codechange"}, {"_dep", "deprecated"}, {"_syn", "synonym"}};

// The tests run in order: a registry type has synonyms only, a type about objects has definitions
// only, and the others have all four kinds.
int objedit_kinds_of(int type) {
    return type & PE_DB_TYPES_OF_REGISTRIES   ? PE_DB_REC_SYNONYM
           : type & PE_DB_TYPES_ABOUT_OBJECTS ? PE_DB_REC_OBJECT
                                              : PE_DB_REC_ALL;
}

// Keeps the text of each entry until the end, because a duplicate shows only when the whole file
// has been read.
class Objedit_loader {
public:
    Objedit_loader(Pe_flat_file& file, pe_err_t* err)
        : file_(file), name_(pe_path_basename(file.path.c_str())), err_(err) {}

    void load(std::FILE* stream) {
        char text[PE_BUFFER_MAX];
        for (int line = 1, consumed = 0; consumed >= 0; line += consumed) {
            // At the end of the file, a line that was to be continued is still in the buffer.
            consumed = pe_str_readline(stream, text, sizeof text);
            // Blank lines and comments go neither into the table nor into lines_, so a save does
            // not write them back.
            if (*pe_str_trim_buf(text) && *text != '#')
                read_line(line, text);
        }
        // Only plain definitions need unique names and codes. This comes before the sort because
        // it leaves the entries in an order of its own.
        if (file_.kind == PE_DB_REC_OBJECT && !(file_.type & PE_DB_TYPES_ABOUT_OBJECTS))
            remove_duplicates();
        file_.table.sort();
        // Runs last, when the duplicates have been marked too. The lines keep the order of the
        // file.
        for (Line& line : lines_) {
            if (line.refused)
                file_.refused_lines.push_back(std::move(line.text));
        }
    }

private:
    // One entry, with the number of its first line.
    struct Line {
        int number;
        Pe_string text;
        bool refused;
    };

    void read_line(int number, const char* text) {
        char location[PE_MESSAGE_MAX];
        std::snprintf(location, sizeof location, "%s: %d", name_, number);
        pe_token_t tokens;
        pe_str_tokenize(&tokens, text, ",", 0);
        pe_db_record_t record;
        pe_db_record_clear(&record);
        const bool accepted =
            pe_db_objedit_read_entry(file_.type, file_.kind, tokens, location, record, err_);
        // The line number ties the entry to its text in lines_, should it turn out to be a
        // duplicate.
        if (accepted)
            file_.table.entries().emplace_back(file_.table.entry_of(record)).line = number;
        // Accepted text is kept as well, since remove_duplicates may still refuse it.
        lines_.push_back({number, text, !accepted});
    }

    // Of entries with one name, and then of those with one code, the first in the file stays.
    void remove_duplicates() {
        remove_equal(129, [](const Pe_db_entry& a, const Pe_db_entry& b) {
            return pe_strcmp_ci(a.name.c_str(), b.name.c_str());
        });
        remove_equal(
            102, [](const Pe_db_entry& a, const Pe_db_entry& b) { return a.code() - b.code(); });
    }

    // Takes all entries out of the table, sorts them so that equal ones are neighbours, and puts
    // back the first of each group.
    void remove_equal(int message, int (*compare)(const Pe_db_entry&, const Pe_db_entry&)) {
        Pe_vector<Pe_db_entry> entries = std::exchange(file_.table.entries(), {});
        std::ranges::sort(entries, [=](const Pe_db_entry& a, const Pe_db_entry& b) {
            const int order = compare(a, b);
            // The sort is not stable, so the line number decides between equals and puts the
            // earliest first.
            return order != 0 ? order < 0 : a.line < b.line;
        });
        Pe_vector<Pe_db_entry>& kept = file_.table.entries();
        for (Pe_db_entry& entry : entries) {
            // After the sort, a look at the last entry kept is enough: of three equal ones, the
            // second and third are both compared with the first.
            if (kept.empty() || compare(kept.back(), entry) != 0)
                kept.push_back(std::move(entry));
            else
                refuse_duplicate(message, entry);
        }
    }

    void refuse_duplicate(int message, const Pe_db_entry& entry) {
        char location[PE_MESSAGE_MAX];
        std::snprintf(location, sizeof location, "objedit file \"%s\" line %d", name_, entry.line);
        // The message also decides the argument: 129 is about a name, any other about a code.
        if (message == 129)
            pe_err_arg(err_, PE_ERR_ERROR, PE_ERR_TYPE_OBJEDIT, message, location, 's',
                       entry.name.c_str());
        else
            pe_err_arg(err_, PE_ERR_ERROR, PE_ERR_TYPE_OBJEDIT, message, location, 'd',
                       entry.code());
        // The binary search needs lines_ in ascending order, as read_line appends them. It finds
        // the line because each entry in the table was added together with one.
        std::ranges::lower_bound(lines_, entry.line, {}, &Line::number)->refused = true;
    }

    Pe_flat_file& file_;
    const char* name_;
    pe_err_t* err_;
    Pe_vector<Line> lines_;
};

// Builds the whole text before it touches the file, so an entry that cannot be written or a lack
// of memory leaves the old file as it was.
bool save_objedit_file(const Pe_flat_file& file, int options) try {
    // With nothing to keep, the file goes away; one that does not exist is no failure.
    if (file.table.size() == 0 && file.refused_lines.empty())
        return pe_path_file_delete(file.path.c_str()) == 0 || errno == ENOENT;

    Pe_string text;
    // The heading tells the type where the entries lack a keyword. Its lines begin with a number
    // sign and are skipped on loading.
    if (options & (PE_OBJEDIT_MULTILINE | PE_OBJEDIT_NO_KEYWORD)) {
        constexpr const char* rule = "#-------------------------\n";
        text.append(rule).append("# ").append(pe_type_to_name(file.type)).append(" ");
        text.append(objedit_kinds[pe_db_kind_position(file.kind)].title).append(" table\n");
        text.append(rule).append("\n");
    }
    for (const Pe_db_entry& entry : file.table.entries()) {
        pe_db_record_t record;
        entry.copy_to(record);
        const auto lines = pe_db_objedit_write_entry(file.type, file.kind, record, options);
        if (!lines)
            return false;
        text += *lines;
    }
    // Behind the entries, so that a refused duplicate still follows the one that was kept and is
    // refused again on the next load.
    for (const Pe_string& line : file.refused_lines)
        text.append(line).append("\n");
    return pe_path_replace_file(file.path.c_str(), text) == 0;
} catch (const std::bad_alloc&) {
    return false;
}

} // namespace

void pe_objedithome_setdir(const char* folder) {
    objedit_home.set(folder);
}

// Calls the function once, now; a later change of its result has no effect. A null function sets a
// null folder.
void pe_objedithome_setfunc(const char* (*function)()) {
    objedit_home.set(function ? function() : nullptr);
}

const char* pe_objedithome_getdir() {
    return objedit_home.get("PEOBJEDITHOME");
}

// Opens the home folder as a database, if there is one. The fields of info not set here stay zero.
void pe_db_objedit_check(int object_types) {
    pe_database_info_t info{};
    if (pe_strcpy(info.location, pe_objedithome_getdir()) == 0)
        return;
    pe_strcpy(info.name, "objedit");
    info.object_types = object_types;
    info.status = PE_STATUS_USER;
    pe_database_open(&info, nullptr);
}

// Words that are not known add nothing; "macro|ml" gives 0x1 | 0x2 = 3.
int pe_db_objedit_opts(const char* user_options) {
    pe_token_t words;
    pe_str_tokenize(&words, user_options, "|", 0);
    int options = 0;
    for (int i = 0; i < words.count; ++i) {
        const auto is = [&](const char* word) { return pe_strcmp_ci(words.tokens[i], word) == 0; };
        options |= is("macro")    ? PE_OBJEDIT_MACROS
                   : is("ml")     ? PE_OBJEDIT_MULTILINE
                   : is("noname") ? PE_OBJEDIT_NO_KEYWORD
                                  : 0;
    }
    return options;
}

// Tries the abbreviation before the name, and each without and then with ".txt". When no file
// exists, path_out keeps the last one tried: for projected systems in "fr", "projcs_syn_fr.txt"
// for synonyms and "projcs_dat_fr.txt" for definitions.
int pe_db_objedit_pathname(char* path_out, const char* folder, const char* language, int type,
                           int kind) {
    language = language ? language : "";
    const auto exists_with = [&](const char* suffix) {
        for (const char* stem : {pe_type_to_abbr(type), pe_type_to_name(type)}) {
            for (const char* extension : {"", ".txt"}) {
                char name[64];
                pe_snprintf(name, sizeof name, "%s%s%s%s%s", stem, suffix, *language ? "_" : "",
                            language, extension);
                // Starts from the folder each time, since path_out still holds the previous
                // candidate.
                pe_strncpy(path_out, folder, PE_PATH_MAX);
                pe_path_filecat(path_out, name);
                if (pe_path_file_exists(path_out))
                    return true;
            }
        }
        return false;
    };
    // A negative position counts as 0, which has the empty suffix.
    return exists_with(objedit_kinds[std::max(pe_db_kind_position(kind), 0)].suffix) ||
           (kind == PE_DB_REC_OBJECT && exists_with("_dat"));
}

void pe_db_objedit_load(pe_database_t* database, pe_err_t* err) {
    auto& files = *static_cast<Pe_flat_files*>(database->kind_data);
    // On entry these are the types wanted; on return, those for which a file was opened.
    const int wanted = std::exchange(database->object_types, 0);
    for (int type : objedit_types) {
        for (int kind = 1; kind <= PE_DB_REC_ALL && (type & wanted); kind <<= 1) {
            if (!(kind & objedit_kinds_of(type)))
                continue;
            char path[PE_PATH_UTF8_MAX];
            const bool found =
                pe_db_objedit_pathname(path, database->location, database->language, type, kind);
            const std::unique_ptr<std::FILE, int (*)(std::FILE*)> stream(
                found ? std::fopen(path, "r") : nullptr, std::fclose);
            if (found && !stream) // without a table, nothing can be saved over it
                continue;
            // A table is added without a file too, so that new entries have a path to be saved to.
            Pe_flat_file& file = files.emplace_back(Pe_flat_file{type, kind, path});
            if (stream) {
                file.exists = true;
                database->object_types |= type;
                Objedit_loader(file, err).load(stream.get());
            }
        }
    }
}

// A type or kind of 0 stands for all. One failure does not stop the other files, but makes the
// result -1.
int pe_db_objedit_save(pe_database_t* database, int type, int kind) {
    int result = 0;
    for (Pe_flat_file& file : *static_cast<Pe_flat_files*>(database->kind_data)) {
        if (!file.changed || (type != 0 && type != file.type) || (kind != 0 && kind != file.kind))
            continue;
        // After a failure the mark stays, so the next save tries the file again.
        if (save_objedit_file(file, database->kind_flags))
            file.changed = false;
        else
            result = -1;
    }
    return result;
}
