#pragma once

#include "core/pe_rs/factory/record.h"
#include "core/pe_rs/support/memory.h"

// A record at the size that it needs.
struct Pe_db_entry {
    Pe_string name;
    std::basic_string<char16_t, std::char_traits<char16_t>, Pe_allocator<char16_t>> display_name;
    Pe_string auth_name;
    Pe_string auth_version;
    Pe_string text;
    Pe_string data; // the first bytes of a pe_db_data_t
    int status = 0;
    int line = 0; // of the file that it came from

    int code() const;
    // Leaves the database id 0.
    void copy_to(pe_db_record_t& record) const;
};

// One kind of records of one type, in memory, ordered by their keys: the code, the type and code of
// the object that they are about, or the synonym and naming system. What grows throws
// std::bad_alloc.
class Pe_db_table {
public:
    Pe_db_table(int type, int kind) : type_(type), kind_(kind) {}

    Pe_db_entry entry_of(const pe_db_record_t& record) const;

    // After a change to these, `sort` is due. It keeps equal entries in their order.
    Pe_vector<Pe_db_entry>& entries() { return entries_; }
    const Pe_vector<Pe_db_entry>& entries() const { return entries_; }
    void sort();

    // As the `search` and `index` of a database.
    int search(const void* key, int key_kind, pe_db_record_t& record) const;
    int index(int position, pe_db_record_t& record) const;
    int size() const { return int(entries_.size()); }

    // `add` and `update` replace the entry with the same key or add one, but an object may be in
    // the catalogue many times, so there `add` always appends.
    void add(Pe_db_entry entry);
    void update(Pe_db_entry entry);
    // `key` is that of `pe_database_delrec`. False when there is no such entry.
    bool erase(const void* key);

private:
    struct Key;

    Key key_of(const Pe_db_entry& entry) const;
    bool is_about_objects() const;
    bool is_catalogue() const;
    int lower_bound(const Key& key) const;
    int position_of(const Key& key) const; // -1 for none, as of the next two
    int position_of_synonym(const pe_db_synonym_key_t& key) const;
    template <class Test>
    int position_where(Test test) const;

    int type_;
    int kind_;
    Pe_vector<Pe_db_entry> entries_;
};

// The place of a kind among a type's four tables; -1 for anything else.
constexpr int pe_db_kind_position(int kind) {
    return kind == 1 ? 0 : kind == 2 ? 1 : kind == 4 ? 2 : kind == 8 ? 3 : -1;
}
