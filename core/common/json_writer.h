#pragma once

#include "core/common/exception.h"

#include <cstdint>
#include <string_view>

namespace Vorl_runtimecore::Common {

// Takes a JSON document as a series of calls, so that a producer need not know where it goes.
//
// The root is an object or an array; inside an object every value follows its field name. A call
// that does not fit the document so far throws a JSON_exception and changes nothing. Texts are
// UTF-8. JSON has no NaN and no infinity: they become null.
class JSON_writer {
public:
    virtual ~JSON_writer() = default;

    // Drops what was written and begins a new document.
    virtual void reset() = 0;

    virtual void start_object() = 0;
    virtual void start_array() = 0;
    virtual void end_object() = 0;
    virtual void end_array() = 0;

    virtual void add_field_name(std::string_view name) = 0;

    virtual void add_string(std::string_view value) = 0;

    // With 17 significant digits, which read back as the same double.
    virtual void add_double(double value) = 0;

    // With `precision` significant digits, at least one and at most 17.
    virtual void add_double(double value, int precision) = 0;

    virtual void add_int64(std::int64_t value) = 0;
    virtual void add_int32(std::int32_t value) = 0;
    virtual void add_bool(bool value) = 0;
    virtual void add_null() = 0;

    // A field name and its value. A float is written as the double it widens to.
    void add_pair(std::string_view name, std::int32_t value) {
        add_field_name(name);
        add_int32(value);
    }
    void add_pair(std::string_view name, std::int64_t value) {
        add_field_name(name);
        add_int64(value);
    }
    void add_pair(std::string_view name, double value) {
        add_field_name(name);
        add_double(value);
    }
    void add_pair(std::string_view name, bool value) {
        add_field_name(name);
        add_bool(value);
    }
    void add_pair(std::string_view name, std::string_view value) {
        add_field_name(name);
        add_string(value);
    }
    void add_pair_null(std::string_view name) {
        add_field_name(name);
        add_null();
    }

    // A pointer would rather become a bool than a string_view; these two keep it from doing so.
    // The first throws Null_ptr_exception for a null pointer.
    void add_pair(std::string_view name, const char* value) {
        if (!value)
            throw Null_ptr_exception("", Library::common);
        add_pair(name, std::string_view(value));
    }
    void add_pair(std::string_view name, const void* value) = delete;
};

} // namespace Vorl_runtimecore::Common
