#pragma once

#include "core/map_renderer/military/message_processor.h"
#include "runtime_qt/layers/military/message_group_layer.h"
#include "runtime_qt/map/layers/group_layer_impl.h"

namespace VorlRuntimeQt {

// This is the group behind a MessageGroupLayer, which makes the layers that the core asks for.
class Message_group_layer_impl : public Group_layer_base_impl {
    Q_OBJECT

public:
    Message_group_layer_impl() { set_layer_type(LayerType::MessageGroup); }

    // The callback may outlive the group. It makes no layer then, nor on another thread than the
    // group's.
    Core_map::Message_processor::Add_layer_callback_ptr
    add_graphics_layer_request_callback_handle();

    // Without children it is complete at once.
    void initialize() override;

private:
    class Add_graphics_layer_request_callback;

    void on_graphics_layer_add_request(const QString& layer_name, int index);
};

} // namespace VorlRuntimeQt
