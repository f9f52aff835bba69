#pragma once

#include "core/map_renderer/layers/group_layer.h"
#include "core/map_renderer/layers/layer_2d.h"

namespace Vorl_runtimecore::Map_renderer {

// A group whose children are bound to the map that it is on. They draw themselves.
class Group_layer_2D final : public Layer_2D, public Group_layer {
    struct Private_key {};

public:
    // Initialized at once. `callback` may be null.
    static std::shared_ptr<Group_layer_2D>
    create(std::shared_ptr<Spatial_reference_status_callback> callback = nullptr);

    Group_layer_2D(Private_key, std::shared_ptr<Spatial_reference_status_callback> callback);
    Group_layer_2D(Private_key, const Group_layer_2D* source);
    ~Group_layer_2D() override;

    std::shared_ptr<Group_layer> copy() override;
    void add_layer(const Layer_ptr& layer) override { insert_(layer, std::nullopt); }
    void insert_layer(const Layer_ptr& layer, int index) override { insert_(layer, index); }
    void remove_layer(int index) override;
    void move_layer(int from, int to) override;
    void clear() override;

    // If all children do.
    bool supports_wrap_around() const override;

    void on_map_pause_() override;
    void on_map_unpause_() override;

private:
    bool on_bind_to_map_() override;
    void on_unbind_from_map_() override;

    void insert_(const Layer_ptr& layer, std::optional<int> index);
    void release_(const std::vector<Layer_ptr>& former_children);
    std::vector<std::shared_ptr<Layer_2D>> layers_2D_() const;

    const bool is_copy_ = false; // then the children are not its own
};

} // namespace Vorl_runtimecore::Map_renderer
