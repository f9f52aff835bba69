#pragma once

#include "core/geometry/topology/strided_index_type_collection.h"

namespace Vorl_runtimecore::Geometry {

// Links the lists of a list container, newest first, through two fields of their records.
template <int Prev_field, int Next_field>
class Index_list_chain {
public:
    std::int64_t first() const { return first_; }
    static std::int64_t next(std::int64_t list) { return Pool::get_field(list, Next_field); }

    // For a record fresh from its pool.
    void add(std::int64_t list) {
        Pool::set_field(list, Next_field, first_);
        if (first_ != -1)
            Pool::set_field(first_, Prev_field, list);
        first_ = list;
    }

    void remove(std::int64_t list) {
        const std::int64_t before = Pool::get_field(list, Prev_field), after = next(list);
        if (before == -1)
            first_ = after;
        else
            Pool::set_field(before, Next_field, after);
        if (after != -1)
            Pool::set_field(after, Prev_field, before);
    }

private:
    using Pool = Strided_index_type_collection;

    std::int64_t first_ = -1;
};

} // namespace Vorl_runtimecore::Geometry
