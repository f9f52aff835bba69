#pragma once

#include "runtime_qt/network/credentials/user_credentials_impl.h"

#include <QHash>
#include <QUrl>
#include <QVariantMap>

#include <chrono>
#include <cmath>
#include <memory>

class QDebug;
class QFile;

// The values in which requests and their answers cross threads.
namespace VorlRuntimeQt {

enum class Message_status {
    none = 0,
    requested = 1,
    completed = 4,
    cancelled = 5,
    failed = 6,
};

// How a layer's tile or image is fetched.
enum class Tiled_layer_type : qint16 {
    None = 0,
    Service_tile = 1, // GET of <url>/tile/<level>/<row>/<column>
    Url_tile = 2,     // GET of the URL as it stands, without credentials
    Extent_image = 3, // <url><path>?<parameters>, as the runtime's POST switch says
    Wms_image = 4,    // the same, always by GET
};

// How much of a file a service has that gets it in parts.
struct Upload_state {
    QString item_id; // the service's for the upload; empty before that has begun
    int parts = 0;
    qint64 bytes = 0;    // in those parts
    QByteArray checksum; // MD5 of the whole file; an upload that goes on needs it
};

// Of the error when a server wants an account by HTTP, and none has served.
inline constexpr int account_required_code = 200;

// One service request and, once it has ended, its answer.
struct Connect_message {
    enum class Request_type {
        post = 0, // of `body`; as a multipart form when there is a file name
        get = 1,  // or, with `wants_json` and the runtime's POST switch, the query as a form
    };

    Connect_message() = default;
    Connect_message(int id, const QUrl& url, const Shared_credentials& credentials,
                    Request_type request_type = Request_type::get, const QByteArray& body = {},
                    const QString& content_type = {});
    // Uploads `body` as a file.
    Connect_message(int id, const QUrl& url, const Shared_credentials& credentials,
                    const QByteArray& body, const QString& file_name, const QString& part_name,
                    const QString& content_type, const QVariantMap& form_fields);
    // Uploads `file`, from its position if it is open. In one piece it is read here; in parts it is
    // read by the request, which it must outlive. A file that cannot be read fails the request.
    Connect_message(int id, const QUrl& url, const Shared_credentials& credentials, QFile* file,
                    const QString& part_name, const QString& content_type, bool upload_in_parts);

    // `completed`: `response` is the service's reply, which may still be an error object of its
    // own. `failed`: it is the reply that ended the request, or the JSON of a ServiceError.
    Message_status status = Message_status::none;
    Request_type request_type = Request_type::get;
    Tiled_layer_type layer_kind = Tiled_layer_type::None;
    int id = -1; // the sender's own; comes back unchanged
    QUrl url;
    Shared_credentials credentials;
    QFile* upload_device = nullptr;
    QString file_name;
    QString part_name;
    QByteArray body;
    QByteArray response;
    QString content_type; // of the body, or of the file in it
    bool upload_in_parts = false;
    // Where such an upload goes on, and then how far it has come. May be null.
    std::shared_ptr<Upload_state> upload_state;
    bool upload_unreadable = false;
    bool wants_json = true; // adds f=json
    // Without it the request goes with a token that is cached for its own server, or with none. It
    // neither fetches a token nor asks the application for an account.
    bool may_sign_in = true;
    QVariantMap form_fields;
    bool query_as_form = false;           // a `get` goes as a form whatever the POST switch says
    bool changes = false;                 // a `get` that is to be sent at most once, like a `post`
    bool may_be_repeated = false;         // see Http_request
    bool is_light = false;                // likewise
    bool may_be_missing = false;          // likewise
    bool waits_if_put_off = false;        // as whatever changes something does; see Service_request
    bool ends_with_sign_in = false;       // unless it changes something; see Service_request
    bool asks_only = false;               // see Http_request
    std::chrono::milliseconds timeout{0}; // counts if it is longer than the usual one

    // These two tell more of `failed`: no answer came from the service, and the request may have
    // changed something nevertheless.
    bool unanswered = false;
    bool outcome_unknown = false;

    // Whether the network is to blame, also for a `completed` one; see Http_result::is_lost.
    bool lost = false;
    bool is_web_page = false;         // see Http_result
    bool certificate_refused = false; // likewise
    std::shared_ptr<const void> room; // likewise
    bool asks_for_account = false;    // of the application, and would each time

    bool is_changing() const {
        return changes || (request_type == Request_type::post && !asks_only);
    }
};

struct S_tile_key {
    int layer_id = -1;
    int level = -1;
    int row = -1;
    int column = -1;

    bool operator==(const S_tile_key&) const = default;
};

inline uint qHash(const S_tile_key& key, uint seed = 0) {
    return qHashBits(&key, sizeof key, seed);
}

// A box in the requesting layer's spatial reference; requests only carry it along.
struct Image_extent {
    double xmin = NAN;
    double ymin = NAN;
    double xmax = NAN;
    double ymax = NAN;

    bool is_empty() const { return std::isnan(xmin); }
    // An empty one equals none.
    bool operator==(const Image_extent&) const = default;
};

// One tile, or one image of an extent, and once it has been answered its bytes.
struct Tile_request_message {
    Tile_request_message() = default;
    explicit Tile_request_message(const S_tile_key& key)
        : layer_id(key.layer_id), level(key.level), row(key.row), column(key.column) {}

    S_tile_key key() const { return {layer_id, level, row, column}; }

    // What was sent in place of the picture, if that is XML, JSON or a page; else empty.
    QString start_of_reason() const;
    // The same for people. Never empty.
    QString reason_for_no_picture() const;
    // Why a `lost` one has no picture. Empty for a dead line.
    QString reason_of_loss() const;

    QString url;
    // A layer sends `requested` or `cancelled`. It gets back `completed` with `data` (an image, or
    // the text sent in its place), `failed` without, or `cancelled`.
    Message_status status = Message_status::none;
    Tiled_layer_type layer_kind = Tiled_layer_type::None;
    int layer_id = -1;
    int level = -1;
    int row = -1;
    int column = -1;
    QByteArray data;
    Shared_credentials credentials;
    QString path;
    Image_extent request_extent; // as asked of the service
    Image_extent draw_extent;    // where the layer draws the answer
    QHash<QString, QString> parameters;
    QString etag;
    bool lost = false;                // `failed` for want of the network; see Http_result::is_lost
    bool certificate_refused = false; // see Http_result
    bool is_web_page = false;         // likewise
    bool is_refused = false;          // this user may not have it
    bool etag_request = false;        // marks a layer's probe for the service's "no data" tile
};

// Neither shows a secret.
QDebug operator<<(QDebug debug, const Connect_message& message);
QDebug operator<<(QDebug debug, const Tile_request_message& message);

// Makes the messages and Upload_response fit for queued signals, also under their plain names.
void register_message_types();

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::Connect_message)
Q_DECLARE_METATYPE(VorlRuntimeQt::Tile_request_message)
