#pragma once

#include "core/dromik/evaluators/azimuth_calculator.h"
#include "core/dromik/evaluators/field_evaluators.h"
#include "core/dromik/evaluators/fix_unnamed_plugin.h"

namespace Vorl_runtimecore::Dromik {

// A Directions_name_generator names the roads of a leg, those that meet it, and its junctions. A
// position counts a road's names from the primary one.
class Directions_name_generator {
public:
    using Name = Road_name;

    static constexpr char s_name_evaluator[] = "NAME";
    static constexpr char s_alt_name_evaluator[] = "ALT_NAME";
    static constexpr char s_fix_unnamed_plugin[] = "FixUnnamed";

    // The widest road is one of two carriageways, in the units of the lengths.
    // Throws std::runtime_error unless the style has a primary name, and its alternative ones are
    // numbered without a gap.
    Directions_name_generator(const Style_attributes& attributes,
                              const std::vector<Source_directions>& sources,
                              std::optional<Fix_unnamed_plugin> plugin, double widest_road);

    // The keys of the names, by position.
    const std::vector<std::string>& get_names() const { return names_; }

    // Names whose language begins with this code come first.
    void set_language(std::string language) { local_language_ = std::move(language); }

    // The path must stay for as long as it is asked about, and the evaluators answer for it
    // already.
    void update(const Traversal_result& path, const Evaluator_base& length,
                const Evaluator_base& road_class, Azimuth_calculator& azimuths);

    // Whether the record's road has no name, and passes for a part of the road around it.
    bool has_lent_name(int record) const { return are_nameless_.at(record); }

    const Name& generate_road_name(std::size_t position, int record) const;
    const Name& generate_adjacent_road_name(std::size_t position, int record, int adjacent);
    Name generate_intersection_name(std::size_t position, int record) const;

private:
    using Component_fields = std::vector<std::pair<Name::Component_type, Directed_field>>;

    template <class Read>
    Name read_name_(std::size_t position, Read read) const;
    Road_names read_record_names_(int record) const;
    void reorder_local_names_(Road_names& names) const;
    void unname_crossings_(const std::vector<double>& lengths, Azimuth_calculator& azimuths);
    bool is_met_(int record, int road);
    bool is_left_(int record, int road);
    bool has_name_of_(int record, int adjacent, int road);

    std::vector<std::string> names_;
    std::vector<Component_fields> fields_; // by position, up to the last that the network has
    std::optional<Fix_unnamed_plugin> plugin_;
    double widest_road_;
    std::string local_language_;

    const Traversal_result* path_ = nullptr;
    std::vector<Road_names> record_names_; // as many as there are fields
    std::vector<bool> are_nameless_;       // in the network
    std::map<std::pair<int, int>, Road_names> adjacent_names_;
};

// A Road_name_evaluator gives one part of one of the names of an edge or a junction.
class Road_name_evaluator final : public Evaluator_observer {
public:
    Road_name_evaluator(std::string key, Directions_name_generator& generator, std::size_t position,
                        Road_name::Component_type component)
        : Evaluator_observer(std::move(key), Value_type::string), generator_(generator),
          position_(position), component_(component) {}

    const std::string* find_edge_text(int record) const override {
        return &generator_.generate_road_name(position_, record).get_component(component_);
    }
    void get_edge_info(int record, std::string& text) const override {
        text = *find_edge_text(record);
    }
    void get_adjacent_info(int record, int adjacent, std::string& text) const override {
        text = generator_.generate_adjacent_road_name(position_, record, adjacent)
                   .get_component(component_);
    }
    void get_to_junction_info(int record, std::string& text) const override {
        text = generator_.generate_intersection_name(position_, record).get_component(component_);
    }

private:
    Directions_name_generator& generator_;
    std::size_t position_;
    Road_name::Component_type component_;
};

} // namespace Vorl_runtimecore::Dromik
