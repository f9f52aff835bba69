// How a GeodatabaseFeatureServiceTable is set up, and builds its cache.

#include "runtime_qt/gdb/service/geodatabase_feature_service_table.h"

#include "core/common/json_object.h"
#include "core/common/json_parser.h"
#include "core/geodatabase/database/database.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/core/scratch_folder.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "runtime_qt/network/credentials/written_accounts.h"
#include "runtime_qt/services/base/service_json.h"
#include "utility_qt/waiting_loop.h"

#include <QTemporaryDir>
#include <QUuid>

namespace VorlRuntimeQt {
namespace {

// The folder travels with the cache because a QTemporaryDir removes its directory, and the
// database file in it, when its last owner goes.
struct Service_cache {
    std::shared_ptr<QTemporaryDir> folder;
    QString path;
    std::shared_ptr<Core_cache> cache;
    Data_source_ptr source;
};

// The service may be a protected one, so the file lies where only its owner can look.
Service_cache create_private_cache() {
    const QString failure = "Error creating geodatabase: ";
    Service_cache made;
    made.folder = std::make_shared<QTemporaryDir>(scratch_folder() + "/XXXXXX");
    if (!made.folder->isValid())
        throw Job_failure({-1, failure + made.folder->errorString(), {}},
                          Job_failure::Cause::no_room);
    made.path =
        made.folder->filePath(QUuid::createUuid().toString(QUuid::WithoutBraces) + ".geodatabase");
    try {
        made.cache = Core_cache::create(made.path.toStdString(), true);
    } catch (const std::exception&) {
        const Job_failure reason = failure_of_current_exception();
        const ServiceError& error = reason.error();
        throw Job_failure({error.code(), failure + error.message(), error.details()},
                          reason.cause());
    }
    // SQLite holds recent changes in its -wal file, which thus needs the same limits as the
    // database. For a side file that does not exist the call merely returns false.
    for (const char* ending : {"", "-wal", "-shm"})
        QFile::setPermissions(made.path + ending, QFile::ReadOwner | QFile::WriteOwner);
    return made;
}

// Runs on a pool thread for `initialize_`. The arguments come by value, so nothing here reads the
// table, whose settings may change meanwhile.
Service_cache create_service_cache(QByteArray description, SpatialReference reference,
                                   QString user) {
    namespace Common = Vorl_runtimecore::Common;
    Service_cache made = create_private_cache();
    const QVariantMap layer = Service_json::parse(QString::fromUtf8(description));
    made.cache->get_database()->set_user(user.toStdString());
    made.cache->get_database()->set_realm(
        layer["editFieldsInfo"].toMap()["realm"].toString().toStdString());

    auto parser = Common::JSON_parser::borrowing(
        std::string_view(description.constData(), description.size()));
    parser.next_token();
    made.source = made.cache->insert_feature_source(std::make_shared<Common::JSON_object>(parser),
                                                    0, reference.core());
    made.source->enable_change_tracking(true, "", Core_gdb::Sync_model::per_layer);
    return made;
}

} // namespace

// The slots compare with `sharedCredentials_` as it is when a signal comes, so a later change of
// user needs no new connections. Credentials that were passed go through the setter at the end;
// with null, those of the base class stay.
GeodatabaseFeatureServiceTable::GeodatabaseFeatureServiceTable(const QString& url,
                                                               UserCredentials* credentials,
                                                               QObject* parent)
    : GeodatabaseFeatureTable(parent), url_(url), sharedCredentials_(this->credentials()) {
    mailbox_->table_ = this;
    connect(&retry_, &NetworkRetry::due, this, &GeodatabaseFeatureServiceTable::askAgain);
    connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::sign_in_found, this,
            [this](const Shared_credentials& signedIn) {
                if (signedIn == sharedCredentials_)
                    askAgain();
            });
    connect(&Written_accounts::instance(), &Written_accounts::arrived, this,
            [this](const Shared_credentials& written) {
                if (written == sharedCredentials_)
                    askAgain();
            });
    connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::sign_in_ended, this,
            [this](const Shared_credentials& signedOut) {
                if (signedOut == sharedCredentials_)
                    leaveUser();
            });
    if (credentials)
        GeodatabaseFeatureServiceTable::setCredentials(credentials);
}

// The lock waits for a `post` that is under way; later ones find null and drop their request.
// Calls already queued are discarded by Qt along with their receiver.
GeodatabaseFeatureServiceTable::~GeodatabaseFeatureServiceTable() {
    const std::lock_guard lock(mailbox_->mutex_);
    mailbox_->table_ = nullptr;
}

