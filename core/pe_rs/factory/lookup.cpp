/*
 * Answers look-ups by code, name, synonym and macro from all databases and the built-in
 * registries, and sets the factory up and down. A code or synonym first goes through `find_alias`,
 * which may replace it, and then to `find_by_key`, which asks the database of the replacement
 * before the others. Each look-up that needs the databases starts the factory by itself through
 * `need_factory`. Set-up and teardown hold the setup mutex, while `factory_ready` lets look-ups
 * skip it once all is in place.
 */
#include "core/pe_rs/factory/lookup.h"

#include "core/common/ascii.h"
#include "core/pe_rs/factory/code_ranges.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/factory/families.h"
#include "core/pe_rs/factory/registries.h"
#include "core/pe_rs/factory/setup.h"
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/support/platform.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/support/synonyms.h"

#include <atomic>

namespace {

// Set last in `pe_factory_init`. A thread that reads true with acquire order also sees the
// databases and callbacks that were set up before it.
constinit std::atomic<bool> factory_ready = false;
// Outlives `pe_factory_uninit`, so that a factory started again does not register its exit
// functions twice.
constinit bool factory_teardown_registered = false;

void need_factory() {
    if (!factory_ready.load(std::memory_order_acquire))
        pe_factory_init(nullptr, 1);
}

// Whether some database has an entry. A restricting one that ends the search has none.
bool has_entry(int type, int kind, const void* key, int key_kind, pe_db_record_t& record) {
    need_factory();
    return pe_database_search(0, nullptr, type, kind, key, key_kind, &record) == 0 &&
           !(record.status & PE_STATUS_DONOTUSE);
}

// Returns the type for which there is a code change or synonym, or 0.
int find_alias(int type, int kind, const void* key, int key_kind, pe_db_record_t& record) {
    const auto attempt = [&](int member) { return has_entry(member, kind, key, key_kind, record); };
    // Units are tried in a fixed order, angular before linear. `pe_first_member` would go by the
    // values of the type bits instead.
    if (type == PE_TYPE_UNIT && attempt(PE_TYPE_ANGUNIT))
        return PE_TYPE_ANGUNIT;
    return pe_first_member(type == PE_TYPE_UNIT ? PE_TYPE_LINUNIT : type, attempt);
}

pe_db_synonym_key_t synonym_key(const char* name, const char* naming_system) {
    pe_db_synonym_key_t key{};
    pe_strncpy(key.name, name, sizeof key.name);
    pe_strncpy(key.naming_system, naming_system, sizeof key.naming_system);
    return key;
}

// Makes a registry entry look like a database record, so that callers need not tell them apart.
// `key` points to an int for PE_DB_KEY_CODE and to a string otherwise.
bool find_in_registry(int type, const void* key, int key_kind, pe_db_record_t& record) {
    const auto entry = key_kind == PE_DB_KEY_CODE
                           ? pe_registry_from_code(type, *static_cast<const int*>(key))
                           : pe_registry_from_name(type, static_cast<const char*>(key));
    if (!entry)
        return false;
    pe_db_record_clear(&record);
    pe_strncpy(record.name, entry->name, sizeof record.name);
    pe_strncpy(record.auth_name, entry->auth_name, sizeof record.auth_name);
    pe_strncpy(record.auth_version, entry->auth_version, sizeof record.auth_version);
    record.data.head.code = entry->code;
    record.status = PE_STATUS_CODE;
    return true;
}

// The database that led to a key, if any, is asked for it before all others.
int find_by_key(int preferred_database, int type, const void* key, int key_kind,
                pe_db_record_t& record) {
    // Tries each member of a family in one database, or in all for an `id` of 0. Registry types
    // ignore the `id`. A match with PE_STATUS_DONOTUSE counts as found and ends the search, so
    // callers have to check the status.
    const auto search = [&](int id) {
        return pe_first_member(type, [&](int member) {
            if (member & PE_DB_TYPES_OF_REGISTRIES)
                return find_in_registry(member, key, key_kind, record);
            return pe_factory_coderanges_tbl(member) &&
                   pe_database_search(id, nullptr, member, PE_DB_REC_OBJECT, key, key_kind,
                                      &record) == 0;
        });
    };
    need_factory();
    int found = search(preferred_database);
    // With no preferred database the first search has already covered all of them.
    if (!found && preferred_database)
        found = search(0);

    // A record without a display name borrows one from whichever database has it, under the type
    // that was found and not the family asked for.
    if (found && !(record.status & PE_STATUS_DONOTUSE) && !*record.display_name) {
        const pe_db_type_code_t object{found, record.data.head.code};
        pe_db_record_t display;
        if (pe_database_search(0, nullptr, PE_TYPE_DISPNAME, PE_DB_REC_OBJECT, &object,
                               PE_DB_KEY_TYPE_CODE, &display) == 0)
            pe_strncpy_u(record.display_name, display.display_name, PE_NAME_MAX);
    }
    return found;
}

// Callers must use the returned pointer and not the buffer: without a match it is `name` itself,
// and `result` is left untouched. `key_kind` sets the direction: PE_DB_KEY_SYNONYM leads from a
// synonym to the actual name, PE_DB_KEY_ACTUAL the other way. `matched` receives the entry's own
// spelling of what was looked up, unless the entry has its flag set.
const char* translate_name(int type, const char* name, const char* naming_system, int key_kind,
                           char* result, char* matched) {
    if (matched)
        *matched = '\0';
    if (!result)
        return name;
    if (!name || !*name) {
        *result = '\0';
        return result;
    }
    const pe_db_synonym_key_t key = synonym_key(name, naming_system);
    pe_db_record_t record;
    if (!has_entry(type, PE_DB_REC_SYNONYM, &key, key_kind, record))
        return name;
    const auto& entry = record.data.synonym;
    const bool by_synonym = key_kind == PE_DB_KEY_SYNONYM;
    pe_strncpy(result, by_synonym ? entry.actual : entry.synonym, PE_NAME_MAX);
    if (matched && !entry.flag)
        pe_strncpy(matched, by_synonym ? entry.synonym : entry.actual, PE_NAME_MAX);
    return result;
}

// `key_kind` tells whether `code` is matched against the old or the new side. With an entry 100 to
// 200, the old code 100 and the new code 200 both find it and fill both outputs alike.
int look_up_change(int type, int code, int key_kind, pe_factory_codechange_t* old_out,
                   pe_factory_codechange_t* new_out) {
    pe_db_record_t record;
    const int member = find_alias(type, PE_DB_REC_CODECHANGE, &code, key_kind, record);
    if (!member || !old_out || !new_out)
        return -1;
    const auto [old_code, new_code] = record.data.codechange;
    for (const auto& [out, side] : {std::pair(old_out, old_code), std::pair(new_out, new_code)}) {
        // Authority and version come from the range that holds each code, so the sides may differ
        // in them. When the new side has no issuer, the call fails with `old_out` already filled.
        const pe_coderange_t* issuer = pe_factory_coderanges_issuer(member, side);
        if (!issuer)
            return -1;
        *out = {member, side, {}, {}};
        pe_strcpy(out->authname, issuer->authority);
        pe_strcpy(out->authver, issuer->version);
    }
    return 0;
}

} // namespace

