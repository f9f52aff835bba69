#pragma once

#include "core/cim_rasterizer/json/fields.h"
#include "core/common/json_parser.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// Tells the log, once for each name, of a part of symbols that is not known here: the symbols are
// drawn without it or, if it is a layer or a pattern, not at all.
void report_unknown_part(const std::string& name);

// This reads the values that symbols are made of. Each function takes the parser standing on a
// value; those that return a flag give false for a value of the wrong kind.
class Value_reader {
public:
    // Moves a parser that has not begun to its first token. Throws std::invalid_argument unless
    // that starts an object.
    explicit Value_reader(Common::JSON_parser& parser);

    // Leaves the set as it is unless the value is an object of one of the types.
    void read_property_set(Property_set& set, Property_set_defs defs);

protected:
    using Token = Common::JSON_token;

    // Nothing for a field's name that is not in the table.
    using Outcome = std::optional<bool>;

    bool is_at_(Token token) const { return parser_.current_token() == token; }

    // Calls `read` with the name of each field that is not null, until it returns false. What it
    // leaves unread is skipped, so that the parser always ends on the closing brace.
    template <class Function>
    bool read_object_(Function read) {
        if (!is_at_(Token::start_object))
            return false;
        bool is_good = true;
        while (parser_.next_token() == Token::field_name) {
            const std::string name = parser_.current_string();
            if (parser_.next_token() != Token::value_null && is_good)
                is_good = read(std::string_view(name));
            parser_.skip_children();
        }
        return is_good;
    }

    // The same for each element of an array.
    template <class Function>
    bool read_array_(Function read) {
        if (!is_at_(Token::start_array))
            return false;
        bool is_good = true;
        while (parser_.next_token() != Token::end_array) {
            is_good = is_good && read();
            parser_.skip_children();
        }
        return is_good;
    }

    // The "type" of an object, without moving; empty if there is none.
    std::string peek_type_();

    bool read_(bool& value);
    bool read_(std::int32_t& value);
    bool read_(double& value);
    bool read_(std::string& value);
    bool read_(Color_RGBA& value);
    bool read_(Color_substitutions& value);
    bool read_(Geometry_ptr& value);
    bool read_(std::int32_t& value, const Literal_table& literals);

    template <class Enum>
    requires std::is_enum_v<Enum>
    bool read_(Enum& value, const Literal_table& literals) {
        auto number = static_cast<std::int32_t>(value);
        const bool is_good = read_(number, literals);
        value = static_cast<Enum>(number);
        return is_good;
    }

    // Any value gives a set, of unknown type if need be.
    template <class Set>
    bool read_(std::shared_ptr<Set>& set, Property_set_defs defs) {
        set = std::make_shared<Set>();
        read_property_set(*set, defs);
        return true;
    }

    template <class T>
    Outcome read_field_(std::string_view name, T& object, std::type_identity_t<Fields<T>> fields) {
        const auto field = std::ranges::find(fields, name, &Field<T>::name);
        if (field == fields.end())
            return {};
        return std::visit(
            [&]<class Value>(Value T::*member) {
                if constexpr (std::is_enum_v<Value>)
                    return this->read_(object.*member, *field->literals);
                else if constexpr (std::is_same_v<Value, std::int32_t>)
                    return field->literals ? this->read_(object.*member, *field->literals)
                                           : this->read_(object.*member);
                else
                    return this->read_(object.*member);
            },
            field->member);
    }

    Common::JSON_parser& parser_;

private:
    Property read_property_(const Property_def& def);
};

} // namespace Vorl_runtimecore::Cim_rasterizer
