#pragma once

#include "runtime_qt/map/layers/layer_impl.h"

#include <QSet>

namespace Vorl_runtimecore::Map_renderer {
class Group_layer;
}

namespace VorlRuntimeQt {

// The state behind GroupLayerBase, which describes the operations. It always has its core layer.
class Group_layer_base_impl : public Layer_impl {
    Q_OBJECT

public:
    explicit Group_layer_base_impl(QObject* parent = nullptr);
    ~Group_layer_base_impl() override;

    int add(Layer* layer);
    bool add_layer_at(Layer* layer, int index);
    void remove(int index);
    void remove_all_layers();
    const QList<Layer*>& layers() const { return layers_; }

    // The group's layers get the map too.
    void set_map(Map* map) override;
    bool is_on_a_map() const override;
    void on_map_time_interval(TimeExtent* interval) override;
    // The group's layers stay as they are, and so does its status unless that is Errored.
    void recycle() override;
    bool is_fetching() const override;
    bool is_waiting_for_network() const override;
    bool is_service_silent() const override;
    void retry_now() override;

    void initialize() override;
    void initialize_native_layer() override {}

    SpatialReference default_spatial_reference() const override;

    // The largest and the smallest of its layers' effective limits; 0 without layers.
    double max_scale() const override;
    double min_scale() const override;

    // The limits hold for the layers that are added from then on.
    void set_max_scale(const double& scale) override;
    void set_min_scale(const double& scale) override;

protected:
    void internal_init() override {}
    void create_native_layer() override;
    bool keeps_core_layer() const override { return true; }

private:
    Core_map::Group_layer& core_group_() const;
    bool can_take_(const Layer* layer) const;
    void adopt_(Layer* layer, int index);
    // The application's slots may change the group meanwhile.
    template <class Work>
    void for_each_layer_(Work work);
    void on_layer_create_complete_internal(Layer* layer);
    void on_layer_create_error_internal(Layer* layer);

    QList<Layer*> layers_; // in step with the core group's
    QSet<Layer*> awaited_; // those whose initialisation is still to end
};

class Group_layer_impl : public Group_layer_base_impl {
    Q_OBJECT

public:
    explicit Group_layer_impl(QObject* parent = nullptr) : Group_layer_base_impl(parent) {
        set_layer_type(LayerType::Group);
    }
};

} // namespace VorlRuntimeQt
