#pragma once

#include "runtime_qt/network/messages.h"

#include <QThread>

#include <memory>

namespace VorlRuntimeQt {

class Network_manager;

// The thread in which one layer's tile, image and service requests run.
//
// It runs from construction on and lives in itself: reach its slots through signals, never by a
// call. Deleting it, from the thread that made it, gives up what is under way and waits for the
// end.
class Dispatcher_thread : public QThread {
    Q_OBJECT

public:
    Dispatcher_thread();
    ~Dispatcher_thread() override;

public slots:
    // Takes a request or a cancellation. One of another status, or of no layer kind, is dropped.
    void receive_tile_request(const VorlRuntimeQt::Tile_request_message& message);
    void receive_connect_request(const VorlRuntimeQt::Connect_message& message);

signals:
    void signal_tile_response(const VorlRuntimeQt::Tile_request_message& message);
    void signal_connect_response(const VorlRuntimeQt::Connect_message& message);

protected:
    void run() override;

private:
    void stop_();
    Network_manager& manager_();

    std::unique_ptr<Network_manager> network_manager_; // from the first request on
};

} // namespace VorlRuntimeQt
