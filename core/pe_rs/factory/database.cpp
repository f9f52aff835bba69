#include "core/pe_rs/factory/database.h"

#include "core/pe_rs/factory/code_ranges.h"
#include "core/pe_rs/factory/setup.h"
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/paths.h"
#include "core/pe_rs/support/strings.h"

#include <algorithm>
#include <atomic>
#include <cstring>

namespace {

struct Database_kind {
    char name[8];
    const pe_database_vector_t* (*vector)();
    void (*check)(int object_types);
};

constexpr Database_kind pe_factory_database_create_rtns[] = {
    {"builtin", pe_db_builtin_vector, pe_db_builtin_check},
    {"objedit", pe_db_objedit_vector, pe_db_objedit_check},
};

struct Open_database {
    Open_database* older;
    int types_asked; // the descriptor keeps only those that the database has
    pe_database_t descriptor;
};

constinit Open_database* newest_database = nullptr;
constinit int last_database_id = 0;

// Opening a database may itself search the others, so the thread that sets them up goes ahead as
// soon as it has begun, and all other threads once it has finished.
constinit std::atomic<bool> setup_begun = false;
constinit std::atomic<bool> setup_finished = false;

constinit char database_languages[128] = "";
constinit bool database_languages_read = false;

class Setup_scope {
public:
    Setup_scope() : outermost_(!setup_begun.exchange(true)) {}
    ~Setup_scope() {
        if (outermost_)
            setup_finished = true;
    }

    bool outermost() const { return outermost_; }

private:
    std::lock_guard<std::recursive_mutex> lock_{pe_database_setup_mutex()};
    bool outermost_;
};

Open_database* open_databases() {
    if (!setup_finished.load(std::memory_order_acquire))
        pe_database_init(nullptr, 0);
    return newest_database;
}

pe_database_t* database_of(int id) {
    for (Open_database* node = open_databases(); node; node = node->older) {
        if (node->descriptor.id == id)
            return &node->descriptor;
    }
    return nullptr;
}

void close_databases(int id) {
    for (Open_database** link = &newest_database; *link;) {
        Open_database* node = *link;
        if (id != 0 && node->descriptor.id != id) {
            link = &node->older;
            continue;
        }
        *link = node->older;
        node->descriptor.vector->close(&node->descriptor);
        pe_delete(node);
    }
}

void open_list_item(const char* item, int object_types) {
    pe_database_info_t info;
    if (std::strcmp(item, "-") == 0)
        return close_databases(0);
    if (pe_database_name_parse(&info, item, object_types, 0) != 0)
        return;
    pe_database_open(&info, nullptr);
    if (*info.language)
        return;
    pe_token_t languages;
    pe_str_tokenize(&languages, database_languages, ";", 0);
    for (int i = 0; i < languages.count; ++i) {
        pe_strncpy(info.language, languages.tokens[i], sizeof info.language);
        pe_database_open(&info, nullptr);
    }
}

bool serves_as(const Open_database& open, const pe_database_info_t& info) {
    const pe_database_t& database = open.descriptor;
    return pe_strcmp_ci(database.name, info.name) == 0 &&
           ((database.mode & PE_DB_MODE_ANY_LOCATION) ||
            std::strcmp(database.location, info.location) == 0) &&
           pe_strcmp_ci(database.language, info.language) == 0 &&
           !(info.object_types & ~(database.object_types | open.types_asked)) &&
           !(info.record_kinds & ~database.record_kinds) &&
           !(info.mode & ~database.mode & PE_DB_MODE_WRITE);
}

const pe_database_vector_t* vector_for(const char* name) {
    char stem[sizeof pe_database_info_t::name];
    pe_strncpy(stem, pe_path_basename(name), sizeof stem);
    if (char* dot = std::strrchr(stem, '.'))
        *dot = '\0';
    for (const Database_kind& kind : pe_factory_database_create_rtns) {
        if (pe_strcmp_i(stem, kind.name) == 0)
            return kind.vector();
    }
    return pe_db_extern_vector();
}

// Between a description and a descriptor.
template <class Target, class Source>
void copy_settings(Target& target, const Source& source) {
    pe_strncpy(target.name, source.name, sizeof target.name);
    pe_strncpy(target.location, source.location, sizeof target.location);
    pe_strncpy(target.language, source.language, sizeof target.language);
    pe_strncpy(target.user_options, source.user_options, sizeof target.user_options);
    pe_strncpy(target.auth_name, source.auth_name, sizeof target.auth_name);
    pe_strncpy(target.auth_version, source.auth_version, sizeof target.auth_version);
    target.mode = source.mode;
    target.object_types = source.object_types;
    target.record_kinds = source.record_kinds;
}

bool is_asked(const pe_database_t& database, int id, const char* language, int type) {
    return database.enabled && (database.object_types & type) &&
           (id != 0 ? database.id == id
                    : !language || pe_strcmp_ci(language, database.language) == 0);
}

// Whether a database is to be believed about an entry; completes the entry if so.
bool accept_entry(const pe_database_t& database, int type, int kind, pe_db_record_t& record) {
    if (type & (PE_DB_TYPES_ABOUT_OBJECTS | PE_DB_TYPES_OF_REGISTRIES))
        return true;
    if ((database.mode & PE_DB_MODE_USERONLY) && kind != PE_DB_REC_SYNONYM) {
        const pe_coderange_t* range = pe_factory_coderanges_entry(type, record.data.head.code);
        if (!range || std::strcmp(range->authority, "CUSTOM") != 0)
            return false;
    }
    if (!*record.auth_name)
        pe_strcpy(record.auth_name, "CUSTOM");
    return true;
}

void settle_status(pe_database_t& database, int type, pe_db_record_t& record) {
    pe_db_record_t deprecation;
    pe_db_record_clear(&deprecation);
    if (database.vector->search(&database, type, PE_DB_REC_DEPRECATED, &record.data.head.code,
                                PE_DB_KEY_CODE, &deprecation) == 0)
        record.status = deprecation.data.deprecated.status;
    else if (record.status == PE_STATUS_NONE)
        record.status = PE_STATUS_USER;
}

pe_database_t* database_to_change(int id, const char* function, pe_err_t* err) {
    pe_err_clear(err);
    pe_database_t* database = database_of(id);
    if (!database)
        pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 506, function, 'd', id);
    return database;
}