void pe_factory_init(const char* database_list, int at_exit) {
    const std::lock_guard lock(pe_database_setup_mutex());
    // Checked again under the lock, as another thread may have finished the set-up while this one
    // waited.
    if (factory_ready && pe_database_is_init())
        return;
    // Loading a folder of definitions comes back here to read macros.
    static bool initialising = false;
    // Only the thread that is setting up can find this true, since others wait for the mutex. That
    // thread enters again through `need_factory`, so the mutex must allow its owner to lock it
    // twice. Without this return the set-up would start itself over without end.
    if (std::exchange(initialising, true))
        return;
    if (!pe_database_is_init())
        pe_database_init(database_list, 0);
    pe_synonym_set_cb(pe_factory_synonym_lookup_by_synonym, pe_factory_synonym_lookup_by_name);
    if (at_exit && !std::exchange(factory_teardown_registered, true)) {
        pe_atexit(pe_factory_uninit_atexit);
        pe_mem_set_exitrtn(pe_factory_uninit_atexit_rtn);
    }
    initialising = false;
    // Must stay the last step: until then other threads come here and wait instead of searching
    // half-opened databases.
    factory_ready = true;
}

void pe_factory_uninit() {
    const std::lock_guard lock(pe_database_setup_mutex());
    pe_database_uninit();
    pe_synonym_set_cb(nullptr, nullptr);
    // Look-ups do not take the mutex once they have seen true, which is why none may be running
    // during this function.
    factory_ready = false;
}

