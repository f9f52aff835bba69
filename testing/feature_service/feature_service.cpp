/*
 * Answers HTTP requests like a feature service, from rows and replica files on disk, and lets its
 * owner edit the data and spoil replies at will. A request comes in through `replyTo`, which finds
 * its kind by path, logs it, picks a trouble, lets `serve` do the work and then has `troubled`
 * bend the reply. The public functions reach the same store, desk and settings from other threads,
 * so one mutex guards them all, and a request is served under it. The mutex is not recursive: code
 * that runs while it is held must not call a public function that locks it. Troubles are the
 * exception, as a chooser is called with the mutex released.
 */
#include "testing/feature_service/feature_service.h"

#include "testing/feature_service/layer_requests.h"
#include "testing/feature_service/replica_desk.h"

#include <QDateTime>
#include <QFile>
#include <QFileInfo>
#include <QRegularExpression>

#include <deque>
#include <mutex>

namespace Testing {
namespace {

using Request = FeatureService::Request;
using Trouble = FeatureService::Trouble;
using Service::Failure;

// Stands for "~" in the routes, and is the base of the URLs that clients and the desk are given.
constexpr char servicePath[] = "/site/rest/services/Field/FeatureServer";
constexpr char tokenPath[] = "/site/tokens/generateToken";
// 65536 bytes, for the server's own record and for the log here alike.
constexpr int largestLoggedBody = 1 << 16;
// Marks the changes that come from the owner of the service and not from a client's request.
constexpr auto byService = Service::RowStore::Author::Service;

// A Call is a request of a known kind, with the ids that stand in its path.
struct Call {
    Request kind;
    // Captured text in the order of the path, which `serve` relies on: layer, then row, then
    // attachment, or else a single upload, job or file name.
    QStringList ids;
};

// Takes the first route that fits both path and method. ".../FeatureServer/0/2/attachments/1"
// becomes AttachmentData with the ids "0", "2" and "1". Without a fitting route there is no call,
// and `replyTo` answers 404.
std::optional<Call> callOf(const HttpRequest& request) {
    struct Route {
        // Builds the pattern from a shorthand: "~" is the service's path and "#" captures a whole
        // number, which may be negative. The pattern is anchored, so "~/#" does not also take
        // "~/0/query", and one slash at the end is allowed.
        Route(Request kind, const QString& path, bool changes = false)
            : kind(kind), changes(changes),
              path(QRegularExpression::anchoredPattern(
                  QString(path).replace('~', servicePath).replace('#', "(-?\\d+)") + "/?")) {}

        Request kind;
        bool changes; // and so must be posted
        QRegularExpression path;
    };
    using enum FeatureService::Request;
    // Static, so that the patterns are built once and not for each request. ApplyUpload has no
    // route: such a request arrives as Synchronize, and `troubleFor` tells the two apart.
    static const Route routes[] = {{ServerInfo, "/site/rest/info"},
                                   {Token, tokenPath, true},
                                   {ServiceInfo, "~"},
                                   {LayerInfo, "~/#"},
                                   {Query, "~/#/query"},
                                   {QueryRelated, "~/#/queryRelatedRecords"},
                                   {ApplyEdits, "~/#/applyEdits", true},
                                   {AttachmentInfos, "~/#/#/attachments"},
                                   {AttachmentData, "~/#/#/attachments/#"},
                                   {AddAttachment, "~/#/#/addAttachment", true},
                                   {UpdateAttachment, "~/#/#/updateAttachment", true},
                                   {DeleteAttachments, "~/#/#/deleteAttachments", true},
                                   {RegisterUpload, "~/uploads/register", true},
                                   {UploadPart, "~/uploads/(\\w+)/uploadPart", true},
                                   {CommitUpload, "~/uploads/(\\w+)/commit", true},
                                   {CreateReplica, "~/createReplica", true},
                                   {Synchronize, "~/synchronizeReplica", true},
                                   {Unregister, "~/unRegisterReplica", true},
                                   {JobStatus, "~/jobs/(\\w+)"},
                                   {Download, "~/replicaFiles/(\\w+\\.\\w+)"}};
    for (const Route& route : routes) {
        const QRegularExpressionMatch match = route.path.match(request.path);
        // A GET of a path that must be posted falls through to the end and counts as unknown. The
        // first captured text is the whole match, so `mid(1)` leaves just the ids.
        if (match.hasMatch() && (!route.changes || request.method == "POST"))
            return Call{route.kind, match.capturedTexts().mid(1)};
    }
    return std::nullopt;
}

// The code goes into the JSON body and is not passed on as an HTTP status, so a client has to look
// into the body to see that it failed.
HttpReply serviceError(int code, const QString& message) {
    const QVariantMap error{{"code", code}, {"message", message}, {"details", QVariantList()}};
    return jsonReply(Service::jsonText(QVariantMap{{"error", error}}));
}

// Uses the public functions, which lock for themselves, so the caller must not hold the mutex. The
// observations come first because the attachment and the visits need their global ids.
void addFirstRows(FeatureService& service) {
    QStringList ids;
    for (int i = 1; i <= 3; ++i)
        ids.append(
            service.edit(FeatureService::Observations,
                         {{"Kind", i},
                          {"Status", "open"},
                          {"Count", i},
                          {"Seen", qint64(1'456'736'400'000)},
                          {"Note", QString("observation %1").arg(i)},
                          {"geometry", QVariantMap{{"x", 1476000 + 100 * i}, {"y", 7086000}}}}));
    // `ids[0]` is the global id of observation 1, which makes the attachment belong to it.
    service.editAttachment({{"REL_GLOBALID", ids[0]},
                            {"ATT_NAME", "girth.txt"},
                            {"CONTENT_TYPE", "text/plain"},
                            {"DATA", QByteArray("412 cm")}});
    service.edit(FeatureService::Trails,
                 {{"Name", "Lake path"},
                  {"geometry",
                   Service::parseJson("{\"paths\": [[[1476000, 7085000], [1476500, 7085000]]]}")}});
    // Both visits name observation 2, so one query for related records has two rows to find.
    for (const char* note : {"first", "second"})
        service.edit(FeatureService::Visits, {{"ObservationID", ids[1]}, {"Note", note}});
}

} // namespace

// Looks at the kind alone. Whether the request took effect was settled before, in `replyTo`. The
// kinds that return at once drop the given reply, so a client can be refused although its edit was
// made.
HttpReply troubled(HttpReply reply, Trouble::Kind kind, const QString& holdName) {
    switch (kind) {
    case Trouble::None:
        break;
    case Trouble::Cut:
        return {.hangUp = true};
    case Trouble::CutBody: {
        // A reply has its content in a file or in memory, and the file counts if there is one.
        const qint64 size =
            reply.bodyFile.isEmpty() ? reply.body.size() : QFileInfo(reply.bodyFile).size();
        // The body stays whole and the server is told where to stop: 6 bytes are cut after 3. The
        // minimum is taken in 64 bits, as half of a 5 GiB file would not fit into an int.
        reply.cutAfter = int(qMin<qint64>(size / 2, std::numeric_limits<int>::max()));
        break;
    }
    case Trouble::HalveBody:
        // Half of a file can't be named in a reply, so the file is read into memory and the body
        // is halved there.
        if (QFile file(reply.bodyFile); !reply.bodyFile.isEmpty() && file.open(QIODevice::ReadOnly))
            reply.body = file.readAll();
        // Otherwise the reply would still point to the whole file.
        reply.bodyFile.clear();
        // Rounds down: of 5 bytes, 2 are left. Nothing in the reply says that there was more.
        reply.body.truncate(reply.body.size() / 2);
        break;
    case Trouble::Stall:
        return {.stall = true};
    case Trouble::Hold:
        reply.heldUntil = holdName;
        break;
    case Trouble::Refuse:
        return serviceError(500, "The service refuses this request.");
    case Trouble::Forbid:
        return serviceError(403, "You do not have permission to do this.");
    case Trouble::Busy:
        return {.status = 503};
    case Trouble::PutOff:
        return {.status = 429, .headers = {{"Retry-After", "1"}}};
    case Trouble::LoginPage:
        // The status is 200, so a client that checks only the status takes the page for an answer.
        return {200, {{"Content-Type", "text/html"}}, "<html><body>Please log in.</body></html>"};
    }
    return reply;
}

// Holds the state that the server's thread and the callers of the public functions share. The
// order of the members matters: each is built from ones above it, and they are destroyed from the
// last to the first.
class FeatureService::Private {
public:
    // The server has to exist first, since the token URL and the desk's URL come from it.
    explicit Private(ScriptedServer::Scheme scheme)
        : server(std::in_place, scheme), tokenUrl(server->url(tokenPath).toString()),
          desk(store, server->url(servicePath).toString()) {
        server->setLargestKeptBody(largestLoggedBody);
        // Comes last, when all that `replyTo` uses has been built. The handler keeps `this`, so a
        // Private must stay at its address.
        server->answerWith("*", [this](const HttpRequest& request) { return replyTo(request); });
    }