pe_database_t* database_for_entry(int id, const void* entry, const char* function, pe_err_t* err) {
    pe_err_clear(err);
    if (!entry) {
        pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 504, function);
        return nullptr;
    }
    pe_database_t* database = database_to_change(id, function, err);
    if (!database || database->enabled)
        return database;
    pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 507, database->location);
    return nullptr;
}

} // namespace

std::recursive_mutex& pe_database_setup_mutex() {
    static std::recursive_mutex mutex;
    return mutex;
}

int pe_database_data_size(int type) {
    switch (type) {
    case PE_TYPE_GEOGCS:
        return sizeof pe_db_data_t::geogcs;
    case PE_TYPE_PROJCS:
        return sizeof pe_db_data_t::projcs;
    case PE_TYPE_GEOXYZCS:
        return sizeof pe_db_data_t::geoxyzcs;
    case PE_TYPE_VERTCS:
        return sizeof pe_db_data_t::vertcs;
    case PE_TYPE_HVCOORDSYS:
        return sizeof pe_db_data_t::hvcoordsys;
    case PE_TYPE_DATUM:
        return sizeof pe_db_data_t::datum;
    case PE_TYPE_VDATUM:
        return sizeof(std::int32_t);
    case PE_TYPE_GEOGTRAN:
        return sizeof pe_db_data_t::geogtran;
    case PE_TYPE_VERTTRAN:
        return sizeof pe_db_data_t::verttran;
    case PE_TYPE_LINUNIT:
    case PE_TYPE_AREAUNIT:
        return sizeof pe_db_data_t::unit;
    case PE_TYPE_ANGUNIT:
        return offsetof(pe_db_data_t, unit.refcode);
    case PE_TYPE_PRIMEM:
        return sizeof pe_db_data_t::primem;
    case PE_TYPE_SPHEROID:
        return sizeof pe_db_data_t::spheroid;
    case PE_TYPE_AREAINFO:
        return sizeof pe_db_data_t::areainfo;
    case PE_TYPE_DESCRIPTION:
        return sizeof pe_db_data_t::description;
    case PE_TYPE_DISPNAME:
        return sizeof pe_db_data_t::about;
    case PE_TYPE_METADATA:
        return sizeof pe_db_data_t::metadata;
    default:
        return 0;
    }
}

