#pragma once

// An example:
//
//     try {
//         throw Invalid_argument_exception("The width is negative.", Library::common);
//     } catch (const Exception& error) {
//         // code() is 3, what() "Invalid argument", and message() says what happened here.
//         report("%s: %s", error.what(), error.message().c_str());
//     }

#include <algorithm>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <exception>
#include <string>
#include <string_view>
#include <utility>

namespace Vorl_runtimecore::Common {

// The core library that raised an exception.
enum class Library : std::uint32_t {
    cim = 0,
    common = 4,
    geocoding = 5,
    geodatabase = 6,
    geometry = 7,
    hal = 8,
    labeling = 10,
    map_renderer = 11,
    dromik = 12,
};

// The base of every error of the runtime core.
//
// `what()` is a fixed label of the class and never holds the message: a handler that reports an
// error to somebody wants `message()` too, which may be empty.
class Exception : public std::exception {
public:
    Exception() = default;
    Exception(std::string message, Library source);

    // The message is `message` with `extra` directly behind it.
    Exception(std::string message, std::string_view extra, Library source);

    Exception(const Exception&) = default;
    Exception& operator=(const Exception& other);

    // Leaves `other` like a default-constructed exception.
    Exception(Exception&& other) noexcept;

    // Exchanges the values of the two.
    Exception& operator=(Exception&& other) noexcept;

    ~Exception() override;

    const char* what() const noexcept override;

    // The number of the condition; 0 for this base class.
    virtual std::int32_t code() const noexcept;

    const std::string& message() const noexcept { return message_; }
    Library source() const noexcept { return source_; }

protected:
    void set_code_(std::int32_t code) noexcept { code_ = code; }

private:
    void swap_(Exception& other) noexcept;

    std::string message_;
    std::int32_t code_ = 0;
    Library source_ = Library::common;
};

// A string literal as a template argument.
template <std::size_t Size>
struct Exception_label {
    constexpr Exception_label(const char (&literal)[Size]) { std::copy_n(literal, Size, text); }
    char text[Size];
};

// The exception class of one condition: a `Base` with a fixed code and label. It has the message
// constructors of its base and no default constructor.
template <class Base, std::int32_t Code, Exception_label Label>
class Coded_exception : public Base {
public:
    template <class First, class Second, class... More>
    requires std::constructible_from<Base, First, Second, More...>
    Coded_exception(First&& first, Second&& second, More&&... more)
        : Base(std::forward<First>(first), std::forward<Second>(second),
               std::forward<More>(more)...) {
        this->set_code_(Code);
    }

    const char* what() const noexcept override { return Label.text; }
};

using Null_ptr_exception = Coded_exception<Exception, 1, "Null pointer">;
using Null_value_exception = Coded_exception<Exception, 2, "Null value">;
using Invalid_argument_exception = Coded_exception<Exception, 3, "Invalid argument">;
using Not_implemented_exception = Coded_exception<Exception, 4, "Not implemented">;
using Out_of_range_exception = Coded_exception<Exception, 5, "Out of range">;
using Invalid_access_exception = Coded_exception<Exception, 6, "Invalid access range">;
using Illegal_state_exception = Coded_exception<Exception, 7, "Illegal state">;
using Not_found_exception = Coded_exception<Exception, 8, "Not found">;
using Exists_exception = Coded_exception<Exception, 9, "Exists">;
using Timeout_exception = Coded_exception<Exception, 10, "Timeout">;
using Regular_expression_exception = Coded_exception<Exception, 11, "Error in regular expression">;
using Property_not_supported_exception = Coded_exception<Exception, 12, "Property not supported">;
using No_permission_exception = Coded_exception<Exception, 13, "No permission">;
using File_exception = Coded_exception<Exception, 14, "File exception">;
using File_not_found_exception = Coded_exception<Exception, 15, "File not found">;
using Invalid_call_exception =
    Coded_exception<Exception, 16, "Can not call this method in this context">;
using IO_exception = Coded_exception<Exception, 17, "IO error exception">;
using User_cancelled_exception = Coded_exception<Exception, 18, "User cancelled exception">;
using Internal_error_exception = Coded_exception<Exception, 19, "Internal error exception">;
using Conversion_failed_exception = Coded_exception<Exception, 20, "Conversion failed exception">;

} // namespace Vorl_runtimecore::Common
