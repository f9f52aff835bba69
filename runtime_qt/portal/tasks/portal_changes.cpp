#include "runtime_qt/portal/tasks/portal_changes.h"

#include "runtime_qt/portal/values/rest_paths.h"

namespace VorlRuntimeQt {
namespace {

using namespace PortalConstants;

constexpr std::chrono::seconds pause_between_polls(1);
constexpr int most_unanswered_polls = 30;

QString owned_item_path(const QString& owner, const PortalItemInfo& item) {
    return Rest_paths::content_of(owner, item.ownerFolder()) + PATH_ITEMS +
           Rest_paths::segment(item.itemId());
}

// The path says where the item lies, and the thumbnail's address holds the token.
PortalRestValue form_of(PortalRestValue item) {
    for (const char* key : {KEY_OWNER, KEY_ID, KEY_OWNER_FOLDER, KEY_THUMBNAIL_URL})
        item.remove(key);
    return item;
}

ServiceError refusal_of(const PortalItemInfo& item, const QString& owner) {
    if (item.itemId().isEmpty())
        return Portal_error::invalid_portal_item();
    return owner.isEmpty() ? Portal_error::invalid_portal_user() : ServiceError();
}

// This asks how the job of publishing an item stands.
class Portal_check_status : public PortalTask {
public:
    Job<> check_status(QString item_path, QString job_id) {
        prepare(PortalRequestMethodPost, item_path + PATH_STATUS, QVariantMap{{"jobid", job_id}});
        markHarmless();
        return exchange();
    }

    PortalStatus status() const { return response(KEY_STATUS).toStatus(); }
    QString status_message() const { return response(KEY_STATUS_MESSAGE).toString(); }
};

} // namespace

void PortalAddItem::addItem(const PortalItemInfo& itemInfo) {
    const QString owner = ownerOrUser(itemInfo.owner());
    if (!mayStart(unless(!owner.isEmpty(), Portal_error::invalid_portal_user())))
        return;
    PortalRestValue form = form_of(itemInfo);
    form.remove(KEY_FOLDER);
    post(Rest_paths::content_of(owner, itemInfo.ownerFolder()) + PATH_ADD_ITEM, form);
}

void PortalUpdateItem::updateItem(const PortalItemInfo& itemInfo) {
    const QString owner = ownerOrUser(itemInfo.owner());
    if (mayStart(refusal_of(itemInfo, owner)))
        post(owned_item_path(owner, itemInfo) + PATH_UPDATE, form_of(itemInfo));
}

void PortalDeleteItem::deleteItem(const PortalItemInfo& itemInfo) {
    const QString owner = ownerOrUser(itemInfo.owner());
    if (mayStart(unlessGiven({itemInfo.itemId(), owner})))
        post(owned_item_path(owner, itemInfo) + PATH_DELETE, {});
}

void PortalShareItem::shareItem(const PortalItemInfo& itemInfo,
                                const PortalShareItemParameters& parameters) {
    const QString owner = ownerOrUser(itemInfo.owner());
    if (mayStart(refusal_of(itemInfo, owner)))
        post(owned_item_path(owner, itemInfo) + PATH_SHARE, parameters);
}

void PortalAddResource::addResource(const PortalAddResourceParameters& parameters) {
    if (mayStart())
        post(Rest_paths::own_portal() + PATH_ADD_RESOURCE, parameters);
}

void PortalRemoveResource::removeResource(const QString& key) {
    if (mayStart(unlessGiven({key})))
        post(Rest_paths::own_portal() + PATH_REMOVE_RESOURCE, QVariantMap{{KEY_KEY, key}});
}

void PortalAnalyze::analyze(const PortalAnalyzeParameters& parameters) {
    if (mayStart())
        post(Rest_paths::rest(PATH_CONTENT) + PATH_FEATURES + PATH_ANALYZE, parameters);
}

void PortalPublishItem::publishItem(const PortalPublishItemParameters& parameters) {
    const QString username = signedInUsername();
    if (!mayStart(username.isEmpty() ? Portal_error::invalid_portal_user()
                                     : unless(!parameters.itemId().isEmpty(),
                                              Portal_error::invalid_portal_item())))
        return;
    clear();
    prepare(PortalRequestMethodPost, Rest_paths::content_of(username) + PATH_PUBLISH, parameters);
    run(publish_(username));
}

Job<> PortalPublishItem::publish_(QString username) {
    // The request's own progress would reach 100 before the job has begun.
    reportOnlyOwnProgress();
    co_await exchange();
    co_await report_(33);
    if (services().isEmpty())
        throw Job_failure(Portal_error::invalid_parameter());
    const PortalServiceInfo service = services().first();
    if (service.serviceItemId().isEmpty())
        throw Job_failure(Portal_error::invalid_portal_item());
    if (service.jobId().isEmpty())
        throw Job_failure(Portal_error::invalid_portal_job());

    const QString item_path = Rest_paths::content_of(username) + PATH_ITEMS +
                              Rest_paths::segment(service.serviceItemId());
    const QString job_id = service.jobId();
    Portal_check_status check;
    check.setPortal(portal());
    for (int unanswered = 0;;) {
        try {
            co_await check.check_status(item_path, job_id);
            unanswered = 0;
            if (check.status() != PortalStatusProcessing)
                break;
        } catch (const Job_failure& failure) {
            if (failure.cause() != Job_failure::Cause::no_answer ||
                ++unanswered == most_unanswered_polls)
                throw;
        }
        co_await report_(66);
        co_await pause_for(pause_between_polls);
    }
    if (check.status() == PortalStatusFailed)
        throw Job_failure(ServiceError(-1, "Publishing failed", check.status_message()));
    co_await report_(100);
}

// A receiver may delete the task, and the job then ends at the pause.
Job<> PortalPublishItem::report_(int percentage) {
    PortalProgressInfo progress;
    progress.setProgressPercentage(percentage);
    emit requestProgress(progress);
    return pause_for({});
}

} // namespace VorlRuntimeQt
