#pragma once

#include <cstddef>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::Common {

class JSON_array;
class JSON_parser;

// A node of a JSON document that is held in memory as a tree.
//
// Containers share their children, also with their copies: a node may stand in several trees and
// outlive them, but never below itself. Trees of any depth are read, written and destroyed without
// recursion. Several threads may read a tree that nobody changes. All failures are JSON_exceptions.
class JSON_value {
public:
    // Single bits, so that one mask tests for several kinds.
    enum Value_type : std::int32_t {
        value_null = 0,
        value_object = 1,
        value_array = 2,
        value_string = 4,
        value_bool = 8,
        value_int32 = 16,
        value_int64 = 32,
        value_double = 64,
        value_undefined = 128,
    };

    virtual ~JSON_value() = default;

    // Tells which of the classes below the node is; the three kinds of number are JSON_numbers.
    virtual Value_type get_value_type() const { return value_undefined; }

    // Appends the node as compact text, written the way JSON_string_writer writes it.
    virtual void append_as_string(std::string& out) const = 0;

protected:
    JSON_value() = default;
    JSON_value(const JSON_value&) = default;
    JSON_value& operator=(const JSON_value&) = default;
};

class JSON_null final : public JSON_value {
public:
    Value_type get_value_type() const override { return value_null; }
    void append_as_string(std::string& out) const override;
};

class JSON_bool final : public JSON_value {
public:
    explicit JSON_bool(bool value) : value_(value) {}
    explicit JSON_bool(const void*) = delete;

    Value_type get_value_type() const override { return value_bool; }
    void append_as_string(std::string& out) const override;

    bool get_bool() const noexcept { return value_; }

private:
    bool value_;
};

class JSON_string final : public JSON_value {
public:
    // `value` is the text itself, in UTF-8, without quotes or escapes.
    explicit JSON_string(std::string value) : value_(std::move(value)) {}

    Value_type get_value_type() const override { return value_string; }
    void append_as_string(std::string& out) const override;

    const std::string& get_string() const noexcept { return value_; }

private:
    std::string value_;
};

// A number that keeps the type it was made with. It is read as that type or a wider one: an int64
// is never an int32, and a double never an integer, whatever its value.
class JSON_number final : public JSON_value {
public:
    explicit JSON_number(std::int32_t value) : type_(value_int32), integer_(value) {}
    explicit JSON_number(std::int64_t value) : type_(value_int64), integer_(value) {}
    explicit JSON_number(double value) : type_(value_double), double_(value) {}

    Value_type get_value_type() const override { return type_; }
    void append_as_string(std::string& out) const override;

    std::int32_t get_int32() const; // or JSON_object_expecting_value_int32_exception
    std::int64_t get_int64() const; // or JSON_object_expecting_integer_type_exception
    double get_double() const noexcept;

private:
    Value_type type_;
    union {
        std::int64_t integer_;
        double double_;
    };
};

// Values by name. Names are compared byte by byte; the members are in no particular order.
class JSON_object final : public JSON_value {
    struct Name_hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    using Pairs =
        std::unordered_map<std::string, std::shared_ptr<JSON_value>, Name_hash, std::equal_to<>>;

public:
    // Walks the members: `while (iterator.next())`. Valid until the object changes.
    //
    // Before the first `next` all else throws JSON_object_iterator_not_started_exception; past the
    // last member the getters throw JSON_object_iterator_is_finished_exception.
    class Iterator {
    public:
        // False once no member is left.
        bool next() noexcept;

        const std::string& get_current_key() const;
        const std::shared_ptr<JSON_value>& get_current_value() const;

        bool is_first() const;

        // True past the last member, not on it.
        bool is_last() const;

    private:
        friend JSON_object;
        explicit Iterator(const Pairs& pairs) : pairs_(&pairs), current_(pairs.begin()) {}

        const Pairs* pairs_;
        Pairs::const_iterator current_;
        bool started_ = false;
    };

    JSON_object() = default;

    // Reads a document whose root is an object; of members with the same name the last counts.
    // Throws what JSON_parser throws, and JSON_parser_invalid_token_exception for an array.
    explicit JSON_object(std::string_view text);
    explicit JSON_object(std::istream& in);

    // Reads the object at whose start the parser stands, or the root if it has not begun, and
    // leaves it on the object's end. Throws JSON_object_expecting_start_object_exception if there
    // is something else.
    explicit JSON_object(JSON_parser& parser);

    JSON_object(const JSON_object&) = default;
    JSON_object(JSON_object&&) = default;
    JSON_object& operator=(const JSON_object&) = default;
    JSON_object& operator=(JSON_object&&) = default;
    ~JSON_object() override;

