#pragma once

#include "core/geodatabase/base/row_value.h"
#include "core/geodatabase/definitions/item_definition.h"

#include <vector>

namespace Vorl_runtimecore::Geodatabase {

// A Domain limits the values of the fields that name it. Wherever it takes a value, one of another
// type than its own, or a null, throws Sqlite_mismatch_exception.
class Domain : public Item_definition {
public:
    enum class Merge_policy { sum_values = 0, area_weighted = 1, default_value = 2 };
    enum class Split_policy { geometry_ratio = 0, duplicate = 1, default_value = 2 };

    Value_type get_field_type() const { return field_type_; }
    const std::string& get_description() const { return description_; }
    void set_description(std::string text) { description_ = std::move(text); }
    Merge_policy get_merge_policy() const { return merge_policy_; }
    void set_merge_policy(Merge_policy policy) { merge_policy_ = policy; }
    Split_policy get_split_policy() const { return split_policy_; }
    void set_split_policy(Split_policy policy) { split_policy_ = policy; }

    virtual bool is_valid(const Row_value& value) const = 0;

    // Takes the other's type, description and allowed values, and keeps its own name, id and
    // policies. Throws Wrong_item_type_exception for the other kind of domain.
    virtual void assign_(const Domain& other);

    Catalog_dataset_fields get_catalog_dataset_fields_() const override {
        return {.properties = 1};
    }

protected:
    Domain() = default;
    Domain(std::string name, Value_type type)
        : Item_definition(std::move(name)), field_type_(type) {}
    Domain(const Domain&) = default;
    Domain(Domain&&) = default;
    Domain& operator=(const Domain&) = default;
    Domain& operator=(Domain&&) = default;

    void check_type_(const Row_value& value) const;

    // Everything here but the name.
    bool has_same_head_(const Domain& other) const;

    // From "DomainName" to "Owner".
    void write_head_(Xml_writer& writer) const;
    void read_head_(Xml_reader& reader);

private:
    Value_type field_type_ = Value_type::null;
    Merge_policy merge_policy_ = Merge_policy::default_value;
    Split_policy split_policy_ = Split_policy::default_value;
    std::string description_;
};

// A Coded_value_domain lists the allowed values, each with a name to show. It can be stored only
// for numbers, dates and strings.
class Coded_value_domain final : public Domain {
public:
    using Codes = std::vector<std::pair<Row_value, std::string>>;

    Coded_value_domain() = default;
    Coded_value_domain(std::string name, Value_type type) : Domain(std::move(name), type) {}

    Item_type get_item_type() const override { return Item_type::coded_value_domain; }

    // In the order in which they were added.
    Codes get_codes_and_values() const { return codes_; }

    // These throw Duplicate_code_exception and Missing_code_exception.
    void add_code(const Row_value& code, std::string name);
    void delete_code(const Row_value& code);

    // Adds those that are new, of which there may be very many.
    void add_new_codes(Codes codes);

    bool is_valid(const Row_value& value) const override;
    void assign_(const Domain& other) override;
    void write_(Xml_writer& writer, bool is_root) const override;
    void read_(Xml_reader& reader) override;

    bool operator==(const Coded_value_domain& other) const;

private:
    Codes codes_;
};

// A Range_domain allows the numbers or dates from a minimum to a maximum, both included.
class Range_domain final : public Domain {
public:
    Range_domain() = default;

    // The whole range of the type. Throws Invalid_type_for_domain_exception.
    Range_domain(std::string name, Value_type type);

    Item_type get_item_type() const override { return Item_type::range_domain; }

    Row_value get_min_value() const { return min_; }
    Row_value get_max_value() const { return max_; }

    // These throw Min_max_reversed_exception.
    void set_min_value(const Row_value& value);
    void set_max_value(const Row_value& value);

    bool is_valid(const Row_value& value) const override;
    void assign_(const Domain& other) override;
    void write_(Xml_writer& writer, bool is_root) const override;
    void read_(Xml_reader& reader) override;

    // Unlike a coded value domain's, the name compares without regard to case.
    bool operator==(const Range_domain& other) const;

private:
    void check_bound_(const Row_value& value) const;

    Row_value min_;
    Row_value max_;
};

} // namespace Vorl_runtimecore::Geodatabase
