/*
 * Keeps a group's children in step with the map that the group is bound to. A new layer is bound,
 * given the group's values, put into the list, and then the map clears its drawables; on removal
 * the layer leaves the list first, and is unbound and reset last. Binding, pausing and unbinding
 * the group are passed on to the children that are a Layer_2D. The mutex guards only the list and
 * is released before the map or a child is called. A copy shares its plain layers with the source,
 * so it neither unbinds nor resets them.
 */
#include "core/map_renderer/layers/group_layer_2d.h"

#include "core/common/exception.h"
#include "core/map_renderer/map/map.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

[[noreturn]] void refuse_group_argument(const char* message) {
    throw Common::Invalid_argument_exception(message, Common::Library::map_renderer);
}

bool names_child(const std::vector<Layer_ptr>& children, int index) {
    return index >= 0 && index < std::ssize(children);
}

} // namespace

std::shared_ptr<Group_layer_2D>
Group_layer_2D::create(std::shared_ptr<Spatial_reference_status_callback> callback) {
    // `insert_` calls `shared_from_this`, so a group must be owned by a shared_ptr, as it is here
    // and in `copy`.
    return std::make_shared<Group_layer_2D>(Private_key{}, std::move(callback));
}

Group_layer_2D::Group_layer_2D(Private_key,
                               std::shared_ptr<Spatial_reference_status_callback> callback)
    : Layer_2D(std::move(callback), Type::group) {
    set_initialized_();
}

Group_layer_2D::Group_layer_2D(Private_key, const Group_layer_2D* source)
    : Layer(source), Layer_2D(source), is_copy_(true) {
    children_ = source->layers();
    // Nested groups are copied in turn, so later changes to the source's tree do not alter the
    // list in this copy.
    for (Layer_ptr& child : children_)
        if (as_group(*child))
            child = dynamic_cast<Group_layer&>(*child).copy();
}

Group_layer_2D::~Group_layer_2D() {
    if (is_copy_)
        return;
    if (bound_map()) {
        release_(children_);
        return;
    }
    // Children of a map that has died are unbound by their next one: this may be their own task.
    for (const Layer_ptr& child : children_)
        child->reset_group_values_();
}

std::shared_ptr<Group_layer> Group_layer_2D::copy() {
    return std::make_shared<Group_layer_2D>(Private_key{}, this);
}

void Group_layer_2D::insert_(const Layer_ptr& layer, std::optional<int> index) {
    if (!layer)
        refuse_group_argument("Layer cannot be null.");
    if (check_self_referencing_(*layer))
        refuse_group_argument("Group layer cannot contain itself");
    if (index && !names_child(layers(), *index))
        refuse_group_argument("Invalid index.");

    // Binding comes before any other change: if it fails, the exception leaves the list and the
    // layer's group values as they were. Without a map the layer goes in unbound, and
    // `on_bind_to_map_` sees to it later.
    const Map_binding_locker binding(shared_from_this());
    if (binding.locked()) {
        auto* child = dynamic_cast<Layer_2D*>(layer.get());
        if (!child || !child->bind_to_map_(binding.map()))
            throw Common::Internal_error_exception("Unable to bind layer to map.",
                                                   Common::Library::map_renderer);
    }
    // Set before the layer enters the list, so that nobody meets it there without them.
    layer->set_group_visible_(effective_visible());
    layer->set_group_opacity_(effective_opacity());
    layer->set_group_minimum_scale_(effective_minimum_scale());
    layer->set_group_maximum_scale_(effective_maximum_scale());
    {
        const std::lock_guard lock(group_mutex_);
        // The index is tested again because the mutex was free since the first test. If children
        // have gone meanwhile and it names none, the layer goes to the end, as it does without an
        // index.
        children_.insert(index && names_child(children_, *index) ? children_.begin() + *index
                                                                 : children_.end(),
                         layer);
    }
    if (binding.locked())
        binding.map()->clear_drawables();
}

void Group_layer_2D::remove_layer(int index) {
    std::unique_lock lock(group_mutex_);
    if (!names_child(children_, index))
        return;
    const Layer_ptr child = children_[index];
    children_.erase(children_.begin() + index);
    // `release_` calls the map and the child, which must not happen under this mutex.
    lock.unlock();
    release_({child});
}

void Group_layer_2D::move_layer(int from, int to) {
    if (from == to)
        return;
    {
        const std::lock_guard lock(group_mutex_);
        if (!names_child(children_, from) || !names_child(children_, to))
            refuse_group_argument("Invalid index.");
        const Layer_ptr child = children_[from];
        children_.erase(children_.begin() + from);
        // `to` is the final position. With A, B, C, D, moving 0 to 2 leaves B, C, D and then gives
        // B, C, A, D. The list is one shorter by now, so the highest `to` is its end, which is
        // still valid for inserting.
        children_.insert(children_.begin() + to, child);
    }
    if (const auto map = bound_map())
        map->clear_drawables();
}

void Group_layer_2D::clear() {
    std::unique_lock lock(group_mutex_);
    const std::vector<Layer_ptr> children = std::exchange(children_, {});
    lock.unlock();
    release_(children);
}

void Group_layer_2D::release_(const std::vector<Layer_ptr>& former_children) {
    if (is_copy_)
        return;
    if (const auto map = bound_map())
        map->drop_departed_drawables();
    // Resetting frees a former child from the visibility, opacity and scale range of the group it
    // has left.
    for (const Layer_ptr& child : former_children) {
        if (auto* layer = dynamic_cast<Layer_2D*>(child.get()))
            layer->unbind_from_map_(false);
        child->reset_group_values_();
    }
}

std::vector<std::shared_ptr<Layer_2D>> Group_layer_2D::layers_2D_() const {
    std::vector<std::shared_ptr<Layer_2D>> result;
    for (const Layer_ptr& child : layers())
        if (auto layer = std::dynamic_pointer_cast<Layer_2D>(child))
            result.push_back(std::move(layer));
    return result;
}

bool Group_layer_2D::supports_wrap_around() const {
    // True for a group without children; those that are no Layer_2D have no say.
    return std::ranges::all_of(layers_2D_(), &Layer_2D::supports_wrap_around);
}

void Group_layer_2D::on_map_pause_() {
    std::ranges::for_each(layers_2D_(), &Layer_2D::on_map_pause_);
}

void Group_layer_2D::on_map_unpause_() {
    std::ranges::for_each(layers_2D_(), &Layer_2D::on_map_unpause_);
}

bool Group_layer_2D::on_bind_to_map_() {
    const auto map = bound_map();
    if (!map)
        return false;
    for (const auto& child : layers_2D_())
        child->bind_to_map_(map);
    return true;
}

void Group_layer_2D::on_unbind_from_map_() {
    set_spatial_reference_(nullptr, Spatial_reference_status::unset);
    if (!is_copy_)
        for (const auto& child : layers_2D_())
            child->unbind_from_map_(false);
}

} // namespace Vorl_runtimecore::Map_renderer
