#pragma once

#include "core/dromik/model/time_window_info.h"
#include "core/dromik/search/shortest_path_search.h"

namespace Vorl_runtimecore::Dromik {

class Network_locator;

// A Solve_setup is what the searches of one solve need, made from its settings. Making it checks
// the settings and locates their barriers and stops. It throws Dromik_exception once, with all the
// errors that it found.
class Solve_setup {
public:
    using Search_settings = Shortest_path_search::Search_settings;

    Solve_setup(const std::shared_ptr<Transportation_network>& network, Route_settings& settings);

    const Transportation_network_view& get_view() const { return *view_; }

    // Another one like that, for another thread.
    std::unique_ptr<Transportation_network_view> make_view() const;

    // Each cost attribute is listed once, and none has a start time.
    const Search_settings& get_search_settings() const { return search_settings_; }
    const Search_settings::Cost_attribute& get_impedance() const {
        return search_settings_.cost_attributes.front();
    }

    const Open_junctions& get_open_junctions() const { return open_junctions_; }
    const Time_window_info& get_time_windows() const { return time_windows_; }
    const Solve_conditions& get_warnings() const { return warnings_; }

private:
    // Findings gather the positions of offending items, and become one condition for each code.
    class Findings {
    public:
        void note(Solve_code code, std::size_t index);
        void append_to(Solve_conditions& conditions) const;

    private:
        std::map<Solve_code, std::vector<std::int32_t>> indexes_;
    };

    using Cost_adjustment = Transportation_network_view::Cost_adjustment;

    void initialize_attribute_parameter_values_();
    bool add_cost_attribute_(const std::string& name);
    void initialize_accumulate_attributes_();
    void initialize_restriction_attributes_();

    void initialize_barriers_(const std::shared_ptr<Transportation_network>& network);
    std::optional<std::vector<Cost_adjustment>>
    make_adjustments_(const Attribute_costs& values,
                      Transportation_network_view::Cost_adjustment_type type) const;
    void populate_point_barriers_info_(const Transportation_network_view& view,
                                       const Network_locator& locator);
    void add_point_barrier_(const Transportation_network_view& view, const Network_locator& locator,
                            const Point_barrier& barrier,
                            const std::vector<Cost_adjustment>& adjustments);
    template <class Barrier>
    void populate_complex_barriers_info_(const std::vector<Barrier>& barriers, Solve_code error,
                                         Solve_code warning);
    void add_complex_barrier_(const Complex_barrier& barrier,
                              const std::vector<Cost_adjustment>& adjustments);
    void perform_barrier_detour_search_(const Transportation_network_view& view);

    void initialize_stops_(bool has_impedance);
    void set_local_times_();
    void initialize_time_window_information_(double seconds_per_unit);

    const Transportation_network_definition& definition_;
    Route_settings& settings_;
    Solve_conditions errors_;
    Solve_conditions warnings_;
    Search_settings search_settings_;
    Transportation_network_view::Parameter_values parameter_values_;
    Transportation_network_view::Network_barriers barriers_;
    Transportation_network_view::Network_cost_adjustments adjustments_;
    std::vector<std::int64_t> touched_junctions_; // these two by any barrier
    std::vector<std::int64_t> touched_edges_;
    Open_junctions open_junctions_;
    std::vector<std::int32_t> restrictions_;
    std::shared_ptr<Transportation_network> network_;
    std::unique_ptr<const Transportation_network_view> view_;
    Time_window_info time_windows_;
};

} // namespace Vorl_runtimecore::Dromik
