#pragma once

#include "core/geocoding/base/property_set.h"

namespace Vorl_runtimecore::Geocoding {

// A Database_record is one row of a locator's reference data, or values that pose as one.
class Database_record {
public:
    virtual ~Database_record() = default;

    virtual std::uint64_t get_id() const = 0;
    virtual bool get_value(std::size_t column, std::wstring& out) = 0;
    virtual bool get_geometry(std::shared_ptr<Geometry::Geometry>& out) = 0;
};

// A Virtual_value_host is the context in which virtual values are computed: a record, the input
// being matched and a candidate's properties. What it lacks, it answers with false.
//
// Its clients point to it, so it stays where it is. It serves one thread at a time.
class Virtual_value_host {
public:
    Virtual_value_host() = default;
    Virtual_value_host(const Virtual_value_host&) = delete;
    Virtual_value_host& operator=(const Virtual_value_host&) = delete;
    virtual ~Virtual_value_host() = default;

    bool get_db_geometry(std::shared_ptr<Geometry::Geometry>& out) const {
        return record_ && record_->get_geometry(out);
    }
    bool get_db_value(std::size_t column, std::wstring& out) const {
        return record_ && record_->get_value(column, out);
    }

    // The input is the text or the reverse geometry, whichever was set last.
    bool get_input_value(Variant& out) const {
        out = input_;
        return true;
    }
    const Variant& get_input_value_ex() const { return input_ex_; }

    bool get_component(const std::string& name, Variant& out) const {
        return properties_ && properties_->get_property(name, out);
    }
    Property_set* get_current_properties() const { return properties_; }

    void do_set_input_value(std::wstring_view text, Variant value) {
        input_ = Variant(std::wstring(text));
        input_ex_ = std::move(value);
    }
    void do_set_reverse_geometry_value(std::shared_ptr<Geometry::Geometry> geometry) {
        input_ = Variant(std::move(geometry));
        input_ex_ = {};
    }

protected:
    std::shared_ptr<Database_record> record_;
    Property_set* properties_ = nullptr;
    Variant input_{L""};

private:
    Variant input_ex_;
};

// A Virtual_record_base is a host whose record and properties are set from outside.
class Virtual_record_base : public Virtual_value_host {
public:
    // Either may be null. The properties must live for as long as values are computed.
    void set_data(std::shared_ptr<Database_record> record, Property_set* properties) {
        record_ = std::move(record);
        properties_ = properties;
    }
};

// This is the base of all that is computed against a host. Its owner sets the host, on a clone too.
class Virtual_value_host_client {
public:
    virtual ~Virtual_value_host_client() = default;

    virtual void set_host(Virtual_value_host* host) { host_ = host; }
    Virtual_value_host* get_host() const { return host_; }

protected:
    // Throws Internal_error_exception when no host has been set.
    Virtual_value_host& required_host_() const;

private:
    Virtual_value_host* host_ = nullptr;
};

} // namespace Vorl_runtimecore::Geocoding