// The lock is held until the call is queued, so the table cannot go between the test and
// `invokeMethod`. The request is copied, and processed later on the table's thread.
void GeodatabaseFeatureServiceTable::Mailbox::post(const Data_request& request) {
    const std::lock_guard lock(mutex_);
    if (table_)
        QMetaObject::invokeMethod(
            table_, [table = table_, request] { table->processRequest(request); },
            Qt::QueuedConnection);
}

// Raises the version even when it then refuses, and wakes a preparation that waits. A running
// `initialize_` finds its version outdated and starts over, so `setUrl` tests for an unchanged
// value first.
bool GeodatabaseFeatureServiceTable::acceptsSetting() {
    ++settingsVersion_;
    emit preparationChanged();
    return !isInitialized();
}

void GeodatabaseFeatureServiceTable::setUrl(const QString& url) {
    if (url == url_ || !acceptsSetting())
        return;
    url_ = url;
    const bool hasFailed = initializationNumber_ > 0 && !initialization_.is_running();
    if (hasFailed) // quietly, so that the application may start it too
        startInitialization(true);
}

// Null passes even on an initialized table, where it means that the user leaves; other credentials
// are ignored there. A failed initialization is tried again only for credentials that differ from
// the former ones.
void GeodatabaseFeatureServiceTable::setCredentials(UserCredentials* credentials) {
    if (!acceptsSetting() && credentials)
        return;
    GeodatabaseFeatureTable::setCredentials(credentials);
    const Shared_credentials present = this->credentials();
    const bool isOther = std::exchange(sharedCredentials_, present) != present;
    const bool hasFailed = initializationNumber_ > 0 && !initialization_.is_running();
    if (!credentials && isInitialized())
        leaveUser();
    else if (credentials && isOther && hasFailed)
        startInitialization(true);
}

void GeodatabaseFeatureServiceTable::setUseAdvancedSymbology(bool use) {
    if (use != useAdvancedSymbology_ && acceptsSetting())
        useAdvancedSymbology_ = use;
}

void GeodatabaseFeatureServiceTable::setSpatialReference(const SpatialReference& reference) {
    // What is only prepared does not depend on it.
    if (reference != requestedReference_ && (isPreparing_ || acceptsSetting()))
        requestedReference_ = reference;
}

void GeodatabaseFeatureServiceTable::setDefinitionExpression(const QString& where) {
    definitionExpression_ = where;
    if (!isInitialized())
        return;
    // The fill goes first, or rows chosen by the old filter could still reach the emptied cache.
    cancelFill();
    emptyCache(); // what the filter excludes must not be seen any more
    if (!lastRequestEnvelope_.is_empty())
        processRequest({{}, lastRequestEnvelope_});
}

QString GeodatabaseFeatureServiceTable::whyNotInitialize() const {
    return isInitialized()    ? "Already initialized"
           : isInitializing() ? "Currently Initializing"
                              : "";
}

QString GeodatabaseFeatureServiceTable::reasonWithoutData(const QString& usual) const {
    const bool isOnItsWay = retry_.isWaiting() || (initialization_.is_running() && !isPreparing_);
    return isOnItsWay ? "The feature service has not been reached yet." : usual;
}

// A refusal comes through `initializeComplete` too. A preparation still running is taken over:
// with `isPreparing_` cleared, the signal lets `initialize_` go on with the description it has.
// After a failed preparation the flag may still be set, so `is_running` decides.
void GeodatabaseFeatureServiceTable::initialize() {
    if (const QString refusal = whyNotInitialize(); !refusal.isEmpty())
        return emit initializeComplete(refusal);
    const bool isPrepared = std::exchange(isPreparing_, false) && initialization_.is_running();
    if (!isPrepared)
        return startInitialization(false);
    isQuiet_ = false;
    emit preparationChanged();
}

void GeodatabaseFeatureServiceTable::prepare() {
    if (isInitialized() || initialization_.is_running())
        return;
    isPreparing_ = true;
    startInitialization(false);
}

// `isQuiet` silences just the failures that are put down to the network; any other is reported
// even then.
void GeodatabaseFeatureServiceTable::startInitialization(bool isQuiet) {
    std::exchange(initialization_, {}).cancel();
    isQuiet_ = isQuiet;
    const auto complete = [this] {
        initialization_ = {};
        lostInitialization_.reset();
        retry_.settle();
        emit preparationChanged();
        emit initializeComplete({});
    };
    // The number tells attempts apart: if attempt 2 has begun when a failure of attempt 1 arrives,
    // 1 differs from 2 and nothing is touched.
    const auto fail = [this, number = ++initializationNumber_](const Job_failure& failure) {
        if (number != initializationNumber_)
            return;
        initialization_ = {};
        // A lost attempt is left to `retry_`, whose `due` leads to `askAgain`; any other failure
        // ends the waiting. The state is settled before the signals, as a receiver may start the
        // next attempt.
        const bool isLost = is_lost(failure, retry_);
        isLost ? void(retry_.miss(url())) : settleRefusal();
        lostInitialization_.reset();
        if (isLost)
            lostInitialization_ = failure;
        emit preparationChanged();
        if (!isLost || !isQuiet_)
            emit initializeComplete(failure.error().message());
    };
    retry_.expect();
    initialization_ = serviceJobs_.start(initialize_(), complete, fail);
}

