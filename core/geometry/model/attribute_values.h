#pragma once

#include "core/geometry/model/vertex_description.h"

#include <memory>
#include <span>
#include <utility>

namespace Vorl_runtimecore::Geometry {

// A vertex description with one or more rows of its components beyond x and y, as doubles: one row
// for a point, a lower and an upper one for an envelope, one for each end of a segment. Allocates
// nothing for z, m and an id.
template <int Rows>
class Attribute_values {
public:
    Attribute_values() = default;
    explicit Attribute_values(const Vertex_description* description);
    Attribute_values(const Attribute_values& other) { *this = other; }
    Attribute_values& operator=(const Attribute_values& other);

    // The source of a move is left without attributes.
    Attribute_values(Attribute_values&& other) noexcept { *this = std::move(other); }
    Attribute_values& operator=(Attribute_values&& other) noexcept {
        description_ = std::exchange(other.description_,
                                     Vertex_description_designer::get_default_description_2D());
        few_values_ = other.few_values_;
        many_values_ = std::move(other.many_values_);
        return *this;
    }

    const Vertex_description* description() const { return description_; }

    // Keeps the values of the attributes in both descriptions.
    void assign_description(const Vertex_description* description);

    std::span<double> row(int index) { return all_().subspan(index * row_size_(), row_size_()); }
    std::span<const double> row(int index) const {
        return all_().subspan(index * row_size_(), row_size_());
    }

    // One component of any attribute but the position, its default when absent. Both throw the
    // out-of-range error for an ordinate that the attribute doesn't have; `set` adds the attribute.
    double get(int row, Semantics semantics, int ordinate) const;
    void set(int row, Semantics semantics, int ordinate, double value);

    void set_defaults();
    bool equals(const Attribute_values& other, double tolerance) const;
    std::int32_t hash(std::int32_t seed) const;
    std::int64_t heap_size() const { return many_values_ ? all_().size_bytes() : 0; }

private:
    std::size_t row_size_() const { return description_->get_total_component_count() - 2; }
    std::span<double> all_() {
        return {many_values_ ? many_values_.get() : few_values_.data(), Rows * row_size_()};
    }
    std::span<const double> all_() const { return const_cast<Attribute_values*>(this)->all_(); }
    int offset_(Semantics semantics) const {
        return description_->get_point_attribute_offset_(
                   description_->get_attribute_index(semantics)) -
               2;
    }

    const Vertex_description* description_ =
        Vertex_description_designer::get_default_description_2D();
    std::array<double, 3 * Rows> few_values_{};
    std::unique_ptr<double[]> many_values_; // null while the values fit above
};

extern template class Attribute_values<1>;
extern template class Attribute_values<2>;

// Throws the out-of-range error unless the attribute has that component.
void check_ordinate(Semantics semantics, int ordinate);

} // namespace Vorl_runtimecore::Geometry
