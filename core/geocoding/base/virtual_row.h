#pragma once

#include "core/geocoding/base/virtual_value.h"

#include <optional>

namespace Vorl_runtimecore::Geocoding {

class Symbol;

// A Data_field is one field of a virtual row: it has a text, and may know how to score an input.
class Data_field : public Virtual_value_host_client {
public:
    const std::string& get_name() const { return name_; }
    virtual bool get_text(std::wstring& out) = 0;

    // Makes `text` and `value` the host's input and computes the field's method. False, with
    // nothing changed, for a field without a method.
    bool score(std::wstring_view text, Variant value, double& out);

    // The grammar's symbol that is matched against this field; it is not owned.
    Symbol* get_mapped_symbol() const { return symbol_; }
    void set_mapped_symbol(Symbol* symbol) { symbol_ = symbol; }

    void set_host(Virtual_value_host* host) override;
    virtual std::unique_ptr<Data_field> clone() const = 0;

protected:
    // Keeps a copy of `method`, which may be null.
    Data_field(std::string name, const Virtual_value_method* method);

private:
    std::string name_;
    Symbol* symbol_ = nullptr;
    std::optional<Virtual_value_method> method_;
};

// The text of a Real_field is a column of the host's record.
class Real_field final : public Data_field {
public:
    Real_field(std::string name, std::size_t column, const Virtual_value_method* method)
        : Data_field(std::move(name), method), column_(column) {}

    bool get_text(std::wstring& out) override;
    std::unique_ptr<Data_field> clone() const override;

private:
    std::size_t column_;
};

// The text of a Virtual_field is the host's property of the same name, and empty without one.
class Virtual_field final : public Data_field {
public:
    Virtual_field(std::string name, const Virtual_value_method* method)
        : Data_field(std::move(name), method) {}

    bool get_text(std::wstring& out) override;
    std::unique_ptr<Data_field> clone() const override;
};

// A Get_geometry_method says where the geometry of a virtual row comes from.
class Get_geometry_method : public Virtual_value_host_client {
public:
    virtual bool get_geometry(std::shared_ptr<Geometry::Geometry>& out) = 0;
    virtual std::unique_ptr<Get_geometry_method> clone() const = 0;
};

// This method takes the geometry of the host's record.
class Get_db_geometry_method final : public Get_geometry_method {
public:
    bool get_geometry(std::shared_ptr<Geometry::Geometry>& out) override;
    std::unique_ptr<Get_geometry_method> clone() const override;
};

// This method computes the geometry by a value that it does not own. A result of another kind
// throws std::runtime_error.
class Get_virtual_geometry_method final : public Get_geometry_method {
public:
    explicit Get_virtual_geometry_method(Virtual_value_method* method) : method_(method) {}

    void set_host(Virtual_value_host* host) override;
    bool get_geometry(std::shared_ptr<Geometry::Geometry>& out) override;
    std::unique_ptr<Get_geometry_method> clone() const override;

private:
    Virtual_value_method* method_;
};

// A Virtual_row computes fields and a geometry from a record and a candidate's properties.
class Virtual_row {
public:
    virtual ~Virtual_row() = default;

    virtual std::size_t get_data_fields_count() const = 0;

    // Throws std::out_of_range beyond the count.
    virtual Data_field* get_data_field(std::size_t index) = 0;

    // Either may be null. The properties must live for as long as values are computed.
    virtual void set_data(std::shared_ptr<Database_record> record, Property_set* properties) = 0;

    virtual bool get_geometry2(std::shared_ptr<Geometry::Geometry>& out) = 0;

    // Makes the place of a reverse request the input.
    virtual void set_reverse_geometry(std::shared_ptr<Geometry::Geometry> geometry) = 0;
};

// This row hosts its own fields, and poses as a record whose columns are their texts.
class Virtual_row_impl final : public Virtual_row,
                               public Database_record,
                               public Virtual_value_host {
public:
    void add_data_field(std::unique_ptr<Data_field> field);
    void set_get_geometry_method(std::unique_ptr<Get_geometry_method> method);

    std::size_t get_data_fields_count() const override { return fields_.size(); }
    Data_field* get_data_field(std::size_t index) override;
    void set_data(std::shared_ptr<Database_record> record, Property_set* properties) override;
    bool get_geometry2(std::shared_ptr<Geometry::Geometry>& out) override {
        return get_geometry(out);
    }
    void set_reverse_geometry(std::shared_ptr<Geometry::Geometry> geometry) override;

    std::uint64_t get_id() const override { return record_ ? record_->get_id() : 0; }
    bool get_value(std::size_t column, std::wstring& out) override;
    bool get_geometry(std::shared_ptr<Geometry::Geometry>& out) override;

private:
    std::vector<std::unique_ptr<Data_field>> fields_;
    std::unique_ptr<Get_geometry_method> geometry_method_;
};

} // namespace Vorl_runtimecore::Geocoding