void pe_factory_uninit_atexit() {
    const std::lock_guard lock(pe_database_setup_mutex());
    // Counts down, with 3 databases through positions 2, 1 and 0, so that a closed one dropping
    // out of the list cannot shift those still to be visited. `factory_ready` stays true, and
    // look-ups go on with the databases left open.
    for (int position = pe_database_is_init() ? pe_database_num_loaded() : 0; --position >= 0;) {
        const int id = pe_database_id(position);
        if (pe_database_mode(id) & PE_DB_MODE_WRITE)
            pe_database_close(id);
    }
}

void pe_factory_uninit_atexit_rtn(int) {
    pe_factory_uninit_atexit();
}

// A renumbering wins over a definition that still exists under the old code. It is followed one
// step only: with 100 to 200 and 200 to 300 on record, 100 gives the definition of 200. Returns
// the type found, or 0.
int pe_factory_find_by_code(int type, int code, pe_db_record_t& record) {
    if (!find_alias(type, PE_DB_REC_CODECHANGE, &code, PE_DB_KEY_OLD_CODE, record))
        return find_by_key(0, type, &code, PE_DB_KEY_CODE, record);
    code = record.data.codechange.new_code;
    // `record` still holds the code change here, so its database and new code are taken before the
    // search overwrites it.
    const int found = find_by_key(record.dbid, type, &code, PE_DB_KEY_CODE, record);
    // A blocked definition keeps its status, or callers would take it for a usable one.
    if (!(record.status & PE_STATUS_DONOTUSE))
        record.status = PE_STATUS_CODECHANGE;
    return found;
}

int pe_factory_find_by_name(int type, const char* name, pe_db_record_t& record) {
    return find_by_key(0, type, name, PE_DB_KEY_NAME, record);
}

int pe_factory_find_by_synonym(int type, const char* name, pe_db_record_t& record) {
    pe_db_synonym_key_t key = synonym_key(name, "*");
    if (!find_alias(type, PE_DB_REC_SYNONYM, &key, PE_DB_KEY_SYNONYM, record))
        return PE_TYPE_NONE;
    // The actual name is copied out because the next search writes into the same record that holds
    // it.
    pe_strncpy(key.name, record.data.synonym.actual, sizeof key.name);
    return find_by_key(record.dbid, type, key.name, PE_DB_KEY_NAME, record);
}

// Finds what a database says about an object, such as its description. Code changes are looked up
// under `record_type`, not under the type of the object. Unlike in `find_by_key`, a match marked
// PE_STATUS_DONOTUSE counts as not found, and the next member of a family gets its turn.
bool pe_factory_find_about(int record_type, int type, int code, pe_db_record_t& record) {
    int database = 0;
    if (find_alias(record_type, PE_DB_REC_CODECHANGE, &code, PE_DB_KEY_OLD_CODE, record)) {
        code = record.data.codechange.new_code;
        database = record.dbid;
    }
    return pe_first_member(type, [&](int member) {
        const pe_db_type_code_t key{member, code};
        const auto search = [&](int id) {
            return pe_database_search(id, nullptr, record_type, PE_DB_REC_OBJECT, &key,
                                      PE_DB_KEY_TYPE_CODE, &record) == 0;
        };
        return (search(database) || (database && search(0))) &&
               !(record.status & PE_STATUS_DONOTUSE);
    });
}

int pe_factory_count(int type) {
    need_factory();
    // A family is two type bits: the first term takes the lowest one and the second what remains,
    // so 6 would split into 2 and 4.
    if (type == PE_TYPE_COORDSYS || type == PE_TYPE_HVDATUM || type == PE_TYPE_UNIT)
        return pe_factory_count(type & -type) + pe_factory_count(type & (type - 1));
    // Turns away 0, combinations of types that are no family, and display names.
    if (!std::has_single_bit(unsigned(type)) ||
        !(type & (PE_TYPE_CODED | PE_DB_TYPES_ABOUT_OBJECTS) & ~PE_TYPE_DISPNAME))
        return -1;
    return type & PE_DB_TYPES_OF_REGISTRIES ? pe_registry_count(type)
                                            : pe_database_count(0, nullptr, type, PE_DB_REC_OBJECT);
}

