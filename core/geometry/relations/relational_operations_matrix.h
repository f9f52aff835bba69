#pragma once

#include "core/geometry/relations/relational_operations.h"

#include <array>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Geometry {

// The DE-9IM matrix of two geometries: the dimensions in which the interior, boundary and exterior
// of the first (rows) meet those of the second (columns).
//
// A pattern has nine characters, row by row: '0', '1' or '2' for that dimension, 'T' for any, 'F'
// for none, '*' for whatever there is.
class Relational_operations_matrix {
public:
    // Takes operands as `Relational_operations` does. Throws the invalid-call error for a malformed
    // pattern.
    static bool relate(const Geometry& a, const Geometry& b,
                       const std::shared_ptr<Spatial_reference>& reference,
                       std::string_view pattern, Progress_tracker* tracker);

    // For points, multipoints, polylines and polygons.
    static Relational_operations_matrix compute(const Geometry& a, const Geometry& b,
                                                double tolerance, Progress_tracker* tracker);

    // For a well-formed pattern.
    bool matches(std::string_view pattern) const;

    // The pattern of digits and 'F' that only this matrix matches.
    std::string to_string() const;

    // The named predicate that says exactly what the pattern does, else `unknown`.
    static Relation get_predefined_relation_(std::string_view pattern, int dimension_a,
                                             int dimension_b);

private:
    enum Part { interior, boundary, exterior };
    class Graph_operand;

    Relational_operations_matrix();

    void raise_(Part of_a, Part of_b, int dimension);
    void transpose_matrix_();

    // The whole of a geometry lies in one part of the other.
    void place_first_(const Geometry& a, Part of_b);
    void place_second_(Part of_a, const Geometry& b);

    void fill_for_points_(const Geometry& a, const Geometry& b, double tolerance);
    void fill_from_graph_(const Geometry& a, const Geometry& b, double tolerance,
                          Progress_tracker* tracker);

    std::array<int, 9> cells_; // -1 where they don't meet
};

} // namespace Vorl_runtimecore::Geometry
