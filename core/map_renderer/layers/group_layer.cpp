/*
 * Answers questions about a group's children and spreads the group's visibility and opacity down
 * to them. The loops run over the list that `layers` copies under the mutex, so children are
 * called with it released. A change goes to the base first and is then handed to the children; a
 * child that is itself a group does the same, and so it reaches the whole depth.
 */
#include "core/map_renderer/layers/group_layer.h"

#include "core/common/ascii.h"

#include <unordered_set>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// Adds the groups of a tree to `visited`; false as soon as one is there already.
bool flatten_tree_(std::unordered_set<const Group_layer*>& visited, const Group_layer& group) {
    // This stops both at a cycle, which would otherwise recurse without end, and at a group
    // reached by two paths.
    if (!visited.insert(&group).second)
        return false;
    for (const Layer_ptr& child : group.layers())
        if (const Group_layer* inner = as_group(*child); inner && !flatten_tree_(visited, *inner))
            return false;
    return true;
}

} // namespace

const Group_layer* as_group(const Layer& layer) {
    return layer.layer_type() == Layer::Type::group ? dynamic_cast<const Group_layer*>(&layer)
                                                    : nullptr;
}

std::vector<Layer_ptr> Group_layer::layers() const {
    const std::lock_guard lock(group_mutex_);
    return children_;
}

Layer_ptr Group_layer::get_layer_by_name(std::string_view name) const {
    for (const Layer_ptr& child : layers())
        if (Common::Ascii::equals_ignoring_case(child->name(), name))
            return child;
    return nullptr;
}

std::optional<Geometry::Envelope_2D> Group_layer::full_extent() const {
    Geometry::Envelope_2D extent;
    for (const Layer_ptr& child : layers())
        if (const auto part = child->full_extent())
            extent.merge(*part);
    // Still empty if there are no children or none of them has an extent.
    return extent.is_empty() ? std::nullopt : std::optional(extent);
}

void Group_layer::set_visible(bool visible) {
    Layer::set_visible(visible);
    hand_down_visibility_and_opacity_();
}

void Group_layer::set_opacity(float opacity) {
    Layer::set_opacity(opacity);
    hand_down_visibility_and_opacity_();
}

void Group_layer::set_group_visible_(bool visible) {
    Layer::set_group_visible_(visible);
    hand_down_visibility_and_opacity_();
}

void Group_layer::set_group_opacity_(float opacity) {
    Layer::set_group_opacity_(opacity);
    hand_down_visibility_and_opacity_();
}

void Group_layer::reset_group_values_() {
    Layer::reset_group_values_();
    hand_down_visibility_and_opacity_();
}

// Always both, since the effective visibility depends on the opacity.
void Group_layer::hand_down_visibility_and_opacity_() {
    for (const Layer_ptr& child : layers()) {
        child->set_group_opacity_(effective_opacity());
        child->set_group_visible_(effective_visible());
    }
}

bool Group_layer::check_self_referencing_(const Layer& layer) const {
    const Group_layer* candidate = as_group(layer);
    std::unordered_set<const Group_layer*> visited;
    // Both walks share one set. If A holds B and B is to be added again, the first walk leaves {A,
    // B} and the second fails at B, so the answer is true. A layer that is no group gives false
    // without a walk.
    return candidate && !(flatten_tree_(visited, *this) && flatten_tree_(visited, *candidate));
}

} // namespace Vorl_runtimecore::Map_renderer
