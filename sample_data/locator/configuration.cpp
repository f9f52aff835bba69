/*
 * Makes the values and elements of a configuration, each with just the members that its kind
 * needs, while the rest keep their defaults. Names are stored as plain text and not looked up
 * here, so a misspelt one goes unnoticed until the configuration is encoded.
 */
#include "sample_data/locator/configuration.h"

namespace Sample_data::Locator {

// The constructor leaves one empty value, which is then replaced, so a list may also be empty.
Property Property::array(std::string name, std::vector<std::string> values) {
    Property property(std::move(name), "");
    property.values = std::move(values);
    return property;
}

Value constant(std::string text, Type type) {
    return {.text = std::move(text), .type = type};
}

Value field(std::string name) {
    return {.kind = Value::Kind::field, .name = std::move(name)};
}

// A field without a name, which the encoder writes as number 0.
Value shape() {
    return {.kind = Value::Kind::field};
}

Value input() {
    return {.kind = Value::Kind::input};
}

Value call(std::string plugin, std::vector<Value> arguments, Properties properties) {
    return {.kind = Value::Kind::call,
            .name = std::move(plugin),
            .arguments = std::move(arguments),
            .properties = std::move(properties)};
}

// The fallback is kept as the text, which the encoder writes after the name and the type.
Value component(std::string name, std::string fallback, Type type) {
    return {.kind = Value::Kind::component,
            .name = std::move(name),
            .text = std::move(fallback),
            .type = type};
}

// The second element is the component "_2".
Value element(int number) {
    return component(std::to_string(number).insert(0, 1, '_'));
}

Value search(std::string name) {
    return {.kind = Value::Kind::search, .name = std::move(name)};
}

Value raw_search(std::string name) {
    return {.kind = Value::Kind::search, .name = std::move(name), .raw = true};
}

Element symbol(std::string name) {
    return {.text = std::move(name)};
}

Element literal(std::string text) {
    return {.kind = Element::Kind::literal, .text = std::move(text)};
}

// The backquotes stay part of the literal's text.
Element pattern(const std::string& expression) {
    return literal('`' + expression + '`');
}

Element switch_to(std::string input) {
    return {.kind = Element::Kind::input, .text = std::move(input)};
}

} // namespace Sample_data::Locator
