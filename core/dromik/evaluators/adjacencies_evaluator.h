#pragma once

#include "core/dromik/evaluators/evaluator_observer.h"

namespace Vorl_runtimecore::Dromik {

// An Adjacencies_evaluator lists the edges at a leg's junctions by their adjacent numbers, without
// the ways back along the route. At an edge it answers with those that leave the record's end, or
// with their count. An edge is restricted when one of the solve's restrictions holds on it or on
// the turn.
class Adjacencies_evaluator final : public Evaluator_observer {
public:
    Adjacencies_evaluator();

    // At the record's end.
    Numbers get_outgoing_adjacents(int record, bool unrestricted) const;

    // At the record's start; they are adjacents of the record before it.
    Numbers get_incoming_adjacents(int record, bool unrestricted) const;

    // Whether the record starts where one unrestricted edge comes in and two or more go on.
    bool starts_at_fork(int record) const;

    // Has the names and shapes at all of the leg's forks read together, by the next query.
    void announce_forks() const;

    void get_edge_info(int record, Numbers& adjacents) const override;
    void get_edge_info(int record, std::int32_t& count) const override;

private:
    struct Way {
        std::int32_t adjacent;
        std::optional<bool> is_restricted{}; // found out on first use
    };

    // Its ways lie together in `ways_`, first those that leave it.
    struct Junction {
        std::size_t first;
        std::size_t outgoing_count;
        std::size_t incoming_count;
    };

    struct Known_edge {
        bool is_outgoing;
        Source_object feature;
        Geodatabase::Edge_direction direction;
        std::int64_t eid;
    };

    void reset_() override;
    bool is_same_(const Known_edge& a, const Known_edge& b) const;
    const Junction& get_adjacencies_(int record) const;
    std::int64_t get_way_back_(int record) const;
    Numbers select_(int record, std::size_t first, std::size_t count, bool unrestricted) const;
    bool is_restricted_(int record, Way& way) const;
    bool is_restricted_adjacency_(int record, int adjacent) const;

    std::vector<std::int32_t> restrictions_;
    mutable bool has_announced_forks_ = false;
    mutable std::vector<std::optional<Junction>> junctions_; // by record
    mutable std::vector<Way> ways_;
    mutable std::vector<Known_edge> seen_;
};

// The attribute numbers of the restrictions that a leg's settings name.
std::vector<std::int32_t> get_restrictions_in_use(const Evaluators_settings& leg);

} // namespace Vorl_runtimecore::Dromik
