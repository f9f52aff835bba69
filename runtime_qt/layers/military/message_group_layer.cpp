/*
 * Connects a group layer with the processor that fills it. The processor is made on demand and
 * gives the core a callback bound to the group. When the core wants another graphics layer, the
 * callback hands its name and position to the group, which creates, names and inserts the layer
 * and then initialises it.
 */
#include "runtime_qt/layers/graphics/graphics_layer.h"
#include "runtime_qt/layers/military/message_group_layer_impl.h"

#include <QThread>

namespace VorlRuntimeQt {

MessageGroupLayer::MessageGroupLayer(const SymbolDictionaryType& type, const QString& path,
                                     const double& scaleFactor, QObject* parent)
    : GroupLayerBase(new Message_group_layer_impl, parent), type_(type), path_(path),
      scaleFactor_(scaleFactor) {}

MessageProcessor* MessageGroupLayer::messageProcessor() {
    // The member is a QPointer, so if the processor has been deleted elsewhere it reads as null
    // and the next call makes a new one.
    if (!processor_)
        processor_ = new MessageProcessor(type_, this, path_, scaleFactor_, getImpl());
    return processor_;
}

class Message_group_layer_impl::Add_graphics_layer_request_callback final
    : public Core_map::Message_processor::Add_graphics_layer_request_callback {
public:
    explicit Add_graphics_layer_request_callback(Message_group_layer_impl* group) : group_(group) {}

    // A request that was queued would leave a layer to which the core never gives a renderer.
    void add_graphics_layer(const std::string& name, int index, const std::string&) override {
        if (group_ && group_->thread() == QThread::currentThread())
            group_->on_graphics_layer_add_request(QString::fromStdString(name), index);
    }

private:
    const QPointer<Message_group_layer_impl> group_;
};

Core_map::Message_processor::Add_layer_callback_ptr
Message_group_layer_impl::add_graphics_layer_request_callback_handle() {
    return std::make_shared<Add_graphics_layer_request_callback>(this);
}

void Message_group_layer_impl::on_graphics_layer_add_request(const QString& layer_name, int index) {
    auto* layer = new GraphicsLayer(this);
    layer->setName(layer_name);
    // An index below the number of children inserts there, and a larger one appends: with three
    // children, 1 inserts and 3 appends. The comparison with 0 belongs to add() alone.
    if (index < layers().size() ? add_layer_at(layer, index) : add(layer) >= 0)
        layer->initialize();
    else
        delete layer;
}

void Message_group_layer_impl::initialize() {
    if (layers().isEmpty())
        complete_initialization();
    else
        Group_layer_base_impl::initialize();
}

} // namespace VorlRuntimeQt
