#pragma once

#include "core/dromik/text/text_generator_factory.h"

#include <mutex>

namespace Vorl_runtimecore::Dromik {

struct Directions_stages;

// A Directions_wording is a language document, with the style that it names. It is read when it is
// first needed, and then serves any number of solves at once.
class Directions_wording {
public:
    // Throws Dromik_exception for an empty text.
    explicit Directions_wording(std::string json);
    ~Directions_wording();

    const std::string& get_json() const { return json_; }

    // These throw what reading the document or building the generator throws, at every call.
    const Directions_resources::Language& get_language() const;
    const Directions_configuration::Style& get_style() const;
    Shared_generator create_generator(std::string_view id) const;

    // Stages with this wording for a solve: some that another solve has given back, or new ones.
    std::unique_ptr<Directions_stages> take_stages(const Transportation_network_view& view,
                                                   const Route_settings& settings) const;
    void keep_stages(std::unique_ptr<Directions_stages> stages) const;

private:
    [[nodiscard]] std::unique_lock<std::mutex> load_() const;

    const std::string json_;
    mutable std::mutex mutex_; // guards what follows
    mutable std::unique_ptr<Directions_resources::Language> language_;
    mutable std::unique_ptr<Directions_configuration::Style> style_;
    mutable std::optional<Text_generator_factory> factory_;
    mutable std::vector<std::unique_ptr<Directions_stages>> idle_stages_; // it never grows
};

// The error of directions without a language.
[[noreturn]] void throw_empty_directions_content();

} // namespace Vorl_runtimecore::Dromik
