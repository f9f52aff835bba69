#pragma once

#include "core/geocoding/plugins/plugin_support.h"

namespace Vorl_runtimecore::Geocoding {

// This method gives its first argument, if it has one.
class Plugin_NOP final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

// This method joins the texts of its arguments.
class Plugin_concatenate final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

// This method takes a text, a start and a length. A start of -1 is the end of the text, and a
// negative length counts backwards from the start.
class Plugin_substring final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;
};

// This method replaces each character of one list by the one at its place in a second, and deletes
// it where the second is too short. The lists are settings, or follow the text as arguments.
class Plugin_translate final : public Plain_plugin {
public:
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;

private:
    void read_settings_(Property_set& settings, const Field_positions&) override;

    std::wstring from_;
    std::wstring to_;
};

} // namespace Vorl_runtimecore::Geocoding