    // The server's thread uses all the rest.
    ~Private() { server.reset(); }

    // An empty `where` becomes "1", which SQLite takes as true for every row.
    QList<Row> rows(const Service::Dataset& dataset, const QString& where) {
        const std::lock_guard lock(mutex);
        return store.rows(dataset, {where.isEmpty() ? "1" : where, "rowid"});
    }

    // The global id is read from the row that `put` returns, so it is right for a new row as well
    // as for a changed one.
    QString edit(const Service::Dataset& dataset, const Row& row) {
        const std::lock_guard lock(mutex);
        QString id;
        store.change(
            [&] { id = store.put(dataset, row, byService)[dataset.globalIdColumn()].toString(); });
        return id;
    }

    // Finding and removing share one lock, so no request can change the row in between. A missing
    // row is an error and not a silent success.
    void remove(const Service::Dataset& dataset, const QString& globalId) {
        const std::lock_guard lock(mutex);
        const auto row = store.find(dataset, store.equals(dataset.globalIdColumn(), globalId));
        if (!row)
            throw Failure(404, "There is no row " + globalId);
        store.change([&] { store.remove(dataset, *row, byService); });
    }

    // The caller holds the mutex for these.
    QString holdName() const { return QString("held by the service, %1").arg(releases); }
    // A global id starts with a brace, so `mid(1, 8)` takes the eight digits after it:
    // "{1A2B3C4D-..." gives "secret-1A2B3C4D".
    QString newToken() {
        tokens.append("secret-" + Service::newGlobalId().mid(1, 8));
        return tokens.last();
    }