int pe_factory_description_u(int type, int code, char16_t* buffer) {
    pe_db_record_t record;
    const bool found = buffer && pe_factory_find_about(PE_TYPE_DESCRIPTION, type, code, record);
    pe_strncpy_u(buffer, found ? record.data.description.text : nullptr, PE_DESCRIPTION_MAX);
    return found ? 0 : -1;
}

int pe_factory_description(int type, int code, char* buffer) {
    if (!buffer)
        return -1;
    char16_t text[PE_DESCRIPTION_MAX];
    const int result = pe_factory_description_u(type, code, text);
    // A UTF-16 unit needs at most three bytes in UTF-8, and a surrogate pair four for its two
    // units, so 256 units fit into 768 bytes.
    pe_str_uni_to_utf8(buffer, text, 3 * PE_DESCRIPTION_MAX);
    return result;
}

int pe_factory_defstring_to_int(int* type, const char* text) {
    namespace Ascii = Vorl_runtimecore::Common::Ascii;
    // Only the front is trimmed, so the rest still ends with the null of `text`.
    text = text ? Ascii::trim_left(text).data() : "";
    pe_db_type_code_t found{};
    pe_db_record_t record;
    // A leading digit decides for a number, which is returned even if no range holds it; the type
    // is then 0. Any other text must be a known macro, or both type and code are 0.
    if (Ascii::is_digit(*text))
        found = {pe_factory_coderanges_mask(PE_TYPE_CODED, pe_atoi(text)), pe_atoi(text)};
    else if (*text && has_entry(PE_TYPE_DEFSTRING, PE_DB_REC_OBJECT, text, PE_DB_KEY_NAME, record))
        found = {record.data.about.type, record.data.about.code};
    if (type)
        *type = found.type;
    return found.code;
}

int pe_factory_int_to_defstring(int type, int code, char* buffer) {
    if (!buffer)
        return -1;
    const pe_db_type_code_t key{type, code};
    pe_db_record_t record;
    // The key holds one exact type, and families are not split up here, so a family finds a macro
    // only if one is stored under that very value.
    if (!has_entry(PE_TYPE_DEFSTRING, PE_DB_REC_OBJECT, &key, PE_DB_KEY_TYPE_CODE, record)) {
        pe_itoa(code, buffer);
        return -1;
    }
    pe_strncpy(buffer, record.name, PE_NAME_MAX);
    return 0;
}

const char* pe_factory_synonym_lookup_by_synonym(int type, const char* synonym,
                                                 const char* naming_system, char* name_out,
                                                 char* synonym_out) {
    return translate_name(type, synonym, naming_system, PE_DB_KEY_SYNONYM, name_out, synonym_out);
}

const char* pe_factory_synonym_lookup_by_name(int type, const char* name, const char* naming_system,
                                              char* synonym_out, char* name_out) {
    return translate_name(type, name, naming_system, PE_DB_KEY_ACTUAL, synonym_out, name_out);
}

// Tries `code` as an old code first. With 100 to 200 and 200 to 300 on record, 200 therefore gives
// the second change, not the first.
int pe_factory_codechange_lookup(int type, int code, pe_factory_codechange_t* old_out,
                                 pe_factory_codechange_t* new_out) {
    return pe_factory_codechange_lookup_new(type, code, old_out, new_out) == 0
               ? 0
               : pe_factory_codechange_lookup_old(type, code, old_out, new_out);
}

int pe_factory_codechange_lookup_new(int type, int code, pe_factory_codechange_t* old_out,
                                     pe_factory_codechange_t* new_out) {
    return look_up_change(type, code, PE_DB_KEY_OLD_CODE, old_out, new_out);
}

int pe_factory_codechange_lookup_old(int type, int code, pe_factory_codechange_t* old_out,
                                     pe_factory_codechange_t* new_out) {
    return look_up_change(type, code, PE_DB_KEY_NEW_CODE, old_out, new_out);
}
