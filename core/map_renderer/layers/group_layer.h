#pragma once

#include "core/map_renderer/layers/layer.h"

namespace Vorl_runtimecore::Map_renderer {

// An ordered list of layers, the bottom one first, that are shown and faded as one.
//
// A child gets the group's scale range when it is put in; later changes of it do not reach it.
class Group_layer : public virtual Layer {
public:
    // For snapshots: groups are copied, other layers shared.
    virtual std::shared_ptr<Group_layer> copy() = 0;

    // Adding and inserting throw Invalid_argument_exception for null and for a group that would
    // occur twice in the tree, and Internal_error_exception for a layer that cannot be bound to the
    // group's map.
    virtual void add_layer(const Layer_ptr& layer) = 0;

    // Before the child at `index`; throws Invalid_argument_exception if there is none.
    virtual void insert_layer(const Layer_ptr& layer, int index) = 0;

    // Does nothing if there is no such child.
    virtual void remove_layer(int index) = 0;

    // Throws Invalid_argument_exception unless the indexes are equal or both name children.
    virtual void move_layer(int from, int to) = 0;

    virtual void clear() = 0;

    // The children at this moment.
    std::vector<Layer_ptr> layers() const;

    // The first child of that name in any letter case, or null. Groups are not entered.
    Layer_ptr get_layer_by_name(std::string_view name) const;

    // That of all children together.
    std::optional<Geometry::Envelope_2D> full_extent() const override;

    void set_visible(bool visible) override;
    void set_opacity(float opacity) override;
    void set_group_visible_(bool visible) override;
    void set_group_opacity_(float opacity) override;
    void reset_group_values_() override;

protected:
    // Whether a group would occur twice if `layer` became a child.
    bool check_self_referencing_(const Layer& layer) const;

    // Never held while calling a child or the map: the map takes it under its own mutex.
    mutable std::mutex group_mutex_;
    std::vector<Layer_ptr> children_;

private:
    void hand_down_visibility_and_opacity_();
};

// Null for a layer that is no group.
const Group_layer* as_group(const Layer& layer);

} // namespace Vorl_runtimecore::Map_renderer
