#include "runtime_qt/portal/tasks/portal_downloads.h"

#include "runtime_qt/portal/requests/portal.h"
#include "runtime_qt/portal/values/rest_paths.h"

namespace VorlRuntimeQt {

using namespace PortalConstants;

void PortalDownloadInfo::downloadInfo(const QString& id, const QString& culture,
                                      const QString& region) {
    if (readyState() == PortalReadyStateLoading || !mayStart())
        return;
    QVariantMap parameters;
    if (!culture.isEmpty())
        parameters[KEY_CULTURE] = culture;
    if (!region.isEmpty())
        parameters[KEY_REGION] = region;
    get(id.isEmpty() ? Rest_paths::own_portal()
                     : Rest_paths::rest(PATH_PORTALS + Rest_paths::segment(id)),
        parameters);
}

void PortalDownloadItemInfo::downloadItemInfo(const QString& itemId) {
    if (!mayStart(unlessGiven({itemId})))
        return;
    clear();
    get(Rest_paths::item(itemId), PortalRestValue());
}

void PortalDownloadGroupInfo::downloadGroupInfo(const QString& id) {
    if (mayStart(unlessGiven({id})))
        get(Rest_paths::group(id), PortalRestValue());
}

void PortalDownloadUserInfo::downloadUserInfo(const QString& username) {
    if (mayStart())
        get(username.isEmpty() ? Rest_paths::community(PATH_SELF) : Rest_paths::user(username),
            PortalRestValue());
}

void PortalDownloadUserContent::downloadUserContent(const QString& folder) {
    if (!mayStart(unless(!signedInUsername().isEmpty(), Portal_error::invalid_portal_user())))
        return;
    clear();
    get(Rest_paths::content_of(signedInUsername(), folder), PortalRestValue());
}

void PortalDownloadUserContent::updateResponseValues() {
    QList<PortalItemInfo> listed = items();
    for (PortalItemInfo& item : listed) {
        item.setOwnerFolder(currentFolder().folderId());
        item.setPortal(portal());
    }
    response(KEY_ITEMS).fromList(listed);
    attachPortalToEach<PortalFolderInfo>(KEY_FOLDERS);
}

void PortalDownloadResources::downloadResources(int start, int num) {
    if (mayStart())
        get(Rest_paths::own_portal() + PATH_RESOURCES,
            QVariantMap{{KEY_START, start}, {KEY_NUM, num}});
}

void PortalDownloadResources::downloadNextResources() {
    if (nextStart() != -1)
        downloadResources(nextStart(), limit());
}

void PortalDownloadResources::downloadPreviousResources() {
    if (start() > 1)
        downloadResources(std::max(start() - std::max(limit(), 0), 1), limit());
}

PortalDownloadItemData::PortalDownloadItemData(QObject* parent) : PortalTask(parent) {
    setRequestResponsePercentage(1);
}

void PortalDownloadItemData::downloadItemData(const PortalItemInfo& itemInfo) {
    if (mayStart(unlessGiven({itemInfo.itemId()})))
        getData(Rest_paths::item(itemInfo.itemId()) + PATH_DATA);
}

void PortalDownloadItemThumbnail::downloadItemThumbnail(const PortalItemInfo& itemInfo) {
    if (mayStart(unlessGiven({itemInfo.itemId(), itemInfo.thumbnail()})))
        getData(Rest_paths::thumbnail(Rest_paths::item(itemInfo.itemId()), itemInfo.thumbnail()));
}

void PortalDownloadUserThumbnail::downloadUserThumbnail(const PortalUserInfo& userInfo) {
    if (mayStart(unlessGiven({userInfo.username(), userInfo.thumbnail()})))
        getData(Rest_paths::thumbnail(Rest_paths::user(userInfo.username()), userInfo.thumbnail()));
}

void PortalDownloadResourceData::downloadResourceData(const QString& key) {
    if (mayStart(unlessGiven({key})))
        getData(Rest_paths::resource(key));
}

} // namespace VorlRuntimeQt
