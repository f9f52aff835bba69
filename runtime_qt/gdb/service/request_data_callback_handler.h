#pragma once

#include "core/map_renderer/features/feature_source_layer.h"
#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"

namespace VorlRuntimeQt {

// This handler carries the requests of a core layer, which come on any thread and may outlast the
// table, to the thread of the table that it draws.
class Request_data_callback_handler
    : public Core_renderer::Feature_source_layer::Request_data_callback {
public:
    explicit Request_data_callback_handler(const GeodatabaseFeatureServiceTable& table)
        : mailbox_(table.mailbox()) {}

    void request(const std::deque<std::int64_t>& present, const Envelope::Box& extent,
                 double) override {
        mailbox_->post({{present.begin(), present.end()}, extent});
    }

private:
    const std::shared_ptr<GeodatabaseFeatureServiceTable::Mailbox> mailbox_;
};

} // namespace VorlRuntimeQt
