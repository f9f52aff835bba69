/*
 * Passes each request on to one builder, which lives as long as the factory and so serves all its
 * requests.
 */
#include "core/dromik/text/text_generator_factory.h"

#include "core/dromik/text/generator_builder.h"

namespace Vorl_runtimecore::Dromik {

Text_generator_factory::Text_generator_factory(const Directions_configuration::Style& style,
                                               const Directions_resources::Language& language)
    : builder_(std::make_unique<Generator_builder>(style, language)) {}

// Defined here, where Generator_builder is complete, as unique_ptr needs for deletion.
Text_generator_factory::~Text_generator_factory() = default;

Shared_generator Text_generator_factory::create(std::string_view id) {
    return builder_->build_string(id);
}

} // namespace Vorl_runtimecore::Dromik
