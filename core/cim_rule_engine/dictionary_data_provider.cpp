/*
 * Builds the SELECT statements for a symbol dictionary and hands them to a Dictionary_database,
 * which it opens and owns. `set_database_source` must come first: it closes the old file, opens
 * the new one and reads its version. Until then, and after a failed open, the queries return empty
 * results. Lookups by key use cached statements, as their text varies only with the names of
 * fields and tables; the freer queries have theirs prepared anew.
 */
#include "core/cim_rule_engine/dictionary_data_provider.h"

#include "core/common/report.h"

namespace Vorl_runtimecore::Cim_rule_engine {

namespace {

// For "NAME", "ITEMS" and "ID" this gives "SELECT NAME FROM ITEMS WHERE ID = :value". SQLite
// numbers named parameters too, so binding by position reaches `:value` as parameter 1.
std::string select_by_key(const std::string& fields, const std::string& table,
                          const std::string& key_field) {
    return "SELECT " + fields + " FROM " + table + " WHERE " + key_field + " = :value";
}

} // namespace

bool Dictionary_data_provider::set_database_source(std::string path) {
    database_source_ = std::move(path);
    // Without a slash, npos + 1 wraps to 0 and the whole path is the name. Taking the folder off
    // first keeps a dot in it from being mistaken for that of the extension: "/v1.2/signs" gives
    // "signs".
    const std::string name = database_source_.substr(database_source_.find_last_of("/\\") + 1);
    database_file_name_ = name.substr(0, name.rfind('.'));
    database_version_ = invalid_database_version;
    // The database refuses to open while it holds a file, and `read_from_sqlite_data_source`
    // returns early while `opened_` is set, so both are reset before it is called.
    database_.close();
    opened_ = false;
    return read_from_sqlite_data_source();
}

bool Dictionary_data_provider::read_from_sqlite_data_source() {
    if (opened_)
        return true;
    opened_ = database_.open(database_source_);
    if (opened_)
        read_sqlite_database_version();
    else
        Common::report("Could not find or open Sqlite database %s", database_source_.c_str());
    return opened_;
}

void Dictionary_data_provider::read_sqlite_database_version() {
    std::string version = get_scalar_value("SELECT Version FROM DatabaseVersion");
    // A missing version is only reported: the file stays open and `database_version_` keeps its
    // value.
    if (version.empty())
        Common::report("Database is possibly corrupt. Could not determine version string");
    else
        database_version_ = std::move(version);
}

std::string Dictionary_data_provider::get_field_for_symbol(const std::string& value,
                                                           const std::string& key_field,
                                                           const std::string& field) {
    return value.empty() ? std::string() : get_content(field, table_items, key_field, value);
}

Texts Dictionary_data_provider::get_fields_for_symbol(const std::string& value,
                                                      const std::string& key_field,
                                                      const std::string& fields) {
    if (value.empty() || key_field.empty() || fields.empty())
        return {};
    auto rows = custom_query(select_by_key(fields, table_items, key_field), {value});
    return rows.empty() ? Texts() : std::move(rows.front());
}

Texts Dictionary_data_provider::get_label_tuple(const std::string& label_id) {
    const std::string fields = std::string(field_label_rules_symbol) + ", " +
                               field_label_rules_expression + ", " + field_label_rules_placement;
    auto rows =
        custom_query(select_by_key(fields, table_label_rules, field_label_rules_id), {label_id});
    return rows.size() == 1 ? std::move(rows.front()) : Texts();
}

std::string Dictionary_data_provider::get_content(const std::string& field,
                                                  const std::string& table,
                                                  const std::string& key_field,
                                                  const std::string& value) {
    std::string content;
    // An empty name would make a malformed statement, so nothing is asked and the result is empty.
    if (!field.empty() && !table.empty() && !key_field.empty())
        database_.execute_scalar_query(content,
                                       {select_by_key(field, table, key_field), {value}, true});
    return content;
}

std::string Dictionary_data_provider::get_scalar_value(std::string sql, Texts values) {
    std::string value;
    database_.execute_scalar_query(value, {std::move(sql), std::move(values)});
    return value;
}

std::vector<Texts> Dictionary_data_provider::custom_query(std::string sql, Texts values) {
    std::vector<Texts> rows;
    database_.execute_query(rows, {std::move(sql), std::move(values), true});
    return rows;
}

Texts Dictionary_data_provider::get_symbol_names(const std::string& where, Texts values) {
    Texts names;
    database_.execute_vector_query(names, {"SELECT NAME FROM ITEMS " + where, std::move(values)});
    return names;
}

// "CATEGORY" becomes "SELECT DISTINCT CATEGORY FROM ITEMS", and "SELECT NAME FROM CLASSES" becomes
// "SELECT DISTINCT NAME FROM CLASSES". The keyword is recognised only in capitals and at the very
// start.
Texts Dictionary_data_provider::get_unique_attribute_list(std::string text, Texts values) {
    constexpr std::string_view select = "SELECT ";
    if (!text.starts_with(select))
        text = "SELECT DISTINCT " + text + " FROM " + table_items;
    else if (!text.starts_with("SELECT DISTINCT "))
        text.insert(select.size(), "DISTINCT ");
    Texts found;
    database_.execute_vector_query(found, {std::move(text), std::move(values)});
    return found;
}

Texts Dictionary_data_provider::get_symbol_fields() {
    Texts names;
    database_.get_column_names(names, table_items);
    return names;
}

} // namespace Vorl_runtimecore::Cim_rule_engine