    // Optional, so that it can be destroyed ahead of the members that its thread uses. It must not
    // be used after that.
    std::optional<ScriptedServer> server;
    const QString tokenUrl;

    std::mutex mutex; // guards the rest
    // Stands before the store, whose file lies in it, and so outlives it.
    Temporary_folder folder;
    Service::RowStore store{folder.file("rows")};
    Service::ReplicaDesk desk;
    int rowLimit = 1000;
    bool keepsGlobalIds = true;
    bool notesCreators = false;
    DescriptionChange descriptionChange;
    // Empty as long as requests need no token.
    std::optional<std::pair<QString, QString>> login;
    QStringList tokens;
    // One queue for each kind. A trouble leaves its queue when a request takes it.
    std::map<Request, std::deque<Trouble>> troubles;
    std::shared_ptr<TroubleChooser> chooser; // shared, so that one with a state keeps it
    std::vector<std::pair<Request, HttpRequest>> log;
    // Counts the calls of `release`, and so gives the replies held after each call a name of their
    // own.
    int releases = 0;

private:
    // Runs for each request that no other route has taken. An unknown path gets its 404 before the
    // lock, and so is neither logged nor uses up a trouble.
    HttpReply replyTo(const HttpRequest& request) {
        const std::optional<Call> call = callOf(request);
        if (!call)
            return {.status = 404};
        // A unique_lock, because `troubleFor` has to let go of it for a while.
        std::unique_lock lock(mutex);
        // Logged before the trouble is chosen, so requests that fail are counted too, and a
        // chooser finds its own request in the log.
        log.emplace_back(call->kind, withoutBulk(request, largestLoggedBody));
        // Taken now, so that a release is not missed once the request can be seen in the log.
        const QString heldUntil = holdName();
        const Trouble trouble = troubleFor(call->kind, request, lock);
        // With Cut and Before, a sync does nothing and the connection closes; with Cut and After,
        // the sync is made and only its reply is lost. CutBody and Hold need a real reply to work
        // on, so they take effect whatever their moment says.
        const bool takesEffect = trouble.moment == Trouble::After ||
                                 trouble.kind == Trouble::None ||
                                 trouble.kind == Trouble::CutBody || trouble.kind == Trouble::Hold;
        HttpReply reply;
        try {
            if (takesEffect)
                reply = serve(*call, request);
        } catch (const Failure& failure) {
            // Failure is caught first because it is a std::exception too, and its code would be
            // lost in the handler below, which answers 400 for anything else.
            reply = serviceError(failure.code, failure.what());
        } catch (const std::exception& error) {
            reply = serviceError(400, error.what());
        }
        return troubled(reply, trouble.kind, heldUntil);
    }