// Only another user may do better.
void GeodatabaseFeatureServiceTable::settleRefusal() {
    retry_.settle();
    Identity_manager_impl::instance_impl()->look_for_sign_in(sharedCredentials_);
}

void GeodatabaseFeatureServiceTable::askAgain() {
    if (!isInitialized()) {
        if (!initialization_.is_running())
            startInitialization(true);
    } else if (!fill_.is_running() && missedRequest_) {
        processRequest(Data_request(*missedRequest_));
    }
}

void GeodatabaseFeatureServiceTable::initialize(const SpatialReference& reference) {
    setSpatialReference(reference);
    initialize();
}

// The signal is connected before `initialize`, which may answer at once; the loop is then skipped,
// since a `quit` before `exec` has no effect. If the table is deleted meanwhile, no member is
// touched again and the outcome stays open, which gives the last text.
QString GeodatabaseFeatureServiceTable::initializeAndWait() {
    WaitingLoop loop;
    std::optional<QString> outcome;
    connect(this, &QObject::destroyed, &loop, &QEventLoop::quit);
    connect(this, &FeatureTable::initializeComplete, &loop, [&](const QString& error) {
        outcome = outcome.value_or(error);
        loop.quit();
    });
    const QPointer<QObject> alive(this);
    initialize();
    if (alive && !outcome)
        loop.exec();
    return outcome.value_or("Operation canceled");
}

QString GeodatabaseFeatureServiceTable::initializeAndWait(const SpatialReference& reference) {
    setSpatialReference(reference);
    return initializeAndWait();
}

// Each round notes the version before it reads the settings. If version 3 is noted and `setUrl`
// makes it 4 during the request, the answer or the error for 3 is dropped and a new round begins
// with 4.
Job<> GeodatabaseFeatureServiceTable::initialize_() {
    KartixRuntime::initialize();
    Service_cache made;
    int version = 0;
    do {
        version = settingsVersion_;
        if (url_.isEmpty())
            throw Job_failure("URL not specified");
        Service_request request = service();
        if (useAdvancedSymbology_)
            request.add("returnAdvancedSymbols", "true");
        try {
            const QByteArray description = co_await request_json_text(request);
            if (const QString danger = Service_json::danger_in(description); !danger.isEmpty())
                throw Job_failure(danger);
            // What was reported as missing stays so until the table can be used.
            if (isPreparing_ && !retry_.isWaiting())
                retry_.settle();
            // The signal says merely that something changed, so both conditions are tested again:
            // `initialize` ends the preparation, a setter raises the version.
            while (isPreparing_ && version == settingsVersion_)
                co_await signal_of(this, &GeodatabaseFeatureServiceTable::preparationChanged);
            // In a do-while loop `continue` goes to the condition, which holds here and starts the
            // next round.
            if (version != settingsVersion_)
                continue;
            made = co_await on_pool(create_service_cache, description, requestedReference_,
                                    sharedCredentials_->username());
        } catch (const std::exception&) {
            const Job_failure failure = failure_of_current_exception();
            const ServiceError error = failure.error();
            // An empty text would be taken for a success.
            const QString text = error.message().isEmpty() ? error.toJson() : error.message();
            if (version == settingsVersion_)
                throw Job_failure({error.code(), text, {}}, failure.cause());
        }
    } while (version != settingsVersion_);

    // The unique_ptr deletes the geodatabase should `bind` throw; after that its parent, the
    // table, owns it.
    auto geodatabase = std::make_unique<Geodatabase>(made.cache, made.path, this);
    bind(made.source, geodatabase.get());
    geodatabase.release();
    layerInfo()->setUrl(url_);
    // From here the table keeps the folder, as `made` goes with the coroutine.
    cacheFolder_ = made.folder;
}

// The result is the row's own id, not the argument. It stays -1 before initialization or when the
// query finds no row.
qint64 GeodatabaseFeatureServiceTable::lookupObjectId(qint64 id) const {
    qint64 found = -1;
    if (isInitialized())
        logging_failure("Cannot look up the feature", [&] {
            if (auto row = dataSource()->query(std::array{std::int64_t(id)}); row.next())
                found = row.get_id();
        });
    return found;
}

} // namespace VorlRuntimeQt
