#include "runtime_qt/network/dispatcher_thread.h"

#include "runtime_qt/network/network_manager.h"

namespace VorlRuntimeQt {

namespace {

// Destroyed when its thread ends or calls `exit`, and then before anything static, which the
// dispatchers need. Qt does so, too, when the display goes away.
thread_local QObject end_of_thread;

} // namespace

Dispatcher_thread::Dispatcher_thread() {
    register_message_types();
    connect(&end_of_thread, &QObject::destroyed, this, &Dispatcher_thread::stop_,
            Qt::DirectConnection);
    moveToThread(this);
    start(LowPriority);
}

Dispatcher_thread::~Dispatcher_thread() {
    stop_();
}

void Dispatcher_thread::stop_() {
    requestInterruption(); // it may be waiting for this thread's word on a certificate
    quit();
    wait();
}

void Dispatcher_thread::run() {
    exec();
    network_manager_.reset();
}

Network_manager& Dispatcher_thread::manager_() {
    if (!network_manager_) {
        network_manager_ = std::make_unique<Network_manager>();
        connect(network_manager_.get(), &Network_manager::signal_tile_response, this,
                &Dispatcher_thread::signal_tile_response);
        connect(network_manager_.get(), &Network_manager::signal_connect_response, this,
                &Dispatcher_thread::signal_connect_response);
    }
    return *network_manager_;
}

void Dispatcher_thread::receive_tile_request(const Tile_request_message& message) {
    if (message.status == Message_status::cancelled)
        return manager_().cancel_tile(message.key());
    if (message.status != Message_status::requested)
        return;
    switch (message.layer_kind) {
    case Tiled_layer_type::Service_tile:
    case Tiled_layer_type::Url_tile:
        return manager_().get_tile(message, message.layer_kind == Tiled_layer_type::Url_tile);
    case Tiled_layer_type::Extent_image:
    case Tiled_layer_type::Wms_image:
        return manager_().get_tile_from_extent(message);
    case Tiled_layer_type::None:
        return;
    }
}

void Dispatcher_thread::receive_connect_request(const Connect_message& message) {
    manager_().add_connect_request(message);
}

} // namespace VorlRuntimeQt