    // A waiting trouble comes first, then the chooser, and without either the request goes well.
    // `lock` must be held at the call, and is held again at the return.
    Trouble troubleFor(Request kind, const HttpRequest& request,
                       std::unique_lock<std::mutex>& lock) {
        Trouble trouble;
        // A sync that names an upload uses ApplyUpload's queue while that has entries, and
        // otherwise shares the queue of plain syncs.
        const bool isOfUpload = kind == Request::Synchronize &&
                                !request.parameter("editsUploadId").isEmpty() &&
                                !troubles[Request::ApplyUpload].empty();
        std::deque<Trouble>& waiting = troubles[isOfUpload ? Request::ApplyUpload : kind];
        if (!waiting.empty()) {
            trouble = waiting.front();
            // Copying the pointer keeps the chooser alive during its call, even if
            // `chooseTroubles` replaces it meanwhile.
            waiting.pop_front();
        } else if (const auto choose = chooser) {
            // The chooser may use the service, whose functions lock the same mutex, and would wait
            // forever if it were still held. Other threads can change the state until it is locked
            // again.
            lock.unlock();
            // The chooser is told Synchronize for a sync with an upload too, never ApplyUpload.
            trouble = (*choose)(kind, request);
            lock.lock();
        }
        return trouble;
    }

    // Tells a missing token, 499, from one that is unknown or has expired, 498.
    void checkToken(const HttpRequest& request) const {
        const QString token = request.parameter("token");
        if (token.isEmpty())
            throw Failure(499, "Token Required");
        if (!tokens.contains(token))
            throw Failure(498, "Invalid Token");
    }

    QVariantMap signIn(const HttpRequest& request) {
        // Without a required login the optional is empty and equals no pair, so any sign-in fails
        // then.
        if (login != std::pair(request.parameter("username"), request.parameter("password")))
            throw Failure(400, "Unable to generate token.");
        // Tells the client two hours, in milliseconds. `checkToken` doesn't look at the time: a
        // token holds until `expireTokens`.
        return {{"token", newToken()},
                {"expires", QDateTime::currentMSecsSinceEpoch() + 7'200'000}};
    }

    QVariantMap description(int layer) const {
        QVariantMap json = Service::describeLayer(layer, rowLimit);
        if (notesCreators && layer == FeatureService::Observations) {
            json["editFieldsInfo"] =
                QVariantMap{{"creatorField", "Status"}, {"creationDateField", "Seen"}};
            json.remove("types"); // they have default values for it
            QVariantList fields;
            // The lists and maps taken out of a QVariant are copies, so the fields are rebuilt and
            // put back.
            for (const QVariant& each : json["fields"].toList()) {
                QVariantMap field = each.toMap();
                field.remove("domain");
                fields.append(field);
            }
            json["fields"] = fields;
        }
        // Comes last, so that it sees and can override all of the above. It runs under the mutex,
        // and so must not use the service.
        if (descriptionChange)
            descriptionChange(layer, json);
        return json;
    }

    // The values for `applyEdits` to note who added a row and when; empty if that is switched off.
    // Without a login the user is an empty name.
    Row stamps() const {
        if (!notesCreators)
            return {};
        return {{"Status", login ? login->first : QString()},
                {"Seen", QDateTime::currentMSecsSinceEpoch()}};
    }

