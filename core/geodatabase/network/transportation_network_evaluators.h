#pragma once

#include "core/geodatabase/network/network_index.h"
#include "core/geodatabase/network/transportation_network_view.h"

namespace Vorl_runtimecore::Geodatabase {

// The class identifiers by which assignments name the two evaluators that work at solve time. What
// any other evaluator gives is stored in the index.
inline constexpr char function_evaluator_clsid[] = "{92B433F5-556E-4A39-B674-D02213634CC4}";
inline constexpr char traffic_edge_evaluator_clsid[] = "{848AA108-2899-4830-9405-4B02AD3CD312}";

// A Transportation_network_evaluator computes the values of one attribute for one view.
class Transportation_network_evaluator {
public:
    using Edge_range = Transportation_network_view::Edge_range;
    using Time_usage = Transportation_network_view::Time_usage;

    virtual ~Transportation_network_evaluator() = default;

    virtual bool is_time_aware() const = 0;

    // For a junction, a turn or a directed edge, and for a part of an edge. Times are UTC.
    virtual Attribute_value get_value(std::int64_t eid) const = 0;
    Attribute_value get_value(const Edge_range& range) const;
    virtual Attribute_value get_value_at_time(std::int64_t eid, Common::Date_time,
                                              Time_usage) const {
        return get_value(eid);
    }
    virtual Attribute_value get_value_at_time(const Edge_range& range, Common::Date_time,
                                              Time_usage) const {
        return get_value(range);
    }

    virtual void set_parameter_value(const std::string& /*name*/, const Attribute_value&) {}
};

// Transportation_network_evaluators are the evaluators of one view, and know which one serves an
// element. Assignments that make no sense throw Transportation_network_corrupt_exception.
class Transportation_network_evaluators {
public:
    using Evaluator = Transportation_network_evaluator;
    using Network_index = Memory_mapped_network_index::Network_index;

    Transportation_network_evaluators(const Transportation_network_view& view,
                                      const Network_index& index);

    // Null when the element's value is stored. Edges are directed.
    const Evaluator* get_evaluator(Element_type type, std::int32_t attribute,
                                   std::int64_t eid) const {
        const bool against = type == Element_type::edge && eid % 2 == 0;
        const Cache& cache = caches_[attribute][against ? against_edges : int(type)];
        if (cache.shared || cache.by_source.empty()) [[likely]]
            return cache.shared;
        return find_by_source_(cache, type, eid);
    }

    bool are_all_values_stored(Element_type type, std::int32_t attribute) const;
    bool are_values_time_aware(Element_type type, std::int32_t attribute) const;

    void set_attribute_parameter_value(std::int32_t attribute, const std::string& name,
                                       const Attribute_value& value);

private:
    // A Cache finds the evaluators of one attribute on one kind of element.
    struct Cache {
        const Evaluator* shared = nullptr;       // set when all sources have the same
        std::vector<const Evaluator*> by_source; // empty when none has any
    };

    // The kinds are the element types, with edges meaning those along, and this one.
    static constexpr int against_edges = 3;

    const Evaluator* find_by_source_(const Cache& cache, Element_type type, std::int64_t eid) const;
    template <class Predicate>
    bool any_evaluator_(Element_type type, std::int32_t attribute, Predicate predicate) const;

    const Network_index& index_;
    std::vector<std::array<Cache, 4>> caches_;
    std::multimap<std::int32_t, std::unique_ptr<Evaluator>> evaluators_; // by attribute
};

} // namespace Vorl_runtimecore::Geodatabase