int pe_database_object_size(int type) {
    return offsetof(pe_db_record_t, data) + pe_database_data_size(type);
}

void pe_database_init(const char* list, int object_types) {
    const Setup_scope setup;
    if (!list || !*list) {
        if (!setup.outermost())
            return;
        list = pe_getenv("PEDATABASE");
    }
    pe_database_language_get(nullptr);
    if (object_types == 0)
        object_types = PE_DB_ALL_TYPES;
    if (!list || *list != '-') {
        for (const Database_kind& kind : pe_factory_database_create_rtns)
            kind.check(object_types);
    }
    pe_token_t items;
    pe_str_tokenize(&items, list, ";", 0);
    for (int i = 0; i < items.count; ++i)
        open_list_item(items.tokens[i], object_types);
}

void pe_database_uninit() {
    const std::lock_guard lock(pe_database_setup_mutex());
    close_databases(0);
    setup_finished = setup_begun = false;
}

int pe_database_is_init() {
    return setup_begun;
}

int pe_database_language_set(const char* list) {
    const std::lock_guard lock(pe_database_setup_mutex());
    pe_strncpy(database_languages, list, sizeof database_languages);
    database_languages_read = true;
    pe_token_t languages;
    return pe_str_tokenize(&languages, database_languages, ";", 0);
}

void pe_database_language_get(char* buffer) {
    const std::lock_guard lock(pe_database_setup_mutex());
    if (!database_languages_read)
        pe_database_language_set(pe_getenv("PEDBLANG"));
    if (buffer)
        pe_strcpy(buffer, database_languages);
}

int pe_database_open(const pe_database_info_t* info, pe_err_t* err) {
    const Setup_scope setup;
    pe_database_language_get(nullptr);
    pe_err_clear(err);
    if (!info) {
        pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 504, "pe_database_open");
        return -1;
    }
    for (const Open_database* node = newest_database; node; node = node->older) {
        if (serves_as(*node, *info))
            return node->descriptor.id;
    }

    Pe_unique_ptr<Open_database> node(pe_new<Open_database>());
    if (!node) {
        pe_err_fmt(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, PE_ERR_NO_MEMORY,
                   "pe_factory_database_load", "%s@%s", info->name, info->location);
        return -1;
    }
    pe_database_t& database = node->descriptor;
    copy_settings(database, *info);
    database.vector = vector_for(info->name);
    database.enabled = 1;
    database.status = info->status;
    std::ranges::copy(std::initializer_list<int>{10, 2, 1}, database.version);
    database.report = pe_err_fmt;
    if (database.vector->open(&database, err) != 0)
        return -1;
    node->types_asked = info->object_types;
    node->older = newest_database;
    newest_database = node.release();
    return database.id = ++last_database_id;
}

void pe_database_close(int id) {
    const std::lock_guard lock(pe_database_setup_mutex());
    close_databases(id);
}

int pe_database_num_loaded() {
    int count = 0;
    for (const Open_database* node = open_databases(); node; node = node->older)
        ++count;
    return count;
}

int pe_database_id(int position) {
    int own_position = pe_database_num_loaded();
    for (const Open_database* node = open_databases(); node; node = node->older) {
        if (--own_position == position)
            return node->descriptor.id;
    }
    return -1;
}

int pe_database_info(int id, pe_database_info_t* info) {
    const pe_database_t* database = database_of(id);
    if (!database || !info)
        return -1;
    *info = {};
    copy_settings(*info, *database);
    return 0;
}

int pe_database_mode(int id) {
    const pe_database_t* database = database_of(id);
    return database ? database->mode : -1;
}

int pe_database_mask(int id) {
    int mask = 0;
    for (Open_database* node = open_databases(); node; node = node->older) {
        if (id == 0 || node->descriptor.id == id)
            mask |= node->descriptor.vector->mask(&node->descriptor);
    }
    return mask;
}

int pe_database_is_enabled(int id) {
    const pe_database_t* database = database_of(id);
    return database ? database->enabled : 0;
}

