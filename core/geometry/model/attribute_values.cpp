/*
 * Stores and edits rows of attribute components, without x and y, in one flat array laid out by a
 * vertex description. Row r starts at r times the row size, and the description gives each
 * attribute's offset within a row. Changing the description therefore means building a new array
 * and carrying the shared values over, which `set` does when it meets an absent attribute. Spans
 * taken earlier from `row` must not be used after that.
 */
#include "core/geometry/model/attribute_values.h"

#include "core/geometry/model/geometry_exception.h"

#include <algorithm>

namespace Vorl_runtimecore::Geometry {

void check_ordinate(Semantics semantics, int ordinate) {
    if (ordinate < 0 || ordinate >= Vertex_description::get_component_count(semantics))
        throw_out_of_range_exception();
}

template <int Rows>
Attribute_values<Rows>::Attribute_values(const Vertex_description* description)
    : description_(description) {
    // With two rows the inline array holds 6 doubles: three components a row just fit, four need 8
    // and go to the heap. That block starts uninitialised, so the defaults must be filled in
    // below.
    if (Rows * row_size_() > few_values_.size())
        many_values_ = std::make_unique_for_overwrite<double[]>(Rows * row_size_());
    set_defaults();
}

template <int Rows>
Attribute_values<Rows>& Attribute_values<Rows>::operator=(const Attribute_values& other) {
    // Takes on the other's layout first, so that both spans have the same length when the values
    // are copied.
    if (description_ != other.description_)
        *this = Attribute_values(other.description_);
    if (this != &other)
        std::ranges::copy(other.all_(), all_().begin());
    return *this;
}

template <int Rows>
void Attribute_values<Rows>::assign_description(const Vertex_description* description) {
    Attribute_values result(description);
    // Skips the position, which has no place in these rows. Attributes new to `description` keep
    // the defaults already in `result`; those it lacks are dropped.
    for (const Semantics semantics : description->get_attributes().subspan(1)) {
        if (!description_->has_attribute(semantics))
            continue;
        for (int r = 0; r < Rows; ++r) {
            std::copy_n(&row(r)[offset_(semantics)],
                        Vertex_description::get_component_count(semantics),
                        &result.row(r)[result.offset_(semantics)]);
        }
    }
    *this = std::move(result);
}

template <int Rows>
double Attribute_values<Rows>::get(int index, Semantics semantics, int ordinate) const {
    check_ordinate(semantics, ordinate);
    if (!description_->has_attribute(semantics))
        return Vertex_description::get_default_value(semantics);
    return row(index)[offset_(semantics) + ordinate];
}

template <int Rows>
void Attribute_values<Rows>::set(int index, Semantics semantics, int ordinate, double value) {
    check_ordinate(semantics, ordinate);
    if (!description_->has_attribute(semantics))
        assign_description(
            Vertex_description_designer::get_merged_vertex_description(description_, semantics));
    row(index)[offset_(semantics) + ordinate] = value;
}

template <int Rows>
void Attribute_values<Rows>::set_defaults() {
    for (int r = 0; r < Rows; ++r)
        std::ranges::copy(description_->get_default_point_attributes_().subspan(2), row(r).begin());
}

template <int Rows>
bool Attribute_values<Rows>::equals(const Attribute_values& other, double tolerance) const {
    // Sharing one description means that both arrays have the same length and order.
    return description_ == other.description_ &&
           std::ranges::equal(all_(), other.all_(), [tolerance](double a, double b) {
               return equal_values(a, b, tolerance);
           });
}

template <int Rows>
std::int32_t Attribute_values<Rows>::hash(std::int32_t seed) const {
    for (const double value : all_())
        seed = hash_double(seed, value);
    return seed;
}

template class Attribute_values<1>;
template class Attribute_values<2>;

} // namespace Vorl_runtimecore::Geometry
