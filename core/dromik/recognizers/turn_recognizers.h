#pragma once

#include "core/dromik/evaluators/directions_rule.h"
#include "core/dromik/recognizers/maneuver_recognizer.h"

// The recognizers of turns, ramps, roundabouts and forks. One whose rule names something that the
// data lack never starts.
namespace Vorl_runtimecore::Dromik {

// A Rule_based_recognizer finds a maneuver or an event at each junction where its rule holds.
class Rule_based_recognizer final : public Maneuver_recognizer {
public:
    Rule_based_recognizer(std::string_view id, std::string_view rule, const Recognition_data& data,
                          Recognition_result::Result_type result_type)
        : Maneuver_recognizer(id, Type::rule_based),
          is_rule_created_(rule_.create(rule, data.get_references())), result_type_(result_type) {}

    void recognize_at(int record, Recognition_results& results) override;

private:
    bool start_() override { return is_rule_created_; }

    Directions_rule rule_;
    const bool is_rule_created_;
    const Result_type result_type_;
};

// A Sequence_recognizer makes one maneuver of each unbroken run of one road class.
class Sequence_recognizer final : public Maneuver_recognizer {
public:
    Sequence_recognizer(std::string_view id, Road_class road_class)
        : Maneuver_recognizer(id, Type::sequence), road_class_(road_class) {}

    void recognize_at(int record, Recognition_results& results) override;

private:
    bool start_() override;

    const Road_class road_class_;
    int run_end_ = 0; // the record after the last run
};

// A Double_turn_recognizer finds two turns with only one short road between them.
class Double_turn_recognizer final : public Maneuver_recognizer {
public:
    // The rule says what a turn is; the threshold is in the length attribute's units.
    Double_turn_recognizer(std::string_view id, std::string_view rule, double distance_threshold,
                           const Recognition_data& data)
        : Maneuver_recognizer(id, Type::double_turn),
          is_rule_created_(rule_.create(rule, data.get_references())),
          distance_threshold_(distance_threshold) {}

    void recognize_at(int record, Recognition_results& results) override;

    static Maneuver_type get_maneuver_type(double first_angle, double second_angle);

private:
    bool start_() override { return is_rule_created_; }

    Directions_rule rule_;
    const bool is_rule_created_;
    const double distance_threshold_;
};

// A Fork_recognizer finds where a road divides into several of its own class that run on within 45
// degrees of one another. Lanes of a highway that keep its name and have no sign are no fork.
class Fork_recognizer final : public Maneuver_recognizer {
public:
    Fork_recognizer(std::string_view id, std::string intersection_fact)
        : Maneuver_recognizer(id, Type::fork), intersection_fact_(std::move(intersection_fact)) {}

    void recognize_at(int record, Recognition_results& results) override;

private:
    bool start_() override;
    bool check_pre_requirements_(int record) const;
    std::vector<int> list_roads_of_same_class_(int record) const;
    int get_fork_roads_count_(int record, const std::vector<int>& roads) const;
    bool check_names_equal_(int record, int adjacent) const;

    const std::string intersection_fact_;
    const Evaluator_base* intersections_ = nullptr;
    const Evaluator_base* sides_ = nullptr;
    const Evaluator_base* angles_ = nullptr;
    const Evaluator_base* adjacencies_ = nullptr;
    const Evaluator_base* signposts_ = nullptr; // may stay null
};

} // namespace Vorl_runtimecore::Dromik
