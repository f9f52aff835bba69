#pragma once

#include <concepts>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geodatabase {

class Field_definition;
class Table_definition;

// An Index_definition describes one index of a table or of an attributed relationship class.
class Index_definition {
public:
    enum class Index_type { ordinary = 0, unique = 1, primary_key = 2, spatial = 3 };

    Index_definition() = default;

    // The fields in key order. A table names an index that has no name.
    Index_definition(std::string name, Index_type type,
                     std::convertible_to<std::string> auto&&... fields)
        : type_(type), name_(std::move(name)), fields_{std::string(fields)...} {}

    Index_type get_type() const { return type_; }
    void set_type(Index_type type) { type_ = type; }
    bool is_spatial() const { return type_ == Index_type::spatial; }

    const std::string& get_name() const { return name_; }
    const std::vector<std::string>& get_fields() const { return fields_; }
    void add_field(std::string name) { fields_.push_back(std::move(name)); }

    // Whether the field is in the key, however either name is quoted or capitalised.
    bool covers(std::string_view field) const;

    // Puts a renamed field's name in the place of its former one.
    void field_renamed_(const Field_definition& field);

    // Takes a name that no index of the table has, such as "UX_Prcls_1"; a spatial index takes the
    // name of its R-tree. Throws Unnamed_table_exception.
    void auto_name(const Table_definition& table);

    // The names compare without regard to case, the fields exactly.
    bool operator==(const Index_definition& other) const;

private:
    Index_type type_ = Index_type::ordinary;
    std::string name_;
    std::vector<std::string> fields_;
};

// A name_equals tells whether a text, or anything with `get_name`, is the name that it holds,
// without regard to quotes and letter case.
class name_equals {
public:
    explicit name_equals(std::string_view name);

    bool operator()(std::string_view name) const;

    template <class Named>
    requires requires(const Named& named) { named.get_name(); }
    bool operator()(const Named& named) const { return (*this)(named.get_name()); }

private:
    std::string name_;
};

bool does_name_exist(const std::vector<Index_definition>& indexes, std::string_view name);

} // namespace Vorl_runtimecore::Geodatabase
