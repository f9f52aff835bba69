#pragma once

#include "core/geocoding/base/plugin_method.h"
#include "core/geocoding/base/virtual_value_host.h"

namespace Vorl_runtimecore::Geocoding {

// A Virtual_value is a node of an expression in a locator's configuration.
class Virtual_value : public Virtual_value_host_client {
public:
    // These return false when there is no such value.
    virtual bool get_value(Variant& out) = 0;
    virtual bool get_value(std::wstring& out);

    // What the parser has attached to the value; only the input has any.
    virtual const Variant& get_value_ex() { return Variant::null(); }

    virtual std::unique_ptr<Virtual_value> clone() const = 0;
};

// This base gives a kind of value its `clone`.
template <class Kind>
class Virtual_value_impl : public Virtual_value {
public:
    std::unique_ptr<Virtual_value> clone() const override {
        return std::make_unique<Kind>(static_cast<const Kind&>(*this));
    }
};

// This value is a column of the host's record.
class Virtual_value_db final : public Virtual_value_impl<Virtual_value_db> {
public:
    explicit Virtual_value_db(std::size_t column) : column_(column) {}

    bool get_value(Variant& out) override;
    bool get_value(std::wstring& out) override;

private:
    std::size_t column_;
};

// This value is the text being matched, or the place of a reverse request.
class Virtual_value_input final : public Virtual_value_impl<Virtual_value_input> {
public:
    using Virtual_value::get_value;
    bool get_value(Variant& out) override;
    const Variant& get_value_ex() override;
};

// This value is a constant.
class Virtual_value_variant final : public Virtual_value_impl<Virtual_value_variant> {
public:
    explicit Virtual_value_variant(Variant constant) : constant_(std::move(constant)) {}

    using Virtual_value::get_value;
    bool get_value(Variant& out) override;

private:
    Variant constant_;
};

// This value is one of the host's properties, or a default where that is missing.
class Virtual_value_component final : public Virtual_value_impl<Virtual_value_component> {
public:
    explicit Virtual_value_component(std::string name, Variant default_value = {})
        : default_(std::move(default_value)), name_(std::move(name)) {}

    using Virtual_value::get_value;
    bool get_value(Variant& out) override;

private:
    Variant default_;
    std::string name_;
};

// This value is the result of a named search, which the parser keeps among the properties under
// the name with one or two dots before it. It has no text.
class Virtual_value_search final : public Virtual_value_impl<Virtual_value_search> {
public:
    Virtual_value_search(const std::string& name, bool two_dots)
        : key_((two_dots ? ".." : ".") + name) {}

    bool get_value(Variant& out) override;
    bool get_value(std::wstring&) override { return false; }

private:
    std::string key_;
};

// This value is the geometry of the host's record. It has no text.
class Virtual_value_geometry final : public Virtual_value_impl<Virtual_value_geometry> {
public:
    bool get_value(Variant& out) override;
    bool get_value(std::wstring&) override { return false; }
};

// This value is a call of a plug-in method, to which it is also the argument list. A copy has its
// own parameters and shares the method.
class Virtual_value_method final : public Virtual_value_impl<Virtual_value_method>,
                                   public Value_buffer {
public:
    Virtual_value_method() = default;
    Virtual_value_method(const Virtual_value_method& other);
    Virtual_value_method& operator=(const Virtual_value_method&) = delete;

    void set_method(std::shared_ptr<Plugin_method> method) { method_ = std::move(method); }
    void add_parameter(std::unique_ptr<Virtual_value> parameter);
    void set_host(Virtual_value_host* host) override;

    using Virtual_value::get_value;
    using Virtual_value::get_value_ex;
    bool get_value(Variant& out) override;

    // An index beyond the parameters throws std::out_of_range.
    std::size_t size() const override { return parameters_.size(); }
    void get_value(std::size_t index, Variant& out) override;
    const Variant& get_value_ex(std::size_t index) override;

private:
    Virtual_value& parameter_(std::size_t index) const;

    std::shared_ptr<Plugin_method> method_;
    std::vector<std::unique_ptr<Virtual_value>> parameters_;
};

} // namespace Vorl_runtimecore::Geocoding
