/*
 * Keeps the records of one type and kind in memory as compact entries and finds them by key. A
 * fixed-size record is packed by `entry_of`, placed by `add` or `update`, and unpacked into a
 * caller's record by `index`, which `search` also uses for its answer. Most lookups are binary
 * searches, so the entries must be in key order; whoever changes them through `entries()` has to
 * call `sort` before the next search. The catalogue is the exception: it may hold equal keys and
 * grows at its end, so it is scanned instead.
 */
#include "core/pe_rs/factory/table.h"

#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/support/synonyms.h"

#include <algorithm>
#include <cstring>

namespace {

// The first two numbers of an entry's data; the second is a type, a new code or a status.
int entry_number(const Pe_db_entry& entry, int position) {
    // The data is a string of bytes with no promise of alignment for an integer, hence the copy.
    // Position 1 needs at least 8 bytes, which `entry_of` provides for.
    std::int32_t number;
    std::memcpy(&number, entry.data.data() + position * sizeof number, sizeof number);
    return number;
}

const char* entry_actual(const Pe_db_entry& entry) {
    return entry.data.data() + offsetof(pe_db_data_t, synonym.actual);
}

const char* entry_naming_system(const Pe_db_entry& entry) {
    return entry.data.data() + offsetof(pe_db_data_t, synonym.naming_system);
}

int compare_catalogue_places(const Pe_db_entry& a, const Pe_db_entry& b) {
    // The UTF-16 texts are compared in real unions because the bytes of the string may not be
    // aligned for them. Paths decide first, and names only within one path.
    pe_db_data_t first, second;
    a.data.copy(reinterpret_cast<char*>(&first), sizeof first);
    b.data.copy(reinterpret_cast<char*>(&second), sizeof second);
    const int order = pe_strcmp_ci_u(first.areainfo.path, second.areainfo.path);
    return order != 0 ? order : pe_strcmp_ci_u(first.areainfo.name, second.areainfo.name);
}

} // namespace

int Pe_db_entry::code() const {
    return entry_number(*this, 0);
}

void Pe_db_entry::copy_to(pe_db_record_t& record) const {
    // Clearing comes first because the data may be shorter than the union: the copy below writes
    // only the bytes that the entry has, and the rest must read as zero.
    pe_db_record_clear(&record);
    pe_strncpy(record.name, name.c_str(), sizeof record.name);
    pe_strncpy_u(record.display_name, display_name.c_str(), PE_NAME_MAX);
    pe_strncpy(record.auth_name, auth_name.c_str(), sizeof record.auth_name);
    pe_strncpy(record.auth_version, auth_version.c_str(), sizeof record.auth_version);
    pe_strncpy(record.text, text.c_str(), sizeof record.text);
    data.copy(reinterpret_cast<char*>(&record.data), sizeof record.data);
    record.status = status;
}

// What entries are ordered and matched by. Parts that a table does not use keep their defaults and
// so compare equal. The texts are borrowed from an entry or from the caller, so a key must not
// outlive them.
struct Pe_db_table::Key {
    int compare(const Key& other) const {
        // Type goes before code: {1, 9} comes before {2, 5}. The texts are compared only when both
        // numbers agree.
        if (type != other.type || code != other.code)
            return std::pair(type, code) < std::pair(other.type, other.code) ? -1 : 1;
        const int order = pe_strcmp_ci(synonym, other.synonym);
        return order != 0 ? order : pe_strcmp_ci(naming_system, other.naming_system);
    }

    int type = 0;
    int code = 0;
    const char* synonym = "";
    const char* naming_system = "";
};

bool Pe_db_table::is_about_objects() const {
    return kind_ == PE_DB_REC_OBJECT && (type_ & PE_DB_TYPES_ABOUT_OBJECTS);
}

bool Pe_db_table::is_catalogue() const {
    return kind_ == PE_DB_REC_OBJECT && type_ == PE_TYPE_AREAINFO;
}

Pe_db_table::Key Pe_db_table::key_of(const Pe_db_entry& entry) const {
    // The synonym is the first member of its form, so the data starts with its text.
    if (kind_ == PE_DB_REC_SYNONYM)
        return {.synonym = entry.data.data(), .naming_system = entry_naming_system(entry)};
    // Records about objects store their code first and their type second, while the key takes them
    // the other way round.
    return {is_about_objects() ? entry_number(entry, 1) : 0, entry.code()};
}

Pe_db_entry Pe_db_table::entry_of(const pe_db_record_t& record) const {
    // Code changes and deprecations get size 0 here and are raised to the 8 bytes of their two
    // numbers below. The same minimum keeps the second number readable for every other type.
    const std::size_t size = kind_ == PE_DB_REC_SYNONYM  ? sizeof record.data.synonym
                             : kind_ == PE_DB_REC_OBJECT ? pe_database_data_size(type_)
                                                         : 0;
    Pe_string data(reinterpret_cast<const char*>(&record.data),
                   std::max(size, sizeof record.data.codechange));
    return {record.name, record.display_name, record.auth_name, record.auth_version,
            record.text, std::move(data),     record.status};
}

void Pe_db_table::sort() {
    std::ranges::stable_sort(entries_, [this](const Pe_db_entry& a, const Pe_db_entry& b) {
        // Entries of the catalogue for the same object are ordered further by path and name;
        // elsewhere equal keys count as ties and keep their order.
        const int order = key_of(a).compare(key_of(b));
        return (order == 0 && is_catalogue() ? compare_catalogue_places(a, b) : order) < 0;
    });
}

