#pragma once

#include "core/common/json_string_writer.h"

#include <initializer_list>
#include <string_view>
#include <utility>

// What the tables of the built-in styles share. A row says which styles it belongs to.
namespace Vorl_runtimecore::Dromik::Built_in_styles {

using Styles = unsigned;
inline constexpr Styles desktop = 1;
inline constexpr Styles navigation = 2;
inline constexpr Styles campus = 4;
inline constexpr Styles roads = desktop | navigation;
inline constexpr Styles all = roads | campus;

// A Style_writer writes the document of one built-in style.
class Style_writer {
public:
    // A member with an empty value is left out.
    using Members = std::initializer_list<std::pair<std::string_view, std::string_view>>;

    explicit Style_writer(Styles style) : style_(style) {}

    bool is(Styles styles) const { return (style_ & styles) != 0; }

    // The id of a string that the road styles share: navigation has a prefix for it.
    std::string road_id(std::string_view stem, std::string_view ending = {}) const {
        return std::string(is(navigation) ? "mob" : "").append(stem).append(ending);
    }

    // The id of a string that each style words for itself.
    std::string own_id(std::string_view stem, std::string_view ending = {}) const {
        return (is(campus) ? "campus" : "") + road_id(stem, ending);
    }

    // `write_rest()` adds the members that are no strings.
    template <class Write>
    void object(Members members, Write write_rest) {
        json_.start_object();
        for (const auto& [name, value] : members) {
            if (!value.empty())
                member(name).add_string(value);
        }
        write_rest();
        json_.end_object();
    }
    void object(Members members) {
        object(members, [] {});
    }

    template <class Write>
    void object_member(std::string_view name, Write write_members) {
        member(name);
        object({}, write_members);
    }

    template <class Write>
    void array_member(std::string_view name, Write write_elements) {
        member(name).start_array();
        write_elements();
        json_.end_array();
    }

    // Calls `write(row)` for the rows that belong to the style.
    template <class Rows, class Write>
    void each(const Rows& rows, Write write) {
        for (const auto& row : rows) {
            if (is(row.styles))
                write(row);
        }
    }

    template <class Rows, class Write>
    void array_member(std::string_view name, const Rows& rows, Write write) {
        array_member(name, [&] { each(rows, write); });
    }

    // These two write nothing for an empty value.
    void parameter(std::string_view name, std::string_view value) {
        if (!value.empty())
            object({{"name", name}, {"value", value}});
    }
    void resource(std::string_view key, std::string_view id) {
        if (!id.empty())
            object({{"key", key}, {"stringId", id}});
    }

    // Begins a member, whose value the caller adds.
    Common::JSON_string_writer& member(std::string_view name) {
        json_.add_field_name(name);
        return json_;
    }

    std::string get_document() const { return json_.get_JSON_string(); }

private:
    Styles style_;
    Common::JSON_string_writer json_;
};

// The facts, recognizers, conflicts and evaluators.
void write_recognition(Style_writer& writer);

void write_tokens(Style_writer& writer);

} // namespace Vorl_runtimecore::Dromik::Built_in_styles
