#include "runtime_qt/network/network_manager.h"

#include "runtime_qt/core/kartix_runtime_impl.h"
#include "runtime_qt/network/connect_message_sm.h"
#include "runtime_qt/network/downloads/network_reply.h"
#include "runtime_qt/network/tile_fetcher.h"
#include "utility_qt/user_agent.h"
#include "utility_qt/waiting_loop.h"

#include <QPointer>

namespace VorlRuntimeQt {

// The client comes first, so that it outlives all that uses it.
struct Network_manager::Parts {
    explicit Parts(Tile_fetcher::On_answer on_tile) : tiles(client, std::move(on_tile)) {}
    ~Parts() { client.close(); }

    Http_client client;
    Tile_fetcher tiles;
    QObject machines;
};

const QString Network_manager::s_user_agent_string = QString(UserAgent::runtime) + runtime_version;

void Network_manager::set_request_timeout(std::chrono::milliseconds timeout) {
    Http_client::set_timeout(timeout);
}

Network_manager::Network_manager() {
    register_message_types();
}

Network_manager::~Network_manager() = default;

bool Network_manager::init() {
    parts_();
    return true;
}

Network_manager::Parts& Network_manager::parts_() {
    if (!initialized_) {
        initialized_ = std::make_unique<Parts>(
            [this](const Tile_request_message& message) { emit signal_tile_response(message); });
    }
    return *initialized_;
}

void Network_manager::start_(Connect_message_sm& machine) {
    connect(&machine, &Connect_message_sm::upload_status, this, &Network_manager::upload_status);
    machine.wire_up();
}

QByteArray Network_manager::get_reply_bytes(const Connect_message& message) {
    return get_reply(message).response;
}

Connect_message Network_manager::get_reply(const Connect_message& message) {
    // What the loop runs may delete the manager, and the machine with it.
    Connect_message answer = message;
    answer.status = Message_status::failed;
    answer.response = ServiceError(QNetworkReply::OperationCanceledError, "Operation canceled",
                                   "The request was given up before it ended.")
                          .toJson()
                          .toUtf8();
    WaitingLoop loop;
    const QPointer machine = new Connect_message_sm(parts_().client, message, &parts_().machines);
    connect(machine, &QObject::destroyed, &loop, &QEventLoop::quit);
    connect(machine, &Connect_message_sm::signal_state_machine_finished, &loop, [&] {
        answer = machine->message();
        loop.quit();
    });
    start_(*machine);
    loop.exec(); // also ends when the thread is told to quit
    delete machine;
    return answer;
}

void Network_manager::add_connect_request(const Connect_message& message) {
    auto* const machine = new Connect_message_sm(parts_().client, message, &parts_().machines);
    connect(machine, &Connect_message_sm::signal_state_machine_finished, this, [this, machine] {
        machine->deleteLater();
        emit signal_connect_response(machine->message());
    });
    start_(*machine);
}

Http_client& Network_manager::client() {
    return parts_().client;
}

std::unique_ptr<Network_reply> Network_manager::get_network_reply(const Connect_message& message,
                                                                  qint64 offset) {
    Http_request request(message.url, message.credentials);
    request.add_token();
    AddUrlQueryItem(request.url, "f", "json");
    request.obey_post_switch();
    request.range_start = offset;
    return std::make_unique<Network_reply>(parts_().client, request);
}

QNetworkReply* Network_manager::get_qnetwork_reply(const Connect_message& message) {
    Http_request request(message.url, message.credentials);
    request.add_token();
    request.obey_post_switch();
    request.uncompressed = true;
    return parts_().client.send(request);
}

void Network_manager::get_tile(const Tile_request_message& message, bool direct) {
    Tile_request_message tile = message;
    tile.layer_kind = direct ? Tiled_layer_type::Url_tile : Tiled_layer_type::Service_tile;
    parts_().tiles.request(tile);
}

void Network_manager::get_tile_from_extent(const Tile_request_message& message) {
    Tile_request_message image = message;
    if (image.layer_kind != Tiled_layer_type::Wms_image)
        image.layer_kind = Tiled_layer_type::Extent_image;
    parts_().tiles.request(image);
}

void Network_manager::cancel_tile(const S_tile_key& key) {
    parts_().tiles.cancel(key);
}

int Network_manager::get_tile_request_count() const {
    return initialized_ ? initialized_->tiles.unanswered_count() : 0;
}

} // namespace VorlRuntimeQt
