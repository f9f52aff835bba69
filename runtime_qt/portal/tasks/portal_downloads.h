#pragma once

#include "runtime_qt/portal/requests/portal_task.h"
#include "runtime_qt/portal/values/content_infos.h"
#include "runtime_qt/portal/values/portal_info.h"

namespace VorlRuntimeQt {

// A PortalDownloadInfo fetches a portal's description, its own for an empty id.
class PortalDownloadInfo : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void downloadInfo(const QString& id = {}, const QString& culture = {},
                      const QString& region = {});

    PortalInfo portalInfo() const { return responseValues().to<PortalInfo>(); }
    void setInfo(const PortalInfo& value) { setResponseValues(value); }
    void updateResponseValues() override { attachPortal<PortalInfo>(responseValues()); }
};

// A PortalDownloadItemInfo fetches an item's description.
class PortalDownloadItemInfo : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void downloadItemInfo(const QString& itemId);

    PortalItemInfo itemInfo() const { return responseValues().to<PortalItemInfo>(); }
    void setItemInfo(const PortalItemInfo& value) { setResponseValues(value); }
    void updateResponseValues() override { attachPortal<PortalItemInfo>(responseValues()); }
};

// A PortalDownloadGroupInfo fetches a group's description.
class PortalDownloadGroupInfo : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void downloadGroupInfo(const QString& id);

    PortalGroupInfo groupInfo() const { return responseValues().to<PortalGroupInfo>(); }
    void setGroupInfo(const PortalGroupInfo& value) { setResponseValues(value); }
    void updateResponseValues() override { attachPortal<PortalGroupInfo>(responseValues()); }
};

// A PortalDownloadUserInfo fetches a user's description, one's own for an empty name.
class PortalDownloadUserInfo : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void downloadUserInfo(const QString& username = {});

    PortalUserInfo userInfo() const { return responseValues().to<PortalUserInfo>(); }
    void setUserInfo(const PortalUserInfo& value) { setResponseValues(value); }
    void updateResponseValues() override { attachPortal<PortalUserInfo>(responseValues()); }
};

// A PortalDownloadUserContent lists a folder of the signed-in user, the top one for an empty id.
class PortalDownloadUserContent : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void downloadUserContent(const QString& folder = {});

    PORTAL_ANSWER(String, username, setUsername, KEY_USERNAME)
    PortalFolderInfo currentFolder() const {
        return response(PortalConstants::KEY_CURRENT_FOLDER).to<PortalFolderInfo>();
    }
    QList<PortalFolderInfo> folders() const {
        return response(PortalConstants::KEY_FOLDERS).toList<PortalFolderInfo>();
    }
    QList<PortalItemInfo> items() const {
        return response(PortalConstants::KEY_ITEMS).toList<PortalItemInfo>();
    }
    void updateResponseValues() override;
};

// A PortalDownloadResources lists a portal's own files, page by page.
class PortalDownloadResources : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void downloadResources(int start, int num);
    void downloadNextResources();
    void downloadPreviousResources();

    PORTAL_ANSWER(Int, start, setStart, KEY_START, PortalConstants::DEFAULT_START)
    PORTAL_ANSWER(Int, limit, setLimit, KEY_NUM, PortalConstants::DEFAULT_NUM)
    PORTAL_ANSWER(Int, nextStart, setNextStart, KEY_NEXT_START, PortalConstants::DEFAULT_NEXT_START)
    PORTAL_ANSWER(Int, total, setTotal, KEY_TOTAL, PortalConstants::DEFAULT_TOTAL)
    QList<PortalResourceInfo> resources() const {
        return response(PortalConstants::KEY_RESOURCES).toList<PortalResourceInfo>();
    }
    void updateResponseValues() override {
        attachPortalToEach<PortalResourceInfo>(PortalConstants::KEY_RESOURCES);
    }
};

// A PortalDownloadItemData fetches an item's file, into the task's response file, device or
// content.
class PortalDownloadItemData : public PortalTask {
    Q_OBJECT

public:
    explicit PortalDownloadItemData(QObject* parent = nullptr);

    void downloadItemData(const PortalItemInfo& itemInfo);
};

// A PortalDownloadItemThumbnail fetches an item's picture.
class PortalDownloadItemThumbnail : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void downloadItemThumbnail(const PortalItemInfo& itemInfo);
};

// A PortalDownloadUserThumbnail fetches a user's picture.
class PortalDownloadUserThumbnail : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void downloadUserThumbnail(const PortalUserInfo& userInfo);
};

// A PortalDownloadResourceData fetches one of a portal's own files.
class PortalDownloadResourceData : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    void downloadResourceData(const QString& key);
};

} // namespace VorlRuntimeQt
