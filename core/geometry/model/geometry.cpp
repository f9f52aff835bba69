/*
 * Turns changes of attributes into changes of the vertex description: a new description is worked
 * out, then handed to the virtual `assign_vertex_description`, where the concrete class adapts its
 * data. Copying rests on virtual calls in the same way.
 */
#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geometry {

void Geometry::merge_vertex_description(const Vertex_description* description) {
    const Vertex_description* current = get_description();
    // Reassigns only when an attribute is missing, so repeating a merge costs just this test.
    if (!current->has_attributes_from(description))
        assign_vertex_description(
            Vertex_description_designer::get_merged_vertex_description(current, description));
}

bool Geometry::has_attribute(Semantics semantics) const {
    return get_description()->has_attribute(semantics);
}

void Geometry::add_attribute(Semantics semantics) {
    assign_vertex_description(
        Vertex_description_designer::get_merged_vertex_description(get_description(), semantics));
}

void Geometry::drop_attribute(Semantics semantics) {
    assign_vertex_description(Vertex_description_designer::remove_semantics_from_vertex_description(
        get_description(), semantics));
}

void Geometry::drop_all_attributes() {
    assign_vertex_description(Vertex_description_designer::get_default_description_2D());
}

std::unique_ptr<Geometry> Geometry::clone() const {
    // The new object has the same class, which `copy_to` requires of its destination.
    std::unique_ptr<Geometry> copy = create_instance();
    copy_to(*copy);
    return copy;
}

} // namespace Vorl_runtimecore::Geometry
