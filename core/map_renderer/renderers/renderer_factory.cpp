// The one place that knows every kind of renderer.

#include "core/map_renderer/military/dictionary_renderer.h"
#include "core/map_renderer/renderers/class_breaks_renderer.h"
#include "core/map_renderer/renderers/simple_renderer.h"
#include "core/map_renderer/renderers/temporal_renderer.h"
#include "core/map_renderer/renderers/unique_value_renderer.h"
#include "core/map_renderer/symbols/rest_json.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

// The temporal type has no name here, so neither a name nor JSON can ask for it; it is made by its
// enum value. The comparison is exact: "uniqueValue" is found, "UniqueValue" is not.
std::optional<Renderer_type> renderer_type_named(std::string_view name) {
    constexpr std::pair<std::string_view, Renderer_type> types[] = {
        {"simple", Renderer_type::simple},
        {"uniqueValue", Renderer_type::unique_value},
        {"classBreaks", Renderer_type::class_breaks},
        {"dictionary", Renderer_type::dictionary}};
    for (const auto& [known, type] : types)
        if (name == known)
            return type;
    return std::nullopt;
}

} // namespace

Renderer_type Renderer::type_from_string(std::string_view name) {
    if (const auto type = renderer_type_named(name))
        return *type;
    // An unknown name ends in an exception here, while `create` from a parser uses the table
    // directly and returns null instead.
    Rest_json::refuse("Unrecognized renderer type.");
}

Renderer_ptr Renderer::create(Renderer_type type) {
    switch (type) {
    case Renderer_type::simple:
        return Simple_renderer::create();
    case Renderer_type::unique_value:
        return Unique_value_renderer::create();
    case Renderer_type::class_breaks:
        return Class_breaks_renderer::create();
    case Renderer_type::dictionary:
        return Dictionary_renderer::create();
    case Renderer_type::temporal:
        return Temporal_renderer::create();
    }
    // Reached by a number outside the enumeration, such as Renderer_type(9), because each case
    // above returns.
    Rest_json::refuse("Invalid renderer type.");
}

Renderer_ptr Renderer::create(Common::JSON_parser& parser) {
    // Peeking does not move the parser, so `from_JSON` below can read the whole object from its
    // start, and a caller that gets null can try something else with it.
    const auto type = renderer_type_named(Rest_json::peek_type(parser));
    if (!type)
        return nullptr;
    // The renderer starts with its defaults, which stay for members that the text does not have.
    Renderer_ptr renderer = create(*type);
    renderer->from_JSON(parser);
    return renderer;
}

Renderer_ptr Renderer::create(std::string_view json) {
    auto parser = Common::JSON_parser::borrowing(json);
    return create(parser);
}

} // namespace Vorl_runtimecore::Map_renderer