    Value_type get_value_type() const override { return value_object; }
    void append_as_string(std::string& out) const override;

    // Replaces `out` with the compact text.
    void to_JSON_string(std::string& out) const;

    std::size_t size() const noexcept { return pairs_.size(); }
    bool has_pair(std::string_view name) const { return pairs_.contains(name); }
    Iterator get_iterator() const { return Iterator(pairs_); }

    // Every getter throws JSON_object_key_not_found_exception for a missing member, and for one of
    // the wrong kind the JSON_object_expecting_... exception of the kind it wants. None returns a
    // null pointer.
    const std::shared_ptr<JSON_value>& get_JSON_value(std::string_view name) const;
    const std::shared_ptr<JSON_value>& operator[](std::string_view name) const {
        return get_JSON_value(name);
    }

    // A null member gives a new empty container, which is not stored.
    std::shared_ptr<JSON_object> get_JSON_object(std::string_view name) const;
    std::shared_ptr<JSON_array> get_JSON_array(std::string_view name) const;

    // Numbers are read as JSON_number reads them. A string counts too if all of it is a number
    // that fits the type, and as a double null is NaN.
    std::int32_t get_int32(std::string_view name) const;
    std::int64_t get_int64(std::string_view name) const;
    double get_double(std::string_view name) const;

    const std::string& get_string(std::string_view name) const;
    bool get_bool(std::string_view name) const;

    // Adds the member or replaces its value. A null pointer removes it.
    void put_pair(std::string name, std::shared_ptr<JSON_value> value);
    void put_pair_int32(std::string name, std::int32_t value);
    void put_pair_int64(std::string name, std::int64_t value);
    void put_pair_double(std::string name, double value);
    void put_pair_string(std::string name, std::string value);
    void put_pair_bool(std::string name, bool value);

    // The member's value, or a null pointer if there was no such member.
    std::shared_ptr<JSON_value> remove_pair(std::string_view name);

private:
    Pairs pairs_;
};

// Values in a row.
class JSON_array final : public JSON_value {
    using Elements = std::vector<std::shared_ptr<JSON_value>>;

public:
    // Walks the elements in their order, by the rules of JSON_object::Iterator.
    class Iterator {
    public:
        bool next() noexcept;
        const std::shared_ptr<JSON_value>& get_current_value() const;
        bool is_first() const;
        bool is_last() const;

    private:
        friend JSON_array;
        explicit Iterator(const Elements& elements) : elements_(&elements) {}

        const Elements* elements_;
        std::size_t current_ = 0;
        bool started_ = false;
    };

    JSON_array() = default;

    // The constructors read like those of JSON_object. All three throw
    // JSON_object_expecting_start_array_exception if there is something else than an array.
    explicit JSON_array(std::string_view text);
    explicit JSON_array(std::istream& in);
    explicit JSON_array(JSON_parser& parser);

    JSON_array(const JSON_array&) = default;
    JSON_array(JSON_array&&) = default;
    JSON_array& operator=(const JSON_array&) = default;
    JSON_array& operator=(JSON_array&&) = default;
    ~JSON_array() override;

    Value_type get_value_type() const override { return value_array; }
    void append_as_string(std::string& out) const override;

    // Replaces `out` with the compact text.
    void to_JSON_string(std::string& out) const;

    std::size_t size() const noexcept { return elements_.size(); }
    Iterator get_iterator() const { return Iterator(elements_); }

    // The getters convert and throw like those of JSON_object; past the end they throw
    // JSON_object_index_out_of_range_exception.
    const std::shared_ptr<JSON_value>& get_JSON_value(std::size_t index) const;
    const std::shared_ptr<JSON_value>& operator[](std::size_t index) const {
        return get_JSON_value(index);
    }
    std::int32_t get_int32(std::size_t index) const;
    std::int64_t get_int64(std::size_t index) const;
    double get_double(std::size_t index) const;
    const std::string& get_string(std::size_t index) const;
    bool get_bool(std::size_t index) const;

    // Replaces the element; past the end it is appended, after nulls for the places between. A null
    // pointer does what `remove_element` does.
    void put_element(std::size_t index, std::shared_ptr<JSON_value> value);
    void put_element_int32(std::size_t index, std::int32_t value);
    void put_element_int64(std::size_t index, std::int64_t value);
    void put_element_double(std::size_t index, double value);
    void put_element_string(std::size_t index, std::string value);
    void put_element_bool(std::size_t index, bool value);

    // Takes the element out; the later ones move down. Past the end it throws like the getters.
    std::shared_ptr<JSON_value> remove_element(std::size_t index);

private:
    Elements elements_;
};

} // namespace Vorl_runtimecore::Common