int pe_database_enable(int id, int enabled) {
    pe_database_t* database = database_of(id);
    if (database)
        database->enabled = enabled;
    return database ? 0 : -1;
}

int pe_database_search(int id, const char* language, int type, int kind, const void* key,
                       int key_kind, pe_db_record_t* record) {
    Open_database* node = open_databases();
    if (!key || !record)
        return -1;
    pe_db_record_clear(record);
    for (bool used = false; node; node = node->older) {
        pe_database_t& database = node->descriptor;
        if (!is_asked(database, id, language, type))
            continue;
        if (std::exchange(used, true))
            pe_db_record_clear(record);
        const bool found =
            database.vector->search(&database, type, kind, key, key_kind, record) == 0;
        if (found && accept_entry(database, type, kind, *record)) {
            record->dbid = database.id;
            const bool by_pair = key_kind == PE_DB_KEY_TYPE_CODE;
            if (kind == PE_DB_REC_OBJECT)
                settle_status(database,
                              by_pair ? static_cast<const pe_db_type_code_t*>(key)->type : type,
                              *record);
            return 0;
        }
        if (!found && (database.mode & PE_DB_MODE_RESTRICT)) {
            pe_db_record_clear(record);
            record->dbid = database.id;
            record->status = PE_STATUS_DONOTUSE;
            return 0;
        }
    }
    return -1;
}

int pe_database_count(int id, const char* language, int type, int kind) {
    int count = 0;
    for (Open_database* node = open_databases(); node; node = node->older) {
        pe_database_t& database = node->descriptor;
        if (!is_asked(database, id, language, type))
            continue;
        count += std::max(database.vector->count(&database, type, kind), 0);
        if (database.mode & PE_DB_MODE_RESTRICT)
            break;
    }
    return count;
}

int pe_database_index(int id, int type, int kind, int position, pe_db_record_t* record) {
    pe_database_t* database = database_of(id);
    if (!record || !database || !is_asked(*database, id, nullptr, type))
        return -1;
    pe_db_record_clear(record);
    if (database->vector->index(database, type, kind, position, record) != 0)
        return -1;
    record->dbid = id;
    // The lists of transformations go by this status to leave out the withdrawn ones.
    if (kind == PE_DB_REC_OBJECT && !(type & PE_DB_TYPES_ABOUT_OBJECTS))
        settle_status(*database, type, *record);
    else if (record->status == PE_STATUS_NONE)
        record->status = PE_STATUS_USER;
    return 0;
}

int pe_database_create(int id, int type, int kind, pe_err_t* err) {
    pe_database_t* database = database_to_change(id, "pe_database_create", err);
    return database ? database->vector->create(database, type, kind, err) : -1;
}

int pe_database_delete(int id, int type, int kind, pe_err_t* err) {
    pe_database_t* database = database_to_change(id, "pe_database_delete", err);
    return database ? database->vector->remove(database, type, kind, err) : -1;
}

int pe_database_flush(int id, int type, int kind, pe_err_t* err) {
    pe_database_t* database = database_to_change(id, "pe_database_flush", err);
    return database ? database->vector->flush(database, type, kind, err) : -1;
}

int pe_database_addrec(int id, int type, int kind, const pe_db_record_t* record, pe_err_t* err) {
    pe_database_t* database = database_for_entry(id, record, "pe_database_addrec", err);
    return database ? database->vector->addrec(database, type, kind, record, err) : -1;
}

int pe_database_updrec(int id, int type, int kind, const pe_db_record_t* record, pe_err_t* err) {
    pe_database_t* database = database_for_entry(id, record, "pe_database_updrec", err);
    return database ? database->vector->updrec(database, type, kind, record, err) : -1;
}

int pe_database_delrec(int id, int type, int kind, const void* key, pe_err_t* err) {
    constexpr const char* function = "pe_database_delrec";
    if (key && kind != PE_DB_REC_SYNONYM && *static_cast<const int*>(key) <= 0) {
        pe_err_clear(err);
        pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 505, function, 'd',
                   *static_cast<const int*>(key));
        return -1;
    }
    pe_database_t* database = database_for_entry(id, key, function, err);
    return database ? database->vector->delrec(database, type, kind, key, err) : -1;
}