    // Does the work of one call while the caller holds the mutex. Errors leave it as exceptions,
    // which `replyTo` turns into replies.
    HttpReply serve(const Call& call, const HttpRequest& request) {
        // These two stay open, since a client learns from the one that it needs a token, and gets
        // it from the other.
        if (login && call.kind != Request::ServerInfo && call.kind != Request::Token)
            checkToken(request);
        // Empty for paths without an id, where `ids[0]` would be out of range.
        const QString id = call.ids.value(0);
        // A lambda, so that the layer is looked up just for the kinds that have one; the lookup
        // throws for an unknown layer. It returns a reference and copies no Dataset.
        const auto layer = [&]() -> auto& {
            return Service::layerDataset(id.toInt());
        };
        // Only for the attachment kinds, whose routes capture at least two numbers. In
        // "~/0/2/addAttachment" the layer is 0 and the row is 2.
        const auto attachments = [&] {
            return Service::Attachments(store, layer(), call.ids[1].toLongLong());
        };
        const auto json = [](const QVariantMap& map) { return jsonReply(Service::jsonText(map)); };
        switch (call.kind) {
        case Request::ServerInfo:
            return json({{"currentVersion", 10.3},
                         {"authInfo", QVariantMap{{"isTokenBasedSecurity", bool(login)},
                                                  {"tokenServicesUrl", tokenUrl}}}});
        case Request::Token:
            return json(signIn(request));
        case Request::ServiceInfo:
            return json(Service::describeService(rowLimit));
        case Request::LayerInfo:
            return json(description(id.toInt()));
        case Request::Query:
            return json(Service::query(store, layer(), request, rowLimit));
        case Request::QueryRelated:
            return json(Service::queryRelated(store, layer(), request));
        case Request::ApplyEdits:
            return json(Service::applyEdits(store, layer(), request, keepsGlobalIds, stamps()));
        case Request::AttachmentInfos:
            return json(attachments().infos());
        case Request::AttachmentData: {
            const Row row = attachments().get(call.ids[2]);
            return {200,
                    {{"Content-Type", row["CONTENT_TYPE"].toByteArray()}},
                    row["DATA"].toByteArray()};
        }
        case Request::AddAttachment:
            return json(attachments().add(request));
        case Request::UpdateAttachment:
            return json(attachments().update(request));
        case Request::DeleteAttachments:
            return json(attachments().remove(request));
        case Request::RegisterUpload:
            return json(desk.registerUpload(request));
        case Request::UploadPart:
            return json(desk.uploadPart(id, request));
        case Request::CommitUpload:
            return json(desk.commitUpload(id, request));
        case Request::CreateReplica:
            return json(desk.createReplica(request, rowLimit));
        case Request::Synchronize:
        // `callOf` never returns this kind; it is listed so that the switch names every Request.
        case Request::ApplyUpload:
            return json(desk.synchronize(request));
        case Request::Unregister:
            return json(desk.unregister(request));
        case Request::JobStatus:
            return json(desk.jobStatus(id));
        // Leaves the switch for the return below, where the id is a file name such as "name.ext".
        case Request::Download:
            break;
        }
        return {.headers = {{"Content-Type", "application/octet-stream"}},
                .bodyFile = desk.resultFile(id)};
    }
};

// The first rows go in through the public functions, so Private has to be complete by then.
FeatureService::FeatureService(ScriptedServer::Scheme scheme)
    : d(std::make_unique<Private>(scheme)) {
    addFirstRows(*this);
}

FeatureService::~FeatureService() {
    // In the body `d` is still set, which a chooser in the server's thread needs. The reset in
    // Private's destructor then finds nothing left to do.
    d->server.reset(); // while a chooser can still use the service
}

// Takes no lock, as the server is set once and stays until the destructor.
QString FeatureService::url() const {
    return d->server->url(servicePath).toString();
}

QString FeatureService::url(int layer) const {
    return url() + '/' + QString::number(layer);
}

QList<FeatureService::Row> FeatureService::rows(int layer, const QString& where) const {
    return d->rows(Service::layerDataset(layer), where);
}

QList<FeatureService::Row> FeatureService::attachments(const QString& where) const {
    return d->rows(Service::attachmentDataset(), where);
}

QStringList FeatureService::replicaIds() const {
    const std::lock_guard lock(d->mutex);
    return d->desk.replicaIds();
}

QString FeatureService::edit(int layer, const Row& row) {
    return d->edit(Service::layerDataset(layer), row);
}

QString FeatureService::editAttachment(const Row& attachment) {
    return d->edit(Service::attachmentDataset(), attachment);
}

void FeatureService::remove(int layer, const QString& globalId) {
    d->remove(Service::layerDataset(layer), globalId);
}

void FeatureService::removeAttachment(const QString& globalId) {
    d->remove(Service::attachmentDataset(), globalId);
}

// All rows go in under one lock and one change, so no request sees a part of them. `i` runs from 0
// to `count` - 1.
void FeatureService::addRows(int layer, int count, const std::function<Row(int)>& rowAt) {
    const std::lock_guard lock(d->mutex);
    d->store.change([&] {
        for (int i = 0; i < count; ++i)
            d->store.put(Service::layerDataset(layer), rowAt(i), byService);
    });
}

// Like the other settings, it waits for a request that is being served and holds from the next one
// on.
void FeatureService::setRowLimit(int rows) {
    const std::lock_guard lock(d->mutex);
    d->rowLimit = rows;
}

void FeatureService::setNotesCreators(bool does) {
    const std::lock_guard lock(d->mutex);
    d->notesCreators = does;
}

void FeatureService::changeDescriptions(DescriptionChange change) {
    const std::lock_guard lock(d->mutex);
    d->descriptionChange = std::move(change);
}

void FeatureService::setKeepsGlobalIds(bool does) {
    const std::lock_guard lock(d->mutex);
    d->keepsGlobalIds = does;
}

void FeatureService::setJobPolls(int polls) {
    const std::lock_guard lock(d->mutex);
    d->desk.jobPolls = polls;
}

void FeatureService::setReplicaPadding(qint64 bytes) {
    const std::lock_guard lock(d->mutex);
    d->desk.padding = bytes;
}

void FeatureService::setAnswersWithSnapshots(bool does) {
    const std::lock_guard lock(d->mutex);
    d->desk.sendsSnapshots = does;
}

// Tokens issued before stay valid, also when the user is replaced.
void FeatureService::requireLogin(const QString& user, const QString& password) {
    const std::lock_guard lock(d->mutex);
    d->login = {user, password};
}

QString FeatureService::issueToken() {
    const std::lock_guard lock(d->mutex);
    return d->newToken();
}

// The login stays required: old tokens now get 498, and a client can sign in for a new one.
void FeatureService::expireTokens() {
    const std::lock_guard lock(d->mutex);
    d->tokens.clear();
}

void FeatureService::refuseRows(RowRefusal refusal) {
    const std::lock_guard lock(d->mutex);
    d->store.setRefusal(std::move(refusal));
}

// Appends, so Busy twice and then PutOff gives 503, 503 and 429. `times` must not be negative, as
// it is converted to an unsigned size.
void FeatureService::troubleNext(Request request, Trouble trouble, int times) {
    const std::lock_guard lock(d->mutex);
    d->troubles[request].insert(d->troubles[request].end(), std::size_t(times), trouble);
}

void FeatureService::chooseTroubles(TroubleChooser chooser) {
    const std::lock_guard lock(d->mutex);
    // An empty function becomes a null pointer, which `troubleFor` skips; calling it would throw.
    d->chooser = chooser ? std::make_shared<TroubleChooser>(std::move(chooser)) : nullptr;
}

void FeatureService::release() {
    const std::lock_guard lock(d->mutex);
    // Must come before the count goes up. The first call frees "held by the service, 0"; requests
    // that arrive later wait for "held by the service, 1" and so for the next call.
    d->server->release(d->holdName());
    ++d->releases;
}

std::vector<FeatureService::Request> FeatureService::log() const {
    const std::lock_guard lock(d->mutex);
    std::vector<Request> kinds;
    for (const auto& [kind, request] : d->log)
        kinds.push_back(kind);
    return kinds;
}

// Returns copies, so the result stays as it is while further requests arrive.
std::vector<HttpRequest> FeatureService::requests(Request wanted) const {
    const std::lock_guard lock(d->mutex);
    std::vector<HttpRequest> matching;
    for (const auto& [kind, request] : d->log) {
        if (kind == wanted)
            matching.push_back(request);
    }
    return matching;
}

// Hands out the server without the mutex. The reference is good until the service is destroyed.
ScriptedServer& FeatureService::server() {
    return *d->server;
}

} // namespace Testing
