#pragma once

#include "core/dromik/evaluators/evaluator_observer.h"

// The evaluators that read their answers straight from a leg's records and its network.
namespace Vorl_runtimecore::Dromik {

class Records_count_evaluator final : public Evaluator_observer {
public:
    Records_count_evaluator()
        : Evaluator_observer(Recognition_data::s_records_count_evaluator, Value_type::int32) {}

    void get_table_info(std::int32_t& count) const override { count = get_record_count_(); }
};

// A Sid_evaluator gives the index of a feature's source, or -1.
class Sid_evaluator final : public Evaluator_observer {
public:
    Sid_evaluator() : Evaluator_observer(Recognition_data::s_sid_evaluator, Value_type::int32) {}

    void get_edge_info(int record, std::int32_t& source) const override {
        source = get_record_(record).edge_source.source_object.source_index;
    }
    void get_adjacent_info(int record, int adjacent, std::int32_t& source) const override {
        source = get_path_().get_adjacent_edge_source_info(record, adjacent).source_index;
    }
    void get_to_junction_info(int record, std::int32_t& source) const override {
        source = get_record_(record).junction_source.source_index;
    }
};

// An Oid_evaluator gives the object id of an edge's feature, or -1.
class Oid_evaluator final : public Evaluator_observer {
public:
    Oid_evaluator() : Evaluator_observer(Recognition_data::s_oid_evaluator, Value_type::int64) {}

    void get_edge_info(int record, std::int64_t& id) const override {
        id = get_record_(record).edge_source.source_object.object_id;
    }
    void get_adjacent_info(int record, int adjacent, std::int64_t& id) const override {
        id = get_path_().get_adjacent_edge_source_info(record, adjacent).object_id;
    }
};

// An Eid_evaluator gives the id of a directed edge, or -1.
class Eid_evaluator final : public Evaluator_observer {
public:
    Eid_evaluator() : Evaluator_observer(Recognition_data::s_eid_evaluator, Value_type::int64) {}

    void get_edge_info(int record, std::int64_t& edge) const override {
        edge = get_record_(record).edge_eid;
    }
    void get_adjacent_info(int record, int adjacent, std::int64_t& edge) const override {
        edge = get_path_().get_adjacent_edge_element_info(record, adjacent).eid;
    }
};

// A Position_difference_evaluator gives the fraction of its edge that a record covers.
class Position_difference_evaluator final : public Evaluator_observer {
public:
    Position_difference_evaluator()
        : Evaluator_observer(Recognition_data::s_position_difference_evaluator,
                             Value_type::float64) {}

    void get_edge_info(int record, double& fraction) const override {
        const Traversal_result_record& step = get_record_(record);
        fraction = step.edge_eid < 0 ? 0 : step.edge_to_position - step.edge_from_position;
    }
};

// An Edge_position_evaluator gives the position at which a record enters its edge, or leaves it.
class Edge_position_evaluator final : public Evaluator_observer {
public:
    Edge_position_evaluator(std::string key, double Traversal_result_record::*position)
        : Evaluator_observer(std::move(key), Value_type::float64), position_(position) {}

    void get_edge_info(int record, double& position) const override {
        position = get_record_(record).*position_;
    }

private:
    double Traversal_result_record::*position_;
};

// A Violated_restrictions_evaluator names what the route would rather have avoided.
class Violated_restrictions_evaluator final : public Evaluator_observer {
public:
    Violated_restrictions_evaluator()
        : Evaluator_observer(Recognition_data::s_restrictions, Value_type::null) {}

    void get_edge_info(int record, Texts& names) const override {
        names = get_record_(record).edge_restrictions;
    }
    void get_to_junction_info(int record, Texts& names) const override {
        names = get_record_(record).junction_restrictions;
    }
    void get_turn_info(int record, Texts& names) const override {
        names = get_record_(record).turn_restrictions;
    }
};

// A Road_class_evaluator gives an edge's Road_class. For the attribute -1 that is `unknown`.
class Road_class_evaluator final : public Evaluator_observer {
public:
    explicit Road_class_evaluator(std::int32_t attribute)
        : Evaluator_observer(Recognition_data::s_road_class_evaluator, Value_type::null),
          attribute_(attribute) {}

    void get_edge_info(int record, std::int32_t& road_class) const override;
    void get_adjacent_info(int record, int adjacent, std::int32_t& road_class) const override;

private:
    void reset_() override;
    std::int32_t read_(std::int64_t edge) const;

    std::int32_t attribute_;
    std::vector<std::int32_t> classes_; // by record
};

// A Cost_evaluator_ex gives the values of a cost attribute: lengths in its own units, and times in
// seconds, except those of adjacent edges. At an edge it gives what the whole record costs, its
// turn and its junction included. For the attribute -1 all are 0.
class Cost_evaluator_ex final : public Evaluator_observer {
public:
    Cost_evaluator_ex(std::string key, const Transportation_network_definition& definition,
                      std::int32_t attribute);

    void get_edge_info(int record, double& cost) const override;
    void get_adjacent_info(int record, int adjacent, double& cost) const override;
    void get_stop_info(int stop, double& added_cost) const override;

private:
    void reset_() override;

    std::int32_t attribute_;
    std::string attribute_name_;
    double factor_ = 1;
    int accumulated_index_ = -1;
};

// A Cumulative_length_evaluator gives the length of the whole route up to the start of a record.
// One record past the last stands for the leg's end.
class Cumulative_length_evaluator final : public Evaluator_observer {
public:
    explicit Cumulative_length_evaluator(const Evaluator_base& length)
        : Evaluator_observer(Recognition_data::s_cumulative_length, Value_type::float64),
          length_(length) {}

    void get_edge_info(int record, double& length) const override { length = sums_.at(record); }

private:
    void reset_() override;

    const Evaluator_base& length_;
    std::vector<double> sums_;
};

// An Oneway_fact_evaluator says whether the solve's restrictions hold only against an edge.
class Oneway_fact_evaluator final : public Evaluator_observer {
public:
    Oneway_fact_evaluator()
        : Evaluator_observer(Recognition_data::s_one_way_evaluator, Value_type::null) {}

    void get_edge_info(int record, bool& is_oneway) const override;
    void get_adjacent_info(int record, int adjacent, bool& is_oneway) const override;

private:
    void reset_() override;
    bool is_oneway_(std::int64_t edge) const;

    std::vector<std::int32_t> restrictions_;
};

} // namespace Vorl_runtimecore::Dromik
