#pragma once

#include "core/common/shared_room.h"
#include "runtime_qt/map/images.h"
#include "runtime_qt/network/messages.h"
#include "utility_qt/network_retry.h"

#include <mutex>

namespace Vorl_runtimecore::Map_renderer {
class Resource_request_manager;
}

namespace VorlRuntimeQt {

class Dispatcher_thread;

// Fetches what a core map asks for by URL, such as the pictures of symbols, and answers it on a
// thread of its own. What cannot be had for want of the network is asked for again, and so is what
// a service keeps for its users, once one has signed in there. Deleting it gives up what is under
// way.
class Resource_downloader : public QObject {
    Q_OBJECT

public:
    using Resources = Vorl_runtimecore::Map_renderer::Resource_request_manager;

    explicit Resource_downloader(std::shared_ptr<Resources> resources);
    ~Resource_downloader() override;

    void download(const QString& url);
    // Asks at once for all that is still missing, also for what its server didn't have.
    void retry_now();

signals:
    void request(const VorlRuntimeQt::Connect_message& message);

private:
    void deliver_(const Connect_message& reply);
    void ask_again_();
    void ask_as_user_();
    bool has_room_for_(const QByteArray& picture);

    const std::shared_ptr<Resources> resources_;
    const float screen_ratio_ = Screen_density::of_primary_screen().ratio;
    int next_id_ = 0;

    std::mutex mutex_;
    QHash<int, QString> names_; // of the requests under way: a request may change its URL
    QStringList missing_;
    QHash<QString, QStringList> refused_; // to the tokens that were known then
    std::vector<Vorl_runtimecore::Common::Shared_room::Part> rooms_; // of what `resources_` keeps

    NetworkRetry retry_;

    std::unique_ptr<Dispatcher_thread> dispatcher_; // the first to go
};

} // namespace VorlRuntimeQt
