#pragma once

#include "core/cim_rule_engine/dictionary_database.h"

#include <mutex>

namespace Vorl_runtimecore::Cim_rule_engine {

// The file of a symbol dictionary has these tables, and the one row of DatabaseVersion(Version).

// A symbol, a part of one, the text symbol of a label, or a label's placement.
inline constexpr char table_items[] = "ITEMS";
inline constexpr char field_item_id[] = "ID";
inline constexpr char field_item_class[] = "CLASS"; // an ID of CLASSES
inline constexpr char field_item_category[] = "CATEGORY";
inline constexpr char field_item_name[] = "NAME";
inline constexpr char field_item_tags[] = "TAGS";       // keywords, separated by semicolons
inline constexpr char field_item_content[] = "CONTENT"; // CIM JSON
inline constexpr char field_item_key[] = "Key";         // by which rule engines ask for it

// IDs of label rules, separated by semicolons; "-1" stands for those of the default symbol.
inline constexpr char field_item_label_rules[] = "LabelRules";

// "Point Symbol", "Line Symbol" and "Polygon Symbol" have a meaning to the rule engines.
inline constexpr char table_classes[] = "CLASSES";
inline constexpr char field_classes_id[] = "ID";
inline constexpr char field_classes_name[] = "NAME";

// The symbol and the placement are IDs of ITEMS. The expression names attributes in brackets.
inline constexpr char table_label_rules[] = "LabelRules";
inline constexpr char field_label_rules_id[] = "ID";
inline constexpr char field_label_rules_symbol[] = "Symbol";
inline constexpr char field_label_rules_expression[] = "Expression";
inline constexpr char field_label_rules_placement[] = "Placement";

inline constexpr char invalid_database_version[] = "0000000000";

// A data provider is the one way to the file of a symbol dictionary. What is missing or cannot be
// read comes back empty. Names of tables and fields enter the SQL as they are; values are bound.
//
// The dictionary, its rule engine and its searches share it, and call it only under `lock`.
class Dictionary_data_provider {
public:
    [[nodiscard]] std::unique_lock<std::recursive_mutex> lock() { return std::unique_lock(mutex_); }

    const std::string& database_source() const { return database_source_; }

    // Without folder and extension.
    const std::string& database_file_name() const { return database_file_name_; }
    const std::string& database_version() const { return database_version_; }

    // `set_database_source` and `read_from_sqlite_data_source` tell whether the file is open, and
    // complain on standard error if it is not.
    bool set_database_source(std::string path);
    bool read_from_sqlite_data_source();
    void read_sqlite_database_version();

    // Of the first item whose `key_field` has the value. `fields` are separated by commas.
    std::string get_field_for_symbol(const std::string& value, const std::string& key_field,
                                     const std::string& field);
    Texts get_fields_for_symbol(const std::string& value, const std::string& key_field,
                                const std::string& fields);

    // Symbol, expression and placement; empty unless exactly one rule has the id.
    Texts get_label_tuple(const std::string& label_id);

    // Of the first row whose `key_field` has the value.
    std::string get_content(const std::string& field, const std::string& table,
                            const std::string& key_field, const std::string& value);

    // In the rest, `values` are those of the text's parameters.

    std::string get_scalar_value(std::string sql, Texts values = {});

    // Keeps the prepared statement for good, so the text must not vary with the data.
    std::vector<Texts> custom_query(std::string sql, Texts values = {});

    // `where` begins with its keyword, unless it is empty.
    Texts get_symbol_names(const std::string& where, Texts values = {});

    // The distinct values of a field of the items, or of a statement that begins with "SELECT ".
    Texts get_unique_attribute_list(std::string field_or_select, Texts values = {});

    // The columns of the items.
    Texts get_symbol_fields();

private:
    std::recursive_mutex mutex_;
    std::string database_source_;
    std::string database_file_name_;
    std::string database_version_ = invalid_database_version;
    Dictionary_database database_;
    bool opened_ = false;
};

using Dictionary_data_provider_ptr = std::shared_ptr<Dictionary_data_provider>;

} // namespace Vorl_runtimecore::Cim_rule_engine
