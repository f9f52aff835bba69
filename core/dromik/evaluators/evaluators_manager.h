#pragma once

#include "core/dromik/evaluators/azimuth_calculator.h"
#include "core/dromik/evaluators/directions_name_generator.h"
#include "core/dromik/evaluators/signpost_cache.h"

namespace Vorl_runtimecore::Dromik {

// An Evaluators_manager owns the evaluators that a style needs on a network, and turns them from
// leg to leg. It serves one thread.
class Evaluators_manager {
public:
    using Style = Directions_configuration::Style;

    // Throws Dromik_exception for a network without its length or road class attribute, and
    // std::runtime_error for a style or a time attribute that does not fit it.
    Evaluators_manager(const Style& style, const std::shared_ptr<Transportation_network>& network,
                       const Route_settings& settings, const Network_metric& metric);
    Evaluators_manager(const Evaluators_manager&) = delete;
    Evaluators_manager& operator=(const Evaluators_manager&) = delete;

    // Roads are called by their names in this language where they have one.
    void set_language(std::string language) { names_->set_language(std::move(language)); }

    // What the settings refer to must stay for as long as questions are asked.
    void update(const Evaluators_settings& settings);

    const Recognition_data::Evaluator_references& get_references() const { return references_; }
    const std::vector<std::string>& get_road_names() const { return names_->get_names(); }
    Attribute_units get_length_units() const { return length_units_; }

private:
    void attach_(std::unique_ptr<Evaluator_observer> evaluator);
    template <class Evaluator, class... Arguments>
    const Evaluator& add_(Arguments&&... arguments);

    void add_path_evaluators_(const Style& style, const Transportation_network_definition& network,
                              const std::string& time_attribute);
    void add_field_evaluators_(const Style& style, const std::vector<Source_directions>& sources);
    void add_stop_and_time_evaluators_();
    void add_junction_evaluators_(const Network_metric& metric);
    void add_signpost_evaluators_();
    void add_facts_(const Style& style);

    const std::map<std::string, std::int32_t> required_keys_ =
        Recognition_data::get_required_keys();
    Attribute_units length_units_{};
    std::optional<Evaluators_settings> leg_;
    std::optional<Directions_name_generator> names_;
    std::optional<Azimuth_calculator> azimuths_;
    Signpost_cache signposts_;
    const Evaluator_base* base_name_ = nullptr;
    const Evaluator_base* from_valency_ = nullptr;

    // Each reads only those before it.
    std::vector<std::unique_ptr<Evaluator_observer>> evaluators_;
    Recognition_data::Evaluator_references references_; // the required ones first
};

} // namespace Vorl_runtimecore::Dromik
