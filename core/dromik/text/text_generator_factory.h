#pragma once

#include "core/dromik/styles/directions_configuration.h"
#include "core/dromik/text/directions_resources.h"
#include "core/dromik/text/text_generator.h"

namespace Vorl_runtimecore::Dromik {

class Generator_builder;

// A Text_generator_factory turns the rules of a language into generators, and builds each only
// once. It is for one thread at a time.
class Text_generator_factory {
public:
    // The style and the language must outlive the factory.
    Text_generator_factory(const Directions_configuration::Style& style,
                           const Directions_resources::Language& language);
    ~Text_generator_factory();

    // The generator of the language's string `id`. Throws std::runtime_error if that is missing,
    // empty or faulty, or if something is that it refers to.
    Shared_generator create(std::string_view id);

private:
    std::unique_ptr<Generator_builder> builder_;
};

} // namespace Vorl_runtimecore::Dromik
