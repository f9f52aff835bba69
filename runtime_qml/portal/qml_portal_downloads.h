#pragma once

#include "runtime_qml/portal/qml_content_infos.h"
#include "runtime_qml/portal/qml_portal_task.h"
#include "runtime_qt/portal/tasks/portal_downloads.h"

// The QML type PortalDownloadInfo fetches a portal's description.
class QmlPortalDownloadInfo : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadInfo> {
    Q_OBJECT
    // Empty until the description has come.
    Q_PROPERTY(QmlPortalInfo* info READ info WRITE setInfo NOTIFY infoChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QmlPortalInfo* info() const { return newScriptObject<QmlPortalInfo>(rt().portalInfo()); }
    void setInfo(QmlPortalInfo* value) {
        const auto former = rt().portalInfo();
        rt().setInfo(QmlPortalInfo::rtValueOf(value));
        tellIfOther(former, rt().portalInfo(), &QmlPortalDownloadInfo::infoChanged);
    }
    // Without an `id` the portal's own description, else that of the organisation with this id.
    // `culture` and `region` choose the language of its texts. While a download is under way,
    // another call does nothing.
    Q_INVOKABLE void downloadInfo(const QString& id = {}, const QString& culture = {},
                                  const QString& region = {}) {
        startRequest([&] { rt().downloadInfo(id, culture, region); });
    }

signals:
    void infoChanged();
};

// The QML type PortalDownloadItemInfo fetches an item's description.
class QmlPortalDownloadItemInfo : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadItemInfo> {
    Q_OBJECT
    // Empty until the description has come.
    Q_PROPERTY(QmlPortalItemInfo* itemInfo READ itemInfo WRITE setItemInfo NOTIFY itemInfoChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QmlPortalItemInfo* itemInfo() const {
        return newScriptObject<QmlPortalItemInfo>(rt().itemInfo());
    }
    void setItemInfo(QmlPortalItemInfo* value) {
        if (!value)
            return;
        const auto former = rt().itemInfo();
        rt().setItemInfo(QmlPortalItemInfo::rtValueOf(value));
        if (rt().itemInfo() == former)
            return;
        emit itemInfoChanged();
        emit jsonChanged();
    }
    // Fails without an id.
    Q_INVOKABLE void downloadItemInfo(const QString& itemId) {
        startRequest([&] { rt().downloadItemInfo(itemId); });
    }

signals:
    void itemInfoChanged();
};

// The QML type PortalDownloadGroupInfo fetches a group's description.
class QmlPortalDownloadGroupInfo
    : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadGroupInfo> {
    Q_OBJECT
    // Empty until the description has come.
    Q_PROPERTY(
        QmlPortalGroupInfo* groupInfo READ groupInfo WRITE setGroupInfo NOTIFY groupInfoChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QmlPortalGroupInfo* groupInfo() const {
        return newScriptObject<QmlPortalGroupInfo>(rt().groupInfo());
    }
    void setGroupInfo(QmlPortalGroupInfo* value) {
        const auto former = rt().groupInfo();
        rt().setGroupInfo(QmlPortalGroupInfo::rtValueOf(value));
        tellIfOther(former, rt().groupInfo(), &QmlPortalDownloadGroupInfo::groupInfoChanged);
    }
    // Fails without an id.
    Q_INVOKABLE void downloadGroupInfo(const QString& id = {}) {
        startRequest([&] { rt().downloadGroupInfo(id); });
    }

signals:
    void groupInfoChanged();
};

// The QML type PortalDownloadUserInfo fetches a user's description.
class QmlPortalDownloadUserInfo : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadUserInfo> {
    Q_OBJECT
    // Empty until the description has come.
    Q_PROPERTY(QmlPortalUserInfo* userInfo READ userInfo WRITE setUserInfo NOTIFY userInfoChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QmlPortalUserInfo* userInfo() const {
        return newScriptObject<QmlPortalUserInfo>(rt().userInfo());
    }
    void setUserInfo(QmlPortalUserInfo* value) {
        if (!value)
            return;
        const auto former = rt().userInfo();
        rt().setUserInfo(QmlPortalUserInfo::rtValueOf(value));
        tellIfOther(former, rt().userInfo(), &QmlPortalDownloadUserInfo::userInfoChanged);
    }
    // Without a name, the signed-in user's.
    Q_INVOKABLE void downloadUserInfo(const QString& username = {}) {
        startRequest([&] { rt().downloadUserInfo(username); });
    }

signals:
    void userInfoChanged();
};

// The QML type PortalDownloadUserContent lists a folder of the signed-in user.
class QmlPortalDownloadUserContent
    : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadUserContent> {
    Q_OBJECT
    // Whose content it is.
    QML_PROPERTY(QString, username, setUsername, rt())
    // The folder that was asked for. Empty for the top one.
    Q_PROPERTY(QmlPortalFolderInfo* currentFolder READ currentFolder NOTIFY currentFolderChanged)
    // The user's folders, to look into by their `folderId`.
    Q_PROPERTY(QQmlListProperty<QmlPortalFolderInfo> folders READ folders NOTIFY foldersChanged)
    // The items in the folder.
    Q_PROPERTY(QQmlListProperty<QmlPortalItemInfo> items READ items NOTIFY itemsChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QmlPortalFolderInfo* currentFolder() const {
        return newScriptObject<QmlPortalFolderInfo>(rt().currentFolder());
    }
    QQmlListProperty<QmlPortalFolderInfo> folders() {
        return resultList<QmlPortalFolderInfo, VorlRuntimeQt::PortalConstants::KEY_FOLDERS>();
    }
    QQmlListProperty<QmlPortalItemInfo> items() {
        return resultList<QmlPortalItemInfo, VorlRuntimeQt::PortalConstants::KEY_ITEMS>();
    }
    // By the folder's id; without one, the top folder. Fails without a signed-in user. The
    // `requestStatus` stays as it was until the answer comes.
    Q_INVOKABLE void downloadUserContent(const QString& folder = {}) {
        rt().downloadUserContent(folder);
        emitAllChanged();
    }

signals:
    void currentFolderChanged();
    void foldersChanged();
    void itemsChanged();
};

// The QML type PortalDownloadResources lists a portal's own files, page by page.
class QmlPortalDownloadResources
    : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadResources> {
    Q_OBJECT
    QML_PROPERTY(int, start, setStart, rt())
    QML_PROPERTY(int, limit, setLimit, rt())
    QML_PROPERTY(int, nextStart, setNextStart, rt())
    // On all pages together, -1 before the first answer.
    QML_PROPERTY(int, total, setTotal, rt())
    // The page that has come.
    Q_PROPERTY(
        QQmlListProperty<QmlPortalResourceInfo> resources READ resources NOTIFY resourcesChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QQmlListProperty<QmlPortalResourceInfo> resources() {
        return resultList<QmlPortalResourceInfo, VorlRuntimeQt::PortalConstants::KEY_RESOURCES>();
    }
    // A page of `num` files, 10 if you don't say, beginning with the one of the number `start`,
    // from 1.
    Q_INVOKABLE void downloadResources(int start = 1, int num = 10) {
        startRequest([&] { rt().downloadResources(start, num); });
    }
    // Does nothing after the last page. The `requestStatus` stays as it was until the answer comes.
    Q_INVOKABLE void downloadNextResources() {
        rt().downloadNextResources();
        emitAllChanged();
    }
    // Does nothing on the first page. The `requestStatus` stays as it was until the answer comes.
    Q_INVOKABLE void downloadPreviousResources() {
        rt().downloadPreviousResources();
        emitAllChanged();
    }

signals:
    void resourcesChanged();
};

// The QML type PortalDownloadItemData fetches an item's file.
class QmlPortalDownloadItemData : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadItemData> {
    Q_OBJECT

public:
    using QmlPortalOperation::QmlPortalOperation;

    // Puts the file into `responseFilename`. Without one it goes to `responseText`, which only does
    // for texts. Null is ignored.
    Q_INVOKABLE void downloadItemData(QmlPortalItemInfo* itemInfo) {
        if (itemInfo)
            startRequest([&] { rt().downloadItemData(QmlPortalItemInfo::rtArgument(itemInfo)); });
    }
};

// The QML type PortalDownloadItemThumbnail fetches an item's picture. To show it, an Image with the
// item's `thumbnailUrl` is enough.
class QmlPortalDownloadItemThumbnail
    : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadItemThumbnail> {
    Q_OBJECT

public:
    using QmlPortalOperation::QmlPortalOperation;

    // Puts the picture into `responseFilename`. The item needs its `itemId` and `thumbnail`. The
    // `requestStatus` stays as it was until the answer comes.
    Q_INVOKABLE void downloadItemThumbnail(QmlPortalItemInfo* itemInfo) {
        rt().downloadItemThumbnail(QmlPortalItemInfo::rtArgument(itemInfo));
        emitAllChanged();
    }

signals:
    // Never sent. Wait for `requestStatus`.
    void itemThumbnailChanged();
};

// The QML type PortalDownloadUserThumbnail fetches a user's picture. To show it, an Image with the
// user's `thumbnailUrl` is enough.
class QmlPortalDownloadUserThumbnail
    : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadUserThumbnail> {
    Q_OBJECT

public:
    using QmlPortalOperation::QmlPortalOperation;

    // Puts the picture into `responseFilename`. The user needs a `username` and `thumbnail`.
    Q_INVOKABLE void downloadUserThumbnail(QmlPortalUserInfo* userInfo) {
        startRequest([&] { rt().downloadUserThumbnail(QmlPortalUserInfo::rtArgument(userInfo)); });
    }
};

// The QML type PortalDownloadResourceData fetches one of a portal's own files.
class QmlPortalDownloadResourceData
    : public QmlPortalOperation<VorlRuntimeQt::PortalDownloadResourceData> {
    Q_OBJECT

public:
    using QmlPortalOperation::QmlPortalOperation;

    // Puts the file of this `key` into `responseFilename`. Without one it goes to `responseText`,
    // which only does for texts.
    Q_INVOKABLE void downloadResourceData(const QString& key) {
        startRequest([&] { rt().downloadResourceData(key); });
    }
};