template <class Test>
int Pe_db_table::position_where(Test test) const {
    const auto found = std::ranges::find_if(entries_, test);
    return found != entries_.end() ? int(found - entries_.begin()) : -1;
}

// The first position whose key is not below the given one, or `size()` when all are below. It
// holds only for sorted entries.
int Pe_db_table::lower_bound(const Key& key) const {
    const auto is_before = [&](const Pe_db_entry& entry) { return key_of(entry).compare(key) < 0; };
    return int(std::ranges::partition_point(entries_, is_before) - entries_.begin());
}

int Pe_db_table::position_of(const Key& key) const {
    const auto matches = [&](const Pe_db_entry& entry) { return key_of(entry).compare(key) == 0; };
    if (is_catalogue()) // what was appended is out of order
        return position_where(matches);
    // The bound is merely where the key would belong, so the entry there still has to match.
    const int position = lower_bound(key);
    return position < size() && matches(entries_[position]) ? position : -1;
}

int Pe_db_table::position_of_synonym(const pe_db_synonym_key_t& key) const {
    // Entries of one synonym lie together, so the scan starts where the name would begin and ends
    // at the first other name. Among them, the first whose naming system is selected wins.
    for (int i = lower_bound({.synonym = key.name}); i < size(); ++i) {
        const Key own = key_of(entries_[i]);
        if (pe_strcmp_ci(own.synonym, key.name) != 0)
            break;
        if (pe_naming_system_selects(key.naming_system, own.naming_system))
            return i;
    }
    return -1;
}

int Pe_db_table::search(const void* key, int key_kind, pe_db_record_t& record) const {
    // The key is viewed in every form it could have, but only the view that fits `key_kind` is
    // read below.
    const auto* code = static_cast<const int*>(key);
    const auto* pair = static_cast<const pe_db_type_code_t*>(key);
    const auto* names = static_cast<const pe_db_synonym_key_t*>(key);
    const auto is = [&](int kinds, int wanted_key) {
        return (kind_ & kinds) && key_kind == wanted_key;
    };

    // A key kind that this table does not support leaves the position at -1, and `index` then
    // reports failure. Names, new codes and actual names are not what entries are ordered by, so
    // those searches are linear and give the first match.
    int position = -1;
    if (is(PE_DB_REC_OBJECT | PE_DB_REC_DEPRECATED, PE_DB_KEY_CODE) ||
        is(PE_DB_REC_CODECHANGE, PE_DB_KEY_OLD_CODE)) {
        position = position_of({.code = *code});
    } else if (is(PE_DB_REC_OBJECT, PE_DB_KEY_TYPE_CODE)) {
        position = position_of({pair->type, pair->code});
    } else if (is(PE_DB_REC_OBJECT, PE_DB_KEY_NAME)) {
        position = position_where([key](const Pe_db_entry& entry) {
            return pe_strcmp_ci(entry.name.c_str(), static_cast<const char*>(key)) == 0;
        });
    } else if (is(PE_DB_REC_CODECHANGE, PE_DB_KEY_NEW_CODE)) {
        position = position_where(
            [code](const Pe_db_entry& entry) { return entry_number(entry, 1) == *code; });
    } else if (is(PE_DB_REC_SYNONYM, PE_DB_KEY_SYNONYM)) {
        position = position_of_synonym(*names);
    } else if (is(PE_DB_REC_SYNONYM, PE_DB_KEY_ACTUAL)) {
        position = position_where([names](const Pe_db_entry& entry) {
            return pe_strcmp_ci(entry_actual(entry), names->name) == 0 &&
                   pe_naming_system_selects(names->naming_system, entry_naming_system(entry));
        });
    }
    return index(position, record);
}

int Pe_db_table::index(int position, pe_db_record_t& record) const {
    // On failure the caller's record is left as it was.
    if (position < 0 || position >= size())
        return -1;
    entries_[position].copy_to(record);
    return 0;
}

void Pe_db_table::add(Pe_db_entry entry) {
    if (is_catalogue())
        entries_.push_back(std::move(entry));
    else
        update(std::move(entry));
}

void Pe_db_table::update(Pe_db_entry entry) {
    // For synonyms this key points into the entry's own data, so both the position and the place
    // are worked out before the entry is moved.
    const Key key = key_of(entry);
    if (const int position = position_of(key); position >= 0) {
        entries_[position] = std::move(entry);
    } else {
        // In the catalogue, `update` replaces the first entry for the object, or appends when
        // there is none.
        const int place = is_catalogue() ? size() : lower_bound(key);
        entries_.insert(entries_.begin() + place, std::move(entry));
    }
}

bool Pe_db_table::erase(const void* key) {
    const auto* text = static_cast<const char*>(key);
    const auto* numbers = static_cast<const int*>(key);
    // The key of a synonym is laid out like the record: the name at byte 0 and the naming system
    // at byte 160, after two names of 80. Records about objects take two numbers, type then code;
    // the others take one code.
    const int position =
        position_of(kind_ == PE_DB_REC_SYNONYM
                        ? Key{0, 0, text, text + offsetof(pe_db_data_t, synonym.naming_system)}
                    : is_about_objects() ? Key{numbers[0], numbers[1]}
                                         : Key{0, numbers[0]});
    if (position >= 0)
        entries_.erase(entries_.begin() + position);
    return position >= 0;
}
