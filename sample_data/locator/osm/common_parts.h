#pragma once

#include "sample_data/locator/description.h"

// What the locators of an extract have in common.
namespace Sample_data::Locator {

inline Input single_line_input() {
    return {"SingleLine", "Full address"};
}

inline std::vector<Input> address_inputs() {
    return {{"Address", "Street or place", true, {"Street"}},
            {"Postcode", "Postcode", false, {"ZIP", "Postal"}},
            {"City", "City"}};
}

// In reverse a candidate has no text and no type but those that its outputs make.
inline std::vector<Output> outputs_with(const std::vector<Output>& more,
                                        const Format& reverse_text = {},
                                        const std::string& reverse_type = {}) {
    std::vector<Output> outputs{
        {.name = "Score", .value = component("Score"), .type = Type::number, .reverse = false},
        {.name = "Match_addr", .value = component("Match_addr"), .format = reverse_text},
        {.name = "Addr_type",
         .value = component("Addr_type"),
         .format = reverse_type.empty() ? Format{} : Format{{constant(reverse_type)}}},
        {.name = "X", .value = component("X"), .type = Type::number},
        {.name = "Y", .value = component("Y"), .type = Type::number}};
    outputs.insert(outputs.end(), more.begin(), more.end());
    return outputs;
}

} // namespace Sample_data::Locator
